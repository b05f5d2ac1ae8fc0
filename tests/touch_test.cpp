// Who hears a touch or a key, and what of it.
#include <stdexcept>

#include "engine/base/Guard.h"
#include "engine/input/InfoWindow.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "tests/on_stage.h"

namespace {
// Notes what nodes hear, as "name+" began, "name~" moved, "name." ended, "name!" cancelled, "name*" clicked.
class Touching : public OnStage {
protected:
    Node* place(Node* node, const std::string& name, Rect where) {
        node->setName(name);
        node->setAnchor({0, 0});
        node->setPosition({where.x, where.y});
        node->setSize({where.width, where.height});
        return node;
    }
    Node* widget(const std::string& name, Rect where, Node* parent = nullptr) {
        Node* node = place((parent ? parent : root.get())->add<Node>(), name, where);
        node->onTouch([this, name](TouchPhase phase, const Touch&) { note(name + "+~.!"[int(phase)]); });
        node->onClick([this, name] { note(name + "*"); });
        return node;
    }
    TouchListener listener(const std::string& name, bool claims = true, bool swallow = false) {
        return {.began = [=, this](const Touch&) { return note(name + "+"), claims; },
                .moved = [=, this](const Touch&) { note(name + "~"); },
                .ended = [=, this](const Touch&) { note(name + "."); },
                .cancelled = [=, this](const Touch&) { note(name + "!"); },
                .swallow = swallow};
    }
    void note(const std::string& what) { heard += heard.empty() ? what : " " + what; }
    std::string told() { return std::exchange(heard, {}); }

    std::string tapped(Vec2 point) {
        tap(point);
        return told();
    }

    std::string heard;
    std::function<void(std::string)> noting = [this](const std::string& what) { note(what); };
};

struct Area : Node, DragArea {
    Area(std::function<void(std::string)> note, Vec2 axis) : note(std::move(note)), axis(axis) {
        registerDragArea(this);
    }
    ~Area() override { unregisterDragArea(this); }
    Node& dragNode() override { return *this; }
    bool canDrag(const Touch&) override { return draggable; }
    bool takesDrag(Vec2 moved) override { return std::abs(moved.x * axis.x + moved.y * axis.y) >= 10; }
    bool touchDown(const Touch&) override { return false; }
    void dragBegan(const Touch& touch) override { offset = touch.point - touch.start, note(name() + "<"); }
    void dragMoved(const Touch& touch) override { offset += touch.point - touch.previous; }
    void dragEnded(const Touch&, bool cancelled) override { note(name() + (cancelled ? ">!" : ">")); }
    void touchUp(const Touch& touch) override {
        if (touch.tap) note(name() + "*");
    }
    std::optional<Vec2> wheelDistance(Vec2 notches) override {
        const Vec2 way{-100 * notches.x * axis.x, 100 * notches.y * axis.y};
        return way == Vec2{} ? std::optional<Vec2>{} : way;
    }
    std::function<void(std::string)> note;
    Vec2 axis, offset;
    bool draggable = true;
};

struct Window : Node, TapWindow {
    bool isCostly(const Node& widget) const override { return widget.isFinal(); }
};
struct Description : Node, InfoWindow {};
}  // namespace

TEST_F(Touching, ASecondTapDoesNotHitWhatComesNext) {
    const Vec2 here{50, 50}, beside{80, 50}, elsewhere{150, 50};
    auto* shop = root->add<Window>();
    widget("buy", {0, 0, 100, 100}, shop)->setFinal(true);
    widget("other", {100, 0, 100, 100}, shop);
    auto* reward = root->add<Window>();
    widget("ok", {0, 0, 100, 100}, reward)->onClick([&] { note("ok*"), reward->remove(); });

    EXPECT_EQ(tapped(here), "ok+ ok. ok*");
    ticks(10);
    EXPECT_EQ(tapped(elsewhere), "other+ other. other*");
    for (int i = 0; i < 4; ++i) {  // touches are told, clicks held back: for a second, however many come
        EXPECT_EQ(tapped(beside), "buy+ buy.");
        EXPECT_EQ(Input::isClickBlocked(here), true);
        ticks(8);
    }
    ticks(10);
    EXPECT_EQ(tapped(here), "buy+ buy. buy*");
    EXPECT_EQ(tapped(here), "buy+ buy. buy*");  // in one window as quickly as one likes

    // The question about a price waits less, and so does what costs nothing.
    auto* question = root->add<Window>();
    widget("yes", {0, 0, 100, 100}, question)->setFinal(true);
    EXPECT_EQ(tapped(here), "yes+ yes.");
    ticks(24);
    EXPECT_EQ(tapped(here), "yes+ yes. yes*");
    question->remove();
    shop->child("buy")->setFinal(false);
    EXPECT_EQ(tapped(here), "buy+ buy.");
    ticks(24);
    EXPECT_EQ(tapped(here), "buy+ buy. buy*");

    auto* page = root->add<Window>();  // it costs something, and nobody has asked for that
    widget("next", {0, 0, 100, 100}, page)->setFinal(true);
    ticks(24);
    EXPECT_EQ(tapped(here), "next+ next.");
    ticks(40);
    EXPECT_EQ(tapped(here), "next+ next. next*");

    ticks(70);  // it was free, and what the same button sells next is another thing
    page->child("next")->setFinal(false);
    page->child("next")->onClick(
        [&] { note("next*"), Input::blockCostlyClicks(), page->child("next")->setFinal(true); });
    EXPECT_EQ(tapped(here), "next+ next. next*");
    ticks(40);
    EXPECT_EQ(tapped(here), "next+ next.");
    ticks(30);
    EXPECT_EQ(tapped(here), "next+ next. next*");

    Loop::openPage([](double) {});  // under one of the phone's, the game's time stands still
    widget("cancel", {0, 0, 100, 100}, root->add<Window>());
    EXPECT_EQ(tapped(here), "cancel+ cancel.");
    ticks(24);
    EXPECT_EQ(tapped(here), "cancel+ cancel. cancel*");
    Loop::closePage();
}

TEST_F(Touching, WhatOnlyTellsSomethingHoldsPricesBackForAMomentOnly) {
    const Vec2 prize{50, 50}, buy{150, 50};
    auto* shop = root->add<Window>();
    widget("buy", {100, 0, 100, 100}, shop)->setFinal(true);
    widget("prize", {0, 0, 100, 100}, shop)->setFinal(true);  // it shows the coin that it is
    shop->child("prize")->onClick([&] {
        auto* told = root->add<Description>();
        widget("told", {0, 0, 200, 100}, told)->onClick([told] { told->remove(); });
    });
    tap(prize);
    ticks(10);
    EXPECT_EQ(tapped(prize), "prize+ prize. told+ told.");  // a double click reads it, too
    ticks(20);
    EXPECT_EQ(tapped(buy), "told+ told.");  // which closes it
    ticks(10);
    EXPECT_EQ(tapped(buy), "buy+ buy.");
    ticks(14);
    EXPECT_EQ(tapped(buy), "buy+ buy. buy*");
}

// It hasn't chosen the ware that lies there when the list stands.
TEST_F(Touching, AFingerThatStopsAListInFullGlideBuysNothing) {
    const char *stopped = "ware+ ware.", *clicked = "ware+ ware. ware*";
    auto flick = [this](ScrollView&) {
        down({50, 50});
        for (int i = 1; i <= 6; ++i) move({50, 50.0 + 20 * i});
        up({50, 170});
    };
    auto pull = [this](ScrollView& list) {
        list.setOffset({0, 0});
        down({50, 50});
        move({50, 350});
        ticks(10);
        up({50, 350});
    };
    auto byCode = [](ScrollView& list) { list.scrollTo({0, 0}, 5); };
    auto wheel = [](ScrollView&) {
        Input::hover(Vec2{50, 50});
        Input::wheel({0, 2});
    };
    struct Case {
        const char* what;
        bool pays;
        std::function<void(ScrollView&)> before;
        int ticks;
        const char* told;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"a flick", true, flick, 20, stopped},
             {"a flick that has nearly ended", true, flick, 80, clicked},
             {"what costs nothing", false, flick, 20, clicked},
             {"springing back from its end", true, pull, 4, clicked},
             {"scrolled by code", true, byCode, 20, clicked},
             {"the wheel", true, wheel, 10, clicked},
         }) {
        root->removeChildren();
        ticks(60);  // the last tap was in another window
        auto* list = root->add<Window>()->add<ScrollView>();
        place(list, "list", {0, 0, 200, 400});
        list->setInnerSize({200, 9000});
        widget("ware", {0, 0, 200, 9000}, list)->setFinal(c.pays);
        c.before(*list);
        ticks(c.ticks);
        EXPECT_FALSE(list->atRest()) << c.what;
        told();
        EXPECT_EQ(tapped({50, 300}), c.told) << c.what;
        EXPECT_EQ(tapped({50, 300}), clicked) << c.what;
    }
}

// A guide lets the touch through to the button below it; both have had the click.
TEST_F(Touching, OneTouchMayClickInTwoWindows) {
    widget("button", {0, 0, 100, 100}, root->add<Window>());
    widget("guide", {0, 0, 100, 100}, root->add<Window>())->setSwallowTouches(false);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(tapped({50, 50}), "guide+ button+ guide. guide* button. button*");
}

TEST_F(Touching, ASmallThingIsHitFromBesideIt) {
    widget("window", {0, 0, 400, 400});
    widget("small", {100, 100, 20, 20}, root->child("window"));
    widget("other", {125, 100, 100, 100}, root->child("window"));
    const char *onSmall = "small+ small. small*", *onWindow = "window+ window. window*";
    EXPECT_EQ(tapped({79, 79}), onSmall);
    EXPECT_EQ(tapped({110, 141}), onSmall);
    EXPECT_EQ(tapped({77, 110}), onWindow);
    EXPECT_EQ(tapped({126, 110}), "other+ other. other*");
}

TEST_F(Touching, TheTopmostThatTakesTouchesHearsThem) {
    struct Case {
        const char* what;
        std::function<void(Node& low, Node& high)> change;
        const char* told;
    };
    const char *onLow = "low+ low. low*", *onHigh = "high+ high. high*";
    for (const Case& c : std::initializer_list<Case>{
             {"drawn last", [](Node&, Node&) {}, onHigh},
             {"local order", [](Node&low, Node&) { low.setOrder(1); }, onLow},
             {"global order", [](Node&low, Node&high) { low.setGlobalOrder(1), high.setOrder(5); }, onLow},
             {"hidden", [](Node&, Node&high) { high.setVisible(false); }, onLow},
             {"below a hidden node", [](Node&, Node&high) { high.parent()->setVisible(false); }, onLow},
             {"transparent", [](Node&, Node&high) { high.setOpacity(0); }, onHigh},
             {"disabled", [](Node&, Node&high) { high.setEnabled(false); }, onLow},
             {"in a disabled panel", [](Node&, Node&high) { high.parent()->setEnabled(false); }, onLow},
             {"touch off", [](Node&, Node&high) { high.setTouchEnabled(false); }, onLow},
             {"touch switched off before the handler came",
              [](Node&, Node&high) { high.setTouchEnabled(false), high.onClick([] {}); }, onLow},
             {"scale 0", [](Node&, Node&high) { high.setScale(0); }, onLow},
             {"below scale 0", [](Node&, Node&high) { high.parent()->setScale(1, 0); }, onLow},
             {"clipped away",
              [](Node&, Node&high) {
                  high.parent()->setSize({40, 100}), high.parent()->setClipping(true);
              },
              onLow},
             {"beside the finger", [](Node&, Node&high) { high.setX(60); }, onLow},
             {"turned away", [](Node&, Node&high) { high.setRotation(90); }, onLow},
             {"mirrored away", [](Node&, Node&high) { high.setScale(-1, 1); }, onLow},
             {"mirrored around its middle", [](Node&, Node&high) { high.setX(100), high.setScale(-1, 1); }, onHigh},
             {"letting through", [](Node&, Node&high) { high.setSwallowTouches(false); },
              "high+ low+ high. high* low. low*"},
         }) {
        root->removeChildren();
        Node* low = widget("low", {0, 0, 100, 100});
        Node* panel = place(root->add<Node>(), "panel", {0, 0, 100, 100});
        Node* high = widget("high", {0, 0, 100, 100}, panel);
        c.change(*low, *high);
        EXPECT_EQ(tapped({50, 50}), c.told) << c.what;
    }
}

TEST_F(Touching, ATouchIsJudgedWhereItIsReleased) {
    struct Case {
        const char* what;
        std::vector<Vec2> way;  // after the press at (50, 50); the last is the release
        std::function<void(Node&)> meanwhile;
        const char* told;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"inside", {{60, 60}}, {}, "a+ a~ a. a*"},
             {"outside", {{150, 50}}, {}, "a+ a~ a!"},
             {"out and back in", {{150, 50}, {50, 50}}, {}, "a+ a~ a~ a. a*"},
             {"moved away", {{50, 50}}, [](Node& a) { a.setX(500); }, "a+ a!"},
             {"hidden", {{50, 50}}, [](Node& a) { a.setVisible(false); }, "a+ a!"},
             {"disabled", {{50, 50}}, [](Node& a) { a.setEnabled(false); }, "a+ a!"},
             {"touch off", {{60, 50}}, [](Node& a) { a.setTouchEnabled(false); }, "a+"},
             {"touch off and on", {{60, 50}}, [](Node& a) { a.setTouchEnabled(false), a.setTouchEnabled(true); }, "a+"},
             {"removed", {{60, 50}}, [](Node& a) { a.remove(); }, "a+"},
             {"moved to another parent",
              {{60, 50}},
              [](Node& a) { a.reparent(a.parent()->add<Node>()); },
              "a+ a~ a. a*"},
         }) {
        root->removeChildren();
        Node* a = widget("a", {0, 0, 100, 100});
        down({50, 50});
        if (c.meanwhile) c.meanwhile(*a);
        for (size_t i = 0; i + 1 < c.way.size(); ++i) move(c.way[i]);
        up(c.way.back());
        EXPECT_EQ(told(), c.told) << c.what;
    }
}

TEST_F(Touching, AHandlerMayRemoveItsOwnScreenOrFail) {
    Node* screen = root->add<Node>();
    Node* first = widget("first", {0, 0, 100, 100}, screen);
    first->setSwallowTouches(false);
    widget("below", {0, 0, 100, 100});
    first->setGlobalOrder(1);
    std::string text = "held by the handler";
    first->onClick([=, this] {
        screen->remove();
        note(text);
    });
    EXPECT_EQ(tapped({50, 50}), "first+ below+ first. held by the handler below. below*");

    first = widget("first", {0, 0, 100, 100});
    first->setSwallowTouches(false);
    first->onTouch([](TouchPhase, const Touch&) { throw std::runtime_error("fault"); });
    std::string reported;
    setFailureHandler([&](const std::string& where, const std::string&) { reported += where; });
    EXPECT_EQ(tapped({50, 50}), "below+ first* below. below*");
    EXPECT_EQ(reported, "touchtouch");
    setFailureHandler({});

    first->onTouch([=](TouchPhase phase, const Touch&) {
        if (phase == TouchPhase::ended) first->remove();
    });
    EXPECT_EQ(tapped({50, 50}), "below+ below. below*");
}

TEST_F(Touching, ListenersClaimAndSwallowApart) {
    widget("button", {0, 0, 100, 100});
    Node* board = root->add<Node>();
    board->listenTouch(listener("ear"));
    board->listenTouch(listener("deaf", false, true));
    down({900, 50});
    move({50, 50});
    up({60, 50});
    EXPECT_EQ(told(), "ear+ deaf+ ear~ ear~ ear.");
    EXPECT_EQ(tapped({50, 50}), "ear+ deaf+ button+ ear. button. button*");

    board->setVisible(false);  // hidden is not stopped
    EXPECT_EQ(tapped({50, 50}), "ear+ deaf+ button+ ear. button. button*");

    down({50, 50});
    board->remove();  // one that goes disturbs no other
    up({50, 50});
    EXPECT_EQ(told(), "ear+ deaf+ button+ button. button*");
}

TEST_F(Touching, AListTakesADragOver) {
    struct Case {
        const char* what;
        bool cellSwallows, listSwallows;
        Vec2 to;
        const char* told;
        double offset;
    };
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
        auto* list = root->add<Area>(noting, Vec2{0, 1});
        place(list, "list", {0, 0, 100, 100});
        list->setSwallowTouches(c.listSwallows);
        widget("cell", {0, 0, 100, 100}, list)->setSwallowTouches(c.cellSwallows);
        down({50, 50});
        up(c.to);
        EXPECT_EQ(told(), c.told) << c.what;
        EXPECT_EQ(list->offset.y, c.offset) << c.what;
    }
}

TEST_F(Touching, InNestedListsTheDirectionDecides) {
    auto* list = root->add<Area>(noting, Vec2{0, 1});
    place(list, "list", {0, 0, 200, 200});
    auto* strip = list->add<Area>(noting, Vec2{1, 0});
    place(strip, "strip", {0, 0, 200, 50});
    widget("item", {0, 0, 50, 50}, strip);
    auto drag = [&](Vec2 to) {
        down({20, 20});
        up(to);
        return told();
    };
    EXPECT_EQ(drag({60, 32}), "item+ item! strip< strip>");
    EXPECT_EQ(drag({32, 60}), "item+ item! list< list>");
    strip->draggable = false;  // as when all its items are in view
    EXPECT_EQ(drag({60, 32}), "item+ item! list< list>");

    down({20, 20});
    move({20, 80});
    list->setTouchEnabled(false);
    move({20, 90});
    up({20, 90});
    EXPECT_EQ(told(), "item+ item! list< list>!");
    EXPECT_EQ(drag({20, 80}), "item+ item~ item!");
}

TEST_F(Touching, OnlyTheListBelowTheMouseHearsTheWheel) {
    auto* list = root->add<Area>(noting, Vec2{0, 1});
    place(list, "list", {0, 0, 200, 200});
    widget("cell", {0, 0, 200, 100}, list);
    auto* other = root->add<Area>(noting, Vec2{0, 1});
    place(other, "other", {200, 0, 200, 200});
    widget("knob", {400, 0, 100, 100});
    root->add<Node>()->listenTouch(listener("ear"));
    auto* field = list->add<TextField>();
    place(field, "field", {0, 100, 200, 100});
    field->edit();
    auto wheel = [&](Vec2 at) {
        Input::hover(at);
        Input::wheel({0, 1});
        Loop::tick();
    };

    wheel({50, 50});
    ticks(15);
    EXPECT_EQ(told(), "list< list>!");
    EXPECT_NEAR(list->offset.y, 100, 1e-9);
    wheel({450, 50});
    EXPECT_EQ(told(), "");
    wheel({50, 150});
    wheel({250, 50});  // the mouse has gone on to another list
    EXPECT_EQ(told(), "list< list>! other<");
    EXPECT_TRUE(field->editing());

    wheel({50, 50});
    told();
    EXPECT_EQ(tapped({50, 50}), "list>! ear+ cell+ ear. cell. cell*");
    down({250, 50});
    wheel({50, 50});
    up({250, 50});
    EXPECT_EQ(told(), "ear+ ear. other*");  // one finger at a time

    wheel({50, 50});
    wheel({50, 50});
    list->remove();
    ticks(3);
    EXPECT_EQ(told(), "list<");
    wheel({250, 50});
    widget("window", {0, 0, 500, 500});
    wheel({250, 50});
    ticks(20);
    EXPECT_EQ(told(), "other< other>!");
    EXPECT_LT(other->offset.y, 50);
}

TEST_F(Touching, ASecondFingerCountsOnlyInAMatch) {
    widget("a", {0, 0, 100, 100});
    widget("b", {100, 0, 100, 100});
    auto both = [this] {
        down({50, 50}, 1);
        down({150, 50}, 2);
        move({160, 50}, 2);
        up({50, 50}, 1);
        up({160, 50}, 2);
        return told();
    };
    EXPECT_EQ(both(), "a+ a. a*");
    Input::setMultiTouch(true);
    EXPECT_EQ(both(), "a+ b+ b~ a. a* b. b*");

    // One that a page of the phone has cancelled still lies there when the match is over.
    down({50, 50}, 1);
    Input::cancelAll();
    move({60, 50}, 1);
    Input::setMultiTouch(false);
    told();
    down({150, 50}, 2);
    up({150, 50}, 2);
    up({60, 50}, 1);
    EXPECT_EQ(told(), "b+ b. b*");
}

// It counts as put down where it lay when its window had gone, and clicks nothing.
TEST_F(Touching, AFingerThatNobodyHearsAnyMoreIsTakenUpOnceItIsPulled) {
    Node* below = widget("below", {0, 0, 300, 100});
    auto taken = [&] {
        const auto touch = Input::adoptTouch(*below);
        return touch ? touch->start.x : 0;
    };
    Node* window = widget("window", {0, 0, 300, 100});
    Node* button = widget("button", {0, 0, 100, 100}, window);
    down({50, 50});
    button->remove();
    move({80, 50});
    EXPECT_EQ(taken(), 0) << "the window still lies over it";
    move({100, 50});
    window->setVisible(false);
    EXPECT_EQ(taken(), 0);
    move({109, 50});
    EXPECT_EQ(taken(), 0) << "it rests there";
    move({110, 50});
    told();
    EXPECT_EQ(taken(), 100);
    EXPECT_EQ(taken(), 0) << "once is enough";
    up({150, 50});
    EXPECT_EQ(told(), "below~ below.");

    root->add<Node>()->listenTouch(listener("ear"));
    for (const bool listens : {true, false}) {
        window->setVisible(true);
        down({50, 50});
        window->setVisible(false);
        if (!listens) root->children().back()->remove();
        taken();
        move({150, 50});
        EXPECT_EQ(taken(), listens ? 0 : 50) << "somebody may still hear it";
        up({150, 50});
    }

    // Those that took it up go, too, or something comes over them: it starts anew where it lies.
    window->setVisible(false);
    Node* next = widget("next", {0, 0, 300, 100});
    down({50, 50});
    next->remove();
    taken();
    move({90, 50});
    EXPECT_EQ(taken(), 50);
    below->remove();
    below = widget("after", {0, 0, 300, 100});
    EXPECT_EQ(taken(), 0);
    window->setOrder(1);
    for (const bool covered : {true, false}) {
        window->setVisible(covered);
        move({covered ? 130.0 : 131.0, 50});
        EXPECT_EQ(taken(), 0);
    }
    move({150, 50});
    EXPECT_EQ(taken(), 131);
    up({150, 50});

    // A page of the phone has cancelled it.
    Input::setMultiTouch(true);
    down({50, 50});
    Input::cancelAll();
    for (const double x : {100, 110}) {
        move({x, 50});
        EXPECT_EQ(taken(), x == 110 ? 100 : 0);
    }

    // Two that drift while nobody asks for them, since a third steers, rest all the same. Pulled at once, each has its turn.
    Input::cancelAll();
    for (const int finger : {0, 1}) move({50.0 + finger, 50}, finger);
    EXPECT_EQ(taken(), 0);
    for (const int finger : {0, 1}) move({80.0 + finger, 50}, finger);
    EXPECT_EQ(taken(), 0);
    for (const int finger : {0, 1}) Input::touch(finger, TouchPhase::moved, {100, 50});
    for (const int start : {80, 81}) {
        ticks(1);
        EXPECT_EQ(taken(), start);
    }
}

TEST_F(Touching, TouchesThatAreDownEndBeforeTheBackground) {
    widget("a", {0, 0, 100, 100});
    root->add<Node>()->listenTouch(listener("ear"));
    down({50, 50});
    Input::touch(0, TouchPhase::ended, {50, 50});  // on its way when the app leaves
    Loop::enterBackground();
    EXPECT_EQ(told(), "ear+ a+ ear! a!");
    Loop::enterForeground();
    up({50, 50});
    EXPECT_EQ(told(), "");
    EXPECT_EQ(tapped({50, 50}), "ear+ a+ ear. a. a*");
}

TEST_F(Touching, APressElsewhereEndsTheEditingBeforeItTakesEffect) {
    auto* field = root->add<TextField>();
    place(field, "field", {0, 100, 100, 50});
    Node* send = widget("send", {0, 0, 100, 100});
    send->onClick([&] { note("sent " + field->text()); });
    field->onEvent([&](TextField::Event event) {
        if (event == TextField::Event::ended) note("end"), send->setX(500);  // as a keyboard closes, the screen moves
    });
    field->edit();
    Input::text("你好");
    tap({50, 120});
    EXPECT_TRUE(field->editing());
    down({50, 50});
    EXPECT_FALSE(field->editing());
    send->setX(0);
    up({50, 50});
    EXPECT_EQ(told(), "end send+ send. sent 你好");
}

TEST_F(Touching, KeysReachAllThatListenOncePerPress) {
    Node* low = root->add<Node>();
    Node* high = root->add<Node>();
    Ref<Node> outside = make<Node>();
    auto hear = [this](Node* node, const std::string& name) {
        node->onKey([=, this](int key, bool down) { note(name + (down ? "+" : "-") + std::to_string(key)); });
    };
    hear(low, "low"), hear(high, "high"), hear(outside, "outside");
    high->setVisible(false);
    Input::key(keyBack, true);
    Input::key(keyBack, true);
    Loop::tick();
    EXPECT_EQ(told(), "high+27 low+27");
    low->remove();
    Input::key(keyBack, false);
    Input::key(keyBack, false);
    Loop::tick();
    EXPECT_EQ(told(), "high-27");

    auto* field = root->add<TextField>();
    field->edit();
    for (bool down : {true, true, false}) Input::key(keyLeft, down);
    Loop::tick();
    EXPECT_EQ(told(), "");
}
