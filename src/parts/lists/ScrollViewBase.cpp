#include "src/parts/lists/ScrollViewBase.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/scene/Action.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kTopGap = 2;
constexpr double kGateSeconds = 0.5;      // between two looks for more at the end of the list
constexpr double kPrefetchSeconds = 0.1;  // after a page has been shown
constexpr double kShowSeconds = 0.01;
constexpr double kNewPageShows = 50;  // points of the page before it
}  // namespace

PagedScroll::PagedScroll(const Node& tempView, PagesPara para) : para_(para) {
    para_.row = std::max(1, para_.row);
    setName(tempView.name());
    setOrder(tempView.order());
    setAnchor({0, 0});
    setSize(tempView.size());
    setPosition({tempView.box().x, tempView.box().y});
    onScroll([this](Event) { reachedEnd(); });
}

void PagedScroll::warnMissing(const std::string& function) {
    Log::warn("-->>>>>>>>>ERROR: self." + function + "需要重写此方法");
}

void PagedScroll::start() {
    getData([this, list = restarts_](const Page& page) {
        if (list == restarts_) updateLevelList(page);
    });
}

void PagedScroll::clean() {
    page_ = 1;
    count_ = 0;
    ++restarts_;
    stopActions();  // a look for the next page
    nextData_.reset();
    asking_ = false;
    gateOpen_ = true;
    forgetItems();
    content()->removeChildren();
    setPercent({0, 0});
}

void PagedScroll::updateLevelList(const Page& page) {
    if (page_ == 1) {
        content()->removeChildren();
        setPercent({0, 0});
    }
    if (page.size > 0) {
        page.append();
        count_ += page.size;
        ++page_;
        resetInnerContainerSize();
        if (page_ > 2) showNewPage(page.size);
        for (int number = 1; number <= count_; ++number) {
            Node* cell = content()->child(number);
            if (!cell) {
                Ref<Node> made = newCell();
                if (!made) throw std::logic_error("invalid cell");
                made->setTag(number);
                addChild(made);
                cell = made;
            }
            fillCell(*cell, number);
        }
        resetPosition();
    }
    if (!para_.autoGetNextData) return;
    run(Act::sequence({Act::wait(kPrefetchSeconds), Act::call([this] {
                           nextData_.reset();
                           request([this](Page next) { nextData_ = std::move(next); });
                       })}));
}

// The last points of what was there, and then the new page.
void PagedScroll::showNewPage(int items) {
    run(Act::sequence({Act::wait(kShowSeconds), Act::call([this, items] {
                           setPercent({0, 100});
                           if (items > 2) setOffset({0, kNewPageShows - lines(items) * para_.cellSize.height});
                       })}));
}

void PagedScroll::request(std::function<void(Page)> arrived) {
    if (std::exchange(asking_, true)) return;
    getData([this, list = restarts_, arrived = std::move(arrived)](Page page) {
        if (list != restarts_) return;
        asking_ = false;
        arrived(std::move(page));
    });
}

void PagedScroll::reachedEnd() {
    if (offset().y < 0 || !gateOpen_) return;
    gateOpen_ = false;
    run(Act::sequence({Act::wait(kGateSeconds), Act::call([this] { gateOpen_ = true; })}));
    if (!para_.autoGetNextData) return;
    if (nextData_) updateLevelList(Page(*nextData_));
    else request([this](const Page& page) { updateLevelList(page); });
}

void PagedScroll::resetInnerContainerSize() {
    int rows = lines(count_);
    double needed = rows * para_.cellSize.height + (rows - 1) * para_.subHeight + para_.height_add;
    setInnerSize({width(), std::max(needed, height())});
    if (para_.autohideBar) setBar(needed > height());
}

void PagedScroll::resetPosition() {
    const Size each = para_.cellSize;
    for (int number = 1; number <= count_; ++number) {
        int line = (number - 1) / para_.row, column = (number - 1) % para_.row;
        double x = column * (each.width + para_.row_sub_width);
        double y = innerSize().height - (line + 1) * each.height - line * para_.subHeight - kTopGap;
        AM::setCorner(content()->child(number), {x, y});
    }
}
