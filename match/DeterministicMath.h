#pragma once
// The functions that a match reckons with. The library's own differ in the last digit from one processor to the next, and
// after some seconds two machines would play two different matches. These add, multiply, divide and take square roots
// alone, which is the same everywhere.

#include <cmath>

#include "engine/base/Geometry.h"

namespace arena {
inline double wrapped(double angle) {  // into -pi .. pi
    return angle >= -kPi && angle <= kPi ? angle : std::remainder(angle, 2 * kPi);
}

inline Vec2 towards(double heading) {
    // A quarter of a turn at a time, and the rest, at most an eighth, by its series.
    const double angle = wrapped(heading), quarters = std::floor(angle * (2 / kPi) + 0.5);
    const double rest = angle - quarters * (kPi / 2), square = rest * rest;
    double sine = 1, cosine = 1;
    for (int n = 14; n > 0; n -= 2) {
        sine = 1 - square * sine / (n * (n + 1));
        cosine = 1 - square * cosine / (n * (n - 1));
    }
    sine *= rest;
    switch (int(quarters) & 3) {
        case 0:
            return {cosine, sine};
        case 1:
            return {-sine, cosine};
        case 2:
            return {-cosine, -sine};
        default:
            return {sine, -cosine};
    }
}

inline double headingOf(Vec2 way) {
    constexpr double kTangent = 0.41421356237309503;  // of a sixteenth of a turn: the series is quick up to there
    const double x = std::abs(way.x), y = std::abs(way.y), longer = std::max(x, y);
    if (longer == 0) return 0;
    double ratio = std::min(x, y) / longer, angle = 0, sum = 0;
    if (ratio > kTangent) angle = kPi / 4, ratio = (ratio - 1) / (ratio + 1);
    for (int odd = 33; odd > 0; odd -= 2) sum = 1.0 / odd - ratio * ratio * sum;
    angle += ratio * sum;
    if (y > x) angle = kPi / 2 - angle;
    if (way.x < 0) angle = kPi - angle;
    return way.y < 0 ? -angle : angle;
}

inline constexpr double kLogOfTwo = 0.69314718055994531;

inline double binaryLog(double x) {  // of what is above 0
    int exponent = 0;
    double part = std::frexp(x, &exponent);
    if (part < 0.70710678118654757) part *= 2, --exponent;
    const double share = (part - 1) / (part + 1);
    double sum = 0;
    for (int odd = 19; odd > 0; odd -= 2) sum = 1.0 / odd + share * share * sum;
    return exponent + 2 / kLogOfTwo * share * sum;
}

inline double power(double x, double exponent) {  // of what is not below 0
    if (x <= 0) return 0;
    const double all = exponent * binaryLog(x), whole = std::floor(all + 0.5), rest = (all - whole) * kLogOfTwo;
    double sum = 1;
    for (int n = 14; n > 0; --n) sum = 1 + rest * sum / n;
    return std::ldexp(sum, int(whole));
}
}  // namespace arena
