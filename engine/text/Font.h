#pragma once
// Measuring and placing text, shared by everything that writes. Measures come from the font file alone, so they are the
// same on every screen; a letter is painted when it is first drawn, and kept.

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/text/TextStyle.h"
#include "engine/text/Utf8.h"

class Canvas;
struct Pixels;

namespace Fonts {
struct Sign;  // a character of a font, or an emoji, with its pictures

struct Glyph {             // one place in a line
    Sign* sign = nullptr;  // null: a gap
    double advance = 0;    // to the next one
    uint32_t letter = 0;   // its first character; "\n" stays in the line with no advance
    int letters = 1;       // how many characters of the text it stands for
};
using Line = std::vector<Glyph>;

Line glyphs(std::string_view utf8, const TextStyle& style);
double width(std::span<const Glyph> line);
double width(std::string_view utf8, const TextStyle& style);
double ascent(
    const TextStyle& style);  // from a line's top to its baseline; Chinese and digits then stand in its middle
double lineHeight(const TextStyle& style);
void draw(Canvas&, std::span<const Glyph> line, Vec2 baseline, const TextStyle& style);
double lightness(Color color);        // 0 to 1, as the eye sees it
Color darkenedForPaper(Color color);  // no paler than can be read on white

// For pictures that are drawn from data. The line is centred in its pixels as it is in its line height.
Pixels renderText(std::string_view utf8, const TextStyle& style, double pixelsPerPoint);
struct PaintJob {                  // to be done
    int width = 0, height = 0;     // 0: there is no such picture
    std::function<Pixels()> draw;  // on any thread
    std::string key;               // of the pixels
};
PaintJob emoji(std::string_view sign, int pixelsHigh);     // the game's own, else the emoji font's
PaintJob ownEmoji(std::string_view sign, int pixelsHigh);  // drawn in res/pictures/signs.svg; written in Pictures.cpp

void reset();  // forget what was painted, and fonts from the search paths
}  // namespace Fonts
