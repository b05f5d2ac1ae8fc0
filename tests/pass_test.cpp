// Plays with the season pass. Purchases, claims and exchanges must agree in the game and on the server, even around the
// end of a season.
#include "src/features/shop/SeasonPass.h"
#include "src/screens/passPort/Texts.h"

#include <set>

#include "driver/Finder.h"
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/lists/TableViewEx.h"
#include "src/parts/requests/Machine.h"
#include "tests/logged_in.h"
#include "tests/toast.h"

namespace {
// The bag is a JSON object keyed by text, so the numeric id is converted once here for both reads
// and writes.
const std::string kPassCoins = std::to_string(TM::ID_PASSCOIN);  // their key in the bag

struct PassTab {
    // The tabs count from 1, which leaves 0 free for "no window open" in
    // BeginsTheNextSeasonAtMidnight. The enum is unscoped so that its values convert to int by
    // themselves, as open() and the loops over the tabs need.
    enum : int { rewards = 1, tasks, exchange };
};

class PassTest : public LoggedIn {
protected:
    // Set in the constructor, so that it is in place before GoogleTest calls SetUp.
    PassTest() { PM.phoneType = Parameters::package("huawei"); }
    // Asks Panels for the window directly, so a test can start at any tab without finding its way
    // through the hall. The second of waiting comes before the caller looks at the page.
    void open(int tab) {
        Panels::open("PassPortPanel", {{"selIndex", tab}});
        driver.wait(1);
    }
    bool exists(const std::string& name) { return MainScene::root()->find(name) != nullptr; }
    // One claim can bring several reward windows in a row, so this confirms them until no button
    // is left. It does nothing if none is open, and may therefore follow a claim that brought
    // nothing.
    void closeRewards() {
        while (driver.shown("sureBtn")) {
            tap("sureBtn");
            driver.wait(1);
        }
    }
    // Compares the game's own copies with the server's account. Beware of the two fields called
    // coin: the user's is the wallet's gold, the pass's is the number of pass coins in the bag.
    // Points and the king pass are not compared here, so tests that care about them check them
    // separately. Call it after the replies have arrived, or the two sides may still differ.
    void expectMatchesServer() {
        EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
        EXPECT_EQ(PD::user.coin, account()["wallet"]["gold"].number());
        EXPECT_EQ(PD::passCheckConfig.coin, account()["bag"][kPassCoins].number());
        EXPECT_EQ(PD::passCheckConfig.level, account()["pass"]["level"].integer());
    }
};

TEST_F(PassTest, BuysLevelsAndClaimsTheirRewardsOnce) {
    open(PassTab::rewards);
    tap("TXZAward/buyLvBtn");
    driver.wait(1);
    // Lowers the preselected number of levels to the one that the preview below describes: up to
    // level 4, for 300 diamonds.
    for (int i = 0; i < 6; ++i) tap("btn_less");
    const double before = PD::user.diamond;
    playAll(
        {"expect text TXZBuyLevel/preview x10 通行证币 x10 钻石 x1 复活卡 x600 金币 x10 钻石 x1 醒狮吉吉碎片 "
         "x21 通行证币 x1 呜呜小火车碎片 升到 4级 可领取3种普通奖励*"});
    // The place is looked up once, before the first tap. The second tap then lands on the same
    // point, whatever the window shows there by then.
    const Vec2 price = Finder::middle(*driver.node("TXZBuyLevel/bg/buyBtn"));
    for (int i = 0; i < 2; ++i) {  // the second tap buys nothing
        driver.tapAt(price);
        driver.wait(0.5);
    }
    EXPECT_EQ(PD::user.diamond, before - 300);
    EXPECT_EQ(PD::passCheckConfig.level, 4);
    tap("TXZBuyLevel/btn_close");
    driver.wait(1);
    tap("BuyPassPort/btn_close");
    // The first round claims the rewards of the levels just bought. The second must find nothing
    // left: it gets a message instead of a reward window, and the balances still agree with the
    // server.
    for (int times : {1, 2}) {
        tap("getawardBtn");
        if (times == 2) playAll({"expect text TipPanel 现在还没有可以领取的奖励"});
        driver.wait(2);
        EXPECT_EQ(driver.shown("rewardPanel3"), times == 1);
        closeRewards();
        expectMatchesServer();
    }
}

TEST_F(PassTest, GrantsTheKingPassAfterItsWindowHasClosed) {
    open(PassTab::tasks);
    tap("openBtn");
    driver.wait(1);
    tap("BuyPassPort/buyBtn");
    // Long enough to start the purchase, but the window is removed right afterwards. The purchase
    // must then complete without the window that began it.
    driver.wait(0.15);
    MainScene::root()->find("PassPortPanel")->remove();
    driver.wait(2);
    EXPECT_TRUE(PD::passCheckConfig.isBuy);
    EXPECT_TRUE(account()["pass"]["king"].flag());
    open(PassTab::rewards);
    // The window is built anew here, so the missing button shows that the purchase was stored, and
    // not just drawn.
    EXPECT_FALSE(driver.shown("upgradeBtn"));
    expectMatchesServer();
    tap("detailBtn");  // opens the season's skin in the skin house
    driver.wait(1);
    EXPECT_EQ(play("expect text SkinShop *醒狮吉吉*"), "");
}

TEST_F(PassTest, FinishedTasksRaiseTheLevel) {
    // Raises the counters that the day's tasks are measured by, so that four of them are finished
    // without playing a match.
    change([](Json& account) {
        account.ensure("endless").addTo("played", 8).addTo("kills", 12).addTo("length", 9000);
        account.ensure("survival").addTo("played", 4);
        account.ensure("progress").addTo("teamMatches", 3);
        account.ensure("pass").addTo("taskDay", -1);  // as if the tasks were from yesterday
    });
    open(PassTab::tasks);
    for (int i = 0; i < 4; ++i) {  // for 40, 40, 80 and 100 points
        tap("getBtn");
        driver.wait(2);
        closeRewards();
    }
    // The four tasks bring 40 + 40 + 80 + 100 = 260 points, and a level takes 100. From level 1
    // that is two levels up, to level 3, with 60 points left over.
    EXPECT_EQ(PD::passCheckConfig.level, 3);
    EXPECT_EQ(PD::passCheckConfig.integral, 60);
    // An unfinished task can be completed for diamonds. The dialog must name the price before
    // anything is paid.
    tap("onewcBtn");
    driver.wait(1);
    EXPECT_EQ(play("expect text DialogPanel *花费40钻石，直接完成任务？*"), "");
    tap("Button_confirm");
    driver.wait(2);
    closeRewards();
    expectMatchesServer();
}

TEST_F(PassTest, EachPetalHasItsOwnDirection) {
    open(PassTab::tasks);
    std::set<double> rotations;
    size_t petals = 0;
    // Petals are numbered from 1 without gaps, so the first missing name ends the count.
    while (const Node* petal = MainScene::root()->find("petal_" + std::to_string(petals + 1))) {
        rotations.insert(petal->rotation());
        ++petals;
    }
    // With no petal or a single one, the comparison below would hold without proving anything.
    EXPECT_GT(petals, 1U);
    // A set keeps equal values once, so the sizes agree only if no two petals share an angle.
    EXPECT_EQ(rotations.size(), petals);
}

TEST_F(PassTest, HallShowsClaimableTasksBeforeClaimedOnes) {
    // State 1 is shown as ready to claim and state 2 as done. The list is written straight into
    // the game's data and then announced with the event, so no task has to be played for it.
    PD::passTaskList = Json::parse(R"({"list":[{"state":1},{"state":2}]})");
    Events::dispatch(TM::UPDATE_TXZ_TASKLIST);
    for (const char* mark : {"task_1/ready", "task_2/done"}) EXPECT_TRUE(driver.shown(mark)) << mark;
}

// At the last level, tasks bring nothing, and changing one would cost diamonds.
TEST_F(PassTest, HidesTasksAtTheLastLevel) {
    change([](Json& account) {
        // With 90 points at level 199, a single task is enough to reach level 200. The list of
        // claimed levels is emptied first, so that the loop below enters each level exactly once.
        account.ensure("pass").set("level", 199).set("points", 90).set("base", Json::list());
        account.ensure("endless").addTo("played", 8).addTo("kills", 30);
        // Marks all levels as claimed, including 200, which is reached later in the test. An
        // unclaimed level would keep the dot at the hall's entrance lit, and the last check would
        // fail for the wrong reason.
        for (int level = 1; level <= 200; ++level) account.ensure("pass").ensure("base").push(level);
    });
    // The game's copy gets the same level as the server's account, before the window reads it.
    PD::passCheckConfig.level = 199;
    open(PassTab::tasks);
    // The dot must be there first, or its absence after the claim would prove nothing.
    EXPECT_TRUE(driver.shown("tab_2/dot"));
    tap("getBtn");
    driver.wait(2);
    closeRewards();
    EXPECT_EQ(PD::passCheckConfig.level, 200);
    for (const char* gone : {"TXZTask/getBtn", "TXZTask/gotoBtn", "TXZTask/flushBtn", "tab_2/dot"})
        EXPECT_FALSE(driver.shown(gone)) << gone;
    EXPECT_TRUE(driver.shown("TXZTask/full"));
    // The button for buying levels stays, but it answers with a message and opens no window.
    playAll({"tap TXZTask/buyLvBtn", "expect text TipPanel 已经是最高等级啦", "expect no TXZBuyLevel"});
    tap("btn_close");
    driver.wait(1);
    // A new day must not bring the tasks back: the hall's entrance has to show the full state too.
    Events::dispatch(TM::NEW_DAY);
    driver.wait(2);
    EXPECT_TRUE(driver.shown("PassEntrance/full"));
    for (const char* gone : {"PassEntrance/task_1", "PassEntrance/dot"}) EXPECT_FALSE(driver.shown(gone)) << gone;
}

TEST_F(PassTest, OnlyTheFirstChangeOfATaskIsFree) {
    // Adds up the points of the tasks in the game's current list. Comparing this sum before and
    // after shows that changing tasks neither gains nor loses points.
    auto points = [] {
        int64_t sum = 0;
        for (const Json& task : PD::passTaskList["list"]) sum += task["integral"].integer();
        return sum;
    };
    open(PassTab::tasks);
    const double before = PD::user.diamond, price = double(Economy::amount("pass.changeTask"));
    const int64_t pointsBefore = points();
    // The price rises with each change: nothing, then once the price, then twice. Together that
    // makes the 3 * price checked after the loop.
    for (const double cost : {0.0, price, 2 * price}) {
        const double diamonds = PD::user.diamond;
        tap("flushBtn");
        // A free change has a wording of its own, without a number, so the expected text depends
        // on the cost.
        driver.wait(1);
        EXPECT_EQ(play("expect text DialogPanel " + (cost ? "*花费" + Json(cost).text() + "钻石，换一个任务？*"
                                                          : std::string("*免费换一个任务？*"))),
                  "");
        tap("Button_confirm");
        driver.wait(2);
        EXPECT_EQ(PD::user.diamond, diamonds - cost);
    }
    EXPECT_EQ(PD::user.diamond, before - 3 * price);
    EXPECT_EQ(points(), pointsBefore);  // new tasks bring as many points, and dropped ones don't come back
    const Json pass = account()["pass"];
    // Three changes drop three tasks, and none of them may be among the current ones.
    EXPECT_EQ(pass["dropped"].size(), 3u);
    for (const Json& task : pass["tasks"]) EXPECT_FALSE(pass["dropped"].contains(task["id"])) << task.dump();
    expectMatchesServer();
}

TEST_F(PassTest, SendsNothingWithTooFewDiamonds) {
    PD::setDiamond(0, false);
    open(PassTab::tasks);
    // The first change would be free and so could not fail for lack of diamonds. This gives it a
    // price.
    PD::passTaskList.set("changeTaskCost", 10);
    app.sent();
    const std::string tooFew = toast(LG::diamondbuzu);
    // Tries the three ways to spend diamonds on this tab. The same message is expected each time,
    // so the waits of 3 seconds keep one attempt's message from being taken for the next one's.
    playAll({"tap onewcBtn", "tap Button_confirm", tooFew.c_str(), "wait 3", "tap flushBtn", "tap Button_confirm",
             tooFew.c_str(), "wait 3", "tap TXZTask/buyLvBtn", "wait 0.5", "tap TXZBuyLevel/bg/buyBtn",
             tooFew.c_str()});
    // The game must refuse by itself, without asking the server.
    for (const char* link : {"txz_finish_task", "txz_refresh_task", "txz_purchase_level"})
        EXPECT_FALSE(app.takeSent(link)) << link;
}

TEST_F(PassTest, OffersLevelsOnlyWhileTheyAreForSale) {
    for (bool isForSale : {true, false}) {
        // Set before the window opens. The window is removed after each tab, so each of the six
        // combinations is checked on a newly built page.
        PD::passCheckConfig.purchaseLevelOpen = isForSale;
        for (int tab : {PassTab::rewards, PassTab::tasks, PassTab::exchange}) {
            open(tab);
            EXPECT_EQ(driver.shown("buyLvBtn"), isForSale) << tab;
            MainScene::root()->find("PassPortPanel")->remove();
        }
    }
}

TEST_F(PassTest, ButtonsLeadToTheKingPassAndToATasksMatch) {
    playAll({"tap PassEntrance/btn_3", "wait 1", "expect text BuyPassPort/bg *立即获得*", "tap BuyPassPort/btn_close",
             "tap PassPortPanel/tab_2", "wait 1", "tap TXZTask/cell_0/gotoBtn", "wait 1", "expect no PassPortPanel",
             "expect state fight"});
}

TEST_F(PassTest, ExchangesGoodsUpToTheirLimit) {
    change([](Json& account) {
        // Starts two short of the limit of 20, so that two exchanges reach it. Cells count from 0
        // and goods from 1: good 4 is cell_3.
        account.ensure("pass").ensure("exchanged").set("4", 18);
        account.ensure("bag").set(kPassCoins, 65);
    });
    open(PassTab::exchange);
    EXPECT_EQ(play("tap TXZExchange/cell_1"), "");  // locked until level 10
    EXPECT_EQ(play(toast(LG::txzData::locked)), "");
    driver.wait(3);
    for (int i = 0; i < 2; ++i) {  // each ticket costs 30 coins
        tap("TXZExchange/cell_3");
        driver.wait(2);
        closeRewards();
        expectMatchesServer();
    }
    // Two tickets at 30 coins each leave 65 - 60 = 5.
    EXPECT_EQ(PD::passCheckConfig.coin, 5);
    // The 5 coins would not pay for a third ticket either, yet the message is about the limit: it
    // takes precedence over missing coins.
    tap("TXZExchange/cell_3");
    EXPECT_EQ(play("expect text TipPanel 已达上限"), "");
    driver.wait(3);
    app.sent();
    // This good is not at its limit, so here the missing coins are the reason, and the game must
    // not send a request.
    playAll({"tap TXZExchange/cell_4", "expect text TipPanel 通行证币不足"});
    EXPECT_FALSE(app.takeSent("txz_exchange"));
}

TEST_F(PassTest, CanWearANewSkinAtOnce) {
    change([](Json& account) {
        // The skin in cell_1 is locked below level 10, so both the server's account and the game's
        // copy are raised well above that.
        account.ensure("pass").set("level", 30);
        account.ensure("bag").set(kPassCoins, 2000);
    });
    PD::passCheckConfig.level = 30;
    open(PassTab::exchange);
    tap("TXZExchange/cell_1");
    driver.wait(2);
    tap("RewardSkin/goFightBtn");
    driver.wait(1);
    // Wearing the skin from the reward window must change both the game's state and the server's.
    EXPECT_EQ(PD::user.skinID, 10);
    EXPECT_EQ(account()["skins"]["worn"], 10);
    expectMatchesServer();
}

TEST_F(PassTest, AsksBeforeExchangingPiecesOfAnOwnedItem) {
    change([](Json& account) {
        account.ensure("pass").set("level", 5);
        account.ensure("bag").set(kPassCoins, 60);
        // The player already owns the item whose pieces are in cell_8, which is what makes the
        // game ask first.
        account.ensure("skins").ensure("owned").push(2006);
    });
    PD::passCheckConfig.level = 5;
    open(PassTab::exchange);
    // The cell lies further down the list and must be scrolled into view before it can be tapped.
    EXPECT_EQ(play("drag TXZExchange/cell_4 0 400"), "");
    driver.wait(1);
    tap("TXZExchange/cell_8");
    driver.wait(1);
    // While the dialog is open, nothing has been spent. Confirming it takes 50 coins, from 60 to
    // 10.
    EXPECT_EQ(PD::passCheckConfig.coin, 60);
    EXPECT_EQ(play("expect text DialogPanel *烟花绽放*"), "");
    tap("Button_confirm");
    driver.wait(2);
    EXPECT_EQ(PD::passCheckConfig.coin, 10);
    closeRewards();
    expectMatchesServer();
}

// Only the cells in view exist, and a claim doesn't move the track.
TEST_F(PassTest, OlderLookShowsAndClaimsLevels) {
    change([](Json& account) { account.ensure("pass").set("level", 103).set("points", 50); });
    PD::passCheckConfig.level = 103;
    PD::passCheckConfig.integral = 50;
    // Selects the older look of the rewards page, which the rest of this test is about.
    PD::passCheckConfig.rewardShowType = 1;
    AM::getLevelrewardList();  // this look opens with the levels that were loaded last
    driver.wait(1);
    open(PassTab::rewards);
    const auto* track = dynamic_cast<TableViewEx*>(MainScene::root()->find("track")->children().front().get());
    // Stops the test here if the track is of another type, since the lines below use the pointer.
    ASSERT_TRUE(track);
    EXPECT_EQ(track->getCellNum(), 200);
    EXPECT_LE(track->table().cells().size(), 7U);
    const double offset = track->getContentOffset().x;
    // The offset becomes more negative the further the track is scrolled. Less than -20000 means
    // that it opened near the player's level and not at the start.
    EXPECT_LT(offset, -100 * 200);
    const auto* bar = dynamic_cast<Bar*>(MainScene::root()->find("LoadingBar_billot").get());
    // The middle of level 103 lies at 102.5 of 200 levels, and 50 of 100 points add 0.5. That
    // makes 103 / 200 = 51.5 percent.
    EXPECT_EQ(bar->percent(), 51.5);  // the middle of level 103, and half a level
    // Cells count from 0, so cell_102 is level 103, as the request below confirms.
    tap("cell_102/jc_yuan");
    driver.wait(2);
    EXPECT_EQ(play("expect sent txz_level_reward*\"103\"*\"getType\":1"), "");
    closeRewards();
    EXPECT_EQ(track->getContentOffset().x, offset);
    expectMatchesServer();
}

// The track doesn't move, even if the reply is lost. After the purchase of the king pass, it returns to the player's
// level.
TEST_F(PassTest, ClaimingDoesNotMoveTheTrack) {
    change([](Json& account) { account.ensure("pass").set("level", 12); });
    PD::passCheckConfig.level = 12;
    open(PassTab::rewards);
    const auto* track = dynamic_cast<TableViewEx*>(MainScene::root()->find("track")->children().front().get());
    ASSERT_TRUE(track);
    // The track opens at level 12, so it is pulled back until the first cells can be tapped. The
    // offset is read after it has come to rest.
    playAll({"drag TXZAward/cell_11 900 0", "wait 2"});
    const double offset = track->getContentOffset().x;
    // The first claim gets its reply. The loss set up at the end of the round hits the second
    // claim, which then has to succeed once "clear" has lifted it. The cell's button must go and
    // the offset must stay the same in both rounds.
    for (const char* level : {"cell_1", "cell_2"}) {
        tap(std::string("TXZAward/") + level + "/base");
        driver.wait(4);
        play("clear");
        driver.wait(4);
        closeRewards();
        EXPECT_FALSE(driver.shown(std::string(level) + "/base/touchBtn"));
        EXPECT_EQ(track->getContentOffset().x, offset) << level;
        play("lose txz_level_reward");
    }
    play("clear");
    playAll({"tap upgradeBtn", "wait 1", "tap BuyPassPort/buyBtn", "wait 3"});
    // After the purchase the track has to leave the place it was dragged to, and moves on by more
    // than 1000.
    EXPECT_LT(track->getContentOffset().x, offset - 1000);
    expectMatchesServer();
}

TEST_F(PassTest, CreditsAClaimOnceAfterTheWindowHasClosed) {
    open(PassTab::rewards);
    // The reply takes a second, and the window is removed 0.2 seconds after the tap, so the reply
    // finds no window. The wait of 2 seconds outlasts the delay.
    EXPECT_EQ(play("delay txz_level_reward 1"), "");
    EXPECT_EQ(play("drag TXZAward/cell_0/base -60 0"), "");  // scrolls, and claims nothing
    driver.wait(2);
    EXPECT_EQ(account()["pass"]["base"].size(), 0U);
    tap("getawardBtn");
    driver.wait(0.2);
    MainScene::root()->find("PassPortPanel")->remove();
    driver.wait(2);
    // One claimed level on the server, and balances that match it, show that the reward was
    // credited once in spite of the closed window.
    EXPECT_EQ(account()["pass"]["base"].size(), 1U);
    expectMatchesServer();
}

TEST_F(PassTest, DetectsPurchasesWhoseRepliesWereLost) {
    open(PassTab::rewards);
    tap("TXZAward/buyLvBtn");
    driver.wait(1);
    for (int i = 0; i < 6; ++i) tap("btn_less");
    // The server carries out the purchase, but the game isn't told. It must find out without
    // buying again: a second purchase would lead past level 4.
    EXPECT_EQ(play("lose txz_purchase_level"), "");
    tap("TXZBuyLevel/bg/buyBtn");
    driver.wait(4);
    EXPECT_EQ(PD::passCheckConfig.level, 4);
    expectMatchesServer();
    tap("TXZBuyLevel/btn_close");
    driver.wait(1);
    app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, -1}); });
    tap("BuyPassPort/buyBtn");
    driver.wait(4);
    EXPECT_TRUE(PD::passCheckConfig.isBuy);
    // The window is still open, so its button must no longer offer the pass that has just been
    // paid for.
    EXPECT_FALSE(driver.node("BuyPassPort/buyBtn")->enabled());
    expectMatchesServer();
}

TEST_F(PassTest, OpenPagesShowPointsAndLevelsAfterLostReplies) {
    change([](Json& account) {
        account.ensure("endless").set("played", 900).set("kills", 900);
        account.ensure("wallet").set("diamonds", 5000);
    });
    open(PassTab::tasks);
    for (const char* line : {"lose txz_task_reward", "tap TXZTask/cell_0/getBtn", "wait 1", "clear", "wait 4"})
        play(line);
    // The expected number comes from the server's account, so the open page must have caught up
    // with a claim whose first reply it never got.
    EXPECT_EQ(play("expect text TXZTask/score 积分 " + account()["pass"]["points"].text() + "/100"), "");
    for (const char* line : {"tap tab_3", "wait 1", "tap TXZExchange/buyLvBtn", "wait 1", "lose txz_purchase_level",
                             "tap TXZBuyLevel/bg/buyBtn", "wait 1", "clear", "wait 4"})
        EXPECT_EQ(play(line), "") << line;
    // The purchase window must show the level reached by the purchase whose reply was lost, or the
    // player would buy from an outdated level.
    EXPECT_EQ(driver.text("TXZBuyLevel/now"), "现在" + account()["pass"]["level"].text() + "级");
    // Another purchase from the same window has to work as well, so the lost reply must not leave
    // it blocked.
    tap("TXZBuyLevel/bg/buyBtn");
    EXPECT_EQ(play(toast(LG::buySuccess)), "");
}

TEST_F(PassTest, BeginsTheNextSeasonAtMidnight) {
    // In the hall alone, and with each tab of the window open.
    for (int page : {0, +PassTab::rewards, +PassTab::tasks, +PassTab::exchange}) {
        if (page) open(page);
        const int stage = PD::passCheckConfig.stage;
        // Moves the server's account one season further in each round, so each round checks a
        // change of its own.
        change([](Json& account) { account.ensure("pass").addTo("ahead", 1); });
        Events::dispatch(TM::NEW_DAY);
        driver.wait(2);
        EXPECT_EQ(PD::passCheckConfig.stage, stage + 1) << page;
        // The window belongs to the old season and must close, while the hall's entrance stays for
        // the new one.
        EXPECT_FALSE(exists("PassPortPanel")) << page;
        EXPECT_TRUE(exists("PassEntrance")) << page;
    }
}

TEST_F(PassTest, RetriesUntilTheNextSeasonIsLoaded) {
    // Two kinds of failure: the request fails altogether, or a reply arrives with an error code.
    // The game must keep trying after both.
    for (const char* failure : {"fail txz_get_info", R"(reply txz_get_info {"code":7})"}) {
        change([](Json& account) { account.ensure("pass").addTo("ahead", 1); });
        play(failure);
        Events::dispatch(TM::NEW_DAY);
        driver.wait(8);
        // While the new season can't be loaded, the entrance stays hidden and doesn't offer the
        // old one.
        EXPECT_FALSE(exists("PassEntrance"));
        play("clear");
        driver.wait(4);
        EXPECT_TRUE(exists("PassEntrance"));
    }
}

TEST_F(PassTest, ClaimsNothingFromAnOutdatedSeason) {
    open(PassTab::rewards);
    const int stage = PD::passCheckConfig.stage;
    const double gold = PD::user.coin;
    change([](Json& account) { account.ensure("pass").set("ahead", 1); });
    Machine::requestMsg("refresh_hall");  // the server begins the next season, without telling the game
    driver.wait(1);
    // The window still shows the old season. The claim must bring no gold, and makes the game
    // notice the change: it closes the window and loads the new season.
    tap("getawardBtn");
    driver.wait(2);
    EXPECT_EQ(PD::user.coin, gold);
    EXPECT_FALSE(exists("PassPortPanel"));
    EXPECT_TRUE(exists("PassEntrance"));
    EXPECT_EQ(PD::passCheckConfig.stage, stage + 1);
    // With this code in reply to the task list, opening the pass closes the window and removes the
    // entrance from the hall too.
    EXPECT_EQ(play("reply txz_task_list {\"code\":-4001}"), "");
    open(PassTab::tasks);
    EXPECT_FALSE(exists("PassPortPanel"));
    EXPECT_FALSE(exists("PassEntrance"));
}

TEST_F(PassTest, ShowsASeasonThatBeganDuringAMatch) {
    // 60 days of 24 hours are 5,184,000 seconds. Advancing by this much in one step must lead to
    // the next season, and not past it.
    constexpr double kSeasonSeconds = 60 * 24 * 3600;
    const int before = PD::passCheckConfig.stage;
    MainScene::gotoScene(MainScene::skip);
    Clock::advance(kSeasonSeconds);
    driver.wait(30);
    MainScene::gotoScene(MainScene::hall);
    driver.wait(10);
    EXPECT_EQ(PD::passCheckConfig.stage, before + 1);
    EXPECT_GT(PD::passTaskList["list"].size(), 0u);
    EXPECT_TRUE(driver.shown("PassEntrance/dot"));  // the first level's reward can be claimed
}

// In the last moments of a season, a purchase either brings the king pass of that season, or isn't paid for.
TEST_F(PassTest, SellsTheKingPassOnlyForTheOfferedSeason) {
    // What is held up on its way. A late payment reaches the server after the season has ended;
    // with a late or lost reply, the payment itself arrives in time.
    enum Late { nothing, payment, reply, noReply };
    struct {
        double secondsLeft;  // until the season ends; negative: it has ended
        Late late;
        bool sold;
    } cases[] = {{3, nothing, true}, {3, reply, true}, {3, noReply, true}, {3, payment, false}, {-1, nothing, false}};
    for (const auto& [secondsLeft, late, sold] : cases) {
        SCOPED_TRACE(testing::Message() << secondsLeft << " s left, late: " << late);
        // Goes to one minute before the season's end, whatever the last round left behind, and
        // then lets 30 seconds pass normally.
        Clock::advance(double(PD::passCheckConfig.endTime - PD::getServerTime_Sec()) - 60);
        driver.wait(30);
        MainScene::closeWindows();
        open(PassTab::rewards);
        AM::openBuyPassportPanel(Panels::layer()->find("PassPortPanel").get());
        driver.wait(1);
        const int season = PD::passCheckConfig.stage;
        const Json skin = PD::passCheckConfig.suitRewardProp["prop"][0]["id"], before = account();
        // The season lasts through the second endTime and ends at endTime + 1. With 3 seconds
        // left, the clock is set to endTime - 2; with -1, to endTime + 2.
        Clock::advance(double(PD::passCheckConfig.endTime + 1 - PD::getServerTime_Sec()) - secondsLeft);
        // With 3 seconds left, a delay of 5 brings the payment 2 seconds into the next season, so
        // it must be refused.
        if (late == payment) play("delay pay 5");
        if (late == reply || late == noReply)
            app.runOnServer([action = late == reply ? ServerScript::Action::delay
                                                    : ServerScript::Action::lose](LocalServer& server) {
                server.script("pay", {action, {}, 25, -1});  // the next season begins before the reply
            });
        tap("BuyPassPort/buyBtn");
        // Waits just where a reply is expected at once. In the other cases, the next line checks
        // that the game doesn't show the king pass before it has heard of it.
        driver.wait(secondsLeft > 0 && late == nothing ? 1 : 0);
        EXPECT_EQ(PD::passCheckConfig.isBuy, sold && late == nothing);
        // Outlasts both the season and the reply's delay of 25 seconds. Another 30 seconds after
        // "clear" give the game time to settle what is still open.
        driver.wait(30);
        play("clear");
        driver.wait(30);
        EXPECT_EQ(PD::passCheckConfig.stage, season + 1);
        EXPECT_FALSE(exists("PassPortPanel"));
        // Even a pass that was sold is gone now, since it belonged to the season that ended. What
        // remains of it is checked below: the payment and the skin.
        EXPECT_FALSE(PD::passCheckConfig.isBuy);
        const Json after = account();
        EXPECT_FALSE(after["pass"]["king"].flag());
        // The total grows by 68 for one payment. A repeated request that was charged twice would
        // show up here.
        EXPECT_EQ(after["recharge"]["total"].integer() - before["recharge"]["total"].integer(), sold ? 68 : 0);
        EXPECT_EQ(after["skins"]["owned"].contains(skin), sold);
        EXPECT_EQ(play("expect sums"), "");
    }
}
}  // namespace
