#pragma once
// Files of resource packs that turn out to be unreadable.

#include <string>

namespace Files {
// For a file that could not be read, which its reader tells. It counts as missing from now on when there is another of
// its name behind it, so that a spoilt pack locks nobody out. The other one's path; "" when there is none.
std::string fallbackFor(const std::string& path);
}  // namespace Files
