#pragma once
// A tier of one of the modes that have seasons, ranked teams and the black hole, as the windows of a season show it.

#include <cstdint>
#include <string>

struct SeasonTier {
    std::string name, medal;  // its picture; both empty for a tier that nobody knows
    int metal = 0;            // 1 to 8
    int64_t next = 0;         // the tier that the next season begins with
    int stars = 0;            // so many fill it; the black hole shows none

    static SeasonTier ofRankedTeams(int64_t id);  // 0: the first one
    static SeasonTier ofBlackHole(int64_t id);

    // Which group of stars shows it: each of a few, or a number.
    const char* starGroup() const { return stars == 3 ? "star_3" : stars == 5 ? "star_5" : "star_n"; }
};
