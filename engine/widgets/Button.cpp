#include <cmath>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/WidgetParts.h"

namespace {
constexpr double kPressZoom = 0.06;
constexpr double kPressSeconds = 0.05;  // from rest all the way down
}  // namespace

Button::Button() : pressZoom_(kPressZoom) { setTouchEnabled(true); }
Button::Button(const std::string& normal, const std::string& pressed, const std::string& disabled) : Button() {
    setPictures(normal, pressed, disabled);
}
Button::~Button() { Loop::removeMotion(this); }

void Button::setPictures(const std::string& normal, const std::string& pressed, const std::string& disabled) {
    pressed_ = WidgetParts::frame(pressed);
    disabled_ = WidgetParts::frame(disabled);
    setPicture(normal);
    shade();
}

void Button::setPicture(const std::string& normal) {
    normal_ = WidgetParts::frame(normal);
    WidgetParts::takeSize(*this, normal_);
}

std::string Button::picture() const { return normal_ ? normal_->name : ""; }

Text* Button::title() {
    if (title_ && title_->parent() == this) return title_.get();
    title_ = add<Text>();
    title_->setAlign(Align::centre, VAlign::middle);
    placeTitle();
    title_->setGlobalOrder(globalOrder());
    shade();
    return title_.get();
}

void Button::setTitle(const std::string& text) { title()->setText(text); }

void Button::setBright(bool on) {
    bright_ = on;
    shade();
}

void Button::enabledChanged() {
    if (down_ && !enabled()) pressChanged(false);
    shade();
}

void Button::shade() {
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
    if (title_) title_->setPosition({width() / 2, (height() + depth_) / 2});
}

void Button::setGlobalOrder(int order) {
    Node::setGlobalOrder(order);
    if (title_) title_->setGlobalOrder(order);
}

void Button::pressChanged(bool down) {
    down_ = down;
    Loop::addMotion(this, [this](double seconds) { pressStep(seconds); });
}

void Button::pressStep(double seconds) {
    double step = seconds / kPressSeconds;
    press_ = std::clamp(down_ ? 1.0 : 0.0, press_ - step, press_ + step);
    setPress(1 + pressZoom_ * press_, depth_ * press_);
    if (press_ == (down_ ? 1 : 0)) Loop::removeMotion(this);
}

bool Button::acceptClick() {
    int64_t now = std::llround(Clock::uptime() * 1000);  // not the date, which a player may set back
    if (lastClick_ && now - *lastClick_ < clickGap_) return false;
    lastClick_ = now;
    return true;
}

void Button::draw(Canvas& canvas) {
    bool dull = !(bright_ && enabled());
    const FrameRef& frame = dull && disabled_ ? disabled_ : down_ && !dull && pressed_ ? pressed_ : normal_;
    if (!frame) return;
    if (dull && !disabled_) WidgetParts::drawGrey(canvas);
    canvas.sliced(*frame, {0, 0, width(), height()}, frame->centreSlice);
}

void Button::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& button = static_cast<const Button&>(from);
    normal_ = button.normal_, pressed_ = button.pressed_, disabled_ = button.disabled_;
    pressZoom_ = button.pressZoom_, depth_ = button.depth_;
    clickGap_ = button.clickGap_;
    bright_ = button.bright_;
}

void Button::copyChildren(const Node& from, bool handlers) {
    Node::copyChildren(from, handlers);
    const Node* title = static_cast<const Button&>(from).title_.get();
    title_ = dynamic_cast<Text*>(WidgetParts::twin(from, title, *this));
}
