#pragma once
// The boards that rank players, and the rewards for the first places.

#include <string_view>

#include "server/LocalServer.h"

Json rankRewards(std::string_view board);  // {dayConfig, weekConfig}: lists of {min, max, gold, diamonds, prop}
// Pays the rewards for the player's places in days, weeks and months that have ended. Call it before a new score
// replaces the old one.
void payRankRewards(Call& call);
// Returns the player's place at the end of the season to which their stars belong, and pays its prize once. Returns 0
// while the season runs. Call it before the new season's stars replace the old ones. `part`: "rank" for ranked teams or
// "blackHole", as in the account.
int64_t paySeason(Call& call, std::string_view part);
