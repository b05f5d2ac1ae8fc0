#pragma once
// AM: the helper library. This header has short names for the event bus, and stores small settings on the device.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/scene/Events.h"

namespace AM {
// Returns the listener's id, or 0 without a node or a key.
inline int ELAdd(Node* node, const std::string& key, Events::Handler func = {}) {
    return Events::listen(node, key, std::move(func));
}
inline void ELRemove(int listener) { Events::removeListener(listener); }
inline void ELDis(const std::string& key) { Events::dispatch(key); }
template <class T>
void ELDis(const std::string& key, T&& value) {
    Events::dispatch(key, std::forward<T>(value));
}

// Values are stored as texts. If a setting belongs to an account, end its key with the account id. If it belongs to the
// account on one server only, use `serverKey`.
void saveLocalData(const std::string& key, const Json& value);
std::string getLocalData(const std::string& key, const Json& defaultValue = {});

// The id of the server on which the player has logged in. It stays the same if the server gets another address. Older
// servers have none, and count as 0.
inline int64_t serverId = 0;
// Returns the key for data that belongs to the player's account on this server. An account on another server can have
// the same account id.
std::string serverKey(const std::string& name);

// Whether `stamp` is of today, and today's stamp, such as "2026_1_9". The server's day counts.
std::pair<bool, std::string> isSameDay(const std::string& stamp);
// Today as {"year":"2026","month":"01","day":"09"}. `isToday` takes the same form.
std::string today();
bool isToday(const std::string& date);
}  // namespace AM
