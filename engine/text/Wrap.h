#pragma once
// Breaks a row of placed letters into lines, as Chinese and Western readers expect it.

#include <span>
#include <vector>

#include "engine/text/Font.h"

struct TextLine {
    size_t from = 0, to = 0;  // of the letters
    double width = 0;         // blanks at a break left out
};

// `width` 0: only "\n" starts a line. `byLetter`: a break may fall between any two letters.
std::vector<TextLine> wrap(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
// For centred text: as many lines, but of like length, so that the last one is no single letter. Two lines part at a pause
// in the sentence, if there is one.
std::vector<TextLine> wrapEvenly(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
// For short text at an edge: two lines part at a pause.
std::vector<TextLine> wrapShort(std::span<const Fonts::Glyph> letters, double width, bool byLetter = false);
