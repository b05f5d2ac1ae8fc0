#pragma once
// The event bus: producers dispatch under a text key, listeners belong to nodes. Synchronous and re-entrant; the
// listener whose node is drawn topmost hears first. A listener is silent while its node is outside the running scene
// and ends when the node is removed.

#include <any>
#include <functional>
#include <string>
#include <type_traits>

#include "engine/io/Json.h"

class Node;

class Event {
public:
    std::string key;
    Json value;  // plain values: texts, numbers, JSON. Absent when none (or false) was given.

    bool hasValue() const { return value.exists() || customValue.has_value(); }
    // Values of the game's own types, passed as they are.
    template <class T>
    const T* as() const {
        return std::any_cast<T>(&customValue);
    }
    std::any customValue;
};

namespace Events {
using Handler = std::function<void(const Event&)>;

// 0 when there is no node or no key.
int listen(Node* node, const std::string& key, Handler handler);
void removeListener(int listener);

void send(Event event);
inline void dispatch(std::string key) { send({std::move(key), {}, {}}); }
template <class T>
void dispatch(std::string key, T&& value) {
    if constexpr (std::is_convertible_v<T, Json>) {
        Json plain = std::forward<T>(value);
        if (plain.isBool() && !plain.flag()) plain = {};
        send({std::move(key), std::move(plain), {}});
    } else {
        send({std::move(key), {}, std::any(std::forward<T>(value))});
    }
}
}  // namespace Events
