#pragma once
// Keeps the last few matches that a player has begun, in a list of the account. A match ends at the latest when the
// next one begins. Each keeps its duration, because the game may report its result late. Setting the clock back doesn't
// shorten a match.

#include "server/LocalServer.h"

namespace RecentRuns {
Json& begin(Json& list, const LocalServer& server);
void end(Json& list, const LocalServer& server);  // ends the matches of the list that are still running
int64_t durationMillis(const Json& run, const LocalServer& server);
}  // namespace RecentRuns
