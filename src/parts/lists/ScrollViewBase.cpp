/*
 * Adds pages of items to a scroll view and lays their cells out in rows from the top. A page comes
 * from getData, directly for start and through request otherwise; updateLevelList then appends its
 * items, enlarges the inner area, makes the missing cells, fills them and places them. With
 * autoGetNextData, the next page is fetched shortly afterwards and waits in nextData_ until
 * scrolling reaches the end. cleanCount_ tells the answers that clean has made stale.
 */
#include "src/parts/lists/ScrollViewBase.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/scene/Action.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kTopGap = 2;
constexpr double kLoadMoreSeconds = 0.5;  // seconds between two loads at the end of the list
// Keep this shorter than kLoadMoreSeconds: prefetchPage drops the page that reachedEnd has just
// added, and must do so before the end of the list may load again, or that page would be added
// twice.
constexpr double kPrefetchSeconds = 0.1;  // seconds from showing a page to loading the next
constexpr double kScrollDelay = 0.01;
constexpr double kOldPagePoints = 50;  // how much of the old page stays in view above a new one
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
    getData([this, cleanCount = cleanCount_](const Page& page) {
        if (cleanCount == cleanCount_) updateLevelList(page);
    });
}

void PagedScroll::clean() {
    nextPage_ = 1;
    count_ = 0;
    ++cleanCount_;
    stopActions();  // they may be about to load the next page
    nextData_.reset();
    // A stale answer returns before it resets this flag, and stopActions has ended the wait that
    // would reopen mayLoadMore_, so both are set here.
    requesting_ = false;
    mayLoadMore_ = true;
    forgetItems();
    content()->removeChildren();
    setPercent({0, 0});
}

void PagedScroll::updateLevelList(const Page& page) {
    if (nextPage_ == 1) {
        content()->removeChildren();
        setPercent({0, 0});
    }
    if (page.size > 0) {
        page.append();
        count_ += page.size;
        ++nextPage_;
        resetInnerContainerSize();
        if (nextPage_ > 2) showNewPage(page.size);
        // Cells of earlier pages are filled again too, so fillCell must bear being repeated.
        for (int number = 1; number <= count_; ++number) {
            Node* cell = content()->child(number);
            if (!cell) {
                Ref<Node> created = newCell();
                if (!created) throw std::logic_error("invalid cell");
                created->setTag(number);
                addChild(created);
                cell = created;
            }
            fillCell(*cell, number);
        }
        resetPosition();
    }
    if (!para_.autoGetNextData) return;
    run(Act::sequence({Act::wait(kPrefetchSeconds), Act::call([this] { prefetchPage(); })}));
}

void PagedScroll::prefetchPage() {
    nextData_.reset();
    request([this](Page next) { nextData_ = std::move(next); });
}

// Scrolls to the new page. The end of the old one stays in view above it.
void PagedScroll::showNewPage(int items) {
    run(Act::sequence({Act::wait(kScrollDelay), Act::call([this, items] {
                           setPercent({0, 100});
                           if (items > 2) setOffset({0, kOldPagePoints - rowCount(items) * para_.cellSize.height});
                       })}));
}

void PagedScroll::request(std::function<void(Page)> arrived) {
    if (requesting_) return;
    requesting_ = true;
    getData([this, cleanCount = cleanCount_, arrived = std::move(arrived)](Page page) {
        // Leaves requesting_ alone, because it may already belong to a newer request.
        if (cleanCount != cleanCount_) return;
        requesting_ = false;
        arrived(std::move(page));
    });
}

void PagedScroll::reachedEnd() {
    if (offset().y < 0 || !mayLoadMore_) return;
    mayLoadMore_ = false;
    run(Act::sequence({Act::wait(kLoadMoreSeconds), Act::call([this] { mayLoadMore_ = true; })}));
    if (!para_.autoGetNextData) return;
    // A copy, because nextData_ may be reset while its page is being added, for example if filling
    // a cell calls clean.
    if (nextData_) updateLevelList(Page(*nextData_));
    else request([this](const Page& page) { updateLevelList(page); });
}

void PagedScroll::resetInnerContainerSize() {
    int rows = rowCount(count_);
    double needed = rows * para_.cellSize.height + (rows - 1) * para_.subHeight + para_.height_add;
    setInnerSize({width(), std::max(needed, height())});
    if (para_.autohideBar) setScrollBarVisible(needed > height());
}

void PagedScroll::resetPosition() {
    const Size cell = para_.cellSize;
    for (int number = 1; number <= count_; ++number) {
        int row = (number - 1) / para_.row, column = (number - 1) % para_.row;
        double x = column * (cell.width + para_.row_sub_width);
        // Counts from the bottom, so the inner size must be set first. With two cells side by
        // side, 100 high and 10 apart, and an inner height of 320, item 3 is in row 1, column 0: y
        // = 320 - 200 - 10 - 2 = 108.
        double y = innerSize().height - (row + 1) * cell.height - row * para_.subHeight - kTopGap;
        AM::setCorner(content()->child(number), {x, y});
    }
}
