// Tests the pop-ups of the food farm, and the rewards that the server grants in them.

#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/Money.h"
#include "src/screens/pig/PigBoxes.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "tests/logged_in.h"
#include "tests/test_client.h"
#include "tests/toast.h"

namespace {
// Sends requests straight to a LocalServer, without a game client, and checks codes, messages and
// amounts in the replies. A test can also edit the account through farm() and move time on by
// changing now, so a new day or an exact balance takes one line. The second fixture, FarmPopups,
// runs the game itself: it taps buttons, scripts or delays replies, and compares the client's
// PigData with the server's account.
struct FarmRewards : testing::Test {
    // Milliseconds. The server's clock reads this member through the lambda, so adding to it moves
    // the server's time at once. It is declared before the server because members are initialised
    // in that order.
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};

    // Loading the farm counts as a visit. The task for entering the farm can therefore be claimed
    // from the start, and the account counts as having seen the farm.
    FarmRewards() { request("pig_getInfo"); }
    // Sends as the same account throughout. The callback fills a local variable by reference, so
    // this relies on handleHttp answering before it returns.
    Json request(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("100001"));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // A non-zero code means refusal. The request is really carried out, so a call that is expected
    // to return false also claims or buys something, and the later balances include it.
    bool refused(const std::string& link, Json params) {
        return request(link, std::move(params))["code"].integer() != 0;
    }
    // The message is empty when the request succeeds, so comparing with "" checks for success.
    std::string why(const std::string& link, Json params) { return request(link, std::move(params))["message"].text(); }
    // Gives direct access to the server's record, past the rules that requests have to obey.
    // Changes take effect with the next request.
    Json& farm() { return server.account("100001").ensure("farm"); }
    int64_t foodValue() { return request("pig_getInfo")["data"]["food_value"].integer(); }
    // Asks the server again on each call, so the row shows the progress at that moment. An id that
    // is not in the list gives an empty Json.
    Json task(FarmTask id) {
        const Json reply = request("pig_task");
        for (const Json& row : reply["data"]["taskList"])
            if (row["id"] == id) return row;
        return {};
    }
};
}  // namespace

TEST_F(FarmRewards, ATaskPaysOnceADayAndAgainForAnAd) {
    const int64_t before = foodValue();
    // Type 1 claims the plain reward, type 2 the same amount again for an ad.
    const Json single{{"id", enterFarm}, {"type", 1}}, doubled{{"id", enterFarm}, {"type", 2}};
    // State 2 means finished and ready to claim. State 1, expected further down, means that
    // nothing is left to claim.
    EXPECT_EQ(task(enterFarm)["state"].integer(), 2);  // the player has entered the farm
    EXPECT_TRUE(request("setInfo", {{"site", "[8,0,0,0,0,0,0,0,0,0,0,0]"}})["data"]["daily_task_tips"].flag());
    // The extra reward for the ad has to follow the plain one; asking for it first is refused and
    // must not use up the claim.
    EXPECT_TRUE(refused("pig_task_reward", doubled));
    EXPECT_EQ(request("pig_task_reward", single)["data"]["foodValue"].integer(), 10);
    EXPECT_EQ(why("pig_task_reward", single), "奖励已领取");
    // This is the actual claim for the ad. It adds another 10, hence the 20 in the check of the
    // balance below, and it is the first of the three ads counted later.
    EXPECT_FALSE(refused("pig_task_reward", doubled));
    EXPECT_TRUE(refused("pig_task_reward", doubled));
    EXPECT_EQ(why("pig_task_reward", {{"id", mergeDishes}, {"type", 1}}), "这张订单还没做完");
    EXPECT_EQ(foodValue(), before + 20);
    EXPECT_EQ(task(enterFarm)["state"].integer(), 1);

    request("fine_food_turn", {{"type", 2}});
    request("speedTime", {{"type", 1}});
    request("autoMerge");
    EXPECT_EQ(task(watchAds)["state"].integer(),
              2);  // ads for the double reward, the speed-up and the automatic merging
    EXPECT_EQ(task(finishTasks)["complete"].integer(), 5);
    EXPECT_EQ(task(finishTasks)["state"].integer(), 2);
    // A day later the counters start again. The 1 is the task for entering the farm, which counts
    // afresh although the player never left.
    now += 24 * 3600'000;
    EXPECT_EQ(task(finishTasks)["complete"].integer(), 1);  // the player is still in the farm
}

TEST_F(FarmRewards, AHandbookStagePaysWhenAllItsDishesWereMade) {
    const Json groups = request("pig_getInfo")["data"]["handbook"];
    ASSERT_EQ(groups.size(), 5u);
    EXPECT_EQ(groups[0]["list"][3]["lvList"].dump(), "[7,8]");  // the level of the account
    // The id of a cuisine counts from 1 but idx counts from 0, so this is groups[0]["list"][3],
    // the stage with dishes 7 and 8.
    const Json last{{"id", 1}, {"idx", 3}, {"double", 0}};
    // Level 7 covers just the first of the two dishes, so the stage is still refused. Level 8
    // completes it.
    farm().set("level", 7);
    EXPECT_EQ(why("pig_handbook_receive", last), "还有菜没做出来");
    farm().set("level", 8);
    EXPECT_EQ(request("pig_handbook_receive", last)["data"]["food_value"].integer(), 120);
    EXPECT_EQ(why("pig_handbook_receive", last), "奖励已领取");
    const int64_t before = foodValue();
    // Copies the claim before changing it, so that last stays the plain one.
    const Json doubleClaim = Json(last).set("double", 1);
    // The first claim for double succeeds and pays 120 once more; the two repeats are refused.
    // That is why the balance grows by 120 and not by 360.
    for (const char* message : {"", "奖励已领取", "奖励已领取"})
        EXPECT_EQ(why("pig_handbook_receive", doubleClaim), message);
    EXPECT_EQ(foodValue(), before + 120);
    EXPECT_EQ(why("pig_handbook_receive", {{"id", 2}, {"idx", 0}}), "还有菜没做出来");
    EXPECT_EQ(groups[1]["list"][3]["food_value"], 2 * 120);  // the next cuisine pays more
    EXPECT_EQ(request("pig_getInfo")["data"]["handbook"][0]["list"][3]["status"].integer(), 2);
    // A stage after the last one tested, a cuisine beyond the five and a negative index must be
    // refused by the server, not used to look something up.
    for (const Json& wrong : {Json{{"id", 1}, {"idx", 4}}, Json{{"id", 9}, {"idx", 0}}, Json{{"id", 1}, {"idx", -1}}})
        EXPECT_TRUE(refused("pig_handbook_receive", wrong)) << wrong.dump();
}

TEST_F(FarmRewards, TheWheelHasOneFreeTurnThenNeedsAdsOrFoodValue) {
    // Enough for exactly two turns at 20, even if none of the earlier turns wins food value.
    farm().set("foodValue", 50);
    const int64_t gold = farm()["gold"].integer();
    std::string types;
    int64_t won = 0;
    // Adds up the food value that was won, because the prizes are random and the final balance can
    // only be checked with their sum. Prizes of another kind add 0.
    const auto turn = [&](int type) {
        const Json data = request("fine_food_turn", {{"type", type}})["data"];
        won += data["foodValue"].integer();
        return data["rewardId"].integer();
    };
    for (int i = 0; i < 6; ++i) {
        // Asked before the turn, so it tells how the next one is paid: 1 is the free turn, 2 an
        // ad. Six rounds give one free turn and five for ads. Both kinds are requested with type
        // 2.
        types += request("fine_food_lottery")["data"]["advTurnType"].text();
        turn(2);
    }
    EXPECT_EQ(types, "122222");
    EXPECT_EQ(why("fine_food_turn", {{"type", 2}}), "今日次数已用完");
    // Type 1 pays with food value. A prize number of at least 1 shows that the turn was granted.
    for (int i = 0; i < 2; ++i) EXPECT_GE(turn(1), 1);
    EXPECT_EQ(foodValue(), 50 - 2 * 20 + won);
    EXPECT_EQ(task(watchAds)["complete"], 2);  // ads
    const Json turnsLeft = request("fine_food_lottery")["data"];
    EXPECT_EQ(turnsLeft["advSurTimes"], 0);
    EXPECT_EQ(turnsLeft["foodSurTimes"], 5 - 2);
    // One less than the price of a turn.
    farm().set("foodValue", 19);
    EXPECT_EQ(why("fine_food_turn", {{"type", 1}}), "美食值不足");
    EXPECT_GT(farm()["gold"].integer(), gold);  // some hours' worth of gold was among the prizes
}

TEST_F(FarmRewards, EachPrizeOfTheWheelGrantsItsReward) {
    // Numbered like the rewardId of the server. The last one, boxes, is 6 and so also serves as
    // the number of prizes in the loop below.
    enum { someFood = 1, muchFood, speed, hourOfGold, dayOfGold, boxes };
    std::map<int64_t, Json> won;  // by prize
    // The prizes are random, so it turns until each has come up once. The limit of 1000 keeps a
    // prize that never comes from hanging the test; the checks below would then fail.
    for (int i = 0; i < 1000 && won.size() < boxes; ++i) {
        // Without "today" the day's turns are available again. The boxes are removed so that those
        // of an earlier win are not added to the ones compared below.
        for (const char* old : {"today", "boxes"}) farm().erase(old);
        const Json data = request("fine_food_turn", {{"type", 2}})["data"];
        won[data["rewardId"].integer()] = data;
        if (data["rewardId"] != boxes) continue;
        // the server keeps them until the game reports them
        EXPECT_EQ(request("pig_getInfo")["data"]["junior_box"], data["boxs"]);
    }
    EXPECT_EQ(won[someFood]["foodValue"], 15);
    EXPECT_EQ(won[muchFood]["foodValue"], 60);
    EXPECT_EQ(won[speed]["spendTime"], 120);
    EXPECT_GT(won[hourOfGold]["golds"].integer(), 0);
    // Holds because the dishes, and with them the output per second, stay the same between the
    // turns.
    EXPECT_EQ(won[dayOfGold]["golds"].integer(), 24 * won[hourOfGold]["golds"].integer());
    // An entry of boxs is a pair whose second number is how many boxes there are.
    EXPECT_EQ(won[boxes]["boxs"][0][1], 3);
}

TEST_F(FarmRewards, ThePrizeOfGoldDependsOnTheCurrentDishes) {
    // Four turns a day stay below the six that the server allows without food value, so the loop
    // below is never refused for using them up.
    const auto passSixHours = [this] {
        now += 6 * 3600'000;
        request("pig_getInfo");
    };
    constexpr int kDayOfGold = 5;  // the number of the prize
    // The prize is won with a single dish of grade 1 on the table. The report afterwards has
    // twelve of grade 8, whose output is far higher.
    farm().set("site", Json::list({1}));
    while (request("fine_food_turn", {{"type", 2}})["data"]["rewardId"] != kDayOfGold) passSixHours();
    // The most that a day of gold can be worth with the reported table: 12 plates times 86,400
    // seconds times the speed of a grade 8 dish, on top of what the farm has.
    const int64_t gold = farm()["gold"].integer() + 12 * 86'400 * dishRow(8)["getCoinSpeed"].integer();
    const Json report{{"site", "[8,8,8,8,8,8,8,8,8,8,8,8]"}, {"gold", gold}};
    request("setInfo", report);
    EXPECT_EQ(farm()["gold"].integer(), gold);
    // Repeating the same report from zero must not bring the gold back, since the prize has
    // already been used to justify it.
    farm().set("gold", 0);
    request("setInfo", report);  // only once
    EXPECT_LT(farm()["gold"].integer(), gold);
}

TEST_F(FarmRewards, OnlyEndlessMatchesCountForTheLengthTask) {
    // A match of another mode. Its 1500 would be enough for the target of 1000, so a progress of 0
    // shows that it was ignored.
    request("settleSC", {{"len", 1500}});
    EXPECT_EQ(task(endlessLength)["complete"].integer(), 0);
    // The longest match counts, not the sum of 1400 and not the latest one of 600.
    for (int length : {800, 600}) {
        request("fight_start");
        now += 60'000;
        request("settleWJ", {{"len", length}});
    }
    EXPECT_EQ(task(endlessLength)["complete"].integer(), 800);
    now += 60'000;
    request("fight_start");
    now += 60'000;
    request("settleWJ", {{"len", 1200}});
    EXPECT_EQ(task(endlessLength)["complete"].integer(), 1000);  // not more than the target
}

TEST_F(FarmRewards, LimitsHowOftenGoodsAreExchanged) {
    farm().set("foodValue", 40'000);
    const int64_t diamonds = server.account("100001")["wallet"]["diamonds"].integer();
    // Item 1 costs 1000 food value, gives 5 diamonds and can be had once a day.
    EXPECT_EQ(request("pig_exchange", {{"id", 1}})["data"]["costFoodValue"].integer(), 1000);
    EXPECT_EQ(why("pig_exchange", {{"id", 1}}), "已达上限");
    EXPECT_EQ(server.account("100001")["wallet"]["diamonds"].integer(), diamonds + 5);

    const Json skin = request("pig_exchange", {{"id", 201}})["data"];
    EXPECT_EQ(skin["owned"].integer(), 0);
    EXPECT_TRUE(server.account("100001")["skins"]["owned"].contains(201));
    // Gives the skin without an exchange. The refusal that follows must cost nothing, which the
    // final balance confirms.
    giveSkin(server.account("100001"), 227);
    EXPECT_TRUE(refused("pig_exchange", {{"id", 227}}));  // the player already has it
    // 36,000 are left after paying 1000 and 3000, and this skin costs more.
    EXPECT_EQ(why("pig_exchange", {{"id", 203}}), "美食值不足");
    now += 24 * 3600'000;
    EXPECT_FALSE(refused("pig_exchange", {{"id", 1}}));
    // The new day renews the limit for the diamonds, but a skin that is owned stays refused.
    EXPECT_TRUE(refused("pig_exchange", {{"id", 201}}));
    constexpr int kUnclaimedReward = 10;  // for entering the farm yesterday
    // Comes to 35,010: the diamonds were paid for twice and one skin once, while the refused
    // exchanges took nothing.
    EXPECT_EQ(foodValue(), 40'000 - 2 * 1000 - 3000 + kUnclaimedReward);
}

TEST_F(FarmRewards, InvitesEachPlayerOnceWhoHasNotVisitedTheFarm) {
    // A value of 0 is the invitation. Asking has a side effect: once the answer was yes, the
    // account is marked as invited and the next answer is no.
    const auto isInvited = [this] { return request("refresh_hall")["data"]["fineFoodPopup"] == 0; };
    // The return type is spelled out because a lambda would otherwise return a copy, and the
    // changes below would not reach the server.
    const auto account = [this]() -> Json& { return server.account("100001"); };
    // Refused because the fixture has already loaded the farm. Removing "seen" below leaves being
    // a veteran as the remaining reason.
    EXPECT_FALSE(isInvited());
    farm().erase("seen");
    EXPECT_FALSE(isInvited());  // experienced players see no posters
    account().set("veteran", false).ensure("history").set("days", 7);
    EXPECT_FALSE(isInvited());  // in the first week, the button itself draws attention to the farm
    account().ensure("history").set("days", 8);
    for (const Json& locks : {Json(), Json::object(), Json{{"4", 1}}}) {  // old accounts have no locks
        account().set("locks", locks);
        farm().erase("invited");
        EXPECT_TRUE(isInvited()) << locks.dump();
        EXPECT_FALSE(isInvited());
    }
    // With "invited" removed, an earlier visit alone has to prevent the invitation.
    farm().erase("invited");
    farm().set("seen", now / 1000);
    EXPECT_FALSE(isInvited());
}

// --- The game

namespace {
// Starts each test in the farm of a logged-in player. Tests change the server's account with
// change() and then call PigData::reloadFarm(), because the client does not see such changes by
// itself.
class FarmPopups : public LoggedIn {
protected:
    FarmPopups() {
        Panels::open("PigSkipPanel");
        EXPECT_TRUE(driver.waitUntil([] { return PigData::homePanel != nullptr; }, 20));
        driver.wait(0.5);
        // Drops the record of requests sent while loading, so that a test counts just its own.
        app.sent();
    }
    // Opens a panel directly instead of through its button and gives it three seconds to load. A
    // failed ASSERT leaves this helper but not the test that called it.
    void open(const char* panel, const Json& para = Json::object()) {
        ASSERT_TRUE(Panels::open(panel, para, PigPopups::layer()));
        driver.wait(3);
    }
    // Returns "" for a node that is missing, hidden or not an image, so a match with a file name
    // also proves that the picture is visible.
    std::string picture(const std::string& name) {
        auto* image = dynamic_cast<Image*>(driver.node(name));
        return image && image->visibleInTree() ? image->picture() : "";
    }
    // Lists the plates from 1, with a space after each grade, so the expected strings end in a
    // space too. 0 is an empty plate and negative numbers are boxes.
    static std::string table() {
        std::string grades;
        for (int i = 1; i <= PigData::maxCount; ++i) grades += std::to_string(PigData::pigDatas[size_t(i)].grade) + " ";
        return grades;
    }
    // Fills the plates from number 1 on. A shorter list leaves the remaining plates as they are.
    static void placeDishes(std::initializer_list<int> grades) {
        int index = 0;
        for (int grade : grades) PigData::updateItemData(++index, grade);
    }
    // Makes the ads fail as if the player had stopped watching. Tests play "clear" before an ad is
    // meant to succeed.
    static constexpr const char* kUnfinishedAd = R"(reply AD {"result":-1,"message":"广告未看完"})";
};
}  // namespace

TEST_F(FarmPopups, TheShopSellsDishesByLevel) {
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    playAll({"tap btn_shop", "wait 2"});
    // The lock is looked at first and the ad second, and the price is read when neither is shown.
    const auto priceOf = [&](int grade) {
        const std::string button = "item_" + std::to_string(grade) + "/btn_buy/";
        return driver.shown(button + "lock")   ? "locked"
               : driver.shown(button + "free") ? "ad"
                                               : driver.text(button + "price/count");
    };
    EXPECT_EQ(priceOf(1), "60");
    EXPECT_EQ(priceOf(4), "ad");
    EXPECT_EQ(priceOf(6), "26");
    EXPECT_EQ(picture("item_1/btn_buy/price/icon"), "pigUI_icon_gold.png");
    EXPECT_EQ(picture("item_6/btn_buy/price/icon"), "pigUI_icon_food.png");
    EXPECT_EQ(picture("item_6/icon"), "pig_6.png");
    EXPECT_EQ(priceOf(7), "locked");
    EXPECT_TRUE(driver.shown("item_9/unknown"));
    EXPECT_FALSE(driver.shown("item_8/unknown"));
    // A dish that has not been made yet is drawn as a black silhouette.
    const auto isDark = [&](const char* dish) { return driver.node(dish)->tint() == Color{0, 0, 0}; };
    EXPECT_TRUE(isDark("item_9/icon") && !isDark("item_8/icon"));
    EXPECT_EQ(picture("item_8") + " " + picture("item_9"), "kitchen/card kitchen/card-far");

    // Kept in a variable because the lists below use its c_str().
    const std::string bought = toast(LG::buySuccess);
    playAll({"tap item_1/btn_buy", bought.c_str(), "wait 3", "tap item_6/btn_buy", bought.c_str(), "wait 3"});
    EXPECT_EQ(priceOf(1), "61");
    playAll({kUnfinishedAd, "tap item_4/btn_buy", "expect text TipPanel 广告未看完", "clear"});
    // The two purchases went to plates 9 and 10, the first empty ones. The unfinished ad added
    // nothing, so plate 11 is still free for the dish that follows.
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 0 0 ");
    playAll({"wait 3", "tap item_4/btn_buy", bought.c_str(), "wait 4"});
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 4 0 ");
    EXPECT_EQ(priceOf(4), "48,600");  // the next one for an ad is available later
    // With this much gold, a purchase can fail only because the dish is locked.
    PigData::setMoney(1'000'000'000);
    driver.tap("item_7/btn_buy");  // not for sale yet
    driver.wait(1);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 4 0 ");
    change([&](Json& account) { account.ensure("farm").set("freeValueAt", Clock::millis() / 1000 + 200); });
    PigData::reloadFarm();  // also loads the pauses
    playAll({"wait 0.5", "tap item_1/btn_buy", "wait 0.5"});
    // A purchase is put on its plate by the client and is also in the data of the server. It must
    // not come back as a box on top of that.
    EXPECT_EQ(PigData::getDropBoxCount(), 0);  // purchases are not added twice
    EXPECT_TRUE(driver.shown("Text_cd"));
    for (const PigData::Cell& cell : PigData::pigDatas) EXPECT_EQ(cell.status, PigData::isFree);
    EXPECT_EQ(priceOf(4), "48,600");
    // Longer than the 200 seconds set above, so the countdown has ended and the ad is offered
    // again.
    driver.wait(300);
    EXPECT_EQ(priceOf(4), "ad");
    EXPECT_FALSE(driver.shown("Text_cd"));
}

TEST_F(FarmPopups, TheShopScrollsToTheMostExpensiveDish) {
    // Pairs of the highest grade made and the dearest dish on sale: at level 8 the shop sells up
    // to grade 6, at level 38 up to 34.
    for (const auto& [level, mostExpensive] : {std::pair{1, 1}, {8, 6}, {38, 34}}) {
        PigData::maxCurGrade = level;
        playAll({"tap btn_shop", "wait 0.3"});  // the cards in view come first
        // The tap fails if the button is out of view, so it proves that the shop has scrolled
        // there on its own.
        EXPECT_TRUE(driver.tap("item_" + std::to_string(mostExpensive) + "/btn_buy")) << driver.why();
        driver.wait(1);
        EXPECT_EQ(driver.text("PigShopPanel/item_1/name"), "茶叶蛋");  // further up
        tap("PigShopPanel/btn_close");
        driver.wait(1);
    }
}

TEST_F(FarmPopups, AnAdDoublesAReward) {
    open("PigHandbookPanel");
    EXPECT_TRUE(driver.shown("Button_map/redPoint"));
    const int64_t before = PigData::foodMoney;
    playAll({"tap foodItem_1/btn_get", "wait 1", "tap PigGetFoodValuePanel/btn_close",
             "wait 0.5"});  // closing also takes the reward
    EXPECT_EQ(PigData::foodMoney, before + 30);
    // The stage is worth 50, and the ad makes it 100.
    playAll({"tap foodItem_2/btn_get", "wait 1", "tap btn_double", "wait 5"});
    EXPECT_EQ(PigData::foodMoney, before + 30 + 100);
    playAll({kUnfinishedAd, "tap foodItem_3/btn_get", "wait 1", "tap btn_double", "expect text TipPanel 广告未看完"});
    EXPECT_EQ(PigData::foodMoney, before + 130 + 80);  // the reward had already been granted
    EXPECT_TRUE(driver.shown("foodItem_3/done"));

    // The reply is held back for two seconds. During that time the button must not take a second
    // tap, and the panel is closed before the reply arrives.
    playAll({"clear", "delay pig_handbook_receive 2", "tap foodItem_4/btn_get"});
    EXPECT_FALSE(driver.tap("foodItem_4/btn_get"));
    MainScene::root()->find<BaseGame>("PigHandbookPanel")->close();
    driver.wait(3);
    EXPECT_EQ(PigData::foodMoney, before + 210 + 120);  // credited after the pop-up had closed
    PigData::reloadFarm();
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("Button_map/redPoint"));
    open("PigTaskPanel");
    constexpr int kPercentPerTask = 20;  // percent of the first task, which needs five others
    // std::stoi reads just the number at the start of the progress text. One finished task of five
    // gives 20 percent.
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("task_1/bar")).percent(),
              kPercentPerTask * std::stoi(driver.text("task_1/progress")));
    // A greater y is higher on the screen, so an earlier row has the greater value.
    const auto height = [&](const char* task) { return driver.node(task)->worldPoint({}).y; };
    EXPECT_GT(height("task_1"), height("task_2") + 100);  // the first task has a row of its own
    EXPECT_EQ(height("task_2"), height("task_3"));
    EXPECT_GT(height("task_3"), height("task_4") + 100);
    playAll({"clear", "tap task_2/btn_get", "wait 1", "tap btn_double", "wait 5"});
    EXPECT_EQ(PigData::foodMoney, before + 330 + 2 * 10);
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), PigData::foodMoney);
}

TEST_F(FarmPopups, ClaimsAStageEvenIfTheReplyIsLost) {
    open("PigHandbookPanel");
    const int64_t before = PigData::foodMoney;
    // The claim reaches its goal although its reply gets lost. The reward of 30 must be added
    // once, neither dropped nor doubled by another attempt.
    playAll({"lose pig_handbook_receive", "tap foodItem_1/btn_get", "wait 3"});
    EXPECT_TRUE(driver.shown("foodItem_1/done"));
    EXPECT_EQ(PigData::foodMoney, before + 30);
    EXPECT_FALSE(driver.shown("foodItem_1/food_1/lock"));
    EXPECT_EQ(picture("foodItem_1/food_2/icon"), "pig_2.png");
    const auto height = [&](const char* food) { return driver.node(food)->worldPoint({}).y; };
    EXPECT_GT(height("foodItem_1/food_1"), height("foodItem_1/food_2") + 100);
    playAll({"try tap PigGetFoodValuePanel/btn_get", "wait 0.5", "tap menu_2", "wait 0.5"});
    EXPECT_TRUE(driver.shown("foodItem_1/food_1/lock"));
    EXPECT_TRUE(driver.node("foodItem_1/food_1/icon")->tint() == (Color{0, 0, 0}));
    EXPECT_EQ(picture("PigHandbookPanel/name"), "pig_tj_food_2.png");
    EXPECT_EQ(picture("menu_1"), "pig_tj_Menu.png");
    EXPECT_EQ(picture("menu_2"), "pig_tj_MenuSel.png");
}

TEST_F(FarmPopups, ATaskThatOpensAMatchSavesTheTable) {
    placeDishes({8, 7, 6, 5, 4, 3, 2, 1, 0, 0, 0, 0});
    // Scripts a list with one unfinished task, so the panel finds nothing to claim and the red dot
    // stays off. The report below is answered by the real server, whose own tasks switch it on.
    play(R"(reply pig_task {"code":0,"data":{"taskList":[{"id":9,"key":"pig_endless_len","need":1000}]}})");
    open("PigTaskPanel");
    EXPECT_FALSE(driver.shown("Button_task/redPoint"));
    PigData::homePanel->syncDataToServer(true);
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("Button_task/redPoint"));  // the server has another finished task
    play("tap task_1/btn_go");
    EXPECT_TRUE(reach("fight"));
    EXPECT_EQ(account()["farm"]["site"].dump(), "[8,7,6,5,4,3,2,1,0,0,0,0]");
}

TEST_F(FarmPopups, RequestsAPurchaseOnceAndStaysOpenIfItIsRefused) {
    // With the reply delayed, the second tap comes while the first purchase is still under way and
    // must be refused.
    playAll({"tap btn_speedUp", "wait 1", "delay speedTime 1", "tap PigSpeedUpPanel/btn_food"});
    EXPECT_FALSE(driver.tap("PigSpeedUpPanel/btn_food"));
    driver.wait(2);
    EXPECT_EQ(driver.node("PigSpeedUpPanel"), nullptr);
    EXPECT_EQ(PigData::speedUpData.foodLeftTimes, 4);
    playAll({"delay superBox 2", "tap Button_superBox", "wait 0.5", "tap btn_food"});
    PigData::reloadFarm();  // loads the boxes before the reply to the purchase arrives
    // The checks come 1 and 4 seconds after the reload, before and after the delayed reply. The
    // boxes arrive both with the reload and with the reply, and must count as 3 each time, not 6.
    for (int second = 1; second <= 3; second += 2, driver.wait(2)) {
        driver.wait(1);
        EXPECT_EQ(PigData::getDropBoxCount(), 3) << second;
    }
    PigData::homeBuyData.handDropBoxData.clear();
    PigData::reloadFarm();
    driver.wait(0.5);
    playAll({"clear", R"(reply superBox {"code":3,"message":"稍后再试"})", "tap Button_superBox", "wait 1",
             "tap btn_food", "expect text TipPanel 稍后再试"});
    EXPECT_TRUE(driver.shown("PigOpenSuperLevelPanel"));
    // The limits are read from the economy's table, so the test still holds when they are changed
    // there.
    const int64_t aDay = Economy::amount("farm.superBox.aDay"), adsADay = Economy::amount("farm.superBox.adsADay");
    // Both attempts were subtracted on the client, the granted one and the refused one.
    EXPECT_EQ(PigData::boxData.superBoxOpenByFoodLeftTimes, aDay - 2);  // until a reload corrects it
    change([&](Json& account) { account.ensure("farm").ensure("today").set("adSuperBoxes", adsADay); });
    PigData::reloadFarm();
    driver.wait(0.5);
    EXPECT_EQ(PigData::boxData.superBoxOpenByFoodLeftTimes, aDay - 1);
    EXPECT_EQ(PigData::boxData.superBoxOpenByAdLeftTimes, 0);
    playAll({R"(reply superBox {"code":-1002,"message":"活动已结束"})", "tap btn_food", "wait for btn_qd"});
}

TEST_F(FarmPopups, TheBuyButtonShowsTheNewPriceAfterAPurchaseInTheShop) {
    placeDishes({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    PigData::setMoney(100'000'000);
    // Read before the purchase, because the dish offered on the button may change afterwards.
    const int offered = PigData::homeBuyData.staticLevel;
    tap("btn_shop");
    driver.wait(1.5);
    tap("item_" + std::to_string(offered) + "/btn_buy");
    driver.wait(1);
    EXPECT_EQ(PigData::pigDatas[2].grade, offered);
    EXPECT_EQ(driver.text("PigShopPanel/money"), PigTool::getRPScoreShow(PigData::money));
    tap("PigShopPanel/btn_close");
    // The expected price is worked out after the purchase, so a button that still showed the old
    // price would fail here.
    EXPECT_EQ(driver.text("Text_cost"), PigTool::getRPScoreShow(PigData::getGoodBuyPrice(offered)));
    EXPECT_EQ(driver.text("Node_buy/Text_level"), std::to_string(offered));
    EXPECT_EQ(picture("Image_iconFood"), "pig_" + std::to_string(offered) + ".png");
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("LoadingBar_1")).percent(), std::stoi(driver.text("Text_progress")));
}

TEST_F(FarmPopups, RefusesPurchasesThatAreTooExpensiveOrUsedUpToday) {
    // Each entry lists the buttons to tap, separated by semicolons, and the last tap attempts the
    // purchase. The reload comes first so that the client knows the limits and balances just set
    // on the server.
    const auto expectRefusal = [this](std::initializer_list<const char*> tapSequences, const std::string& why) {
        PigData::reloadFarm();
        driver.wait(0.5);
        for (const char* taps : tapSequences) {
            SCOPED_TRACE(taps);
            std::istringstream names(taps);
            for (std::string name; std::getline(names, name, ';'); driver.wait(1)) tap(name);
            EXPECT_EQ(play("expect text TipPanel " + why), "");
            // Closes what is open, so that the next entry starts from the farm again. The wait
            // then lets the message disappear, or it could be mistaken for the next one.
            PigData::homePanel->popPanel()->removeChildren();
            driver.wait(3);
            EXPECT_FALSE(driver.shown("TipPanel"));
        }
    };
    // Just too little for a turn of the wheel at 20 or the dish at 26.
    change([&](Json& account) { account.ensure("farm").set("foodValue", 19); });
    expectRefusal({"btn_speedUp;PigSpeedUpPanel/btn_food", "btn_shop;item_6/btn_buy",
                   "Button_superBox;PigOpenSuperLevelPanel/btn_food", "Button_zhuanpan;btn_food"},
                  "美食值不足");
    playAll({kUnfinishedAd, "tap btn_speedUp", "wait 1", "tap PigSpeedUpPanel/btn_ad",
             "expect text TipPanel 广告未看完", "wait 1", "clear", "tap PigSpeedUpPanel/btn_ad",
             "wait 4"});  // an ad needs no food value
    EXPECT_GT(PigData::speedUpData.leftTime, 100);
    playAll({"tap Button_superBox", "wait 1", "tap PigOpenSuperLevelPanel/btn_ad", "wait 4"});
    EXPECT_EQ(PigData::getDropBoxCount(), 3);
    PigData::homeBuyData.handDropBoxData.clear();
    // All twelve plates are taken. The message asks the player to merge or sell a dish first,
    // whether the purchase costs gold, an ad or food value.
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 1, 2, 3, 4});
    expectRefusal({"btn_buy", "btn_shop;item_1/btn_buy", "btn_shop;item_4/btn_buy", "btn_shop;item_6/btn_buy"},
                  "盘子都满了，先合成或卖掉一道");
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    EXPECT_TRUE(driver.shown("Button_freeFoodValue/dot"));
    change([&](Json& account) {
        Json& today = account.ensure("farm").ensure("today");
        for (const char* counter : {"dishes", "adDishes", "freeValue", "superBoxes", "adSuperBoxes", "speedUps",
                                    "adSpeedUps", "autoMerges", "freeTurns", "foodTurns", "adTurns"})
            today.set(counter, 5);
    });
    app.sent();
    expectRefusal({"btn_autoHc", "Button_freeFoodValue", "btn_speedUp;PigSpeedUpPanel/btn_food",
                   "btn_speedUp;PigSpeedUpPanel/btn_ad", "btn_shop;item_6/btn_buy",
                   "Button_superBox;PigOpenSuperLevelPanel/btn_ad", "Button_zhuanpan;btn_free"},
                  "今日次数已用完");
    EXPECT_FALSE(driver.shown("Button_freeFoodValue/dot"));
    // The client has to refuse by itself: no ad may start and no request may go out for something
    // that is used up.
    for (const char* link : {"phone AD", "storeFoodValueBuy", "speedTime"}) EXPECT_FALSE(app.takeSent(link)) << link;
    tap("Button_superBox");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("PigOpenSuperLevelPanel/btn_food"));
}

TEST_F(FarmPopups, AllowsTheLastPurchaseOfTheDay) {
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    // Leaves one use of each counter set to 4, since 5 was used up in the test before. The food
    // value of 500 covers the purchases made with it.
    change([&](Json& account) {
        Json& today = account.ensure("farm").set("foodValue", 500).ensure("today");
        for (const char* counter : {"dishes", "adDishes", "freeValue", "speedUps", "adSpeedUps", "autoMerges"})
            today.set(counter, 4);
        today.set("superBoxes", Economy::amount("farm.superBox.aDay") - 1)
            .set("foodTurns", 4)
            .set("freeTurns", 1)
            .set("adTurns", 3);
    });
    PigData::reloadFarm();
    driver.wait(0.5);
    // The buttons to tap, separated by semicolons, and the request that must go out exactly once.
    // A count of 0 would mean a refusal one purchase too early, 2 a purchase sent twice.
    const struct {
        const char *taps, *link;
    } cases[] = {{"btn_shop;item_6/btn_buy", "link storeFoodValueBuy"},
                 {"btn_shop;item_4/btn_buy", "link storeVideoBuy"},
                 {"Button_freeFoodValue;PigFreeFoodValuePanel/btn_get", "link foodValueReceive"},
                 {"btn_speedUp;PigSpeedUpPanel/btn_food", "link speedTime"},
                 {"btn_speedUp;PigSpeedUpPanel/btn_ad", "link speedTime"},
                 {"Button_superBox;PigOpenSuperLevelPanel/btn_food", "link superBox"},
                 {"Button_zhuanpan;PigLunPanPanel/btn_food", "link fine_food_turn"},
                 {"Button_zhuanpan;PigLunPanPanel/btn_free", "link fine_food_turn"},
                 {"btn_autoHc;PigAutoHcPanel/btn_get", "link autoMerge"}};
    for (const auto& [taps, link] : cases) {
        SCOPED_TRACE(taps);
        app.sent();
        std::istringstream names(taps);
        for (std::string name; std::getline(names, name, ';'); driver.wait(1)) tap(name);
        driver.wait(2);
        EXPECT_EQ(countSent()[link], 1);
        PigData::homePanel->popPanel()->removeChildren();
        driver.wait(0.1);
    }
}

TEST_F(FarmPopups, ShowsOnlyTheLargestAbsence) {
    // Absences of 900, 1800 and 300 seconds. The second replaces the first in the panel because it
    // is longer; the third is shorter and changes nothing.
    playAll({"background 900", "wait 1"});
    const std::string first = driver.text("PigOfflineGetPanel/count");
    playAll({"background 1800", "wait 1"});
    EXPECT_NE(driver.text("PigOfflineGetPanel/count"), first);
    const std::string longest = driver.text("PigOfflineGetPanel/count");
    playAll({"background 300", "wait 1"});
    EXPECT_EQ(driver.text("PigOfflineGetPanel/count"), longest);  // only this one can be doubled
    playAll({"tap PigOfflineGetPanel/btn_close", "wait 0.5"});
    // One tap closes it for good, so the three absences did not stack three panels.
    EXPECT_EQ(driver.node("PigOfflineGetPanel"), nullptr);
}

TEST_F(FarmPopups, TheWheelPaysThePrizeWhenItStops) {
    open("PigLunPanPanel");
    const int64_t before = PigData::foodMoney;
    playAll({R"(reply fine_food_turn {"code":0,"data":{"rewardId":2,"foodValue":60}})", "tap btn_free", "wait 1"});
    // The reply has arrived but the wheel is still turning, so the prize must not show in the
    // balance yet.
    EXPECT_EQ(PigData::foodMoney, before);
    // The close button has no effect during the turn: the slots are still there to be measured
    // afterwards.
    driver.tap("PigLunPanPanel/btn_close");
    driver.wait(3);
    EXPECT_EQ(PigData::foodMoney, before + 60);
    const auto height = [&](const char* plate) { return driver.node(plate)->worldPoint({}).y; };
    // The wheel stops with the slot that was won at the top.
    EXPECT_GT(height("slot_2"), std::max(height("slot_1"), height("slot_3")));
    EXPECT_EQ(picture("slot_2/icon"), "pigUI_moreFoodIcon.png");
    playAll({"tap PigGetAwardPanel/btn_get", "wait 0.5", "tap btn_food", "wait 1"});
    // The price of 20 is taken at once, while the prize of 60 is still to come.
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20);
    // Calls close() directly because the button does nothing during a turn. The prize is then
    // credited right away instead of being lost with the panel.
    MainScene::root()->find<BaseGame>("PigLunPanPanel")->close();  // before the wheel stops
    driver.wait(0.5);
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20 + 60);

    open("PigLunPanPanel");
    app.runOnServer([](LocalServer& server) {
        // The reply takes a second, so the panel is gone before the prize is known. It must be
        // credited all the same.
        server.script("fine_food_turn",
                      {.body = {{"code", 0}, {"data", {{"rewardId", 2}, {"foodValue", 60}}}}, .seconds = 1});
    });
    playAll({"tap btn_food", "wait 0.5"});
    MainScene::root()->find<BaseGame>("PigLunPanPanel")->close();  // before the reply
    driver.wait(2);
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20 + 60 - 20 + 60);

    open("PigLunPanPanel");
    // There is no prize 9. The wheel must not get stuck on it, and the panel can still be closed.
    playAll({R"(reply fine_food_turn {"code":0,"data":{"rewardId":9}})", "tap btn_food", "wait 1",
             "tap PigLunPanPanel/btn_close", "wait 0.5"});
    EXPECT_EQ(driver.node("PigLunPanPanel"), nullptr);
}

TEST_F(FarmPopups, ShowsEachPrizeOfTheWheel) {
    constexpr int64_t kHour = 3600;
    placeDishes({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    // Read after the dish was placed, because the expected amounts of gold are derived from it.
    const int64_t speed = PigData::outputPerSecond;
    // The replies for gold name no amount, so the client works it out from its own output: 3600
    // seconds of it for prize 4 and 24 times that for prize 5.
    const struct {
        const char* won;
        std::string text, picture;
        int64_t gold;
    } plates[] = {
        {R"({"rewardId":1,"foodValue":13})", "美食值 +13", "pigUI_get_meishiIcon.png", 0},
        {R"({"rewardId":3,"spendTime":120})", "加速时间 +120s", "pigUI_speedUpIcon.png", 0},
        {R"({"rewardId":4})", "铜钱 +" + PigTool::getRPScoreShow(kHour * speed), "pigUI_olg_icon.png", kHour * speed},
        {R"({"rewardId":5})", "铜钱 +" + PigTool::getRPScoreShow(24 * kHour * speed), "pigUI_olg_icon.png",
         24 * kHour * speed},
        {R"({"rewardId":6})", "小食盒 +3个", "pigUI_icon_-1.png", 0}};
    for (const auto& plate : plates) {
        SCOPED_TRACE(plate.won);
        open("PigLunPanPanel");
        play(R"(reply fine_food_turn {"code":0,"data":)" + std::string(plate.won) + "}");
        const int64_t before = PigData::money;
        playAll({"tap btn_free", "wait 4"});
        EXPECT_EQ(play("expect text PigGetAwardPanel " + plate.text + " *"), "");
        EXPECT_EQ(picture("PigGetAwardPanel/icon"), plate.picture);
        // The dish goes on earning during the turn, so up to 100 seconds of output are tolerated.
        EXPECT_NEAR(double(PigData::money), double(before + plate.gold), 100.0 * double(speed));
        // Ends the speed-up won with prize 3, which would otherwise raise the earnings during the
        // later turns.
        PigData::setSpeedUp(false);
        PigData::homePanel->popPanel()->removeChildren();
    }
    driver.wait(1.5);  // they open by themselves
    // The three boxes of the last prize each became a dish of grade 3 on the first empty plates.
    EXPECT_EQ(table(), "8 3 3 3 0 0 0 0 0 0 0 0 ");
}

TEST_F(FarmPopups, AReportDuringTheTurnKeepsThePrize) {
    // Hands the record out of change() through a pointer, with a reference as return type so that
    // writing to it changes the server's data. It is fetched again for each use.
    const auto farmRecord = [this]() -> Json& {
        Json* farm = nullptr;
        change([&](Json& account) { farm = &account.ensure("farm"); });
        return *farm;
    };
    // Reports and reloads while the wheel is turning, when the server already has the prize but
    // the client has not shown it. The report must not erase it from the server. The parameter is
    // a plain function pointer, so the lambdas passed in cannot capture anything.
    const auto winPrize = [this, &farmRecord](const char* prize, void (*grantOnServer)(Json & farm)) {
        open("PigLunPanPanel");
        play(R"(reply fine_food_turn {"code":0,"data":)" + std::string(prize) + "}");
        playAll({"tap btn_free", "wait 1"});
        grantOnServer(farmRecord());  // the scripted reply has granted nothing
        PigData::homePanel->syncDataToServer(true);
        PigData::reloadFarm();
        driver.wait(0.5);
    };
    winPrize(R"({"rewardId":3,"spendTime":120})", [](Json& farm) { grantSpeedUp(farm, 120); });
    driver.wait(3.5);
    EXPECT_GT(farmRecord()["speedLeft"].integer(), 110);
    // The reload and the end of the turn both bring the 120 seconds. Added together they would be
    // 240.
    EXPECT_LE(PigData::speedUpData.leftTime, 120);
    playAll({"tap PigGetAwardPanel/btn_get", "tap PigLunPanPanel/btn_close", "wait 0.5"});

    placeDishes({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    winPrize(R"({"rewardId":6,"boxs":[[5,3]]})", [](Json& farm) { grantBoxes(farm, 5, 3); });
    EXPECT_EQ(farmRecord()["boxes"].dump(), "[[5,3]]");
    EXPECT_EQ(PigData::getDropBoxCount(), 0);  // until the wheel stops
    driver.wait(3.5);
    PigData::homePanel->syncDataToServer(true);
    driver.wait(0.5);
    // After the wheel has stopped, the report carries the boxes that still wait on the client: one
    // entry for their grade, or none once they have all landed.
    EXPECT_EQ(farmRecord()["boxes"].size(), size_t(PigData::getDropBoxCount() > 0));
    // The dish is on plate 1 and the three boxes on plates 2 to 4. An occupied plate 5 would mean
    // that they were granted twice.
    EXPECT_GT(PigData::pigDatas[4].grade, 0);
    EXPECT_EQ(PigData::pigDatas[5].grade, 0);
    playAll({"tap PigGetAwardPanel/btn_get", "tap PigLunPanPanel/btn_close", "wait 0.5"});

    // As a constant expression it can be used in the lambda below without a capture.
    constexpr int64_t kWon = 50'000'000;
    const int64_t before = PigData::money;
    winPrize(R"({"rewardId":5,"golds":50000000})", [](Json& farm) { grantGold(farm, kWon); });
    EXPECT_GE(farmRecord()["gold"].integer(), before + kWon);
    driver.wait(3.5);
    EXPECT_GT(PigData::money, before + kWon);
}

TEST_F(FarmPopups, BoxesWithoutAPlateWaitOnTheBuyButton) {
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 1, 2, PigData::boxHigh, 0});
    const int grade = PigData::levelRules().juniorBoxOpenFood;
    EXPECT_TRUE(driver.shown("animi/Skeleton"));  // the box
    playAll({"tap 764,200", "wait 1", "expect text PigOpenHightLevelPanel/tip 看视频，换成6个小食盒", "tap btn_ad",
             "wait 4"});
    // Two of the six boxes find a place, on the plate that the big box leaves and on the empty
    // plate 12. The other four wait.
    EXPECT_EQ(PigData::getDropBoxCount(), PigData::levelRules().higherBoxOpenjuniorBox - 2);
    driver.wait(1.5);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 2 " + std::to_string(grade) + " " + std::to_string(grade) + " ");
    EXPECT_EQ(account()["farm"]["today"]["tasks"][std::to_string(watchAds)], 1);

    PigData::updateItemData(12, PigData::boxHigh);
    // Without an ad, the big box turns into a single dish on its own plate.
    playAll({"tap 959,200", "wait 1", "tap PigOpenHightLevelPanel/btn_get", "wait 1"});
    EXPECT_EQ(PigData::pigDatas[12].grade, PigData::levelRules().higherBoxOpenFood);
}

TEST_F(FarmPopups, QueuedBoxesLandOnePerSecond) {
    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 1, 0, 0, 0});
    PigData::boxData.boxFoodDropLeftTimes = 2;
    for (int box : {PigData::boxFood, PigData::boxHigh, PigData::boxNormal}) PigData::recordWaitDropBox(box);
    // At one box a second, three have landed by now.
    driver.wait(3.5);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 -3 -2 -1 ");
    const int64_t before = PigData::foodMoney;
    playAll({"tap 959,200", "wait 1", "tap PigGetFoodValuePanel/btn_get", "wait 0.5"});
    EXPECT_GT(PigData::foodMoney, before);
    EXPECT_EQ(PigData::pigDatas[12].grade, 0);

    placeDishes({1, 2, 3, 4, 5, 6, 7, 8, 1, 0, 0, 0});
    // The reply to the request for the jar gets lost. By the time the jar can land, plate 10 is
    // taken by a dish, which it must not replace.
    playAll({"clear", "lose foodValueDrop"});
    PigData::boxData.boxFoodDropLeftTimes = 2;
    PigData::recordWaitDropBox(PigData::boxFood);
    driver.wait(2);
    PigData::updateItemData(10, 5);  // takes the plate before the jar
    play("clear");
    const auto& cells = PigData::pigDatas;
    const auto jar = [&] { return std::ranges::find(cells, int(PigData::boxFood), &PigData::Cell::grade); };
    // An ASSERT, because the position found is used below and must not be the end.
    ASSERT_TRUE(driver.waitUntil([&] { return jar() != cells.end(); }, 15));
    EXPECT_EQ(cells[10].grade, 5);
    const int plate = int(jar() - cells.begin());
    driver.wait(0.5);
    play(R"(reply foodValueDropReward {"code":-10010,"message":"这只罐子已经空了"})");
    // getPosByIndex gives an offset that is added to the point 667,375 to get the place to tap.
    // Index 0 of the cells is no plate, so the index found is also the number of the plate.
    driver.tapAt(Vec2{667, 375} + PigTable::getPosByIndex(plate));
    EXPECT_EQ(play("expect text TipPanel 这只罐子已经空了"), "");
    // The jar goes away although the server refuses the reward; otherwise an empty jar would block
    // the plate.
    EXPECT_EQ(cells[size_t(plate)].grade, 0);
}

TEST_F(FarmPopups, AnUnknownItemEndsTheExchangeList) {
    play(
        R"(reply pig_exchange_page {"code":0,"data":{"list":[{"id":1,"itemId":4,"num":5,"price":9,"buyNum":2,"bought":2},)"
        R"({"id":2,"itemId":4,"num":5,"price":9,"buyNum":0,"bought":7},{"id":3,"itemId":999999,"price":1},{"id":4,"itemId":4,"price":1}]}})");
    open("PigExchangePanel");
    EXPECT_TRUE(driver.shown("item_1/done"));
    EXPECT_TRUE(driver.shown("item_2/btn_exchange"));
    EXPECT_FALSE(driver.shown("item_3") || driver.shown("item_4"));
    const double diamonds = PD::user.diamond;
    playAll({R"(reply pig_exchange {"code":5,"message":"已售罄"})", "tap item_2/btn_exchange",
             "expect text TipPanel 已售罄"});
    // A refused exchange must not credit the diamonds on the client.
    EXPECT_EQ(PD::user.diamond, diamonds);
    playAll({"tap PigExchangePanel/btn_rule", "expect text PigExchangePanel *兑换规则*"});
}

TEST_F(FarmPopups, TheRulesCanBeScrolled) {
    playAll({"tap Button_rule", "wait 0.5"});
    const auto top = [this] { return driver.node("PigRulePanel/time")->worldPoint({}).y; };
    const double before = top();
    // Dragging up by 300 moves the text up. The check asks for just 50, so it does not depend on
    // the exact distance scrolled.
    playAll({"drag PigRulePanel/scroll 0 300 0.3", "wait 0.5"});
    EXPECT_GT(top(), before + 50);
}
