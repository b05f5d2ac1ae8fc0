#pragma once
// Finds replacements for damaged files of resource packs.

#include <string>

namespace Files {
// Call this if the file at `path` can't be parsed. Returns the next file of the same name in the search paths, or "" if
// there is none. If there is one, the damaged file counts as missing until the search paths change. So a damaged
// resource pack doesn't lock players out.
std::string fallbackFor(const std::string& path);
}  // namespace Files
