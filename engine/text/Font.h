#pragma once
// Measures and draws text for nodes and pictures.
// The measures come from the font file alone, so they are the same on every screen. A letter is rendered when it is
// first drawn, and then cached.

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
struct Sign;  // a character of a font, or an emoji

// A character or an emoji in a line of text.
struct Glyph {
    Sign* sign = nullptr;  // null: an empty place, such as that of a picture
    double advance = 0;    // distance to the next glyph
    uint32_t letter = 0;   // its first character; "\n" has no advance
    int letterCount = 1;   // number of characters in the text
};
using Line = std::vector<Glyph>;

Line glyphs(std::string_view utf8, const TextStyle& style);
double width(std::span<const Glyph> line);
double width(std::string_view utf8, const TextStyle& style);
// Returns the distance from a line's top to its baseline. Chinese characters and digits are in the middle of the line.
double ascent(const TextStyle& style);
double lineHeight(const TextStyle& style);
void draw(Canvas&, std::span<const Glyph> line, Vec2 baseline, const TextStyle& style);
double lightness(Color color);        // as the eye perceives it, 0 to 1
Color darkenedForPaper(Color color);  // if it is too pale to be read on white

// Renders one line of text for a declared picture. The line is centred in the pixels.
Pixels renderText(std::string_view utf8, const TextStyle& style, double pixelsPerPoint);
// A picture that can be rendered later.
struct PaintJob {
    int width = 0, height = 0;     // 0: there is no such picture
    std::function<Pixels()> draw;  // can be called on any thread
    std::string key;               // identifies the pixels in the cache
};
PaintJob emoji(std::string_view emojiText, int pixelsHigh);  // the game's own picture, or else that of the emoji font
PaintJob ownEmoji(std::string_view emojiText, int pixelsHigh);  // the game's own picture only; defined in Pictures.cpp

void reset();  // drops rendered letters, and looks for the fonts again
}  // namespace Fonts
