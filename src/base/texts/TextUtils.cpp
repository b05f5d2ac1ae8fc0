/*
 * Splits UTF-8 texts into characters and rebuilds them for labels, filters typed text, and writes
 * records and lists as strings. The layout functions cut a text with getCharArray, which goes by
 * the length that the first byte announces, and often put the pieces together with joined. The
 * filters and checkChinese walk the text with eachCharacter instead, which groups a byte with the
 * continuation bytes behind it, and they decide by the first byte. No state is kept between calls.
 */
#include "src/base/texts/TextUtils.h"

#include <algorithm>
#include <cmath>

#include "engine/io/Http.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"

namespace {
using Byte = unsigned char;
using Chars = std::vector<std::string>;

bool isDigit(const std::string& character) {
    return character.size() == 1 && character[0] >= '0' && character[0] <= '9';
}
bool isContinuation(Byte byte) { return byte >= 0x80 && byte < 0xC0; }

// Takes the characters from `from` up to, but not including, `to`. `to` may lie past the end, so
// an empty list gives an empty text. `between` goes only between two characters, not at the ends.
std::string joined(const Chars& characters, size_t from, size_t to, const std::string& between = {}) {
    std::string text;
    for (size_t i = from; i < std::min(to, characters.size()); ++i) {
        if (i > from) text += between;
        text += characters[i];
    }
    return text;
}

// Calls `fn` for each character: its first byte, and all of its bytes.
void eachCharacter(const std::string& text, const std::function<void(Byte first, std::string_view character)>& fn) {
    for (size_t at = 0, end = 0; at < text.size(); at = end) {
        // At least one byte is taken, so the loop moves on even at a stray continuation byte. The
        // announced length isn't compared: a lead byte without its continuation bytes arrives as a
        // character of one byte, which checkChinese relies on.
        end = at + 1;
        while (end < text.size() && isContinuation(Byte(text[end]))) ++end;
        fn(Byte(text[at]), std::string_view(text).substr(at, end - at));
    }
}

std::string filterCharacters(const std::string& text, bool (*keeps)(Byte first)) {
    std::string result;
    eachCharacter(text, [&](Byte first, std::string_view character) {
        if (keeps(first)) result += character;
    });
    return result;
}

// By the first byte: letters and the ASCII signs between them, Chinese characters and punctuation.
bool isWord(Byte first) { return first == 0 || (first >= 64 && first <= 126) || (first >= 226 && first <= 233); }

std::string keyValues(const Json& record, bool encode) {
    std::map<std::string, Json> members;  // sorted by name
    for (const auto& [key, value] : record.members()) members[key] = value;
    std::string text;
    for (const auto& [key, value] : members) {
        // Objects, lists and booleans are written as JSON, other values as plain text. Only values
        // are escaped, names are written as they are.
        std::string plain = value.isObject() || value.isList() || value.isBool() ? value.dump() : value.text();
        text += (text.empty() ? "" : "&") + key + "=" + (encode ? Http::escape(plain) : plain);
    }
    return text;
}
}  // namespace

namespace TextUtils {
std::vector<std::string> getCharArray(const std::string& text) {
    Chars characters;
    for (size_t at = 0; at < text.size(); at += characters.back().size()) {
        auto first = Byte(text[at]);
        // Only lead bytes are looked up with chsize; ASCII, stray continuation bytes and bytes
        // from 0xF8 on are taken singly. substr stops at the end of the text, so a character cut
        // off there comes out shorter and the loop still ends.
        size_t bytes = first < 0xC0 || first >= 0xF8 ? 1 : size_t(AM::chsize(first));
        characters.push_back(text.substr(at, bytes));
    }
    return characters;
}

int widthSingle(const std::string& text) { return AM::getStrCount(text); }

std::string getAmountText(double amount, double minIgnore) {
    // Below kFirstYi, amounts are rounded down to whole 万, from there on to the nearest 亿:
    // 999,989,999 gives 99998万, and 999,990,000 gives 10亿, where rounding down would show 9亿.
    constexpr double kWan = 1e4, kYi = 1e8, kFirstYi = 999'990'000;  // 万, 亿
    if (amount < minIgnore) return Json(amount).text();
    if (amount < kFirstYi) return Json(std::floor(amount / kWan)).text() + LG::palyerDataTip::wan;
    return Json(std::round(amount / kYi)).text() + LG::palyerDataTip::yi;
}

std::string insertSpace(const std::string& text) {
    Chars characters = getCharArray(text);
    return characters.size() == 2 ? characters[0] + " " + characters[1] : text;
}

std::string removeSpace(const std::string& text) { return AM::replaceStr(text, " ", ""); }

std::string getSpaceString(int count) { return std::string(size_t(std::max(0, count)), ' '); }

std::string getFixLenString(const std::string& text, int length, FixType fixType) {
    Chars c = getCharArray(text);
    int count = int(c.size()), missing = length - count;
    if (count == 0 || missing <= 0) return text;
    // Each missing character is worth two spaces. The cases below spread them over the gaps, with
    // the same total of 2 * missing: for length 4, two characters get four spaces between them,
    // and three characters get one space in each of their two gaps.
    std::string fill = getSpaceString(2 * missing);
    if (fixType == FixType::LEFT) return fill + text;
    if (fixType == FixType::RIGHT) return text + fill;
    if (count == 2) return c[0] + fill + c[1];
    if (count == 3) return joined(c, 0, 3, getSpaceString(missing));
    if (count == 4 && missing <= 2) return joined(c, 0, 2) + fill + joined(c, 2, 4);
    if (count == 4 && missing == 3) return joined(c, 0, 4, "  ");
    if (count == 5 && missing == 1) return joined(c, 0, 2) + " " + c[2] + " " + joined(c, 3, 5);
    if (count == 5 && missing == 2) return joined(c, 0, 5, " ");
    // A single character, more than five, or more missing characters than the cases above cover:
    // the text stays unpadded.
    return text;
}

std::string joinWithBr(const std::string& text, bool isStringAndNumber) {
    Chars characters = getCharArray(text);
    if (characters.size() < 2) return text;
    if (!isStringAndNumber) return joined(characters, 0, characters.size(), "\n");
    auto [words, digits] = getStringAndNumber(text);
    characters = getCharArray(words);
    // A single digit gets a space before it: "皮肤3" gives " 3", "皮" and "肤" in three lines, while
    // "皮肤12" starts with "12".
    return (digits.size() == 1 ? " " : "") + digits + "\n" + joined(characters, 0, characters.size(), "\n");
}

// Without a digit, find_first_of returns npos, and the whole text is the prefix.
std::string getNumberPrefix(const std::string& text) { return text.substr(0, text.find_first_of("0123456789")); }

std::pair<std::string, std::string> getStringAndNumber(const std::string& text) {
    std::pair<std::string, std::string> parts;
    for (const std::string& character : getCharArray(text)) {
        (isDigit(character) ? parts.second : parts.first) += character;
    }
    return parts;
}

std::pair<std::string, std::string> spliteFirstChar(const std::string& text) {
    Chars characters = getCharArray(text);
    return {joined(characters, 0, 1), joined(characters, 1, characters.size())};
}

std::string getShortName(const std::string& text) { return widthSingle(text) <= 5 ? text : getShortNameEx(text, 4); }

std::string getShortNameEx(const std::string& text, int limit) {
    Chars characters = getCharArray(text);
    if (int(characters.size()) <= limit) return text;
    return joined(characters, 0, size_t(std::max(0, limit))) + "...";
}

std::string autoAddLineToName(const std::string& text, int count) {
    Chars characters = getCharArray(text);
    // The check for `count` also keeps the remainder below from dividing by zero. A longer text
    // whose length is a multiple of `count` ends in a line break, too: eight characters with count
    // 4 give two lines, each with its break.
    if (count <= 0 || int(characters.size()) <= count) return text;
    std::string lines;
    for (size_t i = 0; i < characters.size(); ++i) lines += characters[i] + ((i + 1) % size_t(count) ? "" : "\n");
    return lines;
}

std::string showStar(const std::string& text) { return std::string(size_t(widthSingle(text)), '*'); }

// Looks for reasons to say no: an ASCII character, or a lead byte without continuation bytes. An
// empty text therefore gives true, and so do multi-byte letters of other scripts.
bool checkChinese(const std::string& text) {
    bool chinese = true;
    eachCharacter(text, [&](Byte first, std::string_view character) {
        if (first < 0x80 || (first >= 194 && first <= 244 && character.size() == 1)) chinese = false;
    });
    return chinese;
}

// The range 226 to 233 in isWord covers the three-byte characters U+2000 to U+9FFF. Spaces,
// full-width forms (first byte 239) and four-byte characters such as many emoji are dropped.
std::string filterInput(const std::string& text) {
    return filterCharacters(text, [](Byte first) { return isWord(first) || (first >= '0' && first <= '9'); });
}

// First byte 196 stands for U+0100 to U+013F, such as ā and ē.
std::string filterInputAndNumber(const std::string& text) {
    return filterCharacters(text, [](Byte first) { return isWord(first) || first == '.' || first == 196; });
}

SplitStr get_split_str_list(const std::string& text) {
    std::string filtered = filterInputAndNumber(text);
    return {getCharArray(filtered), filtered, text};
}

std::string chooseTxt(const std::string& text, int index) {
    constexpr const char* kMarks = "|^#";
    std::string chosen;
    for (size_t at = 0; at < text.size();) {
        size_t bar = text[at] == '#' ? text.find_first_of(kMarks, at + 1) : text.npos;
        size_t end = bar != text.npos && text[bar] == '|' ? text.find_first_of(kMarks, bar + 1) : text.npos;
        // A group counts only if the next marks after "#" are "|" and then "#". Otherwise the "#"
        // is copied like any other character, so a lone "#" or one followed by "^" survives. In
        // "#she|he# wins", `bar` is 4 and `end` is 7, and copying goes on at 8.
        if (end == text.npos || text[end] != '#') {
            chosen += text[at++];
            continue;
        }
        chosen += index == 1 ? text.substr(at + 1, bar - at - 1) : text.substr(bar + 1, end - bar - 1);
        at = end + 1;
    }
    return chosen;
}

std::string getKeyValueString(const Json& record) { return keyValues(record, true); }
std::string getKeyValueString_no_encode(const Json& record) { return keyValues(record, false); }

std::string encodeList(const std::vector<std::string>& list) {
    std::string text;
    for (const std::string& item : list) text += (text.empty() ? "\"" : ",\"") + item + "\"";
    return "{" + text + "}";
}

std::string formatJsonStr(const std::string& text) {
    std::string lines;
    for (char c : text) {
        if (c == '}') lines += '\n';
        lines += c;
        if (c == '{' || c == ',') lines += '\n';
    }
    return lines;
}

// An unset value and an empty text are treated alike.
std::string returnNothingIfNil(const Json& value) {
    std::string text = value.isSet() ? value.text() : "";
    return text.empty() ? "无" : text;
}
}  // namespace TextUtils
