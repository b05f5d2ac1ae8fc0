// Tests of touches, clicks, drags, the mouse wheel and keys.
#include <stdexcept>

#include "engine/base/Guard.h"
#include "engine/input/InfoWindow.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "tests/on_stage.h"

namespace {
// Notes the events of nodes: "name+" began, "name~" moved, "name." ended, "name!" cancelled, "name*" clicked.
class TouchTest : public OnStage {
protected:
    // Puts the anchor in the node's corner, so `where` is simply the rectangle that the node
    // covers in its parent.
    Node* place(Node* node, const std::string& name, Rect where) {
        node->setName(name);
        node->setAnchor({0, 0});
        node->setPosition({where.x, where.y});
        node->setSize({where.width, where.height});
        return node;
    }
    Node* widget(const std::string& name, Rect where, Node* parent = nullptr) {
        Node* node = place((parent ? parent : root.get())->add<Node>(), name, where);
        // The phase is the index into "+~.!", so the order of the characters has to match the
        // order of TouchPhase: began, moved, ended, cancelled. The subscript binds before the
        // plus, so a single character is appended.
        node->onTouch([this, name](TouchPhase phase, const Touch&) { note(name + "+~.!"[int(phase)]); });
        node->onClick([this, name] { note(name + "*"); });
        return node;
    }
    // With `claims` false, the listener turns the touch down when it begins and hears nothing more
    // of it. The functions copy the name and `claims`, because they run after this method has
    // returned.
    TouchListener listener(const std::string& name, bool claims = true, bool swallow = false) {
        return {.began =
                    [=, this](const Touch&) {
                        note(name + "+");
                        return claims;
                    },
                .moved = [=, this](const Touch&) { note(name + "~"); },
                .ended = [=, this](const Touch&) { note(name + "."); },
                .cancelled = [=, this](const Touch&) { note(name + "!"); },
                .swallow = swallow};
    }
    void note(const std::string& what) { notes += notes.empty() ? what : " " + what; }
    // Empties the notes as it returns them, so each check sees just what has happened since the
    // one before.
    std::string takeNotes() { return std::exchange(notes, {}); }

    // Includes notes that nobody has taken before the tap. Call takeNotes() first if earlier
    // events don't matter.
    std::string notesOfTap(Vec2 point) {
        tap(point);
        return takeNotes();
    }

    std::string notes;
    // Lets an Area, which knows nothing of the fixture, write into the same notes, so that its
    // events appear in order among those of the widgets.
    std::function<void(std::string)> noteFunction = [this](const std::string& what) { note(what); };
};

// A drag area that notes its events: "name<" drag began, "name>" drag ended, "name>!" drag cancelled, "name*" tapped.
struct Area : Node, DragArea {
    Area(std::function<void(std::string)> note, Vec2 axis) : note(std::move(note)), axis(axis) {
        registerDragArea(this);
    }
    // Pairs with the registration in the constructor, so that no destroyed area stays registered.
    ~Area() override { unregisterDragArea(this); }
    Node& dragNode() override { return *this; }
    bool canDrag(const Touch&) override { return draggable; }
    // Projects the movement onto the axis and takes the drag from a distance of 10. For a vertical
    // list, a move from (50, 50) to (50, 59) gives 9 and remains a tap, one to (50, 65) gives 15,
    // and one to (90, 55) gives just 5.
    bool shouldTakeDrag(Vec2 moved) override { return std::abs(moved.x * axis.x + moved.y * axis.y) >= 10; }
    bool touchDown(const Touch&) override { return false; }
    void dragBegan(const Touch& touch) override {
        // Starts anew for each drag and includes the way that the finger went before the drag was
        // recognised. A touch that jumps from 50 to 65 thus leaves an offset of 15, not 0.
        offset = touch.point - touch.start;
        note(name() + "<");
    }
    void dragMoved(const Touch& touch) override { offset += touch.point - touch.previous; }
    void dragEnded(const Touch&, bool cancelled) override { note(name() + (cancelled ? ">!" : ">")); }
    void touchUp(const Touch& touch) override {
        if (touch.tap) note(name() + "*");
    }
    // One notch is worth 100 along the axis of the area. If the wheel turns across the axis, the
    // product is zero and the result is empty, which says that this area has nothing to scroll.
    std::optional<Vec2> wheelDistance(Vec2 notches) override {
        const Vec2 distance{-100 * notches.x * axis.x, 100 * notches.y * axis.y};
        return distance == Vec2{} ? std::optional<Vec2>{} : distance;
    }
    std::function<void(std::string)> note;
    // `offset` is the distance of the latest drag, not a sum over all drags, since dragBegan()
    // overwrites it.
    Vec2 axis, offset;
    // False makes canDrag() refuse, and an area further out can take the drag instead.
    bool draggable = true;
};

struct Window : Node, TapWindow {
    // The final flag serves as the price tag in these tests: setFinal(true) makes a widget costly.
    bool isCostly(const Node& widget) const override { return widget.isFinal(); }
};
struct Description : Node, InfoWindow {};
}  // namespace

// The length of the block depends on both clicks. After a click on something free, a price in
// another window is blocked for long: still after 24 ticks, no longer after 64. If the new widget
// is free, or if the last click was on a price too, 24 ticks are enough.
TEST_F(TouchTest, BlocksASecondTapOnAnotherWindow) {
    // Measured from the tap on "ok" at x = 50, `nearby` is 30 away and still blocked, while
    // `elsewhere` is 100 away and can be clicked at once.
    const Vec2 here{50, 50}, nearby{80, 50}, elsewhere{150, 50};
    auto* shop = root->add<Window>();
    widget("buy", {0, 0, 100, 100}, shop)->setFinal(true);
    widget("other", {100, 0, 100, 100}, shop);
    auto* reward = root->add<Window>();
    // Replaces the click handler that widget() has set, so this one has to note "ok*" itself.
    // Removing the window uncovers "buy" right under the finger.
    widget("ok", {0, 0, 100, 100}, reward)->onClick([&] {
        note("ok*");
        reward->remove();
    });

    EXPECT_EQ(notesOfTap(here), "ok+ ok. ok*");
    ticks(10);
    EXPECT_EQ(notesOfTap(elsewhere), "other+ other. other*");
    for (int i = 0; i < 4; ++i) {  // touches arrive, but clicks are blocked for a second, however many there are
        EXPECT_EQ(notesOfTap(nearby), "buy+ buy.");
        EXPECT_EQ(Input::isClickBlocked(here), true);
        ticks(8);
    }
    ticks(10);
    // The last rejected tap was 8 + 10 = 18 ticks ago, which would be too short if rejected taps
    // started the block again. It counts from the click on "ok".
    EXPECT_EQ(notesOfTap(here), "buy+ buy. buy*");
    EXPECT_EQ(notesOfTap(here), "buy+ buy. buy*");  // in the same window, nothing is blocked

    // A window that asks about a price is blocked for a shorter time, and so is everything that costs nothing.
    auto* question = root->add<Window>();
    widget("yes", {0, 0, 100, 100}, question)->setFinal(true);
    // The last click was on "buy", a price, and "yes" is costly too, so this is the short block.
    EXPECT_EQ(notesOfTap(here), "yes+ yes.");
    ticks(24);
    EXPECT_EQ(notesOfTap(here), "yes+ yes. yes*");
    question->remove();
    shop->child("buy")->setFinal(false);
    EXPECT_EQ(notesOfTap(here), "buy+ buy.");
    ticks(24);
    EXPECT_EQ(notesOfTap(here), "buy+ buy. buy*");

    auto* page = root->add<Window>();  // this one costs something, but the last click was not on a price
    widget("next", {0, 0, 100, 100}, page)->setFinal(true);
    ticks(24);
    EXPECT_EQ(notesOfTap(here), "next+ next.");
    // 24 + 40 = 64 ticks after the click on "buy", which was free by then, the long block is over.
    ticks(40);
    EXPECT_EQ(notesOfTap(here), "next+ next. next*");

    ticks(70);  // the last click was on something free, but now the button sells something
    page->child("next")->setFinal(false);
    page->child("next")->onClick([&] {
        note("next*");
        // Within one window nothing is blocked by itself, so a handler that turns its own button
        // into a price has to ask for the block. It still holds after 40 ticks and has ended after
        // 40 + 30 = 70.
        Input::blockCostlyClicks();
        page->child("next")->setFinal(true);
    });
    EXPECT_EQ(notesOfTap(here), "next+ next. next*");
    ticks(40);
    EXPECT_EQ(notesOfTap(here), "next+ next.");
    ticks(30);
    EXPECT_EQ(notesOfTap(here), "next+ next. next*");

    Loop::openPage([](double) {});  // the rule also holds while a page of the phone is open and the game is paused
    widget("cancel", {0, 0, 100, 100}, root->add<Window>());
    EXPECT_EQ(notesOfTap(here), "cancel+ cancel.");
    ticks(24);
    EXPECT_EQ(notesOfTap(here), "cancel+ cancel. cancel*");
    Loop::closePage();
}

// The click that closes the details is free and "buy" is costly, which would normally mean the
// long block. Because the closed window is an InfoWindow, 10 + 14 = 24 ticks are enough.
TEST_F(TouchTest, AnInfoWindowBlocksPricesOnlyBriefly) {
    const Vec2 prize{50, 50}, buy{150, 50};
    auto* shop = root->add<Window>();
    widget("buy", {100, 0, 100, 100}, shop)->setFinal(true);
    widget("prize", {0, 0, 100, 100}, shop)->setFinal(true);  // it looks like a price, because it shows a coin
    shop->child("prize")->onClick([&] {
        auto* details = root->add<Description>();
        // The lambda copies the pointer, because the local variable is gone when the click comes.
        // This handler replaces the one that notes "details*", so the closing click shows no star
        // in the notes.
        widget("details", {0, 0, 200, 100}, details)->onClick([details] { details->remove(); });
    });
    tap(prize);
    ticks(10);
    // The first tap was made with tap(), which takes no notes, so its "prize+ prize." still stands
    // at the front here.
    EXPECT_EQ(notesOfTap(prize),
              "prize+ prize. details+ details.");  // the second tap of a double click doesn't close the details
    ticks(20);
    EXPECT_EQ(notesOfTap(buy), "details+ details.");  // closes the details
    ticks(10);
    EXPECT_EQ(notesOfTap(buy), "buy+ buy.");
    ticks(14);
    EXPECT_EQ(notesOfTap(buy), "buy+ buy. buy*");
}

// The player hasn't chosen the goods that are under the finger when the list stops.
TEST_F(TouchTest, StoppingAFastListClicksNothingCostly) {
    const char *notClicked = "ware+ ware.", *clicked = "ware+ ware. ware*";
    // Moves 20 at a time up to 50 + 6 * 20 = 170 and lifts the finger right there, without a
    // pause, so the list keeps its speed.
    auto flick = [this](ScrollView&) {
        down({50, 50});
        for (int i = 1; i <= 6; ++i) move({50, 50.0 + 20 * i});
        up({50, 170});
    };
    // Pulls the list 300 beyond its start. The finger rests for 10 ticks before it lifts, so that
    // what moves the list afterwards is the springing back and not a flick.
    auto pull = [this](ScrollView& list) {
        list.setOffset({0, 0});
        down({50, 50});
        move({50, 350});
        ticks(10);
        up({50, 350});
    };
    auto byCode = [](ScrollView& list) { list.scrollTo({0, 0}, 5); };
    auto wheel = [](ScrollView&) {
        // The wheel acts on what is below the mouse, so the mouse has to be placed first.
        Input::hover(Vec2{50, 50});
        Input::wheel({0, 2});
    };
    struct Case {
        const char* name;
        bool isCostly;
        std::function<void(ScrollView&)> startScrolling;
        // How long the list runs before the tap. It separates the fast flick at 20 ticks from the
        // nearly ended one at 80.
        int ticks;
        const char* expected;
    };
    // A click is refused in just one of these cases: the list still runs fast from a flick, and
    // the ware costs something. The other rows change one condition each and expect the click.
    for (const Case& c : std::initializer_list<Case>{
             {"a flick", true, flick, 20, notClicked},
             {"a flick that has nearly ended", true, flick, 80, clicked},
             {"what costs nothing", false, flick, 20, clicked},
             {"springing back from its end", true, pull, 4, clicked},
             {"scrolled by code", true, byCode, 20, clicked},
             {"the wheel", true, wheel, 10, clicked},
         }) {
        root->removeChildren();
        ticks(60);  // the last tap was in another window, and no longer blocks clicks
        auto* list = root->add<Window>()->add<ScrollView>();
        place(list, "list", {0, 0, 200, 400});
        list->setInnerSize({200, 9000});
        // The ware fills the whole inner height, so the finger meets it wherever the list happens
        // to be.
        widget("ware", {0, 0, 200, 9000}, list)->setFinal(c.isCostly);
        c.startScrolling(*list);
        ticks(c.ticks);
        // Guards the case itself: if the list had already stopped, the tap below would prove
        // nothing about moving lists.
        EXPECT_FALSE(list->atRest()) << c.name;
        takeNotes();
        EXPECT_EQ(notesOfTap({50, 300}), c.expected) << c.name;
        // The first tap has stopped the list, so the second one clicks in all cases, without a
        // wait.
        EXPECT_EQ(notesOfTap({50, 300}), clicked) << c.name;
    }
}

// A guide lets the touch through to the button below it, so both are clicked.
TEST_F(TouchTest, OneTouchCanClickInTwoWindows) {
    widget("button", {0, 0, 100, 100}, root->add<Window>());
    widget("guide", {0, 0, 100, 100}, root->add<Window>())->setSwallowTouches(false);
    // The second round shows that a tap whose clicks fell into two windows doesn't block the next
    // one, although each widget was clicked after one in another window.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(notesOfTap({50, 50}), "guide+ button+ guide. guide* button. button*");
}

// The small node covers 100 to 120 in both directions. Points 21 away from its edge still hit it
// and a point 23 away doesn't, so its touch area is widened by a distance between these. The last
// point is 6 beside it, but inside "other", which gets the touch.
TEST_F(TouchTest, SmallNodesCanBeTappedFromBeside) {
    widget("window", {0, 0, 400, 400});
    widget("small", {100, 100, 20, 20}, root->child("window"));
    widget("other", {125, 100, 100, 100}, root->child("window"));
    const char *onSmall = "small+ small. small*", *onWindow = "window+ window. window*";
    EXPECT_EQ(notesOfTap({79, 79}), onSmall);
    EXPECT_EQ(notesOfTap({110, 141}), onSmall);
    EXPECT_EQ(notesOfTap({77, 110}), onWindow);
    EXPECT_EQ(notesOfTap({126, 110}), "other+ other. other*");
}

TEST_F(TouchTest, TheTopmostNodeGetsTheTouch) {
    struct Case {
        const char* name;
        std::function<void(Node& low, Node& high)> change;
        const char* expected;
    };
    const char *onLow = "low+ low. low*", *onHigh = "high+ high. high*";
    // Without a change, "high" wins because its panel was added after "low". The finger is at x =
    // 50, so moving "high" to 60 takes it away from the finger. Opacity 0 is the exception among
    // the ways to hide a node: it still gets the touch.
    for (const Case& c : std::initializer_list<Case>{
             {"drawn last", [](Node&, Node&) {}, onHigh},
             {"local order", [](Node&low, Node&) { low.setOrder(1); }, onLow},
             {"global order",
              [](Node&low, Node&high) {
                  low.setGlobalOrder(1);
                  // The local order counts just among the children of one parent, so even 5
                  // doesn't lift "high" above a node with a greater global order.
                  high.setOrder(5);
              },
              onLow},
             {"hidden", [](Node&, Node&high) { high.setVisible(false); }, onLow},
             {"below a hidden node", [](Node&, Node&high) { high.parent()->setVisible(false); }, onLow},
             {"transparent", [](Node&, Node&high) { high.setOpacity(0); }, onHigh},
             {"disabled", [](Node&, Node&high) { high.setEnabled(false); }, onLow},
             {"in a disabled panel", [](Node&, Node&high) { high.parent()->setEnabled(false); }, onLow},
             {"touch off", [](Node&, Node&high) { high.setTouchEnabled(false); }, onLow},
             {"touch switched off before the handler came",
              [](Node&, Node&high) {
                  high.setTouchEnabled(false);
                  // Setting a handler must not switch touches on again after they were switched
                  // off on purpose.
                  high.onClick([] {});
              },
              onLow},
             {"scale 0", [](Node&, Node&high) { high.setScale(0); }, onLow},
             {"below scale 0", [](Node&, Node&high) { high.parent()->setScale(1, 0); }, onLow},
             {"clipped away",
              [](Node&, Node&high) {
                  // The finger at x = 50 is still inside "high", but outside the panel, which now
                  // ends at 40. With clipping on, that part can't be touched.
                  high.parent()->setSize({40, 100});
                  high.parent()->setClipping(true);
              },
              onLow},
             {"beside the finger", [](Node&, Node&high) { high.setX(60); }, onLow},
             {"turned away", [](Node&, Node&high) { high.setRotation(90); }, onLow},
             {"mirrored away", [](Node&, Node&high) { high.setScale(-1, 1); }, onLow},
             {"mirrored around its middle",
              [](Node&, Node&high) {
                  // The anchor is the left corner, so mirroring alone turns the range 0 to 100
                  // into -100 to 0. Moving the node by 100 brings it back under the finger.
                  high.setX(100);
                  high.setScale(-1, 1);
              },
              onHigh},
             {"letting through", [](Node&, Node&high) { high.setSwallowTouches(false); },
              "high+ low+ high. high* low. low*"},
         }) {
        root->removeChildren();
        Node* low = widget("low", {0, 0, 100, 100});
        // The panel is made with place(), so it has no handlers. It lies over "low", yet the touch
        // passes through it whenever "high" doesn't take it.
        Node* panel = place(root->add<Node>(), "panel", {0, 0, 100, 100});
        Node* high = widget("high", {0, 0, 100, 100}, panel);
        c.change(*low, *high);
        EXPECT_EQ(notesOfTap({50, 50}), c.expected) << c.name;
    }
}

// A node that is hidden, disabled or moved away is told that its touch was cancelled. One that was
// removed or whose touch was switched off hears nothing more at all. Moving it to another parent
// leaves the touch alone.
TEST_F(TouchTest, AClickDependsOnWhereTheTouchEnds) {
    struct Case {
        const char* name;
        std::vector<Vec2> path;  // after the touch has begun at (50, 50); it ends at the last point
        std::function<void(Node&)> meanwhile;
        const char* expected;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"inside", {{60, 60}}, {}, "a+ a~ a. a*"},
             {"outside", {{150, 50}}, {}, "a+ a~ a!"},
             {"out and back in", {{150, 50}, {50, 50}}, {}, "a+ a~ a~ a. a*"},
             {"moved away", {{50, 50}}, [](Node& a) { a.setX(500); }, "a+ a!"},
             {"hidden", {{50, 50}}, [](Node& a) { a.setVisible(false); }, "a+ a!"},
             {"disabled", {{50, 50}}, [](Node& a) { a.setEnabled(false); }, "a+ a!"},
             {"touch off", {{60, 50}}, [](Node& a) { a.setTouchEnabled(false); }, "a+"},
             {"touch off and on",
              {{60, 50}},
              [](Node& a) {
                  a.setTouchEnabled(false);
                  // Switching touches on again doesn't give back the touch that had already begun.
                  a.setTouchEnabled(true);
              },
              "a+"},
             {"removed", {{60, 50}}, [](Node& a) { a.remove(); }, "a+"},
             {"moved to another parent",
              {{60, 50}},
              [](Node& a) { a.reparent(a.parent()->add<Node>()); },
              "a+ a~ a. a*"},
         }) {
        root->removeChildren();
        Node* a = widget("a", {0, 0, 100, 100});
        down({50, 50});
        // Cases without a change hold an empty function, and calling that would throw.
        if (c.meanwhile) c.meanwhile(*a);
        // Leaves out the last point, which belongs to up(). If that point differs from the one
        // before, the node notes a move before the end.
        for (size_t i = 0; i + 1 < c.path.size(); ++i) move(c.path[i]);
        up(c.path.back());
        EXPECT_EQ(takeNotes(), c.expected) << c.name;
    }
}

// Whatever one handler does, "below" must still get its complete touch and click. "first" lets
// touches through for that reason, and its global order puts it above "below", which was added
// later.
TEST_F(TouchTest, HandlersCanRemoveTheirScreenOrThrow) {
    Node* screen = root->add<Node>();
    Node* first = widget("first", {0, 0, 100, 100}, screen);
    first->setSwallowTouches(false);
    widget("below", {0, 0, 100, 100});
    first->setGlobalOrder(1);
    std::string text = "held by the handler";
    // The text is copied into the handler and read after the screen has been removed. The handler
    // therefore has to stay alive until it returns, even though its node is gone from the tree.
    first->onClick([=, this] {
        screen->remove();
        note(text);
    });
    EXPECT_EQ(notesOfTap({50, 50}), "first+ below+ first. held by the handler below. below*");

    first = widget("first", {0, 0, 100, 100});
    first->setSwallowTouches(false);
    first->onTouch([](TouchPhase, const Touch&) { throw std::runtime_error("fault"); });
    std::string reported;
    setFailureHandler([&](const std::string& where, const std::string&) { reported += where; });
    // The fault in the touch handler doesn't prevent the click of the same node. It is reported
    // twice, once for the beginning and once for the end of the touch.
    EXPECT_EQ(notesOfTap({50, 50}), "below+ first* below. below*");
    EXPECT_EQ(reported, "touchtouch");
    // The failure handler refers to the local `reported`, so it has to be taken back before the
    // test ends.
    setFailureHandler({});

    // Removes the node at the end of its touch, before the click, which then doesn't happen.
    first->onTouch([=](TouchPhase phase, const Touch&) {
        if (phase == TouchPhase::ended) first->remove();
    });
    EXPECT_EQ(notesOfTap({50, 50}), "below+ below. below*");
}

TEST_F(TouchTest, ListenersClaimAndSwallowIndependently) {
    widget("button", {0, 0, 100, 100});
    Node* board = root->add<Node>();
    board->listenTouch(listener("listener"));
    // Asks to swallow, but refuses the touch. The button still gets touches, so swallowing has an
    // effect only together with a claim.
    board->listenTouch(listener("refuser", false, true));
    // Begins far from the button and then moves over it. The listener follows the touch
    // everywhere, but the button gets nothing, because the touch didn't begin on it.
    down({900, 50});
    move({50, 50});
    up({60, 50});
    EXPECT_EQ(takeNotes(), "listener+ refuser+ listener~ listener~ listener.");
    EXPECT_EQ(notesOfTap({50, 50}), "listener+ refuser+ button+ listener. button. button*");

    board->setVisible(false);  // listeners of hidden nodes still get touches
    EXPECT_EQ(notesOfTap({50, 50}), "listener+ refuser+ button+ listener. button. button*");

    down({50, 50});
    board->remove();  // the other targets still get the end of the touch
    up({50, 50});
    EXPECT_EQ(takeNotes(), "listener+ refuser+ button+ button. button*");
}

TEST_F(TouchTest, AListTakesOverDrags) {
    struct Case {
        const char* name;
        bool cellSwallows, listSwallows;
        Vec2 to;
        const char* expected;
        double offset;
    };
    // A cell that swallows hides the touch from the list until a drag begins, and is then
    // cancelled. A cell that lets it through keeps its moves and its end during the drag, but
    // isn't clicked. Whatever lies below the list is cancelled when the list takes over.
    for (const Case& c : std::initializer_list<Case>{
             {"a tap on a button", true, true, {50, 59}, "cell+ cell~ cell. cell*", 0},
             {"a tap on a cell", false, true, {50, 59}, "cell+ cell~ cell. cell* list*", 0},
             {"a drag from a button", true, true, {50, 65}, "cell+ cell! list< list>", 15},
             {"a drag from a cell", false, true, {50, 65}, "cell+ list< cell~ cell. list>", 15},
             {"a drag across", true, true, {90, 55}, "cell+ cell~ cell. cell*", 0},
             {"a tap through the list",
              false,
              false,
              {50, 59},
              "cell+ below+ cell~ below~ cell. cell* list* below. below*",
              0},
             {"a drag with something below", false, false, {50, 65}, "cell+ below+ below! list< cell~ cell. list>", 15},
         }) {
        root->removeChildren();
        widget("below", {0, 0, 100, 100});
        auto* list = root->add<Area>(noteFunction, Vec2{0, 1});
        place(list, "list", {0, 0, 100, 100});
        list->setSwallowTouches(c.listSwallows);
        widget("cell", {0, 0, 100, 100}, list)->setSwallowTouches(c.cellSwallows);
        down({50, 50});
        up(c.to);
        EXPECT_EQ(takeNotes(), c.expected) << c.name;
        EXPECT_EQ(list->offset.y, c.offset) << c.name;
    }
}

// Both drags move far enough for both lists, 40 one way and 12 the other. The greater part
// decides, not the nesting: the strip gets the first drag and the outer list the second.
TEST_F(TouchTest, NestedListsScrollByDirection) {
    auto* list = root->add<Area>(noteFunction, Vec2{0, 1});
    place(list, "list", {0, 0, 200, 200});
    auto* strip = list->add<Area>(noteFunction, Vec2{1, 0});
    place(strip, "strip", {0, 0, 200, 50});
    widget("item", {0, 0, 50, 50}, strip);
    auto drag = [&](Vec2 to) {
        down({20, 20});
        up(to);
        return takeNotes();
    };
    EXPECT_EQ(drag({60, 32}), "item+ item! strip< strip>");
    EXPECT_EQ(drag({32, 60}), "item+ item! list< list>");
    strip->draggable = false;  // as if all its items were visible
    // The same sideways drag as the first. The strip refuses it now, and the 12 downwards are
    // enough for the outer list.
    EXPECT_EQ(drag({60, 32}), "item+ item! list< list>");

    down({20, 20});
    move({20, 80});
    // Switching touches off in the middle of a drag cancels it, and the following moves reach
    // nobody.
    list->setTouchEnabled(false);
    move({20, 90});
    up({20, 90});
    EXPECT_EQ(takeNotes(), "item+ item! list< list>!");
    // No list can take this drag, so the item keeps the touch. It is cancelled at the end because
    // y = 80 is below the item, which is 50 high.
    EXPECT_EQ(drag({20, 80}), "item+ item~ item!");
}

// A turn of the wheel is played to the list as a drag that ends by being cancelled, so that it
// can't count as a tap. Its distance is spread over several ticks, and another list, a touch or a
// covering window cuts it short.
TEST_F(TouchTest, TheWheelScrollsTheListBelowTheMouse) {
    auto* list = root->add<Area>(noteFunction, Vec2{0, 1});
    place(list, "list", {0, 0, 200, 200});
    widget("cell", {0, 0, 200, 100}, list);
    auto* other = root->add<Area>(noteFunction, Vec2{0, 1});
    place(other, "other", {200, 0, 200, 200});
    widget("knob", {400, 0, 100, 100});
    root->add<Node>()->listenTouch(listener("listener"));
    auto* field = list->add<TextField>();
    place(field, "field", {0, 100, 200, 100});
    field->startEditing();
    auto wheel = [&](Vec2 at) {
        Input::hover(at);
        Input::wheel({0, 1});
        Loop::tick();
    };

    wheel({50, 50});
    ticks(15);
    EXPECT_EQ(takeNotes(), "list< list>!");
    // The 100 of one notch arrives in parts, so their sum may be off by a rounding error.
    EXPECT_NEAR(list->offset.y, 100, 1e-9);
    wheel({450, 50});
    EXPECT_EQ(takeNotes(), "");
    wheel({50, 150});
    wheel({250, 50});  // the mouse has moved to another list
    EXPECT_EQ(takeNotes(), "list< list>! other<");
    // Scrolling doesn't end the editing, not even with the wheel above the field itself.
    EXPECT_TRUE(field->isEditing());

    wheel({50, 50});
    takeNotes();
    // The touch first ends the scrolling, then begins, so the list never has both at once.
    EXPECT_EQ(notesOfTap({50, 50}), "list>! listener+ cell+ listener. cell. cell*");
    down({250, 50});
    wheel({50, 50});
    up({250, 50});
    EXPECT_EQ(takeNotes(), "listener+ listener. other*");  // only one finger at a time

    wheel({50, 50});
    wheel({50, 50});
    list->remove();
    ticks(3);
    // The second notch continues the drag instead of beginning another. No end is noted, because
    // the list was removed in the middle.
    EXPECT_EQ(takeNotes(), "list<");
    wheel({250, 50});
    widget("window", {0, 0, 500, 500});
    wheel({250, 50});
    ticks(20);
    EXPECT_EQ(takeNotes(), "other< other>!");
    // The window stopped the scrolling after the first tick, so less than half of the 100 was
    // covered.
    EXPECT_LT(other->offset.y, 50);
}

TEST_F(TouchTest, MultiTouchWorksOnlyInAMatch) {
    widget("a", {0, 0, 100, 100});
    widget("b", {100, 0, 100, 100});
    // The touches of the two fingers overlap. Without multi-touch, the second finger is ignored
    // from its beginning to its end, even after the first has lifted.
    auto both = [this] {
        down({50, 50}, 1);
        down({150, 50}, 2);
        move({160, 50}, 2);
        up({50, 50}, 1);
        up({160, 50}, 2);
        return takeNotes();
    };
    EXPECT_EQ(both(), "a+ a. a*");
    Input::setMultiTouch(true);
    EXPECT_EQ(both(), "a+ b+ b~ a. a* b. b*");

    // A page of the phone has cancelled this touch, but the finger is still down when the match is over.
    down({50, 50}, 1);
    Input::cancelAll();
    move({60, 50}, 1);
    Input::setMultiTouch(false);
    takeNotes();
    // The first finger is still down, but its touch was cancelled, so it must not keep the second
    // finger out.
    down({150, 50}, 2);
    up({150, 50}, 2);
    up({60, 50}, 1);
    EXPECT_EQ(takeNotes(), "b+ b. b*");
}

// The touch then starts where the finger was when its window closed, and it clicks nothing.
TEST_F(TouchTest, AdoptsAFingerWhoseWindowHasClosed) {
    Node* below = widget("below", {0, 0, 300, 100});
    // Gives 0 if no touch was adopted, which is unambiguous because no start in this test is at x
    // = 0. `below` is captured by reference, so the lambda follows when the variable gets another
    // node later.
    auto adoptedStart = [&] {
        const auto touch = Input::adoptTouch(*below);
        return touch ? touch->start.x : 0;
    };
    Node* window = widget("window", {0, 0, 300, 100});
    Node* button = widget("button", {0, 0, 100, 100}, window);
    down({50, 50});
    button->remove();
    move({80, 50});
    EXPECT_EQ(adoptedStart(), 0) << "the window still covers it";
    move({100, 50});
    window->setVisible(false);
    EXPECT_EQ(adoptedStart(), 0);
    move({109, 50});
    EXPECT_EQ(adoptedStart(), 0) << "the finger has hardly moved";
    move({110, 50});
    takeNotes();
    // The start is 100, where the finger was when the window was first found gone, not 50, where
    // it went down. A distance of 10 is needed, so 109 was too little and 110 is enough.
    EXPECT_EQ(adoptedStart(), 100);
    EXPECT_EQ(adoptedStart(), 0) << "it was adopted already";
    up({150, 50});
    EXPECT_EQ(takeNotes(), "below~ below.");

    root->add<Node>()->listenTouch(listener("listener"));
    for (const bool listens : {true, false}) {
        window->setVisible(true);
        down({50, 50});
        window->setVisible(false);
        if (!listens) root->children().back()->remove();
        // The result doesn't matter here. The finger is at 50 during this call, with the window
        // out of the way, and that is the start expected after the move to 150.
        adoptedStart();
        move({150, 50});
        EXPECT_EQ(adoptedStart(), listens ? 0 : 50) << "only if no listener gets the touch";
        up({150, 50});
    }

    // If the widget that has adopted the touch is removed, or if something covers the new one, the touch starts again
    // where the finger is.
    window->setVisible(false);
    Node* next = widget("next", {0, 0, 300, 100});
    down({50, 50});
    next->remove();
    adoptedStart();
    move({90, 50});
    EXPECT_EQ(adoptedStart(), 50);
    below->remove();
    below = widget("after", {0, 0, 300, 100});
    EXPECT_EQ(adoptedStart(), 0);
    window->setOrder(1);
    for (const bool covered : {true, false}) {
        window->setVisible(covered);
        // The finger has a different place while covered and afterwards, so the start of 131 below
        // shows that the way before and under the window is forgotten.
        move({covered ? 130.0 : 131.0, 50});
        EXPECT_EQ(adoptedStart(), 0);
    }
    move({150, 50});
    EXPECT_EQ(adoptedStart(), 131);
    up({150, 50});

    // A page of the phone has cancelled the touch.
    Input::setMultiTouch(true);
    down({50, 50});
    Input::cancelAll();
    for (const double x : {100, 110}) {
        move({x, 50});
        EXPECT_EQ(adoptedStart(), x == 110 ? 100 : 0);
    }

    // Two fingers that move slowly while no touch is adopted, because a third one steers, are not dragged. If both are
    // dragged at once, they are adopted one after the other.
    Input::cancelAll();
    for (const int finger : {0, 1}) move({50.0 + finger, 50}, finger);
    EXPECT_EQ(adoptedStart(), 0);
    for (const int finger : {0, 1}) move({80.0 + finger, 50}, finger);
    EXPECT_EQ(adoptedStart(), 0);
    // Queues both moves, so that one tick delivers them together.
    for (const int finger : {0, 1}) Input::touch(finger, TouchPhase::moved, {100, 50});
    // The fingers were last seen at 80 and 81, so the start tells which of them was adopted.
    for (const int start : {80, 81}) {
        ticks(1);
        EXPECT_EQ(adoptedStart(), start);
    }
}

TEST_F(TouchTest, EnteringTheBackgroundCancelsTouches) {
    widget("a", {0, 0, 100, 100});
    root->add<Node>()->listenTouch(listener("listener"));
    down({50, 50});
    Input::touch(0, TouchPhase::ended, {50, 50});  // still queued when the app leaves the foreground
    Loop::enterBackground();
    EXPECT_EQ(takeNotes(), "listener+ a+ listener! a!");
    Loop::enterForeground();
    // The finger lifts after the return, but its touch was already cancelled, so nothing is noted.
    up({50, 50});
    EXPECT_EQ(takeNotes(), "");
    EXPECT_EQ(notesOfTap({50, 50}), "listener+ a+ listener. a. a*");
}

// The notes show the order: the editing ends, and only then does the button hear of the touch. By
// the time of the click, the text is complete.
TEST_F(TouchTest, ATouchBesideATextFieldEndsTheEditingFirst) {
    auto* field = root->add<TextField>();
    place(field, "field", {0, 100, 100, 50});
    Node* send = widget("send", {0, 0, 100, 100});
    send->onClick([&] { note("sent " + field->text()); });
    field->onEvent([&](TextField::Event event) {
        if (event != TextField::Event::ended) return;
        note("end");
        send->setX(500);  // the screen moves when the keyboard closes
    });
    field->startEditing();
    Input::text("你好");
    tap({50, 120});
    EXPECT_TRUE(field->isEditing());
    down({50, 50});
    EXPECT_FALSE(field->isEditing());
    // The end handler has moved the button to 500, yet it still got the touch that began at its
    // old place. It has to come back under the finger, or the touch would end outside and click
    // nothing.
    send->setX(0);
    up({50, 50});
    EXPECT_EQ(takeNotes(), "end send+ send. sent 你好");
}

TEST_F(TouchTest, EachKeyPressReachesAllHandlersOnce) {
    Node* low = root->add<Node>();
    Node* high = root->add<Node>();
    // Never gets a parent, so this reference alone keeps it alive. Being outside the tree, it
    // hears no keys.
    Ref<Node> outside = make<Node>();
    auto listenTo = [this](Node* node, const std::string& name) {
        node->onKey([=, this](int key, bool down) { note(name + (down ? "+" : "-") + std::to_string(key)); });
    };
    listenTo(low, "low");
    listenTo(high, "high");
    listenTo(outside, "outside");
    high->setVisible(false);
    Input::key(keyBack, true);
    Input::key(keyBack, true);
    Loop::tick();
    // The repeated press is dropped, the node added last hears the key first, and being hidden
    // doesn't matter.
    EXPECT_EQ(takeNotes(), "high+27 low+27");
    low->remove();
    Input::key(keyBack, false);
    Input::key(keyBack, false);
    Loop::tick();
    EXPECT_EQ(takeNotes(), "high-27");

    auto* field = root->add<TextField>();
    field->startEditing();
    // While a field is being edited, the keys belong to it, and the handlers of other nodes don't
    // hear them.
    for (bool down : {true, true, false}) Input::key(keyLeft, down);
    Loop::tick();
    EXPECT_EQ(takeNotes(), "");
}
