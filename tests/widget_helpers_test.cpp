// Tests small helpers for widgets: countdowns, disabled buttons, pools of nodes, rows, angles, text files.
#include <gmock/gmock.h>

#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "src/parts/widgets/ButtonEx.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/NodePool.h"
#include "src/player/User.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using WidgetHelpers = OnStage;

// Each test puts nodes on the test stage, calls a helper and reads back the text, style, position
// or file that results. Countdowns get their end as server time in seconds, and the tests let 60
// ticks pass for each second. The tests of buttons, pools and rows see the effect directly after
// the call, without ticks.
TEST_F(WidgetHelpers, CountdownsShowTheTimeLeft) {
    constexpr int64_t kHour = 3600, kDay = 24 * kHour;
    struct Case {
        int64_t left;
        CountDownPara para;
        const char *now, *aSecondLater;
    };
    // Without a format, hours run on past a day: 9 * 24 = 216. Format 2 shows the two largest
    // units, so a day, an hour and a minute read the same a second later, while format 1 leaves
    // out the day and drops to 0 minutes. A time that has passed counts as 0.
    for (const Case& c :
         {Case{125, {}, "02:05", "02:04"}, Case{kHour, {}, "01:00:00", "59:59"},
          Case{9 * kDay, {}, "216:00:00", "215:59:59"}, Case{125, {.strFormat = "(%s)"}, "(02:05)", "(02:04)"},
          Case{10, {.showWithNumber = true}, "10", "9"}, Case{125, {.formatType = 2}, "2分5秒", "2分4秒"},
          Case{kDay + kHour + 60, {.formatType = 2}, "1天1时", "1天1时"},
          Case{kDay + kHour + 60, {.formatType = 1}, "1时1分", "1时0分"}, Case{125, {.formatType = 3}, "2分", "2分"},
          Case{125, {.formatType = 2, .notSimple = true}, "00:02:05", "00:02:04"},
          Case{-5, {.formatType = 2}, "0秒", "0秒"}}) {
        auto* text = root->add<Text>();
        // The server time is in milliseconds, the end of a countdown in seconds.
        startCountDown(text, PD::getServerTime() / 1000 + c.left, c.para);
        ticks(2);
        EXPECT_EQ(text->text(), c.now);
        ticks(60);
        EXPECT_EQ(text->text(), c.aSecondLater);
        text->remove();
    }
    std::vector<Text*> texts;
    // Many countdowns with the same end must change together, none of them a second late.
    for (int i = 0; i < 100; ++i) {
        texts.push_back(root->add<Text>());
        startCountDown(texts.back(), PD::getServerTime() / 1000 + 125);
    }
    ticks(62);
    for (const Text* text : texts) EXPECT_EQ(text->text(), "02:04");
}

TEST_F(WidgetHelpers, CountdownsEndOnceUnlessReplacedOrStopped) {
    std::vector<std::string> ended;
    auto* text = root->add<Text>();
    // All calls use the same text, so a new countdown replaces the one before. The name is
    // captured by value because the callback runs after this function has returned.
    auto start = [&](const char* name, int seconds) {
        startCountDown(text, PD::getServerTime() / 1000 + seconds,
                       {.callback = [&ended, name] { ended.push_back(name); }});
    };
    // This one is due at once but is replaced before a tick passes, so its callback must not come,
    // not even from within the call.
    start("replaced", 0);
    start("first", 2);
    ticks(300);
    // Taking the list also empties it for the next step. Five seconds have passed for a countdown
    // of two, so a second call of the callback would show.
    EXPECT_THAT(std::exchange(ended, {}), ElementsAre("first"));
    start("replaced", 0);
    start("over", -5);
    ticks(300);
    EXPECT_THAT(std::exchange(ended, {}), ElementsAre("over"));
    start("stopped", 2);
    ticks(10);
    stopCountDown(text);
    ticks(300);
    start("removed", 2);
    text->remove();
    ticks(300);
    EXPECT_TRUE(ended.empty());
}

TEST_F(WidgetHelpers, DisabledButtonsTurnGrey) {
    constexpr Color kRed{255, 0, 0}, kBlue{0, 0, 255}, kWhite{255, 255, 255}, kGrey{130, 130, 130};
    auto* button = root->add<Button>();
    auto* plain = button->add<Text>("a", 20, kRed);
    auto* outlined = button->add<Text>("b", 20, kRed);
    outlined->setOutline(kBlue, 3);
    auto* icon = button->add<Node>();
    // Text without an outline turns white; text with one keeps its width of 3 and gets a grey
    // outline.
    ButtonEx::setEnabledEx(button, false);
    EXPECT_EQ(plain->style().color, kWhite);
    EXPECT_EQ(plain->style().outlineWidth, 0);
    EXPECT_EQ(outlined->style().outline, kGrey);
    EXPECT_EQ(outlined->style().outlineWidth, 3);
    EXPECT_TRUE(icon->grey());
    ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(outlined->style().outline, kBlue);
    EXPECT_FALSE(icon->grey());

    plain->setColor(kBlue);
    ButtonEx::setEnabledEx(button, false);
    ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(plain->style().color, kRed);  // its colour at the first call
    plain->setColor(kBlue);
    // Saves the present colours anew. Without this call, enabling would bring back the red from
    // the first call, as above.
    ButtonEx::saveTextOldState(button);
    ButtonEx::setEnabledEx(button, false);
    ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(plain->style().color, kBlue);
}

TEST_F(WidgetHelpers, ButtonsInListsCanBeClickedWhilePartlyVisible) {
    Node* list = root->add<Node>();
    list->setAnchor({0, 0});
    // The list stands away from 0, so mixing up positions in the list with those on the screen
    // would give wrong answers.
    list->setPosition({0, 100});
    list->setSize({300, 400});
    Node* button = list->add<Node>();
    button->setAnchor({0, 0});
    button->setSize({100, 50});
    // The list shows 0 to 400 and the button is 50 high: at -60 it ends at -10, out of sight, at
    // -40 it ends at 10, and at 390 its lowest 10 are still inside.
    for (const auto& [y, canBeClicked] : {std::pair{-60, false}, {-40, true}, {200, true}, {390, true}, {410, false}}) {
        button->setY(y);
        EXPECT_EQ(AM::checkBtnCanClick(list, button), canBeClicked) << y;
    }
}

TEST_F(WidgetHelpers, PoolsReturnTheFirstNodeWithoutItsActions) {
    Node *pool = NodePool::create(root), *otherPool = NodePool::create(root);
    EXPECT_NE(pool->name(), otherPool->name());
    Node *a = root->add<Node>(), *b = root->add<Node>();
    // The action lasts a second and no tick passes, so it would still be there if the pool didn't
    // stop it.
    a->run(Act::moveBy(1, {10, 0}));
    NodePool::put(pool, a);
    NodePool::put(pool, b);
    EXPECT_FALSE(a->visibleInTree());
    EXPECT_EQ(NodePool::get(pool, root), a);
    EXPECT_FALSE(a->hasActions());
    EXPECT_EQ(NodePool::size(pool), 1u);
    NodePool::clear(pool);
    EXPECT_FALSE(b->isValid());
    EXPECT_EQ(NodePool::get(otherPool, root), nullptr);
}

TEST_F(WidgetHelpers, RowsSkipHiddenNodesAndWidenTheirParent) {
    Node* parent = root->add<Node>();
    parent->setSize({100, 20});
    for (double width : {40.0, 60.0, 30.0}) {
        Node* child = parent->add<Node>();
        child->setName("c" + std::to_string(int(width)));
        child->setSize({width, 10});
    }
    parent->child("c60")->setVisible(false);
    // The row starts at (100 - 80) / 2 = 10. Positions are centres: 10 + 20 = 30 for the first, 10
    // + 40 + 10 + 15 = 75 for the second.
    AM::sortChildren(parent, {.gap = 10});
    EXPECT_EQ(parent->child("c40")->x(), 30);  // the row is 80 wide, in the middle of 100
    EXPECT_EQ(parent->child("c30")->x(), 75);
    // With anchor 2 the first child ends at the parent's right edge.
    AM::sortChildren(parent, {.anchor = 2});
    EXPECT_EQ(parent->child("c40")->x() + 20, 100);
    // 40 + 30 + 60 = 130 is more than the parent's 100, so the parent grows.
    AM::sortChildren(parent, {.padding = 60});
    EXPECT_EQ(parent->width(), 130);
}

TEST_F(WidgetHelpers, AnglesAreClockwise) {
    EXPECT_EQ(AM::getRAngle(-30), 330);
    EXPECT_EQ(AM::getRAngle(720), 0);
    // Straight up is -90, as y grows upwards and angles grow clockwise from the right.
    EXPECT_EQ(AM::getPointAngle({0, 0}, {0, 5}), -90);
    EXPECT_EQ(AM::getPointAngle({0, 0}, {0, -5}), 90);
    // The angle and length between two points, put together again, must lead from the first to the
    // second.
    const Vec2 target =
        AM::getPointMove({3, 4}, AM::getPointAngle({3, 4}, {-7, 9}), AM::getLineSize({3, 4}, {-7, 9}), true);
    EXPECT_EQ(target, (Vec2{-7, 9}));
}

TEST_F(WidgetHelpers, TextFilesStayInTheGamesFolder) {
    SET::SHOW_LOG = false;  // log lines need the time from the phone
    EXPECT_TRUE(AM::writeStringToFile("你好", "widget_helpers_test", "a.txt"));
    EXPECT_EQ(AM::readStringFromFile("widget_helpers_test/", "a.txt"), "你好");
    EXPECT_EQ(AM::readStringFromFile("widget_helpers_test", "none.txt"), "");
    // Refused are a step up in the folder, a step up in the file name, a folder from the root of
    // the disk, and an empty name.
    for (auto [folder, file] :
         {std::pair{"../up", "a"}, {"widget_helpers_test", "../a"}, {"/etc", "a"}, {"widget_helpers_test", ""}}) {
        EXPECT_FALSE(AM::writeStringToFile("x", folder, file)) << folder << file;
    }
    AM::removeDirs("widget_helpers_test/");
    // The setting is shared by the whole program, so later tests need it back.
    SET::SHOW_LOG = true;
}
