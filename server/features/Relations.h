#pragma once
// Relations of two players, such as best friends.

#include <string>

#include "server/LocalServer.h"

// Call this after a gift, or when the caller has lit the player's heart.
void addCloseness(Call& call, const std::string& accid, int64_t value);
// Returns the player with the closest relation of a kind, or "". Kinds: 0 拍档, 1 闺蜜, 2 死党, 3 挚友.
std::string closestRelation(LocalServer& server, const std::string& accid, int kind);
