#pragma once
// Coming back to life in a match that is played alone: what it costs, and that it is paid once.

#include <vector>

#include "server/LocalServer.h"

inline constexpr int kVipRevivals = 3;  // more of them a match, on the days without adverts

struct RevivalRule {
    std::vector<int> diamonds;  // the first that is paid so costs, the second ...; the last price holds for all others
    int most;                   // a match; 0: as many as one likes
};

// `match` keeps what was paid.
Json reviveCost(const RevivalRule& rule, const Json& match);
// Cards go before diamonds, and first one that runs out, unless the game says what pays
// (`type` 0: cards, 1: diamonds).
Json payRevival(Call& call, Json& match, const RevivalRule& rule);
