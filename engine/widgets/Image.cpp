#include "engine/draw/Canvas.h"
#include "engine/draw/Display.h"
#include "engine/widgets/WidgetParts.h"

void WidgetParts::drawGrey(Canvas& canvas) {
    DrawState state = canvas.state();
    state.grey = true;
    canvas.setState(state);
}

Panel::Panel(Size size, Color fill) : fill_(fill) { setSize(size); }

void Panel::draw(Canvas& canvas) {
    if (fill_.a) canvas.fill({0, 0, width(), height()}, fill_);
}

void Panel::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    fill_ = static_cast<const Panel&>(from).fill_;
}

Image::Image(const std::string& picture) { setPicture(picture); }

void Image::setPicture(const std::string& picture) {
    setPicture(WidgetParts::frame(picture));
    picture_ = picture;
}

void Image::setPicture(FrameRef frame) {
    picture_ = frame ? frame->name : "";
    frame_ = std::move(frame);
    shown_ = frame_ && mask_ ? Pictures::masked(frame_, mask_) : frame_;
    if (frame_ && !sized_) Node::setSize(frame_->size);
    if (proportionalSize_ != Size{}) setProportionalSize(proportionalSize_);
}

void Image::setResolutionScale(double times) {
    const std::string picture = picture_;
    setPicture(Pictures::find(picture, times * Display::pixelsPerPoint()));
    picture_ = picture;
}

void Image::setMask(const std::string& picture) {
    mask_ = WidgetParts::frame(picture);
    shown_ = frame_ && mask_ ? Pictures::masked(frame_, mask_) : frame_;
}

void Image::setSize(Size s) {
    sized_ = true;
    proportionalSize_ = {};
    Node::setSize(s);
}

void Image::setProportionalSize(Size s) {
    Size natural = frame_ ? frame_->size : Size{};
    Size whole = s;
    if (s.width == 0 && natural.height > 0) whole.width = natural.width * s.height / natural.height;
    if (s.height == 0 && natural.width > 0) whole.height = natural.height * s.width / natural.width;
    setSize(whole);
    proportionalSize_ = s;
}

void Image::useNaturalSize() {
    sized_ = false;
    proportionalSize_ = {};
    if (frame_) Node::setSize(frame_->size);
}

void Image::setSliced(Rect middle) {
    sliced_ = true;
    centreSlice_ = middle;
}

void Image::draw(Canvas& canvas) {
    if (!shown_) return;
    Rect whole{0, 0, width(), height()};
    canvas.setAdditive(additive_);
    if (sliced_) {
        canvas.sliced(*shown_, whole, centreSlice_ == Rect{} ? shown_->centreSlice : centreSlice_, {}, flipX_, flipY_);
    } else {
        canvas.picture(*shown_, whole, {}, flipX_, flipY_);
    }
}

void Image::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& image = static_cast<const Image&>(from);
    picture_ = image.picture_;
    frame_ = image.frame_, mask_ = image.mask_, shown_ = image.shown_;
    centreSlice_ = image.centreSlice_;
    sliced_ = image.sliced_, sized_ = image.sized_, proportionalSize_ = image.proportionalSize_, flipX_ = image.flipX_,
    flipY_ = image.flipY_;
    additive_ = image.additive_;
}
