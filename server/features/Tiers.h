#pragma once
// The ranked tiers: eight metals of three steps each.

#include "server/LocalServer.h"

Json tiers();        // {id, name, icon, star, newRank}
Json tierRewards();  // {rankId, gold, diamonds, prop}
