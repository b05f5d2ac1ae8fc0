#pragma once
// The debug log. It is printed if SET::SHOW_LOG is set, and secrets are masked.

#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
// `tip` is a title.
void printLog(const Json& msg, const std::string& tip = {});
// Prints a name and its value, or a list of values.
void pelkLog(const std::vector<Json>& values);
void printSearch();  // all search paths
}  // namespace AM
