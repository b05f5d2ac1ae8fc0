// The black hole grows in the middle, pulls at those who come near, and the best sweets lie at its rim.

#include "native/arena/Challenges.h"
#include "native/arena/Match.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr double kSmall = 150, kLarge = 600;  // radius, as the match begins and ends
constexpr double kReach = 400, kPull = 90, kFed = 0.4;
constexpr double kTon = 1e6, kLastSeconds = 20;
}  // namespace

Pit::Pit(Match& match, uint64_t seed) : Challenge(match, seed), still_(match.start()["needGuide"].flag()) {
    Hole& hole = world().hole;
    hole.radius = kSmall;
    hole.reach = kReach;
    hole.pull = kPull;
    hole.fed = kFed;
}

void Pit::tick() {
    if (still_) return;
    world().hole.radius = kSmall + (kLarge - kSmall) * std::min(1.0, seconds() / match_.mode().seconds);
    if (!ton_ && match_.scoreOf(player()) >= kTon) ton_ = true, say(texts::kTon);
    if (!last_ && match_.secondsLeft() <= kLastSeconds) last_ = true, say(texts::kLastFeast);
}
}  // namespace arena
