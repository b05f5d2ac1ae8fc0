// Tests the guides of new players: the tutorial match and the guide of the black-hole mode.
#include "engine/scene/Stage.h"
#include "native/arena/ArenaView.h"
#include "native/NativeLayer.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/phone/NativeBridge.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
class Guide : public testing::Test, protected PlayedGame {
protected:
    void firstLogin() {
        change([&](Json& account) { account.ensure("user").set("is_new", true); });
        start();
        ASSERT_TRUE(driver.waitFor("Panel_1", 30)) << driver.why();
        EXPECT_EQ(app.state(), "fight");
    }
    // Returns what the game has sent about the guide, in order: "12006 -1" to the arena (`guideNextStep`), "1200622
    // show" to analytics.
    std::vector<std::string> guideReports() {
        std::vector<std::string> reports;
        for (const std::string& line : app.sent()) {
            if (line.starts_with("native 12006")) reports.push_back(line.substr(7));
            if (line.starts_with("dot 12006")) reports.push_back(line.substr(4));
        }
        return reports;
    }
};
using Lines = std::vector<std::string>;
}  // namespace

TEST_F(Guide, LeadsToTheHallWithANewSkin) {
    firstLogin();
    playAll({"tap 667,375", "wait 0.3", "native done", "wait 1.2"});  // before the hint has appeared
    EXPECT_TRUE(driver.shown("Text_tip"));
    EXPECT_FALSE(driver.shown("Panel_2"));
    playAll({"wait for Panel_3", "native done", "wait for Panel_4", "native done", "wait for FuhuoPanel 15", "wait 0.5",
             "tap btn_revive", "wait for Panel_5", "native done", "wait for Button_get"});
    EXPECT_FALSE(driver.shown("Image_commonTipBg"));
    EXPECT_EQ(guideReports(),
              (Lines{"1200601 show", "1200601 click", "12006", "1200602 show", "12006", "1200603 show", "12006",
                     "1200604 show", "12006", "1200607 show", "1200607 click", "1200605 show", "1200606 show"}));
    EXPECT_EQ(driver.text("Text_name"), "彩虹独角");
    playAll({"tap Button_get", "expect state hall"});
    driver.wait(1);
    EXPECT_EQ(PD::user.skinID, PD::user.guideSkin);
    EXPECT_TRUE(app.takeSent("dot 1200606 click"));
    EXPECT_EQ(app.state(), "hall");  // and no further match begins
    EXPECT_EQ(account()["user"]["is_new"], false);
}

// The hall first shows the new snake. The popup about the skin's dress value follows later.
TEST_F(Guide, ShowsTheHallBeforeItsPopups) {
    firstLogin();
    onNativeEvent(TM::NativeEventKey::playerGuide, R"({"step":5})");
    playAll({"wait for Button_get", "tap Button_get", "expect state hall"});
    driver.wait(1);
    driver.tapAt(driver.node("btn_bag")->worldPoint({30, 30}));
    playAll({"key back", "wait 0.3"});
    EXPECT_FALSE(app.engine().isQuitting());
    for (const char* window : {"backPackPanel", "UpDressPanel"}) EXPECT_FALSE(driver.node(window)) << window;
    playAll({"wait for UpDressPanel 0.5", "wait 10", "tap btn_bag", "wait for backPackPanel"});
}

// The match is paused during the first hint, during the question, and behind the end screen.
TEST_F(Guide, AsksBeforeItSkips) {
    firstLogin();
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    auto isRunning = [&] {
        const int64_t before = match.world().ticks();
        driver.wait(1);
        return match.world().ticks() > before;
    };
    EXPECT_FALSE(isRunning());
    playAll({"tap 667,375", "wait for Button_jumpOver", "native done", "wait for Panel_3", "native done",
             "wait for Panel_4"});
    guideReports();
    playAll({"tap Button_jumpOver", "key back"});  // ignored: so soon after the tap, the key was meant for the match
    EXPECT_FALSE(isRunning());
    playAll({"key back", "wait 0.1"});
    EXPECT_EQ(guideReports(), (Lines{"12006 -1", "1200622 show", "1200622 close", "12006 -2"}));
    EXPECT_TRUE(isRunning());
    playAll({"tap Button_jumpOver", "tap GuideJumpOverPanel/Button_jumpOver"});
    EXPECT_EQ(guideReports(), (Lines{"12006 -1", "1200622 show", "1200622 click", "12006 -2", "12006 5"}));
    EXPECT_FALSE(isRunning());
    playAll({"wait for Button_get", "tap Button_get", "expect state hall"});
}

TEST_F(Guide, ExplainsWhyTheSnakeDied) {
    firstLogin();
    for (const auto& [death, expected] :
         {std::pair{R"({"isSelf": true, "length": 80})", "text_own 你撞到了边界"},
          {R"({"isSelf": false, "name": "阿呆", "length": 80})", "row_killer 被 阿呆 击败了"}}) {
        onNativeEvent(TM::NativeEventKey::guideFuhuo, death);
        playAll({"wait for FuhuoPanel 5"});
        EXPECT_EQ(play(std::string("expect text ") + expected), "");
        playAll({"wait 0.5", "tap btn_revive", "expect no FuhuoPanel"});
    }
}

// The last hint disappears after five seconds, or when the end screen opens.
TEST_F(Guide, HidesTheLastHintBehindTheEndScreen) {
    firstLogin();
    auto report = [&](const char* step) { onNativeEvent(TM::NativeEventKey::playerGuide, step); };
    report(R"({"step":4})");
    driver.wait(4.5);
    EXPECT_TRUE(driver.shown("Panel_5"));
    report(R"({"step":5})");
    driver.wait(1.5);
    EXPECT_TRUE(driver.shown("Button_get"));
    EXPECT_FALSE(driver.shown("Image_commonTipBg"));
}

// If the request for the reward fails, the player can try again. The reward is credited once. The player already has
// its skin, so the dress value doesn't rise.
TEST_F(Guide, RewardsTheBlackHoleGuideOnce) {
    change([&](Json& account) {
        account.ensure("locks").set("27", int(PD::funcLockStateEnums::FirstIn)).set("21", 0);
        account.ensure("skins").ensure("owned").push(17);
    });
    start();
    ASSERT_TRUE(reach("hall"));
    MainScene::gotoScene(MainScene::fight);
    onNativeEvent(TM::NativeEventKey::showHdGuideFinish, "");
    onNativeEvent(TM::NativeEventKey::showHdGuideFinish, "");
    const double before = PD::user.coin;
    playAll({"fail guide_set_status", "tap Button_get", "wait for Button_confirm", "clear", "tap Button_confirm",
             "wait for rewardPanel3/sureBtn"});
    EXPECT_EQ(PD::user.coin, before + double(Economy::goods("blackHoleGuide").gold));
    EXPECT_EQ(app.state(), "fight");
    playAll({"tap rewardPanel3/sureBtn", "expect state hall"});
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::FuncGetSkin), 0) << "the first skin is yet to come";
}

// Also holds for players who steer with the mouse alone: they never touch the arena.
TEST_F(Guide, ContinuesTheBlackHoleGuideUnlessItIsSkipped) {
    change([&](Json& account) { account.ensure("locks").set("27", int(PD::funcLockStateEnums::FirstIn)); });
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"wait 1", "tap modeSc", "wait for btn_skip 20", "wait 1"});
    guideReports();
    playAll({"tap btn_skip", "wait 1"});
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    const int64_t pausedAt = match.world().ticks();
    playAll({"wait 1"});
    EXPECT_EQ(match.world().ticks(), pausedAt);
    playAll({"tap Button_goon", "wait 1"});
    EXPECT_GT(match.world().ticks(), pausedAt);
    EXPECT_EQ(guideReports(), (Lines{"1200620 show", "1200620 close"}));  // nothing was sent to the arena
    playAll({"tap btn_skip", "wait 1"});
    const int64_t pausedAgainAt = match.world().ticks();
    playAll({"tap Button_jumpOver", "wait 1"});
    EXPECT_EQ(match.world().ticks(), pausedAgainAt);
}
