#include "engine/base/Parsing.h"

#include <charconv>
#include <cmath>

std::vector<std::string_view> splitWords(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    std::vector<std::string_view> words;
    for (size_t at = text.find_first_not_of(kBlanks); at != text.npos;) {
        size_t end = std::min(text.find_first_of(kBlanks, at), text.size());
        words.push_back(text.substr(at, end - at));
        at = text.find_first_not_of(kBlanks, end);
    }
    return words;
}

bool readNumber(std::string_view text, double& out) {
    if (text.starts_with('+')) text.remove_prefix(1);
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out);
    return error == std::errc() && end == text.data() + text.size() && std::isfinite(out);
}

bool readColor(std::string_view text, Color& out) {
    uint32_t value = 0;
    if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return false;
    auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
    if (error != std::errc() || end != text.data() + text.size()) return false;
    bool withAlpha = text.size() == 9;
    out = Color::hex(withAlpha ? value >> 8 : value);
    if (withAlpha) out.a = uint8_t(value);
    return true;
}
