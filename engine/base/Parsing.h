#pragma once
// Words, numbers and colours as content and markup write them.

#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"

std::vector<std::string_view> splitWords(std::string_view text);  // separated by blanks
bool readNumber(std::string_view text, double& out);              // the whole text must be one
bool readColor(std::string_view text, Color& out);                // "#RRGGBB" or "#RRGGBBAA"
