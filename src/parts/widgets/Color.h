#pragma once
// Colours by name, and by the codes that layouts and tables use.

#include "engine/base/Geometry.h"

namespace CLR {
inline constexpr Color c1{255, 255, 0}, c2{255, 255, 255}, c3{100, 100, 100}, c4{254, 85, 85}, c5{74, 142, 255};
}

constexpr Color toC3B(unsigned rgb = 0) { return Color::hex(rgb); }

namespace ColorConst {
struct Row {
    Color color, outlineColor;
    int outlineSize = 0;  // 0: no outline
};
const Row* getColorNew(int code);  // null for an unknown code
constexpr Color numberToColor3B(unsigned rgb) { return toC3B(rgb); }
}  // namespace ColorConst
