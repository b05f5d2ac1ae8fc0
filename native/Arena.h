#pragma once
// The match inside the native layer, behind the few calls that join the two.

#include <cstdint>
#include <functional>
#include <string>

// What the match may ask of the layer that holds it.
class ArenaHost {
public:
    virtual ~ArenaHost() = default;
    // A notice to the game: on a later tick, in order, unless it is not `wanted` any more by then.
    virtual void notify(int key, std::string value, std::function<bool()> wanted = {}) = 0;
    virtual int64_t askNumber(int key, const std::string& value = {}) = 0;  // a question to the game, answered at once
    virtual std::string askText(int key, const std::string& value = {}) = 0;
    virtual bool vibrationOn() const = 0;
    virtual void send(int messageId, const std::string& body) = 0;  // to the servers
};

class Arena {
public:
    virtual ~Arena() = default;
    virtual bool command(int id, const std::string& text) = 0;  // false: not one of its own
    virtual void onRoomCreated(const std::string&) {}           // the server has named the players of the next match
    virtual bool handleMessage(int, const std::string&) {
        return false;
    }  // from the match's server; true: for nobody else
};
