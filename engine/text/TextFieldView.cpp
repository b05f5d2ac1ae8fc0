/*
 * Places the letters of an edit box in lines, scrolls them to the caret and draws them. place()
 * must run after a change to the letters, caret, style or size, because the other methods use the
 * lines and the scroll position it stored. Drawing, caret and touches share lineStart() and
 * lineTop(), so they agree on where a letter is.
 */
#include "engine/text/TextFieldView.h"

#include "engine/draw/Canvas.h"

namespace {
constexpr double kCaretWidth = 2, kCaretHeight = 1.15;  // width in points; height as a share of the font size
constexpr double kRim = 4;                              // points by which outlines may reach beyond the edge

// Returns the scroll position nearest to `current` that shows all from `from` to `to`. `room` is the length of the
// view.
double scrolledTo(double current, double from, double to, double room, double total) {
    // With a room of 100, a caret at 130 moves the position from 0 to 30.
    current = std::max(std::min(current, from), to - room);
    // Avoids empty space behind a text that became shorter: with a total of 110, the position is
    // at most 10.
    return std::clamp(current, 0.0, std::max(0.0, total - room));
}
}  // namespace

void TextFieldView::place(bool editing) {
    // Keeps room for the caret behind the last letter of a full line.
    double room = size.width - kCaretWidth;
    if (multiline) lines_ = wrap(letters, room);
    else lines_ = {{0, letters.size(), Fonts::width(letters)}};
    if (!editing) {
        // A field that isn't edited shows the start of its text.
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

// Needs at least one line. A caret where two lines meet belongs to the later one.
size_t TextFieldView::caretLine() const {
    size_t line = lines_.size() - 1;
    while (line > 0 && lines_[line].from > caret) --line;
    return line;
}

double TextFieldView::lineStart(const TextLine& line) const {
    double free = size.width - kCaretWidth - line.width;
    // Only a line too long for the view is scrolled; others keep their alignment.
    return free < 0 ? -scrolled_.x : ::lineStart(align, free);
}

double TextFieldView::lineTop(size_t line) const {
    // Several lines hang from the upper edge; a single one is centred. In a height of 40, a line
    // of 20 has its top at 30.
    double first = multiline ? size.height + scrolled_.y : (size.height + lineHeight()) / 2;
    return first - double(line) * lineHeight();
}

Vec2 TextFieldView::caretBottom() const {
    size_t at = caretLine();
    const TextLine& line = lines_[at];
    double x = lineStart(line) + Fonts::width(std::span(letters).subspan(line.from, caret - line.from));
    return {x, lineTop(at) - (lineHeight() + style.size * kCaretHeight) / 2};
}

size_t TextFieldView::letterNear(Vec2 point) const {
    double down = (lineTop(0) - point.y) / lineHeight();
    // Clamped before the cast, because a point above the text gives a negative number, which
    // size_t can't hold.
    const TextLine& line = lines_[size_t(std::clamp(down, 0.0, double(lines_.size() - 1)))];
    double x = lineStart(line);
    size_t at = line.from;
    while (at < line.to && x + letters[at].advance / 2 < point.x) x += letters[at++].advance;
    // The border is the middle of a letter: with advances of 10, a point at 14 gives index 1 and
    // one at 16 gives 2.
    return at;
}

void TextFieldView::drawLine(Canvas& canvas, size_t at) const {
    const TextLine& line = lines_[at];
    Vec2 pen{lineStart(line), lineTop(at) - Fonts::ascent(style)};
    TextStyle composed = style;
    composed.underline = true;
    size_t from = line.from;
    // Splits the line before, in and behind the composed text, which may span lines. For a line
    // from 5 to 10, composed from 3 to 7, the ends are 5, 7 and 10, and only letters 5 and 6 are
    // underlined.
    for (size_t end : {std::clamp(composedFrom, line.from, line.to), std::clamp(caret, line.from, line.to), line.to}) {
        auto part = std::span(letters).subspan(from, end - from);
        bool isComposed = from >= composedFrom && end <= caret;
        Fonts::draw(canvas, part, pen, isComposed ? composed : style);
        pen.x += Fonts::width(part);
        from = end;
    }
}

void TextFieldView::draw(Canvas& canvas, bool withCaret) const {
    DrawState outer = canvas.state(), clipped = outer;
    // The clip is an upright rectangle, so a rotated field is drawn without it.
    if (outer.toWorld.isAxisAligned()) {
        // Scrolled text ends at the edge.
        double across = lines_[0].width > size.width ? 0 : kRim, down = multiline ? 0 : kRim;
        Rect box{-across, -down, size.width + 2 * across, size.height + 2 * down};
        clipped.clip = outer.clip.intersection(outer.toWorld.boundsOf(box));
    }
    canvas.setState(clipped);
    for (size_t line = 0; line < lines_.size(); ++line) drawLine(canvas, line);
    Vec2 bottom = caretBottom();
    // The caret is centred between letters, but at the left edge it is moved in so that it isn't
    // cut.
    double left = std::max(0.0, bottom.x - kCaretWidth / 2);
    if (withCaret) canvas.fill({left, bottom.y, kCaretWidth, style.size * kCaretHeight}, style.color);
    canvas.setState(outer);
}
