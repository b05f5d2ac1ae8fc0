#include "engine/widgets/ScrollPhysics.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kResistance = 0.55;  // share of the finger's way that the content follows just past an end
constexpr double kDrag = 2.0;         // the rate per second at which the speed decays
constexpr double kFriction = 120;     // points per second, lost each second in addition, so that a glide ends soon
constexpr double kSpringRate = 14;    // how fast the content springs back; it never swings
constexpr double kNear = 0.5;         // points; this close to the end, and slower than kSlow, the content stops there
constexpr double kSlow = 30;          // points per second

bool springBack(double end, double maxOverscroll, double seconds, double& position, double& speed) {
    double distance = position - end, impulse = speed + kSpringRate * distance, fade = std::exp(-kSpringRate * seconds);
    double newDistance = (distance + impulse * seconds) * fade;
    speed = (impulse - kSpringRate * (distance + impulse * seconds)) * fade;
    if (std::abs(newDistance) > maxOverscroll) {
        newDistance = std::copysign(maxOverscroll, newDistance);
        speed = 0;
    }
    position = end + newDistance;
    if (std::abs(newDistance) > kNear || std::abs(speed) > kSlow) return true;
    position = end;
    speed = 0;
    return false;
}
}  // namespace

namespace ScrollPhysics {
double pulled(const ScrollRange& range, double wanted) {
    double end = std::clamp(wanted, range.low, range.high), distance = std::abs(wanted - end);
    if (distance == 0 || range.maxOverscroll <= 0) return end;
    return end + std::copysign(range.maxOverscroll * (1 - 1 / (distance * kResistance / range.maxOverscroll + 1)),
                               wanted - end);
}

double wantedAt(const ScrollRange& range, double pulled) {
    double end = std::clamp(pulled, range.low, range.high);
    if (pulled == end || range.maxOverscroll <= 0) return end;
    constexpr double kAlmostAll = 0.99;  // a greater share would put the finger very far away
    double share = std::min(std::abs(pulled - end) / range.maxOverscroll, kAlmostAll);
    return end + std::copysign(range.maxOverscroll * (1 / (1 - share) - 1) / kResistance, pulled - end);
}

bool step(const ScrollRange& range, double seconds, double& position, double& speed) {
    double nearest = std::clamp(position, range.low, range.high);
    if (position != nearest) return springBack(nearest, range.maxOverscroll, seconds, position, speed);
    if (speed == 0) return false;
    double absoluteSpeed = std::abs(speed), frictionSpeed = kFriction / kDrag;
    double secondsLeft = std::log(1 + absoluteSpeed / frictionSpeed) / kDrag;  // until it stops
    double time = std::min(seconds, secondsLeft), fade = std::exp(-kDrag * time);
    position += std::copysign((absoluteSpeed + frictionSpeed) * (1 - fade) / kDrag - frictionSpeed * time, speed);
    speed = std::copysign(std::max(0.0, (absoluteSpeed + frictionSpeed) * fade - frictionSpeed), speed);
    if (range.maxOverscroll > 0 && (position < range.low || position > range.high)) return true;
    if (seconds < secondsLeft && position > range.low && position < range.high) return true;
    position = std::clamp(std::round(position), range.low, range.high);  // texts are sharpest at whole points
    speed = 0;
    return false;
}
}  // namespace ScrollPhysics
