// The check box of Widgets.h.
#include "engine/draw/Canvas.h"
#include "engine/widgets/WidgetParts.h"

namespace {
constexpr Color kPressedShade{215, 215, 230, 255};
}

CheckBox::CheckBox() { setTouchEnabled(true); }

// Only the box sets the default size; the tick may be larger or smaller.
void CheckBox::setPictures(const std::string& box, const std::string& tick) {
    box_ = WidgetParts::findFrame(box);
    tick_ = WidgetParts::findFrame(tick);
    WidgetParts::setDefaultSize(*this, box_);
}

bool CheckBox::acceptClick() {
    // Flips before the call, so the handler receives the new state.
    ticked_ = !ticked_;
    changeHandler_.call("check box", bool(ticked_));
    return true;
}

void CheckBox::draw(Canvas& canvas) {
    if (!enabled()) WidgetParts::setGrey(canvas);
    Color shade = down_ ? kPressedShade : Color{};
    if (box_) canvas.drawNineSlice(*box_, {0, 0, width(), height()}, box_->centreSlice, shade);
    if (!tick_ || !ticked_) return;
    // The box stretches to the node, but the tick keeps its own size in the centre: 40 wide in a
    // box of 60, it begins at 10.
    Size s = tick_->size;
    canvas.drawPicture(*tick_, {(width() - s.width) / 2, (height() - s.height) / 2, s.width, s.height}, shade);
}

// The tick is copied in any case, the handler only on request.
void CheckBox::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& other = static_cast<const CheckBox&>(from);
    box_ = other.box_;
    tick_ = other.tick_;
    ticked_ = other.ticked_;
    if (handlers) changeHandler_.copy(other.changeHandler_);
}
