#include "src/parts/lists/ListOf.h"

#include <utility>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/lists/TableViewFactory.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kPulled = 1;            // points past the end
constexpr double kPageRetrySeconds = 1;  // seconds
const std::string kCell = "cell_";       // and its index: the name of a look that has none, for play scripts
}  // namespace

struct RecordList::Body {
    ListPara para;
    Fill fill;
    std::function<void(int)> clicked;
    Ref<Node> sample;
    Vec2 inset;  // of the look in its cell
    Weak<TableViewEx> list;
    Weak<Node> empty, rest;
    int chosen = -1;
    double pageRequestedAt = 0;  // when the next page was asked for
    double rightShift = 0;       // to the right, since few cells stand there

    Ref<ListCell> newCell() const {
        auto cell = make<ListCell>();
        Ref<Node> look = para.layout.empty() ? sample->clone() : Layouts::load(para.layout);
        look->setVisible(true);
        cell->setLook(look, inset);
        return cell;
    }

    void fillCell(const std::shared_ptr<Body>& self, ListCell& cell, int index) const {
        cell.idx = index;
        Node* look = cell.children().front();
        if (look->name().empty() || look->name().starts_with(kCell)) look->setName(kCell + std::to_string(index));
        if (clicked || para.selectable) look->onClick([self, &cell] { self->tapped(cell.idx); });
        fill(cell, index);
        mark(cell);
    }

    void mark(const ListCell& cell) const {
        if (Node* mark = para.selectable ? cell.maybe("chosen") : nullptr) mark->setVisible(cell.idx == chosen);
    }

    void tapped(int index) {
        if (!para.muted) AM::playSound(TM::CLICK_BUT);
        if (para.selectable) choose(index);
        if (clicked) clicked(index);
    }

    void choose(int index) {
        chosen = index;
        if (!list) return;
        for (const Ref<TableCell>& row : list->table().cells()) {
            if (para.columns == 1) markIn(row);
            else
                for (const Ref<Node>& cell : row->children()) markIn(cell);
        }
        ListCell* row = index < 0 ? nullptr : list->getCellAtIndex(index / para.columns);
        if (row) list->scrollIntoView(*row);
        else if (index >= 0) list->jumpTo(index / para.columns, {}, true);
    }
    void markIn(const Node* node) const {
        if (auto* cell = dynamic_cast<const ListCell*>(node)) mark(*cell);
    }

    void scrolled(TableView& table) {
        if (table.atRest()) return;  // the rows have changed, or don't fill it
        const bool past = para.isVertical ? table.offset().y > kPulled
                                          : table.offset().x < table.width() - table.innerSize().width - kPulled;
        if (!past || Clock::uptime() < pageRequestedAt + kPageRetrySeconds) return;
        pageRequestedAt = Clock::uptime();
        table.after(0, para.onPastEnd);  // it may show other records
    }
    // Without rows a table doesn't tell of its moves: its first page may have failed.
    void pulled(TableView& table, Vec2 letGo) {
        const Vec2 by = letGo - table.offset();
        if (list->getCellNum() == 0 && std::max(std::abs(by.x), std::abs(by.y)) > kPulled)
            table.after(0, para.onPastEnd);
    }

    TableViewPara tablePara();
    void widen();
    double contentHeight(int count) const {  // so much of the host's height
        const double rows = std::ceil(double(count) / para.columns), row = sample->height() + para.gap.y;
        return para.first + rows * row - para.gap.y + para.last;
    }
};

void RecordList::Body::widen() {
    const double more = AM::getGapSize().width, cell = sample->width() + para.gap.x;
    Node& host = *para.host;
    host.setSize({host.width() + more, host.height()});
    host.setX(host.x() + host.anchor().x * more);
    para.columns += int(more / cell);
    para.gap.x += std::fmod(more, cell) / para.columns;
}

// Measures such that the cells stand in the middle of the host, with gaps between them only.
TableViewPara RecordList::Body::tablePara() {
    if (para.fillsWideScreen) widen();
    const Size cell = sample->size(), room = para.host->size();
    const Vec2 gap = para.gap;
    TableViewPara table{.host = para.host, .isVertical = para.isVertical};
    table.firstCellPadding = para.first;
    table.lastCellPadding = para.last;
    if (para.isVertical) {
        double width = para.columns * (cell.width + gap.x);
        inset = {std::max(0.0, room.width - width + gap.x) / 2, 0};
        table.cellSize = {width, cell.height + gap.y};
        table.firstCellPadding -= gap.y;
    } else {
        inset = {0, std::max(0.0, room.height - cell.height) / 2};
        table.cellSize = {cell.width + gap.x, room.height};
        table.lastCellPadding -= gap.x;
    }
    return table;
}

RecordList::RecordList() : body_(std::make_shared<Body>()) {}
CheckedPtr<TableViewEx> RecordList::list() const { return body_->list.get(); }
void RecordList::choose(int index) { body_->choose(index); }
double RecordList::alignRight(bool on) {
    if (!list()) return 0;
    const ListPara& para = body_->para;
    const double cells = list()->getCellNum() * (body_->sample->width() + para.gap.x) - para.gap.x;
    const double room = std::max(0.0, para.host->width() - para.first - cells - para.last), moved = on ? room : 0;
    list()->setX(list()->x() + moved - std::exchange(body_->rightShift, moved));
    return moved;
}
void RecordList::whenClicked(std::function<void(int)> fn) { body_->clicked = std::move(fn); }

void RecordList::refresh() {
    if (list()) list()->refreshCells();
}

void RecordList::build(ListPara para, Fill fill) {
    Node* host = para.host;
    if (!host) return;  // whoever looked for it has said so
    Body& body = *body_;
    if (para.sample) body.sample = para.sample;
    else if (!para.layout.empty()) body.sample = Layouts::load(para.layout);
    else if (const auto& there = host->contentNode()->children(); there.empty()) body.sample = nullptr;
    else if (there.front().get() != body.list.get()) body.sample = there.front();  // else it is built again
    if (!body.sample) return;
    if (para.sample) para.sample->setVisible(false);
    para.columns = para.isVertical ? std::max(1, para.columns) : 1;
    body.empty = para.empty;
    body.rest = para.rest;
    body.fill = std::move(fill);
    body.para = std::move(para);
    body.chosen = -1;
    body.rightShift = 0;

    TableViewPara table = body.tablePara();
    table.cell = [self = body_](int) { return self->newCell(); };
    table.fill = [self = body_](ListCell& cell, int index) { self->fillCell(self, cell, index); };
    if (body.para.onPastEnd) {
        table.onScrollViewScroll = [self = body_](TableView& view) { self->scrolled(view); };
        table.onScrollViewScrollFinish = [self = body_](TableView& view, Vec2 letGo) { self->pulled(view, letGo); };
    }
    Ref<TableViewEx> made = TableViewFactory::createMultiCol(std::move(table), body.para.columns);
    made->table().setBar(body.para.isVertical);
    body.list = made;
}

void RecordList::fitWindow(int count) const {
    const ListPara& para = body_->para;
    AM::fitWindow(para.window, para.host, count == 0 ? para.host->height() : body_->contentHeight(count));
}

void RecordList::showRest(int count) const {
    const Node &host = *body_->para.host, &rest = *body_->rest.get();
    const double room = host.height() - body_->contentHeight(count);
    body_->rest->setVisible(count > 0 && room >= rest.height());
    body_->rest->setY(host.y() - host.anchor().y * host.height() + room / 2);
}

// What is on top stays there, also when more records follow below.
void RecordList::show(int count, UpdatePara para) {
    TableViewEx* view = list();
    if (!view) return;
    if (body_->empty) body_->empty->setVisible(count == 0);
    if (body_->rest) showRest(count);
    if (body_->para.window && body_->para.host->visibleInTree()) fitWindow(count);
    body_->pageRequestedAt = -kPageRetrySeconds;
    if (para.jumpTo) *para.jumpTo /= body_->para.columns;  // the table counts rows
    if (!para.jumpTo && body_->para.isVertical && view->getCellNum() > 0) {
        double above = view->getContentOffset().y - view->getMinOffsetY();
        para.finishCb = [above, then = std::move(para.finishCb)](TableViewEx& list) {
            list.setContentOffset({0, list.getMinOffsetY() + above});
            if (then) then(list);
        };
    }
    view->updateData(count, std::move(para));
}
