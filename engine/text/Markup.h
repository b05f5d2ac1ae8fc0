#pragma once
// Splits markup into text and tags. It never fails: a tag that is unknown, malformed or without its other half is text.

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Markup {
struct Token {
    enum class Kind : uint8_t { text, open, close, single } kind = Kind::text;
    std::string_view source;  // as it was written
    std::string name;         // of a tag: "font"
    std::vector<std::pair<std::string, std::string>> attributes;
    size_t partner = 0;  // where the other half stands

    const std::string* attribute(std::string_view key) const;
};

std::vector<Token> read(std::string_view markup);
std::string unescaped(std::string_view text);  // "&lt;" and its kind as the characters they stand for
std::string escaped(std::string_view plain);
}  // namespace Markup
