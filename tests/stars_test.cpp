// The stars of a tier after a team match.
#include <gtest/gtest.h>

#include "src/screens/finish/TierStars.h"

// Compares the full list that starSteps makes from the stars before and after a match, so the
// order of steps counts as well as their kind.
TEST(Stars, ComeAndGoOverTheBordersOfTiers) {
    using enum StarStep::What;
    struct Case {
        const char* what;
        TierStars before, after;
        int change;
        std::vector<StarStep> steps;
    };
    // In "the last star first" two stars are won from 2 of 3: star 3 fills the old row, a dark row
    // of 4 replaces it, and star 1 lights there. Becoming a king gives no steps.
    const Case cases[] = {
        {"one more", {30105, 2, 5}, {30105, 3, 5}, 1, {{0, gain, 3}}},
        {"two less", {30105, 3, 5}, {30105, 1, 5}, -2, {{0, loss, 3}, {0.5, loss, 2}}},
        {"nothing", {30105, 3, 5}, {30105, 3, 5}, 0, {}},
        {"a tier up", {30103, 3, 3}, {30104, 1, 4}, 1, {{0, darkRow, 4}, {0, gain, 1}}},
        {"the last star first", {30103, 2, 3}, {30104, 1, 4}, 2, {{0, gain, 3}, {0.5, darkRow, 4}, {0.5, gain, 1}}},
        {"a tier down", {30104, 0, 4}, {30103, 2, 3}, -1, {{0.5, litRow, 3}, {0.5, loss, 3}}},
        {"down from the first star", {30104, 1, 4}, {30103, 3, 3}, -1, {{0.5, loss, 1}, {1, litRow, 3}}},
        {"a king no more", {30125, 0, 0}, {30124, 3, 5}, -1, {{0, litRow, 5}, {0, loss, 5}, {0.5, loss, 4}}},
        {"a king", {30124, 5, 5}, {30125, 1, 0}, 1, {}},
    };
    for (const Case& c : cases) EXPECT_EQ(starSteps(c.before, c.after, c.change), c.steps) << c.what;
}
