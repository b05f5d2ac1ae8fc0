#pragma once
// Lengths and positions as they are written in layout files.

#include <string_view>

#include "engine/base/Parsing.h"

// A length that may depend on the size of the parent: "120", "50%", "100%-20".
struct Measure {
    double fraction = 0, points = 0;
    double inPoints(double parentSize) const { return fraction * parentSize + points; }
    static bool read(std::string_view text, Measure& out);
};

// A position in the parent, or a size.
struct Place {
    Measure x, y;
    Vec2 inPoints(Size parentSize) const { return {x.inPoints(parentSize.width), y.inPoints(parentSize.height)}; }
    bool isRelative() const { return x.fraction != 0 || y.fraction != 0; }
    static bool read(std::string_view text, Place& out);
};
