#pragma once
// Where the items of a centred row stand.

#include "engine/scene/Node.h"

namespace AM {
// How many spacings item `index` (from 1) stands right of the middle: of three -1, 0, 1; of four -1.5 to 1.5.
constexpr double getRatioByCount(int count, int index) { return index - (count + 1) / 2.0; }

// The middle of the first of `totalNum` items, whose middles are `offsetX` apart.
inline double get1stPosX(int totalNum, double offsetX, const Node* parent) {
    return parent->width() / 2 + getRatioByCount(totalNum, 1) * offsetX;
}
}  // namespace AM
