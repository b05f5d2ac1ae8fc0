#pragma once
// Splits a text into graphemes, what stands at one place each: a character, or an emoji with all that belongs to it
// (skin tone, flag pair, joined family ...).

#include <string_view>

#include "engine/text/Utf8.h"

struct Grapheme {
    std::string_view text;
    uint32_t letter = 0;  // its first character
    bool emoji = false;
};

// The sign at `at`, which moves behind it. `at` must be inside the text.
Grapheme nextGrapheme(std::string_view text, size_t& at);

// Takes no room and draws nothing: joiners, marks of direction, controls.
bool isInvisible(uint32_t letter);
