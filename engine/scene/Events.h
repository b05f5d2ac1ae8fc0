#pragma once
// The event bus. `dispatch` calls all listeners of a key before it returns; the listener whose node is drawn topmost
// comes first. A listener pauses while its node is outside the running scene, and ends when the node is removed.
// Listeners may dispatch further events, and add or remove listeners.

#include <any>
#include <functional>
#include <string>
#include <type_traits>

#include "engine/io/Json.h"

class Node;

class Event {
public:
    std::string key;
    Json value;  // a text, a number or JSON; absent if the event has no value, or the value is false

    bool hasValue() const { return value.exists() || customValue.has_value(); }
    // Returns the value if `dispatch` got a T that isn't a text, a number or JSON. Returns null otherwise.
    template <class T>
    const T* as() const {
        return std::any_cast<T>(&customValue);
    }
    std::any customValue;
};

namespace Events {
using Handler = std::function<void(const Event&)>;

// Returns a handle for `removeListener`, or 0 if the node is null or the key is empty.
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
