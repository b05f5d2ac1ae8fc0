// Tests that granted rewards are credited once, and how they are shown.
#include "src/features/rewards/Award.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/TooExpensive.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Lists.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
class Award : public ScreenTest {
protected:
    Award() {
        PD::init();
        PD::user.coin = PD::user.diamond = 1000;
        PD::soulSnakeData = Json::parse(R"({"foods": [{"id": 45019, "num": 1}, {"id": "45020", "num": "4"}]})");
        before = owned();
    }

    std::map<std::string, double> owned() {
        constexpr double kDaySeconds = 24 * 3600;
        return {{"coin", PD::user.coin},
                {"diamond", PD::user.diamond},
                {"actCoin", PD::user.actCoin},
                {"revive", PD::packet.reviveCard},
                {"ticket", PD::packet.ticket},
                {"bugle", PD::packet.bugle},
                {"stone", PD::packet.stepstone},
                {"drop", PD::packet.awaken},
                {"days", double(PD::secondsUntil(PD::user.vipEndTime)) / kDaySeconds},
                {"colour", PM.colorfulDiamonds},
                {"berry", PD::soulSnakeData["foods"][0]["num"].number()},
                {"apple", PD::soulSnakeData["foods"][1]["num"].number()}};
    }
    // Returns the changes since the last call, such as "coin+100 revive+2".
    std::string gained() {
        std::string result;
        for (const auto& [name, amount] : owned()) {
            const double gain = amount - before[name];
            if (gain != 0) result += (result.empty() ? "" : " ") + name + (gain > 0 ? "+" : "") + Json(gain).text();
        }
        before = owned();
        return result;
    }
    std::string rows(const Json& data) {
        std::string rows;
        for (const RewardRow& row : AM::setAwardData(data)) rows += row.dump() + " ";
        return rows;
    }
    int requests(const std::string& link) {
        int count = 0;
        for (const std::string& line : app.sent()) count += line.starts_with("link " + link);
        return count;
    }

    std::map<std::string, double> before;
};

TEST_F(Award, CreditsEachKindOfItem) {
    struct Case {
        const char *record, *gained;
    };
    for (const Case& c : {Case{R"({"gold": 100, "diamonds": 0})", "coin+100"},
                          {R"({"gold": "100", "diamonds": "5", "coin": 7})", "actCoin+7 coin+100 diamond+5"},
                          {R"({"gold": -100, "diamonds": null, "prop": {}})", ""},
                          {R"({"prop": [{"id": 4, "num": 3}, {"id": 6, "num": 2}]})", "coin+2 diamond+3"},
                          {R"({"prop": [{"id": "45001", "num": "2"}, {"id": 45002, "num": 1}]})", "revive+2 ticket+1"},
                          {R"({"prop": [{"id": 45023, "num": 2}, {"id": 45024, "num": 1}]})", "drop+1 stone+2"},
                          {R"({"prop": [{"id": 20, "num": 1}, {"id": 21, "num": 2}]})", "days+69"},
                          {R"({"prop": [{"id": 45011, "num": 3}, {"id": 45012, "num": 3}]})", "bugle+3 days+3"},
                          {R"({"prop": [{"id": 52, "num": 10}, {"id": 53, "num": 5}]})", "colour+15"},
                          {R"({"prop": [{"id": 45019, "num": 2}, {"id": 45020, "num": "3"}]})", "apple+3 berry+2"},
                          {R"({"prop": [{"id": 50, "num": 9}, {"id": 2, "num": 1}, {"id": 45022, "num": 1}]})", ""},
                          {R"({"prop": [{"id": 404, "num": 9}, {}, 7, {"id": 45002, "num": 1}]})", "ticket+1"},
                          {R"({"prop": false, "dressInfo": "x", "filterDouble": 3})", ""},
                          {"false", ""},
                          {"", ""}}) {
        Json record = Json::parse(c.record);
        if (record.isObject()) record.set("hidePanel", true);
        AM::showCommonAward(record);
        EXPECT_EQ(gained(), c.gained) << c.record;
    }
    AM::showCommonAward({{"prop", Json::list({Json{{"id", 22}, {"num", 1}}, Json{{"id", 20}, {"num", 1}}})}});
    EXPECT_EQ(PD::secondsUntil(PD::user.vipEndTime), -1);
    PD::soulSnakeData = {};
    AM::showCommonAward({{"prop", Json::list({Json{{"id", 45019}, {"num", 1}}})}});
    EXPECT_FALSE(PD::soulSnakeData.exists());
}

TEST_F(Award, CreditsOnceAndCallsBackAfterThePopups) {
    PD::setFuncState(PD::funcEnums::GameTeam, PD::funcLockStateEnums::Locked, {.notify = 0});
    std::string calls;
    AM::ELAdd(root, TM::UPDATE_FASHION_LEVEL, [&](const Event&) { calls += "level "; });
    AM::showCommonAward(
        Json::parse(R"({"gold": 100, "dressInfo": {"add_dress": 5, "dress_lv": 9, "dress_val": 905}})"),
        {.callback = [&] { calls += "closed "; }, .tipStr = "小提示", .allEndCallback = [&] { calls += "end "; }});
    EXPECT_EQ(gained(), "coin+100");
    EXPECT_EQ(PD::user.dressLv, 9);
    EXPECT_EQ(calls, "level ");
    EXPECT_EQ(requests("skintips_info"), 1);
    driver.wait(3);
    tap("sureBtn");
    EXPECT_EQ(calls, "level closed ");
    driver.wait(4);  // the popup of the dress value closes by itself
    EXPECT_EQ(calls, "level closed end ");
    EXPECT_EQ(gained(), "");
    EXPECT_EQ(requests("guide_unlock_status"), 1);  // the dress value may have unlocked something

    calls.clear();
    AM::showCommonAward(Json::parse(R"({"gold": 100, "hidePanel": true})"),
                        {.callback = [&] { calls += "closed "; }, .allEndCallback = [&] { calls += "end "; }});
    EXPECT_EQ(gained(), "coin+100");
    EXPECT_EQ(requests("skintips_info"), 1);
    EXPECT_FALSE(hasNode("rewardPanel3"));
    EXPECT_EQ(calls, "");
}

TEST_F(Award, CallsBackAtOnceWithNothingToShow) {
    for (const int frame : {RewardMg::grid, RewardMg::stage}) {
        std::string calls;
        AM::showCommonAward(
            Json::parse(R"({"gold": 0, "prop": [{"id": 404, "num": 1}]})"),
            {.callback = [&] { calls += "closed "; }, .allEndCallback = [&] { calls += "end "; }, .frame = frame});
        EXPECT_EQ(calls, "closed end ") << "frame " << frame;
    }
}

TEST_F(Award, DoublesOnlyTheAmountsInThePopup) {
    AM::showCommonAward(
        Json::parse(R"({"gold": 100, "diamonds": 50, "showDouble": true, "filterDouble": [10002, "45001"],
        "prop": [{"id": 45001, "num": 2}, {"id": 45002, "num": 3}]})"));
    driver.wait(3);
    EXPECT_EQ(driver.text("itemPanel"), "x200 金币 x50 钻石 x2 复活卡 x6 奖券");
    EXPECT_EQ(gained(), "coin+100 diamond+50 revive+2 ticket+3");
}

TEST_F(Award, ShowsANewSkinOnAStage) {
    bool closed = false;
    PD::user.pendantID = 35001;
    AM::showCommonAward(Json::parse(R"({"style": 2, "prop": [{"id": 1110, "num": 1}, {"id": 45001, "num": 2}]})"),
                        {.callback = [&] { closed = true; }});
    EXPECT_EQ(driver.text("RewardSkin/name"), "星空旅人·1天");  // the item's name, and the skin that it lends
    EXPECT_TRUE(driver.shown("RewardSkin/Manager"));            // with the player's own pendant
    EXPECT_EQ(gained(), "revive+2");
    driver.wait(3);
    tap("sureBtn");
    EXPECT_TRUE(closed);
}

TEST_F(Award, AddsUpTheItemsOfASocketMessage) {
    bool closed = false;
    AM::showCommonAward2(Json::list(), {.callback = [&] { closed = true; }});
    AM::showCommonAward2({}, {.callback = [&] { closed = true; }});
    EXPECT_EQ(gained(), "");
    EXPECT_FALSE(closed || hasNode("rewardPanel3"));
    AM::showCommonAward2(Json::parse(R"([{"itemId": 4, "itemNum": "10"}, {"itemId": 45002, "itemNum": "1"},
        {"itemId": 4, "itemNum": 5}, {"itemId": 6, "itemNum": 1}, {"itemId": 6, "itemNum": 2}])"));
    EXPECT_EQ(gained(), "coin+3 diamond+15 ticket+1");
}

TEST_F(Award, ReturnsRowsForCallersThatShowThem) {
    const Json record =
        Json::parse(R"({"gold": 5, "prop": [{"id": 45001, "num": "2"}, {"id": 1003, "num": 3, "ownSkin": 0,
        "afterNum": 8, "comDebrisNeed": 60}, {"id": 2, "num": 1, "changeId": 1002, "changeNum": 30}, {"id": 2001, "num": 1},
        {"id": 501, "num": 1}, {"id": 45011, "num": 4}, {"id": 404, "num": 1}]})");
    EXPECT_EQ(rows(record),
              "[10002,0] [10001,5] [10006,45001,2] [10005,1003,3,0,8,60] [10003,2,30] [10004,2001,0] [10007,501,1] "
              "[10006,45011,4] ");
    EXPECT_EQ(gained(), "");
    AM::setAwardData(record, true);
    EXPECT_EQ(gained(), "coin+5 revive+2");
}

TEST_F(Award, SaysThatMoneyIsMissing) {
    EXPECT_FALSE(AM::moneyNoEnoughTip(nullptr, AM::Money::diamonds, 1000));
    EXPECT_FALSE(hasNode("TipPanel"));
    EXPECT_TRUE(AM::moneyNoEnoughTip(nullptr, AM::Money::diamonds, 1001));
    EXPECT_EQ(driver.text("TipPanel"), LG::diamondbuzu);
    Node* screen = root->add<Node>();
    EXPECT_TRUE(AM::moneyNoEnoughTip(screen, AM::Money::gold, 1001));
    screen->remove();
    driver.wait(1);
}
}  // namespace
