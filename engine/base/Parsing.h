#pragma once
// Reads words, numbers and colours from texts in layouts, clips and markup.

#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"

std::vector<std::string_view> splitWords(std::string_view text);  // splits at spaces, tabs and line breaks
bool readNumber(std::string_view text, double& out);              // false if the text is anything but one number
bool readColor(std::string_view text, Color& out);                // "#RRGGBB" or "#RRGGBBAA"
