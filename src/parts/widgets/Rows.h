#pragma once
// Calculates the positions of items in a centred row.

#include "engine/scene/Node.h"

namespace AM {
// Returns the position of item `index` (from 1) relative to the middle, in spacings: -1, 0, 1 for three items; -1.5 to
// 1.5 for four.
constexpr double getRatioByCount(int count, int index) { return index - (count + 1) / 2.0; }

// Returns the x of the first of `totalNum` items whose middles are `offsetX` apart.
inline double get1stPosX(int totalNum, double offsetX, const Node* parent) {
    return parent->width() / 2 + getRatioByCount(totalNum, 1) * offsetX;
}
}  // namespace AM
