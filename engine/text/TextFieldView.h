#pragma once
// Lays out and draws the text of an edit box: its lines, its caret, and the part in view.

#include <vector>

#include "engine/text/Font.h"
#include "engine/text/Wrap.h"

struct TextFieldView {
    TextStyle style;
    Align align = Align::left;
    bool multiline = false;
    Size size;
    Fonts::Line letters;
    size_t caret = 0;         // index of the letter behind it
    size_t composedFrom = 0;  // first letter of the input method's unfinished text, which ends at the caret

    // Call it when one of the members above has changed. While editing, it keeps the caret in view.
    void place(bool editing);
    Vec2 caretBottom() const;
    size_t letterNear(Vec2 point) const;
    double lineHeight() const { return Fonts::lineHeight(style); }
    void draw(Canvas& canvas, bool withCaret) const;

private:
    size_t caretLine() const;
    double lineStart(const TextLine& line) const;
    double lineTop(size_t line) const;
    void drawLine(Canvas& canvas, size_t line) const;

    std::vector<TextLine> lines_{{}};
    Vec2 scrolled_;  // points that are out of view on the left and above
};
