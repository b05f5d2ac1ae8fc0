// The motions that an animation's file can name, such as "pop" or "swing". Most of them squash and stretch: a part that
// gets higher gets narrower.
#include <algorithm>
#include <unordered_map>

#include "engine/scene/Action.h"
#include "engine/widgets/Animation.h"

namespace {
constexpr double kMaxEntranceSeconds = 0.5;  // however long the clip is

double entranceProgress(double seconds, double length) {
    return std::clamp(seconds / std::min(kMaxEntranceSeconds, std::max(length, 1e-3)), 0.0, 1.0);
}

// Returns the progress within a cycle, from 0 to 1. A clip consists of whole cycles of about `period` seconds.
double cycleProgress(double seconds, double length, double period) {
    if (length <= 0) return 0;
    double cycles = seconds / length * std::max(1.0, std::round(length / period));
    return cycles - std::floor(cycles);
}
double wave(double seconds, double length, double period) {
    return std::sin(2 * kPi * cycleProgress(seconds, length, period));
}

Vec2 stretched(double by) { return {1 / (1 + by), 1 + by}; }

Pose still(double, double) { return {}; }

Pose pop(double seconds, double length) {
    double t = entranceProgress(seconds, length);
    double grown = eased(Ease::backOut, t), wobble = 0.25 * std::sin(3 * kPi * t) * (1 - t);
    Vec2 shape = stretched(wobble);
    return {.scale = {grown * shape.x, grown * shape.y}};
}

Pose rise(double seconds, double length) {
    double t = entranceProgress(seconds, length);
    double wobble = 0.2 * std::sin(2 * kPi * t) * (1 - t);
    return {.shift = {0, -0.8 * (1 - eased(Ease::backOut, t))},
            .scale = stretched(wobble),
            .opacity = std::min(1.0, t * 3),
            .pivot = -0.5};
}

Pose fade(double seconds, double length) {
    double t = length > 0 ? std::clamp(seconds / length, 0.0, 1.0) : 1;
    return {.opacity = std::min(1.0, std::sin(kPi * t) * 2)};
}

Pose burst(double seconds, double length) {
    double t = length > 0 ? std::clamp(seconds / length, 0.0, 1.0) : 1;
    double size = std::sin(kPi * std::pow(t, 0.6));
    return {.scale = {size, size},
            .turn = 120 * t,
            .opacity = std::min(1.0, (1 - t) * 2),
            .spread = {eased(Ease::out4, t), eased(Ease::out4, t)}};
}

Pose swing(double seconds, double length) { return {.turn = 9 * wave(seconds, length, 1.4), .pivot = 0.5}; }

Pose bounce(double seconds, double length) {
    constexpr double kGroundShare = 0.3;  // of each cycle
    double t = cycleProgress(seconds, length, 0.9);
    if (t < kGroundShare) return {.scale = stretched(-0.2 * std::sin(kPi * t / kGroundShare)), .pivot = -0.5};
    double flight = (t - kGroundShare) / (1 - kGroundShare), speed = std::sin(2 * kPi * flight);
    return {.shift = {0, 0.25 * 4 * flight * (1 - flight)}, .scale = stretched(0.08 * speed * speed), .pivot = -0.5};
}

Pose roll(double seconds, double length) { return {.turn = 360 * cycleProgress(seconds, length, 6)}; }

// Turns rays behind a picture. Each ray that passes makes the picture under it brighter and darker, and a fast flicker
// makes some people ill. So a full turn takes at least six seconds. A shorter clip ends after some eighths of a turn,
// when the rays look the same as at the start.
Pose spin(double seconds, double length) {
    constexpr double kMinTurnSeconds = 6;
    const double eighths =
        length < kMinTurnSeconds ? std::floor(8 * length / kMinTurnSeconds) : 8 * std::floor(length / kMinTurnSeconds);
    return {.turn = eighths > 0 ? 45 * eighths * seconds / length : 0};
}

Pose pulse(double seconds, double length) {
    double width = wave(seconds, length, 1.1), height = wave(seconds - 0.12, length, 1.1);
    return {.scale = {1 + 0.05 * width, 1 + 0.05 * height}};
}

Pose drift(double seconds, double length) {
    double lift = wave(seconds, length, 2.4);
    return {.shift = {0, 0.07 * lift},
            .scale = stretched(0.025 * wave(seconds + 0.6, length, 2.4)),
            .turn = 2.5 * wave(seconds + 0.3, length, 2.4)};
}

Pose shake(double seconds, double length) {
    constexpr double kShakeShare = 0.45;  // of each cycle; then the part rests
    double t = cycleProgress(seconds, length, 1.8) / kShakeShare;
    return t >= 1 ? Pose{} : Pose{.turn = 13 * std::sin(6 * kPi * t) * (1 - t), .pivot = -0.3};
}

// For a row of parts, each with a little more delay than the one before it.
Pose ripple(double seconds, double length) {
    return {.shift = {0, 0.2 * wave(seconds, length, 1.9)},
            .scale = stretched(0.03 * wave(seconds + 0.4, length, 1.9))};
}

// Closed eyes: visible only for a moment now and then.
Pose blink(double seconds, double length) {
    constexpr double kClosedShare = 0.05, kPeriod = 2.8;
    return {.opacity = cycleProgress(seconds, length, kPeriod) > 1 - kClosedShare ? 1.0 : 0.0};
}

// Rises slowly from below the part's position to above it, fading in and out. Small parts, which look farther away,
// move less.
Pose soar(double seconds, double length) {
    const double t = cycleProgress(seconds, length, length);
    return {.shift = {0.3 * std::sin(4 * kPi * t), 5 * (t - 0.5)}, .opacity = std::min(1.0, std::sin(kPi * t) * 3)};
}

// Falls in the same way, swaying like a leaf.
Pose fall(double seconds, double length) {
    const double t = cycleProgress(seconds, length, length), sway = std::sin(6 * kPi * t);
    return {.shift = {0.5 * sway, 5 * (0.5 - t)}, .turn = 35 * sway, .opacity = std::min(1.0, std::sin(kPi * t) * 3)};
}

// Follows a figure 8 on its side around the animation's centre. The part's own position is a corner of the box around
// that 8. Parts with different delays crawl one behind the other.
Pose eight(double seconds, double length) {
    const double angle = 2 * kPi * cycleProgress(seconds, length, length), sine = std::sin(angle),
                 cosine = std::cos(angle);
    constexpr double kHeight = 0.3536;  // half the curve's height if half its width is 1
    return {.spread = {cosine / (1 + sine * sine), sine * cosine / (1 + sine * sine) / kHeight}};
}

// A finger that moves a joystick round.
Pose circle(double seconds, double length) {
    const double angle = 2 * kPi * cycleProgress(seconds, length, 2);
    return {.shift = {0.3 * std::sin(angle), 0.3 * std::cos(angle)}};
}

// A finger that holds a button down.
Pose press(double seconds, double length) {
    constexpr double kDownShare = 0.15, kUpStart = 0.75;
    const double t = cycleProgress(seconds, length, 1.2);
    const double down =
        eased(Ease::inOut2, std::clamp(t / kDownShare, 0.0, 1.0) - std::clamp((t - kUpStart) / kDownShare, 0.0, 1.0));
    return {.scale = {1 - 0.14 * down, 1 - 0.14 * down}, .turn = -8 * down, .pivot = 0.5};
}

const std::unordered_map<std::string_view, Motion> kMotions{
    {"still", still}, {"pop", pop},       {"rise", rise},   {"fade", fade},     {"burst", burst},
    {"swing", swing}, {"bounce", bounce}, {"spin", spin},   {"pulse", pulse},   {"float", drift},
    {"shake", shake}, {"wave", ripple},   {"blink", blink}, {"circle", circle}, {"press", press},
    {"soar", soar},   {"fall", fall},     {"eight", eight}, {"roll", roll},
};
}  // namespace

Pose& Pose::operator+=(const Pose& other) {
    shift += other.shift;
    scale = {scale.x * other.scale.x, scale.y * other.scale.y};
    turn += other.turn;
    opacity *= other.opacity;
    spread = {spread.x * other.spread.x, spread.y * other.spread.y};
    if (other.pivot != 0) pivot = other.pivot;
    return *this;
}

Motion findMotion(std::string_view name) {
    auto found = kMotions.find(name);
    return found == kMotions.end() ? nullptr : found->second;
}
