#pragma once
// A text, one line or many. Its size is right in the call that sets it. Colour emoji are shown as pictures.

#include <string>

#include "engine/scene/Node.h"
#include "engine/text/TextStyle.h"

class Text : public Node {
public:
    Text();
    explicit Text(std::string text, double size = 24, Color color = {});

    const std::string& text() const { return text_; }
    void setText(std::string text);  // "\n" starts a line
    const TextStyle& style() const { return style_; }
    void setStyle(TextStyle style);
    void setFontSize(double size);
    void setColor(Color color);
    void setOutline(Color color, double width);  // width 0: none
    void setShadow(Color color, Vec2 offset);

    // A fixed box to write into; height 0: as high as the text; width 0: as wide as the text.
    void setBox(Size box);
    Size box() const { return box_; }
    void setAlign(Align across, VAlign down = VAlign::top);
    Align align() const { return align_; }
    void setLineGap(double points);  // added between lines
    double lineGap() const { return lineGap_; }
    void setLineHeight(double points);  // 0: the font's own
    double lineHeight() const;
    int lineCount() const;
    void setShrink(bool on);                     // a text too wide for its box is drawn smaller, down to half its size
    void setOnPaper(bool on) { onPaper_ = on; }  // a colour too pale for that is drawn darker

    void setSize(Size s) override { setBox(s); }
    void draw(Canvas&) override;

protected:
    ~Text() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;

private:
    struct Shape;  // the placed letters
    void reshape();
    void place(double scale);
    void shrinkToFit();

    std::string text_;
    TextStyle style_;
    Size box_;
    Align align_ = Align::left;
    VAlign vAlign_ = VAlign::top;
    double lineGap_ = 0, lineHeight_ = 0;
    bool shrink_ = false, onPaper_ = false;
    std::unique_ptr<Shape> shape_;
};
