// What moves when a finger drags, flings and lets go, and what a list, a table and pages make of it.
#include <gmock/gmock.h>

#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::Pair;

namespace {
using Event = ScrollView::Event;

class Scrolling : public OnStage {
protected:
    template <class T, class... Args>
    T* put(Size size, Args&&... args) {
        T* view = root->add<T>(std::forward<Args>(args)...);
        view->setAnchor({0, 0});
        view->setSize(size);
        view->onScroll([this, view](Event event) { heard(*view, event); });
        return view;
    }
    void heard(ScrollView& view, Event event) {
        static const char* const names[]{"moved", "drag began", "drag ended", "at rest"};
        if (event == Event::moved) ++moves;
        if (event != Event::moved || told.empty() || told.back() != "moved") told.push_back(names[int(event)]);
        offsets.push_back(view.offset());
    }

    // One finger, one tick a step.
    void down(Vec2 at) { finger(TouchPhase::began, at); }
    void move(Vec2 by) { finger(TouchPhase::moved, point + by); }
    void up() { finger(TouchPhase::ended, point); }
    void finger(TouchPhase phase, Vec2 at) {
        point = at;
        Input::touch(0, phase, at);
        Loop::tick();
    }
    void wheel(Vec2 notches) {
        Input::hover(Vec2{50, 50});
        Input::wheel(notches);
        Loop::tick();
    }
    int untilRest(ScrollView& view) {
        int n = 0;
        for (; !view.atRest() && n < 1000; ++n) Loop::tick();
        return n;
    }

    std::vector<std::string> told;  // moves in a row are told as one
    std::vector<Vec2> offsets;
    int moves = 0;
    Vec2 point;
};
}  // namespace

TEST_F(Scrolling, WhatHasLeftTheListIsNoLongerThere) {
    ScrollView* list = put<ScrollView>({100, 100}, Axis::vertical);
    list->setInnerSize({100, 500});
    Node* row = list->add<Node>();
    row->setSize({100, 40});
    row->setPosition({50, 480});
    int taps = 0;
    row->onClick([&] { ++taps; });
    for (const auto& [offset, at] : {std::pair{-400., 80.}, {-360., 120.}}) {
        list->setOffset({0, offset});
        Loop::tick();
        tap({50, at});
        EXPECT_EQ(taps, 1) << at;
    }
}

TEST_F(Scrolling, OffsetsStayWithinTheContent) {
    struct Case {
        Axis axis;
        Size inner;
        Vec2 asked, got, percent;
    };
    for (const Case& c : {
             Case{Axis::vertical, {100, 500}, {0, -150}, {0, -150}, {0, 62.5}},
             Case{Axis::vertical, {100, 500}, {0, -1000}, {0, -400}, {0, 0}},
             Case{Axis::vertical, {100, 500}, {-50, 30}, {0, 0}, {0, 100}},
             Case{Axis::vertical, {50, 50}, {0, 30}, {0, 0}, {0, 0}},  // no range: the content is as large as the view
             Case{Axis::horizontal, {300, 100}, {-50, 0}, {-50, 0}, {25, 0}},
             Case{Axis::horizontal, {300, 100}, {-500, 0}, {-200, 0}, {100, 0}},
             Case{Axis::both, {300, 200}, {-1, -1}, {-1, -1}, {0.5, 99}},
             Case{Axis::vertical, {100, 500}, {0, std::nan("")}, {0, -400}, {0, 0}},
         }) {
        auto* view = put<ScrollView>({100, 100}, c.axis);
        view->setInnerSize(c.inner);
        view->setOffset(c.asked);
        EXPECT_EQ(view->offset(), c.got) << c.asked.x << " " << c.asked.y;
        EXPECT_EQ(view->percent(), c.percent) << c.asked.x << " " << c.asked.y;
        view->setPercent(c.percent);
        EXPECT_EQ(view->offset(), c.got);
    }
}

TEST_F(Scrolling, ANewInnerSizeKeepsTheTopOrElseTheOffset) {
    auto* view = put<ScrollView>({100, 100});
    view->setInnerSize({100, 300});
    EXPECT_EQ(view->offset().y, -200);  // a new content is read from its top
    view->setInnerSize({100, 500});
    EXPECT_EQ(view->offset().y, -400);
    view->setOffset({0, -50});
    view->setInnerSize({100, 700});
    EXPECT_EQ(view->offset().y, -50);
    view->setInnerSize({100, 120});
    EXPECT_EQ(view->offset().y, -20);
    view->setSize({100, 110});  // a larger view: what is on top stays there
    EXPECT_EQ(view->offset().y, -10);
}

TEST_F(Scrolling, TheContentKeepsToTheFinger) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    view->setOffset({0, -800});
    moves = 0, told.clear(), offsets.clear();
    down({50, 100});
    move({3, 6});
    EXPECT_EQ(moves, 0);
    move({0, 5});
    EXPECT_EQ(view->offset(), (Vec2{0, -789}));
    EXPECT_TRUE(view->dragging());
    move({0, 100});
    move({0, -61});
    EXPECT_EQ(view->offset(), (Vec2{0, -750}));
    ticks(10);
    up();  // after a rest: no fling
    EXPECT_THAT(told, ElementsAre("drag began", "moved", "drag ended", "at rest"));
    EXPECT_EQ(offsets.front().y, -800);  // told before it follows
    EXPECT_EQ(view->offset(), (Vec2{0, -750}));
    EXPECT_TRUE(view->atRest());
}

TEST_F(Scrolling, AScaledViewKeepsToTheFingerToo) {
    auto* view = put<ScrollView>({100, 400}, Axis::both);
    view->setInnerSize({1000, 2000});
    view->setOffset({-300, -800});
    view->setScale(0.5);
    down({10, 10});
    move({20, 30});
    EXPECT_EQ(view->offset(), (Vec2{-260, -740}));
}

TEST_F(Scrolling, AFlingGlidesOnAndEndsTheSameEachTime) {
    double end[2];
    for (double& y : end) {
        auto* view = put<ScrollView>({100, 400});
        view->setInnerSize({100, 9000});
        told.clear();
        down({50, 100});
        for (int i = 0; i < 6; ++i) move({0, 20});
        up();
        double before = view->offset().y, step = 1e9;
        while (!view->atRest()) {
            Loop::tick();
            double now = view->offset().y;
            EXPECT_LE(now - before, step + 0.5);  // ever slower, but for the last, which ends on a whole point
            EXPECT_GE(now, before - 0.5);
            step = now - before;
            before = now;
        }
        y = before;
        EXPECT_THAT(told, ElementsAre("drag began", "moved", "drag ended", "moved", "at rest"));
        view->remove();
    }
    EXPECT_EQ(end[0], end[1]);
    EXPECT_GT(end[0], -8600 + 120 + 300);
    EXPECT_EQ(end[0], std::round(end[0]));
}

TEST_F(Scrolling, PulledPastAnEndItResistsAndComesBack) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 1000});
    view->setOffset({0, 0});
    down({50, 100});
    move({0, 100});
    double first = view->offset().y;
    move({0, 100});
    double second = view->offset().y;
    EXPECT_GT(first, 30);
    EXPECT_LT(first, 60);
    EXPECT_LT(second - first, first);
    move({0, -250});  // back past the end: the finger has hold of the same place again
    EXPECT_NEAR(view->offset().y, -50, 1e-9);
    move({0, 250});
    ticks(6);
    up();
    EXPECT_LT(untilRest(*view), 60);
    EXPECT_EQ(view->offset().y, 0);

    view->setBounce(false);
    down({50, 100});
    move({0, 100});
    EXPECT_EQ(view->offset().y, 0);
    move({0, -10});  // turning back moves it at once
    EXPECT_EQ(view->offset().y, -10);
}

TEST_F(Scrolling, ATouchStopsAGlide) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    down({50, 100});
    for (int i = 0; i < 6; ++i) move({0, 20});
    up();
    ticks(5);
    down({50, 100});
    double stopped = view->offset().y;
    ticks(20);
    EXPECT_EQ(view->offset().y, stopped);
    EXPECT_FALSE(view->atRest());
    EXPECT_EQ(told.back(), "moved");
    up();
    EXPECT_EQ(told.back(), "at rest");
}

TEST_F(Scrolling, TheWheelScrollsAQuarterOfTheViewANotch) {
    Input::hover(Vec2{50, 50});
    struct Case {
        const char* what;
        std::vector<double> notches;  // 0: a tick passes
        double from, to;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"one", {1}, -800, -700},
             {"back", {-1}, -800, -900},
             {"two", {1, 0, 0, 1}, -800, -600},
             {"no more than two ahead", {1, 1, 1, 1, 1}, -800, -600},
             {"a smooth wheel", {0.2, 0.1, 0, 0.1, 0, 0.05, 0.05, 0, 0.3, 0.2}, -800, -700},
             {"it turns back at once", {2, -1}, -800, -900},
             {"to the end", {2}, -50, 0},
             {"to the start", {-2}, -1550, -1600},
         }) {
        auto* view = put<ScrollView>({100, 400});
        view->setInnerSize({100, 2000});
        view->setOffset({0, c.from});
        for (double notches : c.notches) notches == 0 ? Loop::tick() : Input::wheel({0, notches});
        ticks(16);
        EXPECT_FALSE(view->dragging()) << c.what;
        untilRest(*view);
        EXPECT_NEAR(view->offset().y, c.to, 1) << c.what;
    }
}

TEST_F(Scrolling, TheWheelPullsALittlePastAnEnd) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    view->setOffset({0, 0});
    double most = 0;
    for (int i = 0; i < 30; ++i) {
        wheel({0, 1});
        most = std::max(most, view->offset().y);
    }
    EXPECT_GT(most, 10);
    EXPECT_LT(most, 25);
    untilRest(*view);
    EXPECT_EQ(view->offset().y, 0);

    view->setInnerSize({100, 400});
    told.clear();
    wheel({0, 1});
    ticks(20);
    EXPECT_THAT(told, ElementsAre());  // all of it is in view
}

TEST_F(Scrolling, ALongWayByWheelIsMoreThanOneDrag) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    for (int i = 0; i < 20; ++i) {
        wheel({0, 1});
        ticks(7);
    }
    ticks(15);
    EXPECT_NEAR(view->offset().y, -8600 + 2000, 1);
    EXPECT_EQ(std::ranges::count(told, "drag ended"), 3);
}

TEST_F(Scrolling, TheWheelGoesSidewaysWhereNothingGoesUpAndDown) {
    auto* list = put<ListView>({400, 400});
    for (int i = 0; i < 10; ++i) list->push(make<ScrollView>(Axis::horizontal));
    for (int i = 0; i < 10; ++i) list->row(i)->setSize({400, 100});
    list->arrange();
    auto* strip = static_cast<ScrollView*>(list->row(7));
    strip->setInnerSize({2000, 100});
    auto turned = [&](Vec2 notches) {
        list->setOffset({0, -200});
        strip->setOffset({-800, 0});
        wheel(notches);
        ticks(20);
        return Vec2{std::round(strip->offset().x + 800), std::round(list->offset().y + 200)};
    };
    EXPECT_EQ(turned({0, 1}), (Vec2{0, 100}));
    EXPECT_EQ(turned({1, 0}), (Vec2{-100, 0}));
    list->setDraggable(false);
    EXPECT_EQ(turned({0, 1}), (Vec2{-100, 0}));
}

TEST_F(Scrolling, ATimedScrollTakesItsTimeAndSaysSoEvenWithNoWayToGo) {
    auto* view = put<ScrollView>({100, 100}, Axis::horizontal);
    view->setInnerSize({500, 100});
    for (int round = 0; round < 2; ++round) {
        view->scrollToPercent({50, 0}, 0.2, round == 1);
        ticks(11);
        EXPECT_FALSE(view->atRest());
        Loop::tick();
        EXPECT_TRUE(view->atRest());
        EXPECT_EQ(view->offset().x, -200);
    }
    EXPECT_THAT(told, ElementsAre("moved", "at rest", "at rest"));
    EXPECT_EQ(view->percent().x, 50);
}

TEST_F(Scrolling, AnOffsetSetUnderAFingerLetsTheDragGoOnFromThere) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    down({50, 100});
    move({0, 50});
    view->setOffset({0, -700});
    EXPECT_TRUE(view->dragging());
    move({0, 30});
    EXPECT_EQ(view->offset().y, -670);
}

TEST_F(Scrolling, AHandlerThatScrollsAtTheEndOfADragReplacesTheFling) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    view->onScroll([&](Event event) {
        if (event == Event::dragEnded) view->scrollTo({0, -8000}, 0.2);
        heard(*view, event);
    });
    down({50, 100});
    for (int i = 0; i < 6; ++i) move({0, 20});
    up();
    untilRest(*view);
    EXPECT_EQ(view->offset().y, -8000);
    EXPECT_THAT(told, ElementsAre("moved", "drag began", "moved", "drag ended", "moved", "at rest"));
}

TEST_F(Scrolling, AViewTakenOutInTheMiddleComesBackInOrder) {
    auto* view = put<ScrollView>({100, 400});
    view->setInnerSize({100, 1000});
    view->setOffset({0, 0});
    down({50, 100});
    move({0, 200});
    Ref<Node> hold = view->detach();
    move({0, 10});
    ticks(3);
    root->addChild(hold);
    EXPECT_FALSE(view->dragging());
    untilRest(*view);
    EXPECT_EQ(view->offset().y, 0);
    view->scrollTo({0, -300}, 0.5);
    ticks(3);
    view->remove();
    root->addChild(hold);
    untilRest(*view);
    EXPECT_EQ(view->offset().y, -300);
}

TEST_F(Scrolling, HandlersMaySetOffsetsForEver) {
    auto* view = put<ScrollView>({100, 100});
    view->setInnerSize({100, 1000});
    int calls = 0;
    view->onScroll([&](Event) {
        ++calls;
        view->setOffset({0, view->offset().y == -10 ? -20.0 : -10.0});
    });
    view->setOffset({0, -500});
    EXPECT_LT(calls, 20);
}

TEST_F(Scrolling, WidgetsOfTheGameStandInTheContent) {
    auto* view = put<ScrollView>({100, 100});
    Node* card = view->add<Node>();
    card->setName("card");
    EXPECT_EQ(card->parent(), view->content());
    EXPECT_EQ(root->find("card"), card);
    EXPECT_EQ(view->child("card"), card);
    card->add<Node>()->setName("icon");
    view->setName("list");
    EXPECT_EQ(root->find("list/card/icon"), card->child("icon"));
    view->setInnerSize({100, 300});
    view->setOffset({0, -30});
    Ref<Node> copy = view->clone();
    EXPECT_TRUE(copy->find("card/icon"));
    EXPECT_EQ(dynamic_cast<ScrollView&>(*copy).offset().y, -30);
    EXPECT_EQ(copy->children().size(), view->children().size());
    view->removeChildren();
    EXPECT_EQ(view->child("card"), nullptr);
    EXPECT_TRUE(view->content()->isValid());
}

// --- Lists

namespace {
Ref<Node> box(double width, double height) {
    auto node = make<Node>();
    node->setSize({width, height});
    return node;
}
double topOf(const ScrollView& view, const Node& row) { return view.height() - view.offset().y - row.box().top(); }
}  // namespace

TEST_F(Scrolling, RowsStandOneBelowTheOther) {
    auto* list = put<ListView>({100, 200});
    list->setGap(5);
    list->setMargins(10, 20);
    for (int i = 0; i < 5; ++i) list->push(box(60, 50));
    EXPECT_EQ(list->innerSize(), (Size{100, 10 + 5 * 50 + 4 * 5 + 20}));
    EXPECT_EQ(topOf(*list, *list->row(0)), 10);
    EXPECT_EQ(topOf(*list, *list->row(3)), 10 + 3 * 55);
    EXPECT_EQ(list->row(0)->box().x, 20);

    list->setOffset({0, -60});
    double place = topOf(*list, *list->row(2));
    list->push(box(60, 50));  // rows appended do not move the view
    EXPECT_EQ(topOf(*list, *list->row(2)), place);

    list->row(1)->setVisible(false);
    Loop::tick();
    EXPECT_EQ(topOf(*list, *list->row(2)), place - 55);
    list->row(1)->setVisible(true);
    list->row(1)->setSize({60, 30});
    Loop::tick();
    EXPECT_EQ(topOf(*list, *list->row(2)), place - 20);

    Node* last = list->row(5);
    list->insert(box(60, 50), 0);
    EXPECT_EQ(list->row(6), last);
    list->row(0)->remove();
    list->row(0)->remove();
    EXPECT_EQ(list->count(), 5);
    EXPECT_EQ(list->row(4), last);
    EXPECT_EQ(list->row(5), nullptr);
    list->clear();
    EXPECT_EQ(list->count(), 0);
    EXPECT_EQ(list->offset(), (Vec2{0, 0}));
}

TEST_F(Scrolling, RowsFollowWhatIsShownAfterAPageOfThePhoneToo) {
    auto* list = put<ListView>({100, 300});
    for (int i = 0; i < 3; ++i) list->push(box(100, 50));
    Loop::openPage([](double) {});
    ticks(2);
    Loop::closePage();
    list->row(0)->setVisible(false);
    Loop::tick();
    EXPECT_EQ(list->row(1)->box().top(), 300);
}

TEST_F(Scrolling, ASidewaysListCountsFromTheLeft) {
    auto* list = put<ListView>({200, 100}, Axis::horizontal);
    list->setGap(10);
    for (int i = 0; i < 5; ++i) list->addChild(box(50, 50));  // as a layout does it
    Loop::tick();
    EXPECT_EQ(list->innerSize(), (Size{290, 100}));
    EXPECT_EQ(list->row(4)->box(), (Rect{240, 25, 50, 50}));
    EXPECT_EQ(list->minOffset().x, -90);
    Ref<Node> copy = list->clone();
    EXPECT_EQ(dynamic_cast<ListView&>(*copy).row(4)->box(), (Rect{240, 25, 50, 50}));
}

// --- Pages

TEST_F(Scrolling, ACopyOfPagesShowsTheSameOne) {
    auto* pages = put<PageView>({400, 300});
    for (int i = 0; i < 3; ++i) pages->addPage(box(300, 200));
    pages->showPage(2);
    Ref<PageView> copy(static_cast<PageView*>(pages->clone().get()));
    EXPECT_EQ(copy->page(), 2);
    EXPECT_EQ(copy->offset(), (Vec2{-800, 0}));
}

TEST_F(Scrolling, PagesTurnByFingerAndByCode) {
    auto* pages = put<PageView>({400, 300});
    std::vector<int> turned;
    pages->onPage([&](int page) { turned.push_back(page); });
    for (int i = 0; i < 3; ++i) pages->addPage(box(300, 200));
    EXPECT_EQ(pages->row(1)->box(), (Rect{450, 50, 300, 200}));
    auto swipe = [&](double by, int steps, int wait = 0) {
        down({200, 100});
        for (int i = 0; i < steps; ++i) move({by / steps, 0});
        ticks(wait);
        up();
    };
    struct Case {
        double by;
        int steps, wait, page;
    };
    for (Case c : {Case{-150, 10, 10, 0}, {-250, 10, 10, 1}, {-60, 3, 0, 2}, {-100, 3, 0, 2}, {60, 3, 0, 1}}) {
        swipe(c.by, c.steps, c.wait);
        EXPECT_EQ(pages->page(), c.page) << c.by;  // at once, while it still turns
        EXPECT_FALSE(pages->atRest());
        untilRest(*pages);
        EXPECT_EQ(pages->offset().x, -400 * c.page);
    }
    EXPECT_THAT(turned, ElementsAre(1, 2, 1));
    for (int notch : {1, -1}) {
        wheel({0, double(notch)});
        ticks(15);
        untilRest(*pages);
    }
    EXPECT_THAT(turned, ElementsAre(1, 2, 1, 2, 1));
    turned = {1, 2, 1};
    pages->turnTo(7);
    EXPECT_EQ(pages->page(), 2);
    pages->showPage(0);
    EXPECT_EQ(pages->offset().x, 0);
    EXPECT_THAT(turned, ElementsAre(1, 2, 1, 2, 0));
    pages->showPage(2);
    pages->setSize({500, 300});
    EXPECT_EQ(pages->offset().x, -1000);
}

// --- Tables

namespace {
struct Row : TableCell {
    int filled = 0;
};

struct Rows : TableView::Owner {
    explicit Rows(TableView* table, int count, Size cell = {100, 50}) : table(table), rows(count) {
        cellSize = cell;
        TableView::Owner::count = [this] { return rows; };
        TableView::Owner::cell = [this](int index) {
            Ref<TableCell> cell = this->table->dequeueCell();
            if (!cell) {
                cell = make<Row>();
                cell->add<Node>()->setName("label");
                ++made;
            }
            ++static_cast<Row&>(*cell).filled;
            ++filled;
            cell->setTag(index);
            return cell;
        };
    }
    TableView* table;
    int rows, made = 0, filled = 0;
};

std::vector<int> inView(const TableView& table) {
    std::vector<int> all;
    for (const auto& cell : table.cells()) {
        EXPECT_EQ(cell->index(), cell->tag());
        EXPECT_EQ(cell->parent(), table.content());
        all.push_back(cell->index());
    }
    return all;
}
}  // namespace

TEST_F(Scrolling, ATableBuildsTheCellsInViewAndUsesThemAgain) {
    auto* table = put<TableView>({100, 200});
    Rows rows(table, 10000);
    table->setOwner(rows);
    EXPECT_EQ(rows.filled, 0);
    table->reload();
    EXPECT_THAT(inView(*table), ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(moves, 1);
    EXPECT_EQ(table->offset().y, 200 - 500000);
    Ref<TableCell> first = table->cellAt(0);
    EXPECT_EQ(first->box(), (Rect{0, 500000 - 50, 100, 50}));

    table->setOffset({0, table->offset().y + 120});
    EXPECT_THAT(inView(*table), ElementsAre(2, 3, 4, 5, 6));
    EXPECT_EQ(table->cellAt(0), nullptr);
    for (int i = 0; i < 500; ++i) table->setOffset({0, table->offset().y + 77});
    EXPECT_LE(rows.made, 6);
    EXPECT_LT(rows.filled, 900);
    EXPECT_TRUE(first->child("label"));

    table->setOffset({0, 0});
    EXPECT_THAT(inView(*table), ElementsAre(9996, 9997, 9998, 9999));
    Ref<TableCell> spare = table->dequeueCell();
    ASSERT_TRUE(spare);
    EXPECT_EQ(spare->parent(), nullptr);
    EXPECT_TRUE(spare->isValid());
    rows.filled = 0;
    moves = 0;
    table->reload();
    EXPECT_EQ(rows.filled, 4);
    EXPECT_EQ(moves, 1);
}

TEST_F(Scrolling, CellsMayDifferInSize) {
    for (Axis axis : {Axis::vertical, Axis::horizontal}) {
        auto* table = put<TableView>({200, 200}, axis);
        Rows rows(table, 100);
        rows.size = [](int index) { return Size{10.0 + index, 10.0 + index}; };
        table->setOwner(rows);
        table->reload();
        bool upright = axis == Axis::vertical;
        double length = 100 * 10 + 99 * 50;
        EXPECT_EQ(upright ? table->innerSize().height : table->innerSize().width, length);
        table->setOffset(upright ? Vec2{0, 0} : Vec2{200 - length, 0});
        EXPECT_THAT(inView(*table), ElementsAre(98, 99));
        EXPECT_EQ(table->cellAt(98)->size(), (Size{108, 108}));
        Vec2 corner = table->localPoint(table->cellAt(98)->worldPoint({}));
        EXPECT_EQ(corner, upright ? (Vec2{0, 109}) : (Vec2{200 - 109 - 108, 0}));
    }
}

TEST_F(Scrolling, AShortTableStandsAtTheTopAndCanBePulled) {
    auto* table = put<TableView>({100, 200});
    Rows rows(table, 2);
    table->setOwner(rows);
    table->reload();
    EXPECT_EQ(table->offset().y, 100);
    table->setOffset({0, 0});
    EXPECT_EQ(table->offset().y, 100);
    EXPECT_EQ(table->percent().y, 0);
    down({50, 50});
    move({0, 30});
    EXPECT_GT(table->offset().y, 110);
    up();
    untilRest(*table);
    EXPECT_EQ(table->offset().y, 100);

    table->setSize({100, 90});
    EXPECT_EQ(table->offset().y, -10);
    EXPECT_THAT(inView(*table), ElementsAre(0, 1));

    auto* strip = put<TableView>({500, 100}, Axis::horizontal);
    Rows few(strip, 2);
    strip->setOwner(few);
    strip->reload();
    strip->setOffset({300, 0});
    EXPECT_EQ(strip->offset().x, 0);
}

TEST_F(Scrolling, AnEmptyTableTellsOfTheFingerAlone) {
    auto* table = put<TableView>({100, 200});
    Rows rows(table, 0);
    table->setOwner(rows);
    table->reload();
    down({50, 50});
    move({0, 60});
    ticks(6);
    up();
    untilRest(*table);
    EXPECT_THAT(told, ElementsAre("drag began", "drag ended", "at rest"));
    EXPECT_GT(offsets[1].y, 210);  // the offset of that moment, not of the way back
}

TEST_F(Scrolling, ATableReloadedUnderAFingerGoesOnFromTheTop) {
    auto* table = put<TableView>({100, 200});
    Rows rows(table, 50);
    table->setOwner(rows);
    table->reload();
    table->setOffset({0, -1000});
    down({50, 50});
    move({0, 60});
    Vec2 before = table->offset();
    rows.rows = 60;
    table->reload();
    EXPECT_EQ(table->offset().y, 200 - 3000);
    table->setOffset(before - Vec2{0, 500});  // ten more rows below
    move({0, 25});
    EXPECT_EQ(table->offset().y, before.y - 475);
}

TEST_F(Scrolling, ATapOnACellIsToldButNoDragAndNoButtonInside) {
    auto* table = put<TableView>({100, 200});
    std::vector<int> tapped;
    Rows rows(table, 500);
    rows.tapped = [&](TableCell* cell) { tapped.push_back(cell->index()); };
    table->setOwner(rows);
    table->reload();
    auto tap = [&](Vec2 at) {
        down(at);
        up();
    };
    tap({50, 120});
    tap({50, 250});  // outside
    EXPECT_THAT(tapped, ElementsAre(1));
    int clicks = 0;
    Node* button = table->cellAt(2)->add<Node>();
    button->setPosition({80, 25});
    button->setSize({20, 20});
    button->onClick([&] { ++clicks; });
    tap({80, 75});
    EXPECT_EQ(clicks, 1);
    down({80, 75});
    move({0, 30});
    up();
    EXPECT_EQ(clicks, 1);
    EXPECT_THAT(tapped, ElementsAre(1));
}

TEST_F(Scrolling, ASidewaysStripInAnUprightListTakesTheSidewaysDrags) {
    auto* list = put<ListView>({400, 300});
    for (int i = 0; i < 10; ++i) list->push(make<ScrollView>(Axis::horizontal));
    for (int i = 0; i < 10; ++i) list->row(i)->setSize({400, 100});
    auto* strip = static_cast<ScrollView*>(list->row(3));
    strip->setInnerSize({1000, 100});
    list->arrange();
    auto dragged = [&](Vec2 by) {
        list->setOffset({0, -500});
        strip->setOffset({-100, 0});
        down({200, 150});
        move(by);
        ticks(6);
        up();
        return Vec2{strip->offset().x + 100, list->offset().y + 500};
    };
    EXPECT_EQ(dragged({-50, 20}), (Vec2{-50, 0}));
    EXPECT_EQ(dragged({-20, 50}), (Vec2{0, 50}));
    strip->setDraggable(false);
    EXPECT_EQ(dragged({-50, 20}), (Vec2{0, 20}));
}

TEST_F(Scrolling, TheOwnerMayDoAnythingWhileItIsAsked) {
    struct Case {
        const char* name;
        std::function<void(TableView&, Rows&)> act;
        std::function<void(TableView&)> check;
    };
    for (const Case& c : {
             Case{"scrolls",
                  [](auto&table, auto&) {
                      table.setOffset({0, -1000});
                  },
                  [](auto&table) { EXPECT_EQ(table.offset().y, -1000); }},
             Case{"reloads", [](auto&table, auto&) { table.reload(); },
                  [](auto&table) { EXPECT_EQ(table.offset().y, table.minOffset().y); }},
             Case{"loses rows",
                  [](auto&table, auto&rows) {
                      if (std::exchange(rows.rows, 1) != 1) table.reload();
                  },
                  [](auto&table) { EXPECT_THAT(inView(table), ElementsAre(0)); }},
             Case{"throws", [](auto&, auto&) { throw std::runtime_error("no picture"); },
                  [](auto&table) { EXPECT_EQ(table.cells().size(), 4); }},
             Case{"changes the owner", [](auto&table, auto&) { table.setOwner({}); },
                  [](auto&table) { EXPECT_EQ(table.innerSize().height, 2500); }},
             Case{"removes the table", [](auto&table, auto&) { table.remove(); },
                  [](auto&table) { EXPECT_FALSE(table.there()); }},
         }) {
        SCOPED_TRACE(c.name);
        Ref<TableView> table = put<TableView>({100, 200});
        Rows rows(table, 50);
        table->setOwner(rows);
        table->reload();
        rows.cell = [&, cell = rows.cell](int index) {
            c.act(*table, rows);
            return cell(index);
        };
        table->setOwner(rows);
        table->setOffset({0, -300});
        Loop::tick();
        c.check(*table);
    }
}

TEST_F(Scrolling, AHandlerThatReloadsAtEachReportComesToAnEnd) {
    auto* table = put<TableView>({100, 200});
    Rows rows(table, 50);
    table->setOwner(rows);
    int reports = 0;
    table->onScroll([&](Event) {
        ++reports;
        table->reload();
        table->setOffset({0, -300});
    });
    table->reload();
    EXPECT_LT(reports, 300);
    EXPECT_THAT(inView(*table), ElementsAre(40, 41, 42, 43));
}
