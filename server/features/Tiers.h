#pragma once
// The ranked tiers: eight metals of three steps each.

#include "server/LocalServer.h"

Json tiers();        // {id, name, icon, star, newRank}
Json tierOf(const Json& account);  // {id, star}, by the stars of its `rank`
Json tierRewards();  // {rankId, gold, diamonds, prop}
