// Tests the window with rewards for the day's total length, and the event for the length of several days.

#include "engine/scene/Stage.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "src/base/settings/ParMg.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"

namespace {
// Opens two reward windows through a test driver, taps their buttons and compares what they show
// with the account on the server and with the client's copy in PD::user. DayChest prepares the day
// either by scripting the server's reply or by writing a total into the account. LengthEvent
// mostly builds a whole event as Json and hands it to the window. Replies are scripted, delayed or
// lost before the tap that triggers them, so in each test the order of the steps matters.
class DayChest : public LoggedIn {
protected:
    void openWith(const char* list) {
        // A failing ASSERT leaves only this helper, and the test that called it goes on.
        ASSERT_EQ(play(std::string("reply endless_daily_list139 ") + list), "");
        openPanel();
    }
    void openPanel() {
        ASSERT_TRUE(Panels::open("LenRewardPanel"));
        driver.wait(0.5);
    }
    void setTotal(int64_t total) {  // sets today's total in the endless mode
        // Replaces the whole endless record, with both lists of claims empty, so every tier that
        // the total reaches is still unclaimed, plainly and for an ad. The record carries the
        // current game day.
        change([&](Json& account) {
            account.ensure("dayTotals")
                .set("endless", {{"day", gameDay(Clock::millis())},
                                 {"total", total},
                                 {"plain", Json::list()},
                                 {"forAd", Json::list()}});
        });
    }
    // Reads the account on the server. The tests compare it with PD::user, which the client keeps,
    // to see that both were credited alike.
    int64_t wallet(const char* what) { return account()["wallet"][what].integer(); }
    // Returns the buttons that a row shows, such as "claim ad ".
    std::string buttons(int row) {
        std::string shown;
        const std::pair<const char*, const char*> names[] = {
            {"btn_claim", "claim "}, {"btn_ad", "ad "}, {"btn_go", "go "}, {"done", "done "}};
        // The words come in the order of this table, each with a space after it, so results of
        // several rows can be joined and compared as one text.
        for (const auto& [name, word] : names)
            if (driver.shown("page_1/cell_" + std::to_string(row) + "/" + name)) shown += word;
        return shown;
    }
    std::string title(int row) { return driver.text("page_1/cell_" + std::to_string(row) + "/title"); }
};

// The tiers are listed from high to low, to show that the window sorts them. With 20 only the ad
// is left, 50 isn't reached, and 100 is claimed both ways. The expected order is therefore 20, 50,
// 100. The flags decide and not the total: 100 counts as claimed although today's total is 60.
constexpr const char* kMixed = R"({"code":0,"data":{"today_total":"60","list":[
    {"num":100,"status":1,"commonGet":1,"adGet":1},{"num":50,"status":0},{"num":20,"status":1,"commonGet":1,"adGet":0}]}})";

TEST_F(DayChest, ClaimableTiersComeFirstAndClaimedOnesLast) {
    std::string list = kMixed;
    // The raw literal contains line breaks, which are taken out before the list becomes part of a
    // single step.
    std::erase(list, '\n');
    openWith(list.c_str());
    EXPECT_EQ(driver.text("page_1/total"), "今日总长度：60");
    EXPECT_EQ(title(0) + title(1) + title(2), "总长度达到 20总长度达到 50总长度达到 100");
    EXPECT_EQ(buttons(0) + buttons(1) + buttons(2), "ad go done ");
    EXPECT_TRUE(driver.shown("tab_1/dot"));  // for the reward for an ad
    driver.tap("btn_close");
    // Without ads, the tier of 20 has nothing left to claim. It turns from "ad" to "done", and the
    // dot on the tab goes with it. The window is opened again to pick up the change.
    PM.advOpen = false;
    openPanel();
    EXPECT_EQ(buttons(0) + buttons(1) + buttons(2), "done go done ");
    EXPECT_FALSE(driver.shown("tab_1/dot"));
}

TEST_F(DayChest, EachTierPaysOncePlainAndOnceForAnAd) {
    setTotal(1500);
    openPanel();
    // The prize is read from the economy settings, so the test holds when the amount changes.
    const int64_t gold = wallet("gold"), prize = Economy::amount("lengthChests.endless.0.gold");
    EXPECT_EQ(buttons(0), "claim ad ");
    EXPECT_TRUE(driver.shown("tab_1/dot"));
    // The reply is held back so that the second tap comes while the first claim is still pending.
    // That tap must find nothing to press, or the tier could be paid twice.
    playAll({"delay endless_daily_reward139 1", "tap cell_0/btn_claim"});
    EXPECT_FALSE(driver.tap("cell_0/btn_claim"));
    driver.wait(2);
    EXPECT_EQ(wallet("gold"), gold + prize);
    EXPECT_EQ(PD::user.coin, double(gold + prize));
    // The first sureBtn dismisses the reward of the plain claim. The ad then pays the same prize
    // once more, which makes two prizes in all.
    playAll({"tap sureBtn", "wait 1", "tap cell_0/btn_ad", "wait for sureBtn", "tap sureBtn", "wait 1"});
    EXPECT_EQ(wallet("gold"), gold + 2 * prize);
    EXPECT_EQ(PD::user.coin, double(gold + 2 * prize));
    EXPECT_EQ(PD::user.diamond, double(wallet("diamonds")));
    // With both claims made, the first tier moves behind the open ones, and 3000 takes its place
    // in the top row.
    EXPECT_EQ(title(0), "总长度达到 3000");
}

TEST_F(DayChest, LateRewardIsCreditedAfterClosing) {
    setTotal(1500);
    openPanel();
    const int64_t gold = wallet("gold");
    // The window closes before the delayed reply arrives, and the wait of 3 outlasts the delay of
    // 2. The credit must not depend on the window being there.
    playAll({"delay endless_daily_reward139 2", "tap cell_0/btn_claim"});
    MainScene::root()->find<BaseGame>("LenRewardPanel")->close();
    driver.wait(3);
    EXPECT_EQ(PD::user.coin, double(gold + Economy::amount("lengthChests.endless.0.gold")));
}

TEST_F(DayChest, EachTabStartsItsOwnMode) {
    openPanel();
    // The button is looked up below page_2, as each page has a cell_0 of its own.
    playAll({"tap tab_2", "tap page_2/cell_0/btn_go", "wait 3"});
    EXPECT_EQ(PM.fightMode, fightMode_survival);
}

TEST_F(DayChest, RefusedClaimsAndSkippedAdsCostNothing) {
    setTotal(1500);
    openPanel();
    const double gold = PD::user.coin;
    // Two refusals follow each other: the phone reports an ad that wasn't finished, then the
    // server rejects the plain claim. Each shows its own message, and afterwards both buttons must
    // still be offered.
    playAll({R"(reply AD {"result":-1,"message":"广告未看完"})", "tap cell_0/btn_ad", "expect text TipPanel 广告未看完",
             "wait 3", R"(reply endless_daily_reward139 {"code":7,"message":"活动繁忙"})", "tap cell_0/btn_claim",
             "expect text TipPanel 活动繁忙"});
    EXPECT_EQ(PD::user.coin, gold);
    EXPECT_EQ(buttons(0), "claim ad ");
}

TEST_F(DayChest, PaidTierIsNotOfferedAgainAfterALostReply) {
    setTotal(1500);
    openPanel();
    // The limit of 30 below is longer than this delay of 20. The test passes as soon as only the
    // ad button is left, whichever way the window learns that the plain claim was paid.
    playAll({"delay endless_daily_reward139 20", "tap cell_0/btn_claim"});
    EXPECT_TRUE(driver.waitUntil([&] { return buttons(0) == "ad "; }, 30)) << buttons(0);
}

// --- The event

class LengthEvent : public LoggedIn {
protected:
    // Returns an event with waves of five rewards. Those of the first wave can be claimed, the very first one after
    // `adverts` ads.
    static Json event(int waves, int loginDays, int adverts = 0) {
        Json days = Json::list();
        for (int wave = 0; wave < waves; ++wave) {
            Json list = Json::list();
            // Ids and lengths run on across the waves: the second reward of the second wave has id
            // 1 * 5 + 2 = 7 and length 7000. The ads belong to the first reward of a wave.
            for (int i = 1; i <= 5; ++i)
                list.push({{"id", wave * 5 + i},
                           {"propId", 6},
                           {"num", i},
                           {"length", 1000 * (wave * 5 + i)},
                           {"status", wave == 0 ? 1 : 0},
                           {"adNeed", i == 1 ? adverts : 0},
                           {"adNum", 0}});
            days.push({{"day", std::to_string(wave + 1)}, {"list", list}});
        }
        return {{"status", 1}, {"loginDays", loginDays}, {"rewards", days}};
    }
    // The player's data and the window get the same event, so both start from one state.
    void open(const Json& act) {
        PD::lengthActData = act;
        ASSERT_TRUE(Panels::open("LengthRewardPanel", act));
        driver.wait(1);
    }
    std::string selected() {
        // Tries wave_1 to wave_8 and returns the first one marked as selected, or "" if none is.
        for (int wave = 1; wave < 9; ++wave)
            if (driver.shown("wave_" + std::to_string(wave) + "/on")) return std::to_string(wave);
        return "";
    }
    int sentClaims() {
        int claims = 0;
        // The comparison adds 1 for each matching line. The count covers all that app.sent()
        // holds, so a test compares it with a running total.
        for (const std::string& line : app.sent()) claims += line.starts_with("link length_act_reward");
        return claims;
    }
};

TEST_F(LengthEvent, DragMovesByOneWaveAtMost) {
    // Nine login days are more than the three waves, so the last wave is selected, and no message
    // about a locked wave appears.
    open(event(3, 9));
    EXPECT_EQ(selected(), "3");
    EXPECT_FALSE(driver.shown("TipPanel"));
    // A drag of 150 is too short and falls back to wave 1. The one of 260 moves on to wave 2, but
    // not to wave 3.
    playAll({"tap wave_1", "wait 1", "drag rewards -150 0", "wait 1"});
    EXPECT_EQ(selected(), "1");
    EXPECT_TRUE(driver.shown("btn_right"));
    playAll({"drag rewards -260 0", "wait 1"});
    EXPECT_EQ(selected(), "2");
}

TEST_F(LengthEvent, LockedWaveIsVisibleButNotClaimable) {
    Json act = event(3, 1);
    // This is reward 11, the first of the third wave. It is marked as reached, but with one login
    // day the wave is still locked, so neither a button nor a dot may show.
    act.ensure("rewards").item(2).ensure("list").item(0).set("status", 1);
    open(act);
    playAll({"tap wave_3", "expect text TipPanel 第3天登录后解锁这一波奖励", "wait 1"});
    EXPECT_EQ(selected(), "3");
    EXPECT_FALSE(driver.shown("reward_11/btn_get"));
    EXPECT_FALSE(driver.shown("wave_3/dot"));
}

// After a match, the window opens by itself for the reward that was reached. All of the reward must be in view.
TEST_F(LengthEvent, ShowsTheLastClaimableRewardAfterAMatch) {
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::fight);
    struct {
        std::vector<int> claimable;  // ids of the rewards
        int loginDays;
        const char* wave;
    } cases[] = {{{3, 16}, 5, "4"}, {{3, 10}, 5, "2"}, {{5, 16}, 3, "1"}, {{16}, 3, "3"}, {{}, 5, "5"}};
    // The highest claimable id in an unlocked wave decides. With {3, 16} and five days, 16 lies in
    // wave 4. With {5, 16} and three days, wave 4 is locked, so 5 selects wave 1. With {16} and
    // three days nothing can be claimed, and the wave of the login day is taken.
    for (const auto& [claimable, loginDays, wave] : cases) {
        SCOPED_TRACE(std::string(wave) + " of " + std::to_string(loginDays));
        Json act = event(5, loginDays);
        // Overwrites the status of all 25 rewards, including those that event() made claimable. Id
        // 16 becomes item 15 / 5 = 3 of the waves and item 15 % 5 = 0 in it.
        for (int id = 1; id <= 25; ++id)
            act.ensure("rewards")
                .item((id - 1) / 5)
                .ensure("list")
                .item((id - 1) % 5)
                .set("status", std::ranges::count(claimable, id));
        open(act);
        EXPECT_EQ(selected(), wave);
        EXPECT_EQ(driver.shown("btn_left"), selected() != "1");  // there is a wave before it
        for (int id : claimable) {
            // Only rewards of the selected wave can be in view: (16 + 4) / 5 is 4, while (3 + 4) /
            // 5 is 1.
            if ((id + 4) / 5 != std::stoi(wave)) continue;
            auto reward = driver.node("reward_" + std::to_string(id));
            EXPECT_GE(reward->worldPoint({}).x, 0);
            EXPECT_LE(reward->worldPoint({reward->width(), 0}).x, Stage::size().width);
        }
        playAll({"tap LengthRewardPanel/btn_close"});
    }
}

TEST_F(LengthEvent, NewDayKeepsTheSelectedWave) {
    open(event(3, 2));
    playAll({"tap wave_1", "wait 1"});
    // Goes through the setter while the window is open, unlike open(). The third day unlocks wave
    // 3, but must not pull the player away from wave 1.
    PD::setLengthActData(event(3, 3));
    driver.wait(0.5);
    EXPECT_EQ(selected(), "1");
    EXPECT_FALSE(driver.shown("wave_3/lock"));
}

TEST_F(LengthEvent, CountsAdsUntilTheRewardCanBeClaimed) {
    open(event(2, 1, 3));
    // The count comes from num in the server's reply. Closing the window after the first ad and
    // opening it again must still show 1/3.
    playAll({"tap reward_1/btn_get", "wait 0.3", "expect text adverts/count 0/3",
             R"(reply length_act_video {"code":0,"data":{"num":1}})", "tap btn_ad", "expect text adverts/count 1/3",
             "tap GetLengthRewardPanel/btn_close", "wait 0.3", "tap reward_1/btn_get", "wait 0.3",
             "expect text adverts/count 1/3", "wait 1", R"(reply length_act_video {"code":0,"data":{"num":2}})",
             "tap btn_ad", "expect text adverts/count 2/3", "wait 1"});
    EXPECT_EQ(sentClaims(), 0);
    // The player has watched all ads, but the claim fails. The next tap needs no further ad.
    playAll({R"(reply length_act_video {"code":0,"data":{"num":3}})",
             R"(reply length_act_reward {"code":5,"message":"活动繁忙"})", "tap btn_ad",
             "expect text TipPanel 活动繁忙", "wait 2"});
    // The third ad sends the claim by itself, without another tap.
    EXPECT_EQ(sentClaims(), 1);
    playAll({R"(reply length_act_reward {"code":0,"data":{"gold":70}})"});
    const double gold = PD::user.coin;
    playAll({"tap btn_ad", "wait for sureBtn", "wait 1", "tap sureBtn", "wait 1"});
    EXPECT_FALSE(app.takeSent("phone AD "));
    EXPECT_EQ(PD::user.coin, gold + 70);
    EXPECT_FALSE(driver.shown("GetLengthRewardPanel"));
    EXPECT_TRUE(driver.shown("reward_1/claimed"));
}

TEST_F(LengthEvent, RefusedClaimLoadsTheEventAgain) {
    open(event(2, 1));  // on the server, the player has not reached any reward
    // The window offers the reward because the test says so, but the server refuses. Loading the
    // event again takes the button away.
    playAll({"tap reward_1/btn_get", "wait 0.3", "tap btn_free", "expect text TipPanel 还未达到领取条件", "wait 1",
             "expect no reward_1/btn_get"});
    // The reward itself is still listed, so the button isn't missing merely because the window is
    // empty.
    EXPECT_TRUE(driver.shown("reward_1"));
}

TEST_F(LengthEvent, NextTapCompletesAClaimWithALostReply) {
    change([](Json& account) { account.ensure("lengthEvent").set("total", 2000); });
    // Loads the hall again after the change on the server, so that PD::lengthActData holds the
    // server's own event and not one from event().
    HallPanel::current()->refushHall();
    driver.wait(1);
    ASSERT_TRUE(Panels::open("LengthRewardPanel", PD::lengthActData));
    // The reply to the first claim never arrives, so the window stays open with its button. The
    // second tap must still lead to the reward and mark it as claimed.
    playAll({"wait 1", "lose length_act_reward", "tap reward_1/btn_get", "wait 0.3", "tap btn_free", "wait 20", "clear",
             "tap btn_free", "wait for sureBtn", "expect sums", "wait 1", "tap sureBtn", "wait 1"});
    EXPECT_FALSE(driver.shown("GetLengthRewardPanel"));
    EXPECT_TRUE(driver.shown("reward_1/claimed"));
}

TEST_F(LengthEvent, VipClaimsWithoutAdsAndTheLastClaimEndsTheEvent) {
    PD::user.isVip = true;
    Json act = event(1, 1, 2);
    // Marks rewards 2 to 5 as claimed, which leaves reward 1 as the last one of the event.
    for (int i = 1; i < 5; ++i) act.ensure("rewards").item(0).ensure("list").item(i).set("status", 2);
    // The button is shown first, as otherwise the check at the end could pass without the claim
    // having hidden it.
    HallPanel::current()->bg.setVisible("btn_lenghtAct", true);
    open(act);
    playAll({"tap reward_1/btn_get", "wait 0.3"});
    EXPECT_FALSE(driver.shown("btn_ad"));
    // The window also closes if the reply has no reward to show.
    playAll({R"(reply length_act_reward {"code":0,"data":{}})", "tap btn_free", "wait 1"});
    EXPECT_FALSE(driver.shown("GetLengthRewardPanel"));
    EXPECT_FALSE(HallPanel::current()->bg.node("btn_lenghtAct")->visible());
}
}  // namespace
