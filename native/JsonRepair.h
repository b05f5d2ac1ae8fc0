#pragma once
// Repairs replies of servers that aren't quite valid JSON.

#include <string>

// Returns valid JSON unchanged. Otherwise, it repairs control characters in strings, wrong escapes, single quotes and
// commas before a closing bracket, and removes characters before and after the value. If the result still isn't valid,
// it returns the reply unchanged.
std::string repairedJson(const std::string& reply);
