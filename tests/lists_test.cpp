// Tests the game's lists: which cells are in view, which one is selected, and where a list is after an update.
#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/ScrollViewBase.h"
#include "src/parts/lists/TableViewFactory.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Drives the list widgets with simulated fingers, wheel and ticks, and checks offsets, cells in
// view and recorded events. Lists holds the host panel and the helpers, and RecordLists and
// PagedLists build on it for lists of records and lists that load in pages. Four cells of 100 fill
// the view of 400. Content is measured from its lower end: twenty cells are 2000 high, so the
// offset runs from 400 - 2000 = -1600 at the first cell to 0 at the last.
constexpr Size kView{300, 400}, kCell{300, 100};

class Lists : public OnStage {
protected:
    // A cell that records what happens to it, and takes a tap anywhere.
    struct Cell : TableViewCellBase {
        explicit Cell(std::vector<std::string>& events) : events(events) {
            content->setAnchor({0, 0});
            content->setSize({80, 80});
            content->onClick([this] { dispatchCellClickEvent(); });
        }
        // The flag isFirst only matters when a cell is selected, so "off" is recorded without it.
        void setSelected(bool on, bool isFirst) override {
            if (on) record(isFirst ? "first on" : "on");
            else record("off");
        }
        void onCellClicked(bool isFirstSelect) override { record(isFirstSelect ? "first click" : "click"); }
        // Puts the current idx in front, which fill sets. A cell that is reused therefore reports
        // under its new index.
        void record(const char* event) { events.push_back(std::to_string(idx) + " " + event); }
        std::vector<std::string>& events;
        Node* content = add<Node>();
    };

    Lists() {
        Files::setSearchPaths({"res"});
        PM.isPlayEffect = false;
        host = root->add<Panel>(kView);
        // With its anchor in the lower left corner, the host starts at the origin of the stage, so
        // a place in the view is the same place on the screen.
        host->setAnchor({0, 0});
    }
    TableViewPara para() {
        return {.host = host,
                .cellSize = kCell,
                .cell =
                    [this](int) {
                        // Counts the cells that are built, not those that are filled again, which
                        // shows whether cells are reused.
                        ++createdCells;
                        return make<Cell>(events);
                    },
                .fill = [](TableViewCellBase& cell, int index) { cell.idx = index; }};
    }
    Ref<TableViewEx> createList(TableViewPara para) {
        Ref<TableViewEx> list = TableViewFactory::create(std::move(para));
        events.clear();
        return list;
    }
    // The first update with cells selects one of them, which is recorded. Clearing the events
    // afterwards leaves only what the test itself causes, but the cell, number 0 here, stays
    // selected.
    Ref<TableViewEx> listOf(int cells) {
        Ref<TableViewEx> list = createList(para());
        list->updateData(cells);
        events.clear();
        return list;
    }
    void drag(Vec2 from, Vec2 by) {
        down(from);
        // Moves in ten equal steps, the last of which reaches the end point.
        for (int i = 1; i <= 10; ++i) move(from + by * (i / 10.0));
        ticks(10);  // at rest before the finger is lifted, so that the list doesn't glide on
        up(from + by);
    }
    // The index of each cell in view, and the y of its content on the screen.
    static std::string view(TableViewEx& list) {
        std::string text;
        for (const Ref<TableCell>& cell : list.table().cells()) {
            text += std::to_string(cell->index()) + "@" +
                    std::to_string(int(cell->children().front()->worldPoint({0, 0}).y)) + " ";
        }
        return text;
    }

    Panel* host = nullptr;
    std::vector<std::string> events;
    int createdCells = 0;
};
}  // namespace

TEST_F(Lists, CreatesOnlyTheCellsInView) {
    // A node that is already in the host must be gone once the list is created, which the count of
    // children checks.
    host->add<Node>();
    Ref<TableViewEx> list = listOf(50);
    EXPECT_EQ(host->children().size(), 1u);
    EXPECT_EQ(view(*list), "0@300 1@200 2@100 3@0 ");
    drag({150, 50}, {0, 250});
    // The drag of 250 lifts cell 2 from 100 to 350. Cells 2 and 6 are both cut off by the view, so
    // five cells are needed at once.
    EXPECT_EQ(view(*list), "2@350 3@250 4@150 5@50 6@-50 ");
    for (int i = 0; i < 20; ++i) drag({150, 50}, {0, 300});
    // Many cells have passed by now, but they share the few that were built.
    EXPECT_LE(createdCells, 6);
}

TEST_F(Lists, PutsPaddingAroundTheCells) {
    struct Case {
        int cells;
        std::string view;
        double firstHeight;
    };
    // The first cell starts below its padding, at 400 - 10 - 100 = 290. It is 110 high with its
    // own padding. A single cell is first and last at once and has both, 100 + 10 + 5 = 115.
    for (const Case& c : {Case{3, "0@290 1@190 2@90 ", 110}, Case{1, "0@290 ", 115}}) {
        TableViewPara padded = para();
        padded.firstCellPadding = 10;
        padded.lastCellPadding = 5;
        Ref<TableViewEx> list = TableViewFactory::create(padded);
        list->updateData(c.cells);
        EXPECT_EQ(view(*list), c.view);
        EXPECT_EQ(list->getCellHeight(0), c.firstHeight);
        EXPECT_EQ(list->getContentOffset().y, list->getMinOffsetY());
        list->setContentOffset({0, 0});  // the content is too short to scroll
        EXPECT_EQ(view(*list), c.view);
    }
}

TEST_F(Lists, SelectsItsInitialCellOnce) {
    Ref<TableViewEx> list = this->createList(para());
    // An empty list selects nothing, and the initial selection waits for the first update that
    // brings cells.
    list->updateData(0);
    EXPECT_THAT(events, IsEmpty());
    list->updateData(20, {.jumpTo = 2});
    EXPECT_THAT(events, ElementsAre("2 first on", "2 first click"));
    events.clear();
    // By now a cell has been selected, so jumpTo only scrolls and cell 2 stays selected.
    list->updateData(20, {.jumpTo = 7});
    EXPECT_THAT(events, testing::Not(testing::Contains("7 first click")));
    EXPECT_EQ(list->getSelectCellIdx(), 2);
}

TEST_F(Lists, KeepsItsPositionUnlessAskedToJump) {
    Ref<TableViewEx> list = listOf(20);  // offsets from -1600 to 0
    list->setContentOffset({0, -500});
    struct Case {
        int cells;
        UpdatePara para;
        double offset;
    };
    // The cases run on one list, each from where the last one ended. Cell 3 at the top gives -1600
    // + 300 = -1300, and keepPosition then ignores its jump. Centring cell 5 gives -1100 - 150 =
    // -1250. Cell 19 would need 300, which is limited to 0, and an index past the end leads to the
    // top. Two cells are shorter than the view and start at 400 - 200 = 200.
    for (const Case& c :
         {Case{20, {}, -500}, Case{20, {.jumpTo = 3}, -1300}, Case{20, {.jumpTo = 5, .keepPosition = true}, -1300},
          Case{20, {.jumpTo = 5, .focusOnSelected = true}, -1250}, Case{20, {.jumpTo = 19}, 0},
          Case{20, {.jumpTo = 99}, -1600}, Case{6, {}, -200}, Case{2, {}, 200}}) {
        list->updateData(c.cells, c.para);
        EXPECT_EQ(list->getContentOffset().y, c.offset) << c.cells << " " << c.para.jumpTo.value_or(-1);
    }
    TableViewPara unclicked = para();
    // With this flag, jumpTo selects and clicks nothing, and the plain update after it ends at the
    // top.
    unclicked.ignoreClickSelectCell = true;
    list = this->createList(unclicked);
    list->updateData(20, {.jumpTo = 4});
    EXPECT_THAT(events, IsEmpty());
    list->updateData(20);
    EXPECT_EQ(list->getContentOffset().y, -1600);
}

TEST_F(Lists, SlidesCellsInOneByOne) {
    Ref<TableViewEx> list = listOf(20);
    std::vector<std::string> done;
    auto update = [&](const std::string& name, UpdatePara para) {
        para.withAnimation = true;
        // The name is captured by value because the callback runs later, when the parameter is
        // gone.
        para.finishCb = [&done, name](TableViewEx&) { done.push_back(name); };
        list->updateData(20, para);
    };
    // Both pointers are used after the next update, so it has to keep the cells in view and not
    // build new ones.
    auto* first = list->getCellAtIndex(0);
    auto* last = list->getCellAtIndex(3);
    update("dropped", {.jumpTo = 0});
    EXPECT_FALSE(first->visible());
    // After a few ticks, the first cell is on its way in from the left while the fourth still
    // waits for its turn.
    ticks(4);
    EXPECT_TRUE(first->visible());
    EXPECT_FALSE(last->visible());
    EXPECT_LT(first->x(), 0);
    drag({150, 50}, {0, 300});  // ignored during the animation
    EXPECT_EQ(list->getContentOffset().y, -1600);

    // Starts while the first animation is running and replaces it, so the callback of "dropped" is
    // never called.
    update("second", {.jumpTo = 0});
    ticks(60);
    EXPECT_THAT(done, ElementsAre("second"));
    // The cells must end exactly at their normal places: the first at 2000 - 100 = 1900, and each
    // further one 100 lower.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(list->getCellAtIndex(i)->position(), (Vec2{0, 1900.0 - 100 * i}));
    drag({150, 50}, {0, 300});
    EXPECT_EQ(list->getContentOffset().y, -1300);

    // Without cells there is nothing to animate. The callback still comes, but on the next tick
    // and not from within updateData.
    list->updateData(0, {.withAnimation = true, .finishCb = [&](TableViewEx&) { done.push_back("empty"); }});
    EXPECT_EQ(done.size(), 1u);
    ticks(1);
    EXPECT_THAT(done, ElementsAre("second", "empty"));
}

TEST_F(Lists, SelectsATappedCellAndScrollsItIntoView) {
    Ref<TableViewEx> list = listOf(20);
    // Scrolled by 50 from the top, cell 4 reaches from -50 to 50 on the screen, so a tap at a
    // height of 20 hits it.
    list->setContentOffset({0, -1550});
    events.clear();
    tap({40, 20});  // cell 4 is partly below the view
    // The old cell is deselected before the new one is selected, and the click comes last.
    EXPECT_THAT(events, ElementsAre("0 off", "4 on", "4 click"));
    ticks(13);
    EXPECT_EQ(list->getContentOffset().y, -1500);
    EXPECT_EQ(list->getCellAtIndex(4)->worldPoint({0, 0}).y, 0);
    events.clear();
    tap({40, 20});  // selected already
    EXPECT_THAT(events, IsEmpty());
    // Unlike a tap, this reports a cell that is selected already once more, and it does so as a
    // first selection.
    list->forceClickCell(4);
    EXPECT_THAT(events, ElementsAre("4 first on", "4 click"));
    // There is no cell for index 15 at the moment, so the call changes nothing.
    list->forceClickCell(15);  // out of view
    EXPECT_EQ(list->getSelectCellIdx(), 4);
}

TEST_F(Lists, DeselectsACellBeforeItIsReused) {
    Ref<TableViewEx> list = listOf(20);
    list->setContentOffset({0, 0});
    // Cell 0 is selected and leaves the view. Without the "off", the cell would carry its mark to
    // another index. Only the ending is compared, as the text has whichever idx the cell holds at
    // that moment.
    EXPECT_THAT(events, ElementsAre(testing::EndsWith(" off")));
    events.clear();
    list->setContentOffset({0, -1600});
    // The selection belongs to the index, so cell 0 gets its mark back when it returns, without a
    // click.
    EXPECT_THAT(events, ElementsAre("0 on"));
}

TEST_F(Lists, ReportsWhereTheListWasReleased) {
    TableViewPara listening = para();
    std::vector<double> ends;
    listening.onScrollViewScrollFinish = [&](TableView&, Vec2 at) { ends.push_back(at.y); };
    Ref<TableViewEx> list = this->createList(listening);
    list->updateData(5, {.jumpTo = 4});
    // The list is at its end already, so this pulls it past 0. The callback gets the place where
    // the finger let go, not the 0 to which the list returns.
    drag({150, 50}, {0, 200});
    ticks(120);
    EXPECT_EQ(list->getContentOffset().y, 0);  // the list has sprung back
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_GT(ends[0], 1);
}

TEST_F(Lists, LimitsAHorizontalListToItsRange) {
    TableViewPara sideways = para();
    sideways.isVertical = false;
    sideways.cellSize = {80, 400};
    Ref<TableViewEx> list = this->createList(sideways);
    list->updateData(10, {.jumpTo = 2});  // offsets from -500 to 0
    EXPECT_EQ(list->getContentOffset().x, -160);
    // The limit is rounded to -200. The drag from -160 would lead to -410 and has to stop there.
    list->setContentOffsetX_Range(-200.4, 0);
    EXPECT_EQ(list->getMinContentOffsetX(), -200);
    drag({280, 200}, {-250, 0});
    EXPECT_EQ(list->getContentOffset().x, -200);
}

TEST_F(Lists, KeepsAHorizontalListAtItsEndIncludingThePadding) {
    TableViewPara sideways = para();
    sideways.isVertical = false;
    sideways.cellSize = {80, 400};
    sideways.lastCellPadding = 30;
    Ref<TableViewEx> list = this->createList(sideways);
    list->updateData(10);
    // Two drags of 270 go past the end, which is at 300 - (800 + 30) = -530, and the ticks let the
    // list settle. The update must keep that end, padding included.
    drag({280, 200}, {-270, 0});
    drag({280, 200}, {-270, 0});
    ticks(120);
    EXPECT_EQ(list->getContentOffset().x, -530);
    list->updateData(10);
    EXPECT_EQ(list->getContentOffset().x, -530);
}

TEST_F(Lists, DefersAnUpdateFromWithinACell) {
    Ref<TableViewEx> list;
    TableViewPara busy = para();
    // The callback runs when the first update selects its initial cell, so it calls updateData in
    // the middle of updateData. The inner call has to wait for the next tick, as the cells are
    // still in use. The list is captured by reference because it is assigned only afterwards.
    busy.cell = [&](int) { return make<TableViewCellBase>([&](TableViewCellBase&, bool) { list->updateData(3); }); };
    list = this->createList(busy);
    list->updateData(20);
    EXPECT_EQ(list->getCellNum(), 20);
    ticks(1);
    EXPECT_EQ(list->getCellNum(), 3);
    EXPECT_EQ(list->table().cells().size(), 3u);
}

TEST_F(Lists, MovesTheSliderWithTheList) {
    TableViewPara barred = para();
    barred.sliderParams = SliderParams{.bgImg = "kit/slider", .img = "kit/slider-thumb", .gap = 4};
    Ref<TableViewEx> list = this->createList(barred);
    list->updateData(16);
    auto* slider = dynamic_cast<Slider*>(host->children().back().get());
    ASSERT_TRUE(slider);
    // A quarter of the cells is in view, and the value stays within 12 and 100 - 12 = 88. In
    // between it follows the scrolled part: 300 of 1200 is 25.
    EXPECT_EQ(slider->percent(), 12);  // the middle of the first quarter, which is in view
    drag({150, 50}, {0, 300});
    EXPECT_EQ(slider->percent(), 25);
    list->setContentOffset({0, 0});
    EXPECT_EQ(slider->percent(), 88);
}

TEST_F(Lists, ShowsSeveralCellsInARow) {
    host->setSize({820, 400});
    std::vector<std::string> clicks;
    TableViewPara grid = para();
    // Four cells of 200 and the padding of 20 at the end of the row add up to 820, the width of
    // the host.
    grid.cellSize = {820, 100};
    grid.rowLastCellPadding = 20;
    grid.cell = [&](int) {
        auto cell = make<TableViewCellBase>([&](TableViewCellBase& cell, bool first) {
            clicks.push_back(std::to_string(cell.idx) + (first ? "!" : ""));
        });
        cell->setSize({200, 100});
        // Captures the plain pointer, since a Ref held by the cell's own click handler would keep
        // the cell alive for good. The dispatch is expected to return false here, so the handler
        // calls onCellClicked itself.
        cell->onClick([cell = cell.get()] {
            EXPECT_FALSE(cell->dispatchCellClickEvent());
            cell->onCellClicked(false);
        });
        return cell;
    };
    Ref<TableViewEx> list = TableViewFactory::createMultiCol(grid, 4);
    auto shown = [&](int row) {
        std::string all;
        for (const Ref<Node>& cell : list->getCellAtIndex(row)->children()) {
            // The last row has four cells even when only two records are left for it. The spare
            // ones are hidden and appear when the records grow to 12.
            if (cell->visible())
                all += std::to_string(static_cast<TableViewCellBase&>(*cell).idx) + "@" +
                       std::to_string(int(cell->x())) + " ";
        }
        return all;
    };
    list->updateData(10);
    EXPECT_EQ(list->getCellNum(), 3);
    EXPECT_EQ(shown(1), "4@0 5@200 6@400 7@600 ");
    EXPECT_EQ(shown(2), "8@0 9@200 ");
    list->updateData(12);
    EXPECT_EQ(shown(2), "8@0 9@200 10@400 11@600 ");
    // At 500, the tap is in the third column, and at 250 in the second row: 1 * 4 + 2 = 6.
    tap({500, 250});
    EXPECT_THAT(clicks, ElementsAre("6"));
    list->updateData(0);
    EXPECT_EQ(list->getCellNum(), 0);
}

TEST_F(Lists, RejectsInvalidParameters) {
    // Returns the text of the exception, or "" if there was none, so a call that is wrongly
    // accepted fails the comparison.
    auto message = [](const std::function<void()>& fn) -> std::string {
        try {
            fn();
        } catch (const std::exception& e) {
            return e.what();
        }
        return "";
    };
    TableViewPara bare = para();
    bare.fill = {};
    EXPECT_EQ(message([&] { TableViewFactory::create(bare); }), "Invalid param");
    bare = para();
    bare.cellSize.width = 0;
    EXPECT_EQ(message([&] { TableViewFactory::create(bare); }), "Invalid param");
    EXPECT_EQ(message([&] { TableViewFactory::createMultiCol(para(), 0); }), "invalid param createMultiCol col:0");
    // A cell that belongs to no list has nobody to tell, and reports that by returning false.
    EXPECT_FALSE(make<TableViewCellBase>()->dispatchCellClickEvent());
}

// --- Lists of records

namespace {
class RecordLists : public Lists {
protected:
    RecordLists() {
        // The list takes its cells from a sample in the host, so the sample has to be there before
        // build() is called.
        auto* sampleCell = host->add<Panel>(Size{90, 90});
        sampleCell->add<Node>()->setName("chosen");
    }
    void build(ListPara para) {
        para.host = host;
        // Each cell gets the name of its record, by which the tests find it in the host.
        list.build(std::move(para), [this](ListCell& cell, const std::string& name) {
            cell.setName(name);
            ++fillCount;
        });
    }
    std::vector<std::string> names(int count) {
        std::vector<std::string> result;
        for (int i = 0; i < count; ++i) result.push_back("r" + std::to_string(i));
        return result;
    }
    std::string selectedNames() {
        std::string result;
        for (const std::string& name : names(200)) {
            Node* cell = host->find(name);
            // Records out of view may have no cell at all, or only a hidden one, so both are
            // checked before the mark is read.
            if (cell && cell->visible() && cell->find("chosen")->visible()) result += name + " ";
        }
        return result;
    }

    ListOf<std::string> list;
    int fillCount = 0;
};
}  // namespace

TEST_F(RecordLists, CentresCellsWithGapsBetweenThem) {
    build({.columns = 3, .gap = {10, 20}});
    list.show(names(7));
    auto cornerOf = [&](const char* name) { return host->find(name)->children().front()->worldPoint({0, 0}); };
    // Three cells and two gaps take 3 * 90 + 2 * 10 = 290 of 300, which leaves 5 on each side. The
    // first row is at 400 - 90 = 310 and the next at 310 - 90 - 20 = 200.
    EXPECT_EQ(cornerOf("r0"), (Vec2{5, 310}));
    EXPECT_EQ(cornerOf("r2"), (Vec2{205, 310}));
    EXPECT_EQ(cornerOf("r3"), (Vec2{5, 200}));
    list.show(names(100), {.jumpTo = 31});
    EXPECT_EQ(cornerOf("r31"), (Vec2{105, 290}));  // one gap below the top
}

TEST_F(RecordLists, KeepsTheSampleWhenBuiltAgain) {
    // The second build finds the first list in the host, and must still use the original sample of
    // 90 by 90.
    for (int time = 0; time < 2; ++time) {
        build({});
        list.show(names(3));
        EXPECT_EQ(host->find("r0")->children().front()->size(), (Size{90, 90}));
    }
}

TEST_F(RecordLists, KeepsRowsInPlaceWhenRecordsAreAdded) {
    build({});
    list.show(names(10));
    drag({150, 50}, {0, 250});
    Vec2 before = host->find("r4")->worldPoint({0, 0});
    // Content is measured from its lower end, so thirty more rows change the offset. The row on
    // the screen must not move with it.
    list.show(names(40));
    EXPECT_EQ(host->find("r4")->worldPoint({0, 0}), before);
    fillCount = 0;
    // Changes a record in place. The refresh then fills only the cells in view, not all 40.
    list.records()[4] = "changed";
    list.refresh();
    EXPECT_EQ(host->find("changed")->worldPoint({0, 0}), before);
    EXPECT_LE(fillCount, 6);
}

TEST_F(RecordLists, SelectsATappedRecord) {
    std::vector<std::string> tapped;
    build({.columns = 3, .selectable = true});
    list.onClick([&](const std::string& name, int index) { tapped.push_back(name + "=" + std::to_string(index)); });
    list.show(names(100));
    EXPECT_EQ(selectedNames(), "");
    // The tap hits the middle column of the second row, which is record 1 * 3 + 1 = 4.
    tap({150, 260});
    EXPECT_THAT(tapped, ElementsAre("r4=4"));
    EXPECT_EQ(selectedNames(), "r4 ");
    // Scrolled out of view, r4 has no visible cell, and the cells that are reused must not show
    // its mark.
    list.list()->setContentOffset({0, 0});
    EXPECT_EQ(selectedNames(), "");
    list.choose(99);
    EXPECT_EQ(selectedNames(), "r99 ");
    list.choose(30);  // out of view until now
    EXPECT_EQ(selectedNames(), "r30 ");
    drag({150, 260}, {0, 60});  // not a tap
    EXPECT_EQ(tapped.size(), 1u);
}

// The button is below the list. It keeps its place, although the end of the list moves down to it.
TEST_F(RecordLists, FitsTheWindowToFewRows) {
    Panel* window = root->add<Panel>(Size{300, 640});
    Node* button = window->add<Panel>(Size{100, 60});
    button->setPosition({150, 62});
    host = window->add<Panel>(Size{300, 440});
    host->setPosition({150, 332});
    // This host is a new one, so it needs a sample of its own, here with rows of 110.
    host->add<Panel>(Size{90, 110});
    build({.window = window});
    // Three rows need 330 of the 440 in the host, so the window shrinks by 110 to 530, and two
    // rows give 420. With one row it stops at 340 instead of 310, and an empty list keeps the full
    // height. The last case checks that it shrinks again from there.
    for (const auto& [rows, height] : {std::pair{3, 530}, {2, 420}, {1, 340}, {0, 640}, {2, 420}}) {
        list.show(names(rows));
        EXPECT_EQ(window->height(), height) << rows;
        EXPECT_EQ(button->y(), 62) << rows;
        EXPECT_EQ(host->y(), 332 + height - 640) << rows;
    }
}

TEST_F(RecordLists, RequestsTheNextPageWhenPulled) {
    int page = 1;
    Node* empty = root->add<Node>();
    // Each pull requests the next page.
    build({.emptyHint = empty, .onPastEnd = [&] {
               if (++page <= 3) list.show(names(3 * page));
           }});
    drag({150, 150}, {0, 100});  // a pull also requests the first page again, in case it has failed to load
    ticks(60);
    // Checks that the pull made one request, and sets the page back to 1 for the steps below.
    EXPECT_EQ(std::exchange(page, 1), 2);
    list.show({});
    EXPECT_TRUE(empty->visible());
    list.show(names(3));
    EXPECT_FALSE(empty->visible());
    ticks(5);
    EXPECT_EQ(page, 1);  // requested by a pull only, although three rows don't fill the list
    drag({150, 150}, {0, 100});
    ticks(60);
    EXPECT_EQ(page, 2);
    // Moving the list to its end by code is not a pull, so no page is requested.
    list.list()->setContentOffset({0, 0});
    ticks(5);
    EXPECT_EQ(page, 2);
    drag({150, 50}, {0, 200});
    ticks(60);
    EXPECT_EQ(page, 3);  // one page for each pull
    EXPECT_EQ(list.list()->getCellNum(), 9);
    ticks(60);
    list.list()->setContentOffset({0, 0});
    Input::hover(Vec2{150, 50});
    // Turning the wheel at the end counts as a pull. Page 4 is requested but adds no records, as
    // the callback stops after the third page.
    Input::wheel({0, 1});
    ticks(20);
    EXPECT_EQ(page, 4);
}

// --- Lists that load page by page

namespace {
class PagedLists : public Lists {
protected:
    using List = ScrollViewBase<int>;
    Ref<List> createList(PagesPara para) {
        return List::create(host, para,
                            {.getDataFunc =
                                 [this](auto callback) {
                                     ++requestCount;
                                     // Makes pageSize items that all hold the number of the
                                     // request, so the second page of five is 2, 2, 2, 2, 2.
                                     // Otherwise the callback is kept, and the test answers when
                                     // it wants to.
                                     if (answersAtOnce) callback(std::vector<int>(size_t(pageSize), requestCount));
                                     else pendingCallback = callback;
                                 },
                             .createCell = [] { return make<Node>(); },
                             .updateCell =
                                 [this](Node& cell, int) {
                                     cell.setSize(kCell);
                                     ++fillCount;
                                 }});
    }
    int requestCount = 0, pageSize = 5, fillCount = 0;
    bool answersAtOnce = true;
    std::function<void(std::vector<int>)> pendingCallback;
};
}  // namespace

TEST_F(PagedLists, ArrangesCellsInRows) {
    host->setSize({400, 300});
    pageSize = 7;
    Ref<List> list = createList({.cellSize = {100, 50}, .row = 3});
    EXPECT_TRUE(list->isEmptyList());
    list->start();
    EXPECT_EQ(list->innerSize(), (Size{400, 300}));
    Node* fifth = list->content()->child(5);
    EXPECT_EQ((Vec2{fifth->box().x, fifth->box().y}), (Vec2{110, 188}));
    // Removes the records as well as their nodes.
    list->clean();
    EXPECT_TRUE(list->isEmptyList());
    EXPECT_EQ(list->content()->children().size(), 0u);
}

TEST_F(PagedLists, DropsAPageRequestedBeforeAClean) {
    answersAtOnce = false;
    Ref<List> list = createList({.cellSize = kCell});
    list->start();
    // Copied, because the second start() overwrites pendingCallback. The reply from before the
    // clean must be dropped, while the new one is accepted.
    auto oldCallback = pendingCallback;
    list->clean();
    list->start();
    oldCallback({1, 2, 3});
    EXPECT_TRUE(list->isEmptyList());
    pendingCallback({4});
    EXPECT_EQ(list->items(), std::vector<int>{4});
}

TEST_F(PagedLists, ScrollsToANewPage) {
    struct Case {
        int row, items;
        double offset;
    };
    // A new page shows 50 points of the old one above it, but never scrolls past the content. With two items, it shows
    // the very end.
    for (const Case& c : {Case{1, 5, 50 - 500}, Case{3, 30, 50 - 1000}, Case{1, 2, 0}}) {
        host = root->add<Panel>(kView);
        pageSize = c.items;
        Ref<List> list = createList({.cellSize = kCell, .row = c.row});
        list->start();
        // The second start() loads another page below the first.
        list->start();
        ticks(2);
        EXPECT_EQ(list->offset().y, c.offset) << c.row << " " << c.items;
        list->remove();
    }
}

TEST_F(PagedLists, LoadsTheNextPageInAdvance) {
    Ref<List> list = createList({.cellSize = kCell, .autoGetNextData = true});
    list->start();
    ticks(10);
    EXPECT_EQ(requestCount, 2);  // the second one in advance
    // The page loaded in advance is held back until the player scrolls near the end. Only then do
    // the records grow to 10.
    EXPECT_EQ(list->items().size(), 5u);
    drag({150, 50}, {0, 300});
    EXPECT_EQ(list->items().size(), 10u);

    answersAtOnce = false;
    // Uses up the pages that are already there, until a request is left without an answer.
    for (int i = 0; i < 6; ++i) {
        drag({150, 50}, {0, 300});
        ticks(40);
    }
    int previousCount = requestCount;
    drag({150, 50}, {0, 300});  // a request is pending, so there is no other
    EXPECT_EQ(requestCount, previousCount);
    list->remove();
    pendingCallback({1, 2, 3});  // the list is gone
    // The Ref still holds the list after its removal. Pages have five items, so a count that five
    // divides shows that the late three were not added.
    EXPECT_EQ(list->items().size() % 5, 0u);
}
