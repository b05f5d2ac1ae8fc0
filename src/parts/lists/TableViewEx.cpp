/*
 * Runs a table whose cells are made, filled, chosen and moved by one owner object. `updateData`
 * reloads the table, which asks for cells through `cellFor` and `fillCell`; `complete` then
 * restores or sets the position and gives touches back, at once or after the entry animation. A
 * choice is kept as an index, `selected_`, and as the cell now showing it, `selectedCell_`,
 * because cells change their records while scrolling. Updates asked for during a fill are put off,
 * and `updates_` tells `complete` whether its callback has started a newer one.
 */
#include "src/parts/lists/TableViewEx.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdexcept>

#include "engine/base/Guard.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/SchedulerUtils.h"

namespace {
constexpr double kEnterSeconds = 0.3, kScrollSeconds = 0.2;  // seconds
constexpr double kQuarterTurn = 90;

// If `low` is above `high`, `high` wins; so the limits may cross, as they can when the content is
// smaller than the view.
double limited(double value, double low, double high) { return std::min(high, std::max(low, value)); }
double rounded(double value) { return std::floor(value + 0.5); }
}  // namespace

TableViewEx::TableViewEx(TableViewPara para) : para_(std::move(para)) {
    if (para_.host) para_.size = para_.host->size();
    const Size &size = para_.size, &each = para_.cellSize;
    if (size.width <= 0 || size.height <= 0 || each.width <= 0 || each.height <= 0 || !para_.cell || !para_.fill) {
        throw std::invalid_argument("Invalid param");
    }
    setAnchor({0, 0});
    setSize(size);
    table_ = add<TableView>(para_.isVertical ? Axis::vertical : Axis::horizontal);
    table_->setAnchor({0, 0});
    table_->setSize(size);
    table_->setClipping(!para_.ignoreClipping);
    table_->setBounce(para_.bounceable);
    table_->onScroll([this](ScrollView::Event event) { scrolled(event); });

    TableView::Owner owner;
    owner.count = [this] { return cellNum_; };
    owner.cell = [this](int index) { return cellFor(index); };
    owner.tapped = [this](TableCell* cell) {
        if (touchable_ && para_.onTableCellTouched) para_.onTableCellTouched(cell);
    };
    owner.cellSize = each;
    // With cells all alike the table gets no size function, so `sizeOf` never runs, `heights_`
    // stays empty and `getCellHeight` answers with `cellSize.height`.
    bool alike = !para_.onCellSizeForTable && para_.firstCellPadding == 0 && para_.lastCellPadding == 0;
    if (!alike) owner.size = [this](int index) { return sizeOf(index); };
    table_->setOwner(std::move(owner));
}

TableViewEx::~TableViewEx() {
    // The table's functions hold a bare pointer to this list, and so do the cells. Others may
    // still own either of them, so both are cut off here; a click on such a cell then returns
    // false.
    table_->setOwner({});
    table_->onScroll({});
    for (const Ref<TableViewCellBase>& cell : cells_) cell->tableViewEx = nullptr;
}

void TableViewEx::addToHost() {
    Node* host = para_.host;
    if (!host) return;
    if (para_.removeParentChilds) host->removeChildren();
    if (auto* panel = dynamic_cast<Panel*>(host)) panel->setClipping(!para_.ignoreClipping);
    host->addChild(this);
}

// --- Cells

void TableViewEx::fitHost() {
    if (!para_.host) return;
    para_.size = para_.host->size();
    setSize(para_.size);
    table_->setSize(para_.size);
}

Size TableViewEx::sizeOf(int index) {
    Size size = para_.cellSize;
    if (para_.onCellSizeForTable) {
        Size own = para_.onCellSizeForTable(index);
        if (own.width > 0) size.width = own.width;
        if (own.height > 0) size.height = own.height;
    }
    // Padding makes the outer cells longer along the scroll direction: a first cell of 100 with a
    // padding of 20 takes 120. The only cell of a list gets both paddings. In an upright list
    // `heights_` therefore includes them, which `jumpTo` relies on.
    double& length = para_.isVertical ? size.height : size.width;
    if (index == 0) length += para_.firstCellPadding;
    if (index == cellNum_ - 1) length += para_.lastCellPadding;
    if (heights_.size() <= size_t(index)) heights_.resize(size_t(index) + 1, para_.cellSize.height);
    heights_[size_t(index)] = size.height;
    return size;
}

double TableViewEx::getCellHeight(int idx) const {
    return idx >= 0 && size_t(idx) < heights_.size() ? heights_[size_t(idx)] : para_.cellSize.height;
}

TableViewCellBase* TableViewEx::getCellAtIndex(int idx) const {
    return dynamic_cast<TableViewCellBase*>(table_->cellAt(idx));
}

Ref<TableViewCellBase> TableViewEx::cellFor(int index) {
    Ref<TableViewCellBase> cell;
    if (!para_.notReUse) cell = dynamic_cast<TableViewCellBase*>(table_->dequeueCell().get());
    if (!cell) {
        // Without reuse, cells that have left the table would pile up in `cells_`, so those
        // without a parent are dropped before a new one is made.
        if (para_.notReUse) std::erase_if(cells_, [](const Ref<TableViewCellBase>& old) { return !old->parent(); });
        cell = para_.cell(index);
        if (!cell) throw std::logic_error("invalid cell");
        cells_.push_back(cell);
        cell->tableViewEx = this;
    }
    fillCell(*cell, index);
    return cell;
}

void TableViewEx::fillCell(TableViewCellBase& cell, int index) {
    // A used cell may still be hidden or on its way in from an interrupted entry; that has to end
    // before it shows another record.
    settle(cell);
    cell.shownIndex_ = index;
    cell.setOrder(para_.zorderDESC ? -index : index);
    cell.height_ = getCellHeight(index);
    // The cell showed the chosen record and now gets another one, so it loses the chosen look.
    // `selected_` stays, and whichever cell shows that record next is chosen again below.
    if (selectedCell_ == &cell && index != selected_) {
        selectedCell_ = nullptr;
        cell.setSelected(false, false);
    }
    cell.offset = {};
    // The earlier value is put back at the end, so a fill inside another fill doesn't clear the
    // flag too soon and let `updateData` reload in the middle.
    bool outer = std::exchange(filling_, true);
    guarded("cell", [&] { para_.fill(cell, index); });
    // Contents are placed from the cell's lower left corner. Space on the left or below therefore
    // has to push them, while space above the first upright cell or right of the last sideways one
    // needs no shift.
    if (!para_.isVertical && index == 0) cell.offset.x += para_.firstCellPadding;
    if (para_.isVertical && index == cellNum_ - 1) cell.offset.y += para_.lastCellPadding;
    cell.placeChildren();
    guarded("cell", [&] {
        if (index == selected_) choose(cell);
        if (built_ || index != target_ || para_.ignoreClickSelectCell) return;
        // Set before the click, so that a fill caused by the click's own handlers can't click a
        // second time.
        built_ = true;
        handleCellClicked(cell, true);
    });
    filling_ = outer;
}

void TableViewEx::refreshCells() {
    // Walks a copy that also holds the cells, since a fill may change the table's own list.
    for (const Ref<TableCell>& shown : std::vector(table_->cells())) {
        if (auto* cell = dynamic_cast<TableViewCellBase*>(shown.get())) fillCell(*cell, cell->shownIndex_);
    }
}

// --- The chosen cell

void TableViewEx::choose(TableViewCellBase& cell) {
    // Read before `selected_` is overwritten. `before` holds a reference, so the old cell lives
    // until it has been told.
    bool isFirst = selected_ < 0;
    Ref<TableViewCellBase> before = std::exchange(selectedCell_, &cell);
    selected_ = cell.shownIndex_;
    if (before && before != &cell) before->setSelected(false, false);
    cell.setSelected(true, isFirst);
}

void TableViewEx::handleCellClicked(TableViewCellBase& cell, bool isFirstSelect) {
    if (cell.shownIndex_ == selected_) return;
    // The handlers may remove the cell from the list; this reference keeps it alive until
    // `onCellClicked` has returned.
    Ref<Node> hold(&cell);
    bool isFirst = selected_ < 0;
    choose(cell);
    if (!isFirst) scrollIntoView(cell);
    cell.onCellClicked(isFirstSelect);
}

void TableViewEx::forceClickCell(int cellIdx) {
    TableViewCellBase* cell = getCellAtIndex(cellIdx);
    if (!cell) return;
    // Gets past the check for a repeated click, so the handlers run even for the cell already
    // chosen. It also makes this count as a first choice, which doesn't scroll.
    selected_ = -1;
    handleCellClicked(*cell);
}

void TableViewEx::scrollIntoView(const TableViewCellBase& cell) {
    Vec2 to = getContentOffset(), at = cell.position() + to;
    double &along = para_.isVertical ? to.y : to.x, cellAt = para_.isVertical ? at.y : at.x;
    // The largest place at which a cell is still wholly in view. With a height of 500 and cells of
    // 100 it is 400: a cell at 430 moves the offset by -30, one at -20 by +20.
    double room = para_.isVertical ? height() - para_.cellSize.height : width() - para_.cellSize.width;
    if (room <= 0 || (cellAt >= 0 && cellAt <= room)) return;
    along += (cellAt > room ? room : 0) - cellAt;
    setContentOffset(to, kScrollSeconds);
}

// --- Updates

void TableViewEx::updateData(int cellNum, UpdatePara para) {
    if (filling_) {  // a cell, or its first click, changes the very list that is being filled: that goes first
        after(0, [this, cellNum, para = std::move(para)] { updateData(cellNum, para); });
        return;
    }
    // Lets a `complete` that is still in its callback notice that this newer update has taken
    // over.
    ++updates_;
    std::optional<Vec2> stay;
    // The offset is read before the reload. It is kept only if the list has made its first click
    // and had cells; otherwise `complete` jumps to `target_`.
    if (built_ && cellNum_ > 0 && (!para.jumpTo || para.keepPosition)) stay = getContentOffset();
    target_ = para.jumpTo.value_or(0);
    // Drops the waiting `complete` of an earlier animated update, which would otherwise run with
    // outdated settings.
    stopActions();
    for (const Ref<TableViewCellBase>& cell : cells_) settle(*cell);
    cellNum_ = std::max(0, cellNum);
    setTouchEnabled(false);
    table_->reload();
    if (!para.withAnimation || !para_.isVertical) return complete(para, stay);
    double seconds = animateCellsIn(para);
    run(Act::sequence({Act::wait(seconds), Act::call([this, para, stay] { complete(para, stay); })}));
}

// An entry that was interrupted ends where it would have led.
void TableViewEx::settle(TableViewCellBase& cell) {
    cell.stopActions();
    cell.setVisible(true);
    if (cell.resting_) cell.setPosition(*std::exchange(cell.resting_, {}));
}

double TableViewEx::animateCellsIn(const UpdatePara& para) {
    // Sorted from top to bottom, so the upper cells come in first whatever order they were made
    // in.
    std::stable_sort(cells_.begin(), cells_.end(), [](const auto& a, const auto& b) { return a->y() > b->y(); });
    double seconds = 0;
    for (size_t i = 0; i < cells_.size(); ++i) {
        TableViewCellBase* cell = cells_[i];
        if (!cell->parent()) continue;
        Vec2 rest = cell->position();
        cell->resting_ = rest;
        cell->setPosition(rest - para.from);
        cell->setVisible(false);
        // With three cells in view and a delay of 0.05 they start after 0.05, 0.10 and 0.15
        // seconds, and the result is 0.15 + 0.3 = 0.45, when the last one has arrived.
        double wait = double(i + 1) * para.onceDelay;
        cell->run(
            Act::sequence({Act::wait(wait), Act::show(), Act::ease(Ease::backOut, Act::moveTo(kEnterSeconds, rest)),
                           Act::call([cell] { cell->resting_.reset(); })}));
        seconds = wait + kEnterSeconds;
    }
    return seconds;
}

void TableViewEx::complete(const UpdatePara& para, std::optional<Vec2> stay) {
    // `finishCb` may remove the list, which must still exist for the lines after it.
    Ref<Node> hold(this);
    int update = updates_;
    if (stay) setContentOffset(*stay);
    else jumpTo(target_, para.jumpDuration, para.focusOnSelected);
    if (para.finishCb) guarded("list", [&] { para.finishCb(*this); });
    if (update != updates_) return;  // it has been updated again
    setTouchEnabled(para.isSwallowTouches);
    Vec2 at = getContentOffset();
    double y = limited(at.y, getMinOffsetY(), getMaxOffsetY());
    if (para_.isVertical && y != at.y) table_->setOffset({at.x, y});
    // Applied last, so a focus asked for during the fill or in `finishCb` wins over the kept
    // position and the jump. Taking it out keeps the next update from using it again.
    if (focus_) setContentOffset(*std::exchange(focus_, {}));
    if (para_.sliderParams && para_.host) buildSlider();
}

void TableViewEx::jumpTo(int index, std::optional<double> duration, bool centred) {
    if (index < 0 || index >= cellNum_) return;
    if (!para_.isVertical) return setContentOffset({-index * para_.cellSize.width, 0}, duration);
    double above = 0;
    for (int i = 0; i < index; ++i) above += getCellHeight(i);
    // With a smallest offset of -600, a view of 400 and cells of 100, index 3 has 300 above it and
    // goes to -300; centred, 300 - 150 = 150 remain and it goes to -450.
    if (centred && index > 0) above -= (height() - getCellHeight(index)) / 2;
    setContentOffset({0, getMinOffsetY() + above}, duration);
}

// --- Offsets

double TableViewEx::getMinContentOffsetX() const {
    return rangeX_ ? rangeX_->min : width() - table_->innerSize().width;
}

void TableViewEx::setContentOffset(Vec2 offset, std::optional<double> duration) {
    // The upper limit is applied last: content of 300 in a view of 500 gives a lower limit of 200,
    // and the result is still 0, at the left edge.
    offset.x = std::min(0.0, std::max(getMinContentOffsetX(), offset.x));
    offset.y = limited(offset.y, getMinOffsetY(), getMaxOffsetY());
    table_->scrollTo(offset, duration.value_or(0));
}

void TableViewEx::setContentOffsetX_Range(double min, double max) {
    // The lower end is raised to what the content allows, but not above `max`: for a view of 500
    // and content of 1200, a `min` of -900 becomes -700.
    min = std::min(max, std::max(width() - table_->innerSize().width, min));
    rangeX_ = {rounded(min), rounded(max)};
}

void TableViewEx::focusOn_immediately(Node* node, std::optional<double> minX) {
    if (!node || !node->parent()) throw std::invalid_argument("focusOn_immediately parent is nil");
    Vec2 offset = getContentOffset();
    // Moves by the distance from the node's origin to the screen's centre: with the centre at 400
    // and the node at 650, by -250. The result is only stored here; `complete` or `focusOn_delay`
    // applies it.
    offset.x += Stage::centre().x - node->worldPoint({0, 0}).x;
    if (minX) offset.x = std::max(offset.x, *minX);
    focus_ = offset;
}

void TableViewEx::focusOn_delay(Node* node, std::optional<double> duration, std::optional<double> minX,
                                double delayTime) {
    // The list or the node may be gone when the delay ends, so both are held weakly and checked
    // again.
    auto focus = [list = Weak<TableViewEx>(this), node = Weak<Node>(node), duration, minX] {
        if (!list || !node || !node->parent()) return;
        list->focusOn_immediately(node.get(), minX);
        list->setContentOffset(*std::exchange(list->focus_, {}), duration);
    };
    SchedulerUtils::scheduleOnce(focus, delayTime);
}

std::optional<Vec2> TableViewEx::beginPosMemory(TableViewEx* list) {
    if (!list) return {};
    // Read before the removal, which may destroy the list.
    Vec2 offset = list->getContentOffset();
    list->remove();
    return offset;
}

void TableViewEx::endPosMemory(TableViewEx* list, std::optional<Vec2> offset) {
    if (list && offset) list->setContentOffset(*offset);
}

// --- Touch and scroll

void TableViewEx::setTouchEnabled(bool enable) {
    touchable_ = enable;
    table_->setDraggable(enable);
}

void TableViewEx::scrolled(ScrollView::Event event) {
    // Kept from the moment of release, because by the time the table rests it has sprung back and
    // a pull past the end no longer shows. Coming to rest without a drag reports the current
    // offset.
    if (event == ScrollView::Event::dragEnded) releaseOffset_ = getContentOffset();
    if (event == ScrollView::Event::atRest && para_.onScrollViewScrollFinish) {
        para_.onScrollViewScrollFinish(*table_, releaseOffset_.value_or(getContentOffset()));
    }
    if (event == ScrollView::Event::atRest) releaseOffset_.reset();
    if (event != ScrollView::Event::moved) return;
    if (para_.onScrollViewScroll) para_.onScrollViewScroll(*table_);
    // Counts by index because a handler may cause new cells to be added to `cells_`, which would
    // invalidate iterators.
    for (size_t i = 0; i < cells_.size(); ++i) cells_[i]->onTableViewDidScroll(*table_);
    Vec2 at = getContentOffset();
    if (rangeX_ && (at.x < rangeX_->min || at.x > rangeX_->max)) {
        setContentOffset({limited(at.x, rangeX_->min, rangeX_->max), at.y});
    }
    moveSlider();
}

// --- The scroll bar made of pictures

// A slider turned upright: 0 % lies on top.
void TableViewEx::buildSlider() {
    // The parts stand in the host, not in the list, so each rebuild has to take the old ones out
    // itself.
    for (const Ref<Node>& part : sliderParts_) part->remove();
    sliderParts_.clear();
    slider_ = {};
    if (!para_.isVertical) return;
    const SliderParams& look = *para_.sliderParams;
    auto slider = make<Slider>();
    slider->setPictures(look.bgImg, look.img);
    double thick = slider->height(), x = width() - thick / 2 - look.gap;
    double share = std::min(1.0, height() / table_->innerSize().height);  // of the content that is in view
    slider->setSize({height(), thick});
    slider->setThumbSize({share * height(), slider->thumb()->height()});
    // For a view of 400 and content of 1000 the share is 0.4: the thumb is 160 long and the
    // minimum is 20 %, which is 80, half the thumb.
    slider->setMinimum(int(share * 50));  // there the thumb touches the end of the track
    slider->setRotation(kQuarterTurn);
    slider->setPosition({x, height() / 2});
    slider->setTouchEnabled(false);

    auto end = [](const std::string& picture, Vec2 at, bool left) {
        auto cap = make<Image>(picture);
        cap->setAnchor({left ? 1.0 : 0.0, 0.5});
        cap->setPosition(at);
        return cap;
    };
    sliderParts_ = {slider};
    if (look.haveCircle) {
        Ref<Image> top = end(look.bgLeft, {x, height()}, true), bottom = end(look.bgRight, {x, 0}, false);
        for (const Ref<Image>& cap : {top, bottom}) {
            cap->setRotation(kQuarterTurn);
            sliderParts_.push_back(cap);
        }
        Node* grip = slider->thumb();
        // These ends belong to the thumb, so they turn and move with it and need no rotation of
        // their own, unlike those of the track.
        grip->addChild(end(look.inLeft, {0, grip->height() / 2}, true));
        grip->addChild(end(look.inRight, {grip->width(), grip->height() / 2}, false));
    }
    for (const Ref<Node>& part : sliderParts_) para_.host->addChild(part);
    slider_ = slider;
    moveSlider();
}

void TableViewEx::moveSlider() {
    if (!slider_) return;
    double low = getMinOffsetY();
    // With a smallest offset of -600, the offsets -600, -150 and 0 give 0, 75 and 100 %. A
    // smallest offset of 0 leaves nothing to scroll and would divide by zero.
    slider_->setPercent(low == 0 ? 0 : int(limited(100 - 100 * getContentOffset().y / low, 0, 100)));
}
