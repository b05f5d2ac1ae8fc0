#pragma once
// A tier of a mode with seasons (ranked teams, black hole), as the windows of a season show it.

#include <cstdint>
#include <string>

#include "src/parts/widgets/ByName.h"

struct SeasonTier {
    std::string name, medal;  // medal: its picture. Both are empty for an unknown tier
    int medalNumber = 0;      // 1 to 8
    int64_t next = 0;         // the tier that the next season begins with
    int maxStars = 0;         // stars that fill it; 0 in the black hole

    static SeasonTier ofRankedTeams(int64_t id);  // 0: the first tier
    static SeasonTier ofBlackHole(int64_t id);
};

// Shows how many stars of a tier are lit. "star_3" and "star_5" have "star_1" and so on. "star_9" has the number
// "star_num" for the king tier, where the stars have no limit.
void showTierStars(const ByName& in, int maxStars, int stars);
