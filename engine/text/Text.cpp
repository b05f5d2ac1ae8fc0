/*
 * Lays out a text in one style and draws it. Setters that affect the layout end in reshape(),
 * which breaks the text into lines, shrinks the font where that is wanted and sets the size of the
 * node, so the size is right when the setter returns. The result is kept in Shape with the font
 * scale it was made for, and draw() applies the same scale again. Coordinates grow upwards, so
 * lines are placed from the top down by subtracting.
 */
#include "engine/text/Text.h"

#if __has_include(<execinfo.h>)
#include <dlfcn.h>
#include <execinfo.h>
#endif

#include <cstdlib>
#include <iostream>
#include <sstream>

#include "engine/draw/Canvas.h"
#include "engine/text/Wrap.h"

namespace {
constexpr double kMinScale = 0.5, kShrinkStep = 0.05;
constexpr double kOneLine = 1.8;  // a box lower than this many lines is meant for one line

// FIND_TEXT=宝箱 ./run prints the call stack of each text that contains this word, to find the code that shows it.
void traceText([[maybe_unused]] const std::string& text) {
#if __has_include(<execinfo.h>)
    // Read once per process, since this runs for each text that is set.
    static const char* const word = std::getenv("FIND_TEXT");
    if (!word || !*word || text.find(word) == std::string::npos) return;
    // Skips this function and the constructor or setText() that called it.
    constexpr int kOwnLevels = 2, kLevels = 11;
    void* calls[kOwnLevels + kLevels];
    std::ostringstream places;
    const int count = backtrace(calls, kOwnLevels + kLevels);
    for (int i = kOwnLevels; i < count; ++i) {
        Dl_info program;
        // The offset from the load address is what addr2line needs, as a program may be loaded
        // elsewhere on each run. One is subtracted because a return address lies behind the call
        // and could belong to the next source line.
        if (dladdr(calls[i], &program) && program.dli_fbase)
            places << " 0x" << std::hex << static_cast<char*>(calls[i]) - static_cast<char*>(program.dli_fbase) - 1;
    }
    std::cerr << "字符串《" << text << "》调用堆栈: addr2line -Cpfe build/snake" << places.str() << "\n";
#endif
}
}  // namespace

// The lines are ranges of indexes into `letters`, so both must be replaced together.
struct Text::Shape {
    Fonts::Line letters;
    std::vector<TextLine> lines;
    double scale = 1;  // of the font size, when shrunk
    // Size of the placed text.
    Size needed;
};

Text::Text() : shape_(std::make_unique<Shape>()) {}

// Sets the fields directly, so that the text is laid out once and not for each of them.
Text::Text(std::string text, double size, Color color) : Text() {
    traceText(text);
    text_ = std::move(text);
    style_.size = size;
    style_.color = color;
    reshape();
}

Text::~Text() = default;

void Text::setText(std::string text) {
    traceText(text);
    if (text == text_) return;
    text_ = std::move(text);
    reshape();
}

void Text::setStyle(TextStyle style) {
    style_ = std::move(style);
    reshape();
}

void Text::setFontSize(double size) {
    style_.size = size;
    reshape();
}

// This and the next two setters need no reshape(): draw() reads the values from `style_` each
// time.
void Text::setColor(Color color) { style_.color = color; }

void Text::setOutline(Color color, double width) {
    style_.outline = color;
    style_.outlineWidth = width;
}

void Text::setShadow(Color color, Vec2 offset) {
    style_.shadow = color;
    style_.shadowOffset = offset;
}

void Text::setBox(Size box) {
    box_ = box;
    reshape();
}

void Text::setAlign(Align across, VAlign down) {
    align_ = across;
    vAlign_ = down;
    reshape();
}

void Text::setLineGap(double points) {
    lineGap_ = points;
    reshape();
}

void Text::setLineHeight(double points) {
    lineHeight_ = points;
    reshape();
}

void Text::setShrink(bool on) {
    shrink_ = on;
    reshape();
}

// The height at full font size. Callers multiply it by the scale; the gap between lines isn't
// scaled.
double Text::lineHeight() const { return lineHeight_ > 0 ? lineHeight_ : Fonts::lineHeight(style_); }
int Text::lineCount() const { return int(shape_->lines.size()); }

void Text::reshape() {
    place(1);
    if (shrink_ && box_.width > 0) shrinkToFit();
    const Size& needed = shape_->needed;
    // Node::setSize() is named outright because setSize() of this class leads to setBox() and back
    // here without end. With a box of 200 by 0 and a text of 150 by 48, the node becomes 200 by
    // 48.
    Node::setSize({box_.width > 0 ? box_.width : needed.width, box_.height > 0 ? box_.height : needed.height});
}

// Places the letters, with the font at `scale` times its size.
void Text::place(double scale) {
    Shape& shape = *shape_;
    shape.scale = scale;
    shape.needed = {};
    shape.lines.clear();
    if (text_.empty()) return shape.letters.clear();
    TextStyle style = style_;
    style.size *= scale;
    shape.letters = Fonts::glyphs(text_, style);
    // Uses the unscaled line height, so the choice is the same at each scale. With lines of 20, a
    // box lower than 36 keeps the text unbroken, and so does height 0.
    bool oneLine = shrink_ && box_.height < kOneLine * lineHeight();
    shape.lines = (align_ == Align::centre ? wrapEvenly : wrapShort)(shape.letters, oneLine ? 0 : box_.width, false);
    for (const TextLine& line : shape.lines) shape.needed.width = std::max(shape.needed.width, line.width);
    double lines = double(shape.lines.size());
    // Three lines of 20 with a gap of 4, at scale 0.5, need 30 + 8 = 38.
    shape.needed.height = lines * lineHeight() * scale + (lines - 1) * lineGap_;
}

void Text::shrinkToFit() {
    // A reference, so that fits() sees the new size after each place().
    const Size& needed = shape_->needed;
    auto fits = [&] {
        return needed.width <= box_.width &&
               (box_.height <= 0 || shape_->lines.size() == 1 || needed.height <= box_.height);
    };
    if (fits()) return;
    // The width of a single line follows the scale, so one division is enough: 160 in a box of 120
    // gives 0.75. At 400 the limit of 0.5 applies, and the text stays wider than its box.
    if (shape_->lines.size() == 1) return place(std::max(kMinScale, box_.width / needed.width));
    // With several lines, a smaller font also changes where they break, so scales are tried in
    // turn: 0.95, 0.9 and so on.
    for (double scale = 1 - kShrinkStep; scale > kMinScale && !fits(); scale -= kShrinkStep) place(scale);
}

void Text::draw(Canvas& canvas) {
    const Shape& shape = *shape_;
    if (shape.lines.empty()) return;
    TextStyle style = style_;
    style.size *= shape.scale;
    // An outline darker than the letters already sets them off from paper, so their colour is
    // kept.
    const bool darkEdge = style.outlineWidth > 0 && Fonts::lightness(style.outline) < Fonts::lightness(style.color);
    if (onPaper_ && !darkEdge) style.color = Fonts::darkenedForPaper(style.color);
    double scaledLineHeight = lineHeight() * shape.scale, free = height() - shape.needed.height;
    double top = height();
    if (vAlign_ == VAlign::middle) top -= free / 2;
    if (vAlign_ == VAlign::bottom) top -= free;
    // Centres the font's own line in the line height that was set. With a height of 40, a font
    // line of 30 and an ascent of 22, the baseline is 20 + 22 - 15 = 27 below the top.
    double toBaseline = scaledLineHeight / 2 + Fonts::ascent(style) - Fonts::lineHeight(style) / 2;
    for (const TextLine& line : shape.lines) {
        double x = lineStart(align_, width() - line.width);
        Fonts::draw(canvas, std::span(shape.letters).subspan(line.from, line.to - line.from), {x, top - toBaseline},
                    style);
        top -= scaledLineHeight + lineGap_;
    }
}

Ref<Node> Text::newInstance() const { return make<Text>(); }

// Copies the finished layout instead of calling reshape(), so a new field that affects the look
// must be added here too.
void Text::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& other = static_cast<const Text&>(from);
    text_ = other.text_;
    style_ = other.style_;
    box_ = other.box_;
    align_ = other.align_;
    vAlign_ = other.vAlign_;
    lineGap_ = other.lineGap_;
    lineHeight_ = other.lineHeight_;
    shrink_ = other.shrink_;
    onPaper_ = other.onPaper_;
    *shape_ = *other.shape_;
}
