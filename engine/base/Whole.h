#pragma once
// Saturating whole numbers: they stop at their limit where others run over. Some amounts of the game grow without end.

#include <cstdint>

namespace Whole {
constexpr int64_t clampedSum(int64_t a, int64_t b) {
    int64_t result = 0;
    return !__builtin_add_overflow(a, b, &result) ? result : b > 0 ? INT64_MAX : INT64_MIN;
}
constexpr int64_t clampedProduct(int64_t a, int64_t b) {
    int64_t result = 0;
    return !__builtin_mul_overflow(a, b, &result) ? result : (a > 0) == (b > 0) ? INT64_MAX : INT64_MIN;
}
}  // namespace Whole
