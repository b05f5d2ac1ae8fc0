#pragma once
// Matches and runs that a player has begun, the last few of a list. Each has a time of its own, and ends at the latest when the
// next one begins: how it ended may be told later. What the clock is set to meanwhile changes nothing.

#include "server/LocalServer.h"

namespace RecentRuns {
Json& begin(Json& list, const LocalServer& server);
void end(Json& list, const LocalServer& server);                     // those that go on
int64_t durationMillis(const Json& one, const LocalServer& server);  // milliseconds
}  // namespace RecentRuns
