#pragma once
// Lengths and places as they are written in layout files.

#include <string_view>

#include "engine/base/Parsing.h"

// A length that may follow the parent's: "120", "50%", "100%-20".
struct Measure {
    double fraction = 0, points = 0;
    double of(double whole) const { return fraction * whole + points; }
    static bool read(std::string_view text, Measure& out);
};

// Two of them: a place in the parent, or a size.
struct Place {
    Measure x, y;
    Vec2 of(Size whole) const { return {x.of(whole.width), y.of(whole.height)}; }
    bool isRelative() const { return x.fraction != 0 || y.fraction != 0; }
    static bool read(std::string_view text, Place& out);
};
