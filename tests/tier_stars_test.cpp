// Tests how the stars of a tier change after a match of ranked teams.
#include <gtest/gtest.h>

#include "src/screens/finish/TierStars.h"

TEST(TierStars, ChangeWithinAndAcrossTiers) {
    using enum StarStep::Kind;
    // The three numbers of TierStars are the tier, its lit stars and the length of its row, which
    // is 0 in the highest tiers. A step has a time, a kind, and a star or row length.
    struct Case {
        const char* name;
        TierStars before, after;
        int change;
        std::vector<StarStep> steps;
    };
    // Stars change half a second apart. When the tier changes, the new row is set at the same
    // moment as its first star: a dark row on the way up, a lit one on the way down. From {30125,
    // 0, 0} to three of five stars, the row starts with five lit and loses the fifth and the
    // fourth.
    const Case cases[] = {
        {"a star won", {30105, 2, 5}, {30105, 3, 5}, 1, {{0, gain, 3}}},
        {"two stars lost", {30105, 3, 5}, {30105, 1, 5}, -2, {{0, loss, 3}, {0.5, loss, 2}}},
        {"no change", {30105, 3, 5}, {30105, 3, 5}, 0, {}},
        {"the next tier", {30103, 3, 3}, {30104, 1, 4}, 1, {{0, darkRow, 4}, {0, gain, 1}}},
        {"the last star of a tier, then the next tier",
         {30103, 2, 3},
         {30104, 1, 4},
         2,
         {{0, gain, 3}, {0.5, darkRow, 4}, {0.5, gain, 1}}},
        {"the tier below", {30104, 0, 4}, {30103, 2, 3}, -1, {{0.5, litRow, 3}, {0.5, loss, 3}}},
        {"the first star of a tier lost", {30104, 1, 4}, {30103, 3, 3}, -1, {{0.5, loss, 1}, {1, litRow, 3}}},
        {"down from the highest tiers",
         {30125, 0, 0},
         {30124, 3, 5},
         -1,
         {{0, litRow, 5}, {0, loss, 5}, {0.5, loss, 4}}},
        {"up to the highest tiers", {30124, 5, 5}, {30125, 1, 0}, 1, {}},
    };
    for (const Case& c : cases) EXPECT_EQ(starSteps(c.before, c.after, c.change), c.steps) << c.name;
}
