/*
 * Builds a scrolling list or grid from a sample cell and shows a changing number of records in it.
 * build() measures the sample, derives cell size, gaps and padding, and gives the table callbacks
 * that make, fill and watch the cells; show() then sets the number of records, so it has to come
 * after build(). The state is in Impl, which the callbacks share, while Impl refers to the table
 * only weakly. Callers count records from 0, but the table counts rows, so an index is divided by
 * the number of columns on its way to the table.
 */
#include "src/parts/lists/ListOf.h"

#include <utility>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/lists/TableViewFactory.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kMinPull = 1;  // points past the end
constexpr double kPageRetrySeconds = 1;
// Names a cell whose layout has no name, together with its index. Play scripts use it.
const std::string kCellNamePrefix = "cell_";
}  // namespace

struct RecordList::Impl {
    // Not quite what the caller passed: build() limits the columns, and widenHost() may raise the
    // columns and the gap.
    ListPara para;
    Fill fill;
    std::function<void(int)> onClicked;
    // Gives the size of a cell, and is cloned for each cell if no layout is named.
    Ref<Node> sample;
    Vec2 inset;  // of the layout in its cell
    Weak<TableViewEx> list;
    Weak<Node> empty, rest;
    // Index of a record, not of a row; -1 if none is chosen.
    int chosen = -1;
    double pageRequestedAt = 0;  // uptime in seconds
    double rightShift = 0;       // how far `alignRight` has moved the list

    Ref<ListCell> newCell() const {
        auto cell = make<ListCell>();
        Ref<Node> content = para.layout.empty() ? sample->clone() : Layouts::load(para.layout);
        // build() hides a sample that the caller passed, and its copies must show nevertheless.
        content->setVisible(true);
        cell->setLook(content, inset);
        return cell;
    }

    void fillCell(const std::shared_ptr<Impl>& self, ListCell& cell, int index) const {
        cell.idx = index;
        Node* content = cell.children().front();
        // A name from the layout is kept. One with our prefix stems from an earlier filling and is
        // renewed: "cell_3" becomes "cell_9" when the cell is used for record 9.
        if (content->name().empty() || content->name().starts_with(kCellNamePrefix))
            content->setName(kCellNamePrefix + std::to_string(index));
        // The handler reads `cell.idx` at the time of the tap, so it reports the right record
        // after the cell has been filled with another one.
        if (onClicked || para.selectable) content->onClick([self, &cell] { self->handleTap(cell.idx); });
        fill(cell, index);
        updateMark(cell);
    }

    void updateMark(const ListCell& cell) const {
        if (Node* selectedMark = para.selectable ? cell.maybe("chosen") : nullptr)
            selectedMark->setVisible(cell.idx == chosen);
    }

    void handleTap(int index) {
        if (!para.muted) AM::playSound(TM::CLICK_BUT);
        // Comes before the callback, which thus finds the new choice already marked.
        if (para.selectable) choose(index);
        if (onClicked) onClicked(index);
    }

    // A negative index clears the choice and does not scroll. The index is kept even if there is
    // no table yet, but build() resets it.
    void choose(int index) {
        chosen = index;
        if (!list) return;
        for (const Ref<TableCell>& row : list->table().cells()) {
            // With one column the table's rows are the cells themselves; with more, the cells are
            // children of a row.
            if (para.columns == 1) updateMarksIn(row);
            else
                for (const Ref<Node>& cell : row->children()) updateMarksIn(cell);
        }
        // Record 7 in 3 columns is in row 2. A row that has no cell at the moment cannot be
        // scrolled to by its node, so jumpTo() goes there by number.
        ListCell* row = index < 0 ? nullptr : list->getCellAtIndex(index / para.columns);
        if (row) list->scrollIntoView(*row);
        else if (index >= 0) list->jumpTo(index / para.columns, {}, true);
    }
    void updateMarksIn(const Node* node) const {
        if (auto* cell = dynamic_cast<const ListCell*>(node)) updateMark(*cell);
    }

    void handleScroll(TableView& table) {
        if (table.atRest()) return;  // set by code. The offset of a list with few rows looks like a pull
        // A vertical list ends at offset 0. A horizontal one ends at view width minus content
        // width: with 600 and 1000 that is -400, and less than -401 is a pull.
        const bool isPulled = para.isVertical ? table.offset().y > kMinPull
                                              : table.offset().x < table.width() - table.innerSize().width - kMinPull;
        if (!isPulled || Clock::uptime() < pageRequestedAt + kPageRetrySeconds) return;
        pageRequestedAt = Clock::uptime();
        table.after(0, para.onPastEnd);  // deferred, because it may change the list
    }
    // An empty list reports no moves. If its first page has failed to load, any pull requests it again.
    void handlePull(TableView& table, Vec2 releaseOffset) {
        // A pull along either axis counts, and the pause between requests in handleScroll() does
        // not apply here.
        const Vec2 distance = releaseOffset - table.offset();
        if (list->getCellNum() == 0 && std::max(std::abs(distance.x), std::abs(distance.y)) > kMinPull)
            table.after(0, para.onPastEnd);
    }

    TableViewPara tablePara();
    void widenHost();
    double contentHeight(int count) const {
        // The last row has no gap after it. Seven records in 3 columns, 100 high with a gap of 10,
        // need 3 * 110 - 10 = 320 plus the padding.
        const double rows = std::ceil(double(count) / para.columns), row = sample->height() + para.gap.y;
        return para.startPadding + rows * row - para.gap.y + para.endPadding;
    }
};

void RecordList::Impl::widenHost() {
    const double extraWidth = AM::getGapSize().width, cellWidth = sample->width() + para.gap.x;
    Node& host = *para.host;
    host.setSize({host.width() + extraWidth, host.height()});
    // Growth spreads around the anchor, so this shift keeps the left edge where it was.
    host.setX(host.x() + host.anchor().x * extraWidth);
    // Whole cells become columns and the remainder widens the gaps. With 4 columns, 250 extra and
    // cells of 110 including the gap, there are 6 columns, and each gap grows by 30 / 6 = 5.
    para.columns += int(extraWidth / cellWidth);
    para.gap.x += std::fmod(extraWidth, cellWidth) / para.columns;
}

// Chooses the cell size and the padding so that the cells are centred in the host, with gaps only between them.
TableViewPara RecordList::Impl::tablePara() {
    // Must come first, as it changes the host's size, the columns and the gap that are read below.
    if (para.fillsWideScreen) widenHost();
    const Size cell = sample->size(), hostSize = para.host->size();
    const Vec2 gap = para.gap;
    TableViewPara table{.host = para.host, .isVertical = para.isVertical};
    table.firstCellPadding = para.startPadding;
    table.lastCellPadding = para.endPadding;
    if (para.isVertical) {
        double width = para.columns * (cell.width + gap.x);
        // The last column's gap is not part of the visible width, so it is added back. A host of
        // 640 with 3 cells of 200 and a gap of 10 gives (640 - 630 + 10) / 2 = 10 on either side.
        inset = {std::max(0.0, hostSize.width - width + gap.x) / 2, 0};
        table.cellSize = {width, cell.height + gap.y};
        // Each cell includes its gap, which lies above the content, so the first row would
        // otherwise stand too low by one gap. In a horizontal list the surplus gap is at the end.
        table.firstCellPadding -= gap.y;
    } else {
        inset = {0, std::max(0.0, hostSize.height - cell.height) / 2};
        table.cellSize = {cell.width + gap.x, hostSize.height};
        table.lastCellPadding -= gap.x;
    }
    return table;
}

RecordList::RecordList() : impl_(std::make_shared<Impl>()) {}
CheckedPtr<TableViewEx> RecordList::list() const { return impl_->list.get(); }
void RecordList::choose(int index) { impl_->choose(index); }
double RecordList::alignRight(bool on) {
    if (!list()) return 0;
    const ListPara& para = impl_->para;
    const double contentWidth = list()->getCellNum() * (impl_->sample->width() + para.gap.x) - para.gap.x;
    const double freeWidth = std::max(0.0, para.host->width() - para.startPadding - contentWidth - para.endPadding);
    const double shift = on ? freeWidth : 0;
    // Moves by the difference from the last shift, so repeated calls do not add up. If the free
    // width falls from 280 to 170, the list moves back by 110. show() does not do this, so call it
    // again when the number of cells changes.
    list()->setX(list()->x() + shift - impl_->rightShift);
    impl_->rightShift = shift;
    return shift;
}
// If the list is not selectable and had no handler, cells that are already filled react to taps
// only after their next filling.
void RecordList::setClickHandler(std::function<void(int)> fn) { impl_->onClicked = std::move(fn); }

void RecordList::refresh() {
    if (list()) list()->refreshCells();
}

void RecordList::build(ListPara para, Fill fill) {
    Node* host = para.host;
    if (!host) return;  // the search for the node has logged a warning
    Impl& body = *impl_;
    // A rebuild without sample or layout finds the old table as the host's first child and then
    // keeps the sample it had.
    if (para.sample) body.sample = para.sample;
    else if (!para.layout.empty()) body.sample = Layouts::load(para.layout);
    else if (const auto& children = host->contentNode()->children(); children.empty()) body.sample = nullptr;
    else if (children.front().get() != body.list.get()) body.sample = children.front();  // not built before
    if (!body.sample) return;
    if (para.sample) para.sample->setVisible(false);
    // At least 1, because indices and counts are divided by it.
    para.columns = para.isVertical ? std::max(1, para.columns) : 1;
    body.empty = para.emptyHint;
    body.rest = para.filler;
    body.fill = std::move(fill);
    body.para = std::move(para);
    body.chosen = -1;
    body.rightShift = 0;

    // Has to run before the table is created: it sets `inset` for newCell() and may raise the
    // number of columns passed below.
    TableViewPara table = body.tablePara();
    // The callbacks own Impl, so it outlives the RecordList for as long as the table needs it.
    table.cell = [self = impl_](int) { return self->newCell(); };
    table.fill = [self = impl_](ListCell& cell, int index) { self->fillCell(self, cell, index); };
    if (body.para.onPastEnd) {
        table.onScrollViewScroll = [self = impl_](TableView& view) { self->handleScroll(view); };
        table.onScrollViewScrollFinish = [self = impl_](TableView& view, Vec2 releaseOffset) {
            self->handlePull(view, releaseOffset);
        };
    }
    Ref<TableViewEx> list = TableViewFactory::createMultiCol(std::move(table), body.para.columns);
    list->table().setScrollBarVisible(body.para.isVertical);
    body.list = list;
}

void RecordList::fitWindow(int count) const {
    const ListPara& para = impl_->para;
    AM::fitWindow(para.window, para.host, count == 0 ? para.host->height() : impl_->contentHeight(count));
}

void RecordList::showRest(int count) const {
    const Node &host = *impl_->para.host, &rest = *impl_->rest.get();
    const double room = host.height() - impl_->contentHeight(count);
    // Only if the filler fits below the rows. It is put in the middle of the free space, in
    // coordinates of the host's parent: with the bottom at 100 and 180 free, y is 190.
    impl_->rest->setVisible(count > 0 && room >= rest.height());
    impl_->rest->setY(host.y() - host.anchor().y * host.height() + room / 2);
}

// Keeps the rows in view where they are, also when the new records add rows below them.
void RecordList::show(int count, UpdatePara para) {
    TableViewEx* view = list();
    if (!view) return;
    if (impl_->empty) impl_->empty->setVisible(count == 0);
    if (impl_->rest) showRest(count);
    if (impl_->para.window && impl_->para.host->visibleInTree()) fitWindow(count);
    // Ends the pause after a page request, so the next pull can ask for another page at once.
    impl_->pageRequestedAt = -kPageRetrySeconds;
    if (para.jumpTo) *para.jumpTo /= impl_->para.columns;  // the table counts rows
    // Not with a jump, which restoring the old position would undo.
    if (!para.jumpTo && impl_->para.isVertical && view->getCellNum() > 0) {
        // Measured from the top, because the lowest offset changes with the content. At -500 with
        // a minimum of -700, 200 are scrolled; if the minimum becomes -1100, the offset has to be
        // -900.
        double scrolled = view->getContentOffset().y - view->getMinOffsetY();
        para.finishCb = [scrolled, finishCb = std::move(para.finishCb)](TableViewEx& list) {
            list.setContentOffset({0, list.getMinOffsetY() + scrolled});
            if (finishCb) finishCb(list);
        };
    }
    view->updateData(count, std::move(para));
}
