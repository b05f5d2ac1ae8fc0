#include <cmath>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/WidgetParts.h"

namespace {
constexpr double kPressZoom = 0.06;
constexpr double kZoomSeconds = 0.05;  // from rest to full zoom
}  // namespace

Button::Button() : pressZoom_(kPressZoom) { setTouchEnabled(true); }
Button::Button(const std::string& normal, const std::string& pressed, const std::string& disabled) : Button() {
    setPictures(normal, pressed, disabled);
}
Button::~Button() { Loop::dropMotion(this); }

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

Text* Button::title() {
    if (title_ && title_->parent() == this) return title_.get();
    title_ = add<Text>();
    title_->setAlign(Align::centre, VAlign::middle);
    title_->setPosition({width() / 2, height() / 2});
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
    if (down_ && !enabled()) pressed(false);
    shade();
}

void Button::shade() {
    if (title_) title_->setGrey(!(bright_ && enabled()));
}

void Button::setSize(Size s) {
    Node::setSize(s);
    if (title_) title_->setPosition({s.width / 2, s.height / 2});
}

void Button::setGlobalOrder(int order) {
    Node::setGlobalOrder(order);
    if (title_) title_->setGlobalOrder(order);
}

void Button::pressed(bool down) {
    down_ = down;
    Loop::onMotion(this, [this](double seconds) { zoomStep(seconds); });
}

void Button::zoomStep(double seconds) {
    double target = down_ ? 1 + pressZoom_ : 1, step = std::abs(pressZoom_) * seconds / kZoomSeconds;
    setZoom(step > 0 ? std::clamp(target, zoom() - step, zoom() + step) : target);
    if (zoom() == target) Loop::dropMotion(this);
}

bool Button::acceptClick() {
    int64_t now = std::llround(Clock::running() * 1000);  // not the date, which a player may set back
    if (lastClick_ && now - *lastClick_ < clickGap_) return false;
    lastClick_ = now;
    return true;
}

void Button::draw(Canvas& canvas) {
    bool dull = !(bright_ && enabled());
    const FrameRef& frame = dull && disabled_ ? disabled_ : down_ && !dull && pressed_ ? pressed_ : normal_;
    if (!frame) return;
    if (dull && !disabled_) WidgetParts::drawGrey(canvas);
    canvas.sliced(*frame, {0, 0, width(), height()}, frame->middle);
}

void Button::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& button = static_cast<const Button&>(from);
    normal_ = button.normal_, pressed_ = button.pressed_, disabled_ = button.disabled_;
    pressZoom_ = button.pressZoom_;
    clickGap_ = button.clickGap_;
    bright_ = button.bright_;
}

void Button::copyChildren(const Node& from, bool handlers) {
    Node::copyChildren(from, handlers);
    const Node* title = static_cast<const Button&>(from).title_.get();
    title_ = dynamic_cast<Text*>(WidgetParts::twin(from, title, *this));
}
