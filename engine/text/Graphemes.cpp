/*
 * Cuts UTF-8 text into graphemes, one for each call of nextGrapheme, which moves the caller's
 * position on. The first character, by its range and by what follows it, decides between picture
 * and plain letter; only then are skin tones, flag halves, joined emoji or a keycap added. Reading
 * ahead is done on a copy of the position, so a sequence that breaks off midway gives back what it
 * had read.
 */
#include "engine/text/Graphemes.h"

#include <algorithm>
#include <iterator>

namespace {
constexpr uint32_t kJoiner = 0x200D, kTextVariation = 0xFE0E, kEmojiVariation = 0xFE0F, kKeycap = 0x20E3;

struct Range {
    uint32_t first, last;
};

template <size_t count>
bool within(const Range (&ranges)[count], uint32_t letter) {
    // Finds the first range that does not end before the letter, so the tables must stay sorted
    // and free of overlap. For 0x23EE that is 0x23F0, which begins after it: not within.
    auto range = std::lower_bound(std::begin(ranges), std::end(ranges), letter,
                                  [](const Range& r, uint32_t l) { return r.last < l; });
    return range != std::end(ranges) && letter >= range->first;
}

// Symbols below U+1F000 that are pictures without being asked to.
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

bool flagLetter(uint32_t letter) { return letter >= 0x1F1E6 && letter <= 0x1F1FF; }
bool skinTone(uint32_t letter) { return letter >= 0x1F3FB && letter <= 0x1F3FF; }
bool flagTag(uint32_t letter) { return letter >= 0xE0020 && letter <= 0xE007F; }
bool keycapBase(uint32_t letter) { return (letter >= '0' && letter <= '9') || letter == '#' || letter == '*'; }
bool symbol(uint32_t letter) { return (letter >= 0x2000 && letter < 0x3300) || letter == 0xA9 || letter == 0xAE; }

// Reads the character at `at` without moving on; 0 at the end.
uint32_t peek(std::string_view text, size_t at) { return at < text.size() ? Utf8::next(text, at) : 0; }

bool take(std::string_view text, size_t& at, uint32_t letter) {
    size_t after = at;
    if (at >= text.size() || Utf8::next(text, after) != letter) return false;
    at = after;
    return true;
}

template <class Test>
bool takeIf(std::string_view text, size_t& at, Test test) {
    uint32_t letter = peek(text, at);
    return letter && test(letter) && take(text, at, letter);
}

// What may follow the base of an emoji, up to further emoji joined to it.
void takeRest(std::string_view text, size_t& at) {
    while (true) {
        while (takeIf(text, at, [](uint32_t l) { return l == kEmojiVariation || skinTone(l) || flagTag(l); })) {
        }
        // The joiner counts only together with a picture behind it. A man, a joiner and a woman
        // become one sign, but a joiner at the end of the text is left for the next call.
        size_t joined = at;
        if (!take(text, joined, kJoiner) ||
            !takeIf(text, joined, [](uint32_t l) { return l > 0x1F000 || symbol(l); })) {
            return;
        }
        at = joined;
    }
}
}  // namespace

bool isInvisible(uint32_t letter) { return within(kInvisible, letter); }

Grapheme nextGrapheme(std::string_view text, size_t& at) {
    size_t start = at;
    Grapheme sign{{}, Utf8::next(text, at), false};
    uint32_t letter = sign.letter;
    bool high = letter >= 0x1F000 && letter < 0x20000;
    if (high || symbol(letter)) {
        uint32_t after = peek(text, at);
        // A mark behind the letter overrules its default. U+2764 is plain alone and a picture
        // before U+FE0F; U+231A is a picture alone and plain before U+FE0E.
        sign.emoji = after == kEmojiVariation || (after != kTextVariation && (high || within(kPictures, letter)));
        // A flag takes two letters, so four in a row make two flags.
        if (flagLetter(letter)) takeIf(text, at, flagLetter);
        if (sign.emoji) takeRest(text, at);
        if (after == kTextVariation) take(text, at, kTextVariation);
    } else if (keycapBase(letter)) {
        // Without the closing U+20E3 the position stays behind the digit, which remains ordinary
        // text.
        size_t end = at;
        take(text, end, kEmojiVariation);
        if (take(text, end, kKeycap)) {
            at = end;
            sign.emoji = true;
        }
    }
    sign.text = text.substr(start, at - start);
    return sign;
}
