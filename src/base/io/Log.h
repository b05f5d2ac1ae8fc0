#pragma once
// The debug log. It is printed if SET::SHOW_LOG is set, and secrets are masked.

#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
void printLog(const Json& msg, const std::string& tip = {});  // `tip` is a title
void pelkLog(const std::vector<Json>& values);                // prints a name and its value, or a list of values
void printSearch();                                           // all search paths
}  // namespace AM
