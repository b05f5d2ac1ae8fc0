#include "src/screens/finish/TierStars.h"

namespace {
constexpr int kFirstKing = 30125, kLastKing = 99999;
constexpr double kStepSeconds = 0.5;
}  // namespace

bool isKing(int tier) { return tier >= kFirstKing && tier <= kLastKing; }

std::vector<StarStep> starSteps(const TierStars& before, const TierStars& after, int change) {
    std::vector<StarStep> steps;
    auto add = [&](int i, StarStep::What what, int count) { steps.push_back({i * kStepSeconds, what, count}); };
    if (isKing(after.tier)) return steps;
    if (before.tier == kFirstKing && after.tier == kFirstKing - 1) {
        add(0, StarStep::litRow, after.full);
        for (int k = 0; k < after.full - after.stars; ++k) add(k, StarStep::loss, after.full - k);
        return steps;
    }
    const bool same = before.tier == after.tier;
    int star = before.stars;
    for (int i = 0; i < change; ++i) {
        if (!same && star == before.full) {
            add(i, StarStep::darkRow, after.full);
            star = 0;
        }
        ++star;
        add(i, StarStep::gain, star);
    }
    for (int k = 0; k < -change; ++k) {
        const int i = same ? k : k + 1;  // the lost tier stays visible for one step
        if (!same && star == 0) {
            star = after.full;
            add(i, StarStep::litRow, star);
        }
        add(i, StarStep::loss, star);
        --star;
    }
    // If the first star of a tier was lost, the tier below is full.
    if (!same && change < 0 && star == 0 && after.stars == after.full) add(1 - change, StarStep::litRow, after.full);
    return steps;
}
