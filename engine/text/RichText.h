#pragma once
// Text in mixed styles with pictures and links. Built from elements or from markup; bad markup shows as plain text.
// Markup: <font color='#RRGGBB' size='24' face='Arial'>, <img src='frame'/>, <br/>, <b>, <i>, <u>, <del>, <small>,
// <big>, <outline color='#RRGGBB' size='2'>, <a href='...'>.

#include <functional>

#include "engine/text/Text.h"

class RichText : public Node {
public:
    enum Style : int {
        italics = 1,
        bold = 2,
        underline = 4,
        strike = 8,
        link = 16,
        outline = 32,
        shadow = 64,
        glow = 128
    };
    enum class Wrap : uint8_t { word, letter };

    struct Element {
        enum class Kind : uint8_t { text, picture, lineBreak, node } kind = Kind::text;
        int tag = 0;
        Color color;
        int opacity = 255;
        std::string text;  // or the picture's name
        std::string font;
        double size = 20;
        int flags = 0;
        std::string url;
        Size picture;  // none: its natural size
        Color outlineColor{0, 0, 0, 255}, shadowColor{0, 0, 0, 255}, glowColor;
        double outlineWidth = 1;
        Vec2 shadowOffset{2, -2};
        Ref<Node> node;
    };

    RichText();
    void push(Element element);
    void insert(Element element, int index);
    void clear();
    int count() const;
    const Element& element(int index) const;
    std::string plainText() const;              // the words of all elements; a line break is "\n"
    void setMarkup(const std::string& markup);  // replaces all elements

    void setBox(Size box);  // width 0: one line; height is always free
    void setWrap(Wrap wrap);
    void setAlign(Align align);
    void setOnPaper();  // colours too pale for it are drawn darker; where some text is dark, it knows by itself
    void setLineGap(double points);                                     // default 2.5
    void setDefaults(double size, Color color, std::string font = {});  // for markup; default 20, white
    void onLink(std::function<void(const std::string& url)> fn);
    static void setLinksActive(bool on);  // for all: links react only while on

    void draw(Canvas&) override;
    void setSize(Size s) override { setBox(s); }
    void setGlobalOrder(int order) override;

    static std::string escaped(std::string_view plain);  // for names and server texts put into markup

protected:
    ~RichText() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void handleTouch(TouchPhase phase, const Touch& touch) override;

private:
    struct Body;
    void place();
    std::unique_ptr<Body> body_;
};
