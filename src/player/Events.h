#pragma once
// AM: the helper library. Here its names for the event bus, and small settings kept as text.

#include <string>
#include <utility>
#include <vector>

#include "engine/scene/Events.h"

namespace AM {
// A listener owned by a node; 0 when there is no node or key.
inline int ELAdd(Node* node, const std::string& key, Events::Handler func = {}) {
    return Events::listen(node, key, std::move(func));
}
inline void ELRemove(int listener) { Events::removeListener(listener); }
inline void ELDis(const std::string& key) { Events::dispatch(key); }
template <class T>
void ELDis(const std::string& key, T&& value) {
    Events::dispatch(key, std::forward<T>(value));
}

// Values are texts; a number is kept as its decimal text. Per-account keys end in the account id.
void saveLocalData(const std::string& key, const Json& value);
std::string getLocalData(const std::string& key, const Json& defaultValue = {});

// Whether `stamp` is today's, and today's stamp: "2026_1_9".
std::pair<bool, std::string> isSameDay(const std::string& stamp);
// The other form of it: {"year":"2026","month":"01","day":"09"}.
std::string today();
bool isToday(const std::string& date);
}  // namespace AM
