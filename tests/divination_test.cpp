// Tests the divination house. The server decides what a run costs and brings. The player keeps the prizes, however the
// run is left.

#include "server/Economy.h"
#include "src/features/shop/Draws.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"

namespace {
// Checks one card game from two sides. DivinationServer sends requests straight to the server,
// moves its clock through `now`, and compares the replies with what the account's bag then holds.
// DivinationTest drives the screen instead: the replies or the account are set first, then the
// test taps, waits for the animation and reads texts, panels and sent requests. On both sides a
// run begins with one draw and goes on card by card, while its prizes gather in `totalReward`
// until a claim or the last level pays them.
constexpr int kCoin = 45005, kFirstMedal = 45006;  // items; there are three kinds of medals
// Both amounts come from the economy table, so the tests that play a whole day follow a change
// there. Other tests write the price of a run, 5 coins, as a plain number.
const int64_t kRunsPerDay = Economy::amount("divination.runsADay"),
              kCoinsPerDay = kRunsPerDay * Economy::amount("divination.coins");

struct DivinationServer : ServerFixture {
    // Replaces the number of coins in the bag instead of adding to it.
    void setCoins(int64_t coins) { account().ensure("bag").set(std::to_string(kCoin), coins); }
    // Id 0 asks for a new run, another id for the next card of that run. The clock moves first, so
    // two draws in a row don't happen at the same time.
    Json draw(int64_t id, bool forAd = false) {
        ++now;
        return ask("divination_draw", {{"divinationId", id}, {"isVideo", int(forAd)}});
    }
    // The three kinds have consecutive ids, 45006 to 45008.
    int64_t medals() { return itemCount(kFirstMedal) + itemCount(kFirstMedal + 1) + itemCount(kFirstMedal + 2); }
    // Adds up the numbers whatever the items are, so a list of mixed medals can be compared with
    // medals(). An empty list gives 0.
    static int64_t sum(const Json& list) {
        int64_t total = 0;
        for (const Json& item : list) total += item["num"].integer();
        return total;
    }
};

// Nine coins pay for one run and leave 4, which is one too few for a second.
TEST_F(DivinationServer, RunCostsCoinsOnceAndPaysItsPrizesOnce) {
    setCoins(9);
    const Json first = draw(0)["data"];
    EXPECT_EQ(first["divinationTimes"], 1);
    // After one card, the total holds just that card's prize.
    EXPECT_EQ(first["totalReward"], Json::list({{{"id", first["rewardId"]}, {"num", first["rewardNum"]}}}));
    EXPECT_EQ(itemCount(kCoin), 4);
    // An id that isn't the current run's is refused. The draw after it shows that the refusal did
    // the run no harm.
    EXPECT_NE(draw(first["divinationId"].integer() + 1)["code"], 0);
    const Json second = draw(first["divinationId"].integer())["data"];
    EXPECT_EQ(itemCount(kCoin), 4);
    // Two cards are drawn, but the bag gets no medals before the claim.
    EXPECT_EQ(medals(), 0);
    const Json collected = ask("divination_reward")["data"]["totalReward"];
    EXPECT_EQ(collected, second["totalReward"]);
    EXPECT_EQ(medals(), sum(collected));
    // The claim has ended the run, so a second one finds nothing to pay.
    EXPECT_NE(ask("divination_reward")["code"], 0);
    EXPECT_NE(draw(0)["code"], 0);  // too few coins
    // An ad pays for the run that 4 coins couldn't.
    EXPECT_EQ(draw(0, true)["code"], 0);
}

TEST_F(DivinationServer, RunLeftAtItsFirstCardStartsAgainForFree) {
    // The first case has exactly the price of one run, the second has no coins and must use the
    // ad.
    struct {
        int coins;
        bool forAd;
    } cases[] = {{5, false}, {0, true}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.forAd);
        // A new day gives the second case fresh daily counts. `before` is read after this step, so
        // it holds the counts of the same day.
        now += kDay;
        setCoins(testCase.coins);
        const Json before = ask("divination_page")["data"], first = draw(0, testCase.forAd)["data"];
        EXPECT_EQ(itemCount(kCoin), 0);
        // The bag is already empty here, yet the page still reports the coins, runs and ads from
        // before the draw, because a run left at its first card counts as not begun.
        for (const char* field : {"surTimes", "advSurTimes", "prop"})
            EXPECT_EQ(ask("divination_page")["data"][field], before[field]);
        // Naming the run tells the server that the player is still in it, so the page counts it as
        // used.
        EXPECT_EQ(ask("divination_page", {{"run", first["divinationId"]}})["data"]["surTimes"].integer(),
                  before["surTimes"].integer() - 1);
        // The bag holds no coins now, so this works only if the restart is free. It must bring the
        // same prize, or players could leave and return until they liked the first card.
        const Json second = draw(0, testCase.forAd)["data"];
        EXPECT_EQ(second["totalReward"], first["totalReward"]);
        // a new run has taken its place
        EXPECT_NE(ask("divination_reward", {{"divinationId", first["divinationId"]}})["code"], 0);
        // With the second card the run can no longer be taken back, and from here the page counts
        // it without being told its id.
        EXPECT_EQ(draw(second["divinationId"].integer())["data"]["divinationTimes"], 2);
        const Json after = ask("divination_page")["data"];
        EXPECT_EQ(after["surTimes"].integer(), before["surTimes"].integer() - 1);
        // There is one ad a day: 0 are left if it paid for this run, otherwise 1.
        EXPECT_EQ(after["advSurTimes"], testCase.forAd ? 0 : 1);
        EXPECT_EQ(ask("divination_reward")["code"], 0);
    }
}

TEST_F(DivinationServer, NoRedDotAfterTheLastRunOfTheDay) {
    // Asks the hall anew at each call, so the same lambda serves before and after the change of
    // day.
    auto hasDot = [this] { return ask("refresh_hall")["data"]["divinationAct"]["tips"].flag(); };
    setCoins(kCoinsPerDay);
    for (int run = 0; run < kRunsPerDay; ++run) {
        draw(0);
        // The claim ends the run. Without it, the next draw(0) would restart the same run for free
        // and the coins would not run out.
        ask("divination_reward");
    }
    EXPECT_EQ(itemCount(kCoin), 0);
    // No ad was watched, but with no run left there is nothing an ad could pay for.
    EXPECT_EQ(ask("divination_page")["data"]["advSurTimes"], 0);
    EXPECT_FALSE(hasDot());
    now += kDay;
    EXPECT_TRUE(hasDot());
}

TEST_F(DivinationServer, FullMoonsPayDoubleWithoutAnImpAndTheLastLevelPaysAtOnce) {
    // The number of medals by band of levels and kind of medal.
    const Json medalCounts[] = {Json::list({1, 1, 1}), Json::list({3, 2, 2}), Json::list({5, 3, 3})};
    // Counts the imps over all runs, to show at the end that the rules about them were really put
    // to the test.
    int imps = 0;
    for (int run = 0; run < 20; ++run) {
        // Each run is paid with an ad, and there is just one a day.
        now += kDay;
        const int64_t before = medals();
        Json last = draw(0, true)["data"];
        // Leaves at level 30 by `break`. A refused or wrong reply fails the ASSERT below, which
        // returns from the test, so the loop can't go on without end.
        for (int level = 1;; ++level) {
            ASSERT_EQ(last["divinationTimes"], level);
            const bool isFullMoon = level % 5 == 0, isImp = last["isDevilCard"].flag();
            imps += isImp;
            // Levels 1 and 2 and each fifth level must be free of imps.
            EXPECT_FALSE(isImp && (isFullMoon || level <= 2)) << level;
            if (!isImp) {
                // The row is the band of ten levels, the column the kind of medal. Level 15 with
                // medal 45007 gives row (15 - 1) / 10 = 1 and column 1, so 2 medals, doubled to 4
                // by the full moon.
                EXPECT_EQ(last["rewardNum"].integer(),
                          medalCounts[(level - 1) / 10][int(last["rewardId"].integer()) - kFirstMedal].integer() *
                              (isFullMoon ? 2 : 1));
            }
            if (level == 30) break;
            // This also follows an imp: for the server the run goes on, and the next card has the
            // next level.
            last = draw(last["divinationId"].integer())["data"];
        }
        // No claim has been sent yet. The 30th card alone has paid the prizes.
        EXPECT_EQ(medals(), before + sum(last["totalReward"]));
        if (run % 2) {  // the player may leave while the last card is still turning
            EXPECT_EQ(ask("divination_reward")["data"]["totalReward"], last["totalReward"]);
        }
        // Holds for both kinds of run: a claim after the last card repeats the total but adds no
        // medals.
        EXPECT_EQ(medals(), before + sum(last["totalReward"]));
        EXPECT_NE(draw(last["divinationId"].integer())["code"], 0);
    }
    // Of 30 levels, 8 can't have an imp: 1, 2, 5, 10, 15, 20, 25 and 30. That leaves 22 cards a
    // run and 440 in 20 runs, of which more than 20 must be imps.
    EXPECT_GT(imps, 20);
}

TEST_F(DivinationServer, DailyTasksStayDoneAndPayOnce) {
    // Joins the states of tasks 1 to 6 into one string, a digit for each: 0 is not done, 2 is done
    // and unclaimed, 1 is claimed. The lookup is by id, so the order of the server's list doesn't
    // matter.
    const auto states = [this] {
        std::string result;
        Json list = ask("divination_task")["data"]["list"];
        for (int id = 1; id <= 6; ++id) result += (*list.find("id", id))["state"].text();
        return result;
    };
    // The clock moves between start and result, so that the match takes time.
    const auto play = [this](int length) {
        ask("fight_start");
        now += 10 * 60'000;
        ask("settleWJ", {{"len", length}, {"kill", 6}});
    };
    play(1200);
    EXPECT_EQ(states(), "220000");
    play(300);  // a shorter match
    // The second match completes task 4, while tasks 1 and 2 stay done although it was shorter.
    EXPECT_EQ(states(), "220200");
    const int64_t coins = itemCount(kCoin);
    // Tasks 2 and 4 are claimed twice and task 3 isn't done, so two of the five requests may pay.
    // Together they bring 2 coins.
    for (int id : {2, 2, 3, 4, 4}) ask("divination_task_reward", {{"taskId", id}});
    EXPECT_EQ(itemCount(kCoin), coins + 2);
    EXPECT_EQ(states(), "210100");
    now += kDay;
    // Task 1 was done but not claimed, and it starts again too.
    EXPECT_EQ(states(), "000000");
}

TEST_F(DivinationServer, EachKindOfMedalBuysItsOwnPrizes) {
    account().ensure("bag").set("45006", 650).set("45007", 100).set("45008", 200);
    // The page must list the coins and all three kinds of medals, or its sum would be too small.
    EXPECT_EQ(sum(ask("divination_page")["data"]["prop"]), itemCount(kCoin) + medals());
    const Json won = ask("divination_exchange", {{"exchangeId", 2}})["data"];
    EXPECT_EQ(won["prop"][0]["id"], 235);
    EXPECT_GT(won["dressInfo"].size(), 0u);
    EXPECT_TRUE(account()["skins"]["owned"].contains(235));
    for (int id : {1, 3, 4, 5, 6, 7, 8}) EXPECT_EQ(ask("divination_exchange", {{"exchangeId", id}})["code"], 0) << id;
    const int64_t left = medals();
    // Ids -1, 0 and 99 are outside the list of 1 to 8, and 2, 3 and 5 have just been bought. A
    // refusal must not take medals, which the comparison with `left` shows.
    for (int id : {-1, 0, 2, 3, 5, 99}) EXPECT_NE(ask("divination_exchange", {{"exchangeId", id}})["code"], 0) << id;
    EXPECT_EQ(medals(), left);
    now += 31 * kDay;
    // Gives the server a request on the later day, on which it could clear old items.
    ask("divination_page");
    EXPECT_EQ(medals(), left);  // medals don't expire
    account().ensure("bag").set("45007", 17);
    // The message names the kind of medal that is short, "not enough moon coins".
    EXPECT_EQ(ask("divination_exchange", {{"exchangeId", 6}})["message"], "月亮币不足");
}

// Runs the house on the screen, either with replies set by the helpers below or with the test
// server's own.
class DivinationTest : public LoggedIn {
protected:
    // Opens the house with these numbers of coins, runs and ads left.
    void openHouse(int coins, int runs, int adsLeft) {
        // The reply must be in place before the panel opens and loads its page. ASSERT_EQ also
        // requires that this function returns void.
        ASSERT_EQ(play("reply divination_page " + Json{{"code", 0},
                                                       {"data",
                                                        {{"surTimes", runs},
                                                         {"advSurTimes", adsLeft},
                                                         {"prop", Json::list({{{"id", kCoin}, {"num", coins}}})}}}}
                                                      .dump()),
                  "");
        Panels::open("LuckHousePanel");
        driver.wait(1);
        // Forgets the requests sent so far, so that a test sees only those that follow.
        app.sent();
    }
    // Sets the server's next reply to a draw.
    void scriptCard(int level, bool imp = false) {
        // The run's id is 3 at each level, and each card adds two medals of the second kind, so
        // level 4 comes with a total of 8. Set the reply before the tap that draws the card.
        ASSERT_EQ(play("reply divination_draw " +
                       Json{{"code", 0},
                            {"data",
                             {{"divinationId", 3},
                              {"divinationTimes", level},
                              {"isDevilCard", imp},
                              {"rewardId", kFirstMedal + 1},
                              {"rewardNum", 2},
                              {"totalReward", Json::list({{{"id", kFirstMedal + 1}, {"num", 2 * level}}})}}}}
                           .dump()),
                  "");
    }
    bool exists(const std::string& name) { return MainScene::root()->find(name) != nullptr; }
};

// Five coins pay for exactly one run, so the text shows 5 again only if the price is given back on
// the screen.
TEST_F(DivinationTest, LeavingAtTheFirstCardCostsNothing) {
    playAll({"account bag.45005 5", "open LuckHousePanel", "wait 1", "tap Button_zhanbu", "wait 2", "tap Button_exit",
             "wait 1", "tap LHExitAlertPanel/Button_close", "wait 1", "expect text Text_coin 5"});
    // The same if the server doesn't answer.
    playAll({"tap Button_zhanbu", "wait 2", "fail divination_page", "tap Button_exit", "wait 1",
             "tap LHExitAlertPanel/Button_close", "wait 1", "expect text Text_coin 5"});
}

// The claim of the first run fails and is still open when the second run starts. After "clear" it
// can get through, and then it must end the first run and not the new one.
TEST_F(DivinationTest, LateClaimPaysAndDoesNotEndTheNextRun) {
    playAll({"account bag.45005 10", "open LuckHousePanel", "wait 1", "tap Button_zhanbu", "wait 2", "tap touch_1",
             "wait 4", "fail divination_reward", "tap Button_exit", "wait 1", "tap LHExitAlertPanel/Button_close",
             "wait 4", "tap Button_zhanbu", "wait 2", "clear", "wait 4"});
    // The second run is still stored in the account.
    EXPECT_TRUE(account()["divination"].has("run"));
    EXPECT_EQ(play("expect sums"), "");
}

// The coins are just enough for the day, so both coins and runs are used up at the end.
TEST_F(DivinationTest, OffersNoRunAfterTheLastOneOfTheDay) {
    EXPECT_EQ(play("account bag.45005 " + std::to_string(kCoinsPerDay)), "");
    playAll({"open LuckHousePanel", "wait 1"});
    for (int run = 0; run < kRunsPerDay; ++run)
        playAll({"tap Button_zhanbu", "wait 2", "tap touch_1", "wait 4", "tap Button_exit", "wait 1",
                 "tap LHExitAlertPanel/Button_close", "wait for Button_confirm", "wait 0.5", "tap Button_confirm",
                 "wait 0.5"});
    EXPECT_EQ(driver.text("Text_coin"), "0");
    EXPECT_FALSE(driver.shown("Button_zhanbu/Image_free"));
    // The tip says that today's runs are used up.
    playAll({"tap Button_zhanbu", "expect text TipPanel 今日次数已用完"});
    tap("LuckHousePanel/Button_close");
    EXPECT_FALSE(driver.shown("btn_zhanbu/redpoint"));
}

// The page takes 14 seconds to arrive, longer than the steps after it, so the popup has to close
// while the house still waits.
TEST_F(DivinationTest, RewardPopupCanBeClosedWhileTheHouseIsLoading) {
    playAll({"account bag.45005 10", "open LuckHousePanel", "wait 1", "tap Button_zhanbu", "wait 2", "tap touch_1",
             "wait 4", "delay divination_page 14", "tap Button_exit", "wait 1", "tap LHExitAlertPanel/Button_close",
             "wait for Button_confirm", "wait 0.5", "tap Button_confirm", "wait 0.5", "expect no LHAwardPanel"});
}

// The first run is paid with an ad and left at its first card. Then 5 coins arrive, and starting
// again must continue the ad's run instead of spending them. Opening and closing the exchange
// comes first, and the text must show the new coins.
TEST_F(DivinationTest, RestartingARunAfterAnAdCostsNoCoins) {
    playAll({R"(reply AD {"result":0,"message":""})", "open LuckHousePanel", "wait 1", "tap Button_zhanbu", "wait 2",
             "tap Button_exit", "wait 1", "tap LHExitAlertPanel/Button_close", "wait 1", "account bag.45005 5",
             "tap Button_exchange", "wait 1", "tap LHExchangePanel/Button_close", "wait 1", "expect text Text_coin 5",
             "tap Button_zhanbu", "wait 2", "expect text Text_coin 5"});
    EXPECT_EQ(account()["bag"]["45005"], 5);
}

TEST_F(DivinationTest, RunsCostCoinsOrElseAnAd) {
    ASSERT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    // In order: enough coins, one coin short with ads left, no runs left in spite of 10 coins, and
    // neither coins nor ads.
    struct {
        int coins, runs, adsLeft;
        const char* sent;  // "": nothing
    } cases[] = {{5, 1, 3, R"("isVideo":0)"}, {4, 1, 3, R"("isVideo":1)"}, {10, 0, 3, ""}, {4, 1, 0, ""}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.sent);
        openHouse(testCase.coins, testCase.runs, testCase.adsLeft);
        const bool forAd = testCase.coins < 5 && testCase.adsLeft > 0;
        // The number of ads is on the screen only when the next run would need one.
        EXPECT_EQ(driver.shown("Image_timesBg") ? driver.text("Text_times") : "", forAd ? "3" : "");
        scriptCard(1);
        tap("Button_zhanbu");
        driver.wait(1.5);
        EXPECT_EQ(app.takeSent("divination_draw"), *testCase.sent != 0);
        EXPECT_EQ(driver.shown("Panel_2"), *testCase.sent != 0);
        // Only the run paid with coins empties the purse. The other cases leave the number as it
        // was.
        EXPECT_EQ(driver.text("Text_coin"), std::to_string(testCase.coins == 5 ? 0 : testCase.coins));
        // If a run is left but can't be paid for, the tasks open, where coins can be earned. That
        // is the last case.
        EXPECT_EQ(exists("LHTaskPanel"), testCase.runs > 0 && !*testCase.sent);
        while (Node* panel = Panels::layer()->child("LuckHousePanel")) panel->remove();
        driver.wait(0.2);
    }
}

// Four prizes for four cases: not open, one medal short (9 of 10), already owned, and affordable.
// The nodes prize_1 to prize_4 follow the order of the reply and not the ids, so prize_4 has id 1.
TEST_F(DivinationTest, OnlyAvailableAndAffordablePrizesCanBeExchanged) {
    playAll({R"(reply divination_page {"code": 0, "data": {"surTimes": 3, "exchange": [
                 {"id": 3, "name": "银河头像框", "need": 12, "owned": 40, "open": false},
                 {"id": 4, "name": "星愿气泡", "need": 10, "owned": 9, "open": true},
                 {"id": 5, "name": "金鳞神龙", "need": 10, "owned": 10, "open": true, "own": true},
                 {"id": 1, "name": "自选宝箱", "need": 10, "owned": 10}]}})",
             "open LuckHousePanel", "wait 1", "tap Button_exchange", "wait 1",
             "expect text LHExchangePanel 售罄 银河头像框 40/12 兑换 星愿气泡 9/10 兑换 已拥有 金鳞神龙 10/10 兑换 "
             "自选宝箱 *",
             "tap prize_1/Button_hc", "expect text TipPanel 该奖励本时段已兑换结束"});
    EXPECT_FALSE(driver.node("prize_2/Button_hc")->enabled());
    EXPECT_FALSE(driver.node("prize_3/Button_hc")->enabled());
    // This prize has no "open" field, and that counts as open.
    EXPECT_TRUE(driver.node("prize_4/Button_hc")->enabled());
    // The reply holds neither coins nor ads, so a run can't start although 3 are left.
    playAll({"tap LHExchangePanel/Button_close", "wait 3", "tap Button_zhanbu",
             "expect text TipPanel 占卜币不足，做任务就能得"});
}

// Both tasks are done, and the row is found by its title. The claim must carry that row's id, 3,
// and only that row may change to "claimed".
TEST_F(DivinationTest, EachRowClaimsItsOwnTask) {
    playAll({"account divination.today.endless 1", "account divination.today.teams 1", "open LHTaskPanel", "wait 1",
             "tap 完成1局组队排位/Button_get", "expect sent divination_task_reward*\"taskId\":3",
             "expect text 完成1局组队排位 *1/1 已领取", "expect text 完成1局无尽模式 *1/1"});
}

TEST_F(DivinationTest, ImpEndsTheRunUnlessThePlayerWatchesAnAd) {
    for (bool watchesAd : {true, false}) {
        // No ads are left for starting a run. The ad that drives off the imp must work all the
        // same.
        openHouse(5, 3, 0);
        scriptCard(1, true);
        ASSERT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
        tap("Button_zhanbu");
        driver.wait(2);
        tap("touch_2");
        driver.wait(0.4);
        tap("Button_exit");  // too late: the imp's card is already turning
        ASSERT_TRUE(driver.waitFor("LHDemonPanel"));
        // The imp appears on the card that was tapped, the second.
        EXPECT_EQ(driver.text("CardItem2"), "捣蛋鬼");
        EXPECT_FALSE(exists("LHExitAlertPanel"));
        playAll({"wait 0.6", "key back", "wait 0.6"});  // the key must not give up the prizes
        // The panel still lists the two medals at stake after the back key.
        EXPECT_EQ(play("expect text LHDemonPanel *x2 *"), "");
        tap(watchesAd ? "LHDemonPanel/Button_goon" : "LHDemonPanel/Button_close");
        driver.wait(2);
        EXPECT_EQ(driver.shown("Panel_2"), watchesAd);
        EXPECT_EQ(driver.text("Text_xyLevel"), watchesAd ? "3" : "5");
        // Neither way sends a claim: after the ad the run goes on, and giving up forfeits the
        // prizes.
        EXPECT_FALSE(app.takeSent("divination_reward"));
        while (Node* panel = Panels::layer()->child("LuckHousePanel")) panel->remove();
        driver.wait(0.2);
    }
}

TEST_F(DivinationTest, FullMoonCardsHoldTwiceAsMuchAndNoImp) {
    openHouse(5, 3, 0);
    scriptCard(1);
    tap("Button_zhanbu");
    driver.wait(2);
    tap("touch_1");
    driver.wait(4);
    // The next card is the second, so the full moon isn't announced yet.
    EXPECT_FALSE(driver.shown("awake"));
    // Jumps from level 1 to 4. The screen goes by the level in the reply, and after the fourth
    // card the next is a full moon.
    scriptCard(4);
    tap("touch_1");
    driver.wait(4);
    EXPECT_TRUE(driver.shown("awake"));
    EXPECT_TRUE(driver.shown("Node_tip/Image_special"));
    EXPECT_FALSE(driver.shown("Node_tip/Image_normal"));
    scriptCard(5);
    tap("touch_1");
    ASSERT_TRUE(driver.waitUntil([this] { return driver.shown("CardItem2"); }, 3));
    // All four faces are checked, also those the player didn't choose. At this level a normal card
    // holds 1 medal, and an imp would have no "×2".
    for (const char* face : {"CardItem1", "CardItem2", "CardItem3", "CardItem4"})
        EXPECT_TRUE(driver.text(face).ends_with("×2")) << driver.text(face);
}

TEST_F(DivinationTest, LeavingWhileACardTurnsClaimsThePrizesAndStopsTheReveal) {
    openHouse(5, 3, 0);
    scriptCard(1);
    tap("Button_zhanbu");
    driver.wait(2);
    tap("touch_1");
    driver.wait(4);
    scriptCard(2);
    tap("touch_4");
    // Long enough to show the prize, but too short for the reveal to end.
    driver.wait(0.7);
    EXPECT_EQ(play("expect text CardItem4 *×2"), "");  // the prize is on the card that was tapped
    tap("Button_exit");
    tap("LHExitAlertPanel/Button_close");
    driver.wait(0.2);
    EXPECT_TRUE(app.takeSent("divination_reward"));
    // Gives the rest of the reveal time to run, in case leaving didn't stop it.
    driver.wait(4);
    EXPECT_TRUE(driver.shown("Panel_1"));
    EXPECT_FALSE(exists("LHDemonPanel"));
    // Only the heading is left, with no prizes from the run that was claimed.
    EXPECT_EQ(driver.text("Image_award"), "本局\n收获");
}
}  // namespace
