// The panel and the image of Widgets.h.
#include "engine/draw/Canvas.h"
#include "engine/draw/Display.h"
#include "engine/widgets/WidgetParts.h"

// Changes one flag and keeps the rest of the state, such as transform and opacity. It affects what
// is drawn afterwards, so call it before drawing.
void WidgetParts::setGrey(Canvas& canvas) {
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
    setPicture(WidgetParts::findFrame(picture));
    // Set last, because the call above stores the frame's name, or "" without a frame. The
    // requested name thus survives even if nothing was found.
    picture_ = picture;
}

void Image::setPicture(FrameRef frame) {
    picture_ = frame ? frame->name : "";
    frame_ = std::move(frame);
    drawnFrame_ = frame_ && mask_ ? Pictures::masked(frame_, mask_) : frame_;
    // Calls Node's setSize, as the image's own would mark the size as fixed and later pictures
    // could no longer change it.
    if (frame_ && !hasFixedSize_) Node::setSize(frame_->size);
    // A proportional size is worked out again, since the new picture may have other proportions.
    if (proportionalSize_ != Size{}) setProportionalSize(proportionalSize_);
}

void Image::setResolutionScale(double times) {
    // Needs a copy, because setPicture() overwrites picture_.
    const std::string picture = picture_;
    setPicture(Pictures::find(picture, times * Display::pixelsPerPoint()));
    picture_ = picture;
}

void Image::setMask(const std::string& picture) {
    mask_ = WidgetParts::findFrame(picture);
    // frame_ stays unmasked, so that another mask can be applied to the original, or none.
    drawnFrame_ = frame_ && mask_ ? Pictures::masked(frame_, mask_) : frame_;
}

void Image::setSize(Size size) {
    hasFixedSize_ = true;
    proportionalSize_ = {};
    Node::setSize(size);
}

// A side of 0 follows from the other: a picture of 200 x 100 with {0, 50} becomes 100 x 50.
// Without a picture the 0 stays.
void Image::setProportionalSize(Size size) {
    Size natural = frame_ ? frame_->size : Size{};
    Size whole = size;
    if (size.width == 0 && natural.height > 0) whole.width = natural.width * size.height / natural.height;
    if (size.height == 0 && natural.width > 0) whole.height = natural.height * size.width / natural.width;
    setSize(whole);
    // setSize() has cleared the wish, so it is stored again for the next picture. `size` must be
    // passed by value, as setPicture() passes this very field.
    proportionalSize_ = size;
}

void Image::useNaturalSize() {
    hasFixedSize_ = false;
    proportionalSize_ = {};
    if (frame_) Node::setSize(frame_->size);
}

// An empty `middle` means the centre slice of the picture itself.
void Image::setSliced(Rect middle) {
    sliced_ = true;
    centreSlice_ = middle;
}

void Image::draw(Canvas& canvas) {
    if (!drawnFrame_) return;
    Rect whole{0, 0, width(), height()};
    canvas.setAdditive(additive_);
    if (sliced_) {
        canvas.drawNineSlice(*drawnFrame_, whole, centreSlice_ == Rect{} ? drawnFrame_->centreSlice : centreSlice_, {},
                             flipX_, flipY_);
    } else {
        canvas.drawPicture(*drawnFrame_, whole, {}, flipX_, flipY_);
    }
}

void Image::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& image = static_cast<const Image&>(from);
    picture_ = image.picture_;
    frame_ = image.frame_;
    mask_ = image.mask_;
    drawnFrame_ = image.drawnFrame_;
    centreSlice_ = image.centreSlice_;
    sliced_ = image.sliced_;
    hasFixedSize_ = image.hasFixedSize_;
    proportionalSize_ = image.proportionalSize_;
    flipX_ = image.flipX_;
    flipY_ = image.flipY_;
    additive_ = image.additive_;
}
