#pragma once
// The debug log, printed while SET::SHOW_LOG is on, secrets masked.

#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
void printLog(const Json& msg, const std::string& tip = {});
void pelkLog(const std::vector<Json>& values);
void printSearch();
}  // namespace AM
