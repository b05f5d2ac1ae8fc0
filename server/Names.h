#pragma once
// Names, of players and of what is theirs. One rule for all, wherever a name comes from.

#include <string>
#include <string_view>

inline constexpr int kWidestName = 12;  // a Chinese character counts 2

// What of a text is a name: no spaces around it, nothing that can't be seen or would be read as markup, and no more than
// this width. "": it is none.
std::string sanitizeName(std::string_view text, int widest = kWidestName);
