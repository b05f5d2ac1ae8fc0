#pragma once
// How the stars of a tier come and go after a team match: steps in time, which the results draw.

#include <cstdint>
#include <vector>

struct TierStars {
    int tier = 0, stars = 0;
    int full = 0;  // so many fill the tier
};

struct StarStep {
    enum What : uint8_t {
        gain,     // the star at `count` lights up
        loss,     // ... goes out
        darkRow,  // the row is laid out anew with `count` stars
        litRow,
    };
    double at;  // seconds
    What what;
    int count;
    bool operator==(const StarStep&) const = default;
};

bool isKing(int tier);  // its stars are a number, not a row
// `change`: stars that were won or, below 0, lost.
std::vector<StarStep> starSteps(const TierStars& before, const TierStars& after, int change);
