// The simple motions of the animations. They squash and stretch: what grows in height loses in width.
#include <algorithm>
#include <unordered_map>

#include "engine/scene/Action.h"
#include "engine/widgets/Animation.h"

namespace {
constexpr double kEntrance = 0.5;  // seconds; entrances take no longer, however long their clip is

double entranceProgress(double seconds, double length) {
    return std::clamp(seconds / std::min(kEntrance, std::max(length, 1e-3)), 0.0, 1.0);
}

// 0 to 1 again and again, as often as fits into the clip at about this pace.
double cycleProgress(double seconds, double length, double period) {
    if (length <= 0) return 0;
    double at = seconds / length * std::max(1.0, std::round(length / period));
    return at - std::floor(at);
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
    constexpr double kOnGround = 0.3;
    double t = cycleProgress(seconds, length, 0.9);
    if (t < kOnGround) return {.scale = stretched(-0.2 * std::sin(kPi * t / kOnGround)), .pivot = -0.5};
    double flight = (t - kOnGround) / (1 - kOnGround), speed = std::sin(2 * kPi * flight);
    return {.shift = {0, 0.25 * 4 * flight * (1 - flight)}, .scale = stretched(0.08 * speed * speed), .pivot = -0.5};
}

Pose roll(double seconds, double length) { return {.turn = 360 * cycleProgress(seconds, length, 6)}; }

// Rays. What they pass over gets bright and dark by turns, which must not be often: a fast flicker makes some people ill.
// So they take six seconds for a round at least. A shorter clip ends after some eighths of it, where they look the same.
Pose spin(double seconds, double length) {
    constexpr double kRound = 6;
    const double eighths = length < kRound ? std::floor(8 * length / kRound) : 8 * std::floor(length / kRound);
    return {.turn = eighths > 0 ? 45 * eighths * seconds / length : 0};
}

Pose pulse(double seconds, double length) {
    double beat = wave(seconds, length, 1.1), after = wave(seconds - 0.12, length, 1.1);
    return {.scale = {1 + 0.05 * beat, 1 + 0.05 * after}};
}

Pose drift(double seconds, double length) {
    double up = wave(seconds, length, 2.4);
    return {.shift = {0, 0.07 * up},
            .scale = stretched(0.025 * wave(seconds + 0.6, length, 2.4)),
            .turn = 2.5 * wave(seconds + 0.3, length, 2.4)};
}

Pose shake(double seconds, double length) {
    constexpr double kShaken = 0.45;  // of each round; then it rests
    double t = cycleProgress(seconds, length, 1.8) / kShaken;
    return t >= 1 ? Pose{} : Pose{.turn = 13 * std::sin(6 * kPi * t) * (1 - t), .pivot = -0.3};
}

// What a row of parts does, each a little later than the one before it.
Pose ripple(double seconds, double length) {
    return {.shift = {0, 0.2 * wave(seconds, length, 1.9)},
            .scale = stretched(0.03 * wave(seconds + 0.4, length, 1.9))};
}

// There for a moment now and then: closed eyes.
Pose blink(double seconds, double length) {
    constexpr double kClosed = 0.05, kEvery = 2.8;
    return {.opacity = cycleProgress(seconds, length, kEvery) > 1 - kClosed ? 1.0 : 0.0};
}

// Slowly up through its place, fading in below and out above; small ones, which are far away, take a shorter way.
Pose soar(double seconds, double length) {
    const double t = cycleProgress(seconds, length, length);
    return {.shift = {0.3 * std::sin(4 * kPi * t), 5 * (t - 0.5)}, .opacity = std::min(1.0, std::sin(kPi * t) * 3)};
}

// Down through its place as slowly, to and fro like a leaf.
Pose fall(double seconds, double length) {
    const double t = cycleProgress(seconds, length, length), way = std::sin(6 * kPi * t);
    return {.shift = {0.5 * way, 5 * (0.5 - t)}, .turn = 35 * way, .opacity = std::min(1.0, std::sin(kPi * t) * 3)};
}

// Along a lying 8 round the middle; the part's own place is the corner of that 8. Parts behind each other crawl.
Pose eight(double seconds, double length) {
    const double turn = 2 * kPi * cycleProgress(seconds, length, length), s = std::sin(turn), c = std::cos(turn);
    constexpr double kHeight = 0.3536;  // of the curve whose width is 1
    return {.spread = {c / (1 + s * s), s * c / (1 + s * s) / kHeight}};
}

// A finger that leads a stick round, and one that holds a button down.
Pose circle(double seconds, double length) {
    const double turn = 2 * kPi * cycleProgress(seconds, length, 2);
    return {.shift = {0.3 * std::sin(turn), 0.3 * std::cos(turn)}};
}

Pose press(double seconds, double length) {
    constexpr double kDown = 0.15, kUp = 0.75;
    const double t = cycleProgress(seconds, length, 1.2);
    const double down = eased(Ease::inOut2, std::clamp(t / kDown, 0.0, 1.0) - std::clamp((t - kUp) / kDown, 0.0, 1.0));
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
