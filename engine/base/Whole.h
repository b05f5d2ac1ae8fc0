#pragma once
// Adds and multiplies whole numbers without overflow: a result beyond the range of int64_t becomes its limit. Some
// amounts in the game grow without end.

#include <cstdint>

namespace Whole {
constexpr int64_t clampedSum(int64_t a, int64_t b) {
    int64_t result = 0;
    if (!__builtin_add_overflow(a, b, &result)) return result;
    return b > 0 ? INT64_MAX : INT64_MIN;
}
constexpr int64_t clampedProduct(int64_t a, int64_t b) {
    int64_t result = 0;
    if (!__builtin_mul_overflow(a, b, &result)) return result;
    return (a > 0) == (b > 0) ? INT64_MAX : INT64_MIN;
}
}  // namespace Whole
