#pragma once
// The debug log. It is printed if SET::SHOW_LOG is set, and secrets are masked.

#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
// `tip` is a title. Objects and lists take a line for each value.
void printLog(const Json& msg, const std::string& tip = {});
// Prints a name and its value, or any other number of values.
void pelkLog(const std::vector<Json>& values);
void printSearch();  // the search paths for files
}  // namespace AM
