// From the hall into a match and out again.
#include "harness.h"
#include "native/NativeLayer.h"
#include "src/app/Panel/fight/FightPanel.h"
#include "src/app/Panel/skip/Preload.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/NativeBridge.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/TagMg.h"

namespace {
class Match : public testing::Test, protected PlayedGame {
protected:
    Match() {
        start();
        EXPECT_TRUE(reach("hall"));
        house.sent();
    }
    void enter(FightMode mode) {
        PM.fightMode = mode;
        MainScene::gotoScene(MainScene::skip);
    }
    std::string sent() {
        std::string all;
        for (const std::string& line : house.sent()) all += line + "\n";
        return all;
    }
};
bool has(const std::string& text, const std::string& part) { return text.find(part) != text.npos; }
}  // namespace

TEST_F(Match, AnEndlessMatchStartsAndEndsWithTheServer) {
    PM.gameLeftOrRight = 0;
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    const std::string begun = sent();
    EXPECT_TRUE(has(begun, "game " + std::to_string(Messages::BattleStartSingle)));
    EXPECT_TRUE(has(begun, "link fight_resurrection_popup"));
    EXPECT_TRUE(has(begun, "native 12005 {\"fightModel\":3"));
    EXPECT_TRUE(PM.forceNoShowNet);
    MainScene::gotoScene(MainScene::hall);
    EXPECT_TRUE(has(sent(), "game " + std::to_string(Messages::BattleSettleSingle)));
    EXPECT_EQ(PM.fightMode, fightMode_no);
    EXPECT_FALSE(PM.forceNoShowNet);
}

TEST_F(Match, LoadingAsksAgainAndCanBeLeft) {
    playAll({"fail fight_resurrection_popup"});
    enter(fightMode_dj);
    driver.wait(7);
    int asked = 0;
    for (const std::string& line : house.sent()) asked += has(line, "link fight_resurrection_popup");
    EXPECT_GE(asked, 3);
    playAll({"clear", "reply fight_resurrection_popup {\"code\":0,\"data\":{\"times\":3}}"});
    EXPECT_TRUE(reach("fight"));
}

TEST_F(Match, SilenceEndsInAChoice) {
    playAll({"delay fight_resurrection_popup 600"});
    enter(fightMode_dj);
    EXPECT_TRUE(driver.waitFor("Button_cancel", 20)) << driver.why();
    EXPECT_TRUE(driver.tap("Button_cancel")) << driver.why();
    EXPECT_TRUE(reach("hall"));
}

TEST_F(Match, OnlyTheFirstFinishCountsAndNoOfferCoversIt) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    FightPanel* fight = FightPanel::current();
    size_t before = fight->children().size();
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    onNativeEvent(TM::NativeEventKey::showFinish, R"({"len":500,"kill":1,"rank":3,"gameTime":60})");
    onNativeEvent(TM::NativeEventKey::showFinish, R"({"len":500})");
    driver.wait(1);
    if (MainScene::status == MainScene::fight) {
        EXPECT_EQ(fight->child("FuhuoPanel"), nullptr);
        EXPECT_LE(fight->children().size(), before + 1);
    }
}

TEST_F(Match, AnUnreadableResultLeadsBackToTheHall) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    onNativeEvent(TM::NativeEventKey::showFinish, "{broken");
    EXPECT_TRUE(reach("hall"));
}

TEST_F(Match, LogsLeaveOnceAndSurviveFailures) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    PM.configId = "c1";
    playAll({"reply game_log {\"status\":1}"});
    onNativeEvent(TM::NativeEventKey::gameLog, R"({"status":"1","skinid":1})");
    driver.wait(1);
    PM.configId = "other";
    playAll({"clear", "reply game_log {\"status\":0}"});
    MainScene::gotoScene(MainScene::hall);
    sent();
    driver.wait(4);
    const std::string again = sent();
    EXPECT_TRUE(has(again, "link game_log")) << again;
    EXPECT_TRUE(has(again, "\"configId\":\"c1\"")) << again;
    driver.wait(8);
    EXPECT_FALSE(has(sent(), "link game_log"));
}

TEST_F(Match, ASkinNamedTwiceIsLoadedOnce) {
    PM.fightMode = fightMode_survival;
    auto names = preloadAnimations({.skins = {2, 2, 1}, .speedField = "speedAnimiPathWhite", .animations = {"x"}});
    ASSERT_GE(names.size(), 2u);
    EXPECT_EQ(names[1], "x");
    std::sort(names.begin(), names.end());
    EXPECT_EQ(std::adjacent_find(names.begin(), names.end()), names.end());
    auto sheets = preloadSheets({});
    EXPECT_EQ(std::count(sheets.begin(), sheets.end(), "fight/survival_prop"), 1);
    EXPECT_EQ(std::count(sheets.begin(), sheets.end(), "fight/kill_tip"), 0);
}
