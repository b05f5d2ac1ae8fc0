#pragma once
// The ranked tiers: eight metals of three steps each.

#include "server/LocalServer.h"

ordered tiers();        // {id, name, icon, star, newRank}
ordered tierRewards();  // {rankId, gold, diamonds, prop}
