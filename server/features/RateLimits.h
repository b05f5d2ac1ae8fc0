#pragma once
// Limits how often a player may do something. The limits are so high that a game never reaches them. A client that
// exceeds one is ignored for a while.

#include "server/LocalServer.h"

// Counts an action of the player. Returns false if it exceeds the limit. Residents have no limit.
bool withinRateLimit(Call& call, const std::string& what, int maxTimes, int64_t milliseconds);
// The same for all players together.
bool withinRateLimit(LocalServer& server, const std::string& what, int maxTimes, int64_t milliseconds);
