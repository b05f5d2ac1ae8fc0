#include "engine/widgets/ScrollPhysics.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kResistance = 0.55;  // how much of the finger's way is left just past an end
constexpr double kDrag = 2.0;         // of the speed, each second
constexpr double kFriction = 120;     // points a second, each second: ends a glide in good time
constexpr double kReturn = 14;        // how fast an overstretched content comes back; it never swings
constexpr double kNear = 0.5;         // points from the end that nobody sees
constexpr double kSlow = 30;          // points a second

bool springBack(double end, double give, double seconds, double& at, double& speed) {
    double past = at - end, push = speed + kReturn * past, fade = std::exp(-kReturn * seconds);
    double now = (past + push * seconds) * fade;
    speed = (push - kReturn * (past + push * seconds)) * fade;
    if (std::abs(now) > give) {
        now = std::copysign(give, now);
        speed = 0;
    }
    at = end + now;
    if (std::abs(now) > kNear || std::abs(speed) > kSlow) return true;
    at = end;
    speed = 0;
    return false;
}
}  // namespace

namespace ScrollPhysics {
double pulled(const ScrollRange& range, double wanted) {
    double end = std::clamp(wanted, range.low, range.high), past = std::abs(wanted - end);
    if (past == 0 || range.maxOverscroll <= 0) return end;
    return end +
           std::copysign(range.maxOverscroll * (1 - 1 / (past * kResistance / range.maxOverscroll + 1)), wanted - end);
}

double wantedAt(const ScrollRange& range, double pulled) {
    double end = std::clamp(pulled, range.low, range.high);
    if (pulled == end || range.maxOverscroll <= 0) return end;
    constexpr double kAlmostAll = 0.99;  // beyond it the finger would have gone for miles
    double share = std::min(std::abs(pulled - end) / range.maxOverscroll, kAlmostAll);
    return end + std::copysign(range.maxOverscroll * (1 / (1 - share) - 1) / kResistance, pulled - end);
}

bool step(const ScrollRange& range, double seconds, double& at, double& speed) {
    double end = std::clamp(at, range.low, range.high);
    if (at != end) return springBack(end, range.maxOverscroll, seconds, at, speed);
    if (speed == 0) return false;
    double pace = std::abs(speed), extra = kFriction / kDrag;
    double left = std::log(1 + pace / extra) / kDrag;  // time until it stands
    double time = std::min(seconds, left), fade = std::exp(-kDrag * time);
    at += std::copysign((pace + extra) * (1 - fade) / kDrag - extra * time, speed);
    speed = std::copysign(std::max(0.0, (pace + extra) * fade - extra), speed);
    if (range.maxOverscroll > 0 && (at < range.low || at > range.high)) return true;
    if (seconds < left && at > range.low && at < range.high) return true;
    at = std::clamp(std::round(at), range.low, range.high);  // texts are sharpest on whole points
    speed = 0;
    return false;
}
}  // namespace ScrollPhysics
