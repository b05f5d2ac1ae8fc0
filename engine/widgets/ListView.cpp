/*
 * Lines up the rows along the axis and makes the content as long as they need. A change of rows,
 * gap, margins or view size leads to arrange, which keeps each row's length in lengths_.
 * updateContentSize compares these with the current lengths and calls arrange again only if they
 * differ. rows_ holds the order, and rows() first brings it in line with the content's children.
 */
#include <algorithm>
#include <cmath>

#include "engine/widgets/Scroll.h"

namespace {
constexpr double kHidden = -1;     // the length of a row that takes no room
constexpr double kUnmoved = 1e-6;  // points
}  // namespace

ListView::ListView(Axis axis) : ScrollView(axis) {
    whenEntered([this] {
        updateContentSize();
        requestLayout();
    });
}

Ref<Node> ListView::newInstance() const { return make<ListView>(axis()); }

void ListView::copyLook(const Node& from, bool handlers) {
    auto& other = static_cast<const ListView&>(from);
    gap_ = other.gap_, first_ = other.first_, last_ = other.last_;
    ScrollView::copyLook(from, handlers);
}

void ListView::copyChildren(const Node& from, bool handlers) {
    for (const Ref<Node>& row : static_cast<const ListView&>(from).rows()) {
        rows_.push_back(row->clone(handlers));
        content()->addChild(rows_.back());
    }
    // Comes before setOffset, because the range of the offset depends on the content's size.
    arrange();
    setOffset(static_cast<const ListView&>(from).offset());
}

// --- Rows

const std::vector<Ref<Node>>& ListView::rows() const {
    syncChildren(rows_);
    return rows_;
}

void ListView::push(Ref<Node> row) { insert(std::move(row), count()); }

void ListView::insert(Ref<Node> row, int index) {
    if (!row) return;
    // A row that is already in the list moves, and `index` then counts the rows without it. If
    // push gets the first of 3 rows again, its index 3 is clamped to 2, the new end.
    std::erase(rows_, row);
    content()->addChild(row);
    index = std::clamp(index, 0, int(rows_.size()));
    rows_.insert(rows_.begin() + index, std::move(row));
    arrange();
}

void ListView::clear() {
    content()->removeChildren();
    arrange();
}

int ListView::count() const { return int(rows().size()); }

Node* ListView::row(int index) const { return index >= 0 && index < count() ? rows_[index].get() : nullptr; }

// --- Places

void ListView::setGap(double points) {
    gap_ = points;
    arrange();
}

void ListView::setMargins(double first, double last) {
    first_ = first, last_ = last;
    arrange();
}

void ListView::setSize(Size s) {
    ScrollView::setSize(s);
    arrange();
}

double ListView::lengthOf(const Node& row) const {
    if (!row.visible()) return kHidden;
    return axis() == Axis::horizontal ? row.box().width : row.box().height;
}

void ListView::arrange() {
    bool sideways = axis() == Axis::horizontal;
    lengths_.clear();
    double total = first_ + last_, gap = 0;
    for (const Ref<Node>& row : rows()) {
        lengths_.push_back(lengthOf(*row));
        if (lengths_.back() == kHidden) continue;
        // The exchange adds no gap before the first visible row. Lengths 40, hidden, 30 with a gap
        // of 5 and margins of 10 give 20 + 40 + 35 = 95.
        total += lengths_.back() + std::exchange(gap, gap_);
    }

    Size inner = sideways ? Size{total, 0} : Size{0, total};
    // Vertical rows are placed down from the top that the content will have after reshape, which
    // lowers the offset by the same growth.
    double growth = growthTo(inner), top = innerSize().height + growth;
    double at = first_;  // from the start of the content
    for (size_t i = 0; i < rows_.size(); ++i) {
        if (lengths_[i] == kHidden) continue;
        Rect box = rows_[i]->box();
        // In its own room a row stands in the middle too: a page may be smaller than the view.
        double spare = (lengths_[i] - (sideways ? box.width : box.height)) / 2;
        double across = sideways ? height() - box.height : width() - box.width;
        Vec2 to = sideways ? Vec2{at + spare, across / 2} : Vec2{across / 2, top - at - lengths_[i] + spare};
        Vec2 by = to - Vec2{box.x, box.y};
        if (by.length() > kUnmoved) rows_[i]->setPosition(rows_[i]->position() + by);
        at += lengths_[i] + gap_;
    }
    reshape(inner, {0, -growth});  // rows in view stay where they are
}

void ListView::layoutTick() {
    // Asks for the next layout each time, so that the check goes on without rows having to report
    // a change.
    requestLayout();
    updateContentSize();
}

void ListView::updateContentSize() {
    const auto& rows = this->rows();
    bool same = rows.size() == lengths_.size();
    for (size_t i = 0; same && i < rows.size(); ++i) same = lengthOf(*rows[i]) == lengths_[i];
    if (!same) arrange();
}
