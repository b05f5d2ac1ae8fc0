#include "engine/text/Wrap.h"

#include <algorithm>

namespace {
constexpr double kTolerance = 0.01;  // sums of widths, in points

// Marks that never stand first, or last, in a line.
constexpr std::u32string_view kClosing = U"，。、；：？！）】》〉」』”’…—～％·,.;:?!)]}%";
constexpr std::u32string_view kPauses = U"，。；：！？,;:!?";
constexpr std::u32string_view kOpening = U"（【《〈「『“‘￥([{¥$";

bool contains(std::u32string_view marks, uint32_t letter) { return marks.find(char32_t(letter)) != marks.npos; }
bool blank(uint32_t letter) { return letter == ' ' || letter == '\t' || letter == 0x3000; }

// Chinese, Japanese, Korean, emoji, pictures: words of one sign.
bool wordOfOne(uint32_t letter) { return letter >= 0x2E80 || (letter >= 0x2190 && letter < 0x2C00); }

bool isDigit(uint32_t letter) { return letter >= '0' && letter <= '9'; }

bool breaksBetween(uint32_t left, uint32_t right) {
    if (blank(right)) return false;
    if (blank(left)) return true;
    if (contains(kClosing, right) || contains(kOpening, left)) return false;
    return wordOfOne(left) || wordOfOne(right) || (left == '-' && !isDigit(right));
}

// Two lines part best where a reader pauses, as long as neither becomes much shorter.
void breakAtPause(std::vector<TextLine>& lines, std::span<const Fonts::Glyph> letters, double width) {
    double all = 0, first = 0, best = 0.35;  // of the shorter line, as a share of the longer one
    for (const Fonts::Glyph& letter : letters) all += letter.advance;
    for (size_t i = 1; i < letters.size(); ++i) {
        const uint32_t before = letters[i - 1].letter;
        first += letters[i - 1].advance;
        const double shorter = std::min(first, all - first), longer = all - shorter;
        if (!contains(kPauses, before) || !breaksBetween(before, letters[i].letter)) continue;
        if (longer > width + kTolerance || shorter <= best * longer) continue;
        best = shorter / longer;
        lines = {{0, i, first}, {i, letters.size(), all - first}};
    }
}
}  // namespace

std::vector<TextLine> wrap(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    std::vector<TextLine> lines;
    TextLine line;
    size_t bestEnd = 0;       // where this line may end; 0: nowhere yet
    double bestWidth = 0;     // up to there, without its last blanks
    double toBest = 0;        // up to there, with them
    double x = 0, inked = 0;  // with and without the last blanks
    auto close = [&](size_t end, double lineWidth, size_t next) {
        lines.push_back({line.from, end, lineWidth});
        line.from = next;
        bestEnd = 0;
    };
    for (size_t i = 0; i < letters.size(); ++i) {
        const Fonts::Glyph& now = letters[i];
        if (now.letter == '\n') {
            close(i, x, i + 1);
            x = inked = 0;
            continue;
        }
        if (i > line.from && (byLetter ? !blank(now.letter) : breaksBetween(letters[i - 1].letter, now.letter))) {
            bestEnd = i, bestWidth = inked, toBest = x;
        }
        while (width > 0 && i > line.from && !blank(now.letter) && x + now.advance > width + kTolerance) {
            if (!bestEnd) bestEnd = i, bestWidth = inked, toBest = x;  // a word longer than the line
            double rest = x - toBest;
            close(bestEnd, bestWidth, bestEnd);
            x = inked = rest;
        }
        x += now.advance;
        if (!blank(now.letter)) inked = x;
    }
    close(letters.size(), x, letters.size());
    return lines;
}

std::vector<TextLine> wrapEvenly(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    constexpr int kSteps = 8;  // each halves what is left to find
    std::vector<TextLine> all;
    for (size_t from = 0, to; from <= letters.size(); from = to + 1) {
        for (to = from; to < letters.size() && letters[to].letter != '\n';) ++to;
        const auto paragraph = letters.subspan(from, to - from);
        std::vector<TextLine> lines = wrap(paragraph, width, byLetter);
        double least = 0, enough = width;
        for (int step = 0; step < kSteps && lines.size() > 1; ++step) {
            const double middle = (least + enough) / 2;
            std::vector<TextLine> narrower = wrap(paragraph, middle, byLetter);
            if (narrower.size() > lines.size()) {
                least = middle;
            } else {
                enough = middle;
                lines = std::move(narrower);
            }
        }
        if (lines.size() == 2) breakAtPause(lines, paragraph, width);
        for (const TextLine& line : lines) all.push_back({line.from + from, line.to + from, line.width});
    }
    return all;
}

std::vector<TextLine> wrapShort(std::span<const Fonts::Glyph> letters, double width, bool byLetter) {
    std::vector<TextLine> lines = wrap(letters, width, byLetter);
    if (lines.size() == 2 && std::ranges::find(letters, U'\n', &Fonts::Glyph::letter) == letters.end())
        breakAtPause(lines, letters, width);
    return lines;
}
