// The button of Widgets.h.
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/WidgetParts.h"

namespace {
constexpr double kPressZoom = 0.06;
// A frame of 1/60 second moves the press by a third of the way.
constexpr double kPressSeconds = 0.05;  // from rest to fully pressed
}  // namespace

Button::Button() : pressZoom_(kPressZoom) { setTouchEnabled(true); }
Button::Button(const std::string& normal, const std::string& pressed, const std::string& disabled) : Button() {
    setPictures(normal, pressed, disabled);
}
// The motion's function holds `this`, so it must not outlive the button.
Button::~Button() { Loop::removeMotion(this); }

// Only the normal picture sets the default size.
void Button::setPictures(const std::string& normal, const std::string& pressed, const std::string& disabled) {
    pressedFrame_ = WidgetParts::findFrame(pressed);
    disabledFrame_ = WidgetParts::findFrame(disabled);
    setPicture(normal);
    updateTitleGrey();
}

void Button::setPicture(const std::string& normal) {
    normalFrame_ = WidgetParts::findFrame(normal);
    WidgetParts::setDefaultSize(*this, normalFrame_);
}

std::string Button::picture() const { return normalFrame_ ? normalFrame_->name : ""; }

// Creates the title when first asked for, and again if the old one no longer belongs to this
// button. The new text is given the order, place and greyness here, because the setters reach only
// a title that exists.
Text* Button::title() {
    if (title_ && title_->parent() == this) return title_.get();
    title_ = add<Text>();
    title_->setAlign(Align::centre, VAlign::middle);
    placeTitle();
    title_->setGlobalOrder(globalOrder());
    updateTitleGrey();
    return title_.get();
}

void Button::setTitle(const std::string& text) { title()->setText(text); }

// Changes the look alone; whether the button is enabled stays as it was.
void Button::setBright(bool on) {
    bright_ = on;
    updateTitleGrey();
}

void Button::enabledChanged() {
    // A button disabled while held down is let go, otherwise it would stay pressed.
    if (down_ && !enabled()) pressChanged(false);
    updateTitleGrey();
}

void Button::updateTitleGrey() {
    if (title_) title_->setGrey(!(bright_ && enabled()));
}

void Button::setSize(Size s) {
    Node::setSize(s);
    placeTitle();
}

void Button::setDepth(double points) {
    depth_ = points;
    placeTitle();
}

void Button::placeTitle() {
    // Centres the title on the face above the depth: with height 80 and depth 10 it stands at 45,
    // not 40.
    if (title_) title_->setPosition({width() / 2, (height() + depth_) / 2});
}

void Button::setGlobalOrder(int order) {
    Node::setGlobalOrder(order);
    if (title_) title_->setGlobalOrder(order);
}

// The motion reads down_ at each step, so letting go halfway turns back from the progress reached.
void Button::pressChanged(bool down) {
    down_ = down;
    Loop::addMotion(this, [this](double seconds) { animatePress(seconds); });
}

void Button::animatePress(double seconds) {
    double step = seconds / kPressSeconds;
    // Moves towards the target by at most one step. From 0.9 with a step of 0.33 it lands on
    // exactly 1, so the comparison below can be exact and end the motion.
    pressProgress_ = std::clamp(down_ ? 1.0 : 0.0, pressProgress_ - step, pressProgress_ + step);
    setPress(1 + pressZoom_ * pressProgress_, depth_ * pressProgress_);
    if (pressProgress_ == (down_ ? 1 : 0)) Loop::removeMotion(this);
}

bool Button::acceptClick() {
    int64_t now = std::llround(Clock::uptime() * 1000);  // not the date, which the player may set back
    // A refused click does not restart the gap. With a gap of 500, clicks at 1000, 1300 and 1600
    // are accepted, refused and accepted.
    if (lastClick_ && now - *lastClick_ < clickGap_) return false;
    lastClick_ = now;
    return true;
}

void Button::draw(Canvas& canvas) {
    bool looksDisabled = !(bright_ && enabled());
    const Frame* frame = normalFrame_.get();
    if (looksDisabled && disabledFrame_) frame = disabledFrame_.get();
    if (!looksDisabled && down_ && pressedFrame_) frame = pressedFrame_.get();
    if (!frame) return;
    // Grey stands in for a missing disabled picture. The disabled look goes before the pressed
    // one.
    if (looksDisabled && !disabledFrame_) WidgetParts::setGrey(canvas);
    canvas.drawNineSlice(*frame, {0, 0, width(), height()}, frame->centreSlice);
}

// `from` must be a Button. The progress of a press and the time of the last click are not copied
// here.
void Button::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& button = static_cast<const Button&>(from);
    normalFrame_ = button.normalFrame_;
    pressedFrame_ = button.pressedFrame_;
    disabledFrame_ = button.disabledFrame_;
    pressZoom_ = button.pressZoom_;
    depth_ = button.depth_;
    clickGap_ = button.clickGap_;
    bright_ = button.bright_;
}

void Button::copyChildren(const Node& from, bool handlers) {
    Node::copyChildren(from, handlers);
    const Node* title = static_cast<const Button&>(from).title_.get();
    // Needs the children copied above: title_ must point to this button's own copy, not to the
    // title of `from`. If there is none, title() creates one on demand.
    title_ = dynamic_cast<Text*>(WidgetParts::counterpart(from, title, *this));
}
