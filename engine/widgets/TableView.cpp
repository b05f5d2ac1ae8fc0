// The table view of Scroll.h.
#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/widgets/Scroll.h"

TableCell::TableCell() { setAnchor({0, 0}); }

TableView::TableView(Axis axis) : ScrollView(axis) { setScrollBarVisible(false); }

Ref<Node> TableView::newInstance() const { return make<TableView>(axis()); }

// A copy has no owner yet, and therefore no cells.
void TableView::copyChildren(const Node&, bool) {}

void TableView::setOwner(Owner owner) { owner_ = std::make_shared<const Owner>(std::move(owner)); }

// --- Sizes and ranges

// Along its axis, the content may be shorter than the view.
Size TableView::contentSizeFor(Size inner) const {
    return axis() == Axis::horizontal ? Size{inner.width, height()} : Size{width(), inner.height};
}

double TableView::measure() {
    count_ = 0;
    edges_.clear();
    guarded("table", [this, owner = owner_] {
        int count = owner->count ? std::max(0, owner->count()) : 0;
        std::vector<double> edges;
        if (owner->size) {
            edges.reserve(count + 1);
            edges.push_back(0);
            for (int i = 0; i < count; ++i) edges.push_back(edges.back() + std::max(0.0, lengthAlong(owner->size(i))));
        }
        edges_ = std::move(edges);
        count_ = count;
    });
    return edge(count_);
}

double TableView::lengthAlong(Size size) const { return axis() == Axis::horizontal ? size.width : size.height; }

double TableView::edge(int index) const {
    return edges_.empty() ? index * lengthAlong(owner_->cellSize) : edges_[index];
}

// Returns the last row that begins at or before `distance` from the start of the content.
int TableView::indexAt(double distance) const {
    if (!edges_.empty()) return int(std::upper_bound(edges_.begin(), edges_.end(), distance) - edges_.begin()) - 1;
    double cellLength = lengthAlong(owner_->cellSize);
    return cellLength > 0 ? int(std::clamp(std::floor(distance / cellLength), 0.0, double(count_))) : 0;
}

void TableView::setSize(Size s) {
    ScrollView::setSize(s);
    refill();
}

// --- Cells

void TableView::reload() {
    reloadNeeded_ = true;
    if (filling_) return;  // called while a cell is being filled; `refill` then reloads
    refill();
    notify(Event::moved);
    notifyAtRest();
}

void TableView::notifyRowsAdded(int addedBefore) {
    if (filling_ || count_ == 0) return reload();
    const int oldCount = count_;
    const double length = measure();
    const bool horizontal = axis() == Axis::horizontal;
    for (const Ref<TableCell>& cell : shown_) {
        cell->index_ += addedBefore;
        cell->setPosition(horizontal ? Vec2{edge(cell->index_), 0} : Vec2{0, length - edge(cell->index_ + 1)});
    }
    const double lengthAddedAfter = length - edge(std::min(addedBefore + oldCount, count_));
    reshape(horizontal ? Size{length, height()} : Size{width(), length},
            horizontal ? Vec2{-edge(addedBefore), 0} : Vec2{0, -lengthAddedAfter});
}

void TableView::contentMoved() { refill(); }

// Creates the cells in view. The owner's code may scroll or reload the table meanwhile. Then everything is checked
// again, a few times at most.
void TableView::refill() {
    constexpr int kMaxRounds = 8;
    cellsOutdated_ = true;
    if (filling_) return;
    filling_ = true;
    for (int round = 0; (cellsOutdated_ || reloadNeeded_) && isValid(); ++round) {
        if (round == kMaxRounds) {
            Log::warnOnce("table rounds", "A table's cells scroll or reload it each time they are filled");
            break;
        }
        cellsOutdated_ = false;
        if (reloadNeeded_) {
            reloadNeeded_ = false;
            freeCells([](int) { return true; });
            double length = measure();
            showStart(axis() == Axis::horizontal ? Size{length, height()} : Size{width(), length});
        }
        showCells();
    }
    filling_ = cellsOutdated_ = reloadNeeded_ = false;
}

// Takes cells out of the view, if `shouldRemove` returns true for their row, and keeps them for `dequeueCell`.
void TableView::freeCells(const std::function<bool(int index)>& shouldRemove) {
    std::vector<Ref<TableCell>> kept, removed;
    for (Ref<TableCell>& cell : shown_) {
        bool usedElsewhere = cell->parent() != content();  // the game has moved it
        if (usedElsewhere || shouldRemove(cell->index_)) {
            if (!usedElsewhere) removed.push_back(cell);
        } else {
            kept.push_back(cell);
        }
    }
    shown_ = std::move(kept);
    for (const Ref<TableCell>& cell : removed) {
        cell->detach();
        keepSpare(cell);
    }
    while (spare_.size() > maxShown_) spare_.pop_front();
}

void TableView::keepSpare(const Ref<TableCell>& cell) {
    if (!cell->blank_) spare_.push_back(cell);
}

Ref<TableCell> TableView::dequeueCell() {
    if (spare_.empty()) return nullptr;
    Ref<TableCell> cell = spare_.front();
    spare_.pop_front();
    return cell;
}

void TableView::showCells() {
    bool horizontal = axis() == Axis::horizontal;
    double start = horizontal ? -offset().x : offset().y - minOffset().y;
    double end = start + (horizontal ? width() : height());
    int first = std::max(0, indexAt(start)), last = first;
    while (last < count_ && edge(last) < end) ++last;
    while (first < last && edge(first + 1) <= start) ++first;
    freeCells([=](int index) { return index < first || index >= last; });
    for (int index = first; index < last && !cellsOutdated_ && !reloadNeeded_ && isValid(); ++index) {
        if (cellAt(index)) continue;
        Ref<TableCell> cell = makeCell(index);
        if (reloadNeeded_ || !isValid()) {  // the cell shows a row that may not exist any more
            keepSpare(cell);
            break;
        }
        show(cell, index);
    }
    maxShown_ = std::max(maxShown_, shown_.size());
}

Ref<TableCell> TableView::makeCell(int index) {
    Ref<TableCell> cell;
    guarded("table cell", [&, owner = owner_] {
        cell = owner->cell ? owner->cell(index) : nullptr;
        Size size = owner->size ? owner->size(index) : owner->cellSize;
        if (cell && cell->size() != size) cell->setSize(size);
    });
    if (cell) return cell;
    cell = make<TableCell>();  // so that the owner isn't asked again at each move
    cell->blank_ = true;
    double length = edge(index + 1) - edge(index);
    cell->setSize(axis() == Axis::horizontal ? Size{length, height()} : Size{width(), length});
    return cell;
}

void TableView::show(const Ref<TableCell>& cell, int index) {
    std::erase(shown_, cell);  // the owner may return a cell that is still in view
    cell->index_ = index;
    bool horizontal = axis() == Axis::horizontal;
    cell->setPosition(horizontal ? Vec2{edge(index), 0} : Vec2{0, innerSize().height - edge(index + 1)});
    auto before = [](const Ref<TableCell>& shown, int index) { return shown->index_ < index; };
    shown_.insert(std::lower_bound(shown_.begin(), shown_.end(), index, before), cell);
    content()->addChild(cell);
}

TableCell* TableView::cellAt(int index) const {
    for (const Ref<TableCell>& cell : shown_) {
        if (cell->index_ == index) return cell;
    }
    return nullptr;
}

void TableView::touchUp(const Touch& touch) {
    ScrollView::touchUp(touch);
    if (!touch.tap || !owner_->tapped) return;
    for (const Ref<TableCell>& cell : shown_) {
        if (!cell->containsPoint(touch.point)) continue;
        guarded("table tap", [owner = owner_, tapped = cell] { owner->tapped(tapped); });
        return;
    }
}
