// Tests life cycle, actions, timers, events and order of nodes.
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/scene/Schedule.h"
#include "tests/on_stage.h"

namespace {
// Each test appends to the log from its hooks and callbacks, so the finished text shows both what
// ran and in which order. GoogleTest builds a new fixture for each test, so the log starts empty.
class Scene : public OnStage {
protected:
    std::string log;
};

// Logs "+name" when it enters the scene, and "-name" when it exits. A "!" follows if it is still valid then.
struct Probe : Node {
    // The member is a reference to the string passed in, so that string must outlive the node.
    Probe(std::string& log, std::string name) : log(log) { setName(std::move(name)); }
    void onEnter() override { log += "+" + name(); }
    // No expected text in these tests holds a "!", which pins down that a node is already invalid
    // when its exit hook runs.
    void onExit() override { log += "-" + name() + (isValid() ? "!" : ""); }
    std::string& log;
};
}  // namespace

// Building the tree off stage logs nothing; the hooks run once the top node joins a scene. Removal
// invalidates the whole subtree but keeps its links, so "c" can still be found, and adding "a"
// again makes it valid once more.
TEST_F(Scene, EnterHooksRunParentsFirstAndExitHooksChildrenFirst) {
    auto a = make<Probe>(log, "a");
    a->add<Probe>(log, "b")->add<Probe>(log, "c");
    EXPECT_EQ(log, "");
    root->addChild(a);
    EXPECT_EQ(log, "+a+b+c");
    a->remove();
    EXPECT_EQ(log, "+a+b+c-c-b-a");
    EXPECT_FALSE(a->find("c")->isValid());
    root->addChild(a);
    EXPECT_TRUE(a->find("c")->isValid());
}

// The button's own action removes the screen that owns the button. The button must stay alive,
// though invalid, until that callback returns, and the rest of its sequence must be dropped. The
// weak reference shows that it is freed afterwards.
TEST_F(Scene, CallbacksMayRemoveTheirOwnScreen) {
    Node* screen = root->add<Node>();
    Weak<Node> button = screen->add<Node>();
    button->run(Act::sequence({Act::call([&] {
                                   screen->remove();
                                   EXPECT_TRUE(button.get() && !button->isValid());
                                   log += "on";
                               }),
                               Act::call([&] { log += "never"; })}));
    ticks(2);
    EXPECT_EQ(log, "on");
    EXPECT_FALSE(button);
}

// A tick lasts 1/60 s and a duration is rounded up to whole ticks: 0.26 s is 15.6 ticks, so it
// ends in tick 16. Even a duration of 0 takes one tick.
TEST_F(Scene, TimedActionsTakeTheirDurationAndEndOnTarget) {
    struct Case {
        double seconds;
        int ticks;
    };
    for (Case c : {Case{0, 1}, {0.01, 1}, {0.1, 6}, {0.25, 15}, {0.26, 16}, {3, 180}}) {
        Node* node = root->add<Node>();
        int doneTick = -1, tick = 0;
        node->run(Act::sequence({Act::moveTo(c.seconds, {7, 9}), Act::call([&] { doneTick = tick; })}));
        // The callback stores the number of the tick that is running, so tick must be raised after
        // Loop::tick(). The limit of 400 ends the loop if the action never finishes; doneTick then
        // stays -1 and the check fails.
        for (tick = 1; doneTick < 0 && tick < 400; ++tick) Loop::tick();
        EXPECT_EQ(doneTick, c.ticks) << c.seconds;
        // The comparison is exact, so the last step must set the target itself and not a sum of
        // rounded steps.
        EXPECT_EQ(node->position(), (Vec2{7, 9}));
    }
}

// In 60 ticks, or one second, a wait of 0.01 s would fit 100 times. The result is 60 because the
// sequence starts over in the next tick at the earliest, which also keeps a very short loop from
// blocking a tick.
TEST_F(Scene, RepeatsAnActionAtMostOnceATick) {
    int calls = 0;
    root->run(Act::forever(Act::sequence({Act::wait(0.01), Act::call([&] { ++calls; })})));
    ticks(60);
    EXPECT_EQ(calls, 60);
}

// Three ticks are 0.05 s, which holds five intervals of 0.01 s. A timer that dropped the time left
// over after each tick would fall short of five.
TEST_F(Scene, TimersKeepTheRemainderAndMayCancelThemselves) {
    int fastCalls = 0, callsPerTick = 0, onceTick = 0;
    Schedule::every(0.01, [&](double) { ++fastCalls; });
    // The handle is declared before the timer is made because the callback captures it by
    // reference and reads it later, when it has been assigned.
    int handle = 0;
    handle = Schedule::every(0, [&](double) {
        if (++callsPerTick == 3) Schedule::cancel(handle);
    });
    Schedule::after(3, [&] { onceTick = int(Clock::ticks()); });
    uint64_t startTick = Clock::ticks();
    ticks(3);
    EXPECT_EQ(fastCalls, 5);
    ticks(200);
    EXPECT_EQ(callsPerTick, 3);
    EXPECT_EQ(onceTick - int(startTick), 180);
    // This handle was already cancelled by its own callback, so the call also covers cancelling
    // twice.
    Schedule::cancel(handle);
}

// The wait and the timer both take 0.05 s, or three ticks. The ten ticks off stage must not count,
// so nothing fires in the first two ticks after the node is added, and both fire in the third.
TEST_F(Scene, ActionsTimersAndListenersPauseOutsideTheScene) {
    auto node = make<Node>();
    int actionCalls = 0, timerCalls = 0, eventCalls = 0;
    node->run(Act::sequence({Act::wait(0.05), Act::call([&] { ++actionCalls; })}));
    node->after(0.05, [&] { ++timerCalls; });
    Events::listen(node, "k", [&](const Event&) { ++eventCalls; });
    ticks(10);
    Events::dispatch("k");
    EXPECT_EQ(actionCalls + timerCalls + eventCalls, 0);
    root->addChild(node);
    ticks(2);
    EXPECT_EQ(actionCalls + timerCalls, 0);
    ticks(1);
    Events::dispatch("k");
    // Each counter gets its own decimal digit, so 111 means that each callback ran exactly once.
    EXPECT_EQ(actionCalls * 100 + timerCalls * 10 + eventCalls, 111);
    // detach() keeps the listener, which works again when the node comes back and raises the count
    // to 2. remove() drops it for good, so the count stays at 2 although the node is added again.
    node->detach();
    Events::dispatch("k");
    EXPECT_EQ(eventCalls, 1);
    root->addChild(node);
    Events::dispatch("k");
    EXPECT_EQ(eventCalls, 2);
    node->remove();
    root->addChild(node);
    Events::dispatch("k");
    EXPECT_EQ(eventCalls, 2);
}

// The global order of 90 puts the raised node before its parent and its parent's sibling. Of the
// two siblings, the one added later lies on top and is called first.
TEST_F(Scene, EventsReachTopmostNodesFirstAndSkipRemovedOnes) {
    Node* low = root->add<Node>();
    Node* high = root->add<Node>();
    Node* raised = low->add<Node>();
    raised->setGlobalOrder(90);
    Events::listen(low, "k", [&](const Event& e) { log += "low" + e.value.text(); });
    Events::listen(high, "k", [&](const Event&) {
        log += "high ";
        // A listener added during a dispatch must wait for the next one, so "late" is missing from
        // the first result.
        Events::listen(low, "k", [&](const Event&) { log += "late"; });
    });
    Events::listen(raised, "k", [&](const Event& e) {
        log += e.hasValue() ? "raised " : "none ";
        if (!e.hasValue()) low->remove();
    });
    Events::dispatch("k", 0);
    EXPECT_EQ(log, "raised high low0");
    log.clear();
    // A value of false makes hasValue() false, while 0 did not. The raised node then removes its
    // parent, and the parent's listeners are skipped although the dispatch has already begun.
    Events::dispatch("k", false);
    EXPECT_EQ(log, "none high ");
}

TEST_F(Scene, ExceptionsEndOnlyTheirOwnCallback) {
    Events::listen(root->add<Node>(), "k", [&](const Event&) { log += "second"; });
    // This node is added last, so its listener runs first. In the other order the test would pass
    // even if an exception stopped the dispatch.
    Events::listen(root->add<Node>(), "k", [](const Event&) { throw std::runtime_error("x"); });
    Events::dispatch("k");
    EXPECT_EQ(log, "second");
    log.clear();
    auto fail = [] { throw std::runtime_error("x"); };
    // An exception in a call or in a timed change must not stop the sequence. The change lasts
    // three ticks, so five leave room for the last step.
    root->run(Act::sequence(
        {Act::call(fail), Act::change(0.05, 0, 1, [&](double) { fail(); }), Act::call([&] { log += "later"; })}));
    ticks(5);
    EXPECT_EQ(log, "later");
}

TEST_F(Scene, NothingFiresInTheTickThatStartedIt) {
    std::vector<uint64_t> delays;
    // The input callback runs in the next tick, hence the + 1. The start is captured by value, so
    // each copy measures from that same tick.
    auto recordDelay = [&, startTick = Clock::ticks() + 1] { delays.push_back(Clock::ticks() - startTick); };
    Loop::postInput([&] {
        Loop::post(recordDelay);
        Loop::postAfter(0, recordDelay);
        Schedule::after(0, recordDelay);
        root->after(0, recordDelay);
        root->run(Act::call(recordDelay));
    });
    ticks(3);
    // Parentheses make this five elements of 1: each of the five ways to defer a call fires
    // exactly one tick later, and the third tick shows that none fires twice.
    EXPECT_EQ(delays, std::vector<uint64_t>(5, 1));
}

TEST_F(Scene, CallbacksMayReplaceTheScene) {
    Weak<Node> old = root->add<Node>();
    old->after(0, [&] {
        // The fixture's reference has to go too, or it would keep the old tree alive and the last
        // check would fail.
        root = nullptr;
        Stage::run(make<Probe>(log, "new"));
        EXPECT_TRUE(old.get() && !old->isValid());
        EXPECT_EQ(log, "+new");
    });
    ticks(2);
    EXPECT_FALSE(old);
}

// Nodes turn and scale about their centres. The child's middle is at (150, 50) in the parent, (50,
// 0) from the parent's centre. Scaling gives (-100, 0), turning gives (0, 100), and adding the
// position gives (100, 200).
TEST_F(Scene, PositionsDependOnAllParents) {
    Node* parent = root->add<Node>();
    parent->setPosition({100, 100});
    parent->setSize({200, 100});
    parent->setScale(-2, 1);
    parent->setRotation(90);
    Node* child = parent->add<Node>();
    child->setSize({20, 10});
    child->setPosition({150, 50});
    Vec2 middle = child->worldPoint({10, 5});
    EXPECT_NEAR(middle.x, 100, 1e-9);
    EXPECT_NEAR(middle.y, 200, 1e-9);  // mirrored, then rotated clockwise
    EXPECT_TRUE(child->containsPoint(middle));
    EXPECT_FALSE(child->containsPoint({100, 100}));
    parent->setClipping(true);
    // At x = 250 the child's middle is outside the parent's width of 200, so a clipping parent
    // hides it from hits.
    child->setPosition({250, 50});
    EXPECT_FALSE(child->containsPoint(child->worldPoint({10, 5})));
    // A scale of 0 cannot be inverted, so the test must answer false instead of dividing by zero.
    parent->setScale(0);
    EXPECT_FALSE(child->containsPoint({100, 100}));
}

TEST_F(Scene, SortsChildrenByOrderAndThenAsAdded) {
    for (auto [name, order] : {std::pair{"a", 0}, {"b", 0}, {"c", -1}, {"d", 5}, {"e", 0}}) {
        auto child = make<Node>();
        child->setName(name);
        root->addChild(child, order);
    }
    // Moving "a" away and back restores its place before "b", because ties follow the order of
    // adding. Ties by last position would give "cbead".
    root->child("a")->setOrder(9);
    root->child("a")->setOrder(0);
    for (const auto& child : root->children()) log += child->name();
    EXPECT_EQ(log, "cabed");
    EXPECT_EQ(root->find("x/y"), nullptr);
    EXPECT_EQ(root->find(""), nullptr);
}

// "price" is found through two unnamed nodes, but "icon" is not, because the named "other" lies
// between. A match nearer to the card wins over a deeper one that was added earlier.
TEST_F(Scene, PathsSkipNodesWithoutAName) {
    auto named = [](Node* parent, const char* name) {
        Node* child = parent->add<Node>();
        child->setName(name);
        return child;
    };
    Node* card = named(root, "card");
    Node* price = named(card->add<Node>()->add<Node>(), "price");
    named(named(card, "other"), "icon");
    EXPECT_EQ(root->find("card/price"), price);
    EXPECT_EQ(root->find("card/icon"), nullptr);
    Node* nearer = named(card, "price");
    EXPECT_EQ(root->find("card/price"), nearer);
}

TEST_F(Scene, TimersDoNotCountTimeInTheBackground) {
    int calls = 0;
    root->every(1, [&](double) { ++calls; });
    Loop::enterBackground();
    Clock::advance(3600);
    ticks(5);
    EXPECT_EQ(calls, 0);
    Loop::enterForeground();
    ticks(60);
    EXPECT_EQ(calls, 1);
    // The hour passed to advance() counts for the clock, the five background ticks do not, and the
    // last 60 ticks add one second.
    EXPECT_EQ(Clock::seconds(), 3601);
}

// The design size of 1334 x 750 must fit entirely, so the smaller of the two scales applies. For
// 2340 x 1080 that is 1080 / 750 = 1.44, which makes 2340 / 1.44 = 1625 points visible; half of
// the extra 291 is the gap on each side.
TEST(Stage, VisibleAreaFollowsTheAspectRatio) {
    struct Case {
        int width, height;
        Size visible, gap;
    };
    for (const Case& c : {Case{1334, 750, {1334, 750}, {0, 0}},
                          {2340, 1080, {1625, 750}, {145.5, 0}},
                          {2048, 1536, {1334, 1000.5}, {0, 125.25}},
                          {1280, 720, {1334, 750.375}, {0, 0.1875}}}) {
        Stage::setWindowSize(c.width, c.height);
        EXPECT_NEAR(Stage::size().width, c.visible.width, 1e-9);
        EXPECT_NEAR(Stage::size().height, c.visible.height, 1e-9);
        EXPECT_NEAR(Stage::marginBeyondDesign().width, c.gap.width, 1e-9);
        EXPECT_NEAR(Stage::marginBeyondDesign().height, c.gap.height, 1e-9);
    }
    // The window size is shared by all tests, so it is put back.
    Stage::setWindowSize(1334, 750);
}

// Unlike setWindowSize(), resizeWindow() keeps the visible points and fits a frame of the same
// shape into the new window. For 1920 x 1080 the width decides: 750 * 1920 / 1334 = 1079.46,
// rounded to 1079. An empty window still gets a frame of one pixel.
TEST(Stage, KeepsTheVisibleAreaWhenTheWindowIsResized) {
    struct Case {
        int width, height;  // the window's first size
        int newWidth, newHeight;
        Size frame;
    };
    for (const Case& c : {Case{1334, 750, 1334, 750, {1334, 750}},
                          {1334, 750, 1920, 1080, {1920, 1079}},
                          {1334, 750, 3840, 2400, {3840, 2159}},
                          {1334, 750, 2000, 750, {1334, 750}},
                          {1080, 1080, 1920, 1000, {1000, 1000}},
                          {2340, 1080, 1170, 900, {1170, 540}},
                          {1334, 750, 0, 0, {1, 1}}}) {
        Stage::setWindowSize(c.width, c.height);
        const Size visible = Stage::size();
        Stage::resizeWindow(c.newWidth, c.newHeight);
        EXPECT_EQ(Stage::windowSize(), c.frame) << c.newWidth;
        EXPECT_EQ(Stage::size(), visible);
        // Rounding to whole pixels may shift the width by up to half a pixel, hence the tolerance.
        EXPECT_NEAR(Stage::pixelsPerPoint() * visible.width, c.frame.width, 0.51) << c.newWidth;
    }
    Stage::setWindowSize(1334, 750);
}
