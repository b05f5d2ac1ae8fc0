#pragma once
// Splits markup into text and tags. It never fails: a tag that is unknown, malformed or without its partner becomes
// text.

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Markup {
struct Token {
    enum class Kind : uint8_t { text, open, close, single } kind = Kind::text;
    std::string_view source;  // this part of the markup
    std::string name;         // of the tag, such as "font"
    std::vector<std::pair<std::string, std::string>> attributes;
    size_t partner = 0;  // index of the opening or closing tag that belongs to this one

    const std::string* attribute(std::string_view key) const;
};

std::vector<Token> read(std::string_view markup);
std::string unescaped(std::string_view text);  // replaces entities such as "&lt;" by their characters
std::string escaped(std::string_view plain);
}  // namespace Markup
