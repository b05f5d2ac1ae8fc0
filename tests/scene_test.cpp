// Life, time and order in the scene core.
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/scene/Schedule.h"
#include "tests/on_stage.h"

namespace {
class Scene : public OnStage {
protected:
    std::string heard;
};

struct Probe : Node {
    Probe(std::string& heard, std::string id) : heard(heard) { setName(std::move(id)); }
    void onEnter() override { heard += "+" + name(); }
    void onExit() override { heard += "-" + name() + (isValid() ? "!" : ""); }
    std::string& heard;
};
}  // namespace

TEST_F(Scene, HooksRunInsideTheCallParentsInChildrenOut) {
    auto a = make<Probe>(heard, "a");
    a->add<Probe>(heard, "b")->add<Probe>(heard, "c");
    EXPECT_EQ(heard, "");
    root->addChild(a);
    EXPECT_EQ(heard, "+a+b+c");
    a->remove();
    EXPECT_EQ(heard, "+a+b+c-c-b-a");
    EXPECT_FALSE(a->find("c")->isValid());
    root->addChild(a);
    EXPECT_TRUE(a->find("c")->isValid());
}

TEST_F(Scene, ANodeMayRemoveItsScreenInsideItsOwnCallbackAndGoOn) {
    Node* screen = root->add<Node>();
    Weak<Node> button = screen->add<Node>();
    button->run(Act::sequence({Act::call([&] {
                                   screen->remove();
                                   EXPECT_TRUE(button.get() && !button->isValid());
                                   heard += "on";
                               }),
                               Act::call([&] { heard += "never"; })}));
    ticks(2);
    EXPECT_EQ(heard, "on");
    EXPECT_FALSE(button);
}

TEST_F(Scene, ATimedActionTakesItsTicksAndEndsOnTarget) {
    struct Case {
        double seconds;
        int ticks;
    };
    for (Case c : {Case{0, 1}, {0.01, 1}, {0.1, 6}, {0.25, 15}, {0.26, 16}, {3, 180}}) {
        Node* node = root->add<Node>();
        int done = -1, now = 0;
        node->run(Act::sequence({Act::moveTo(c.seconds, {7, 9}), Act::call([&] { done = now; })}));
        for (now = 1; done < 0 && now < 400; ++now) Loop::tick();
        EXPECT_EQ(done, c.ticks) << c.seconds;
        EXPECT_EQ(node->position(), (Vec2{7, 9}));
    }
}

TEST_F(Scene, ARepeatedActionCallsAtMostOnceATick) {
    int calls = 0;
    root->run(Act::forever(Act::sequence({Act::wait(0.01), Act::call([&] { ++calls; })})));
    ticks(60);
    EXPECT_EQ(calls, 60);
}

TEST_F(Scene, SchedulesKeepTheirRemainderAndMayCancelThemselves) {
    int fast = 0, every = 0, once = 0;
    Schedule::every(0.01, [&](double) { ++fast; });
    int handle = 0;
    handle = Schedule::every(0, [&](double) {
        if (++every == 3) Schedule::cancel(handle);
    });
    Schedule::after(3, [&] { once = int(Clock::ticks()); });
    uint64_t begin = Clock::ticks();
    ticks(3);
    EXPECT_EQ(fast, 5);
    ticks(200);
    EXPECT_EQ(every, 3);
    EXPECT_EQ(once - int(begin), 180);
    Schedule::cancel(handle);
}

TEST_F(Scene, WorkOnADetachedNodeWaitsUntilItEnters) {
    auto node = make<Node>();
    int ran = 0, timed = 0, event = 0;
    node->run(Act::sequence({Act::wait(0.05), Act::call([&] { ++ran; })}));
    node->after(0.05, [&] { ++timed; });
    Events::listen(node, "k", [&](const Event&) { ++event; });
    ticks(10);
    Events::dispatch("k");
    EXPECT_EQ(ran + timed + event, 0);
    root->addChild(node);
    ticks(2);
    EXPECT_EQ(ran + timed, 0);
    ticks(1);
    Events::dispatch("k");
    EXPECT_EQ(ran * 100 + timed * 10 + event, 111);
    node->detach();
    Events::dispatch("k");
    EXPECT_EQ(event, 1);
    root->addChild(node);
    Events::dispatch("k");
    EXPECT_EQ(event, 2);
    node->remove();
    root->addChild(node);
    Events::dispatch("k");
    EXPECT_EQ(event, 2);
}

TEST_F(Scene, EventsReachTheTopmostFirstAndSkipWhoLeaves) {
    Node* low = root->add<Node>();
    Node* high = root->add<Node>();
    Node* form = low->add<Node>();
    form->setGlobalOrder(90);
    Events::listen(low, "k", [&](const Event& e) { heard += "low" + e.value.text(); });
    Events::listen(high, "k", [&](const Event&) {
        heard += "high ";
        Events::listen(low, "k", [&](const Event&) { heard += "late"; });
    });
    Events::listen(form, "k", [&](const Event& e) {
        heard += e.hasValue() ? "form " : "none ";
        if (!e.hasValue()) low->remove();
    });
    Events::dispatch("k", 0);
    EXPECT_EQ(heard, "form high low0");
    heard.clear();
    Events::dispatch("k", false);
    EXPECT_EQ(heard, "none high ");
}

TEST_F(Scene, WhatIsThrownEndsThatCallAlone) {
    Events::listen(root->add<Node>(), "k", [&](const Event&) { heard += "second"; });
    Events::listen(root->add<Node>(), "k", [](const Event&) { throw std::runtime_error("x"); });
    Events::dispatch("k");
    EXPECT_EQ(heard, "second");
    heard.clear();
    auto fail = [] { throw std::runtime_error("x"); };
    root->run(Act::sequence(
        {Act::call(fail), Act::change(0.05, 0, 1, [&](double) { fail(); }), Act::call([&] { heard += "later"; })}));
    ticks(5);
    EXPECT_EQ(heard, "later");
}

TEST_F(Scene, WhatATickStartsNeverFiresInIt) {
    std::vector<uint64_t> took;
    auto note = [&, asked = Clock::ticks() + 1] { took.push_back(Clock::ticks() - asked); };
    Loop::postInput([&] {
        Loop::post(note);
        Loop::postAfter(0, note);
        Schedule::after(0, note);
        root->after(0, note);
        root->run(Act::call(note));
    });
    ticks(3);
    EXPECT_EQ(took, std::vector<uint64_t>(5, 1));
}

TEST_F(Scene, AnotherSceneMayBeAskedForInsideACallback) {
    Weak<Node> old = root->add<Node>();
    old->after(0, [&] {
        root = nullptr;
        Stage::run(make<Probe>(heard, "new"));
        EXPECT_TRUE(old.get() && !old->isValid());
        EXPECT_EQ(heard, "+new");
    });
    ticks(2);
    EXPECT_FALSE(old);
}

TEST_F(Scene, PlacesGoThroughEveryParent) {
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
    EXPECT_NEAR(middle.y, 200, 1e-9);  // mirrored, then turned clockwise
    EXPECT_TRUE(child->containsPoint(middle));
    EXPECT_FALSE(child->containsPoint({100, 100}));
    parent->setClipping(true);
    child->setPosition({250, 50});
    EXPECT_FALSE(child->containsPoint(child->worldPoint({10, 5})));
    parent->setScale(0);
    EXPECT_FALSE(child->containsPoint({100, 100}));
}

TEST_F(Scene, ChildrenStandInOrderWithTiesAsAdded) {
    for (auto [name, order] : {std::pair{"a", 0}, {"b", 0}, {"c", -1}, {"d", 5}, {"e", 0}}) {
        auto child = make<Node>();
        child->setName(name);
        root->addChild(child, order);
    }
    root->child("a")->setOrder(9);
    root->child("a")->setOrder(0);
    for (const auto& child : root->children()) heard += child->name();
    EXPECT_EQ(heard, "cabed");
    EXPECT_EQ(root->find("x/y"), nullptr);
    EXPECT_EQ(root->find(""), nullptr);
}

TEST_F(Scene, PathsGoThroughNodesWithoutAName) {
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

TEST_F(Scene, TheBackgroundIsNeverOneLongTick) {
    int calls = 0;
    root->every(1, [&](double) { ++calls; });
    Loop::enterBackground();
    Clock::advance(3600);
    ticks(5);
    EXPECT_EQ(calls, 0);
    Loop::enterForeground();
    ticks(60);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(Clock::seconds(), 3601);
}

TEST(Stage, VisibleAreaFollowsTheAspect) {
    struct Case {
        int w, h;
        Size visible, gap;
    };
    for (const Case& c : {Case{1334, 750, {1334, 750}, {0, 0}},
                          {2340, 1080, {1625, 750}, {145.5, 0}},
                          {2048, 1536, {1334, 1000.5}, {0, 125.25}},
                          {1280, 720, {1334, 750.375}, {0, 0.1875}}}) {
        Stage::setFrame(c.w, c.h);
        EXPECT_NEAR(Stage::size().width, c.visible.width, 1e-9);
        EXPECT_NEAR(Stage::size().height, c.visible.height, 1e-9);
        EXPECT_NEAR(Stage::gap().width, c.gap.width, 1e-9);
        EXPECT_NEAR(Stage::gap().height, c.gap.height, 1e-9);
    }
    Stage::setFrame(1334, 750);
}

TEST(Stage, KeepsItsVisibleAreaWhateverTheWindowBecomes) {
    struct Case {
        int w, h;  // the window's first size
        int newW, newH;
        Size frame;
    };
    for (const Case& c : {Case{1334, 750, 1334, 750, {1334, 750}},
                          {1334, 750, 1920, 1080, {1920, 1079}},
                          {1334, 750, 3840, 2400, {3840, 2159}},
                          {1334, 750, 2000, 750, {1334, 750}},
                          {1080, 1080, 1920, 1000, {1000, 1000}},
                          {2340, 1080, 1170, 900, {1170, 540}},
                          {1334, 750, 0, 0, {1, 1}}}) {
        Stage::setFrame(c.w, c.h);
        const Size visible = Stage::size();
        Stage::resizeFrame(c.newW, c.newH);
        EXPECT_EQ(Stage::frame(), c.frame) << c.newW;
        EXPECT_EQ(Stage::size(), visible);
        EXPECT_NEAR(Stage::pixelsPerPoint() * visible.width, c.frame.width, 0.51) << c.newW;
    }
    Stage::setFrame(1334, 750);
}
