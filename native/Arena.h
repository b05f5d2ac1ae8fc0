#pragma once
// The interface between the native layer and the match in it.

#include <cstdint>
#include <functional>
#include <string>

// The native layer, as the match uses it.
class ArenaHost {
public:
    virtual ~ArenaHost() = default;
    // Sends a notice to the game on a later tick. Notices keep their order. A notice is dropped if `wanted` returns
    // false by then.
    virtual void notify(int key, std::string value, std::function<bool()> wanted = {}) = 0;
    virtual int64_t askNumber(int key, const std::string& value = {}) = 0;  // the game answers at once
    virtual std::string askText(int key, const std::string& value = {}) = 0;
    virtual bool isVibrationOn() const = 0;
    virtual void send(int messageId, const std::string& body) = 0;  // to the server that handles the message
};

// The match, as the native layer uses it.
class Arena {
public:
    virtual ~Arena() = default;
    virtual bool command(int id, const std::string& text) = 0;  // false: unknown command
    // Called when the server has described the room of the next match.
    virtual void onRoomCreated(const std::string&) {}
    // Handles a message from the match's server. Returns false if the message is for the game.
    virtual bool handleMessage(int, const std::string&) { return false; }
};
