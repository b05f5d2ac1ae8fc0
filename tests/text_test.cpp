// Tests of measuring, breaking and rendering text.

#include <gtest/gtest.h>

#include "engine/draw/Texture.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/text/Wrap.h"

namespace {
constexpr double kSize = 20;  // a Chinese character is as wide as the font size

// Wraps the text with the given function and rebuilds each line from its range of glyphs, `to`
// excluded, so that tests can compare plain strings. On the way it checks that no line is wider
// than allowed, with 0.01 left for rounding.
std::vector<std::string> linesOf(std::string_view text, double width, bool byLetter = false,
                                 decltype(wrap)& wrapFunction = wrap) {
    auto letters = Fonts::glyphs(text, {.size = kSize});
    std::vector<std::string> lines;
    for (const TextLine& line : wrapFunction(letters, width, byLetter)) {
        std::string& content = lines.emplace_back();
        for (size_t i = line.from; i < line.to; ++i) content += Utf8::from(letters[i].letter);
        EXPECT_LE(line.width, width + 0.01) << content;
    }
    return lines;
}
}  // namespace

TEST(Text, BreaksLinesAsReadersExpect) {
    struct Case {
        const char* text;
        // Multiplied by kSize to get the width: 3.5 makes a line of 70.
        double characters;  // how many fit into a line
        std::vector<std::string> lines;
    };
    const Case cases[] = {
        {"打开礼包获得奖励", 4, {"打开礼包", "获得奖励"}},
        {"打开礼包", 4, {"打开礼包"}},
        {"打开礼包，领奖", 4, {"打开礼", "包，领奖"}},  // no line starts with a comma
        {"打开礼（包）", 4, {"打开礼", "（包）"}},      // nor ends with an opening bracket
        {"一\n\n二", 4, {"一", "", "二"}},
        {"get it now", 3, {"get it ", "now"}},  // blanks hang over the edge
        {"get 礼包now", 3.5, {"get 礼", "包now"}},
        {"incomprehensible", 3, {"inco", "mpre", "hensi", "ble"}},  // a word longer than the line
        {"字", 0.5, {"字"}},
    };
    for (const Case& c : cases) {
        // Here the letter is 20 wide and the line only 10, so the width check in linesOf would
        // fail. Only the count is compared: a letter that fits nowhere still gets its line.
        if (c.characters < 1) EXPECT_EQ(wrap(Fonts::glyphs(c.text, {.size = kSize}), c.characters * kSize).size(), 1u);
        else EXPECT_EQ(linesOf(c.text, c.characters * kSize), c.lines) << c.text;
    }
    // Breaking by letter ignores the rules for punctuation: the comma may start a line, unlike in
    // the third case above.
    EXPECT_EQ(linesOf("打开礼包，领", 4 * kSize, true), (std::vector<std::string>{"打开礼包", "，领"}));
}

TEST(Text, CentredLinesHaveSimilarLengths) {
    auto evenly = [](const char* text) { return linesOf(text, 6 * kSize, false, wrapEvenly); };
    // Filling the first line would give six characters and one; balancing gives four and three.
    EXPECT_EQ(evenly("打开礼包领奖吧"), (std::vector<std::string>{"打开礼包", "领奖吧"}));
    // Each paragraph is balanced by itself. The first has exactly six characters and stays whole,
    // the last has eight and becomes four and four.
    EXPECT_EQ(evenly("打开礼包领奖\n好\n打开礼包领奖励啦"),
              (std::vector<std::string>{"打开礼包领奖", "好", "打开礼包", "领奖励啦"}));
    EXPECT_EQ(evenly("打开礼包，领吧"), (std::vector<std::string>{"打开礼包，", "领吧"}));  // at the pause
    EXPECT_EQ(
        linesOf("好，打开礼包吧啦", 7 * kSize, false, wrapEvenly),
        (std::vector<std::string>{"好，打开", "礼包吧啦"}));  // a break at the pause would leave one character alone
    // Wrapping nothing still yields one empty line, whereas a Text without letters reports no
    // lines and no size.
    EXPECT_EQ(evenly(""), (std::vector<std::string>{""}));
}

TEST(Text, BreaksShortTextAtAPause) {
    // Nine characters don't fit into eight. The break goes behind the comma, giving six and three
    // instead of eight and one.
    EXPECT_EQ(linesOf("新皮肤到手，快换上", 8 * kSize, false, wrapShort),
              (std::vector<std::string>{"新皮肤到手，", "快换上"}));
    // A line break in the text stands. The seven characters before it fit, so the comma causes no
    // further break.
    EXPECT_EQ(linesOf("新皮肤到手，快\n换上", 8 * kSize, false, wrapShort),
              (std::vector<std::string>{"新皮肤到手，快", "换上"}));
}

TEST(Text, UpdatesItsSizeAtOnce) {
    auto text = make<Text>("领取", kSize);
    // No frame runs between a change and the reading of the size, so code that lays out other
    // nodes can rely on the result immediately.
    EXPECT_EQ(text->size(), (Size{2 * kSize, 25}));
    text->setText("领取奖励\n好");
    EXPECT_EQ(text->size(), (Size{4 * kSize, 50}));
    EXPECT_EQ(text->lineCount(), 2);
    text->setLineGap(5);
    text->setBox({2 * kSize, 0});
    // At a width of 40 the first paragraph takes two lines and the second one. The gap counts only
    // between lines, hence twice, and a box height of 0 leaves the height to the text.
    EXPECT_EQ(text->size(), (Size{2 * kSize, 3 * 25 + 2 * 5}));
    text->setBox({100, 200});
    EXPECT_EQ(text->size(), (Size{100, 200}));
    // Until the box is cleared, its 100 x 200 would decide the size instead of the text.
    text->setBox({});
    text->setText("");
    EXPECT_EQ(text->size(), Size{});
    EXPECT_EQ(text->lineCount(), 0);
}

TEST(Text, HasTheSameWidthOnEveryScreen) {
    const char* sample = "剩余 2天3时 AVATAR 👨‍👩‍👧‍👦 (65 / 100)";
    double width = make<Text>(sample, 23)->width();
    // One and a half times 1334 x 750, so widths rounded to screen pixels could differ here. The
    // window size outlives the test and is therefore set again at the end.
    Stage::setWindowSize(2001, 1125);
    EXPECT_EQ(make<Text>(sample, 23)->width(), width);
    Stage::setWindowSize(1334, 750);
}

namespace {
// How a letter fills the box around it.
struct LetterShape {
    double coverage;   // share of the box
    bool fillsCorner;  // whether it reaches the upper left corner
};

// Finds the smallest box around the drawn pixels and measures the ink relative to it, which makes
// letters of different sizes comparable. The limits start crossed so that the first pixel sets all
// four; the letter must leave some ink.
LetterShape shapeOf(std::string_view letter, const TextStyle& style) {
    const Pixels drawn = Fonts::renderText(letter, style, 10);
    int x0 = drawn.width, x1 = 0, y0 = drawn.height, y1 = 0;
    double sum = 0;
    for (int y = 0; y < drawn.height; ++y) {
        for (int x = 0; x < drawn.width; ++x) {
            if (!drawn.row(y)[x]) continue;
            // The top byte is alpha, so a half transparent pixel at an edge counts as half.
            sum += (drawn.row(y)[x] >> 24) / 255.0;
            x0 = std::min(x0, x);
            x1 = std::max(x1, x);
            y0 = std::min(y0, y);
            y1 = std::max(y1, y);
        }
    }
    // Looks two pixels inside the corner of the box: a square corner has ink there, a round one
    // doesn't.
    return {sum / ((x1 - x0 + 1) * (y1 - y0 + 1)), drawn.row(y0 + 2)[x0 + 2] != 0};
}
}  // namespace

TEST(Text, HasRoundCornersAndBolderTitles) {
    // The outline of this letter is itself a box, so its corner shows the rounding and its
    // coverage grows with the thickness of the strokes.
    const LetterShape small = shapeOf("口", {.size = 20}), title = shapeOf("口", {.size = 40});
    EXPECT_FALSE(small.fillsCorner);
    EXPECT_FALSE(title.fillsCorner);
    // The counterpart with square corners proves that the probe can find ink at all.
    EXPECT_TRUE(shapeOf("口", {.font = "regular"}).fillsCorner);
    EXPECT_GT(title.coverage, small.coverage * 1.1);
    // The gaps between its strokes stay open.
    EXPECT_LT(shapeOf("量", {.size = 40}).coverage, shapeOf("量", {.size = 20}).coverage * 1.05);
    // Neither bolder strokes nor the bold flag may widen a text: double the font size means
    // exactly double the width.
    for (const char* text : {"赢了", "VIP 10"})
        EXPECT_EQ(Fonts::width(text, {.size = 40, .bold = true}), 2 * Fonts::width(text, {.size = 20})) << text;
}

TEST(Text, EmojiHaveNoDarkEdges) {
    const Fonts::PaintJob yellow = Fonts::emoji("🟡", 100);
    ASSERT_TRUE(yellow.draw);
    const Pixels drawn = yellow.draw();
    int edgePixels = 0, darkPixels = 0;
    for (uint32_t pixel : drawn.data) {
        const uint32_t alpha = pixel >> 24, red = pixel >> 16 & 255;  // premultiplied by alpha
        // Keeps only the partly transparent pixels of the outline. In premultiplied yellow, red is
        // about as high as alpha; at an alpha of 100, a red below 75 counts as dark.
        if (alpha < 50 || alpha > 200) continue;
        ++edgePixels;
        darkPixels += red < alpha * 3 / 4;
    }
    // Without enough edge pixels, finding no dark ones would prove nothing.
    EXPECT_GT(edgePixels, 50);
    EXPECT_EQ(darkPixels, 0);
}

TEST(Text, TreatsACombinedEmojiAsOneGlyph) {
    for (const char* emoji : {"😀", "👨‍👩‍👧‍👦", "❤️", "🇨🇳", "👍🏽", "1️⃣", "👩‍🐍"}) {
        auto glyphs = Fonts::glyphs(emoji, {});
        ASSERT_EQ(glyphs.size(), 1u) << emoji;
        // The glyph must account for all its code points; the family has seven, four people and
        // three joiners.
        EXPECT_EQ(glyphs[0].letterCount, Utf8::length(emoji));
    }
    // Digits stay separate although one can begin a keycap emoji, and the four letters of the
    // adjacent flags are joined in pairs: two digits and two flags.
    EXPECT_EQ(Fonts::glyphs("12🇨🇳🇨🇳", {}).size(), 4u);
}

TEST(Text, ShrinksToHalfItsSizeToFitItsBox) {
    auto name = make<Text>("一二三四五六七八九十", kSize);
    name->setShrink(true);
    // Ten characters of 20 need a width of 200, so one line fits into 150 at three quarters of the
    // size.
    name->setBox({150, 30});
    EXPECT_EQ(name->lineCount(), 1);
    EXPECT_EQ(name->size(), (Size{150, 30}));
    name->setBox({100, 60});  // two lines at three quarters
    EXPECT_EQ(name->lineCount(), 2);
}

TEST(Utf8, NeverFails) {
    struct Case {
        std::string text;
        int length;
        std::string sanitized;
    };
    const Case cases[] = {
        {"a中😀", 3, "a中😀"},
        {"", 0, ""},
        {"\xE4\xB8", 2, "\uFFFD\uFFFD"},            // cut off
        {"\xFF中", 2, "\uFFFD中"},                  // not a byte of UTF-8
        {"\xC0\xAF", 2, "\uFFFD\uFFFD"},            // a slash in a form that is too long
        {"\xED\xA0\x80", 3, "\uFFFD\uFFFD\uFFFD"},  // half of a UTF-16 pair
    };
    for (const Case& c : cases) {
        // Each byte that can't be decoded counts as one character and is replaced by one U+FFFD,
        // while part() returns such bytes unchanged.
        EXPECT_EQ(Utf8::length(c.text), c.length);
        EXPECT_EQ(Utf8::sanitized(c.text), c.sanitized);
        EXPECT_EQ(Utf8::part(c.text, 0, c.length), c.text);
    }
    // Start and count are in characters, not bytes. A count beyond the end is cut, and a start
    // beyond it gives an empty string.
    EXPECT_EQ(Utf8::part("新手礼包", 1, 2), "手礼");
    EXPECT_EQ(Utf8::part("新手", 1, 9), "手");
    EXPECT_EQ(Utf8::part("新手", 5, 1), "");
}
