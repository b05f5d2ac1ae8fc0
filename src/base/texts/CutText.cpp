// Filters texts by kinds of characters, and cuts them to a width (declared in Text.h).

#include <algorithm>

#include "engine/text/Font.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"

namespace {
const std::vector<int> kDropped{10, 13, 34, 39, 92};  // line breaks, quotes and the backslash
enum class Kept { no, text, emoji };

struct Classes {
    int set;
    bool any(int bits) const { return (set & bits) != 0; }
    bool lower() const { return any(TM::STRING_FORMAT_TYPE_LITTLE_CHAR | TM::STRING_FORMAT_TYPE_CHAR); }
    bool upper() const { return any(TM::STRING_FORMAT_TYPE_BIG_CHAR | TM::STRING_FORMAT_TYPE_CHAR); }
    bool digit() const { return any(TM::STRING_FORMAT_TYPE_NUMBER); }
    bool sign() const { return any(TM::STRING_FORMAT_TYPE_CN_SIGNAL | TM::STRING_FORMAT_TYPE_CN); }
    bool chinese() const { return any(TM::STRING_FORMAT_TYPE_CN_FONT | TM::STRING_FORMAT_TYPE_CN); }
    bool emoji() const { return any(TM::STRING_FORMAT_TYPE_EMOJI); }
    bool punctuation() const { return any(TM::STRING_FORMAT_TYPE_PUNCTUATION); }
};

bool isBetween(unsigned code, unsigned low, unsigned high) { return code >= low && code <= high; }

Kept classifyByte(unsigned char c, Classes allowed, const std::vector<int>& dropped) {
    auto textIf = [](bool isAllowed) { return isAllowed ? Kept::text : Kept::no; };
    if (isBetween(c, '0', '9')) return textIf(allowed.digit());
    if (isBetween(c, 'A', 'Z')) return textIf(allowed.upper());
    if (isBetween(c, 'a', 'z')) return textIf(allowed.lower());
    return textIf(allowed.punctuation() && std::find(dropped.begin(), dropped.end(), c) == dropped.end());
}

Kept classifyThreeBytes(unsigned code, Classes allowed) {
    auto asSign = [&] { return allowed.sign() ? Kept::text : Kept::no; };
    if (isBetween(code, 0x2000, 0x2FFF) || isBetween(code, 0xF000, 0xFFFF)) {
        if (allowed.emoji()) return Kept::emoji;
        constexpr unsigned kMarks[] = {0x2014, 0x2019, 0x201C, 0x201D, 0x2022, 0x2026};
        bool sign = isBetween(code, 0xFF00, 0xFF7F) || isBetween(code, 0xFFC0, 0xFFFF) ||
                    std::find(std::begin(kMarks), std::end(kMarks), code) != std::end(kMarks);
        return sign ? asSign() : Kept::no;
    }
    if (isBetween(code, 0x4E01, 0x9FBF)) return allowed.chinese() ? Kept::text : Kept::no;
    return asSign();
}

// The length limit counts a letter as half a Chinese character, but capitals are wider. Shortens a text that is wider
// than as many lowercase letters.
void shortenToWidth(AM::LogicStr& result, int letters) {
    constexpr double kSmallLetter = 0.61;  // the widest average of lowercase letters, as a part of the font size
    const TextStyle style;
    const double room = letters * style.size / 2;
    if (Fonts::width(result.text, style) <= letters * style.size * kSmallLetter) return;
    result.truncated = true;
    while (Fonts::width(result.text, style) > room)
        result.text = Utf8::part(result.text, 0, Utf8::length(result.text) - 1);
}

int lengthOf(unsigned char lead) { return lead >= 0xFE ? 1 : AM::chsize(lead); }
}  // namespace

namespace AM {
LogicStr getFormatLogicStr(const std::string& str, int types, std::optional<int> length, int cnCharCount,
                           const std::vector<int>& filterChars) {
    const Classes allowed{types};
    const std::vector<int>& dropped = filterChars.empty() ? kDropped : filterChars;
    LogicStr result;
    size_t at = std::min(str.find_first_not_of(' '), str.size());
    while (at < str.size()) {
        if (length && result.length >= *length) {
            result.truncated = true;
            break;
        }
        const auto lead = static_cast<unsigned char>(str[at]);
        const size_t bytes = size_t(lengthOf(lead));
        if (at + bytes > str.size()) break;  // drops an incomplete character at the end
        Kept kept = Kept::no;
        bool mayEndText = false;  // whether the text ends here if there is no room for the character
        if (lead < 0xC0) {
            kept = classifyByte(lead, allowed, dropped);
        } else if (bytes == 2) {
            if (allowed.emoji()) kept = Kept::emoji;
            else if (lead == 0xC2 && allowed.sign()) kept = Kept::text;
            mayEndText = kept != Kept::no;
        } else if (bytes == 3 && (allowed.sign() || allowed.chinese())) {
            unsigned code = (lead & 0x0Fu) << 12 | (static_cast<unsigned char>(str[at + 1]) & 0x3Fu) << 6 |
                            (static_cast<unsigned char>(str[at + 2]) & 0x3Fu);
            kept = classifyThreeBytes(code, allowed);
            mayEndText = true;
        } else if (bytes == 4 || bytes == 5) {
            kept = allowed.emoji() ? Kept::emoji : Kept::no;
            mayEndText = kept != Kept::no;
        }
        const int weight = lead < 0xC0 ? 1 : cnCharCount;
        if (mayEndText && length && result.length + weight > *length) {
            result.truncated = true;
            break;
        }
        if (kept != Kept::no) {
            const std::string character = str.substr(at, bytes);
            result.text += character;
            result.length += weight;
            const bool emoji = kept == Kept::emoji;
            if (result.runs.empty() || result.runs.back().emoji != emoji) result.runs.push_back({"", emoji});
            result.runs.back().text += character;
        }
        at += bytes;
    }
    return result;
}

LogicStr fmtStrRuns(const std::string& msg, int byteCount, int types, const std::vector<int>& filterChars) {
    constexpr int kUsual = TM::STRING_FORMAT_TYPE_CHAR | TM::STRING_FORMAT_TYPE_NUMBER | TM::STRING_FORMAT_TYPE_CN |
                           TM::STRING_FORMAT_TYPE_PUNCTUATION;
    LogicStr result = getFormatLogicStr(msg, types ? types : kUsual,
                                        byteCount < 0 ? std::nullopt : std::optional(byteCount), 2, filterChars);
    result.text = replaceStr(result.text, "'", "‘");
    return result;
}

std::string fmtStrByte(const std::string& msg, int byteCount, bool realStr, int types,
                       const std::vector<int>& filterChars) {
    LogicStr result = fmtStrRuns(msg, byteCount, types, filterChars);
    if (realStr) return result.text;
    if (byteCount > 0) shortenToWidth(result, byteCount);
    return result.truncated ? result.text + "..." : result.text;
}
}  // namespace AM
