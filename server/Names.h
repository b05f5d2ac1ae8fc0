#pragma once
// Cleans names of players, families and other things that players name. All names go through it.

#include <string>
#include <string_view>

inline constexpr int kWidestName = 12;  // a Chinese character counts 2

// Returns the part of a text that can be a name. It has no spaces at its ends, no invisible characters, no markup, and
// at most this width. Returns "" if nothing is left.
std::string sanitizeName(std::string_view text, int widest = kWidestName);
