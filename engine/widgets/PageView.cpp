// The page view of Scroll.h.
#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr double kFlickSpeed = 300;  // points per second; a faster drag turns the page, however short it is
}

PageView::PageView() : ListView(Axis::horizontal) { setScrollBarVisible(false); }

Ref<Node> PageView::newInstance() const { return make<PageView>(); }

void PageView::copyLook(const Node& from, bool handlers) {
    ListView::copyLook(from, handlers);
    page_ = static_cast<const PageView&>(from).page_;
    if (handlers) pageHandler_ = static_cast<const PageView&>(from).pageHandler_;
}

void PageView::arrange() {
    ListView::arrange();
    const bool sameWidth = arrangedWidth_ == width();
    arrangedWidth_ = width();
    // Another width moves the start of the pages, and page_ may lie past the end after a removal.
    // Otherwise the offset is left alone, so that adding a page doesn't cut off a drag or glide.
    if (!sameWidth || page_ >= count()) showPage(page_);
}

void PageView::turnTo(int index, double seconds) {
    index = std::clamp(index, 0, std::max(0, count() - 1));
    int oldPage = std::exchange(page_, index);
    scrollTo(offsetOfPage(index), seconds);
    // The scroll handler may have turned to yet another page.
    if (oldPage == index || page_ != index || !pageHandler_) return;
    // The copy keeps the handler alive if it calls onPage while it runs.
    guarded("page", [handler = pageHandler_, index] { handler(index); });
}

void PageView::showPage(int index) { turnTo(index, 0); }

void PageView::onPage(std::function<void(int page)> fn) { pageHandler_ = std::move(fn); }

void PageView::finishDrag(Vec2 speed) {
    if (width() <= 0) return ScrollView::finishDrag({});
    // With a width of 320 and an offset of -400 the position is 1.25: a slow drag ends at page 1,
    // a fast one to the left at page 2. Before the first page the position is negative, and turnTo
    // clamps the result to 0.
    const double position = -offset().x / width();
    double page = std::round(position);
    if (speed.x < -kFlickSpeed) page = std::ceil(position);
    if (speed.x > kFlickSpeed) page = std::floor(position);
    turnTo(int(page));
}
