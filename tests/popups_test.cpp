// The common popups, played by finger: dialogs, loading overlays, toasts, finger guides, the question before diamonds.
#include "engine/base/Guard.h"
#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/text/RichText.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/connection/WifiNode.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/popups/UseDiamondDialog.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/fight/UseDiamondNotice.h"
#include "tests/harness.h"

namespace {
constexpr double kPopIn = 0.5;

class PopupsTest : public ScreenTest {
protected:
    PopupsTest() {
        AM::ELAdd(root, TM::UPDATE_HIDEFEEDAD,
                  [this](const Event& event) { note(event.value.text() == "true" ? "cover" : "uncover"); });
    }
    void note(const std::string& what) { heard += (heard.empty() ? "" : " ") + what; }
    std::function<void()> says(const char* what) {
        return [this, what] { note(what); };
    }
    DialogPara dialog(int kind) {
        return {.showType = kind,
                .func = says("func"),
                .func2 = says("func2"),
                .func3 = says("func3"),
                .title = "title",
                .cofirmText = "yes",
                .cancelText = "no",
                .showClose = true};
    }
    // Something on the screen below, which counts its taps.
    Panel* button(Vec2 at, int& taps) {
        auto* made = root->add<Panel>(Size{100, 100});
        made->setPosition(at);
        made->onClick([&taps] { ++taps; });
        return made;
    }

    std::string heard;
};

TEST_F(PopupsTest, EachDialogAnswersWithItsOwnButtons) {
    PM.basePackage = true;
    struct Case {
        int kind;
        const char *button, *heard;
    };
    const char* words[] = {"",      "text yes",   "text yes",           "*重新连接", "text no yes",
                           "*删除", "title text", "text 取消 yes title"};
    const size_t before = root->children().size();
    for (auto [kind, button, expected] : {Case{1, "btn_qd", "cover func uncover"},
                                          {1, "btn_close", "cover uncover"},
                                          {2, "btn_qd", "cover func uncover"},
                                          {3, "btn_login", "func"},
                                          {3, "btn_connect", "func2"},
                                          {4, "Button_confirm", "func"},
                                          {4, "Button_cancel", "func2"},
                                          {4, "Button_close", "func3"},
                                          {5, "btn_delsure", "func"},
                                          {5, "btn_delcancel", "func2"},
                                          {6, "btn_close", "cover uncover"},
                                          {7, "Button_confirm", "func"},
                                          {7, "Button_cancel", "func2"},
                                          {42, "btn_qd", "cover func uncover"}}) {
        SCOPED_TRACE(std::to_string(kind) + " " + button);
        heard.clear();
        DialogMg::showDialog("text", dialog(kind));
        driver.wait(kPopIn);
        driver.key("back");  // never closes one
        EXPECT_EQ(driver.shown("btn_close"), kind == 1 || kind == 6 || kind > 7);
        EXPECT_TRUE(App::matchesPattern(words[kind > 7 ? 1 : kind], driver.text("DialogPanel")))
            << driver.text("DialogPanel");
        tap(button);
        EXPECT_EQ(heard, expected);
        EXPECT_FALSE(there("DialogPanel"));
    }
    driver.wait(1);
    EXPECT_EQ(root->children().size(), before);  // nothing of them stays
}

TEST_F(PopupsTest, TheFaceOverADialogSaysWhetherItIsTrouble) {
    for (const auto& [trouble, face] : {std::pair{true, "kit/face-dizzy"}, {false, "kit/face-pleased"}}) {
        DialogMg::showDialog("text", {.showType = DialogMg::okOnly, .isFailure = trouble});
        driver.wait(kPopIn);
        EXPECT_EQ(dynamic_cast<Image&>(*driver.node("DialogPanel/bg/peek")).picture(), face);
        tap("btn_qd");
    }
}

// An effect that is over leaves nothing behind, and one that stays is still there.
TEST_F(PopupsTest, AnEffectGoesWhenItIsToldTo) {
    Node* place = root->add<Node>();
    for (const bool goes : {true, false}) {
        int ends = 0;
        Skeleton* effect =
            AM::addSpine(place, "spine/hall/suo_zudui", {.loop = false, .autoRemove = goes, .func = [&] { ++ends; }});
        ASSERT_TRUE(effect);
        EXPECT_TRUE(driver.waitUntil([&] { return ends > 0; }));
        driver.wait(1);
        EXPECT_EQ(ends, 1);
        EXPECT_EQ(place->children().size(), goes ? 0u : 1u);
    }
}

TEST_F(PopupsTest, AFailingAnswerDoesNotKeepTheDialog) {
    DialogMg::showDialog("text", {.func = [] { throw std::runtime_error("on purpose"); }});
    driver.wait(kPopIn);
    const int before = failures();
    tap("btn_qd");
    EXPECT_EQ(failures(), before + 1);
    EXPECT_EQ(heard, "cover uncover");
    EXPECT_FALSE(there("DialogPanel"));
}

TEST_F(PopupsTest, AnAnswerCountsOnlyWhereItWasAsked) {
    for (auto [kind, button, expected] :
         {std::tuple{1, "btn_qd", "cover uncover"}, {2, "btn_qd", "cover uncover"}, {4, "Button_confirm", "func"}}) {
        heard.clear();
        DialogMg::showDialog("text", dialog(kind));
        driver.wait(kPopIn);
        MainScene::status = MainScene::fight;
        tap(button);
        EXPECT_EQ(heard, expected);
        MainScene::status = MainScene::hall;
    }
}

TEST_F(PopupsTest, TheNetworkDialogGoesWhenTheNetworkIsBack) {
    DialogMg::showDialog("", dialog(3));
    DialogMg::showDialog("", dialog(1));
    driver.wait(kPopIn);
    Node* connect = root->find("btn_connect");
    EXPECT_FALSE(root->find("btn_login")->visible());  // without a login of its own there is nowhere to go back to
    EXPECT_EQ(connect->x(), connect->parent()->width() / 2);
    heard.clear();
    AM::ELDis(TM::UPDATE_REMOVE_DIALOGWIFI);
    EXPECT_EQ(heard, "");
    EXPECT_FALSE(there("btn_connect"));
    EXPECT_TRUE(there("btn_qd"));
}

TEST_F(PopupsTest, ALongQuestionCanBeReadToItsEnd) {
    std::string question;
    for (int line = 0; line < 20; ++line) question += "还有更多\n";
    for (const DialogPara& para : {DialogPara(), DialogPara{.showType = DialogMg::longText, .size = {580, 1000}}}) {
        DialogMg::showDialog(question + "真的吗？", para);
        driver.wait(kPopIn);
        auto& view = dynamic_cast<ScrollView&>(*driver.node("ScrollView_1"));
        const Node& text = *view.content()->children().front();
        auto hidden = [&] { return view.worldPoint({0, 0}).y - text.worldPoint({0, 0}).y; };
        EXPECT_GT(hidden(), 0);
        for (int pull = 0; pull < 5; ++pull) playAll({"drag ScrollView_1 0 200", "wait 1"});
        EXPECT_LT(hidden(), 1);
        root->find("DialogPanel")->remove();
    }
}

TEST_F(PopupsTest, BrokenMarkupReadsAsItStands) {
    const std::string name = "<b>坏<名字 & 100";
    DialogMg::showDialog(name, dialog(4));
    auto* text = dynamic_cast<RichText*>(root->find("Node_1")->children().front().get());
    EXPECT_EQ(text->plainText(), name);
    EXPECT_EQ(text->element(0).color, (Color{42, 50, 87}));  // and not white on white
}

TEST_F(PopupsTest, OneBackPressAsksOnceWhetherToLeave) {
    class Screen : public BaseGame {
    public:
        Screen() : BaseGame(BackKey::asksToExit) {}
    };
    auto exitDialogs = [this] {
        return std::count_if(root->children().begin(), root->children().end(),
                             [](const Ref<Node>& child) { return child->name() == "DialogPanel"; });
    };
    root->add<BaseGame>();
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 0);
    root->add<Screen>(), root->add<Screen>();
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);
    EXPECT_EQ(PM.keyboardIndex, 2);
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);  // it is still there
    driver.wait(0.5);
    EXPECT_TRUE(driver.tap("DialogPanel/btn_close")) << driver.why();
    driver.wait(0.5);
    house.phone().options().platform = Platform::ios;
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 0);
    house.phone().options().platform = Platform::android;
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);
}

TEST_F(PopupsTest, ScreensHearHowLongTheAppWasAway) {
    class Screen : public BaseGame {
    public:
        using BaseGame::onBackground, BaseGame::onForeground;
    };
    std::vector<int64_t> away;
    auto* screen = root->add<Screen>();
    screen->onForeground([](int64_t) {});  // each hears it for itself
    screen->onForeground([&](int64_t seconds) { away.push_back(seconds); });
    AM::ELDis("APP_ENTER_FOREGROUND_EVENT");  // it was opened while the app was away
    driver.background(90);
    EXPECT_EQ(away, (std::vector<int64_t>{0, 90}));
}

// --- Loading overlays

class OverlayTest : public PopupsTest {
protected:
    Node* overlay(const char* name = "LoadPanel") { return root->child(name); }
    bool shown(const char* name = "LoadPanel") { return overlay(name) && overlay(name)->visible(); }
    bool spins() { return overlay()->find("bg")->visible(); }
    int dim() { return overlay()->find("touch")->opacity(); }
};

TEST_F(OverlayTest, HidesWhenNobodyWaitsAnyMore) {
    int taps = 0;
    button({200, 200}, taps);
    LoadMg::showLoad(), LoadMg::showLoad();
    driver.tapAt({200, 200});
    LoadMg::removeLoad();
    EXPECT_TRUE(shown());
    LoadMg::removeLoad(), LoadMg::removeLoad();
    EXPECT_FALSE(shown());
    driver.tapAt({200, 200});
    EXPECT_EQ(taps, 1);  // the first one was kept from it

    LoadMg::showLoad(), LoadMg::showLoad(), LoadMg::showLoad();
    LoadMg::removeLoad(true);
    EXPECT_FALSE(shown());
    PM.forceNoShowNet = true;
    EXPECT_FALSE(LoadMg::showLoad());
    EXPECT_FALSE(shown());
}

TEST_F(OverlayTest, ComesInFourWays) {
    LoadMg::showLoad({.type = 0});
    driver.wait(1.9);
    EXPECT_FALSE(spins());
    driver.wait(0.2);
    EXPECT_TRUE(spins());
    EXPECT_EQ(dim(), 0);

    LoadMg::showLoad({.type = 2});
    EXPECT_FALSE(spins());
    EXPECT_EQ(dim(), 0);
    driver.wait(0.6);
    EXPECT_TRUE(spins());
    EXPECT_EQ(dim(), 155);

    LoadMg::showLoad({.type = 0});  // what it had in mind is forgotten ...
    LoadMg::showLoad({.type = 3});  // ... by the next one
    EXPECT_TRUE(spins());
    EXPECT_EQ(dim(), 100);
    LoadMg::showLoad({.type = 0});
    LoadMg::showLoad({.type = 1});  // this one leaves the spinner alone
    EXPECT_FALSE(spins());
    EXPECT_EQ(dim(), 155);
    driver.wait(2.1);
    EXPECT_TRUE(spins());
}

TEST_F(OverlayTest, SaysWhatTheLastOneSaid) {
    auto text = [this] { return driver.text("LoadPanel"); };
    LoadMg::showLoad({.content = "正在连接", .type = 3});
    LoadMg::showLoad({.type = 3});
    EXPECT_EQ(text(), "正在连接");
    LoadMg::removeLoad(true);
    LoadMg::showLoad({.type = 3});
    EXPECT_EQ(text(), "加载中...");
}

TEST_F(OverlayTest, ThoseForAdvertsCloseAfterTenSeconds) {
    LoadMg2::showLoad();
    driver.wait(5);
    LoadMg2::showLoad();
    driver.wait(1);
    LoadMg2::removeLoad();
    driver.wait(3.9);
    EXPECT_TRUE(shown("LoadPanel2"));
    driver.wait(0.2);
    EXPECT_FALSE(shown("LoadPanel2"));
}

TEST_F(OverlayTest, IsBuiltAgainAfterItsParentHasGone) {
    Node* screen = root->add<Node>();
    LoadMg::showLoad({.node = screen});
    screen->remove();
    LoadMg::showLoad();
    LoadMg::removeLoad();
    EXPECT_TRUE(shown());  // the first one still waits
    LoadMg::removeLoad();
    EXPECT_FALSE(shown());
}

TEST_F(PopupsTest, AToastIsAsWideAsItsTextAndGoesByItself) {
    TipMg::showTip("");
    EXPECT_EQ(root->find("TipPanel/bg")->size(), (Size{342, 64}));
    root->removeChildren();
    TipMg::showTip("您的今日免费抽取次数已经用完，请明日再来", {.delaytime = 2});
    Node* box = root->find("TipPanel/bg");
    EXPECT_EQ(box->width(), box->find("content")->width() + 100);
    driver.wait(2.8);
    EXPECT_TRUE(there("TipPanel"));
    driver.wait(0.15);
    EXPECT_FALSE(there("TipPanel"));
}

// --- Finger guides

enum class Closes { no, nextFrame, afterAMoment };

struct GuideCase {
    bool force, hasTarget;
    const char* tapped;  // "target", "elsewhere" or the notice's own button
    int target, elsewhere;
    Closes closes;
    bool inWidget;
};

class GuideTest : public PopupsTest, public testing::WithParamInterface<GuideCase> {};

TEST_P(GuideTest, TakesOrPassesTheTouch) {
    const GuideCase& now = GetParam();
    constexpr Vec2 kTarget{300, 300}, kElsewhere{900, 600};
    int target = 0, elsewhere = 0, closed = 0;
    bool inWidget = false;
    Node* real = button(kTarget, target);
    button(kElsewhere, elsewhere);
    GuidePara para{.parent = root, .forceGuide = now.force, .pos = kTarget, .closeCallback = [&](bool in) {
                       ++closed;
                       inWidget = in;
                   }};
    if (now.hasTarget) para.createWidget = [&] { return real->clone(now.force); };
    const size_t before = root->children().size();
    AM::createGuide(std::move(para));
    ticks(1);

    const std::string name = now.tapped;
    Node* exit = root->find("Button_exit");
    const Vec2 point = name == "target"      ? kTarget
                       : name == "elsewhere" ? kElsewhere
                                             : exit->worldPoint({exit->width() / 2, exit->height() / 2});
    driver.touch(point, TouchPhase::began);
    const bool atOnce = closed;
    driver.touch(point, TouchPhase::ended);
    ticks(2);
    const bool soon = closed;
    if (soon && now.hasTarget) {
        EXPECT_EQ(root->children().size(), before);  // nothing ducks that was never seen
    }
    driver.wait(0.2);
    EXPECT_FALSE(atOnce && now.force);  // a forced one waits for the whole tap
    EXPECT_EQ(soon, now.closes == Closes::nextFrame);
    EXPECT_EQ(closed, now.closes == Closes::no ? 0 : 1);
    EXPECT_EQ(there("GameGuidePanel"), now.closes == Closes::no);
    EXPECT_EQ(inWidget, now.inWidget);
    EXPECT_EQ(target, now.target);
    EXPECT_EQ(elsewhere, now.elsewhere);
}

INSTANTIATE_TEST_SUITE_P(Touches, GuideTest,
                         testing::Values(GuideCase{true, true, "target", 1, 0, Closes::nextFrame, true},
                                         GuideCase{true, true, "elsewhere", 0, 0, Closes::no, false},
                                         GuideCase{false, true, "target", 1, 0, Closes::nextFrame, true},
                                         GuideCase{false, true, "elsewhere", 0, 1, Closes::afterAMoment, false},
                                         GuideCase{true, false, "Button_exit", 0, 0, Closes::nextFrame, true},
                                         GuideCase{true, false, "elsewhere", 0, 0, Closes::no, false},
                                         GuideCase{false, false, "Button_exit", 0, 0, Closes::nextFrame, true},
                                         GuideCase{false, false, "elsewhere", 0, 1, Closes::afterAMoment, false}),
                         [](const auto& info) {
                             const GuideCase& now = info.param;
                             return std::string(now.force ? "Forced" : "Free") + (now.hasTarget ? "" : "Notice") + "_" +
                                    now.tapped;
                         });

TEST_F(PopupsTest, WhatAGuideSaysPartsAtItsComma) {
    const std::pair<const char*, const char*> cases[] = {{"美食值能换好东西，去看看", "美食值能换好东西，\n去看看"},
                                                         {"好，去看看", "好，去看看"}};
    for (const auto& [said, shown] : cases) {
        AM::createGuide({.parent = root, .tipStr = said});
        EXPECT_EQ(root->find<Text>("Text_tip")->text(), shown);
        root->find("GameGuidePanel")->remove();
    }
    AM::createGuide({.parent = root, .noTargetTipStr = "点哪里都行"});
    EXPECT_EQ(root->find<Text>("Text_noTargetTip")->text(), "点哪里都行");
}

TEST_F(PopupsTest, AGuideTurnsTheScreenDimStepByStep) {
    AM::createGuide({.parent = root, .showFade = true});
    Node* dim = root->find("GameGuidePanel")->find("touch");
    ticks(20);
    EXPECT_EQ(dim->opacity(), 200);
    ticks(1);
    EXPECT_EQ(dim->opacity(), 204);
    root->removeChildren();
    AM::createGuide({.parent = root, .alphaBg = true, .alphaBgNum = 70});
    EXPECT_EQ(root->find("GameGuidePanel")->find("touch")->opacity(), 70);
}

TEST_F(PopupsTest, ATipOpensToWhereThereIsRoom) {
    for (auto [x, mirrored] : {std::pair{100.0, false}, {Stage::size().width - 100, true}}) {
        AM::createGuide({.parent = root, .tipStr = "这里", .tipPos = {x, 300}});
        Node* bubble = root->find("guideTipBg");
        const Vec2 left = bubble->worldPoint({0, 0}), right = bubble->worldPoint({bubble->width(), 0});
        EXPECT_EQ(left.x > right.x, mirrored);
        EXPECT_GT(bubble->find("Text_tip")->toWorld().a, 0);  // its text reads from the left all the same
        EXPECT_TRUE(bubble->containsPoint(bubble->find("Text_tip")->worldPoint({130, 10})));
        root->removeChildren();
    }
}

// From the head over the bubble, which is on the screen wherever the guide points, to the hand, also when that is moved.
TEST_F(PopupsTest, TheSnakeThatExplainsReachesTheHand) {
    const Size screen = Stage::size();
    for (Vec2 target :
         {Vec2{60, 60}, {screen.width - 60, 60}, {60, screen.height - 50}, {screen.width - 60, screen.height - 50}}) {
        AM::createGuide({.parent = root,
                         .pos = target,
                         .createWidget = [] { return make<Node>(); },
                         .tipStr = "这里",
                         .tipPos = target + Vec2{0, 60}});
        Node* face = root->find("face");
        const Vec2 head = face->worldPoint({face->width() / 2, face->height() / 2});
        EXPECT_TRUE(head.x > 0 && head.y > 0 && head.x < screen.width && head.y < screen.height);
        Node* hand = root->find("guideNode");
        for (Vec2 move : {Vec2{}, Vec2{200, 100}}) {
            hand->setPosition(hand->position() + move);
            ticks(1);
            const auto& rings = root->find("body")->children();
            const Vec2 tip = hand->position() + hand->find("arm")->position() * hand->scaleX();
            EXPECT_LT((rings.front()->position() - tip).length(), 120);
            for (size_t i = 1; i < rings.size(); ++i)
                EXPECT_LT((rings[i]->position() - rings[i - 1]->position()).length(), rings[i]->width());
        }
        root->removeChildren();
    }
}

// What stands above the control is what the guide is about; and no part of the hand is cut off.
TEST_F(PopupsTest, AGuideAtTheFootOfTheScreenStandsBesideItsControl) {
    const double wide = Stage::size().width;
    auto box = [&](const char* part) {
        const Node* node = root->find(part);
        return node->toWorld().boundsOf({0, 0, node->width(), node->height()});
    };
    for (const double x : {150.0, wide / 2 + 100, wide - 150}) {
        AM::createGuide({.parent = root,
                         .pos = Vec2{x, 60},
                         .createWidget =
                             [] {
                                 auto button = make<Node>();
                                 button->setSize({220, 76});
                                 return button;
                             },
                         .tipStr = "这里",
                         .tipPos = {x, 100}});
        for (const char* part : {"face", "guideTipBg", "hand"}) {
            const Rect at = box(part);
            EXPECT_TRUE(at.x >= 0 && at.y >= -1 && at.right() <= wide) << x << part;
            const bool beside = at.right() < x - 110 || at.x > x + 110;
            EXPECT_TRUE(beside || std::string(part) == "hand") << x << part;
        }
        root->removeChildren();
    }
    AM::createGuide({.parent = root, .noTargetTipPos = Vec2{1200, 300}, .noTargetTipScale = 0.75});
    EXPECT_GE(box("hand").y, -1);
}

TEST_F(PopupsTest, AGuideFollowsDragsAndEndsByCode) {
    std::vector<Vec2> drag;
    int closed = 0;
    auto add = [&](Vec2 point) { drag.push_back(point); };
    GameGuidePanel* guide = AM::createGuide({.parent = root,
                                             .forceGuide = true,
                                             .createWidget = [] { return make<Node>(); },
                                             .closeCallback = [&](bool) { ++closed; },
                                             .dragOnTouchBegan = add,
                                             .dragOnTouchMoved = add,
                                             .dragOnTouchEnded = add});
    driver.touch(Vec2{500, 500}, TouchPhase::began);
    driver.touch(Vec2{600, 500}, TouchPhase::moved);
    driver.touch(Vec2{600, 500}, TouchPhase::ended);
    EXPECT_EQ(drag, (std::vector<Vec2>{{500, 500}, {600, 500}, {600, 500}}));
    guide->removeSelf(true);
    guide->removeSelf(true);
    EXPECT_EQ(closed, 1);
}

// --- Diamonds

class UseDiamondTest : public PopupsTest {
protected:
    // True: the player was asked.
    bool asks() {
        UseDiamond::ask("accept", "100", says("pay"));
        return there("UseDiamondDialog");
    }
    void confirm(bool ticked) {
        driver.wait(kPopIn);
        if (ticked) tap("CheckBox_1");
        tap("Button_confirm");
    }
};

TEST_F(UseDiamondTest, AsksAgainOnTheNextDayAndForAnotherAccount) {
    EXPECT_EQ(play("clock \"2026-12-22 20:00:00\""), "");
    PD::user.accid = "7";
    EXPECT_TRUE(asks());
    confirm(false);
    EXPECT_TRUE(asks());
    driver.wait(kPopIn);
    tap("closeBtn");
    EXPECT_EQ(heard, "pay");

    EXPECT_TRUE(asks());
    confirm(true);
    EXPECT_FALSE(asks());
    EXPECT_EQ(heard, "pay pay pay");
    PD::user.accid = "8";
    EXPECT_TRUE(asks());
    root->removeChildren();
    PD::user.accid = "7";
    EXPECT_FALSE(asks());
    EXPECT_EQ(play("clock \"2026-12-23 00:00:01\""), "");
    EXPECT_TRUE(asks());
}

// A revival's own question is ticked at first, and stands as it was left.
TEST_F(UseDiamondTest, ARevivalAsksUntilItIsToldNotTo) {
    int paid = 0;
    auto asks = [&] {
        AM::showUseDiamondNotice(20, [&] { ++paid; });
        driver.wait(kPopIn);
        return driver.shown("UseDiamondNotice");
    };
    for (const bool ticked : {true, false}) {
        ASSERT_TRUE(asks());
        EXPECT_EQ(driver.text("diamondNum"), "20");
        EXPECT_EQ(dynamic_cast<CheckBox*>(driver.node("CheckBox"))->ticked(), ticked);
        tap("CheckBox");
        tap("btn_confirm");
        driver.wait(0.5);
    }
    EXPECT_FALSE(asks());
    EXPECT_EQ(paid, 3);
}

TEST_F(UseDiamondTest, WhoHasTooFewIsShownTheWayToMore) {
    PD::user.diamond = 60;
    AM::saveLocalData("accept", "1");
    UseDiamond::ask("accept", "100", says("pay"), 60);
    EXPECT_EQ(heard, "pay");
    UseDiamond::ask("accept", "100", says("pay"), 61);  // asks all the same
    EXPECT_FALSE(root->find("Button_confirm")->enabled());
    driver.wait(kPopIn);
    tap("btn_more");
    EXPECT_FALSE(there("UseDiamondDialog"));
    EXPECT_EQ(heard, "pay");
}

TEST_F(UseDiamondTest, AnOldChoiceWithoutADayHoldsForToday) {
    EXPECT_EQ(play("clock \"2026-12-22 20:00:00\""), "");
    AM::saveLocalData("accept", "1");
    EXPECT_FALSE(asks());
    EXPECT_FALSE(asks());
    EXPECT_EQ(play("clock \"2026-12-23 20:00:00\""), "");
    EXPECT_TRUE(asks());
}

TEST_F(PopupsTest, TheConnectionIsShownInThreeGrades) {
    Node* holder = root->add<Node>();
    Node* place = holder->add<Node>();
    place->setPosition({30, 40});
    PD::heart_delay_time = 0;
    Ref<WifiNode> wifi = WifiNode::create({.node = place, .showTime = true});
    EXPECT_EQ(holder->children().size(), 1u);
    EXPECT_EQ(wifi->position(), (Vec2{30, 40}));
    struct Case {
        double delay;
        const char* text;
        Color colour;
    };
    for (auto [delay, text, colour] : {Case{49.9, "49ms", {0, 255, 0}},
                                       {50, "50ms", {255, 255, 0}},
                                       {100, "100ms", {255, 255, 0}},
                                       {100.5, "100ms", {255, 0, 0}},
                                       {12345, "9999ms", {255, 0, 0}}}) {
        PD::heart_delay_time = delay;
        AM::ELDis(TM::UPDATE_WIFI, delay);
        auto time = wifi->find<Text>("txtnode");
        EXPECT_EQ(time->text(), text);
        EXPECT_EQ(time->style().color, colour) << delay;
    }
}
}  // namespace
