#pragma once
// Words, numbers, colours and lengths as they are written in layout files.

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"

std::vector<std::string_view> words(std::string_view text);  // separated by blanks
bool readNumber(std::string_view text, double& out);         // the whole text must be one
bool readColor(std::string_view text, Color& out);           // "#RRGGBB" or "#RRGGBBAA"

// A length that may follow the parent's: "120", "50%", "100%-20".
struct Measure {
    double share = 0, points = 0;
    double of(double whole) const { return share * whole + points; }
    static bool read(std::string_view text, Measure& out);
};

// Two of them: a place in the parent, or a size.
struct Place {
    Measure x, y;
    Vec2 of(Size whole) const { return {x.of(whole.width), y.of(whole.height)}; }
    bool follows() const { return x.share != 0 || y.share != 0; }
    static bool read(std::string_view text, Place& out);
};
