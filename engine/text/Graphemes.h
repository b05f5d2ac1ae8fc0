#pragma once
// Splits a text into graphemes. A grapheme is a character, or an emoji with all that belongs to it (skin tone, pair of
// flag letters, joined family ...).

#include <string_view>

#include "engine/text/Utf8.h"

struct Grapheme {
    std::string_view text;
    uint32_t letter = 0;  // its first character
    bool emoji = false;
};

// Returns the grapheme at `at`, and moves `at` behind it. `at` must be inside the text.
Grapheme nextGrapheme(std::string_view text, size_t& at);

// Whether a character has no width and draws nothing: joiners, direction marks, control characters.
bool isInvisible(uint32_t letter);
