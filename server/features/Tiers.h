#pragma once
// The tiers of the two modes that have seasons: eight metals for ranked teams, seven snakes for the black hole, three steps
// each, and the king of the teams above them. A player has so many stars of a season; where they lead follows from what
// each tier takes to be filled.

#include "server/LocalServer.h"

// A season lasts a month. The numbers of those that run:
int rankedSeason(int64_t now);
int blackHoleSeason(int64_t now);
int64_t seasonEnd(int64_t now, int64_t ago);  // last moment of the season so many before the current one

inline constexpr int kGoldTier = 30107;  // the first of gold

int64_t migratedTier(int64_t id);  // each metal once had a hundred numbers of its own: 30201 is 30104
const Json& tiers();               // {id, name, icon, star, newRank}
Json tierOf(int64_t stars);        // {id, star}
Json tierOf(LocalServer& server, const std::string& accid);  // of a player or a resident, now
int64_t starsAfterSeason(int64_t stars);                     // stars that the next season begins with
const Json& tierRewards();                                   // {rankId, gold, diamonds, prop}

Json blackHoleTierOf(int64_t stars);  // {id, name, icon, star, newRank}
Json blackHoleTierOf(LocalServer& server, const std::string& accid);
int64_t blackHoleStarsAfterSeason(int64_t stars);
Json blackHoleTierRewards();  // {rank, gold, diamonds, prop}
