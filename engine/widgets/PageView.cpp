#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr double kTurningSpeed = 300;  // points a second: a flick turns the page, however short
}

PageView::PageView() : ListView(Axis::horizontal) { setBar(false); }

Ref<Node> PageView::newInstance() const { return make<PageView>(); }

void PageView::copyLook(const Node& from, bool handlers) {
    ListView::copyLook(from, handlers);
    page_ = static_cast<const PageView&>(from).page_;
    if (handlers) changed_ = static_cast<const PageView&>(from).changed_;
}

void PageView::arrange() {
    ListView::arrange();
    bool sameView = std::exchange(arrangedFor_, width()) == width();
    if (!sameView || page_ >= count()) showPage(page_);
}

void PageView::turnTo(int index, double seconds) {
    index = std::clamp(index, 0, std::max(0, count() - 1));
    int before = std::exchange(page_, index);
    scrollTo(placeOf(index), seconds);
    // A handler that was told of the move may have turned to yet another one.
    if (before == index || page_ != index || !changed_) return;
    guarded("page", [changed = changed_, index] { changed(index); });
}

void PageView::showPage(int index) { turnTo(index, 0); }

void PageView::onPage(std::function<void(int page)> fn) { changed_ = std::move(fn); }

void PageView::finishDrag(Vec2 speed) {
    if (width() <= 0) return ScrollView::finishDrag({});
    double at = -offset().x / width();
    bool flicked = std::abs(speed.x) > kTurningSpeed;
    turnTo(int(!flicked ? std::round(at) : speed.x < 0 ? std::ceil(at) : std::floor(at)));
}
