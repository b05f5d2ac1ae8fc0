/*
 * Replays a change of stars one by one, keeping the lit count in `star` and adding a step every
 * half second. When the tier changes, a new row is inserted at the point where the old one is full
 * or empty.
 */
#include "src/screens/finish/TierStars.h"

namespace {
constexpr int kFirstKing = 30125, kLastKing = 99999;
constexpr double kStepSeconds = 0.5;
}  // namespace

bool isKingTier(int tier) { return tier >= kFirstKing && tier <= kLastKing; }

std::vector<StarStep> starSteps(const TierStars& before, const TierStars& after, int change) {
    std::vector<StarStep> steps;
    auto addStep = [&](int i, StarStep::Kind kind, int count) { steps.push_back({i * kStepSeconds, kind, count}); };
    if (isKingTier(after.tier)) return steps;
    // A king tier has no row to start from, so a full one is shown first. With 5 stars at most and
    // 4 left, star 5 goes out at 0 seconds.
    if (before.tier == kFirstKing && after.tier == kFirstKing - 1) {
        addStep(0, StarStep::litRow, after.maxStars);
        for (int k = 0; k < after.maxStars - after.stars; ++k) addStep(k, StarStep::loss, after.maxStars - k);
        return steps;
    }
    const bool isSameTier = before.tier == after.tier;
    int star = before.stars;
    for (int i = 0; i < change; ++i) {
        // From 4 of 5 stars with a change of 2, star 5 lights up at 0 seconds; the dark row and
        // its star 1 follow at 0.5.
        if (!isSameTier && star == before.maxStars) {
            addStep(i, StarStep::darkRow, after.maxStars);
            star = 0;
        }
        ++star;
        addStep(i, StarStep::gain, star);
    }
    for (int k = 0; k < -change; ++k) {
        const int i = isSameTier ? k : k + 1;  // the lost tier stays visible for one step
        if (!isSameTier && star == 0) {
            star = after.maxStars;
            addStep(i, StarStep::litRow, star);
        }
        addStep(i, StarStep::loss, star);
        --star;
    }
    // If the first star of a tier was lost, the tier below is full.
    if (!isSameTier && change < 0 && star == 0 && after.stars == after.maxStars)
        addStep(1 - change, StarStep::litRow, after.maxStars);
    return steps;
}
