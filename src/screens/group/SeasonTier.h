#pragma once
// A tier of one of the modes that have seasons, ranked teams and the black hole, as the windows of a season show it.

#include <cstdint>
#include <string>

#include "src/parts/widgets/ByName.h"

struct SeasonTier {
    std::string name, medal;  // its picture; both empty for a tier that nobody knows
    int medalNumber = 0;      // 1 to 8
    int64_t next = 0;         // the tier that the next season begins with
    int maxStars = 0;         // so many fill it; the black hole shows none

    static SeasonTier ofRankedTeams(int64_t id);  // 0: the first one
    static SeasonTier ofBlackHole(int64_t id);
};

// The stars that fill a tier, so many of them lit: "star_3" or "star_5" with "star_1" ..., or "star_9" with "star_num" for
// kings, who gather them.
void showTierStars(const ByName& in, int full, int lit);
