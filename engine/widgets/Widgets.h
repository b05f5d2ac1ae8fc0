#pragma once
// The simple widgets: panel, image, button, check box, progress bar and slider.

#include <optional>
#include <string>

#include "engine/base/Handler.h"
#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/scene/Node.h"
#include "engine/text/Text.h"

// A rectangle with a colour, or transparent. It can clip its children, and often holds the rows of a list.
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

// A picture, at its own size or stretched, whole or cut to a mask.
class Image : public Node {
public:
    Image() = default;
    explicit Image(const std::string& picture);
    const std::string& picture() const { return picture_; }
    // Draws nothing if the picture is missing. The node takes the picture's size, unless `setSize` was called.
    void setPicture(const std::string& picture);
    void setPicture(FrameRef frame);
    void setResolutionScale(double times);  // loads the same picture sharp enough to be shown `times` as large
    const FrameRef& frame() const { return frame_; }
    void setSize(Size s) override;
    // One side of `size` is 0 and follows from the other by the picture's proportions. This also applies to pictures
    // that are set later.
    void setProportionalSize(Size size);
    void useNaturalSize();
    // Sets the part of the picture that stretches. Empty: the part that the picture itself declares, as by default.
    void setSliced(Rect middle);
    void setStretched() { sliced_ = false; }
    void setFlip(bool x, bool y) {  // doesn't flip the children
        flipX_ = x;
        flipY_ = y;
    }
    void setMask(const std::string& picture);  // cuts the picture to the shape of another one; "": no mask
    void setAdditive(bool on) { additive_ = on; }
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Image>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    std::string picture_;
    FrameRef frame_, mask_, drawnFrame_;  // drawnFrame_: the frame, cut to the mask
    Rect centreSlice_;
    Size proportionalSize_;  // as given to `setProportionalSize`
    bool sliced_ = true, hasFixedSize_ = false, flipX_ = false, flipY_ = false, additive_ = false;
};

// A button. While it is pressed, it grows and shows its pressed picture, if it has one. A disabled button shows its
// disabled picture, or turns grey if it has none.
class Button : public Node {
public:
    Button();
    explicit Button(const std::string& normal, const std::string& pressed = {}, const std::string& disabled = {});
    void setPictures(const std::string& normal, const std::string& pressed = {}, const std::string& disabled = {});
    void setPicture(const std::string& normal);
    std::string picture() const;
    Text* title();  // created by the first call
    void setTitle(const std::string& text);
    void setBright(bool on);  // only changes the look, to disabled or back; the button still takes touches
    bool bright() const { return bright_; }
    void setPressZoom(double share) { pressZoom_ = share; }  // 0.1: a tenth larger while pressed, with all children
    double currentZoom() const { return zoom(); }
    // For a picture of a key with a visible front side, `points` high. The title is centred on the key's upper face,
    // and the key sinks by `points` when pressed.
    void setDepth(double points);
    void setClickGap(int millis) { clickGap_ = millis; }  // drops clicks that come sooner after the last accepted one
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
    void updateTitleGrey();
    void animatePress(double seconds);
    void placeTitle();

    FrameRef normalFrame_, pressedFrame_, disabledFrame_;
    Weak<Text> title_;
    double pressZoom_, depth_ = 0, pressProgress_ = 0;  // pressProgress_: 0 at rest, 1 fully pressed
    int clickGap_ = 0;
    std::optional<int64_t> lastClick_;  // in milliseconds of Clock::uptime()
    bool bright_ = true, down_ = false;
};

// A box that a tap ticks or unticks.
class CheckBox : public Node {
public:
    CheckBox();
    void setPictures(const std::string& box, const std::string& tick);
    bool ticked() const { return ticked_; }
    void setTicked(bool on) { ticked_ = on; }  // doesn't call the handler
    // Called when a tap changes the box. The handler may change it back.
    void onChange(std::function<void(bool ticked)> fn) { changeHandler_.set(std::move(fn)); }
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<CheckBox>(); }
    void copyLook(const Node& from, bool handlers) override;
    void pressChanged(bool down) override { down_ = down; }
    bool acceptClick() override;

private:
    FrameRef box_, tick_;
    bool ticked_ = false, down_ = false;
    Handler<void(bool)> changeHandler_;
};

// A progress bar from 0 to 100 percent. It fills from one side, or clockwise from twelve o'clock like a pie chart.
class Bar : public Node {
public:
    enum class Shape : uint8_t { leftToRight, rightToLeft, pie };
    Bar() = default;
    void setPicture(const std::string& picture, bool sliced = false);
    void setShape(Shape shape) { shape_ = shape; }
    double percent() const { return percent_; }
    void setPercent(double percent);  // limited to 0..100; stops `animateTo`
    // Calls `reached` at the end, unless `setPercent` or another `animateTo` comes first.
    void animateTo(double percent, double seconds, std::function<void()> reached = {});
    void draw(Canvas&) override;

protected:
    Ref<Node> newInstance() const override { return make<Bar>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    void drawPie(Canvas&) const;
    void drawPart(Canvas&, double from, double to, const Rect& area) const;
    FrameRef frame_;
    Shape shape_ = Shape::leftToRight;
    bool sliced_ = false;
    double percent_ = 100;
    Ref<Action> animation_;
};

// A slider for whole percents. Its track is as long as the node is wide. The node can be rotated. The thumb is a child
// whose centre marks the value.
class Slider : public Node {
public:
    Slider();
    void setPictures(const std::string& track, const std::string& thumb, const std::string& filled = {});
    void setThumbSize(Size s) { thumb_->setSize(s); }
    Node* thumb() const { return thumb_; }
    int percent() const { return percent_; }
    void setPercent(int percent);
    void setMinimum(int percent);  // the thumb stays between `percent` and 100 - `percent`
    // Called when a touch changes the value.
    void onChange(std::function<void(int percent)> fn) { changeHandler_.set(std::move(fn)); }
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
    Handler<void(int)> changeHandler_;
};
