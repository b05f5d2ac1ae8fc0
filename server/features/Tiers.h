#pragma once
// The tiers of the two modes that have seasons. Ranked teams have eight metals with three steps each, and above them
// the king. The black hole has seven snakes with three steps each. Each tier takes a certain number of stars, so the
// tier follows from the player's total of stars.

#include "server/LocalServer.h"

// A season lasts a month. These functions return the number of the current one.
int rankedSeason(int64_t now);
int blackHoleSeason(int64_t now);
// Returns the last moment of a season. `ago`: by how many seasons it precedes the current one.
int64_t seasonEnd(int64_t now, int64_t ago);

inline constexpr int kGoldTier = 30107;  // the lowest tier of gold

// Converts the id of a tier in an old account. Each metal had a hundred ids then: 30201 is 30104 now.
int64_t migratedTier(int64_t id);
const Json& tiers();  // a list of {id, name, icon, star, newRank}; `newRank`: the tier in which the next season begins
Json tierOf(int64_t stars);                                  // {id, star}; `star`: the stars within the tier
Json tierOf(LocalServer& server, const std::string& accid);  // the current tier of a player or a resident
int64_t starsAfterSeason(int64_t stars);                     // stars that the next season begins with
const Json& tierRewards();                                   // a list of {rankId, gold, diamonds, prop}

Json blackHoleTierOf(int64_t stars);  // {id, name, icon, star, newRank}
Json blackHoleTierOf(LocalServer& server, const std::string& accid);
int64_t blackHoleStarsAfterSeason(int64_t stars);
Json blackHoleTierRewards();  // a list of {rank, gold, diamonds, prop}
