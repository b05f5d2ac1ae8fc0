#include "engine/text/TextFieldView.h"

#include "engine/draw/Canvas.h"

namespace {
constexpr double kCaretWidth = 2, kCaretHeight = 1.15;  // points; a share of the font size
constexpr double kRim = 4;                              // outlines may pass the edge by this much

// The least move that brings `from` to `to` into a view of `room`.
double scrolledTo(double now, double from, double to, double room, double whole) {
    now = std::max(std::min(now, from), to - room);
    return std::clamp(now, 0.0, std::max(0.0, whole - room));
}
}  // namespace

void TextFieldView::place(bool editing) {
    double room = size.width - kCaretWidth;
    if (multiline) lines_ = wrap(letters, room);
    else lines_ = {{0, letters.size(), Fonts::width(letters)}};
    if (!editing) {
        scrolled_ = {};
        return;
    }
    size_t at = caretLine();
    const TextLine& line = lines_[at];
    double x = Fonts::width(std::span(letters).subspan(line.from, caret - line.from));
    scrolled_.x = scrolledTo(scrolled_.x, x, x, room, line.width);
    double high = lineHeight(), y = double(at) * high;
    scrolled_.y = multiline ? scrolledTo(scrolled_.y, y, y + high, size.height, double(lines_.size()) * high) : 0;
}

size_t TextFieldView::caretLine() const {
    size_t line = lines_.size() - 1;
    while (line > 0 && lines_[line].from > caret) --line;
    return line;
}

double TextFieldView::lineStart(const TextLine& line) const {
    double free = size.width - kCaretWidth - line.width;
    if (free < 0) return -scrolled_.x;
    return align == Align::left ? 0 : align == Align::centre ? free / 2 : free;
}

double TextFieldView::lineTop(size_t line) const {
    double first = multiline ? size.height + scrolled_.y : (size.height + lineHeight()) / 2;
    return first - double(line) * lineHeight();
}

Vec2 TextFieldView::caretFoot() const {
    size_t at = caretLine();
    const TextLine& line = lines_[at];
    double x = lineStart(line) + Fonts::width(std::span(letters).subspan(line.from, caret - line.from));
    return {x, lineTop(at) - (lineHeight() + style.size * kCaretHeight) / 2};
}

size_t TextFieldView::letterNear(Vec2 point) const {
    double down = (lineTop(0) - point.y) / lineHeight();
    const TextLine& line = lines_[size_t(std::clamp(down, 0.0, double(lines_.size() - 1)))];
    double x = lineStart(line);
    size_t at = line.from;
    while (at < line.to && x + letters[at].advance / 2 < point.x) x += letters[at++].advance;
    return at;
}

void TextFieldView::drawLine(Canvas& canvas, size_t at) const {
    const TextLine& line = lines_[at];
    Vec2 pen{lineStart(line), lineTop(at) - Fonts::ascent(style)};
    TextStyle composed = style;
    composed.underline = true;
    size_t from = line.from;
    for (size_t end : {std::clamp(composedFrom, line.from, line.to), std::clamp(caret, line.from, line.to), line.to}) {
        auto part = std::span(letters).subspan(from, end - from);
        bool unfinished = from >= composedFrom && end <= caret;
        Fonts::draw(canvas, part, pen, unfinished ? composed : style);
        pen.x += Fonts::width(part);
        from = end;
    }
}

void TextFieldView::draw(Canvas& canvas, bool withCaret) const {
    DrawState whole = canvas.state(), inside = whole;
    if (whole.toWorld.axisAligned()) {
        // What is scrolled ends at the edge.
        double across = lines_[0].width > size.width ? 0 : kRim, down = multiline ? 0 : kRim;
        Rect box{-across, -down, size.width + 2 * across, size.height + 2 * down};
        inside.clip = whole.clip.intersection(whole.toWorld.boundsOf(box));
    }
    canvas.setState(inside);
    for (size_t line = 0; line < lines_.size(); ++line) drawLine(canvas, line);
    Vec2 foot = caretFoot();
    double left = std::max(0.0, foot.x - kCaretWidth / 2);
    if (withCaret) canvas.fill({left, foot.y, kCaretWidth, style.size * kCaretHeight}, style.color);
    canvas.setState(whole);
}
