#pragma once
// How a text looks and where it stands in its box.

#include <string>

#include "engine/base/Geometry.h"

enum class Align : uint8_t { left, centre, right };
enum class VAlign : uint8_t { top, middle, bottom };

struct TextStyle {
    std::string font;  // a family name or a font file; empty: the game's own. Chinese always has a fallback
    double size = 24;
    Color color;
    Color outline;
    double outlineWidth = 0;
    Color shadow;
    Vec2 shadowOffset;  // none: (0, 0)
    bool bold = false, italics = false, underline = false, strike = false;
    bool operator==(const TextStyle&) const = default;
};
