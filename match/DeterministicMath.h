#pragma once
// Mathematical functions with the same result on every computer, to the last digit. The results of the standard library
// differ between processors, and after some seconds two computers would play different matches. These functions use
// only operations whose results never differ.

#include <cmath>

#include "engine/base/Geometry.h"

namespace arena {
inline double wrapAngle(double angle) {  // the same angle between -pi and pi
    return angle >= -kPi && angle <= kPi ? angle : std::remainder(angle, 2 * kPi);
}

// Returns the vector of length 1 with this heading.
inline Vec2 unitVector(double heading) {
    // Splits the angle into quarter turns and a rest of at most an eighth of a turn, for which the series is short.
    const double angle = wrapAngle(heading), quarters = std::floor(angle * (2 / kPi) + 0.5);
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

// Returns the angle of the vector, between -pi and pi.
inline double headingOf(Vec2 vector) {
    constexpr double kTangent = 0.41421356237309503;  // of a sixteenth of a turn; up to this ratio, the series is short
    const double x = std::abs(vector.x), y = std::abs(vector.y), longer = std::max(x, y);
    if (longer == 0) return 0;
    double ratio = std::min(x, y) / longer, angle = 0, sum = 0;
    if (ratio > kTangent) {
        angle = kPi / 4;
        ratio = (ratio - 1) / (ratio + 1);
    }
    for (int odd = 33; odd > 0; odd -= 2) sum = 1.0 / odd - ratio * ratio * sum;
    angle += ratio * sum;
    if (y > x) angle = kPi / 2 - angle;
    if (vector.x < 0) angle = kPi - angle;
    return vector.y < 0 ? -angle : angle;
}

inline constexpr double kLogOfTwo = 0.69314718055994531;

inline double binaryLog(double x) {  // `x` must be above 0
    int exponent = 0;
    double mantissa = std::frexp(x, &exponent);
    if (mantissa < 0.70710678118654757) {
        mantissa *= 2;
        --exponent;
    }
    const double ratio = (mantissa - 1) / (mantissa + 1);
    double sum = 0;
    for (int odd = 19; odd > 0; odd -= 2) sum = 1.0 / odd + ratio * ratio * sum;
    return exponent + 2 / kLogOfTwo * ratio * sum;
}

inline double power(double x, double exponent) {  // `x` must not be negative
    if (x <= 0) return 0;
    const double exponentOfTwo = exponent * binaryLog(x), whole = std::floor(exponentOfTwo + 0.5),
                 rest = (exponentOfTwo - whole) * kLogOfTwo;
    double sum = 1;
    for (int n = 14; n > 0; --n) sum = 1 + rest * sum / n;
    return std::ldexp(sum, int(whole));
}
}  // namespace arena
