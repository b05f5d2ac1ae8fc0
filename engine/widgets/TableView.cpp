#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/widgets/Scroll.h"

TableCell::TableCell() { setAnchor({0, 0}); }

TableView::TableView(Axis axis) : ScrollView(axis) { setBar(false); }

Ref<Node> TableView::newInstance() const { return make<TableView>(axis()); }

// The cells belong to the owner, and a copy has none yet.
void TableView::copyChildren(const Node&, bool) {}

void TableView::setOwner(Owner owner) { owner_ = std::make_shared<const Owner>(std::move(owner)); }

// --- Measures

// Along its axis the content may be shorter than the view.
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

// The last index that begins at or before `distance` from the start.
int TableView::indexAt(double distance) const {
    if (!edges_.empty()) return int(std::upper_bound(edges_.begin(), edges_.end(), distance) - edges_.begin()) - 1;
    double each = lengthAlong(owner_->cellSize);
    return each > 0 ? int(std::clamp(std::floor(distance / each), 0.0, double(count_))) : 0;
}

void TableView::setSize(Size s) {
    ScrollView::setSize(s);
    refill();
}

// --- Cells

void TableView::reload() {
    reloadNeeded_ = true;
    if (filling_) return;  // asked for while a cell is being filled: that goes first
    refill();
    notify(Event::moved);
    notifyAtRest();
}

void TableView::notifyRowsAdded(int before) {
    if (filling_ || count_ == 0) return reload();
    const int known = count_;
    const double length = measure();
    const bool sideways = axis() == Axis::horizontal;
    for (const Ref<TableCell>& cell : shown_) {
        cell->index_ += before;
        cell->setPosition(sideways ? Vec2{edge(cell->index_), 0} : Vec2{0, length - edge(cell->index_ + 1)});
    }
    const double behind = length - edge(std::min(before + known, count_));
    reshape(sideways ? Size{length, height()} : Size{width(), length},
            sideways ? Vec2{-edge(before), 0} : Vec2{0, -behind});
}

void TableView::contentMoved() { refill(); }

// Cells are made, filled and taken out by the owner's code, which may scroll or reload the table meanwhile: then all is
// looked at once more, but not for ever.
void TableView::refill() {
    constexpr int kMostRounds = 8;
    moved_ = true;
    if (filling_) return;
    filling_ = true;
    for (int round = 0; (moved_ || reloadNeeded_) && isValid(); ++round) {
        if (round == kMostRounds) {
            Log::warnOnce("table rounds", "A table's cells scroll or reload it each time they are filled");
            break;
        }
        moved_ = false;
        if (std::exchange(reloadNeeded_, false)) {
            freeCells([](int) { return true; });
            double length = measure();
            showStart(axis() == Axis::horizontal ? Size{length, height()} : Size{width(), length});
        }
        showCells();
    }
    filling_ = moved_ = reloadNeeded_ = false;
}

void TableView::freeCells(const std::function<bool(int index)>& leaves) {
    std::vector<Ref<TableCell>> kept, gone;
    for (Ref<TableCell>& cell : shown_) {
        bool taken = cell->parent() != content();  // by the game, for something else
        if (taken || leaves(cell->index_)) {
            if (!taken) gone.push_back(cell);
        } else {
            kept.push_back(cell);
        }
    }
    shown_ = std::move(kept);
    for (const Ref<TableCell>& cell : gone) {
        cell->detach();
        keepSpare(cell);
    }
    while (spare_.size() > mostShown_) spare_.pop_front();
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
    bool sideways = axis() == Axis::horizontal;
    double start = sideways ? -offset().x : offset().y - minOffset().y;
    double end = start + (sideways ? width() : height());
    int first = std::max(0, indexAt(start)), last = first;
    while (last < count_ && edge(last) < end) ++last;
    while (first < last && edge(first + 1) <= start) ++first;
    freeCells([=](int index) { return index < first || index >= last; });
    for (int index = first; index < last && !moved_ && !reloadNeeded_ && isValid(); ++index) {
        if (cellAt(index)) continue;
        Ref<TableCell> cell = makeCell(index);
        if (reloadNeeded_ || !isValid()) {  // it was filled from rows that are no more
            keepSpare(cell);
            break;
        }
        show(cell, index);
    }
    mostShown_ = std::max(mostShown_, shown_.size());
}

Ref<TableCell> TableView::makeCell(int index) {
    Ref<TableCell> cell;
    guarded("table cell", [&, owner = owner_] {
        cell = owner->cell ? owner->cell(index) : nullptr;
        Size size = owner->size ? owner->size(index) : owner->cellSize;
        if (cell && cell->size() != size) cell->setSize(size);
    });
    if (cell) return cell;
    cell = make<TableCell>();  // so that the owner is not asked again at each move
    cell->blank_ = true;
    double length = edge(index + 1) - edge(index);
    cell->setSize(axis() == Axis::horizontal ? Size{length, height()} : Size{width(), length});
    return cell;
}

void TableView::show(const Ref<TableCell>& cell, int index) {
    std::erase(shown_, cell);  // the owner may hand out one that is still in view
    cell->index_ = index;
    bool sideways = axis() == Axis::horizontal;
    cell->setPosition(sideways ? Vec2{edge(index), 0} : Vec2{0, innerSize().height - edge(index + 1)});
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
