#pragma once
// The ranked tiers: eight metals of three steps each.

#include "server/LocalServer.h"

inline constexpr int kRankedSeason = 3;  // the one that runs

Json tiers();        // {id, name, icon, star, newRank}
Json tierOf(const Json& account);  // {id, star}, by the stars of its `rank`
int64_t starsAfterSeason(const Json& account);  // that the next season begins with
Json tierRewards();  // {rankId, gold, diamonds, prop}
