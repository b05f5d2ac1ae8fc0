/*
 * Steps through text with next(), which decodes one character and moves the index by at least one
 * byte, so the loops of length(), part() and sanitized() end on malformed input too. from() goes
 * the other way, from a number to bytes. Nothing is kept between calls.
 */
#include "engine/text/Utf8.h"

#include <algorithm>

namespace Utf8 {
namespace {
constexpr uint32_t kLast = 0x10FFFF;

bool isContinuation(std::string_view text, size_t at) { return at < text.size() && (uint8_t(text[at]) & 0xC0) == 0x80; }
bool surrogate(uint32_t letter) { return letter >= 0xD800 && letter <= 0xDFFF; }

// Bytes of the character that starts with `lead`; 0 when none does.
int bytesFrom(uint8_t lead) {
    if (lead < 0x80) return 1;
    if (lead >= 0xC2 && lead < 0xE0) return 2;
    if (lead >= 0xE0 && lead < 0xF0) return 3;
    return lead >= 0xF0 && lead < 0xF5 ? 4 : 0;
}
}  // namespace

uint32_t next(std::string_view text, size_t& at) {
    uint8_t lead = uint8_t(text[at]);
    int bytes = bytesFrom(lead);
    // The index first passes the lead byte alone. A sequence that breaks off leaves it there, so
    // the bytes E4 41 read as one broken character and then "A".
    size_t start = at++;
    if (bytes == 1) return lead;
    if (bytes == 0) return kBroken;
    // Keeps the payload bits of the lead: E4 B8 AD gives 4, then 0x138, then 0x4E2D.
    uint32_t letter = lead & (0x7F >> bytes);
    for (int i = 1; i < bytes; ++i) {
        if (!isContinuation(text, start + i)) return kBroken;
        letter = letter << 6 | (uint8_t(text[start + i]) & 0x3F);
    }
    // Rejects forms longer than needed: E0 80 80 decodes to 0, below the 0x800 where three bytes
    // begin.
    static constexpr uint32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
    if (letter < kLeast[bytes] || letter > kLast || surrogate(letter)) return kBroken;
    at = start + bytes;
    return letter;
}

int length(std::string_view text) {
    int count = 0;
    for (size_t at = 0; at < text.size(); ++count) next(text, at);
    return count;
}

// Counts in characters and stops at the end of the text, so a range beyond it gives a shorter or
// empty string.
std::string part(std::string_view text, int from, int count) {
    size_t start = 0;
    for (int i = 0; i < from && start < text.size(); ++i) next(text, start);
    size_t end = start;
    for (int i = 0; i < count && end < text.size(); ++i) next(text, end);
    return std::string(text.substr(start, end - start));
}

std::string from(uint32_t letter) {
    if (letter > kLast || surrogate(letter)) letter = kBroken;
    auto tail = [letter](int shift) { return char(0x80 | (letter >> shift & 0x3F)); };
    if (letter < 0x80) return {char(letter)};
    if (letter < 0x800) return {char(0xC0 | letter >> 6), tail(0)};
    if (letter < 0x10000) return {char(0xE0 | letter >> 12), tail(6), tail(0)};
    return {char(0xF0 | letter >> 18), tail(12), tail(6), tail(0)};
}

std::string sanitized(std::string_view text) {
    std::string sound;
    sound.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        size_t start = at;
        uint32_t letter = next(text, at);
        if (letter == kBroken) {
            sound += from(kBroken);
        } else {
            sound += text.substr(start, at - start);
        }
    }
    return sound;
}
}  // namespace Utf8
