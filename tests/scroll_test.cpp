// Tests scroll views, lists, pages and tables, moved by finger, mouse wheel and code.
#include <gmock/gmock.h>

#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::Pair;

namespace {
using Event = ScrollView::Event;

// Fixture that drives scroll views with simulated touches and wheel notches, and logs what they
// report. The input helpers down, move, up and wheel each send one input and then run one tick, so
// a test controls speed by how many ticks pass between inputs. The logs are shared by all views of
// a test, so tests clear them once their setup is done.
class Scrolling : public OnStage {
protected:
    template <class T, class... Args>
    T* addView(Size size, Args&&... args) {
        T* view = root->add<T>(std::forward<Args>(args)...);
        view->setAnchor({0, 0});
        view->setSize(size);
        // Attached last, so what the view reports while it is built and sized is not logged. A
        // later setInnerSize is logged, which is why several tests clear the logs after it. A test
        // that calls onScroll itself replaces this handler and must call record on its own.
        view->onScroll([this, view](Event event) { record(*view, event); });
        return view;
    }
    void record(ScrollView& view, Event event) {
        // Indexed by the value of the event, so the order must match the order of the enumerators
        // of ScrollView::Event.
        static const char* const names[]{"moved", "drag began", "drag ended", "at rest"};
        if (event == Event::moved) ++moves;
        if (event != Event::moved || events.empty() || events.back() != "moved") events.push_back(names[int(event)]);
        offsets.push_back(view.offset());
    }

    // Moves one finger. Each call takes one tick.
    void down(Vec2 at) { finger(TouchPhase::began, at); }
    // Relative to the last touch point, so moves add up: {3, 6} and then {0, 5} leave the finger
    // {3, 11} from where it went down.
    void move(Vec2 by) { finger(TouchPhase::moved, point + by); }
    void up() { finger(TouchPhase::ended, point); }
    void finger(TouchPhase phase, Vec2 at) {
        point = at;
        Input::touch(0, phase, at);
        Loop::tick();
    }
    void wheel(Vec2 notches) {
        // Puts the pointer over the view first, since the notches go to what lies under it.
        Input::hover(Vec2{50, 50});
        Input::wheel(notches);
        Loop::tick();
    }
    // Returns the number of ticks it took. The limit of 1000 makes a view that never comes to rest
    // fail its test instead of hanging it.
    int waitForRest(ScrollView& view) {
        int count = 0;
        for (; !view.atRest() && count < 1000; ++count) Loop::tick();
        return count;
    }

    std::vector<std::string> events;  // several moves in a row are one entry
    // One entry per report, including repeated moves, so an index here fits the same index in
    // events only as long as no moves follow each other.
    std::vector<Vec2> offsets;
    int moves = 0;
    Vec2 point;
};
}  // namespace

TEST_F(Scrolling, RowsOutsideTheViewCannotBeTapped) {
    ScrollView* list = addView<ScrollView>({100, 100}, Axis::vertical);
    list->setInnerSize({100, 500});
    Node* row = list->add<Node>();
    row->setSize({100, 40});
    row->setPosition({50, 480});
    int taps = 0;
    row->onClick([&] { ++taps; });
    // The row's position shows at 480 - 400 = 80, and then at 480 - 360 = 120. The second tap
    // would hit the row too, but it is above the view's height of 100, so the count stays at 1.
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
        Vec2 requested, expected, percent;
    };
    for (const Case& c : {
             Case{Axis::vertical, {100, 500}, {0, -150}, {0, -150}, {0, 62.5}},
             Case{Axis::vertical, {100, 500}, {0, -1000}, {0, -400}, {0, 0}},
             Case{Axis::vertical, {100, 500}, {-50, 30}, {0, 0}, {0, 100}},
             Case{Axis::vertical, {50, 50}, {0, 30}, {0, 0}, {0, 0}},  // everything is in view
             Case{Axis::horizontal, {300, 100}, {-50, 0}, {-50, 0}, {25, 0}},
             Case{Axis::horizontal, {300, 100}, {-500, 0}, {-200, 0}, {100, 0}},
             Case{Axis::both, {300, 200}, {-1, -1}, {-1, -1}, {0.5, 99}},
             Case{Axis::vertical, {100, 500}, {0, std::nan("")}, {0, -400}, {0, 0}},
         }) {
        auto* view = addView<ScrollView>({100, 100}, c.axis);
        view->setInnerSize(c.inner);
        view->setOffset(c.requested);
        EXPECT_EQ(view->offset(), c.expected) << c.requested.x << " " << c.requested.y;
        EXPECT_EQ(view->percent(), c.percent) << c.requested.x << " " << c.requested.y;
        // Going back from the percentage must give the same offset, also where there is nothing to
        // scroll and the percentage is 0.
        view->setPercent(c.percent);
        EXPECT_EQ(view->offset(), c.expected);
    }
}

TEST_F(Scrolling, ANewInnerSizeKeepsTheTopOrTheOffset) {
    auto* view = addView<ScrollView>({100, 100});
    view->setInnerSize({100, 300});
    EXPECT_EQ(view->offset().y, -200);  // new content starts at its top
    // The view was at the top, so it stays at the top: 100 - 500 = -400. If the old offset were
    // kept, the view would show the middle of the content.
    view->setInnerSize({100, 500});
    EXPECT_EQ(view->offset().y, -400);
    view->setOffset({0, -50});
    // The offset of -50 is not the top, so it is kept although the content grows.
    view->setInnerSize({100, 700});
    EXPECT_EQ(view->offset().y, -50);
    // The lowest offset is now 100 - 120 = -20, so -50 is out of range and moves to the nearest
    // valid offset.
    view->setInnerSize({100, 120});
    EXPECT_EQ(view->offset().y, -20);
    view->setSize({100, 110});  // a higher view keeps its top edge
    EXPECT_EQ(view->offset().y, -10);
}

TEST_F(Scrolling, ContentFollowsTheFinger) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    view->setOffset({0, -800});
    moves = 0;
    events.clear();
    offsets.clear();
    down({50, 100});
    // Six points along the scroll axis are too few to begin a drag, so that a slightly shaky tap
    // remains a tap.
    move({3, 6});
    EXPECT_EQ(moves, 0);
    move({0, 5});
    // Once the drag begins, the whole way since the touch counts, including the part before the
    // threshold: -800 + 6 + 5 = -789. The sideways part is dropped, as the view scrolls
    // vertically.
    EXPECT_EQ(view->offset(), (Vec2{0, -789}));
    EXPECT_TRUE(view->dragging());
    move({0, 100});
    move({0, -61});
    EXPECT_EQ(view->offset(), (Vec2{0, -750}));
    ticks(10);
    up();  // after a rest, there is no fling
    EXPECT_THAT(events, ElementsAre("drag began", "moved", "drag ended", "at rest"));
    EXPECT_EQ(offsets.front().y, -800);  // reported before the content follows
    EXPECT_EQ(view->offset(), (Vec2{0, -750}));
    EXPECT_TRUE(view->atRest());
}

TEST_F(Scrolling, ContentOfAScaledViewFollowsTheFinger) {
    auto* view = addView<ScrollView>({100, 400}, Axis::both);
    view->setInnerSize({1000, 2000});
    view->setOffset({-300, -800});
    view->setScale(0.5);
    down({10, 10});
    move({20, 30});
    // At half scale, a point on the screen is two points of the content, so a move of {20, 30}
    // scrolls by {40, 60}.
    EXPECT_EQ(view->offset(), (Vec2{-260, -740}));
}

TEST_F(Scrolling, FlingsSlowDownAndAlwaysEndAtTheSameOffset) {
    double endOffsets[2];
    for (double& endOffset : endOffsets) {
        auto* view = addView<ScrollView>({100, 400});
        view->setInnerSize({100, 9000});
        events.clear();
        down({50, 100});
        for (int i = 0; i < 6; ++i) move({0, 20});
        up();
        // The huge first step lets the first comparison pass, as there is no earlier step to
        // compare with.
        double before = view->offset().y, lastStep = 1e9;
        while (!view->atRest()) {
            Loop::tick();
            double now = view->offset().y;
            // Slower and slower, except for the last step, which ends at a whole point.
            EXPECT_LE(now - before, lastStep + 0.5);
            EXPECT_GE(now, before - 0.5);
            lastStep = now - before;
            before = now;
        }
        endOffset = before;
        EXPECT_THAT(events, ElementsAre("drag began", "moved", "drag ended", "moved", "at rest"));
        // Takes the view away so that the second round starts from the same scene and its touches
        // reach the new view.
        view->remove();
    }
    // Compared exactly on purpose: the same swipe must give the same end, not just a similar one.
    EXPECT_EQ(endOffsets[0], endOffsets[1]);
    // The content starts at 400 - 9000 = -8600 and the finger moves it by 120, so the fling itself
    // must add more than 300.
    EXPECT_GT(endOffsets[0], -8600 + 120 + 300);
    EXPECT_EQ(endOffsets[0], std::round(endOffsets[0]));
}

TEST_F(Scrolling, ContentPulledPastAnEndResistsAndSpringsBack) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 1000});
    view->setOffset({0, 0});
    down({50, 100});
    move({0, 100});
    double first = view->offset().y;
    move({0, 100});
    double second = view->offset().y;
    EXPECT_GT(first, 30);
    EXPECT_LT(first, 60);
    // The further the content is pulled, the less it follows: the second 100 points of the finger
    // move it less than the first 100.
    EXPECT_LT(second - first, first);
    move({0, -250});  // the finger holds the same point of the content as before
    // The finger is now at 100 + 100 - 250 = -50 from its start. The resistance is worked out from
    // this total and not added up move by move, otherwise the content would slip under the finger
    // on the way back.
    EXPECT_NEAR(view->offset().y, -50, 1e-9);
    move({0, 250});
    // The finger rests before it lifts, so that only the spring moves the content and no fling
    // adds to it.
    ticks(6);
    up();
    EXPECT_LT(waitForRest(*view), 60);
    EXPECT_EQ(view->offset().y, 0);

    view->setBounce(false);
    down({50, 100});
    move({0, 100});
    EXPECT_EQ(view->offset().y, 0);
    // Without bounce, the 100 points past the end are forgotten. If they counted, the finger would
    // have to go back 100 points before the content moved.
    move({0, -10});  // turning back moves the content at once
    EXPECT_EQ(view->offset().y, -10);
}

TEST_F(Scrolling, TouchesStopAGlide) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    down({50, 100});
    for (int i = 0; i < 6; ++i) move({0, 20});
    up();
    ticks(5);
    down({50, 100});
    double stopped = view->offset().y;
    ticks(20);
    EXPECT_EQ(view->offset().y, stopped);
    // The finger still holds the content, so the view is not at rest although nothing moves. Rest
    // is reported when the finger lifts, without a drag having begun.
    EXPECT_FALSE(view->atRest());
    EXPECT_EQ(events.back(), "moved");
    up();
    EXPECT_EQ(events.back(), "at rest");
}

// The view is 400 high, so a notch is worth 100 points. Notches add to the offset that the view is
// heading for and not to the one it shows, so a second notch during the first scroll still gives
// 200 in total.
TEST_F(Scrolling, MouseWheelScrollsAQuarterOfTheViewPerNotch) {
    Input::hover(Vec2{50, 50});
    struct Case {
        const char* name;
        std::vector<double> notches;  // 0: waits for one tick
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
        auto* view = addView<ScrollView>({100, 400});
        view->setInnerSize({100, 2000});
        view->setOffset({0, c.from});
        for (double notches : c.notches) {
            if (notches == 0) Loop::tick();
            else Input::wheel({0, notches});
        }
        // Long enough for the drag that the wheel starts to end by itself, as there is no finger
        // to lift.
        ticks(16);
        EXPECT_FALSE(view->dragging()) << c.name;
        waitForRest(*view);
        EXPECT_NEAR(view->offset().y, c.to, 1) << c.name;
    }
}

TEST_F(Scrolling, MouseWheelPullsALittlePastAnEnd) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    view->setOffset({0, 0});
    double maxOffset = 0;
    // One notch in every tick keeps pushing against the end. The pull has to stay small however
    // long this goes on.
    for (int i = 0; i < 30; ++i) {
        wheel({0, 1});
        maxOffset = std::max(maxOffset, view->offset().y);
    }
    EXPECT_GT(maxOffset, 10);
    EXPECT_LT(maxOffset, 25);
    waitForRest(*view);
    EXPECT_EQ(view->offset().y, 0);

    // The content is now exactly as high as the view. The wheel then does not even begin a drag,
    // whereas a finger can still pull a table whose rows all fit.
    view->setInnerSize({100, 400});
    events.clear();
    wheel({0, 1});
    ticks(20);
    EXPECT_THAT(events, ElementsAre());  // everything is in view
}

TEST_F(Scrolling, MouseWheelSplitsLongDistancesIntoSeveralDrags) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    // A notch every eight ticks comes too soon to end a drag each time. The whole way of 20 * 100
    // = 2000 points therefore has to be cut into drags by its length, and no notch may get lost at
    // a cut.
    for (int i = 0; i < 20; ++i) {
        wheel({0, 1});
        ticks(7);
    }
    ticks(15);
    EXPECT_NEAR(view->offset().y, -8600 + 2000, 1);
    EXPECT_EQ(std::ranges::count(events, "drag ended"), 3);
}

TEST_F(Scrolling, MouseWheelScrollsSidewaysIfNothingScrollsVertically) {
    auto* list = addView<ListView>({400, 400});
    for (int i = 0; i < 10; ++i) list->push(make<ScrollView>(Axis::horizontal));
    for (int i = 0; i < 10; ++i) list->row(i)->setSize({400, 100});
    // Places the rows at once with their new sizes, without waiting for a tick.
    list->arrange();
    // At a list offset of -200, row 7 covers the lowest 100 points of the view, so the pointer at
    // {50, 50} is over it.
    auto* strip = static_cast<ScrollView*>(list->row(7));
    strip->setInnerSize({2000, 100});
    // Resets both views before the notches, so the calls don't depend on each other. The result is
    // how far the strip and the list moved, rounded because a wheel scroll may end slightly off.
    auto scrolledBy = [&](Vec2 notches) {
        list->setOffset({0, -200});
        strip->setOffset({-800, 0});
        wheel(notches);
        ticks(20);
        return Vec2{std::round(strip->offset().x + 800), std::round(list->offset().y + 200)};
    };
    EXPECT_EQ(scrolledBy({0, 1}), (Vec2{0, 100}));
    EXPECT_EQ(scrolledBy({1, 0}), (Vec2{-100, 0}));
    // With the list out of the way, the vertical notch goes to the strip and has the effect of the
    // sideways notch before.
    list->setDraggable(false);
    EXPECT_EQ(scrolledBy({0, 1}), (Vec2{-100, 0}));
}

TEST_F(Scrolling, TimedScrollsTakeTheirTimeAndReportRestEvenWithoutMoving) {
    auto* view = addView<ScrollView>({100, 100}, Axis::horizontal);
    view->setInnerSize({500, 100});
    // The second round starts where the first one ended. It has no way to go but still takes its
    // full time, so that code waiting for the report of rest works in both cases.
    for (int round = 0; round < 2; ++round) {
        view->scrollToPercent({50, 0}, 0.2, round == 1);
        // 0.2 seconds are 12 ticks of a sixtieth of a second, so the view must still be busy after
        // 11.
        ticks(11);
        EXPECT_FALSE(view->atRest());
        Loop::tick();
        EXPECT_TRUE(view->atRest());
        EXPECT_EQ(view->offset().x, -200);
    }
    EXPECT_THAT(events, ElementsAre("moved", "at rest", "at rest"));
    EXPECT_EQ(view->percent().x, 50);
}

TEST_F(Scrolling, DragsContinueFromAnOffsetSetByCode) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 2000});
    down({50, 100});
    move({0, 50});
    view->setOffset({0, -700});
    EXPECT_TRUE(view->dragging());
    // Counts from the offset set by code: -700 + 30. Measured from the start of the drag, the
    // content would jump back to -1600 + 80.
    move({0, 30});
    EXPECT_EQ(view->offset().y, -670);
}

TEST_F(Scrolling, ScrollingInTheDragEndedHandlerReplacesTheFling) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 9000});
    // Replaces the handler of addView, so it records the events itself. The first "moved" in the
    // log is from setInnerSize, which still reported to the old handler.
    view->onScroll([&](Event event) {
        if (event == Event::dragEnded) view->scrollTo({0, -8000}, 0.2);
        record(*view, event);
    });
    down({50, 100});
    for (int i = 0; i < 6; ++i) move({0, 20});
    up();
    waitForRest(*view);
    EXPECT_EQ(view->offset().y, -8000);
    EXPECT_THAT(events, ElementsAre("moved", "drag began", "moved", "drag ended", "moved", "at rest"));
}

TEST_F(Scrolling, ViewsDetachedWhileMovingFinishWhenAddedAgain) {
    auto* view = addView<ScrollView>({100, 400});
    view->setInnerSize({100, 1000});
    view->setOffset({0, 0});
    down({50, 100});
    move({0, 200});
    // The reference keeps the view alive while it has no parent. The content is past its end at
    // this point, and the finger moves on without the view.
    Ref<Node> detached = view->detach();
    move({0, 10});
    ticks(3);
    root->addChild(detached);
    // The drag is over, but the content still has to spring back to its end once the view is in
    // the scene again.
    EXPECT_FALSE(view->dragging());
    waitForRest(*view);
    EXPECT_EQ(view->offset().y, 0);
    view->scrollTo({0, -300}, 0.5);
    ticks(3);
    view->remove();
    // The timed scroll was cut off after 3 of its 30 ticks and must still reach its target.
    root->addChild(detached);
    waitForRest(*view);
    EXPECT_EQ(view->offset().y, -300);
}

TEST_F(Scrolling, HandlersThatAlwaysScrollDoNotRecurseForEver) {
    auto* view = addView<ScrollView>({100, 100});
    view->setInnerSize({100, 1000});
    int calls = 0;
    view->onScroll([&](Event) {
        ++calls;
        // Switches between two offsets, so each call is a real change and causes another report.
        // Setting the same offset again would not test the limit.
        view->setOffset({0, view->offset().y == -10 ? -20.0 : -10.0});
    });
    view->setOffset({0, -500});
    EXPECT_LT(calls, 20);
}

TEST_F(Scrolling, AddedChildrenBelongToTheContent) {
    auto* view = addView<ScrollView>({100, 100});
    Node* card = view->add<Node>();
    card->setName("card");
    EXPECT_EQ(card->parent(), view->content());
    EXPECT_EQ(root->find("card"), card);
    EXPECT_EQ(view->child("card"), card);
    card->add<Node>()->setName("icon");
    view->setName("list");
    // The path leaves out the content node between the list and the card, so layouts need not know
    // about it.
    EXPECT_EQ(root->find("list/card/icon"), card->child("icon"));
    view->setInnerSize({100, 300});
    view->setOffset({0, -30});
    Ref<Node> copy = view->clone();
    EXPECT_TRUE(copy->find("card/icon"));
    EXPECT_EQ(dynamic_cast<ScrollView&>(*copy).offset().y, -30);
    // A clone has a content node of its own. Copying the old one in as a further child would make
    // this number differ.
    EXPECT_EQ(copy->children().size(), view->children().size());
    view->removeChildren();
    EXPECT_EQ(view->child("card"), nullptr);
    // Only the content's children go. The content node itself must survive, as the view can't work
    // without it.
    EXPECT_TRUE(view->content()->isValid());
}

// --- Lists

namespace {
Ref<Node> makeRow(double width, double height) {
    auto node = make<Node>();
    node->setSize({width, height});
    return node;
}
// The row's top edge is at offset + top in the view, measured from below, so the distance from
// above is the height minus both. It stays the same as long as the row doesn't move on the screen.
double distanceFromTop(const ScrollView& view, const Node& row) {
    return view.height() - view.offset().y - row.box().top();
}
}  // namespace

TEST_F(Scrolling, ListsPlaceRowsBelowEachOther) {
    auto* list = addView<ListView>({100, 200});
    list->setGap(5);
    list->setMargins(10, 20);
    for (int i = 0; i < 5; ++i) list->push(makeRow(60, 50));
    // The first margin is above the rows and the second below them. The x of 20 further down is
    // not a margin: it comes from centering 60 points in 100.
    EXPECT_EQ(list->innerSize(), (Size{100, 10 + 5 * 50 + 4 * 5 + 20}));
    EXPECT_EQ(distanceFromTop(*list, *list->row(0)), 10);
    EXPECT_EQ(distanceFromTop(*list, *list->row(3)), 10 + 3 * 55);
    EXPECT_EQ(list->row(0)->box().x, 20);

    list->setOffset({0, -60});
    double distance = distanceFromTop(*list, *list->row(2));
    list->push(makeRow(60, 50));  // appending a row doesn't move the view
    EXPECT_EQ(distanceFromTop(*list, *list->row(2)), distance);

    list->row(1)->setVisible(false);
    Loop::tick();
    // A hidden row gives up its gap as well as its height: 50 + 5. The change is made in the next
    // tick, hence the tick before.
    EXPECT_EQ(distanceFromTop(*list, *list->row(2)), distance - 55);
    list->row(1)->setVisible(true);
    list->row(1)->setSize({60, 30});
    Loop::tick();
    EXPECT_EQ(distanceFromTop(*list, *list->row(2)), distance - 20);

    Node* last = list->row(5);
    list->insert(makeRow(60, 50), 0);
    EXPECT_EQ(list->row(6), last);
    // Removes the inserted row and then the original first one, so 7 rows become 5 and the last
    // one goes from index 6 to 4. The count is right without a tick.
    list->row(0)->remove();
    list->row(0)->remove();
    EXPECT_EQ(list->count(), 5);
    EXPECT_EQ(list->row(4), last);
    EXPECT_EQ(list->row(5), nullptr);
    list->clear();
    EXPECT_EQ(list->count(), 0);
    EXPECT_EQ(list->offset(), (Vec2{0, 0}));
}

TEST_F(Scrolling, ListsStillUpdateAfterAPageOfThePhone) {
    auto* list = addView<ListView>({100, 300});
    for (int i = 0; i < 3; ++i) list->push(makeRow(100, 50));
    // Ticks pass while the page is open. The list must still notice a change made after it closes.
    Loop::openPage([](double) {});
    ticks(2);
    Loop::closePage();
    list->row(0)->setVisible(false);
    Loop::tick();
    // Row 1 moves up into the place of the hidden row. The rows need less than the view's height,
    // yet they hang from its top at 300.
    EXPECT_EQ(list->row(1)->box().top(), 300);
}

TEST_F(Scrolling, HorizontalListsStartAtTheLeft) {
    auto* list = addView<ListView>({200, 100}, Axis::horizontal);
    list->setGap(10);
    for (int i = 0; i < 5; ++i) list->addChild(makeRow(50, 50));  // as layouts do
    Loop::tick();
    EXPECT_EQ(list->innerSize(), (Size{290, 100}));
    // Four rows of 50 and four gaps of 10 come before it, and (100 - 50) / 2 = 25 centers it
    // across the list.
    EXPECT_EQ(list->row(4)->box(), (Rect{240, 25, 50, 50}));
    EXPECT_EQ(list->minOffset().x, -90);
    Ref<Node> copy = list->clone();
    EXPECT_EQ(dynamic_cast<ListView&>(*copy).row(4)->box(), (Rect{240, 25, 50, 50}));
}

// --- Pages

TEST_F(Scrolling, ClonedPageViewsShowTheSamePage) {
    auto* pages = addView<PageView>({400, 300});
    for (int i = 0; i < 3; ++i) pages->addPage(makeRow(300, 200));
    pages->showPage(2);
    Ref<PageView> copy(static_cast<PageView*>(pages->clone().get()));
    EXPECT_EQ(copy->page(), 2);
    // Page 2 begins at 2 * 400. The clone has to be there at once, without a tick.
    EXPECT_EQ(copy->offset(), (Vec2{-800, 0}));
}

TEST_F(Scrolling, PagesTurnByFingerAndByCode) {
    auto* pages = addView<PageView>({400, 300});
    std::vector<int> shownPages;
    pages->onPage([&](int page) { shownPages.push_back(page); });
    for (int i = 0; i < 3; ++i) pages->addPage(makeRow(300, 200));
    // Each page has a slot as large as the view and is centered in it: 400 + (400 - 300) / 2 =
    // 450.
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
    // After a wait, the distance decides: 150 of 400 is less than half and turns back, 250 turns
    // the page. Without a wait, the speed decides, so 60 points are enough. The fourth swipe goes
    // past the last page and stays there.
    for (Case c : {Case{-150, 10, 10, 0}, {-250, 10, 10, 1}, {-60, 3, 0, 2}, {-100, 3, 0, 2}, {60, 3, 0, 1}}) {
        swipe(c.by, c.steps, c.wait);
        // The page is known as soon as the finger lifts, while the view is still moving toward it.
        EXPECT_EQ(pages->page(), c.page) << c.by;
        EXPECT_FALSE(pages->atRest());
        waitForRest(*pages);
        EXPECT_EQ(pages->offset().x, -400 * c.page);
    }
    // Two of the five swipes end on the page they started from and are not reported.
    EXPECT_THAT(shownPages, ElementsAre(1, 2, 1));
    for (int notch : {1, -1}) {
        wheel({0, double(notch)});
        ticks(15);
        waitForRest(*pages);
    }
    EXPECT_THAT(shownPages, ElementsAre(1, 2, 1, 2, 1));
    shownPages = {1, 2, 1};
    // Page numbers past the end lead to the last page. The jump to page 0 then interrupts this
    // turn before it has moved.
    pages->turnTo(7);
    EXPECT_EQ(pages->page(), 2);
    pages->showPage(0);
    EXPECT_EQ(pages->offset().x, 0);
    EXPECT_THAT(shownPages, ElementsAre(1, 2, 1, 2, 0));
    pages->showPage(2);
    pages->setSize({500, 300});
    // The offset follows the new width, 2 * 500, so that the same page stays in view.
    EXPECT_EQ(pages->offset().x, -1000);
}

// --- Tables

namespace {
// Counts the cells that it creates and fills.
struct TestRows : TableView::Owner {
    explicit TestRows(TableView* table, int count, Size cell = {100, 50}) : table(table), rows(count) {
        cellSize = cell;
        // The parameters count and cell hide the members of the same name, hence the qualified
        // names. The callbacks hold this, so a copied TestRows would still use the original's rows
        // and counters.
        TableView::Owner::count = [this] { return rows; };
        TableView::Owner::cell = [this](int index) {
            Ref<TableCell> cell = this->table->dequeueCell();
            if (!cell) {
                cell = make<TableCell>();
                cell->add<Node>()->setName("label");
                ++created;
            }
            ++filled;
            // The tag shows which row the cell was last filled for. rowsInView compares it with
            // the index, which reveals a reused cell that was not filled again.
            cell->setTag(index);
            return cell;
        };
    }
    TableView* table;
    // Read anew at each call of the count callback, so a test changes the number of rows here and
    // then reloads the table.
    int rows, created = 0, filled = 0;
};

// Returns the indexes of the rows in view.
std::vector<int> rowsInView(const TableView& table) {
    std::vector<int> indexes;
    for (const auto& cell : table.cells()) {
        EXPECT_EQ(cell->index(), cell->tag());
        EXPECT_EQ(cell->parent(), table.content());
        indexes.push_back(cell->index());
    }
    return indexes;
}
}  // namespace

TEST_F(Scrolling, TablesCreateOnlyTheCellsInViewAndReuseThem) {
    auto* table = addView<TableView>({100, 200});
    TestRows rows(table, 10000);
    table->setOwner(rows);
    EXPECT_EQ(rows.filled, 0);
    table->reload();
    EXPECT_THAT(rowsInView(*table), ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(moves, 1);
    EXPECT_EQ(table->offset().y, 200 - 500000);
    Ref<TableCell> first = table->cellAt(0);
    EXPECT_EQ(first->box(), (Rect{0, 500000 - 50, 100, 50}));

    table->setOffset({0, table->offset().y + 120});
    // The view now spans 120 to 320 points from the top. Row 2 ends at 150 and row 6 begins at
    // 300, so both are partly in view.
    EXPECT_THAT(rowsInView(*table), ElementsAre(2, 3, 4, 5, 6));
    EXPECT_EQ(table->cellAt(0), nullptr);
    // Scrolls by 38500 points, or 770 rows. The limits below mean that a row is filled about once
    // when it comes into view, not at every step, and that the same few cells serve all of them.
    for (int i = 0; i < 500; ++i) table->setOffset({0, table->offset().y + 77});
    EXPECT_LE(rows.created, 6);
    EXPECT_LT(rows.filled, 900);
    EXPECT_TRUE(first->child("label"));

    table->setOffset({0, 0});
    EXPECT_THAT(rowsInView(*table), ElementsAre(9996, 9997, 9998, 9999));
    Ref<TableCell> spare = table->dequeueCell();
    ASSERT_TRUE(spare);
    EXPECT_EQ(spare->parent(), nullptr);
    EXPECT_TRUE(spare->isValid());
    rows.filled = 0;
    moves = 0;
    table->reload();
    EXPECT_EQ(rows.filled, 4);
    // Reloading goes back from the bottom to the top and reports that as a single move.
    EXPECT_EQ(moves, 1);
}

TEST_F(Scrolling, TableCellsMayDifferInSize) {
    for (Axis axis : {Axis::vertical, Axis::horizontal}) {
        auto* table = addView<TableView>({200, 200}, axis);
        TestRows rows(table, 100);
        rows.size = [](int index) { return Size{10.0 + index, 10.0 + index}; };
        table->setOwner(rows);
        table->reload();
        bool upright = axis == Axis::vertical;
        // The sizes are 10 to 109, and the numbers 0 to 99 add up to 99 * 50, so the length is
        // 5950.
        double length = 100 * 10 + 99 * 50;
        EXPECT_EQ(upright ? table->innerSize().height : table->innerSize().width, length);
        table->setOffset(upright ? Vec2{0, 0} : Vec2{200 - length, 0});
        // The last two cells are 109 and 108 long, which together fill the 200 points of the view.
        EXPECT_THAT(rowsInView(*table), ElementsAre(98, 99));
        EXPECT_EQ(table->cellAt(98)->size(), (Size{108, 108}));
        Vec2 corner = table->localPoint(table->cellAt(98)->worldPoint({}));
        EXPECT_EQ(corner, upright ? (Vec2{0, 109}) : (Vec2{200 - 109 - 108, 0}));
    }
}

TEST_F(Scrolling, ShortTablesStayAtTheTopAndCanBePulled) {
    auto* table = addView<TableView>({100, 200});
    TestRows rows(table, 2);
    table->setOwner(rows);
    table->reload();
    // The rows are 100 high in a view of 200, so the content is lifted by 100 to start at the top.
    // This is the only offset at rest, so setting 0 leads back to it.
    EXPECT_EQ(table->offset().y, 100);
    table->setOffset({0, 0});
    EXPECT_EQ(table->offset().y, 100);
    EXPECT_EQ(table->percent().y, 0);
    down({50, 50});
    move({0, 30});
    EXPECT_GT(table->offset().y, 110);
    up();
    waitForRest(*table);
    EXPECT_EQ(table->offset().y, 100);

    table->setSize({100, 90});
    EXPECT_EQ(table->offset().y, -10);
    EXPECT_THAT(rowsInView(*table), ElementsAre(0, 1));

    auto* strip = addView<TableView>({500, 100}, Axis::horizontal);
    TestRows few(strip, 2);
    strip->setOwner(few);
    strip->reload();
    strip->setOffset({300, 0});
    // Horizontal content that is too short needs no shift, as it starts at the left, where the
    // offset is 0.
    EXPECT_EQ(strip->offset().x, 0);
}

TEST_F(Scrolling, EmptyTablesReportDragsButNoMoves) {
    auto* table = addView<TableView>({100, 200});
    TestRows rows(table, 0);
    table->setOwner(rows);
    table->reload();
    down({50, 50});
    move({0, 60});
    ticks(6);
    up();
    waitForRest(*table);
    EXPECT_THAT(events, ElementsAre("drag began", "drag ended", "at rest"));
    // Without moves in the log, the indexes of both lists agree, and 1 is the end of the drag. The
    // offset at rest is 200 here, the full height of the view.
    EXPECT_GT(offsets[1].y, 210);  // at the end of the drag, before it springs back
}

TEST_F(Scrolling, TablesReloadedDuringADragContinueFromTheTop) {
    auto* table = addView<TableView>({100, 200});
    TestRows rows(table, 50);
    table->setOwner(rows);
    table->reload();
    table->setOffset({0, -1000});
    down({50, 50});
    move({0, 60});
    Vec2 before = table->offset();
    rows.rows = 60;
    table->reload();
    // Reloading goes to the top even while a finger is down, but it doesn't end the drag.
    EXPECT_EQ(table->offset().y, 200 - 3000);
    // Ten rows of 50 below raise everything above them by 500, so the offset has to drop by 500 to
    // show the same rows.
    table->setOffset(before - Vec2{0, 500});  // the ten new rows follow below
    move({0, 25});
    EXPECT_EQ(table->offset().y, before.y - 475);
}

TEST_F(Scrolling, TablesReportTapsOnCellsButNoDragsOrButtons) {
    auto* table = addView<TableView>({100, 200});
    std::vector<int> tapped;
    TestRows rows(table, 500);
    rows.tapped = [&](TableCell* cell) { tapped.push_back(cell->index()); };
    table->setOwner(rows);
    table->reload();
    auto tap = [&](Vec2 at) {
        down(at);
        up();
    };
    // This is 80 points below the top, in row 1, which spans 50 to 100.
    tap({50, 120});
    tap({50, 250});  // outside the table
    EXPECT_THAT(tapped, ElementsAre(1));
    int clicks = 0;
    Node* button = table->cellAt(2)->add<Node>();
    button->setPosition({80, 25});
    button->setSize({20, 20});
    button->onClick([&] { ++clicks; });
    // Row 2 covers 50 to 100 in the view, so its button is at 50 + 25. The button takes the tap,
    // and the owner doesn't hear of it.
    tap({80, 75});
    EXPECT_EQ(clicks, 1);
    down({80, 75});
    move({0, 30});
    up();
    EXPECT_EQ(clicks, 1);
    EXPECT_THAT(tapped, ElementsAre(1));
}

TEST_F(Scrolling, HorizontalViewsInVerticalListsTakeTheHorizontalDrags) {
    auto* list = addView<ListView>({400, 300});
    for (int i = 0; i < 10; ++i) list->push(make<ScrollView>(Axis::horizontal));
    for (int i = 0; i < 10; ++i) list->row(i)->setSize({400, 100});
    // At a list offset of -500, row 3 spans 100 to 200 in the view, so a touch at y = 150 lands on
    // it.
    auto* strip = static_cast<ScrollView*>(list->row(3));
    strip->setInnerSize({1000, 100});
    list->arrange();
    auto scrolledBy = [&](Vec2 by) {
        list->setOffset({0, -500});
        strip->setOffset({-100, 0});
        down({200, 150});
        move(by);
        ticks(6);
        up();
        return Vec2{strip->offset().x + 100, list->offset().y + 500};
    };
    // The direction in which the drag begins picks one view for all of it: the 20 points upward
    // don't move the list.
    EXPECT_EQ(scrolledBy({-50, 20}), (Vec2{-50, 0}));
    EXPECT_EQ(scrolledBy({-20, 50}), (Vec2{0, 50}));
    strip->setDraggable(false);
    // The strip no longer competes, so the list takes its part of a drag that is mostly sideways.
    EXPECT_EQ(scrolledBy({-50, 20}), (Vec2{0, 20}));
}

TEST_F(Scrolling, TableOwnersMayChangeTheTableWhileTheyFillACell) {
    struct Case {
        const char* name;
        std::function<void(TableView&, TestRows&)> change;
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
                      // Only the first call finds more than one row and reloads. Without this
                      // check, each cell filled by the reload would start another one.
                      if (std::exchange(rows.rows, 1) != 1) table.reload();
                  },
                  [](auto&table) { EXPECT_THAT(rowsInView(table), ElementsAre(0)); }},
             Case{"throws", [](auto&, auto&) { throw std::runtime_error("no picture"); },
                  [](auto&table) { EXPECT_EQ(table.cells().size(), 4); }},
             Case{"changes the owner", [](auto&table, auto&) { table.setOwner({}); },
                  [](auto&table) { EXPECT_EQ(table.innerSize().height, 2500); }},
             Case{"removes the table", [](auto&table, auto&) { table.remove(); },
                  [](auto&table) { EXPECT_FALSE(table.isValid()); }},
         }) {
        SCOPED_TRACE(c.name);
        // Holds the table through the case that removes it, as the cell callback and the check
        // still use it afterwards.
        Ref<TableView> table = addView<TableView>({100, 200});
        TestRows rows(table, 50);
        table->setOwner(rows);
        table->reload();
        // The capture copies the original callback before the assignment replaces it. Without the
        // copy, the new callback would call itself.
        rows.cell = [&, cell = rows.cell](int index) {
            c.change(*table, rows);
            return cell(index);
        };
        table->setOwner(rows);
        // Brings rows 40 to 43 into view, which have no cells yet, so the table asks its owner for
        // them and the change happens in the middle of that.
        table->setOffset({0, -300});
        Loop::tick();
        c.check(*table);
    }
}

TEST_F(Scrolling, HandlersThatAlwaysReloadDoNotRecurseForEver) {
    auto* table = addView<TableView>({100, 200});
    TestRows rows(table, 50);
    table->setOwner(rows);
    int reports = 0;
    // Reloading goes to the top and the next line leaves it again, so each report causes more
    // moves.
    table->onScroll([&](Event) {
        ++reports;
        table->reload();
        table->setOffset({0, -300});
    });
    table->reload();
    EXPECT_LT(reports, 300);
    // Cutting off the recursion must still leave the table with the cells that fit its offset:
    // -300 shows 2000 to 2200 points from the top.
    EXPECT_THAT(rowsInView(*table), ElementsAre(40, 41, 42, 43));
}
