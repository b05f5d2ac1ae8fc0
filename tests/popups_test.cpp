// Tests the common popups: dialogs, loading overlays, toasts, finger guides, and the question before diamonds are
// spent.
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
// Seconds the tests wait after opening a popup and before they read it or tap in it.
constexpr double kPopIn = 0.5;

// Collects everything that happens in one string, in the order it happens. Comparing the whole
// string therefore checks which callbacks ran, how often, in what order, and that nothing else
// ran.
class PopupsTest : public ScreenTest {
protected:
    // Records the event in the same string as the callbacks, so a test can see on which side of a
    // callback it was sent. "cover func uncover" means that func ran between the two events. Any
    // value other than "true" counts as "uncover".
    PopupsTest() {
        AM::ELAdd(root, TM::UPDATE_HIDEFEEDAD,
                  [this](const Event& event) { addCall(event.value.text() == "true" ? "cover" : "uncover"); });
    }
    void addCall(const std::string& name) { calls += (calls.empty() ? "" : " ") + name; }
    // The returned function keeps the pointer and not a copy of the text, so pass string literals.
    // It also uses the fixture, which has to outlive it.
    std::function<void()> recordsCall(const char* name) {
        return [this, name] { addCall(name); };
    }
    // Fills in every callback and label for every kind, so a test notices when a kind uses the
    // wrong one. The three callbacks record different names for the same reason.
    DialogPara dialog(int kind) {
        return {.showType = kind,
                .func = recordsCall("func"),
                .func2 = recordsCall("func2"),
                .func3 = recordsCall("func3"),
                .title = "title",
                .cofirmText = "yes",
                .cancelText = "no",
                .showClose = true};
    }
    // Adds a control that counts its taps.
    Panel* button(Vec2 at, int& taps) {
        auto* panel = root->add<Panel>(Size{100, 100});
        panel->setPosition(at);
        // The counter is captured by reference and must live as long as the control can be tapped.
        panel->onClick([&taps] { ++taps; });
        return panel;
    }

    std::string calls;
};

TEST_F(PopupsTest, DialogButtonsCallTheirFunctions) {
    PM.basePackage = true;
    struct Case {
        int kind;
        const char *button, *expected;
    };
    // Patterns for the visible text, indexed by the value of the dialog kind, so their order has
    // to follow the constants in DialogMg. An asterisk stands for text that isn't compared.
    const char* words[] = {"",      "text yes",   "text yes",           "*重新连接", "text no yes",
                           "*删除", "title text", "text 取消 yes title"};
    const size_t before = root->children().size();
    using namespace DialogMg;
    constexpr int kUnknown = 42;  // treated like `okAndClose`
    // Kinds without "cover" and "uncover" in their result must not send the event at all. Where
    // both appear around func, the callback has to run before the closing event.
    for (auto [kind, button, expected] : {Case{okAndClose, "btn_qd", "cover func uncover"},
                                          {okAndClose, "btn_close", "cover uncover"},
                                          {okOnly, "btn_qd", "cover func uncover"},
                                          {network, "btn_login", "func"},
                                          {network, "btn_connect", "func2"},
                                          {custom, "Button_confirm", "func"},
                                          {custom, "Button_cancel", "func2"},
                                          {custom, "Button_close", "func3"},
                                          {photo, "btn_delsure", "func"},
                                          {photo, "btn_delcancel", "func2"},
                                          {notice, "btn_close", "cover uncover"},
                                          {longText, "Button_confirm", "func"},
                                          {longText, "Button_cancel", "func2"},
                                          {kUnknown, "btn_qd", "cover func uncover"}}) {
        SCOPED_TRACE(std::to_string(kind) + " " + button);
        // Has to come before the dialog opens, because opening can already record "cover".
        calls.clear();
        DialogMg::showDialog("text", dialog(kind));
        driver.wait(kPopIn);
        driver.key("back");  // doesn't close a dialog
        // Every dialog is opened with showClose set, but only these kinds have a btn_close. The
        // custom kind has its own Button_close instead.
        EXPECT_EQ(driver.shown("btn_close"), kind == okAndClose || kind == notice || kind == kUnknown);
        // The unknown kind, 42, would read past the end of the array, so it uses the entry of
        // okAndClose.
        EXPECT_TRUE(App::matchesPattern(words[kind == kUnknown ? okAndClose : kind], driver.text("DialogPanel")))
            << driver.text("DialogPanel");
        tap(button);
        EXPECT_EQ(calls, expected);
        EXPECT_FALSE(hasNode("DialogPanel"));
    }
    // Gives closed dialogs time to go completely. The root must then have as many children as
    // before the first dialog, so none of the kinds leaves a node behind.
    driver.wait(1);
    EXPECT_EQ(root->children().size(), before);
}

TEST_F(PopupsTest, DialogFaceShowsWhetherItIsAFailure) {
    for (const auto& [isFailure, face] : {std::pair{true, "kit/face-dizzy"}, {false, "kit/face-pleased"}}) {
        DialogMg::showDialog("text", {.showType = DialogMg::okOnly, .isFailure = isFailure});
        driver.wait(kPopIn);
        EXPECT_EQ(dynamic_cast<Image&>(*driver.node("DialogPanel/bg/peek")).picture(), face);
        tap("btn_qd");
    }
}

TEST_F(PopupsTest, AutoRemoveRemovesAFinishedAnimation) {
    Node* place = root->add<Node>();
    // The order of the cases matters: the first effect removes itself and leaves the place empty,
    // so the second count is 1 for the effect that stays. The other way round, the effect that
    // stays would be counted in both cases.
    for (const bool autoRemove : {true, false}) {
        int ends = 0;
        Skeleton* effect = AM::addSpine(place, "spine/hall/suo_zudui",
                                        {.loop = false, .autoRemove = autoRemove, .func = [&] { ++ends; }});
        ASSERT_TRUE(effect);
        EXPECT_TRUE(driver.waitUntil([&] { return ends > 0; }));
        // Leaves time for a second call of the callback, which would make the count 2, and for the
        // removal of the node.
        driver.wait(1);
        EXPECT_EQ(ends, 1);
        EXPECT_EQ(place->children().size(), autoRemove ? 0u : 1u);
    }
}

// An exception in a callback is reported as exactly one failure and goes no further. The dialog
// still closes and still sends "uncover", so whatever listens to the event isn't left in the
// covered state.
TEST_F(PopupsTest, DialogClosesAfterAnExceptionInItsCallback) {
    DialogMg::showDialog("text", {.func = [] { throw std::runtime_error("on purpose"); }});
    driver.wait(kPopIn);
    const int before = failureCount();
    tap("btn_qd");
    EXPECT_EQ(failureCount(), before + 1);
    EXPECT_EQ(calls, "cover uncover");
    EXPECT_FALSE(hasNode("DialogPanel"));
}

TEST_F(PopupsTest, PlainDialogsIgnoreAConfirmationAfterAStateChange) {
    using namespace DialogMg;
    for (auto [kind, button, expected] : {std::tuple{okAndClose, "btn_qd", "cover uncover"},
                                          {okOnly, "btn_qd", "cover uncover"},
                                          {custom, "Button_confirm", "func"}}) {
        calls.clear();
        DialogMg::showDialog("text", dialog(kind));
        driver.wait(kPopIn);
        // The state changes while the dialog is open. The two plain kinds then skip func but close
        // as usual, while the custom kind calls func regardless of the state.
        MainScene::status = MainScene::fight;
        tap(button);
        EXPECT_EQ(calls, expected);
        // Puts the state back, so that the next dialog opens in the hall and sees a change of its
        // own.
        MainScene::status = MainScene::hall;
    }
}

TEST_F(PopupsTest, NetworkDialogClosesAfterReconnecting) {
    DialogMg::showDialog("", dialog(DialogMg::network));
    // A second dialog of another kind shows that the event below closes only the network dialog.
    DialogMg::showDialog("", dialog(DialogMg::okAndClose));
    driver.wait(kPopIn);
    Node* connect = root->find("btn_connect");
    EXPECT_FALSE(root->find("btn_login")->visible());  // this app has no login screen to go back to
    // With the login button hidden, the remaining button moves to the middle.
    EXPECT_EQ(connect->x(), connect->parent()->width() / 2);
    // Drops the "cover" of the second dialog. What follows must stay empty, because closing
    // through the event calls neither func nor func2.
    calls.clear();
    AM::ELDis(TM::UPDATE_REMOVE_DIALOGWIFI);
    EXPECT_EQ(calls, "");
    EXPECT_FALSE(hasNode("btn_connect"));
    EXPECT_TRUE(hasNode("btn_qd"));
}

TEST_F(PopupsTest, LongTextsScrollToTheirEnd) {
    std::string question;
    for (int line = 0; line < 20; ++line) question += "还有更多\n";
    // Covers the default kind, which scrolls when its text is too long, and the long text kind
    // with a size of its own.
    for (const DialogPara& para : {DialogPara(), DialogPara{.showType = DialogMg::longText, .size = {580, 1000}}}) {
        DialogMg::showDialog(question + "真的吗？", para);
        driver.wait(kPopIn);
        auto& view = dynamic_cast<ScrollView&>(*driver.node("ScrollView_1"));
        const Node& text = *view.content()->children().front();
        // Height of the text below the lower edge of the view. World y grows upwards: with the
        // view starting at 100 and the text at -300, 400 are still hidden. At the end of the text
        // it is about 0.
        auto hidden = [&] { return view.worldPoint({0, 0}).y - text.worldPoint({0, 0}).y; };
        EXPECT_GT(hidden(), 0);
        // One drag moves the text by a limited distance, so several are needed. The second of
        // waiting lets the view settle before the next drag.
        for (int pull = 0; pull < 5; ++pull) playAll({"drag ScrollView_1 0 200", "wait 1"});
        EXPECT_LT(hidden(), 1);
        // Removes the dialog directly, so that the searches of the next round find the new one.
        root->find("DialogPanel")->remove();
    }
}

TEST_F(PopupsTest, BrokenMarkupIsShownAsPlainText) {
    // Contains a tag that is never closed, a stray angle bracket and a bare ampersand. All of
    // these characters have to be displayed, since a player may choose such a name.
    const std::string name = "<b>坏<名字 & 100";
    DialogMg::showDialog(name, dialog(DialogMg::custom));
    auto* text = dynamic_cast<RichText*>(root->find("Node_1")->children().front().get());
    EXPECT_EQ(text->plainText(), name);
    EXPECT_EQ(text->element(0).color, (Color{42, 50, 87}));  // would be white on white otherwise
}

TEST_F(PopupsTest, BackKeyOpensOneExitDialog) {
    class Screen : public BaseGame {
    public:
        Screen() : BaseGame(BackKey::asksToExit) {}
    };
    // Counts the dialogs, because hasNode couldn't tell one from two.
    auto exitDialogs = [this] {
        return std::count_if(root->children().begin(), root->children().end(),
                             [](const Ref<Node>& child) { return child->name() == "DialogPanel"; });
    };
    // A screen that doesn't ask to exit leaves the back key without effect.
    root->add<BaseGame>();
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 0);
    root->add<Screen>();
    root->add<Screen>();
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);
    // Three screens are open, but only the two that ask to exit are counted. Together they still
    // open a single dialog.
    EXPECT_EQ(PM.keyboardIndex, 2);
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);  // the first dialog is still open
    driver.wait(0.5);
    EXPECT_TRUE(driver.tap("DialogPanel/btn_close")) << driver.why();
    // Lets the dialog disappear, so that the counts below start from zero.
    driver.wait(0.5);
    // The back key opens no dialog on iOS. Switching to Android with the same screens open brings
    // the dialog back, so the platform alone makes the difference.
    app.phone().options().platform = Platform::ios;
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 0);
    app.phone().options().platform = Platform::android;
    driver.key("back");
    EXPECT_EQ(exitDialogs(), 1);
}

TEST_F(PopupsTest, ScreensLearnHowLongTheAppWasInTheBackground) {
    class Screen : public BaseGame {
    public:
        using BaseGame::onBackground, BaseGame::onForeground;
    };
    std::vector<int64_t> away;
    auto* screen = root->add<Screen>();
    screen->onForeground([](int64_t) {});  // each handler is called
    screen->onForeground([&](int64_t seconds) { away.push_back(seconds); });
    AM::ELDis("APP_ENTER_FOREGROUND_EVENT");  // sent without a duration if the screen was opened in the background
    driver.background(90);
    // The event without a duration is reported as 0 seconds, the real stay in the background as
    // 90.
    EXPECT_EQ(away, (std::vector<int64_t>{0, 90}));
}

// --- Loading overlays

class OverlayTest : public PopupsTest {
protected:
    Node* overlay(const char* name = "LoadPanel") { return root->child(name); }
    // An overlay that was never created counts as hidden. The two functions below need an existing
    // overlay, so call showLoad before them.
    bool shown(const char* name = "LoadPanel") { return overlay(name) && overlay(name)->visible(); }
    bool spins() { return overlay()->find("bg")->visible(); }
    int dim() { return overlay()->find("touch")->opacity(); }
};

// Requests are counted: after two calls of showLoad, the first removal leaves the overlay visible
// and the second hides it. One removal too many changes nothing.
TEST_F(OverlayTest, HidesAfterTheLastRequest) {
    int taps = 0;
    button({200, 200}, taps);
    LoadMg::showLoad();
    LoadMg::showLoad();
    driver.tapAt({200, 200});
    LoadMg::removeLoad();
    EXPECT_TRUE(shown());
    LoadMg::removeLoad();
    LoadMg::removeLoad();
    EXPECT_FALSE(shown());
    driver.tapAt({200, 200});
    EXPECT_EQ(taps, 1);  // the overlay blocked the first tap

    LoadMg::showLoad();
    LoadMg::showLoad();
    LoadMg::showLoad();
    // With true, one call drops all three requests.
    LoadMg::removeLoad(true);
    EXPECT_FALSE(shown());
    PM.forceNoShowNet = true;
    // While the flag is set, the request is refused and the overlay stays hidden.
    EXPECT_FALSE(LoadMg::showLoad());
    EXPECT_FALSE(shown());
}

// Type 0 shows the spinner after 2 seconds and never dims. Type 1 dims to 155 at once and shows
// the spinner after 2 seconds. Type 2 does both within 0.6 seconds, and type 3 does both at once
// but dims only to 100. All requests share one overlay, and each new one restarts it in its own
// way, even if the spinner was already visible.
TEST_F(OverlayTest, AppearsInFourWays) {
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

    LoadMg::showLoad({.type = 0});  // the next overlay cancels the delay of this one
    LoadMg::showLoad({.type = 3});
    EXPECT_TRUE(spins());
    EXPECT_EQ(dim(), 100);
    LoadMg::showLoad({.type = 0});
    LoadMg::showLoad({.type = 1});  // doesn't show the spinner earlier
    EXPECT_FALSE(spins());
    EXPECT_EQ(dim(), 155);
    driver.wait(2.1);
    EXPECT_TRUE(spins());
}

TEST_F(OverlayTest, KeepsItsTextUntilItHides) {
    auto text = [this] { return driver.text("LoadPanel"); };
    LoadMg::showLoad({.content = "正在连接", .type = 3});
    // A request without a text keeps the one on display. Only after the overlay was hidden does
    // the default text return.
    LoadMg::showLoad({.type = 3});
    EXPECT_EQ(text(), "正在连接");
    LoadMg::removeLoad(true);
    LoadMg::showLoad({.type = 3});
    EXPECT_EQ(text(), "加载中...");
}

// The ten seconds run from the first request. The second one, at 5 seconds, doesn't extend them,
// and the removal at 6 seconds leaves one request open. The overlay is therefore still there at
// 9.9 seconds and gone at 10.1.
TEST_F(OverlayTest, AdOverlayClosesAfterTenSeconds) {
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

TEST_F(OverlayTest, CanBeShownAfterItsParentWasRemoved) {
    Node* screen = root->add<Node>();
    LoadMg::showLoad({.node = screen});
    // The overlay goes away with its parent, but its request still counts. The next request shows
    // an overlay on the root, and two removals are needed to hide it.
    screen->remove();
    LoadMg::showLoad();
    LoadMg::removeLoad();
    EXPECT_TRUE(shown());  // one request is still waiting
    LoadMg::removeLoad();
    EXPECT_FALSE(shown());
}

TEST_F(PopupsTest, ToastFitsItsTextAndDisappears) {
    TipMg::showTip("");
    // An empty text gives the smallest box. Longer texts widen it to their own width plus 100.
    EXPECT_EQ(root->find("TipPanel/bg")->size(), (Size{342, 64}));
    root->removeChildren();
    TipMg::showTip("您的今日免费抽取次数已经用完，请明日再来", {.delaytime = 2});
    Node* box = root->find("TipPanel/bg");
    EXPECT_EQ(box->width(), box->find("content")->width() + 100);
    // The toast stays for the 2 seconds of delaytime and a little under a second more: it is still
    // there after 2.8 seconds and gone after 2.95.
    driver.wait(2.8);
    EXPECT_TRUE(hasNode("TipPanel"));
    driver.wait(0.15);
    EXPECT_FALSE(hasNode("TipPanel"));
}

// --- Finger guides

enum class CloseTime { no, nextFrame, afterAMoment };

struct GuideCase {
    bool force, hasTarget;
    const char* tapped;             // "target", "elsewhere", or "Button_exit" on the notice
    int targetTaps, elsewhereTaps;  // expected on the controls below the guide
    CloseTime closes;
    // The value handed to the close callback. It stays false if the guide doesn't close.
    bool inWidget;
};

class GuideTest : public PopupsTest, public testing::WithParamInterface<GuideCase> {};

TEST_P(GuideTest, TakesTouchesOrLetsThemThrough) {
    const GuideCase& testCase = GetParam();
    constexpr Vec2 kTarget{300, 300}, kElsewhere{900, 600};
    int targetTaps = 0, elsewhereTaps = 0, closed = 0;
    bool inWidget = false;
    Node* real = button(kTarget, targetTaps);
    button(kElsewhere, elsewhereTaps);
    GuidePara para{.parent = root, .forceGuide = testCase.force, .pos = kTarget, .closeCallback = [&](bool in) {
                       ++closed;
                       inWidget = in;
                   }};
    // Without createWidget the guide is a notice with an exit button. With it, both the control
    // and its clone exist, yet a tap on the target must be counted exactly once.
    if (testCase.hasTarget) para.createWidget = [&] { return real->clone(testCase.force); };
    const size_t before = root->children().size();
    AM::createGuide(std::move(para));
    ticks(1);

    const std::string name = testCase.tapped;
    Node* exit = root->find("Button_exit");
    // The button is looked up in every case, so a guide with a target needs a Button_exit in its
    // tree too.
    Vec2 point = exit->worldPoint({exit->width() / 2, exit->height() / 2});
    if (name == "target") point = kTarget;
    if (name == "elsewhere") point = kElsewhere;
    driver.touch(point, TouchPhase::began);
    // Taken between pressing and lifting the finger, to tell a guide that closes on the press from
    // one that waits.
    const bool atOnce = closed;
    driver.touch(point, TouchPhase::ended);
    ticks(2);
    const bool soon = closed;
    if (soon && testCase.hasTarget) {
        EXPECT_EQ(root->children().size(), before);  // no closing animation, because the guide was never drawn
    }
    driver.wait(0.2);
    EXPECT_FALSE(atOnce && testCase.force);  // a forced guide waits until the finger is lifted
    EXPECT_EQ(soon, testCase.closes == CloseTime::nextFrame);
    EXPECT_EQ(closed, testCase.closes == CloseTime::no ? 0 : 1);
    EXPECT_EQ(hasNode("GameGuidePanel"), testCase.closes == CloseTime::no);
    EXPECT_EQ(inWidget, testCase.inWidget);
    EXPECT_EQ(targetTaps, testCase.targetTaps);
    EXPECT_EQ(elsewhereTaps, testCase.elsewhereTaps);
}

// A tap on the target or the exit button closes the guide quickly and reports true. A tap
// elsewhere does nothing while the guide is forced. A free guide lets that tap through to the
// control below and closes a moment later, reporting false.
INSTANTIATE_TEST_SUITE_P(Touches, GuideTest,
                         testing::Values(GuideCase{true, true, "target", 1, 0, CloseTime::nextFrame, true},
                                         GuideCase{true, true, "elsewhere", 0, 0, CloseTime::no, false},
                                         GuideCase{false, true, "target", 1, 0, CloseTime::nextFrame, true},
                                         GuideCase{false, true, "elsewhere", 0, 1, CloseTime::afterAMoment, false},
                                         GuideCase{true, false, "Button_exit", 0, 0, CloseTime::nextFrame, true},
                                         GuideCase{true, false, "elsewhere", 0, 0, CloseTime::no, false},
                                         GuideCase{false, false, "Button_exit", 0, 0, CloseTime::nextFrame, true},
                                         GuideCase{false, false, "elsewhere", 0, 1, CloseTime::afterAMoment, false}),
                         [](const auto& info) {
                             const GuideCase& testCase = info.param;
                             // Gives names such as "Forced_target" and "FreeNotice_Button_exit".
                             // GoogleTest needs them to be unique and made of letters, digits and
                             // underscores.
                             return std::string(testCase.force ? "Forced" : "Free") +
                                    (testCase.hasTarget ? "" : "Notice") + "_" + testCase.tapped;
                         });

TEST_F(PopupsTest, GuideTextBreaksAfterItsComma) {
    // The comma is the ninth character of the first text, which is broken after it. In the second
    // it follows a single character, and the text stays on one line.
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

TEST_F(PopupsTest, GuideDimsTheScreenGradually) {
    AM::createGuide({.parent = root, .showFade = true});
    Node* dim = root->find("GameGuidePanel")->find("touch");
    // Twenty ticks bring the opacity to 200, which is 10 a tick on average, but the next tick adds
    // only 4. With alphaBg, the given opacity applies from the start.
    ticks(20);
    EXPECT_EQ(dim->opacity(), 200);
    ticks(1);
    EXPECT_EQ(dim->opacity(), 204);
    root->removeChildren();
    AM::createGuide({.parent = root, .alphaBg = true, .alphaBgNum = 70});
    EXPECT_EQ(root->find("GameGuidePanel")->find("touch")->opacity(), 70);
}

TEST_F(PopupsTest, GuideBubbleOpensWhereThereIsRoom) {
    for (auto [x, mirrored] : {std::pair{100.0, false}, {Stage::size().width - 100, true}}) {
        AM::createGuide({.parent = root, .tipStr = "这里", .tipPos = {x, 300}});
        Node* bubble = root->find("guideTipBg");
        const Vec2 left = bubble->worldPoint({0, 0}), right = bubble->worldPoint({bubble->width(), 0});
        // In a mirrored bubble the left edge lies to the right of the right edge. The text inside
        // is turned back, which shows as a positive horizontal scale, and must still lie within
        // the bubble.
        EXPECT_EQ(left.x > right.x, mirrored);
        EXPECT_GT(bubble->find("Text_tip")->toWorld().a, 0);  // the text isn't mirrored
        EXPECT_TRUE(bubble->containsPoint(bubble->find("Text_tip")->worldPoint({130, 10})));
        root->removeChildren();
    }
}

// The head is on the screen wherever the guide points. The body reaches the hand, also after the hand was moved.
TEST_F(PopupsTest, GuideSnakeReachesFromItsHeadToTheHand) {
    const Size screen = Stage::size();
    // The four corners of the screen, where there is the least room for the head.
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
        // The first move is zero and checks the guide as it was created. The second drags the hand
        // away, and the tick lets the body follow.
        for (Vec2 move : {Vec2{}, Vec2{200, 100}}) {
            hand->setPosition(hand->position() + move);
            ticks(1);
            const auto& rings = root->find("body")->children();
            // The position of the arm is in the hand's own units, so it is scaled before it is
            // added.
            const Vec2 tip = hand->position() + hand->find("arm")->position() * hand->scaleX();
            EXPECT_LT((rings.front()->position() - tip).length(), 120);
            // Neighbouring rings must be closer together than a ring is wide, or the body would
            // have gaps.
            for (size_t i = 1; i < rings.size(); ++i)
                EXPECT_LT((rings[i]->position() - rings[i - 1]->position()).length(), rings[i]->width());
        }
        root->removeChildren();
    }
}

// Nothing may cover the place above the control, which shows what the guide is about. The hand must be on the screen.
TEST_F(PopupsTest, GuideForALowControlIsBesideIt) {
    const double screenWidth = Stage::size().width;
    auto box = [&](const char* part) {
        const Node* node = root->find(part);
        // Bounds in world coordinates, which stay correct for parts that are scaled or mirrored.
        return node->toWorld().boundsOf({0, 0, node->width(), node->height()});
    };
    for (const double x : {150.0, screenWidth / 2 + 100, screenWidth - 150}) {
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
            const Rect area = box(part);
            EXPECT_TRUE(area.x >= 0 && area.y >= -1 && area.right() <= screenWidth) << x << part;
            // The control is 220 wide, so it reaches 110 to each side. At x = 150 it covers 40 to
            // 260, and a part must end before 40 or start after 260. The hand is exempt, as it
            // points at the control.
            const bool beside = area.right() < x - 110 || area.x > x + 110;
            EXPECT_TRUE(beside || std::string(part) == "hand") << x << part;
        }
        root->removeChildren();
    }
    // A notice has no control to point at, but its hand must not leave the screen at the bottom
    // either.
    AM::createGuide({.parent = root, .noTargetTipPos = Vec2{1200, 300}, .noTargetTipScale = 0.75});
    EXPECT_GE(box("hand").y, -1);
}

TEST_F(PopupsTest, GuideReportsDragsAndClosesOnce) {
    std::vector<Vec2> drag;
    int closed = 0;
    // One function records all three phases, so the list also shows their order. Lifting the
    // finger doesn't close this forced guide, and the two calls of removeSelf report the closing
    // once.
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
    // Returns whether the player was asked.
    bool asks() {
        // If the player isn't asked, "pay" is recorded at once. If the player is asked, the dialog
        // stays open, and the test has to close it before the next call, or hasNode would find the
        // old one.
        UseDiamond::ask("accept", "100", recordsCall("pay"));
        return hasNode("UseDiamondDialog");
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
    // Only the confirmed dialog has paid. Closing the second one cost nothing.
    EXPECT_EQ(calls, "pay");

    EXPECT_TRUE(asks());
    confirm(true);
    EXPECT_FALSE(asks());
    // The second payment comes from the ticked confirmation, the third from the call that no
    // longer asked.
    EXPECT_EQ(calls, "pay pay pay");
    PD::user.accid = "8";
    EXPECT_TRUE(asks());
    // Removes the open question of account 8, which would otherwise be taken for one asked to
    // account 7.
    root->removeChildren();
    PD::user.accid = "7";
    EXPECT_FALSE(asks());
    EXPECT_EQ(play("clock \"2026-12-23 00:00:01\""), "");
    EXPECT_TRUE(asks());
}

// The question before a revival is ticked at first, and then keeps the player's choice.
TEST_F(UseDiamondTest, RevivalRemembersWhetherToAskAgain) {
    int paid = 0;
    // Replaces the function of the fixture within this test. When no question appears, the payment
    // has already been made.
    auto asks = [&] {
        AM::showUseDiamondNotice(20, [&] { ++paid; });
        driver.wait(kPopIn);
        return driver.shown("UseDiamondNotice");
    };
    // The first tap unticks the box, so the question comes again, now unticked. The second tap
    // ticks it, so the third call pays without asking. That makes three payments for two
    // questions.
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

TEST_F(UseDiamondTest, PlayersWithTooFewDiamondsCanOpenTheShop) {
    PD::user.diamond = 60;
    AM::saveLocalData("accept", "1");
    // The balance is compared with the last argument and not with the text "100": 60 diamonds are
    // enough for 60, so the saved tick applies and the payment is made at once.
    UseDiamond::ask("accept", "100", recordsCall("pay"), 60);
    EXPECT_EQ(calls, "pay");
    UseDiamond::ask("accept", "100", recordsCall("pay"), 61);  // asks although the box was ticked
    EXPECT_FALSE(root->find("Button_confirm")->enabled());
    driver.wait(kPopIn);
    // Leads away from the question without paying, so the only payment is the one from the first
    // call.
    tap("btn_more");
    EXPECT_FALSE(hasNode("UseDiamondDialog"));
    EXPECT_EQ(calls, "pay");
}

TEST_F(UseDiamondTest, ChoiceOfAnEarlierVersionHoldsForToday) {
    EXPECT_EQ(play("clock \"2026-12-22 20:00:00\""), "");
    // A bare "1" holds no day, yet it counts as a tick made today. The second call shows that the
    // first doesn't use it up, and on the next day the player is asked again.
    AM::saveLocalData("accept", "1");
    EXPECT_FALSE(asks());
    EXPECT_FALSE(asks());
    EXPECT_EQ(play("clock \"2026-12-23 20:00:00\""), "");
    EXPECT_TRUE(asks());
}
}  // namespace
