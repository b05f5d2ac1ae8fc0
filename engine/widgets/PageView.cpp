#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr double kTurningSpeed = 300;  // points a second: a flick turns the page, however short
}

PageView::PageView() : ListView(Axis::sideways) { setBar(false); }

Ref<Node> PageView::fresh() const { return make<PageView>(); }

void PageView::copyLook(const Node& from, bool handlers) {
    ListView::copyLook(from, handlers);
    page_ = static_cast<const PageView&>(from).page_;
    if (handlers) changed_ = static_cast<const PageView&>(from).changed_;
}

void PageView::setSize(Size s) {
    ListView::setSize(s);
    setOffset(placeOf(page_));
}

void PageView::removePage(int index) {
    if (!row(index)) return;
    removeAt(index);
    showPage(index < page_ ? page_ - 1 : page_);  // the same one, if it is still there
}

void PageView::clearPages() {
    clear();
    setPage(0);
}

void PageView::turnTo(int index, double seconds) {
    if (count() == 0) return;
    index = std::clamp(index, 0, count() - 1);
    scrollTo(placeOf(index), seconds);
    setPage(index);
}

void PageView::showPage(int index) { turnTo(index, 0); }

void PageView::onPage(std::function<void(int page)> fn) { changed_ = std::move(fn); }

void PageView::setPage(int page) {
    if (std::exchange(page_, page) == page || !changed_) return;
    guarded("page", [changed = changed_, page] { changed(page); });
}

void PageView::letGo(Vec2 speed) {
    if (count() == 0) return ScrollView::letGo({});
    double at = -offset().x / width();
    bool flicked = std::abs(speed.x) > kTurningSpeed;
    turnTo(int(!flicked ? std::round(at) : speed.x < 0 ? std::ceil(at) : std::floor(at)));
}
