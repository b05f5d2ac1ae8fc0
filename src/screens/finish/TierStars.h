#pragma once
// Calculates how the stars of a ranked tier change after a match, as the steps of an animation.

#include <cstdint>
#include <vector>

struct TierStars {
    int tier = 0, stars = 0;
    int maxStars = 0;  // number of stars that complete the tier
};

struct StarStep {
    enum Kind : uint8_t {
        gain,     // star number `count` lights up
        loss,     // star number `count` goes out
        darkRow,  // a new row of `count` stars appears, all dark
        litRow,   // a new row of `count` stars appears, all lit
    };
    double at;  // seconds
    Kind kind;
    int count;
    bool operator==(const StarStep&) const = default;
};

bool isKingTier(int tier);  // king tiers are the highest ones; they show a number instead of a row of stars
// `change`: how many stars the player has won or, if negative, lost
std::vector<StarStep> starSteps(const TierStars& before, const TierStars& after, int change);
