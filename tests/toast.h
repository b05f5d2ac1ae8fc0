#pragma once
// A line of play that waits for a toast, by the game's own words: `toast(LG::buySuccess)`.

#include <string>

#include "src/base/texts/Languages.h"

inline std::string toast(const char* words) { return std::string("expect text TipPanel ") + words; }
