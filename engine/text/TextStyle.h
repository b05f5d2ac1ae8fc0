#pragma once
// How a text looks, and how it is aligned in its box.

#include <string>

#include "engine/base/Geometry.h"

enum class Align : uint8_t { left, centre, right };
enum class VAlign : uint8_t { top, middle, bottom };

struct TextStyle {
    // A family name or a font file. Empty: the game's own font, which also replaces missing characters of others.
    std::string font;
    double size = 24;
    Color color;
    Color outline;
    double outlineWidth = 0;
    Color shadow;
    Vec2 shadowOffset;  // (0, 0): no shadow
    bool bold = false, italics = false, underline = false, strike = false;
    bool operator==(const TextStyle&) const = default;
};
