#pragma once
// Returns a line of a play script that waits for a toast with this text, for example `toast(LG::buySuccess)`.

#include <string>

#include "src/base/texts/Languages.h"

inline std::string toast(const char* text) { return std::string("expect text TipPanel ") + text; }
