#pragma once
// How the text of an edit box stands in it: lines, caret, and what is scrolled out of view.

#include <vector>

#include "engine/text/Font.h"
#include "engine/text/Wrap.h"

struct TextFieldView {
    TextStyle style;
    Align align = Align::left;
    bool multiline = false;
    Size size;
    Fonts::Line letters;
    size_t caret = 0;         // before which letter
    size_t composedFrom = 0;  // an unfinished text ends at the caret

    void place(bool editing);  // after a change of the above; keeps the caret in view while editing
    Vec2 caretFoot() const;
    size_t letterNear(Vec2 point) const;
    double lineHeight() const { return Fonts::lineHeight(style); }
    void draw(Canvas& canvas, bool withCaret) const;

private:
    size_t caretLine() const;
    double lineStart(const TextLine& line) const;
    double lineTop(size_t line) const;
    void drawLine(Canvas& canvas, size_t line) const;

    std::vector<TextLine> lines_{{}};
    Vec2 scrolled_;  // points of the text that are out of view on the left and above
};
