#pragma once
// UTF-8 by characters. A broken byte counts as one character, so nothing here fails.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Utf8 {
int length(std::string_view text);
std::string part(std::string_view text, int from, int count);
std::string from(uint32_t letter);
std::string sanitized(std::string_view text);  // broken bytes become U+FFFD

inline constexpr uint32_t kBroken = 0xFFFD;
// The character at `at`, which moves behind it. `at` must be inside the text.
uint32_t next(std::string_view text, size_t& at);
}  // namespace Utf8
