#include "engine/text/Graphemes.h"

#include <algorithm>
#include <iterator>

namespace {
constexpr uint32_t kJoiner = 0x200D, kTextVariation = 0xFE0E, kEmojiVariation = 0xFE0F, kKeycap = 0x20E3;

struct Range {
    uint32_t first, last;
};

template <size_t count>
bool isIn(const Range (&ranges)[count], uint32_t letter) {
    auto range = std::lower_bound(std::begin(ranges), std::end(ranges), letter,
                                  [](const Range& r, uint32_t l) { return r.last < l; });
    return range != std::end(ranges) && letter >= range->first;
}

// Symbols below U+1F000 that are emoji even without `kEmojiVariation`.
constexpr Range kPictures[] = {{0x231A, 0x231B}, {0x23E9, 0x23EC}, {0x23F0, 0x23F0}, {0x23F3, 0x23F3}, {0x25FD, 0x25FE},
                               {0x2614, 0x2615}, {0x2648, 0x2653}, {0x267F, 0x267F}, {0x2693, 0x2693}, {0x26A1, 0x26A1},
                               {0x26AA, 0x26AB}, {0x26BD, 0x26BE}, {0x26C4, 0x26C5}, {0x26CE, 0x26CE}, {0x26D4, 0x26D4},
                               {0x26EA, 0x26EA}, {0x26F2, 0x26F3}, {0x26F5, 0x26F5}, {0x26FA, 0x26FA}, {0x26FD, 0x26FD},
                               {0x2705, 0x2705}, {0x270A, 0x270B}, {0x2728, 0x2728}, {0x274C, 0x274C}, {0x274E, 0x274E},
                               {0x2753, 0x2755}, {0x2757, 0x2757}, {0x2795, 0x2797}, {0x27B0, 0x27B0}, {0x27BF, 0x27BF},
                               {0x2B1B, 0x2B1C}, {0x2B50, 0x2B50}, {0x2B55, 0x2B55}};

constexpr Range kInvisible[] = {{0x00, 0x1F},     {0x7F, 0x9F},     {0xAD, 0xAD},
                                {0x200B, 0x200F}, {0x2028, 0x202E}, {0x2060, 0x206F},
                                {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xE0000, 0xE0FFF}};

bool isFlagLetter(uint32_t letter) { return letter >= 0x1F1E6 && letter <= 0x1F1FF; }
bool isSkinTone(uint32_t letter) { return letter >= 0x1F3FB && letter <= 0x1F3FF; }
bool isFlagTag(uint32_t letter) { return letter >= 0xE0020 && letter <= 0xE007F; }
bool isKeycapBase(uint32_t letter) { return (letter >= '0' && letter <= '9') || letter == '#' || letter == '*'; }
bool isSymbol(uint32_t letter) { return (letter >= 0x2000 && letter < 0x3300) || letter == 0xA9 || letter == 0xAE; }

// Returns the character at `at`, or 0 at the end.
uint32_t peek(std::string_view text, size_t at) { return at < text.size() ? Utf8::next(text, at) : 0; }

// Moves `at` behind the next character if it is `letter`.
bool skip(std::string_view text, size_t& at, uint32_t letter) {
    size_t after = at;
    if (at >= text.size() || Utf8::next(text, after) != letter) return false;
    at = after;
    return true;
}

template <class Test>
bool skipIf(std::string_view text, size_t& at, Test test) {
    uint32_t letter = peek(text, at);
    return letter && test(letter) && skip(text, at, letter);
}

// Moves `at` behind all that belongs to an emoji, including further emoji that are joined to it.
void skipEmojiRest(std::string_view text, size_t& at) {
    while (true) {
        while (skipIf(text, at, [](uint32_t l) { return l == kEmojiVariation || isSkinTone(l) || isFlagTag(l); })) {
        }
        size_t joined = at;
        if (!skip(text, joined, kJoiner) ||
            !skipIf(text, joined, [](uint32_t l) { return l > 0x1F000 || isSymbol(l); })) {
            return;
        }
        at = joined;
    }
}
}  // namespace

bool isInvisible(uint32_t letter) { return isIn(kInvisible, letter); }

Grapheme nextGrapheme(std::string_view text, size_t& at) {
    size_t start = at;
    Grapheme result{{}, Utf8::next(text, at), false};
    uint32_t letter = result.letter;
    bool inEmojiRange = letter >= 0x1F000 && letter < 0x20000;
    if (inEmojiRange || isSymbol(letter)) {
        uint32_t following = peek(text, at);
        result.emoji =
            following == kEmojiVariation || (following != kTextVariation && (inEmojiRange || isIn(kPictures, letter)));
        if (isFlagLetter(letter)) skipIf(text, at, isFlagLetter);
        if (result.emoji) skipEmojiRest(text, at);
        if (following == kTextVariation) skip(text, at, kTextVariation);
    } else if (isKeycapBase(letter)) {
        size_t end = at;
        skip(text, end, kEmojiVariation);
        if (skip(text, end, kKeycap)) {
            at = end;
            result.emoji = true;
        }
    }
    result.text = text.substr(start, at - start);
    return result;
}
