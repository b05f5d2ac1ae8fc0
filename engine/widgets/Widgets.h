#pragma once
// The simple widgets: panel, picture, button, check box, bar, slider.

#include <optional>
#include <string>

#include "engine/base/Handler.h"
#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/scene/Node.h"
#include "engine/text/Text.h"

// A plain area: coloured or clear, clipping or not; the host of rows and lists.
class Panel : public Node {
public:
    Panel() = default;
    explicit Panel(Size size, Color fill = {0, 0, 0, 0});
    Color fill() const { return fill_; }
    void setFill(Color fill) { fill_ = fill; }
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Panel>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    Color fill_{0, 0, 0, 0};
};

// A picture at its own size or stretched, whole or cut to a shape.
class Image : public Node {
public:
    Image() = default;
    explicit Image(const std::string& picture);
    const std::string& picture() const { return picture_; }
    // A missing one is an empty picture. The size becomes the picture's own unless it was set.
    void setPicture(const std::string& picture);
    void setPicture(FrameRef frame);
    void setResolutionScale(double times);  // the same picture, drawn for being shown so many times as large
    const FrameRef& frame() const { return frame_; }
    void setSize(Size s) override;
    void setProportionalSize(
        Size s);  // one side of it is 0 and follows the other by the picture's proportions, whatever is shown
    void useNaturalSize();
    void setSliced(Rect middle);  // the part that stretches; empty, as at first: the frame's own declaration
    void setStretched() { sliced_ = false; }
    void setFlip(bool x, bool y) { flipX_ = x, flipY_ = y; }  // leaves children alone
    void setMask(const std::string& picture);                 // cut to its shape; "": whole again
    void setAdditive(bool on) { additive_ = on; }
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Image>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    std::string picture_;
    FrameRef frame_, mask_, shown_;  // shown: the frame cut to the mask
    Rect centreSlice_;
    Size proportionalSize_;  // as kept in shape
    bool sliced_ = true, sized_ = false, flipX_ = false, flipY_ = false, additive_ = false;
};

// Answers a finger at once: it grows, and shows its pressed picture if it has one. Without a picture for being disabled
// it turns grey.
class Button : public Node {
public:
    Button();
    explicit Button(const std::string& normal, const std::string& pressed = {}, const std::string& disabled = {});
    void setPictures(const std::string& normal, const std::string& pressed = {}, const std::string& disabled = {});
    void setPicture(const std::string& normal);
    std::string picture() const;
    Text* title();  // made when first asked for
    void setTitle(const std::string& text);
    void setBright(bool on);  // the look alone: grey, or the disabled picture; it still takes touches
    bool bright() const { return bright_; }
    void setPressZoom(double by) { pressZoom_ = by; }  // 0.1: a tenth larger while pressed, with all children; 0: none
    double zoomNow() const { return zoom(); }
    // Its picture shows a key that stands so high above its lower edge: the title is in the middle of the upper face, and
    // pressed the key sinks by as much.
    void setDepth(double points);
    void setClickGap(int millis) { clickGap_ = millis; }  // clicks sooner after the last accepted one are dropped
    void setSize(Size s) override;
    void setGlobalOrder(int order) override;
    void draw(Canvas&) override;

protected:
    ~Button() override;
    Ref<Node> newInstance() const override { return make<Button>(); }
    void copyLook(const Node& from, bool handlers) override;
    void copyChildren(const Node& from, bool handlers) override;
    void pressChanged(bool down) override;
    void enabledChanged() override;
    bool acceptClick() override;

private:
    void shade();
    void pressStep(double seconds);
    void placeTitle();

    FrameRef normal_, pressed_, disabled_;
    Weak<Text> title_;
    double pressZoom_, depth_ = 0, press_ = 0;  // press: 0 at rest, 1 all the way down
    int clickGap_ = 0;
    std::optional<int64_t> lastClick_;  // in milliseconds
    bool bright_ = true, down_ = false;
};

// A box that a tap ticks or unticks.
class CheckBox : public Node {
public:
    CheckBox();
    void setPictures(const std::string& box, const std::string& tick);
    bool ticked() const { return ticked_; }
    void setTicked(bool on) { ticked_ = on; }  // calls nobody
    // By a tap only; the handler may untick it again.
    void onChange(std::function<void(bool ticked)> fn) { changed_.set(std::move(fn)); }
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<CheckBox>(); }
    void copyLook(const Node& from, bool handlers) override;
    void pressChanged(bool down) override { down_ = down; }
    bool acceptClick() override;

private:
    FrameRef box_, tick_;
    bool ticked_ = false, down_ = false;
    Handler<void(bool)> changed_;
};

// 0 to 100 with decimals, left to right or as a pie that starts at twelve o'clock and fills clockwise.
class Bar : public Node {
public:
    enum class Shape : uint8_t { leftToRight, rightToLeft, pie };
    Bar() = default;
    void setPicture(const std::string& picture, bool sliced = false);
    void setShape(Shape shape) { shape_ = shape; }
    double percent() const { return percent_; }
    void setPercent(double percent);  // clamped; ends a run
    // A new run replaces the old, whose end is then never told.
    void animateTo(double percent, double seconds, std::function<void()> reached = {});
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Bar>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    void drawPie(Canvas&) const;
    void drawPart(Canvas&, double from, double to, const Rect& where) const;
    FrameRef frame_;
    Shape shape_ = Shape::leftToRight;
    bool sliced_ = false;
    double percent_ = 100;
    Ref<Action> animation_;
};

// Its length is its width; it may be turned. The thumb is a child and stands with its middle at
// the percent of the length.
class Slider : public Node {
public:
    Slider();
    void setPictures(const std::string& track, const std::string& thumb, const std::string& filled = {});
    void setThumbSize(Size s) { thumb_->setSize(s); }
    Node* thumb() const { return thumb_; }
    int percent() const { return percent_; }  // whole percents
    void setPercent(int percent);
    void setMinimum(int percent);  // and 100 - percent at the other end
    void onChange(std::function<void(int percent)> fn) { changed_.set(std::move(fn)); }  // by touch only
    void setSize(Size s) override;
    void setGlobalOrder(int order) override;
    Rect touchBox() const override;
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Slider>(); }
    void copyLook(const Node& from, bool handlers) override;
    void copyChildren(const Node& from, bool handlers) override;
    void handleTouch(TouchPhase phase, const Touch& touch) override;
    bool keepsDrag(Vec2 moved) const override;

private:
    FrameRef track_, filled_;
    Ref<Image> thumb_;
    int percent_ = 0, minimum_ = 0;
    Handler<void(int)> changed_;
};
