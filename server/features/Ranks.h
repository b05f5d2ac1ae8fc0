#pragma once
// The rank boards: page by page, with the place of the player who asks; and what their first places are paid.

#include <string_view>

#include "server/LocalServer.h"

Json rankRewards(std::string_view board);  // {dayConfig, weekConfig} of {min, max, gold, diamonds, prop}
// What the player's places on the boards have earned in days, weeks and months that are over: before a score of a new one takes
// the place of theirs.
void payRankRewards(Call& call);
// Runs with the place in each week that is over, once.
struct OnWeekEnd {
    OnWeekEnd(void (*fn)(Call& call, std::string_view board, int64_t place));
};
// Returns the player's place at the end of the season that their stars belong to, and pays its prize once. 0: the season still
// runs. Call it before the new season's stars replace the old ones. `part`: "rank" (ranked teams) or "blackHole", as the
// player's record has them.
int64_t paySeason(Call& call, std::string_view part);
