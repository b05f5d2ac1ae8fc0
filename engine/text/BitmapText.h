#pragma once
// A text in decorated letters. A font can replace some of them by pictures or other texts, such as "x" before a number.
// Fonts are declared under "letters" in res/pictures.json and the files in res/pictures/. A text in any other font is
// shown in the game's own one.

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
