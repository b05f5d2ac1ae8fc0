#pragma once
// The match inside the native layer, behind the few calls that join the two.

#include <cstdint>
#include <string>

// What the match may ask of the layer that holds it.
class ArenaHost {
public:
    virtual ~ArenaHost() = default;
    virtual void notify(int key, std::string value) = 0;  // a notice to the game: on a later tick, in order
    virtual int64_t askNumber(int key, const std::string& value = {}) = 0;  // a question to the game, answered at once
    virtual std::string askText(int key, const std::string& value = {}) = 0;
    virtual bool vibrationOn() const = 0;
};

class Arena {
public:
    virtual ~Arena() = default;
    virtual bool command(int id, const std::string& text) = 0;  // false: not one of its own
};
