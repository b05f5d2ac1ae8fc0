#pragma once
// Breaks text into lines, as Chinese and Western readers expect.

#include <span>
#include <vector>

#include "engine/text/Font.h"

struct TextLine {
    size_t from = 0, to = 0;  // indexes of letters
    double width = 0;         // without blanks at the end of the line
};

// Returns where an aligned line begins, if the box is wider than the line by `room`.
double lineStart(Align align, double room);

// `width` 0: a line ends only at "\n". `byLetter`: it may end between any two letters.
std::vector<TextLine> wrap(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
// For centred text: as many lines as `wrap`, but of similar length. The first of two lines ends at a pause in the
// sentence, if possible.
std::vector<TextLine> wrapEvenly(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
// For other short text: like `wrap`, but the first of two lines ends at a pause, if possible.
std::vector<TextLine> wrapShort(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
