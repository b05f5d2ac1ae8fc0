#include "engine/text/Wrap.h"

#include <algorithm>

namespace {
constexpr double kTolerance = 0.01;  // points, for rounding errors in sums of widths

// No line begins with a closing mark or ends with an opening one.
constexpr std::u32string_view kClosing = U"，。、；：？！）】》〉」』”’…—～％·,.;:?!)]}%";
constexpr std::u32string_view kPauses = U"，。；：！？,;:!?";
constexpr std::u32string_view kOpening = U"（【《〈「『“‘￥([{¥$";

bool contains(std::u32string_view marks, uint32_t letter) { return marks.find(char32_t(letter)) != marks.npos; }
bool isBlank(uint32_t letter) { return letter == ' ' || letter == '\t' || letter == 0x3000; }

// Chinese, Japanese, Korean, emoji, symbols: lines may break around each character.
bool isWordByItself(uint32_t letter) { return letter >= 0x2E80 || (letter >= 0x2190 && letter < 0x2C00); }

bool isDigit(uint32_t letter) { return letter >= '0' && letter <= '9'; }

bool canBreakBetween(uint32_t left, uint32_t right) {
    if (isBlank(right)) return false;
    if (isBlank(left)) return true;
    if (contains(kClosing, right) || contains(kOpening, left)) return false;
    return isWordByItself(left) || isWordByItself(right) || (left == '-' && !isDigit(right));
}

// Breaks a text at a pause, if neither line becomes much shorter than the other.
void breakAtPause(std::vector<TextLine>& lines, std::span<const Fonts::Glyph> letters, double width) {
    double total = 0, first = 0;
    double best = 0.35;  // width of the shorter line, as a share of the longer one
    for (const Fonts::Glyph& letter : letters) total += letter.advance;
    for (size_t i = 1; i < letters.size(); ++i) {
        const uint32_t previous = letters[i - 1].letter;
        first += letters[i - 1].advance;
        const double shorter = std::min(first, total - first), longer = total - shorter;
        if (!contains(kPauses, previous) || !canBreakBetween(previous, letters[i].letter)) continue;
        if (longer > width + kTolerance || shorter <= best * longer) continue;
        best = shorter / longer;
        lines = {{0, i, first}, {i, letters.size(), total - first}};
    }
}
}  // namespace

double lineStart(Align align, double room) {
    if (align == Align::left) return 0;
    return align == Align::centre ? room / 2 : room;
}

std::vector<TextLine> wrap(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    std::vector<TextLine> lines;
    TextLine line;
    size_t bestEnd = 0;         // index behind the last letter before the best break so far; 0: none
    double bestWidth = 0;       // width of the line up to there, without blanks at its end
    double bestX = 0;           // the same with these blanks
    double x = 0, trimmed = 0;  // width of the line so far, and without blanks at its end
    auto markBreak = [&](size_t end) {
        bestEnd = end;
        bestWidth = trimmed;
        bestX = x;
    };
    auto close = [&](size_t end, double lineWidth, size_t next) {
        lines.push_back({line.from, end, lineWidth});
        line.from = next;
        bestEnd = 0;
    };
    for (size_t i = 0; i < letters.size(); ++i) {
        const Fonts::Glyph& glyph = letters[i];
        if (glyph.letter == '\n') {
            close(i, x, i + 1);
            x = trimmed = 0;
            continue;
        }
        if (i > line.from &&
            (byLetter ? !isBlank(glyph.letter) : canBreakBetween(letters[i - 1].letter, glyph.letter))) {
            markBreak(i);
        }
        while (width > 0 && i > line.from && !isBlank(glyph.letter) && x + glyph.advance > width + kTolerance) {
            if (!bestEnd) markBreak(i);  // a word is longer than the line
            double rest = x - bestX;
            close(bestEnd, bestWidth, bestEnd);
            x = trimmed = rest;
        }
        x += glyph.advance;
        if (!isBlank(glyph.letter)) trimmed = x;
    }
    close(letters.size(), x, letters.size());
    return lines;
}

std::vector<TextLine> wrapEvenly(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    constexpr int kSteps = 8;  // of a binary search for the smallest width
    std::vector<TextLine> result;
    for (size_t from = 0, to; from <= letters.size(); from = to + 1) {
        for (to = from; to < letters.size() && letters[to].letter != '\n';) ++to;
        const auto paragraph = letters.subspan(from, to - from);
        std::vector<TextLine> lines = wrap(paragraph, width, byLetter);
        double tooNarrow = 0, wideEnough = width;
        for (int step = 0; step < kSteps && lines.size() > 1; ++step) {
            const double middle = (tooNarrow + wideEnough) / 2;
            std::vector<TextLine> narrower = wrap(paragraph, middle, byLetter);
            if (narrower.size() > lines.size()) {
                tooNarrow = middle;
            } else {
                wideEnough = middle;
                lines = std::move(narrower);
            }
        }
        if (lines.size() == 2) breakAtPause(lines, paragraph, width);
        for (const TextLine& line : lines) result.push_back({line.from + from, line.to + from, line.width});
    }
    return result;
}

std::vector<TextLine> wrapShort(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    std::vector<TextLine> lines = wrap(letters, width, byLetter);
    if (lines.size() == 2 && std::ranges::find(letters, U'\n', &Fonts::Glyph::letter) == letters.end())
        breakAtPause(lines, letters, width);
    return lines;
}
