#pragma once
// Measuring and placing text, shared by everything that writes: glyphs come from one atlas a font, size and outline.

#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/Pictures.h"
#include "engine/text/Text.h"

namespace Fonts {
struct Glyph {             // one placed character or emoji
    FrameRef picture;      // its frame; null for a blank
    FrameRef outline;      // drawn below it
    Rect where;            // relative to the line's left end and baseline, y up
    double advance = 0;
    bool colored = false;  // an emoji: not tinted by the text's colour
    uint32_t letter = 0;
};
std::vector<Glyph> glyphs(std::string_view utf8, const TextStyle& style);
double width(std::string_view utf8, const TextStyle& style);
double ascent(const TextStyle& style);
double lineHeight(const TextStyle& style);
void draw(Canvas&, const std::vector<Glyph>& line, Vec2 baseline, const TextStyle& style);
void reset();
}  // namespace Fonts

// UTF-8 by characters. A broken byte counts as one character, so nothing here fails.
namespace Utf8 {
int length(std::string_view text);
std::string part(std::string_view text, int from, int count);
std::vector<uint32_t> letters(std::string_view text);
std::string from(uint32_t letter);
std::string valid(std::string_view text);  // broken bytes become U+FFFD
}  // namespace Utf8
