#pragma once
// A text written in picture letters: a bitmap font whose letters may stand for art ("x", "p", "z" before a number).
// The font is a name declared in res/pictures.json under "letters"; one not declared there is written
// in the game's own font.

#include "engine/scene/Node.h"

class BitmapText : public Node {
public:
    BitmapText();
    BitmapText(std::string font, std::string text);
    const std::string& text() const { return text_; }
    void setText(std::string text);
    const std::string& font() const { return font_; }
    void setFont(std::string font);
    void draw(Canvas&) override;

protected:
    ~BitmapText() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;

private:
    struct Shape;
    void reshape();
    std::string font_, text_;
    std::unique_ptr<Shape> shape_;
};
