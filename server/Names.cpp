/*
 * Decodes UTF-8 text one character at a time and builds a name from what may be shown. The main
 * loop drops invalid and invisible characters, holds spaces back until something visible follows,
 * and swaps markup for full-width forms before measuring it. The first character that doesn't fit
 * ends the name.
 */
#include "server/Names.h"

#include <algorithm>

namespace {
// Returns the length of the UTF-8 character that begins with this byte, or 0 if none can begin with it.
size_t lengthOf(uint8_t lead) {
    if (lead < 0x80) return 1;
    // 0x80 to 0xBF only continue a character, and 0xC0 and 0xC1 could only begin overlong forms of
    // ASCII.
    if (lead < 0xC2) return 0;
    if (lead < 0xE0) return 2;
    if (lead < 0xF0) return 3;
    return lead < 0xF5 ? 4 : 0;
}

// Takes the next character off the text. Returns 0 if it is invalid or invisible.
char32_t next(std::string_view& text, std::string_view& bytes) {
    const auto lead = uint8_t(text[0]);
    const size_t length = lengthOf(lead);
    bytes = text.substr(0, std::max<size_t>(1, length));
    // Keeps the lead byte's payload bits: for length 3 the mask is 0x0F, so 0xE4 gives 4.
    char32_t code = length == 1 ? lead : lead & (0x7F >> length);
    bool isComplete = length > 0 && bytes.size() == length;
    for (size_t i = 1; i < bytes.size(); ++i) {
        isComplete = isComplete && (uint8_t(bytes[i]) & 0xC0) == 0x80;
        code = code << 6 | (uint8_t(bytes[i]) & 0x3F);
    }
    // Skips a single byte, so 0xE4 followed by "AB" loses only 0xE4 and both letters survive.
    if (!isComplete) bytes = text.substr(0, 1);
    text.remove_prefix(bytes.size());
    constexpr std::pair<char32_t, char32_t> kInvisible[] = {{0, 0x1F},        {0x7F, 0x9F},     {0xAD, 0xAD},
                                                            {0x200B, 0x200F}, {0x2028, 0x202E}, {0x2060, 0x206F},
                                                            {0x3164, 0x3164}, {0xFEFF, 0xFEFF}};
    const bool isVisible =
        std::ranges::none_of(kInvisible, [code](auto range) { return code >= range.first && code <= range.second; });
    return isComplete && isVisible ? code : 0;
}

bool isSpace(char32_t code) {
    return code == ' ' || code == 0xA0 || code == 0x3000 || (code >= 0x2000 && code <= 0x200A);
}

// Replaces the characters of markup by their full-width forms.
std::string_view withoutMarkup(char32_t code, std::string_view bytes) {
    if (code == '<') return "＜";
    if (code == '>') return "＞";
    if (code == '&') return "＆";
    return bytes;
}
}  // namespace

std::string sanitizeName(std::string_view text, int widest) {
    std::string name, spaces;
    int width = 0;
    for (std::string_view bytes; !text.empty();) {
        const char32_t code = next(text, bytes);
        if (code == 0) continue;
        if (isSpace(code)) {
            if (name.empty()) continue;
            spaces += bytes;
            width += code == ' ' ? 1 : 2;
            continue;
        }
        const std::string_view shown = withoutMarkup(code, bytes);
        width += shown.size() == 1 ? 1 : 2;
        // With 11 of 12 used, a Chinese character makes 13, so the name stays at 11 and spaces
        // still held back are lost.
        if (width > widest) break;
        name.append(std::exchange(spaces, {})).append(shown);
    }
    return name;
}
