// Texts kept by character classes and cut to a width.

#include <algorithm>

#include "engine/text/Font.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"

namespace {
// Applied to single bytes only. A caller's filterChars takes the place of this list and isn't
// added to it.
const std::vector<int> kDropped{10, 13, 34, 39, 92};  // line ends, quotes, backslash
enum class Kept { no, text, emoji };

// The caller's TM bits as questions. The CHAR bit stands for both cases of letters, and the CN bit
// for both Chinese characters and signs.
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

// Letters and digits depend on their class alone, so a dropped code of a letter has no effect.
// Everything else, blanks included, needs the punctuation class and must not be in the list.
Kept classifyByte(unsigned char c, Classes on, const std::vector<int>& dropped) {
    bool kept = isBetween(c, '0', '9')   ? on.digit()
                : isBetween(c, 'A', 'Z') ? on.upper()
                : isBetween(c, 'a', 'z')
                    ? on.lower()
                    : on.punctuation() && std::find(dropped.begin(), dropped.end(), c) == dropped.end();
    return kept ? Kept::text : Kept::no;
}

Kept classifyThreeBytes(unsigned code, Classes on) {
    auto asSign = [&] { return on.sign() ? Kept::text : Kept::no; };
    if (isBetween(code, 0x2000, 0x2FFF) || isBetween(code, 0xF000, 0xFFFF)) {
        // Emoji come first here: with that class on, even "…" (0x2026) goes into an emoji run.
        // Otherwise only the marks and the full-width forms can stay.
        if (on.emoji()) return Kept::emoji;
        constexpr unsigned kMarks[] = {0x2014, 0x2019, 0x201C, 0x201D, 0x2022, 0x2026};
        bool sign = isBetween(code, 0xFF00, 0xFF7F) || isBetween(code, 0xFFC0, 0xFFFF) ||
                    std::find(std::begin(kMarks), std::end(kMarks), code) != std::end(kMarks);
        return sign ? asSign() : Kept::no;
    }
    if (isBetween(code, 0x4E01, 0x9FBF)) return on.chinese() ? Kept::text : Kept::no;
    return asSign();
}

// A letter counts half a Chinese character, but capitals are wider. What is shown takes no more room than a long name
// in small letters.
void shortenToWidth(AM::LogicStr& shown, int letters) {
    constexpr double kSmallLetter = 0.61;  // of a Chinese one's width, at most, on average
    const TextStyle style;
    const double room = letters * style.size / 2;
    // For 10 letters the room is 5 font sizes, yet a text up to 6.1 stays whole. Only a wider one
    // is cut, and then down to 5.
    if (Fonts::width(shown.text, style) <= letters * style.size * kSmallLetter) return;
    shown.truncated = true;
    while (Fonts::width(shown.text, style) > room) shown.text = Utf8::part(shown.text, 0, Utf8::length(shown.text) - 1);
}

// 0xFE and 0xFF begin no character. As one byte they match no branch of the loop below, so they
// are stepped over and dropped.
int lengthOf(unsigned char lead) { return lead >= 0xFE ? 1 : AM::chsize(lead); }
}  // namespace

namespace AM {
LogicStr getFormatLogicStr(const std::string& str, int types, std::optional<int> length, int cnCharCount,
                           const std::vector<int>& filterChars) {
    const Classes on{types};
    const std::vector<int>& dropped = filterChars.empty() ? kDropped : filterChars;
    LogicStr result;
    // An empty text or one of blanks alone gives npos, which min turns into the end, so the loop
    // doesn't run.
    size_t at = std::min(str.find_first_not_of(' '), str.size());
    while (at < str.size()) {
        // A full text ends here as truncated, even if the rest would have been filtered out.
        if (length && result.length >= *length) {
            result.truncated = true;
            break;
        }
        const auto lead = static_cast<unsigned char>(str[at]);
        const size_t bytes = size_t(lengthOf(lead));
        if (at + bytes > str.size()) break;  // the last character was cut off: it is dropped
        Kept kept = Kept::no;
        // Single bytes need no test: they weigh 1, and the check above has left room for that. A
        // wider character may not fit: with length 5 and weight 2, the third Chinese character
        // would make 6, so the text ends at 4.
        bool tested = false;  // whether it may end the text
        if (lead < 0xC0) {
            kept = classifyByte(lead, on, dropped);
        } else if (bytes == 2) {
            // Without emoji, only characters that begin with 0xC2 can stay, such as the sign "·";
            // "é" is dropped.
            kept = on.emoji() ? Kept::emoji : lead == 0xC2 && on.sign() ? Kept::text : Kept::no;
            tested = kept != Kept::no;
        } else if (bytes == 3 && (on.sign() || on.chinese())) {
            unsigned code = (lead & 0x0Fu) << 12 | (static_cast<unsigned char>(str[at + 1]) & 0x3Fu) << 6 |
                            (static_cast<unsigned char>(str[at + 2]) & 0x3Fu);
            kept = classifyThreeBytes(code, on);
            tested = true;
        } else if (bytes == 4 || bytes == 5) {
            kept = on.emoji() ? Kept::emoji : Kept::no;
            tested = kept != Kept::no;
        }
        const int weight = lead < 0xC0 ? 1 : cnCharCount;
        if (tested && length && result.length + weight > *length) {
            result.truncated = true;
            break;
        }
        if (kept != Kept::no) {
            const std::string character = str.substr(at, bytes);
            result.text += character;
            result.length += weight;
            const bool emoji = kept == Kept::emoji;
            // A run ends where text and emoji meet: "a😀😀b" gives three with both classes on.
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
    // 0 for the types means the usual classes, without emoji. A negative byteCount sets no limit,
    // while 0 keeps nothing.
    LogicStr kept = getFormatLogicStr(msg, types ? types : kUsual,
                                      byteCount < 0 ? std::nullopt : std::optional(byteCount), 2, filterChars);
    kept.text = replaceStr(kept.text, "'", "‘");
    return kept;
}

std::string fmtStrByte(const std::string& msg, int byteCount, bool realStr, int types,
                       const std::vector<int>& filterChars) {
    LogicStr kept = fmtStrRuns(msg, byteCount, types, filterChars);
    // The plain text is neither fitted to the width nor given dots. The dots below come on top of
    // the room.
    if (realStr) return kept.text;
    if (byteCount > 0) shortenToWidth(kept, byteCount);
    return kept.truncated ? kept.text + "..." : kept.text;
}
}  // namespace AM
