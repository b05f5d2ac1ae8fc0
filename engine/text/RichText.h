#pragma once
// Text in mixed styles, with pictures and links. It is built from elements or from markup. Faulty markup is shown as
// plain text.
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
        std::string text;  // the text, or the name of the picture
        std::string font;
        double size = 20;
        int flags = 0;
        std::string url;
        Size picture;  // empty: its natural size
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
    std::string plainText() const;              // without pictures; a line break is "\n"
    void setMarkup(const std::string& markup);  // replaces all elements

    void setBox(Size box);  // width 0: one line; the height always follows from the text
    void setWrap(Wrap wrap);
    void setAlign(Align align);
    // For text on a pale background: darkens colours that are too pale. It isn't needed if some of the text is dark.
    void setOnPaper();
    void setLineGap(double points);                                     // default 2.5
    void setDefaults(double size, Color color, std::string font = {});  // for markup; initially 20 and white
    void onLink(std::function<void(const std::string& url)> fn);
    static void setLinksActive(bool on);  // for all texts; links ignore taps while it is off

    void draw(Canvas&) override;
    void setSize(Size s) override { setBox(s); }
    void setGlobalOrder(int order) override;

    static std::string escaped(std::string_view plain);  // for names and server texts in markup

protected:
    ~RichText() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void handleTouch(TouchPhase phase, const Touch& touch) override;

private:
    struct Impl;
    void place();
    std::unique_ptr<Impl> impl_;
};
