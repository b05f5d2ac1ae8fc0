// What comes up over the food farm's table, and what the server grants for it.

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
#include "tests/toast.h"
#include "tests/visitor.h"

namespace {
// These tests talk to the server alone, with no screen. ask sends a request as account 100001, and
// farm gives direct access to the stored account, so a test can set up a state and then look at
// the answers. Time stands still unless a test moves now.
struct FarmWindows : testing::Test {
    // In milliseconds. It is declared before the server, as members are built in this order and
    // the server reads it through the lambda, at the earliest while it is being built.
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};

    // Each test starts with a first visit to the farm already made, which matters for whatever
    // depends on the player having been there.
    FarmWindows() { ask("pig_getInfo"); }
    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("100001"));
        // The callback fills a local variable, so ask relies on the server answering before
        // handleHttp returns.
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    bool refused(const std::string& link, Json params) { return ask(link, std::move(params))["code"].integer() != 0; }
    // The message is empty when the request was granted, so comparing it with "" checks for
    // success.
    std::string why(const std::string& link, Json params) { return ask(link, std::move(params))["message"].text(); }
    // This is the server's own record and not a copy: what a test writes here takes effect without
    // any of the server's rules being applied.
    Json& farm() { return server.account("100001").ensure("farm"); }
    int64_t foodValue() { return ask("pig_getInfo")["data"]["food_value"].integer(); }
    // Returns a copy of the row, because the reply ends with this function. An unknown id gives an
    // absent value, whose members are absent as well.
    Json order(int id) {
        const Json reply = ask("pig_task");
        for (const Json& row : reply["data"]["taskList"])
            if (row["id"] == id) return row;
        return {};
    }
};
}  // namespace

TEST_F(FarmWindows, AnOrderPaysOnceAndOnceMoreForAnAdvertEachDay) {
    const int64_t before = foodValue();
    // State 2 means done and ready to be claimed; after the reward was taken the state is 1.
    EXPECT_EQ(order(2)["state"].integer(), 2);  // the player is here
    EXPECT_TRUE(ask("setInfo", {{"site", "[8,0,0,0,0,0,0,0,0,0,0,0]"}})["data"]["daily_task_tips"].flag());
    // Type 2 is the second payment, for an advert. It is refused as long as the first one, type 1,
    // has not been taken.
    EXPECT_TRUE(refused("pig_task_reward", {{"id", 2}, {"type", 2}}));
    EXPECT_EQ(ask("pig_task_reward", {{"id", 2}, {"type", 1}})["data"]["foodValue"].integer(), 10);
    EXPECT_EQ(why("pig_task_reward", {{"id", 2}, {"type", 1}}), "奖励已领取");
    EXPECT_FALSE(refused("pig_task_reward", {{"id", 2}, {"type", 2}}));
    EXPECT_TRUE(refused("pig_task_reward", {{"id", 2}, {"type", 2}}));
    EXPECT_EQ(why("pig_task_reward", {{"id", 3}, {"type", 1}}), "这张订单还没做完");
    // Two payments of 10; the refused requests added nothing.
    EXPECT_EQ(foodValue(), before + 20);
    EXPECT_EQ(order(2)["state"].integer(), 1);

    ask("fine_food_turn", {{"type", 2}});
    ask("speedTime", {{"type", 1}});
    ask("autoMerge");
    EXPECT_EQ(order(8)["state"].integer(), 2);  // all of these were for adverts
    EXPECT_EQ(order(1)["complete"].integer(), 5);
    EXPECT_EQ(order(1)["state"].integer(), 2);
    // A whole day later the counts start over, whatever the time of day was.
    now += 24 * 3600'000;
    EXPECT_EQ(order(1)["complete"].integer(), 1);  // the player is still here
}

TEST_F(FarmWindows, AStageOfTheHandbookPaysWhenAllItsDishesWereMade) {
    const Json groups = ask("pig_getInfo")["data"]["handbook"];
    ASSERT_EQ(groups.size(), 5u);
    EXPECT_EQ(groups[0]["list"][3]["lvList"].dump(), "[7,8]");  // the veteran's level
    // idx counts from 0, so this is the fourth stage, the one with dishes 7 and 8.
    const Json last{{"id", 1}, {"idx", 3}, {"double", 0}};
    // At level 7 one of the two dishes is still missing, so the stage must not pay yet.
    farm().set("level", 7);
    EXPECT_EQ(why("pig_handbook_receive", last), "还有菜没做出来");
    farm().set("level", 8);
    EXPECT_EQ(ask("pig_handbook_receive", last)["data"]["food_value"].integer(), 120);
    EXPECT_EQ(why("pig_handbook_receive", last), "奖励已领取");
    const int64_t before = foodValue();
    // const keeps last from being changed, so the variant for the advert is made from a copy.
    const Json advert = Json(last).set("double", 1);
    // The first request succeeds and has no message. The two repeats are refused, so the stage
    // pays 120 only once more.
    for (const char* answer : {"", "奖励已领取", "奖励已领取"}) EXPECT_EQ(why("pig_handbook_receive", advert), answer);
    EXPECT_EQ(foodValue(), before + 120);
    EXPECT_EQ(why("pig_handbook_receive", {{"id", 2}, {"idx", 0}}), "还有菜没做出来");
    EXPECT_EQ(groups[1]["list"][3]["food_value"], 2 * 120);  // the next cuisine pays more
    EXPECT_EQ(ask("pig_getInfo")["data"]["handbook"][0]["list"][3]["status"].integer(), 2);
    // These are a stage after the fourth, an unknown cuisine and a negative index. The server must
    // refuse them and not reach outside its lists.
    for (const Json& wrong : {Json{{"id", 1}, {"idx", 4}}, Json{{"id", 9}, {"idx", 0}}, Json{{"id", 1}, {"idx", -1}}})
        EXPECT_TRUE(refused("pig_handbook_receive", wrong)) << wrong.dump();
}

TEST_F(FarmWindows, TheWheelTurnsOnceFreeThenForAdvertsAndFoodValue) {
    // Enough for two turns at 20 each, which are paid for further down.
    farm().set("foodValue", 50);
    const int64_t gold = farm()["gold"].integer();
    std::string types;
    int64_t won = 0;
    // What a turn wins is up to chance, so the food value is added up here and the final balance
    // can still be checked exactly.
    const auto turn = [&](int type) {
        const Json data = ask("fine_food_turn", {{"type", type}})["data"];
        won += data["foodValue"].integer();
        return data["rewardId"].integer();
    };
    for (int i = 0; i < 6; ++i) {
        // The type is asked before each turn: 1 stands for the free one and 2 for an advert. Six
        // rounds therefore give "122222", and a seventh turn is refused.
        types += ask("fine_food_lottery")["data"]["advTurnType"].text();
        turn(2);
    }
    EXPECT_EQ(types, "122222");
    EXPECT_EQ(why("fine_food_turn", {{"type", 2}}), "今日次数已用完");
    for (int i = 0; i < 2; ++i) EXPECT_GE(turn(1), 1);
    // Two turns cost 20 each, and won holds the food value from all eight turns.
    EXPECT_EQ(foodValue(), 50 - 2 * 20 + won);
    // Five turns were for adverts, yet the order's count stops at 2.
    EXPECT_EQ(order(8)["complete"], 2);  // adverts
    const Json left = ask("fine_food_lottery")["data"];
    EXPECT_EQ(left["advSurTimes"], 0);
    EXPECT_EQ(left["foodSurTimes"], 5 - 2);
    // One less than the price of a turn.
    farm().set("foodValue", 19);
    EXPECT_EQ(why("fine_food_turn", {{"type", 1}}), "美食值不足");
    EXPECT_GT(farm()["gold"].integer(), gold);  // some hours' worth: the game may report as much
}

TEST_F(FarmWindows, EachPlateOfTheWheelBringsWhatStandsOnIt) {
    // The names follow the rewardId of each plate, starting at 1. The last one, boxes, is 6 and so
    // also serves as the number of plates in the loop below.
    enum { someFood = 1, muchFood, speed, hourOfGold, dayOfGold, boxes };
    std::map<int64_t, Json> won;  // by the plate
    // Turns until each plate has come up. The limit of 1000 keeps a plate that never comes from
    // hanging the test; the checks after the loop then fail instead.
    for (int i = 0; i < 1000 && won.size() < boxes; ++i) {
        // Without today's counts there is no limit on turns, and without the old boxes the
        // comparison below sees only those of this turn.
        for (const char* old : {"today", "boxes"}) farm().erase(old);
        const Json data = ask("fine_food_turn", {{"type", 2}})["data"];
        won[data["rewardId"].integer()] = data;
        if (data["rewardId"] != boxes) continue;
        EXPECT_EQ(ask("pig_getInfo")["data"]["junior_box"], data["boxs"]);  // they wait for who has not heard of them
    }
    EXPECT_EQ(won[someFood]["foodValue"], 15);
    EXPECT_EQ(won[muchFood]["foodValue"], 60);
    EXPECT_EQ(won[speed]["spendTime"], 120);
    EXPECT_GT(won[hourOfGold]["golds"].integer(), 0);
    // The table doesn't change in between, so a day of gold has to be exactly 24 times an hour of
    // it.
    EXPECT_EQ(won[dayOfGold]["golds"].integer(), 24 * won[hourOfGold]["golds"].integer());
    // The boxes come as pairs, with the number of boxes second.
    EXPECT_EQ(won[boxes]["boxs"][0][1], 3);
}

TEST_F(FarmWindows, HoursOfGoldAreWorthWhatStandsOnTheTableNow) {
    // Goes on by six hours and visits again, so that the wheel can be turned until the wanted
    // plate comes, however many days that takes.
    const auto come = [this] {
        now += 6 * 3600'000;
        ask("pig_getInfo");
    };
    // At the time of the win there is a single dish of level 1, which brings in far less than the
    // full table reported later.
    farm().set("site", Json::list({1}));
    while (ask("fine_food_turn", {{"type", 2}})["data"]["rewardId"] != 5) come();
    // A day's gold from twelve dishes of level 8, on top of what is there. The server has to
    // accept this much, although the prize was won with a poorer table, so it can't have fixed the
    // prize in coins when the wheel stopped.
    const int64_t gold = farm()["gold"].integer() + 12 * 86'400 * dishRow(8)["getCoinSpeed"].integer();
    const Json told{{"site", "[8,8,8,8,8,8,8,8,8,8,8,8]"}, {"gold", gold}};
    ask("setInfo", told);
    EXPECT_EQ(farm()["gold"].integer(), gold);
    // With the gold back at zero the same report asks for the whole sum again. The prize has been
    // used up by the first report, so this time less is accepted.
    farm().set("gold", 0);
    ask("setInfo", told);  // once
    EXPECT_LT(farm()["gold"].integer(), gold);
}

TEST_F(FarmWindows, OnlyAnEndlessMatchCountsForItsOrder) {
    // A match of the other kind must not count, however long the snake became.
    ask("settleSC", {{"len", 1500}});
    EXPECT_EQ(order(9)["complete"].integer(), 0);
    // The order keeps the best length and not the sum: 800 and 600 stay 800, whereas a sum would
    // have reached the 1000 it needs. Each match is started, lasts a minute and is then settled.
    for (int length : {800, 600}) {
        ask("fight_start");
        now += 60'000;
        ask("settleWJ", {{"len", length}});
    }
    EXPECT_EQ(order(9)["complete"].integer(), 800);
    now += 60'000;
    ask("fight_start");
    now += 60'000;
    ask("settleWJ", {{"len", 1200}});
    EXPECT_EQ(order(9)["complete"].integer(), 1000);  // no more than it needs
}

TEST_F(FarmWindows, GoodsAreExchangedAsOftenAsTheyAreOffered) {
    farm().set("foodValue", 40'000);
    const int64_t diamonds = server.account("100001")["wallet"]["diamonds"].integer();
    // Goods 1 cost 1000, bring 5 diamonds and can be had once a day, so the second request is
    // refused without a charge.
    EXPECT_EQ(ask("pig_exchange", {{"id", 1}})["data"]["costFoodValue"].integer(), 1000);
    EXPECT_EQ(why("pig_exchange", {{"id", 1}}), "已达上限");
    EXPECT_EQ(server.account("100001")["wallet"]["diamonds"].integer(), diamonds + 5);

    const Json skin = ask("pig_exchange", {{"id", 201}})["data"];
    // The reply tells whether the skin was there before the exchange: 0 means that it is new, and
    // the account has it now.
    EXPECT_EQ(skin["owned"].integer(), 0);
    EXPECT_TRUE(server.account("100001")["skins"]["owned"].contains(201));
    giveSkin(server.account("100001"), 227);
    EXPECT_TRUE(refused("pig_exchange", {{"id", 227}}));  // it is there already
    // 36,000 is left after the first two exchanges, which is not enough for this one.
    EXPECT_EQ(why("pig_exchange", {{"id", 203}}), "美食值不足");
    // The next day brings the first goods back, but a skin stays a single purchase.
    now += 24 * 3600'000;
    EXPECT_FALSE(refused("pig_exchange", {{"id", 1}}));
    EXPECT_TRUE(refused("pig_exchange", {{"id", 201}}));
    constexpr int kForComing = 10;  // yesterday, and not claimed
    // 40,000 less two times 1000 and the skin's 3000, plus 10 for yesterday's unclaimed order,
    // makes 35,010.
    EXPECT_EQ(foodValue(), 40'000 - 2 * 1000 - 3000 + kForComing);
}

TEST_F(FarmWindows, ThePosterInvitesOnceWhoeverMayEnterAndHasNotBeenThere) {
    // The invitation is given as 0 in the reply to refresh_hall. Each step below leaves exactly
    // one condition unmet before the one that succeeds.
    const auto asks = [this] { return ask("refresh_hall")["data"]["fineFoodPopup"] == 0; };
    server.account("100001").ensure("locks").set("4", 1);
    EXPECT_FALSE(asks());
    // The constructor has already visited the farm, which counts as having been there; this undoes
    // it.
    farm().erase("seen");
    server.account("100001").ensure("locks").set("4", 0);
    EXPECT_FALSE(asks());
    server.account("100001").ensure("locks").set("4", 1);
    server.account("100001").set("veteran", false);  // in the first week its button introduces itself
    EXPECT_FALSE(asks());
    server.account("100001").set("veteran", true);
    // Asking is enough to use up the invitation, so the second answer is no.
    EXPECT_TRUE(asks());
    EXPECT_FALSE(asks());
}

// --- On the device

namespace {
// These tests play on the device, with the farm's screen open and a server behind it. lay and
// table set and read the plates directly, playAll runs script lines, and account and change reach
// the server's record. A change there shows on the device only after PigData::reloadFarm and a
// short wait.
class Kitchen : public LoggedIn {
protected:
    Kitchen() {
        Panels::open("PigSkipPanel");
        EXPECT_TRUE(driver.waitUntil([] { return PigData::homePanel != nullptr; }, 20));
        driver.wait(0.5);
        // Reading the list of sent requests also empties it, so a test counts only what it caused
        // itself.
        house.sent();
    }
    void open(const char* panel, const Json& para = Json::object()) {
        // A failed ASSERT leaves only this helper, not the test that called it.
        ASSERT_TRUE(Panels::open(panel, para, PigPopups::layer()));
        driver.wait(3);
    }
    // Gives an empty text when the node is missing, is not an image or is hidden, so comparing a
    // name also checks that the picture can be seen.
    std::string picture(const std::string& name) {
        auto* image = dynamic_cast<Image*>(driver.node(name));
        return image && image->visibleInTree() ? image->picture() : "";
    }
    static std::string table() {
        std::string all;
        // The plates count from 1; entry 0 of the list is not one of them.
        for (int i = 1; i <= PigData::maxCount; ++i) all += std::to_string(PigData::pigDatas[size_t(i)].grade) + " ";
        return all;
    }
    // Fills the plates from the first on. Plates beyond the end of the list keep what they hold,
    // which is why most calls give all twelve.
    static void lay(std::initializer_list<int> grades) {
        int index = 0;
        for (int grade : grades) PigData::updateItemData(++index, grade);
    }
    // Scripts an advert that was broken off before its end, together with the message the player
    // then gets to see.
    static constexpr const char* kNoAdvert = R"(reply AD {"result":-1,"message":"广告未看完"})";
};
}  // namespace

TEST_F(Kitchen, EachDishIsSoldAsTheLevelSays) {
    // Eight dishes leave four plates free, so the purchases below must land on plates 9, 10 and
    // 11.
    lay({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    playAll({"tap btn_shop", "wait 2"});
    // Reads a card's button as the player sees it: locked, for an advert, or with its price. The
    // lock is asked first, then the advert, and the price only when neither is shown.
    const auto sale = [&](int grade) {
        const std::string button = "item_" + std::to_string(grade) + "/btn_buy/";
        return driver.shown(button + "lock")   ? "locked"
               : driver.shown(button + "free") ? "advert"
                                               : driver.text(button + "price/count");
    };
    // With level 8, cheap dishes cost gold, dish 4 is to be had for an advert, dish 6 costs food
    // value and dish 7 is not sold yet. The icons below tell the two currencies apart.
    EXPECT_EQ(sale(1), "60");
    EXPECT_EQ(sale(4), "advert");
    EXPECT_EQ(sale(6), "26");
    EXPECT_EQ(picture("item_1/btn_buy/price/icon"), "pigUI_icon_gold.png");
    EXPECT_EQ(picture("item_6/btn_buy/price/icon"), "pigUI_icon_food.png");
    EXPECT_EQ(picture("item_6/icon"), "pig_6.png");
    EXPECT_EQ(sale(7), "locked");
    EXPECT_TRUE(driver.shown("item_9/unknown"));
    EXPECT_FALSE(driver.shown("item_8/unknown"));
    // A dish that has not been made yet is tinted black, so only its outline shows. Dish 8 has
    // been made, dish 9 has not.
    const auto dark = [&](const char* dish) { return driver.node(dish)->tint() == Color{0, 0, 0}; };
    EXPECT_TRUE(dark("item_9/icon") && !dark("item_8/icon"));
    EXPECT_EQ(picture("item_8") + " " + picture("item_9"), "kitchen/card kitchen/card-far");

    // Kept in a variable because the script lines below point into it with c_str().
    const std::string bought = toast(LG::buySuccess);
    playAll({"tap item_1/btn_buy", bought.c_str(), "wait 3", "tap item_6/btn_buy", bought.c_str(), "wait 3"});
    // The price in gold rises with each purchase, here from 60 to 61.
    EXPECT_EQ(sale(1), "61");
    // An advert that is not watched to its end must bring no dish, so the table still ends with
    // the 1 and the 6 bought before.
    playAll({kNoAdvert, "tap item_4/btn_buy", "expect text TipPanel 广告未看完", "clear"});
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 0 0 ");
    playAll({"wait 3", "tap item_4/btn_buy", bought.c_str(), "wait 4"});
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 4 0 ");
    EXPECT_EQ(sale(4), "48,600");  // it pauses
    // With this much money, a refusal can only come from the lock.
    PigData::setMoney(1'000'000'000);
    driver.tap("item_7/btn_buy");  // which isn't for sale yet
    driver.wait(1);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 6 4 0 ");
    // The stored time is in seconds while the clock gives milliseconds. The free food value comes
    // back in 200 seconds, so the wait of 300 further down is past it.
    change([&](Json& account) { account.ensure("farm").set("freeValueAt", Clock::millis() / 1000 + 200); });
    PigData::reloadFarm();  // which tells of the pauses, too
    // Buys right after a reload, when an answer about the farm and the purchase may cross.
    playAll({"wait 0.5", "tap item_1/btn_buy", "wait 0.5"});
    EXPECT_EQ(PigData::getDropBoxCount(), 0);  // what was bought doesn't come again
    EXPECT_TRUE(driver.shown("Text_cd"));
    // No plate may stay reserved after the purchase, or nothing could land on it any more.
    for (const PigData::Cell& cell : PigData::pigDatas) EXPECT_EQ(cell.status, PigData::isFree);
    EXPECT_EQ(sale(4), "48,600");
    driver.wait(300);
    EXPECT_EQ(sale(4), "advert");
    EXPECT_FALSE(driver.shown("Text_cd"));
}

TEST_F(Kitchen, TheShopOpensAtTheDearestDishThatIsSold) {
    // The pairs are a level and the dearest dish sold at it: at level 8 that is dish 6, in line
    // with the test above.
    for (const auto& [level, dearest] : {std::pair{1, 1}, {8, 6}, {38, 34}}) {
        PigData::maxCurGrade = level;
        playAll({"tap btn_shop", "wait 0.3"});  // the cards in view come first
        // The tap doubles as the check that this card is in view when the shop opens; why() tells
        // what kept it from working.
        EXPECT_TRUE(driver.tap("item_" + std::to_string(dearest) + "/btn_buy")) << driver.why();
        driver.wait(1);
        EXPECT_EQ(driver.text("PigShopPanel/item_1/name"), "茶叶蛋");  // further up
        tap("PigShopPanel/btn_close");
        driver.wait(1);
    }
}

TEST_F(Kitchen, ARewardIsTakenOnceOrTwiceForAnAdvert) {
    open("PigHandbookPanel");
    EXPECT_TRUE(driver.shown("Button_map/redPoint"));
    // The four stages of the first cuisine pay 30, 50, 80 and 120. The checks below add these up,
    // with the second stage doubled to 100.
    const int64_t before = PigData::foodMoney;
    playAll({"tap foodItem_1/btn_get", "wait 1", "tap PigGetFoodValuePanel/btn_close",
             "wait 0.5"});  // as good as taking it
    EXPECT_EQ(PigData::foodMoney, before + 30);
    playAll({"tap foodItem_2/btn_get", "wait 1", "tap btn_double", "wait 5"});
    EXPECT_EQ(PigData::foodMoney, before + 30 + 100);
    playAll({kNoAdvert, "tap foodItem_3/btn_get", "wait 1", "tap btn_double", "expect text TipPanel 广告未看完"});
    EXPECT_EQ(PigData::foodMoney, before + 130 + 80);  // as the server had granted it
    EXPECT_TRUE(driver.shown("foodItem_3/done"));

    // The answer takes two seconds. A second tap in the meantime must find nothing to press, or
    // the stage would be asked for twice.
    playAll({"clear", "delay pig_handbook_receive 2", "tap foodItem_4/btn_get"});
    EXPECT_FALSE(driver.tap("foodItem_4/btn_get"));
    // Closing the window must not lose the reward that is still on its way.
    MainScene::root()->find<BaseGame>("PigHandbookPanel")->close();
    driver.wait(3);
    EXPECT_EQ(PigData::foodMoney, before + 210 + 120);  // granted after it had closed
    // With all four stages claimed, nothing is left for the red dot to point at.
    PigData::reloadFarm();
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("Button_map/redPoint"));
    open("PigTaskPanel");
    constexpr int kEach = 20;  // percent of the five
    // stoi stops at the first character that is not a digit, so a text like "3/5" gives 3 and the
    // bar has to stand at 60.
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("task_1/bar")).percent(),
              kEach * std::stoi(driver.text("task_1/progress")));
    // A larger y is further up the screen, so these comparisons check the rows of the orders.
    const auto height = [&](const char* order) { return driver.node(order)->worldPoint({}).y; };
    EXPECT_GT(height("task_1"), height("task_2") + 100);  // the great one has a row of its own
    EXPECT_EQ(height("task_2"), height("task_3"));
    EXPECT_GT(height("task_3"), height("task_4") + 100);
    playAll({"clear", "tap task_2/btn_get", "wait 1", "tap btn_double", "wait 5"});
    // 330 is the sum from the handbook, and the order pays its 10 twice.
    EXPECT_EQ(PigData::foodMoney, before + 330 + 2 * 10);
    // After all of this the device and the server must agree on the food value.
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), PigData::foodMoney);
}

TEST_F(Kitchen, AStageWhoseAnswerGotLostIsClaimedAllTheSame) {
    open("PigHandbookPanel");
    const int64_t before = PigData::foodMoney;
    // The request goes out but its answer is lost. The stage must still end up as claimed, and its
    // 30 must be paid exactly once.
    playAll({"lose pig_handbook_receive", "tap foodItem_1/btn_get", "wait 3"});
    EXPECT_TRUE(driver.shown("foodItem_1/done"));
    EXPECT_EQ(PigData::foodMoney, before + 30);
    EXPECT_FALSE(driver.shown("foodItem_1/food_1/lock"));
    EXPECT_EQ(picture("foodItem_1/food_2/icon"), "pig_2.png");
    const auto shelf = [&](const char* food) { return driver.node(food)->worldPoint({}).y; };
    // The two dishes of a stage stand on different shelves, the first one higher up.
    EXPECT_GT(shelf("foodItem_1/food_1"), shelf("foodItem_1/food_2") + 100);
    // The second cuisine has not been cooked yet, so its dishes show a lock and only their
    // outline, and the picture of the selected menu changes over.
    playAll({"try tap PigGetFoodValuePanel/btn_get", "wait 0.5", "tap menu_2", "wait 0.5"});
    EXPECT_TRUE(driver.shown("foodItem_1/food_1/lock"));
    EXPECT_TRUE(driver.node("foodItem_1/food_1/icon")->tint() == (Color{0, 0, 0}));
    EXPECT_EQ(picture("PigHandbookPanel/name"), "pig_tj_food_2.png");
    EXPECT_EQ(picture("menu_1"), "pig_tj_Menu.png");
    EXPECT_EQ(picture("menu_2"), "pig_tj_MenuSel.png");
}

TEST_F(Kitchen, AnOrderThatLeadsToAMatchLeavesNothingBehind) {
    lay({8, 7, 6, 5, 4, 3, 2, 1, 0, 0, 0, 0});
    // The scripted list holds a single order that isn't done, so opening the window must clear the
    // red dot.
    play(R"(reply pig_task {"code":0,"data":{"taskList":[{"id":9,"key":"pig_endless_len","need":1000}]}})");
    open("PigTaskPanel");
    EXPECT_FALSE(driver.shown("Button_task/redPoint"));
    PigData::homePanel->syncDataToServer(true);
    driver.wait(0.5);
    // The server was not asked for the scripted list here; it judges by its own record, and the
    // dot comes back.
    EXPECT_TRUE(driver.shown("Button_task/redPoint"));  // the server knows of another that is done
    play("tap task_1/btn_go");
    EXPECT_TRUE(reach("fight"));
    // The table must have been reported before the match starts, plate by plate and with the empty
    // ones as 0.
    EXPECT_EQ(account()["farm"]["site"].dump(), "[8,7,6,5,4,3,2,1,0,0,0,0]");
}

TEST_F(Kitchen, ABoostIsOrderedOnceAndItsWindowStaysWhenItIsRefused) {
    playAll({"tap btn_speedUp", "wait 1", "delay speedTime 1", "tap PigSpeedUpPanel/btn_food"});
    // While the answer is delayed the button can't be pressed again, so one boost is paid for and
    // not two.
    EXPECT_FALSE(driver.tap("PigSpeedUpPanel/btn_food"));
    driver.wait(2);
    EXPECT_EQ(driver.node("PigSpeedUpPanel"), nullptr);
    // One of the five boosts a day is gone.
    EXPECT_EQ(PigData::speedUpData.foodLeftTimes, 4);
    playAll({"delay superBox 2", "tap Button_superBox", "wait 0.5", "tap btn_food"});
    PigData::reloadFarm();  // which tells of the boxes before their own answer does
    // Looks once before and once after the delayed answer. The boxes arrive both by the reload and
    // by the answer, and must be counted as 3 each time and not as 6.
    for (int second = 1; second <= 3; second += 2, driver.wait(2)) {
        driver.wait(1);
        EXPECT_EQ(PigData::getDropBoxCount(), 3) << second;
    }
    // Takes the waiting boxes away, so that the reload and the next order start without them.
    PigData::homeBuyData.handDropBoxData.clear();
    PigData::reloadFarm();
    driver.wait(0.5);
    playAll({"clear", R"(reply superBox {"code":3,"message":"稍后再试"})", "tap Button_superBox", "wait 1",
             "tap btn_food", "expect text TipPanel 稍后再试"});
    EXPECT_TRUE(driver.shown("PigOpenSuperLevelPanel"));
    const int64_t aDay = Economy::amount("farm.superBox.aDay"), adverts = Economy::amount("farm.superBox.adsADay");
    // The device counts the refused order as well, so it is two short of the day's number. The
    // reload below corrects this to one short, as the server granted only the first.
    EXPECT_EQ(PigData::boxData.superBoxOpenByFoodLeftTimes, aDay - 2);  // until the server says better
    change([&](Json& account) { account.ensure("farm").ensure("today").set("adSuperBoxes", adverts); });
    PigData::reloadFarm();
    driver.wait(0.5);
    EXPECT_EQ(PigData::boxData.superBoxOpenByFoodLeftTimes, aDay - 1);
    EXPECT_EQ(PigData::boxData.superBoxOpenByAdLeftTimes, 0);
    // This code is answered with a window that has to be confirmed, and not just with a passing
    // message.
    playAll({R"(reply superBox {"code":-1002,"message":"活动已结束"})", "tap btn_food", "wait for btn_qd"});
}

TEST_F(Kitchen, ThePriceOnTheTableIsTrueAfterAPurchaseInTheShop) {
    lay({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    PigData::setMoney(100'000'000);
    // The dish that the button on the table offers; the same one is then bought in the shop.
    const int offered = PigData::homeBuyData.staticLevel;
    tap("btn_shop");
    driver.wait(1.5);
    tap("item_" + std::to_string(offered) + "/btn_buy");
    driver.wait(1);
    // Plate 1 is taken, so the purchase lands on plate 2.
    EXPECT_EQ(PigData::pigDatas[2].grade, offered);
    EXPECT_EQ(driver.text("PigShopPanel/money"), PigTool::getRPScoreShow(PigData::money));
    tap("PigShopPanel/btn_close");
    // The purchase raised the price of this dish, so the button on the table has to be redrawn
    // when the shop closes, or it would show the old one.
    EXPECT_EQ(driver.text("Text_cost"), PigTool::getRPScoreShow(PigData::getGoodBuyPrice(offered)));
    EXPECT_EQ(driver.text("Node_buy/Text_level"), std::to_string(offered));
    EXPECT_EQ(picture("Image_iconFood"), "pig_" + std::to_string(offered) + ".png");
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("LoadingBar_1")).percent(), std::stoi(driver.text("Text_progress")));
}

TEST_F(Kitchen, WhatIsTooDearOrUsedUpForTodayIsRefused) {
    // Each way is a list of taps separated by semicolons: "btn_shop;item_6/btn_buy" opens the shop
    // and then presses the button of dish 6. After each way the same message must show.
    const auto refuses = [this](std::initializer_list<const char*> ways, const std::string& why) {
        // Brings what the test changed on the server to the device before the first tap.
        PigData::reloadFarm();
        driver.wait(0.5);
        for (const char* taps : ways) {
            SCOPED_TRACE(taps);
            std::istringstream each(taps);
            for (std::string name; std::getline(each, name, ';'); driver.wait(1)) tap(name);
            EXPECT_EQ(play("expect text TipPanel " + why), "");
            // Clears the windows and waits until the message is gone; otherwise the next way could
            // pass on the message of the one before.
            PigData::homePanel->popPanel()->removeChildren();
            driver.wait(3);
            EXPECT_FALSE(driver.shown("TipPanel"));
        }
    };
    // One less than the 20 that a turn of the wheel costs, and also too little for the other
    // three.
    change([&](Json& account) { account.ensure("farm").set("foodValue", 19); });
    refuses({"btn_speedUp;PigSpeedUpPanel/btn_food", "btn_shop;item_6/btn_buy",
             "Button_superBox;PigOpenSuperLevelPanel/btn_food", "Button_zhuanpan;btn_food"},
            "美食值不足");
    // An advert that was broken off uses nothing up: the same button works right afterwards.
    playAll({kNoAdvert, "tap btn_speedUp", "wait 1", "tap PigSpeedUpPanel/btn_ad", "expect text TipPanel 广告未看完",
             "wait 1", "clear", "tap PigSpeedUpPanel/btn_ad", "wait 4"});  // an advert that is seen is always enough
    EXPECT_GT(PigData::speedUpData.leftTime, 100);
    playAll({"tap Button_superBox", "wait 1", "tap PigOpenSuperLevelPanel/btn_ad", "wait 4"});
    EXPECT_EQ(PigData::getDropBoxCount(), 3);
    // The three boxes have to go, or they would take plates and disturb the full table set up
    // next.
    PigData::homeBuyData.handDropBoxData.clear();
    // All twelve plates are taken, so neither gold, food value nor an advert can buy a dish.
    lay({1, 2, 3, 4, 5, 6, 7, 8, 1, 2, 3, 4});
    refuses({"btn_buy", "btn_shop;item_1/btn_buy", "btn_shop;item_4/btn_buy", "btn_shop;item_6/btn_buy"},
            "盘子都满了，先合成或卖掉一道");
    lay({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    EXPECT_TRUE(driver.shown("Button_freeFoodValue/dot"));
    // Five is at or above what the tests here treat as used up for each of these counts, so the
    // ways below must all be closed.
    change([&](Json& account) {
        Json& today = account.ensure("farm").ensure("today");
        for (const char* what : {"dishes", "adDishes", "freeValue", "superBoxes", "adSuperBoxes", "speedUps",
                                 "adSpeedUps", "autoMerges", "freeTurns", "foodTurns", "adTurns"})
            today.set(what, 5);
    });
    house.sent();
    refuses({"btn_autoHc", "Button_freeFoodValue", "btn_speedUp;PigSpeedUpPanel/btn_food",
             "btn_speedUp;PigSpeedUpPanel/btn_ad", "btn_shop;item_6/btn_buy",
             "Button_superBox;PigOpenSuperLevelPanel/btn_ad", "Button_zhuanpan;btn_free"},
            "今日次数已用完");
    EXPECT_FALSE(driver.shown("Button_freeFoodValue/dot"));
    // The device has to refuse by itself: no advert may be played and no request sent for
    // something that can't be had any more. The list was emptied before the taps.
    for (const char* asked : {"phone AD", "storeFoodValueBuy", "speedTime"})
        EXPECT_FALSE(house.takeSent(asked)) << asked;
    tap("Button_superBox");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("PigOpenSuperLevelPanel/btn_food"));
}

TEST_F(Kitchen, TheLastOfADayIsStillToBeHad) {
    lay({1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0});
    // Sets the counts just short of their limits and gives enough food value, so that a limit that
    // ends one too early shows up as a missing request.
    change([&](Json& account) {
        // set returns the farm, so the call to ensure that follows finds today inside it.
        Json& today = account.ensure("farm").set("foodValue", 500).ensure("today");
        for (const char* what : {"dishes", "adDishes", "freeValue", "speedUps", "adSpeedUps", "autoMerges"})
            today.set(what, 4);
        today.set("superBoxes", Economy::amount("farm.superBox.aDay") - 1)
            .set("foodTurns", 4)
            .set("freeTurns", 1)
            .set("adTurns", 3);
    });
    PigData::reloadFarm();
    driver.wait(0.5);
    // The taps that lead to each offer, and the request that has to go out for it.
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
        // Two cases may share a request, so the list is emptied before each of them.
        house.sent();
        std::istringstream each(taps);
        for (std::string name; std::getline(each, name, ';'); driver.wait(1)) tap(name);
        driver.wait(2);
        // Exactly one: none would mean that the last one was refused, and two that it was asked
        // for twice.
        EXPECT_EQ(sent()[link], 1);
        PigData::homePanel->popPanel()->removeChildren();
        driver.wait(0.1);
    }
}

TEST_F(Kitchen, OneWindowTellsOfTheLastAbsence) {
    playAll({"background 900", "wait 1"});
    // The text is kept because the same window is filled again after the next absence.
    const std::string first = driver.text("PigOfflineGetPanel/count");
    playAll({"background 1800", "wait 1"});
    EXPECT_NE(driver.text("PigOfflineGetPanel/count"), first);
    const std::string longest = driver.text("PigOfflineGetPanel/count");
    // An absence shorter than the one still shown must not replace it, or the player would lose
    // the larger gain.
    playAll({"background 300", "wait 1"});
    EXPECT_EQ(driver.text("PigOfflineGetPanel/count"), longest);  // that one can be had once more
    playAll({"tap PigOfflineGetPanel/btn_close", "wait 0.5"});
    // A single tap leaves no window behind, so the three absences did not stack up three of them.
    EXPECT_EQ(driver.node("PigOfflineGetPanel"), nullptr);
}

TEST_F(Kitchen, TheWheelStopsWhereTheServerSaysAndPaysThen) {
    open("PigLunPanPanel");
    const int64_t before = PigData::foodMoney;
    playAll({R"(reply fine_food_turn {"code":0,"data":{"rewardId":2,"foodValue":60}})", "tap btn_free", "wait 1"});
    // The answer has long arrived, but the wheel is still turning and the prize isn't counted yet.
    EXPECT_EQ(PigData::foodMoney, before);
    // The result of this tap is not checked: whatever it does, the prize must be paid once the
    // wheel stands.
    driver.tap("PigLunPanPanel/btn_close");
    driver.wait(3);
    EXPECT_EQ(PigData::foodMoney, before + 60);
    const auto height = [&](const char* plate) { return driver.node(plate)->worldPoint({}).y; };
    // The wheel stops with the won plate at the top, higher than its two neighbours.
    EXPECT_GT(height("slot_2"), std::max(height("slot_1"), height("slot_3")));
    EXPECT_EQ(picture("slot_2/icon"), "pigUI_moreFoodIcon.png");
    playAll({"tap PigGetAwardPanel/btn_get", "wait 0.5", "tap btn_food", "wait 1"});
    // The price of 20 is taken at the start, while the prize of 60 waits for the wheel to stop.
    // Closing the window in between has to pay it at once.
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20);
    MainScene::root()->find<BaseGame>("PigLunPanPanel")->close();  // it had not stopped
    driver.wait(0.5);
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20 + 60);

    open("PigLunPanPanel");
    // Delays the answer by a second, so that the window can be closed before the prize is even
    // known. It must be credited all the same.
    house.runOnServer([](LocalServer& server) {
        server.script("fine_food_turn",
                      {.body = {{"code", 0}, {"data", {{"rewardId", 2}, {"foodValue", 60}}}}, .seconds = 1});
    });
    playAll({"tap btn_food", "wait 0.5"});
    MainScene::root()->find<BaseGame>("PigLunPanPanel")->close();  // before the answer
    driver.wait(2);
    // Three prizes of 60 less two turns at 20 make 140 more than at the start.
    EXPECT_EQ(PigData::foodMoney, before + 60 - 20 + 60 - 20 + 60);

    open("PigLunPanPanel");
    // There is no plate 9. The wheel must not go on waiting for it, so the window has to close as
    // usual.
    playAll({R"(reply fine_food_turn {"code":0,"data":{"rewardId":9}})", "tap btn_food", "wait 1",
             "tap PigLunPanPanel/btn_close", "wait 0.5"});
    EXPECT_EQ(driver.node("PigLunPanPanel"), nullptr);
}

TEST_F(Kitchen, EachPlateOfTheWheelIsShownAsWhatItBrings) {
    constexpr int64_t kHour = 3600;
    // One dish of level 8 fixes what the table earns per second, which the expected gold is worked
    // out from.
    lay({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    const int64_t speed = PigData::outputPerSecond;
    // Each row has the server's answer, the text and picture of the prize window, and the gold
    // that is added. The answers for plates 4 and 5 name no sum, so the device works out an hour
    // or a day from its own table. Plate 2 is covered by the test above.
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
        // The table goes on earning while the wheel turns, so the sum may be off by up to 100
        // seconds' worth of gold.
        EXPECT_NEAR(double(PigData::money), double(before + plate.gold), 100.0 * double(speed));
        // Ends the boost won on plate 3, which would otherwise change what the table earns during
        // the next rounds.
        PigData::setSpeedUp(false);
        PigData::homePanel->popPanel()->removeChildren();
    }
    driver.wait(1.5);  // they open by themselves
    // The three small boxes landed on plates 2 to 4 and each opened into a dish of level 3.
    EXPECT_EQ(table(), "8 3 3 3 0 0 0 0 0 0 0 0 ");
}

TEST_F(Kitchen, APrizeOfTheWheelOutlivesAReportThatLeavesWhileItTurns) {
    // Hands out a reference to the server's own farm record. The pointer is filled inside the
    // callback, so change has to run it before it returns.
    const auto kept = [this]() -> Json& {
        Json* farm = nullptr;
        change([&](Json& account) { farm = &account.ensure("farm"); });
        return *farm;
    };
    // A scripted answer doesn't touch the account, so grants writes down what a real turn would
    // have left there. A report and a reload follow while the wheel still turns, which is when the
    // prize could be lost or counted twice.
    const auto turn = [this, &kept](const char* won, void (*grants)(Json & farm)) {
        open("PigLunPanPanel");
        play(R"(reply fine_food_turn {"code":0,"data":)" + std::string(won) + "}");
        playAll({"tap btn_free", "wait 1"});
        grants(kept());  // as the turn has left it
        PigData::homePanel->syncDataToServer(true);
        PigData::reloadFarm();
        driver.wait(0.5);
    };
    turn(R"({"rewardId":3,"spendTime":120})", [](Json& farm) { grantSpeedUp(farm, 120); });
    driver.wait(3.5);
    // Some seconds may have run off the 120, but the report must not have deleted them. The device
    // in turn must not have more than 120, which would mean that it counted the prize from the
    // reload and from the wheel.
    EXPECT_GT(kept()["speedLeft"].integer(), 110);
    EXPECT_LE(PigData::speedUpData.leftTime, 120);
    playAll({"tap PigGetAwardPanel/btn_get", "tap PigLunPanPanel/btn_close", "wait 0.5"});

    lay({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    turn(R"({"rewardId":6,"boxs":[[5,3]]})", [](Json& farm) { grantBoxes(farm, 5, 3); });
    // The report left without these boxes, as the device doesn't show them yet, and the server
    // must not take that as a sign that they are used up.
    EXPECT_EQ(kept()["boxes"].dump(), "[[5,3]]");
    EXPECT_EQ(PigData::getDropBoxCount(), 0);  // until the wheel stands
    driver.wait(3.5);
    PigData::homePanel->syncDataToServer(true);
    driver.wait(0.5);
    // The comparison gives 1 or 0: the server keeps an entry as long as boxes are waiting on the
    // device, and none once they have all landed.
    EXPECT_EQ(kept()["boxes"].size(), size_t(PigData::getDropBoxCount() > 0));
    // Three boxes fill plates 2 to 4. A dish on plate 5 would mean that they had been granted a
    // second time.
    EXPECT_GT(PigData::pigDatas[4].grade, 0);
    EXPECT_EQ(PigData::pigDatas[5].grade, 0);
    playAll({"tap PigGetAwardPanel/btn_get", "tap PigLunPanPanel/btn_close", "wait 0.5"});

    constexpr int64_t kWon = 50'000'000;
    const int64_t before = PigData::money;
    // grants is a plain function pointer, so the lambda can't capture anything; it can use kWon
    // because that is a constant.
    turn(R"({"rewardId":5,"golds":50000000})", [](Json& farm) { grantGold(farm, kWon); });
    // The device reported its lower sum in the meantime, and this must not overwrite the gold that
    // was won.
    EXPECT_GE(kept()["gold"].integer(), before + kWon);
    driver.wait(3.5);
    EXPECT_GT(PigData::money, before + kWon);
}

TEST_F(Kitchen, BoxesThatFindNoPlateWaitOnTheButton) {
    // The large box stands on plate 11 and only plate 12 is free. Opening the box frees its own
    // plate, so there is room for two of the small ones.
    lay({1, 2, 3, 4, 5, 6, 7, 8, 1, 2, PigData::boxHigh, 0});
    const int grade = PigData::levelRules().juniorBoxOpenFood;
    EXPECT_TRUE(driver.shown("animi/Skeleton"));  // the box
    playAll({"tap 764,200", "wait 1", "expect text PigOpenHightLevelPanel/tip 看视频，换成6个小食盒", "tap btn_ad",
             "wait 4"});
    // The boxes that found no plate are still counted, and the number is what the large box gives
    // less two.
    EXPECT_EQ(PigData::getDropBoxCount(), PigData::levelRules().higherBoxOpenjuniorBox - 2);
    driver.wait(1.5);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 2 " + std::to_string(grade) + " " + std::to_string(grade) + " ");
    EXPECT_EQ(account()["farm"]["today"]["tasks"]["8"], 1);  // an order counts the advert

    // Without an advert a large box opens into one better dish, right on its own plate.
    PigData::updateItemData(12, PigData::boxHigh);
    playAll({"tap 959,200", "wait 1", "tap PigOpenHightLevelPanel/btn_get", "wait 1"});
    EXPECT_EQ(PigData::pigDatas[12].grade, PigData::levelRules().higherBoxOpenFood);
}

TEST_F(Kitchen, QueuedBoxesLandOneASecondAndTheSmallestFirst) {
    lay({1, 2, 3, 4, 5, 6, 7, 8, 1, 0, 0, 0});
    // Jars of food value are limited by the day, so a jar can fall only while some are left.
    PigData::boxData.boxFoodDropLeftTimes = 2;
    // They are recorded in another order than they land: the jar comes first here and ends up on
    // plate 12, the last one. Three free plates at one box a second take the 3.5 seconds.
    for (int box : {PigData::boxFood, PigData::boxHigh, PigData::boxNormal}) PigData::recordWaitDropBox(box);
    driver.wait(3.5);
    EXPECT_EQ(table(), "1 2 3 4 5 6 7 8 1 -3 -2 -1 ");
    const int64_t before = PigData::foodMoney;
    playAll({"tap 959,200", "wait 1", "tap PigGetFoodValuePanel/btn_get", "wait 0.5"});
    EXPECT_GT(PigData::foodMoney, before);
    // Taking the reward empties the plate at once.
    EXPECT_EQ(PigData::pigDatas[12].grade, 0);

    lay({1, 2, 3, 4, 5, 6, 7, 8, 1, 0, 0, 0});
    // The answer that allows the jar to fall gets lost, so the jar is still on its way when its
    // plate is filled.
    playAll({"clear", "lose foodValueDrop"});
    PigData::boxData.boxFoodDropLeftTimes = 2;
    PigData::recordWaitDropBox(PigData::boxFood);
    driver.wait(2);
    // Takes plate 10 away from the jar, which must then come down on another one and leave the
    // dish alone.
    PigData::updateItemData(10, 5);  // a dish is quicker
    play("clear");
    const auto& cells = PigData::pigDatas;
    // Searches anew on each call, since the jar may take a while and can land on any free plate.
    const auto jar = [&] { return std::ranges::find(cells, int(PigData::boxFood), &PigData::Cell::grade); };
    ASSERT_TRUE(driver.waitUntil([&] { return jar() != cells.end(); }, 15));
    EXPECT_EQ(cells[10].grade, 5);
    // The search starts at entry 0, so the distance is the number of the plate itself.
    const int place = int(jar() - cells.begin());
    driver.wait(0.5);
    // The server refuses a jar that has already been emptied. The device shows the message and
    // removes the jar, or it would stay there and be refused again at each tap.
    play(R"(reply foodValueDropReward {"code":-10010,"message":"这只罐子已经空了"})");
    // The position of a plate is counted from the point 667, 375, so that is added to get a place
    // on the screen.
    driver.tapAt(Vec2{667, 375} + PigTable::getPosByIndex(place));
    EXPECT_EQ(play("expect text TipPanel 这只罐子已经空了"), "");
    EXPECT_EQ(cells[size_t(place)].grade, 0);
}

TEST_F(Kitchen, WhatThisVersionDoesNotKnowEndsTheList) {
    // Goods 1 are bought up with 2 of 2. For goods 2 the limit of 0 means none, so 7 purchases
    // don't close them. Item 999999 is unknown and ends the list, so even the known item behind it
    // is not shown.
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
    // A refused exchange must leave the player's diamonds as they were.
    EXPECT_EQ(PD::user.diamond, diamonds);
    playAll({"tap PigExchangePanel/btn_rule", "expect text PigExchangePanel *兑换规则*"});
}

TEST_F(Kitchen, ItsRulesCanBeReadToTheirEnd) {
    playAll({"tap Button_rule", "wait 0.5"});
    // Measures where the top line stands on the screen, which changes only when the text is really
    // scrolled.
    const auto top = [this] { return driver.node("PigRulePanel/time")->worldPoint({}).y; };
    const double before = top();
    // The pause after the drag matters: a text that is too short to scroll might follow the finger
    // but would have sprung back by then.
    playAll({"drag PigRulePanel/scroll 0 300 0.3", "wait 0.5"});
    EXPECT_GT(top(), before + 50);
}
