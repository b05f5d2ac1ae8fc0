// The slider of Widgets.h.
#include "engine/draw/Canvas.h"
#include "engine/input/Touch.h"
#include "engine/widgets/WidgetParts.h"

Slider::Slider() : thumb_(add<Image>()) {
    setTouchEnabled(true);
    setPercent(0);
}

void Slider::setPictures(const std::string& track, const std::string& thumb, const std::string& filled) {
    track_ = WidgetParts::findFrame(track);
    filled_ = WidgetParts::findFrame(filled);
    thumb_->setPicture(thumb);
    WidgetParts::setDefaultSize(*this, track_);
}

void Slider::setPercent(int percent) {
    // With a minimum of 10, 5 becomes 10 and 97 becomes 90. The change handler is not called here,
    // only for touches.
    percent_ = std::clamp(percent, minimum_, 100 - minimum_);
    thumb_->setPosition({width() * percent_ / 100, height() / 2});
}

void Slider::setMinimum(int percent) {
    // Above 50, the lower limit in `setPercent` would exceed the upper one, which `std::clamp`
    // does not allow.
    minimum_ = std::clamp(percent, 0, 50);
    setPercent(percent_);
}

void Slider::setSize(Size s) {
    Node::setSize(s);
    if (thumb_) setPercent(percent_);
}

void Slider::setGlobalOrder(int order) {
    Node::setGlobalOrder(order);
    thumb_->setGlobalOrder(order);
}

// The thumb is usually higher than the track, and can be touched anywhere.
Rect Slider::touchBox() const {
    // The union of the track and the thumb: if the track is 10 high and the thumb reaches from -15
    // to 25, the box starts at -15 and is 40 high.
    Rect thumb = thumb_->box();
    double left = std::min(0.0, thumb.x), bottom = std::min(0.0, thumb.y);
    return {left, bottom, std::max(width(), thumb.right()) - left, std::max(height(), thumb.top()) - bottom};
}

void Slider::handleTouch(TouchPhase phase, const Touch& touch) {
    // The value stays where the last movement put it. A width of 0 would cause a division by zero
    // below.
    if (phase == TouchPhase::ended || phase == TouchPhase::cancelled || width() <= 0) return;
    int oldPercent = percent_;
    setPercent(int(std::lround(localPoint(touch.point).x / width() * 100)));
    if (percent_ != oldPercent) changeHandler_.call("slider", int(percent_));
}

bool Slider::keepsDrag(Vec2 moved) const {
    // Subtracting the converted origin turns a point into a distance, so the slider's own position
    // cancels out. Only a mostly horizontal movement is kept.
    Vec2 local = localPoint(moved) - localPoint({0, 0});
    return std::abs(local.x) > std::abs(local.y);
}

void Slider::draw(Canvas& canvas) {
    if (!enabled()) WidgetParts::setGrey(canvas);
    if (track_) canvas.drawNineSlice(*track_, {0, 0, width(), height()}, track_->centreSlice);
    if (filled_ && percent_ > 0)
        canvas.drawNineSlice(*filled_, {0, 0, width() * percent_ / 100, height()}, filled_->centreSlice);
}

void Slider::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& slider = static_cast<const Slider&>(from);
    track_ = slider.track_;
    filled_ = slider.filled_;
    minimum_ = slider.minimum_;
    // Set directly, as the thumb's position comes with its clone in `copyChildren`.
    percent_ = slider.percent_;
    if (handlers) changeHandler_.copy(slider.changeHandler_);
}

void Slider::copyChildren(const Node& from, bool handlers) {
    // The constructor has already added a thumb, which would remain as a second one beside the
    // clone. `thumb_` must then point to the clone, or `setPercent` would not move the visible
    // thumb.
    thumb_->remove();
    Node::copyChildren(from, handlers);
    Node* counterpart = WidgetParts::counterpart(from, static_cast<const Slider&>(from).thumb_, *this);
    if (auto* thumb = dynamic_cast<Image*>(counterpart)) thumb_ = thumb;
}
