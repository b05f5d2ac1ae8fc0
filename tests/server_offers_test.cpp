// Tests what the server offers: the activity centre, draws and other events, and shops. The tests send the requests of
// the game without a game. They check that the pages are right before and after each action, and that accounts change
// as the replies say.

#include "server/Calendar.h"
#include "server/Players.h"
#include "tests/server_pages.h"

namespace {
// The enum has no scope, so its constants convert to int without a cast for setItem, itemCount and
// the map keys. Diamonds and gold have no constant here: prize lists give them as plain ids, 4 and
// 6, and the tests compare with those numbers, because both go to the wallet and not to the items.
enum Item {
    themedCoins = 50,
    timeCoins = 51,
    greenGems = 56,
    clovers = 57,
    filmTickets = 62,
    surprisePack = 44017,
    luxuryPack = 44018,
    divinationCoins = 45005,
    carnivalCoins = 45009,
    passCoins = 45015
};
struct ServerOffers : ServerPages {
    // The helper of the base class takes the id as text, so the number is converted first. The
    // string from to_string lives until the end of the full expression, which keeps the pointer
    // valid during the call. This method hides the one of the base, so every test here passes a
    // number.
    void setItem(int item, int64_t num) { ServerPages::setItem(std::to_string(item).c_str(), num); }
};
}  // namespace

// --- The activity centre

TEST_F(ServerOffers, AppleTreePaysTheGoldOfAllItsApples) {
    account().ensure("wallet").set("diamonds", 1000);
    // Returns the number of apples as text, or the message when the server refuses. The sums are
    // checked in both cases: a refusal has no apples, so it must report a total of 0 and leave the
    // gold as it was.
    const auto shake = [this](int type, bool isForAd = false) {
        const int64_t gold = wallet("gold");
        const Json answer = ask("edenParkSeek", {{"type", type}, {"isVideo", int(isForAd)}});
        int64_t sum = 0;
        for (const Json& apple : answer["data"]["drawList"]) {
            // A doubled apple is halved before its range is checked. For example, 1000 gold with
            // is_double 1 counts as 500 and passes, while 1000 gold without the mark fails.
            const int64_t appleGold = apple["gold"].integer(),
                          singleGold = appleGold / (apple["is_double"] == 1 ? 2 : 1);
            EXPECT_TRUE(singleGold >= 400 && singleGold <= 600) << appleGold;
            sum += appleGold;
        }
        EXPECT_EQ(answer["data"]["totalGold"].integer(), sum);
        EXPECT_EQ(wallet("gold"), gold + sum);
        ++now;
        return answer["code"] == 0 ? std::to_string(answer["data"]["drawList"].size()) : answer["message"].text();
    };
    // Gives the free shake, the shakes left for ads and the diamonds in one string, so that a
    // single comparison also shows that an action left the other two alone.
    const auto remaining = [this] {
        const Json page = data("edenParkMain");
        return read(page["freeDraw"]) + " " + page["advTimes"].text() + " " + std::to_string(wallet("diamonds"));
    };
    EXPECT_EQ(remaining(), "true 2 1000");
    EXPECT_EQ(shake(1), "1");
    EXPECT_EQ(remaining(), "false 2 1000");
    EXPECT_EQ(shake(1), "1");
    for (int i = 0; i < 10; ++i) EXPECT_EQ(shake(2), "10");
    // The first single shake was free, the second cost 5 diamonds and each of the ten large ones
    // 45: 1000 - 5 - 10 * 45 = 545. The 44 diamonds set further down are therefore one too few for
    // a large shake.
    EXPECT_EQ(remaining(), "false 2 545");
    // The results are texts, so two shakes with one apple each join to "11". The order in which
    // the two calls run doesn't matter, because both must return the same.
    EXPECT_EQ(shake(1, true) + shake(1, true), "11");
    EXPECT_EQ(shake(1, true), kUsedUp);
    EXPECT_EQ(remaining(), "false 0 545");
    account().ensure("wallet").set("diamonds", 44);
    EXPECT_EQ(shake(2), kTooFewDiamonds);
    now += kDay;
    EXPECT_EQ(remaining(), "true 2 44");
    // Takes the task by its place in the list, the eighth one, so a new task before it breaks this
    // check. It starts at 0 here although the tree was shaken the day before, because it counts
    // the current day.
    const auto doneInCarnival = [this] { return data("carnival_taskList")["commonTask"][7]["complete"]; };
    EXPECT_EQ(doneInCarnival(), 0);
    EXPECT_EQ(shake(1), "1");
    EXPECT_EQ(doneInCarnival(), 1);
}

TEST_F(ServerOffers, LimitedEventPaysCoinsAndExchangesThem) {
    ask("userInfo");
    playEndless(3000, 12);
    // In these rows, state 0 means that the goal isn't reached, 2 that the reward can be claimed
    // and 1 that it is taken. Progress stops at the goal: the match was played with 12, but the
    // task shows 10.
    const auto tasks = [this] { return fieldsOfList("activityzx_task", {"id", "complete", "state"}); };
    const auto days = [this] { return fieldsOfList("activityzx_sign", {"need", "sign", "state"}); };
    const auto redDots = [this] { return data("refresh_hall")["carnivalSeasonTips"]["2"].dump(); };
    EXPECT_EQ(redDots(), "[false,true,true]");
    EXPECT_EQ(tasks(), "1 1 0, 2 10 2, 3 3000 2");
    EXPECT_EQ(days(), "1 1 2, 3 1 0, 5 1 0, 7 1 0, 10 1 0");
    for (int id : {2, 3}) {
        EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", id}}), "");
        EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", id}}), kNotDue);
    }
    EXPECT_EQ(refusal("activityzx_sign_get", {{"signDay", 1}}), "");
    for (int day : {1, 3}) EXPECT_EQ(refusal("activityzx_sign_get", {{"signDay", day}}), kNotDue);
    // The two tasks and the first day pay 7 coins together. The repeated claims in between are
    // part of the check, since one that paid again would raise the sum.
    EXPECT_EQ(wallet("coin"), 2 + 2 + 3);
    EXPECT_EQ(tasks(), "1 1 0, 2 10 1, 3 3000 1");
    EXPECT_EQ(days(), "1 1 1, 3 1 0, 5 1 0, 7 1 0, 10 1 0");
    EXPECT_EQ(redDots(), "[false,false,false]");
    playEndless(500, 0);
    playEndless(600, 0);  // finishes the task of three matches, which can be claimed on the next day
    now += kDay;
    // A finished but unclaimed task keeps its row overnight, so the first one still shows 3
    // matches and state 2, while the two claimed tasks begin the new day at 0. Once the first is
    // claimed as well, its row falls back to the count of the new day.
    EXPECT_EQ(tasks(), "1 3 2, 2 0 0, 3 0 0");
    // The claimed row stays at the count that it needed, 1, while the open rows go on counting and
    // show the second day.
    EXPECT_EQ(days(), "1 1 1, 3 2 0, 5 2 0, 7 2 0, 10 2 0");
    EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", 1}}), "");
    EXPECT_EQ(tasks(), "1 0 0, 2 0 0, 3 0 0");

    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 3}}), "雪花币不足");
    // Five exchanges take 40 of the 41 coins, so one costs 8. The coin left over shows that the
    // price was charged exactly, and the row later reads 5 of 10 because the limit isn't reached.
    account().ensure("wallet").set("coin", 41);
    const int64_t gold = wallet("gold");
    for (int i = 0; i < 5; ++i) EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 5}}), "");
    EXPECT_EQ(wallet("coin"), 1);
    EXPECT_EQ(wallet("gold"), gold + 5 * 800);
    account().ensure("wallet").set("coin", 90);
    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 1}}), "");
    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 1}}), "已达上限");
    EXPECT_EQ(fieldsOfList("activityzx_exchange", {"id", "hadGet", "limit"}),
              "1 1 1, 2 0 2, 3 0 5, 4 0 3, 5 5 10, 6 0 5");
}

TEST_F(ServerOffers, ThemedLaddersPayEachReachedRewardOnce) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1000);
    const auto states = [this](const char* rows) { return fieldsOfList(rows, {"state"}); };
    EXPECT_EQ(states("upgrade_task"), "0, 0, 0");
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "0, 0, 0, 0, 0; 0, 0, 0, 0, 0");
    EXPECT_EQ(refusal("pay", {{"productId", 3}}), "");
    spend(300);
    // The payment of 30 yuan reaches the first two steps of one ladder, and spending 300 diamonds
    // the first two of the other. State 2 can be claimed, 1 is taken and 0 isn't reached.
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "2, 2, 0, 0, 0; 2, 2, 0, 0, 0");
    const int64_t coins = itemCount(themedCoins);
    // A step is claimed by its amount and not by its place. Claiming 30 changes the second row to
    // 1 and leaves the smaller step below it open, so the steps can be claimed in any order.
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 30}}), "");
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 30}}), kTaken);
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 68}}), "还没达到领取条件");
    EXPECT_EQ(refusal("consume_reward", {{"amount", 300}}), "");
    EXPECT_EQ(itemCount(themedCoins), coins + 30 + 10);
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "2, 1, 0, 0, 0; 2, 1, 0, 0, 0");
    // Writes the progress straight into the account, which replaces the matches that a player
    // would need to advance. The page must work out its states from this number when it is asked.
    account().ensure("progress").set("advanced", 1);
    EXPECT_EQ(states("upgrade_task"), "2, 0, 0");
    EXPECT_EQ(refusal("upgrade_act_reward", {{"taskId", 1}}), "");
    // This ladder answers a second claim with the text for an unfinished task, unlike the recharge
    // ladder above, which says that the reward is taken. The check that follows shows that the
    // coins were paid once.
    EXPECT_EQ(refusal("upgrade_act_reward", {{"taskId", 1}}), "任务还没完成");
    EXPECT_EQ(itemCount(themedCoins), coins + 30 + 10 + 5);
}

TEST_F(ServerOffers, RewardLaddersCountTheirOwnDayOrRound) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1000);
    ask("userInfo");
    const Json events = data("activity_activity_list")["temporaryActivities"];
    // The ids of events are looked up by their type, so the test doesn't depend on which ids the
    // current round has. Each call builds a new object, to which the claims below add their
    // amount.
    const auto ladder = [&](int type) { return Json{{"actId", rowOf(events, "actType", type)["activity_id"]}}; };
    // Joins the counted amount and the state of each step. "54:2200" means 54 counted, two steps
    // that can be claimed and two that aren't reached.
    const auto reached = [&](int type) {
        const Json page = data("cumulative_recharge_page", ladder(type));
        std::string states = page["recharged"].text() + ":";
        for (const Json& row : page["list"]) states += row["state"].text();
        return states;
    };
    for (int product : {1, 2, 3}) EXPECT_EQ(refusal("pay", {{"productId", product}}), "");  // 6, 18 and 30 yuan
    // Keeps what was really spent, because the pages are compared with this number and not with
    // the 300 that were asked for.
    const std::string spent = std::to_string(spend(300));
    // The payments are 6 + 18 + 30 = 54. Types 2 and 3 show this sum, while types 4 and 5 show 30,
    // which is the largest payment and also the last one.
    EXPECT_EQ(reached(2) + " " + reached(3) + " " + reached(4) + " " + reached(5), "54:2200 54:20000 30:220 30:2000");
    EXPECT_EQ(reached(8) + " " + reached(9), spent + ":2220 " + spent + ":20000");
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("cumulative_recharge_reward", ladder(2).set("amount", 6)), "");
    // The same refusal covers two cases: the step of 6 is already taken, and the step of 68 is
    // above the 54 yuan paid.
    for (int amount : {6, 68})
        EXPECT_EQ(refusal("cumulative_recharge_reward", ladder(2).set("amount", amount)), kNotDue);
    EXPECT_EQ(wallet("gold"), gold + 1000);
    EXPECT_EQ(reached(2), "54:1200");
    // Separates the two kinds of ladder. Types 2 and 8 start again at 0 on the next day, while
    // types 3 and 9 keep their amount for the round.
    now += kDay;
    EXPECT_EQ(reached(2) + " " + reached(3) + " " + reached(8) + " " + reached(9),
              "0:0000 54:20000 0:0000 " + spent + ":20000");
}

TEST_F(ServerOffers, NightMarketsLimitPurchasesPerDayOrRound) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 10'000);
    // Each row has the link of the page, the link for a purchase, the product id of the pack sold
    // for money, and the price in diamonds of goods 1 and 2 together.
    const std::tuple<const char*, const char*, int, int64_t> markets[] = {
        {"ni_activity_shop", "ni_activity_shop_buy", 546, 20 + 120},
        {"history_black_shop", "history_black_shop_buy", 551, 15 + 75}};
    for (const auto& [rows, purchase, pack, price] : markets) {
        SCOPED_TRACE(rows);
        const int64_t diamonds = wallet("diamonds");
        for (int goods : {1, 2}) EXPECT_EQ(refusal(purchase, {{"cloudId", goods}}), "");
        EXPECT_EQ(refusal(purchase, {{"cloudId", 1}}), "已经售罄");
        EXPECT_EQ(wallet("diamonds"), diamonds - price);
        EXPECT_EQ(refusal("pay", {{"productId", pack}}), "");
        const std::string sold = fieldsOfList(rows, {"times"});
        EXPECT_EQ(sold.substr(0, 4), "1, 1");
        // Counts the characters "1" in the whole text: goods 1, goods 2 and the pack, each bought
        // once. This works as long as no row shows a number with more than one digit.
        EXPECT_EQ(std::ranges::count(sold, '1'), 3);
        now += kDay;
        // Goods 1 can be bought again on the next day, while goods 2 stay sold, so the two have
        // different limits. The clock also stays a day further on for the second market.
        EXPECT_EQ(fieldsOfList(rows, {"times"}).substr(0, 4), "0, 1");
    }
}

TEST_F(ServerOffers, SkinMarketDeliversItsSkinAndTheRestOfThePack) {
    account().set("allEvents", true);
    setSkins({1, 13});
    // Holds the list in a variable for the loop. A reply used directly in the head of the loop
    // would be destroyed before the first pass, and the list must also stay as it was before the
    // purchases.
    const Json shop = data("Skin_black_getActInfo")["shop"];
    for (const Json& pack : shop) {
        SCOPED_TRACE(pack["name"].text());
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        EXPECT_EQ(wallet("gold"), gold + pack["gold"].integer());
        EXPECT_EQ(wallet("diamonds"), diamonds + pack["diamonds"].integer());
        // An id in the contents can be an item or a skin, so either a positive count or an owned
        // skin passes. This checks that something has arrived, but not how many.
        for (const Json& skin : pack["contents"])
            EXPECT_TRUE(itemCount(int(skin["id"].integer())) > 0 || account()["skins"]["owned"].contains(skin["id"]));
        // A pack without contents is the skin itself, which is why it can't be sold a second time.
        // The packs with contents aren't asked for again here.
        if (pack["contents"].empty()) {
            EXPECT_TRUE(account()["skins"]["owned"].contains(pack["prop"][0]["id"]));
            EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "已经拥有啦");
        }
    }
    EXPECT_EQ(fieldsOf(data("Skin_black_getActInfo")["shop"], {"skin"}), "1, 1, 0");
}

TEST_F(ServerOffers, TimeCabinSellsOnlyItsCurrentOffers) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1000);
    setItem(timeCoins, 2000);
    setSkins({1});
    const Json page = data("time_shop_index");
    std::set<std::string> offers;
    for (const Json& offer : page["list"]) offers.insert(offer["id"].text());
    EXPECT_EQ(offers.size(), 9u);  // all are different
    int64_t diamonds = 1000, coins = 2000;
    // An order names the refresh, the slot and the offer. All orders in this test use the page
    // read at the start, so they become outdated as soon as the goods are refreshed, and the
    // refusal near the end depends on that.
    const auto orderOf = [&](const Json& offer) {
        return Json{{"refreshId", page["refreshId"]}, {"slotId", offer["slotId"]}, {"id", offer["id"]}};
    };
    // Empties the coins for one refused purchase and then restores them. The loop below buys the
    // same offer successfully, which shows that the refusal didn't use it up.
    setItem(timeCoins, 0);
    EXPECT_EQ(refusal("time_shop_buy", orderOf(rowOf(page["list"], "money_type", 2))), "时光币不足");
    setItem(timeCoins, 2000);
    for (const Json& offer : page["list"]) {
        (offer["money_type"] == 1 ? diamonds : coins) -= offer["price"].integer();
        const int item = int(offer["item_id"].integer());
        // Item 6 is gold and arrives in the wallet, so it is measured there. Other goods are
        // measured by their item count.
        const int64_t before = item == 6 ? wallet("gold") : itemCount(item);
        EXPECT_EQ(refusal("time_shop_buy", orderOf(offer)), "") << offer.dump();
        EXPECT_EQ((item == 6 ? wallet("gold") : itemCount(item)) - before, offer["item_num"].integer());
        EXPECT_EQ(refusal("time_shop_buy", orderOf(offer)), "已达上限");
    }
    EXPECT_EQ(wallet("diamonds"), diamonds);
    EXPECT_EQ(itemCount(timeCoins), coins);
    EXPECT_EQ(fieldsOfList("time_shop_index", {"status"}), "1, 1, 1, 1, 1, 1, 1, 1, 1");
    EXPECT_EQ(refusal("refresh_goods"), "");  // the first refresh is free
    EXPECT_EQ(wallet("diamonds"), diamonds);
    // The first offer was already bought, yet the answer is that the goods have changed and not
    // that the limit is reached. The order is recognised as outdated before its limit matters.
    EXPECT_EQ(refusal("time_shop_buy", orderOf(page["list"][0])), "商品已经更新啦");
    EXPECT_EQ(data("time_shop_index")["refreshNextPrice"], 20);
}

TEST_F(ServerOffers, KeysOpenEachTimeSpaceBoxOnce) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1000);
    EXPECT_EQ(refusal("space_time_box_exchange", {{"num", 1}}), "累计充值满598元，或拥有一件霓裳，才能兑换");
    account().ensure("recharge").set("total", 598);
    // The condition is checked before the exchange, so the refused request above took no diamonds.
    // The 40 keys cost 5 each, which leaves 800.
    EXPECT_EQ(refusal("space_time_box_exchange", {{"num", 40}}), "");
    EXPECT_EQ(wallet("diamonds"), 1000 - 40 * 5);
    // The 40 exchanged keys don't open this box. It opens after the purchase of product 521, and
    // afterwards no red key is left and 9 of the 40 blue ones remain.
    EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", 3}}), "钥匙不足");
    // The two kinds of pack are added, so the test passes whichever of them a box contains. The
    // sum is taken before the purchase, so a pack delivered with the keys would also show up as a
    // difference.
    const int64_t chests = itemCount(luxuryPack) + itemCount(surprisePack);
    EXPECT_EQ(refusal("pay", {{"productId", 521}}), "");
    for (int id : {3, 5}) EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", id}}), "");
    EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", 3}}), "已达上限");
    const Json page = data("space_time_box");
    EXPECT_EQ(fieldsOf(page["reward"], {"status"}), "0, 0, 1, 0, 1, 0");
    EXPECT_EQ(page["redKeys"], 0);
    EXPECT_EQ(page["blueKeys"], 40 - 20 - 11);
    EXPECT_EQ(itemCount(luxuryPack) + itemCount(surprisePack), chests + 2);
}

TEST_F(ServerOffers, NewYearEventTakesGemsAndClovers) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1000);
    EXPECT_EQ(refusal("newYear_dailyFree"), "");
    EXPECT_EQ(refusal("newYear_dailyFree"), "今天已经领过啦");
    EXPECT_EQ(refusal("newYear_exchange", {{"num", 12}}), "");
    EXPECT_EQ(wallet("diamonds"), 1000 - 120);
    // The free gift gives 5 gems and the exchange 84, which is 7 for each of the 12 units at 10
    // diamonds. The second, refused request for the gift must not add another 5.
    EXPECT_EQ(data("newYearInfo")["greenGem"], 5 + 84);
    const int64_t one = Economy::amount("newYear.one"), ten = Economy::amount("newYear.ten");
    // Tests the edge of each price: exactly enough gems must work and one fewer must be refused.
    // The prices come from the economy table, so the test still holds when they change. The gems
    // are set again before each draw, because a draw may change them.
    setItem(greenGems, ten);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 10}}), "");
    setItem(greenGems, ten - 1);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 10}}), "绿宝石不足");
    setItem(greenGems, one);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 1}}), "");
    setItem(greenGems, one - 1);
    // The clovers are set after the last successful draw, so nothing won there can change how far
    // they reach: enough for three exchanges of 45002, but then not for 45001.
    setItem(clovers, 9);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 1}}), "绿宝石不足");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45002}}), "");
    EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45002}}), kUsedUp);
    EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45001}}), "四叶草不足");
    const Json info = data("newYearInfo");
    EXPECT_EQ(fieldsOf(info["actConf"]["exchangeShopConf"], {"exchangeNum"}), "0, 0, 3, 0, 0, 0");
    EXPECT_EQ(info["dailyFree"], 1);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(refusal("pay", {{"productId", 554}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 554}}), kUsedUp);
    // Starts from the one gem too few of the refused draw. Two packs add 45 each, so this also
    // shows that neither the refusals nor the third, refused pack changed the gems.
    EXPECT_EQ(itemCount(greenGems), one - 1 + 2 * 45);
}

TEST_F(ServerOffers, TasksPaySweetsAndSweetsBuyGoods) {
    account().set("allEvents", true);
    ask("userInfo");
    const auto tasks = [this] { return fieldsOfList("treasure_box_task_list", {"complete", "state"}); };
    // The first task can be claimed before any match. After the match the third one shows 20 and
    // can be claimed too, while the second has progress but isn't finished, which is why its claim
    // fails below.
    EXPECT_EQ(tasks(), "1 2, 0 0, 0 0, 1 0, 0 0, 1 0");
    playEndless(500, 20);
    EXPECT_EQ(tasks(), "1 2, 1 0, 20 2, 1 0, 1 0, 1 0");
    for (int id : {1, 3}) EXPECT_EQ(refusal("treasure_box_task_get", {{"taskId", id}}), "");
    for (int id : {1, 2}) EXPECT_EQ(refusal("treasure_box_task_get", {{"taskId", id}}), "任务还没完成");
    EXPECT_EQ(fieldsOf(data("treasure_chest_lottery_page")["props"], {"id", "num"}), "101 3, 102 2, 103 0");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "7"}}), "商品不存在");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "6"}}), "道具不足");
    // Raises the sweets from 3 to 5 in the saved state of the event, which is enough for the
    // exchange that was just refused. The final list shows 0 left of them, so the price is exactly
    // 5.
    account().ensure("events").ensure("11").ensure("props").set("101", 5);
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "6"}}), "");
    EXPECT_EQ(wallet("gold"), gold + 800);
    EXPECT_EQ(fieldsOfList("treasure_box_exchange_list", {"owned", "hadGet"}), "0 0, 0 0, 2 0, 2 0, 0 0, 0 1");
}

TEST_F(ServerOffers, OnlyRunningEventsHaveRedDots) {
    // Remembers the largest number of red dots in any week. Without this check at the end, the
    // test would also pass if no week had a dot, because the inner loop would then compare
    // nothing.
    size_t mostDots = 0;
    // Each step moves the clock by a week, so that events end and others start. Within a pass, the
    // list and the dots are asked for at the same time of the clock and must agree.
    for (int week = 0; week < 10; ++week, now += 7 * kDay) {
        const Json listed = ask("userInfo")["data"]["temporaryActivities"];
        const Json dots = data("limited_activity_tips")["carnivalSeasonTips"];
        std::set<std::string> running;
        for (const Json& event : listed) running.insert(std::to_string(event["activity_id"].integer()));
        for (const auto& [id, flags] : dots["5"].members()) EXPECT_TRUE(running.contains(id)) << week << " " << id;
        mostDots = std::max(mostDots, size_t(dots["5"].size()));
    }
    EXPECT_GT(mostDots, 0u);
}

TEST_F(ServerOffers, EventsShowTheirFirstAndLastDay) {
    ask("userInfo");
    const Json event = ask("userInfo")["data"]["carnivalSeason"];
    EXPECT_EQ(fieldsOf(Json::list({event}), {"startTime", "endTime"}), "12月22日 1月4日");
}

TEST_F(ServerOffers, EveryThirdSurvivalMatchOffersATrialSkin) {
    ask("userInfo");
    account().ensure("history").set("matches", 6);
    EXPECT_EQ(data("surviveSkinShiyong")["isTrialPopup"], 1);
    account().ensure("history").set("matches", 7);
    EXPECT_EQ(data("surviveSkinShiyong")["isTrialPopup"], 0);
}

// --- Draws, the carnival and other events

TEST_F(ServerOffers, TicketDrawsCountDrawsAndTasksAndPayForTickets) {
    account().set("allEvents", true);
    setItem(filmTickets, 1);
    const Json events = data("activity_activity_list")["temporaryActivities"];
    for (const auto& [type, ticket] : {std::pair{26, 61}, {27, 60}}) {
        SCOPED_TRACE(type);
        const Json page{{"actId", rowOf(events, "actType", type)["activity_id"]}};
        // Hides the helper of the same name inside the loop. It adds the id of the current event
        // to each request and returns the refusal, so the calls below must not expect a whole
        // reply from it.
        const auto ask = [&](const char* link, Json params = Json::object()) {
            return refusal(link, params.set("actId", page["actId"]));
        };
        const auto remaining = [&] {
            const Json reply = data("jlottery", page);
            return reply["freeRaffleTimes"].text() + " " + reply["remainRaffleTimes"].text() + " " +
                   reply["tasks"][0]["taskCompletionsLeft"].text() + " " + reply["tasks"][0]["status"].text();
        };
        // Sets the film ticket again for each pass, because both events use the same item and the
        // tasks of the first pass paid new ones. With the free draw this makes two draws, as the
        // next line expects.
        setItem(filmTickets, 1);
        EXPECT_EQ(remaining(), "1 2 2 0");
        EXPECT_EQ(ask("jlottery_raffle"), "");
        EXPECT_EQ(remaining(), "0 1 2 0");
        EXPECT_EQ(ask("jlottery_raffle"), "");
        EXPECT_EQ(ask("jlottery_raffle"), "电影票不足");
        EXPECT_EQ(ask("jlottery_receiveTaskRewards"), "任务还没有完成");
        // Raises both counters, so the task is finished whichever of them the event uses. In the
        // second pass they already hold the 3 from the first, and that page must still start with
        // an unfinished task.
        account().ensure("endless").addTo("played", 3);
        account().ensure("progress").addTo("followed", 3);
        EXPECT_EQ(remaining(), "0 0 2 1");
        for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("jlottery_receiveTaskRewards"), "");
        // The two claims pay two draws, no completion is left and the status is 2. On this page, 1
        // means that the reward can be claimed and 2 that the task is used up, the reverse of the
        // ladders above.
        EXPECT_EQ(remaining(), "0 2 0 2");

        const bool isForMoney = ticket == 60;
        const int64_t amount = isForMoney ? 5 : 30, cost = amount;
        // Gives enough for two withdrawals and 3 more: 13 tickets for money or 63 for diamonds.
        // The remainder is checked later as the balance in the history.
        setItem(ticket, 2 * cost + 3);
        if (isForMoney) {
            EXPECT_EQ(data("withdrawGears", page)["estimateIncome"].number(), 12.87);  // 13 yuan minus the fee
        }
        const int64_t diamonds = wallet("diamonds");
        const Json payee{{"amount", amount}, {"name", "王小明"}, {"account", "someone"}};
        if (isForMoney) {
            EXPECT_EQ(ask("withdraw", {{"amount", amount}}), "请检查姓名和收款账号");
        }
        EXPECT_EQ(ask("withdraw", payee), "");
        EXPECT_EQ(itemCount(ticket), cost + 3);
        EXPECT_EQ(data("withdrawGears", page)["accumulative"].integer(), amount);
        EXPECT_EQ(rowOf(data("withdrawGears", page)["gears"], "amount", amount)["remain"], 1);
        EXPECT_EQ(ask("withdraw", payee), "");
        // Only 3 tickets are left, which is too few for this amount as well, but the answer names
        // the used-up limit. The limit is therefore checked before the balance. The larger amount
        // below, which still has its limit, gets the answer about the tickets.
        EXPECT_EQ(ask("withdraw", payee), "这一档的次数用完啦");
        EXPECT_EQ(ask("withdraw", {{"amount", isForMoney ? 10 : 60}, {"name", "王小明"}, {"account", "someone"}}),
                  "奖票不足");
        // Only the first event pays diamonds, 2 * 30 = 60. The one for money must leave the
        // diamonds alone.
        EXPECT_EQ(wallet("diamonds"), diamonds + (isForMoney ? 0 : 2 * amount));
        const Json last = data("withdrawHistory", page)["ticketRecords"][0];
        EXPECT_EQ(last["opNum"].integer(), amount);
        EXPECT_EQ(last["afNum"], 3);
        EXPECT_EQ(last["statusDesc"].text().find("审核中") != std::string::npos, isForMoney);
        // The status changes with the clock and without another request. After an hour, a
        // withdrawal of money no longer waits, and its text says that nothing was paid out. The
        // diamond event must not show that text.
        now += 3600'000;
        EXPECT_EQ(data("withdrawHistory", page)["ticketRecords"][0]["statusDesc"].text().find("没有打款") !=
                      std::string::npos,
                  isForMoney);
    }
}

TEST_F(ServerOffers, WishPoolGrantsItsSkinsAfterFixedNumbersOfWishes) {
    account().ensure("wallet").set("diamonds", 1000);
    setSkins({1});
    const Json greatPrizes = data("skin_lottery_index")["special_reward_setting"];
    const Json reply = data("skin_lottery_lottery", {{"type", 2}});
    // Ten wishes return eleven entries: the ten results and, at index 10, the great prize that was
    // due. Owning just skin 1 at the start makes sure that the prize is new.
    EXPECT_EQ(reply["prop"].size(), 11u);
    EXPECT_EQ(reply["prop"][10]["id"], greatPrizes[0]["id"]);
    EXPECT_TRUE(account()["skins"]["owned"].contains(greatPrizes[0]["id"]));
    EXPECT_EQ(reply["nextInfo"]["id"], greatPrizes[1]["id"]);
    EXPECT_EQ(reply["nextInfo"]["surplus_times"], 20);
    data("skin_lottery_lottery", {{"type", 1}});
    EXPECT_EQ(data("skin_lottery_index")["num"], 11);
    account().ensure("wallet").set("diamonds", Economy::amount("wishPool.one") - 1);
    EXPECT_EQ(refusal("skin_lottery_lottery", {{"type", 1}}), kTooFewDiamonds);
    // The refused wish must not count, so the number stays at 10 + 1 = 11. Otherwise a player
    // without diamonds could come closer to the next great prize.
    EXPECT_EQ(data("skin_lottery_index")["num"], 11);
    now += 14 * kDay;
    EXPECT_EQ(data("skin_lottery_index")["num"], 0);
}

TEST_F(ServerOffers, LuckyTreasureGrantsEachGreatPrizeOnceBeforeReplacements) {
    account().ensure("wallet").set("diamonds", 100'000);
    const auto pool = [this] { return data("luck_lottery_index")["list"][0]; };
    int64_t greatPrizes = 0, tens = 0, since = 0;
    // Stops when the great prizes are won, or after 20 rounds so that a fault can't loop forever.
    // The limit is wide enough: six prizes at the latest after 20 draws each need 120 draws, and
    // 20 rounds make 200.
    for (; !pool()["getAll"].flag() && tens < 20; ++tens, ++now) {
        const Json results = data("luck_lottery_lottery", {{"id", 1}, {"type", 2}})["rewards"];
        for (const Json& result : results) {
            // A rewardIdx other than 0 marks a great prize and restarts the count. After three
            // draws without one, since is 3 and surplus must be 17. The count runs on across the
            // rounds, as the guarantee does.
            since = result["rewardIdx"].integer() ? 0 : since + 1;
            greatPrizes += since == 0;
            EXPECT_LT(since, 20);
            EXPECT_EQ(result["surplus"].integer(), 20 - since);
        }
        EXPECT_EQ(pool()["surplus"].integer(), 20 - since);
        int64_t won = 0;
        const Json prizes = pool()["reward"];
        for (const Json& prize : prizes) won += prize["get"].flag();
        // The number of different prizes won must equal the number of great prizes until all six
        // are owned. A repeated prize before that would leave it behind, and later ones may only
        // be replacements.
        EXPECT_EQ(won, std::min<int64_t>(6, greatPrizes));
    }
    EXPECT_TRUE(pool()["getAll"].flag());
    // One diamond too few for ten draws is still enough for a single one, so the same balance is
    // refused first and accepted next.
    account().ensure("wallet").set("diamonds", Economy::amount("draw.ten") - 1);
    EXPECT_EQ(refusal("luck_lottery_lottery", {{"id", 1}, {"type", 2}}), kTooFewDiamonds);
    EXPECT_EQ(refusal("luck_lottery_lottery", {{"id", 1}, {"type", 1}}), "");
}

TEST_F(ServerOffers, BlindBoxesChargeTheListedPrices) {
    account().ensure("wallet").set("diamonds", 1000).set("gold", 50'000);
    // Tickets pay for draws in place of diamonds, so they are removed here and set again before
    // the priced draws with diamonds. One that was left over or won would lower the measured
    // price.
    setItem(ItemId::ticket, 0);
    Json boxes = data("manghe_main")["list"];
    const Json freeBox = boxes[0]["id"], otherBox = boxes[1]["id"], goldBox = rowOf(boxes, "money", 2)["id"];
    const auto draw = [this](const Json& box, int type, int lotType = 1, int isForAd = 0) {
        ++now;
        return refusal("manghe_choujiang",
                       {{"themeId", box}, {"type", type}, {"lotType", lotType}, {"isVideo", isForAd}});
    };
    // The fields count in different directions: dailyFreeTimes is the number of free draws used,
    // while advTimes and rareTimes are what is left. After one draw of each kind, "0 1 10" becomes
    // "1 0 8".
    const auto row = [this] {
        return fieldsOf(Json::list({data("manghe_main")["list"][0]}), {"dailyFreeTimes", "advTimes", "rareTimes"});
    };
    EXPECT_EQ(row(), "0 1 10");
    EXPECT_EQ(fieldsOf(boxes, {"freetimes", "dailyFreeTimes", "advTimes"}).substr(0, 15), "1 0 1, 0 0 0, 0");
    EXPECT_EQ(draw(otherBox, 1, 2) + draw(otherBox, 1, 1, 1), std::string(kUsedUp) + kUsedUp);
    EXPECT_EQ(draw(freeBox, 1, 2) + draw(freeBox, 1, 1, 1), "");
    EXPECT_EQ(draw(freeBox, 1, 2) + draw(freeBox, 1, 1, 1), std::string(kUsedUp) + kUsedUp);
    EXPECT_EQ(row(), "1 0 8");
    // Works out the price of a draw whose prizes can be diamonds or gold. What was won is added to
    // the difference: if a draw costs 30 and wins 5, the wallet shows 25 less, and 25 + 5 gives
    // 30. The wallet is filled again first, so the difference has a known start.
    const auto costs = [&](const Json& box, int type) {
        account().ensure("wallet").set("diamonds", 1000).set("gold", 50'000);
        const Json won = data("manghe_choujiang", {{"themeId", box}, {"type", type}, {"lotType", 1}});
        int64_t diamonds = 1000 - wallet("diamonds"), gold = 50'000 - wallet("gold");
        for (const Json& prop : won["prop"]) {
            if (prop["id"] == 4) diamonds += prop["num"].integer();
            if (prop["id"] == 6) gold += prop["num"].integer();
        }
        ++now;
        return std::to_string(diamonds) + " " + std::to_string(gold);
    };
    const int64_t one = Economy::amount("draw.one"), ten = Economy::amount("draw.ten"),
                  oneInGold = Economy::amount("draw.gold");
    setItem(ItemId::ticket, 0);
    EXPECT_EQ(costs(otherBox, 1), std::to_string(one) + " 0");
    setItem(ItemId::ticket, 0);
    EXPECT_EQ(costs(otherBox, 2), std::to_string(ten) + " 0");
    setItem(ItemId::ticket, 3);
    // Three tickets pay for three of the ten draws, and the other seven cost the single price. The
    // cheaper price for ten applies when no ticket is used, as the check before this one shows.
    EXPECT_EQ(costs(otherBox, 2), std::to_string(7 * one) + " 0");
    EXPECT_EQ(costs(goldBox, 2), "0 " + std::to_string(10 * oneInGold));
    account().ensure("wallet").set("gold", oneInGold - 1);
    EXPECT_EQ(draw(goldBox, 1), "金币不足");
}

TEST_F(ServerOffers, TreasureHuntOpensAChestEveryFourSteps) {
    ask("userInfo");
    const Json ship{{"actId", data("refresh_hall")["treasure"][0]["activity_id"]}};
    // Copies the ship before adding the value, because ship is constant and the draws send it
    // without one.
    const auto chest = [&](int value) { return refusal("treasure_cumulative", Json(ship).set("num", value)); };
    EXPECT_EQ(data("treasure_index")["treasureSurplus"], 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(refusal("treasure_lottery", ship), "");
    EXPECT_EQ(refusal("treasure_lottery", ship), "寻宝次数不足");
    // Three draws have brought the value to 3, so the chest at 4 stays closed until the fourth
    // draw, which needs the try earned by a match.
    EXPECT_EQ(chest(4), "宝箱还不能领取");
    playEndless(500, 1);
    playEndless(600, 1);  // earns nothing, because only one match a day brings a try
    EXPECT_EQ(data("treasure_index")["treasureSurplus"], 1);
    EXPECT_EQ(refusal("treasure_lottery", ship), "");
    EXPECT_EQ(data("refresh_hall")["treasure"][0]["reward"], 1);
    // Read after the draw, since a prize could also be gold. The difference is then the 300 from
    // the chest alone.
    const int64_t gold = wallet("gold");
    EXPECT_EQ(chest(4), "");
    EXPECT_EQ(chest(4), "宝箱还不能领取");
    EXPECT_EQ(wallet("gold"), gold + 300);
    // Opening the chest doesn't use up the value, which stays at 4. The refused second claim and
    // the cleared red dot show that the chest is remembered as taken.
    EXPECT_EQ(data("treasure_index")["treasureValue"], 4);
    EXPECT_EQ(data("refresh_hall")["treasure"][0]["reward"], 0);
}

TEST_F(ServerOffers, DivinationTasksPayOnceADay) {
    ask("userInfo");
    playEndless(3000, 12);
    // Sets the team matches of the day directly, because the helper above plays endless matches.
    // The day's counters start again at midnight, so this must come before the clock moves.
    account().ensure("divination").ensure("today").set("teams", 1);
    const auto tasks = [this](std::initializer_list<const char*> fields) {
        const Json list = data("divination_task")["list"];
        Json rows = Json::list();
        // Picks the rows by id, so the expected text is in the order 1 to 6 whatever order the
        // server lists them in.
        for (int id : {1, 2, 3, 4, 5, 6}) rows.push(rowOf(list, "id", id));
        return fieldsOf(rows, fields);
    };
    EXPECT_EQ(tasks({"complete", "state"}), "1 2, 3000 2, 1 2, 12 2, 1 0, 1 0");
    for (int id : {1, 2, 3, 4}) {
        EXPECT_EQ(refusal("divination_task_reward", {{"taskId", id}}), "");
        EXPECT_EQ(refusal("divination_task_reward", {{"taskId", id}}), kTaken);
    }
    EXPECT_EQ(refusal("divination_task_reward", {{"taskId", 5}}), "任务还没完成");
    EXPECT_EQ(itemCount(divinationCoins), 4);
    EXPECT_EQ(tasks({"state"}), "1, 1, 1, 1, 0, 0");
    now += kDay;
    EXPECT_EQ(tasks({"state"}), "0, 0, 0, 0, 0, 0");
}

TEST_F(ServerOffers, DivinationHouseOffersRunsForAdsOnceTheCoinsAreGone) {
    const auto redDot = [this] {
        return fieldsOf(Json::list({data("refresh_hall")["divinationAct"]}), {"tips", "forAdvert"});
    };
    setItem(divinationCoins, 5);
    // With 5 coins the house offers a normal run, and with 4 it offers one for an ad. The red dot
    // stays in both cases and goes out once the ads of the day are used up as well.
    EXPECT_EQ(redDot(), "true false");
    setItem(divinationCoins, 4);
    EXPECT_EQ(redDot(), "true true");
    set("divination.today.adverts", 99);
    EXPECT_EQ(redDot(), "false true");
}

TEST_F(ServerOffers, CarnivalLimitsWishesAndTakesItsCoins) {
    const auto wishes = [this] { return fieldsOf(data("carnival_treviFountain")["wishGoods"], {"isWish"}); };
    const int64_t wishesADay = Economy::amount("carnival.wishes");
    // The first wish is for 5 and the others are for 3. Repeated wishes for the same thing are
    // allowed and count towards the limit, but the page marks just the two rows.
    for (int64_t i = 0; i < wishesADay; ++i) EXPECT_EQ(refusal("carnival_makeWish", {{"propId", i ? 3 : 5}}), "");
    EXPECT_EQ(refusal("carnival_makeWish", {{"propId", 1}}), "今天的愿望许完啦");
    EXPECT_EQ(wishes(), "0, 0, 1, 0, 1, 0, 0, 0");
    EXPECT_EQ(data("carnival_treviFountain")["dailyWish"], wishesADay);
    // The skin costs 450 of the 500 coins, so 50 remain, which is too few for 213. The refused
    // second purchase must not take coins either.
    setItem(carnivalCoins, 500);
    setSkins({1});
    const Json skin{{"propId", 14}};
    EXPECT_TRUE(rowOf(data("carnival_shopList")["list"], "propId", 14).exists());
    EXPECT_EQ(refusal("carnival_orderExchange", skin), "");
    EXPECT_EQ(refusal("carnival_orderExchange", skin), "已经拥有啦");
    EXPECT_FALSE(rowOf(data("carnival_shopList")["list"], "propId", 14).exists());
    EXPECT_EQ(refusal("carnival_orderExchange", {{"propId", 213}}), "欢乐币不足");
    EXPECT_EQ(refusal("carnival_orderExchange", {{"propId", 900005}}), "收货信息不完整");
    EXPECT_EQ(data("carnival_index")["carnivalCoin"], 50);
    EXPECT_EQ(data("carnival_carnivalWallet", {{"type", 2}})["list"][0]["coin"], 450);
    // The list of income is empty, because the 500 coins were written into the account and not
    // earned. The list with type 2 has the spending of 450.
    EXPECT_EQ(fieldsOfList("carnival_carnivalWallet", {"coin"}, {{"type", 1}}), "");
    now += kDay;
    EXPECT_EQ(data("carnival_treviFountain")["dailyWish"], 0);
    EXPECT_EQ(refusal("carnival_makeWish", {{"propId", 1}}), "");
}

TEST_F(ServerOffers, PlacesOnDailyBoardsGiveCarnivalPoints) {
    ask("userInfo");
    const auto points = [this] { return data("carnival_reakPage")["selfScore"].integer(); };
    addScore(account(), "endless", 50'000, now);
    // The score is already on the board, but places are paid when the day is over, so the points
    // arrive after the clock has moved to the next day.
    EXPECT_EQ(points(), 0);
    now += kDay;
    EXPECT_EQ(points(), 40);
    EXPECT_EQ(points(), 40);  // they are paid only once
    for (const char* board : {"endless", "survival"}) addScore(account(), board, 1, now);
    now += kDay;
    EXPECT_EQ(points(), 40);  // not among the first fifty
    for (const char* board : {"endless", "survival"}) addScore(account(), board, 50'000, now);
    now += kDay;
    // Each of the two boards pays 40 for its place. The low scores of the day before added
    // nothing, so the total is 40 + 80.
    EXPECT_EQ(points(), 40 + 80);
}

TEST_F(ServerOffers, LengthEventPaysVipsWithoutAds) {
    set("lengthEvent.total", 1'000'000);
    const Json prize{{"id", 3}};
    EXPECT_EQ(refusal("length_act_reward", prize), "请先看完视频");
    set("vip.until", now + kDay);
    EXPECT_EQ(refusal("length_act_reward", prize), "");
}

TEST_F(ServerOffers, SignInPaysOnceADayAndMoreForAnAd) {
    ask("userInfo");
    // The expected gold is worked out before the first claim, from the wallet and the economy
    // table. The first day is claimed plainly, and the second with the ad, which multiplies its
    // gold by sign.times.
    const int64_t firstDayTotal = wallet("gold") + Economy::goods("sign.week.0").gold,
                  secondDayTotal = firstDayTotal + Economy::amount("sign.times") * Economy::goods("sign.week.1").gold;
    EXPECT_EQ(refusal("sign_reward", {{"signt", 0}}), "");
    EXPECT_EQ(wallet("gold"), firstDayTotal);
    now += kDay;
    EXPECT_EQ(refusal("sign_reward", {{"signt", 2}}), "");
    EXPECT_EQ(wallet("gold"), secondDayTotal);
    // The status also tells how a day was claimed: 1 for the plain claim and 2 for the one with
    // the ad.
    EXPECT_EQ(fieldsOf(data("sign_index")["sign"], {"status"}), "1, 2, 0, 0, 0, 0, 0");
    EXPECT_NE(refusal("sign_reward", {{"signt", 0}}), "");
    EXPECT_EQ(wallet("gold"), secondDayTotal);
}

// --- Shops and purchases

TEST_F(ServerOffers, PacksForMoneyDeliverWhatTheyList) {
    ask("userInfo");
    now += 20 * kDay;
    EXPECT_TRUE(ask("userInfo")["data"]["fir_gift_switch"].flag());
    const auto buy = [this](const Json& pack, Json params = Json::object()) {
        SCOPED_TRACE(pack["name"].text());
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), yuan = totalPaid();
        std::map<int, int64_t> before;
        // Counts the items before the purchase, since the player may already own some. Entries
        // without a number aren't compared afterwards, so skins need checks of their own, as after
        // the first call.
        for (const Json& prop : pack["prop"]) before[int(prop["id"].integer())] = itemCount(int(prop["id"].integer()));
        EXPECT_EQ(refusal("pay", params.set("productId", pack["id"])), "");
        EXPECT_EQ(totalPaid(), yuan + pack["price"].integer());
        EXPECT_EQ(wallet("gold"), gold + pack["gold"].integer());
        EXPECT_EQ(wallet("diamonds"), diamonds + pack["diamonds"].integer());
        for (const Json& prop : pack["prop"])
            if (prop.has("num")) {
                EXPECT_EQ(itemCount(int(prop["id"].integer())),
                          before[int(prop["id"].integer())] + prop["num"].integer());
            }
    };
    // The player chooses the skin with prop_id. The checks below make sure that 211 was delivered
    // and that skin 10 was not.
    buy(data("first_rechange")["list"][0], {{"prop_id", 211}});
    EXPECT_TRUE(account()["skins"]["owned"].contains(211));
    EXPECT_FALSE(account()["skins"]["owned"].contains(10));
    EXPECT_EQ(refusal("first_rechange"), "已经买过啦");
    EXPECT_FALSE(ask("userInfo")["data"]["fir_gift_switch"].flag());
    EXPECT_TRUE(ask("userInfo")["data"]["new_bag_status"].flag());
    EXPECT_EQ(fieldsOfList("new_user_bag", {"id", "canBuy"}), "211 true, 212 true");
    account().ensure("skins").ensure("owned").push(2);  // the pack then has its pieces instead
    const Json packs = data("new_user_bag")["list"];
    for (const Json& pack : packs) {
        EXPECT_TRUE(ask("userInfo")["data"]["new_bag_status"].flag());  // while a pack is left
        buy(pack);
    }
    EXPECT_EQ(fieldsOfList("new_user_bag", {"id", "canBuy"}), "211 false, 212 false");
    EXPECT_FALSE(ask("userInfo")["data"]["new_bag_status"].flag());
    const Json diamonds = data("shopList")["list"];
    for (const Json& pack : diamonds) {
        const int64_t before = wallet("diamonds"), yuan = totalPaid();
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        EXPECT_EQ(wallet("diamonds"), before + pack["diamonds"].integer() + pack["giveDiamonds"].integer());
        EXPECT_EQ(totalPaid(), yuan + pack["price"].integer());
    }
    const Json colourful = data("colorful_list")["list"];
    for (const Json& pack : colourful) {
        const int64_t before = wallet("colorful"), yuan = totalPaid();
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        // Both entries of a pack, at index 0 and 1, go into the same balance, so the wallet must
        // grow by their sum.
        EXPECT_EQ(wallet("colorful"), before + pack["prop"][0]["num"].integer() + pack["prop"][1]["num"].integer());
        EXPECT_EQ(totalPaid(), yuan + pack["price"].integer());
    }
}

TEST_F(ServerOffers, SpecialBagIsSoldTwiceAWeek) {
    EXPECT_EQ(refusal("special_gift_bag"), "敬请期待");
    // With this value the bag is offered in both weeks, on the days tested. With true, set further
    // down, it appears just on some days, which the count over 30 days checks.
    account().set("posters", "bag");
    for (int week = 0; week < 2; ++week, now += 7 * kDay) {
        for (int bought = 0; bought < 2; ++bought) {
            const Json page = data("special_gift_bag");
            EXPECT_EQ(fieldsOf(Json::list({page}), {"buys", "canBuys"}), std::to_string(bought) + " 2");
            const int64_t yuan = totalPaid();
            EXPECT_EQ(refusal("pay", {{"productId", 221}}), "");
            EXPECT_EQ(totalPaid(), yuan + page["commodity"]["price"].integer());
        }
        EXPECT_EQ(refusal("special_gift_bag"), "本周特惠已售罄");
    }

    account().set("posters", true);
    account().ensure("history").set("days", 30);
    for (const bool soldOut : {false, true}) {
        int offerDays = 0;
        for (int day = 0; day < 30; ++day, now += kDay) {
            // Gives the day number of the Monday in the current week, taking days with remainder 4
            // as Mondays. For example, day 10 gives (10 + 3) % 7 = 6 and so Monday 4. The record
            // is written again each day, so that the purchases belong to the week being tested.
            const int64_t today = gameDay(now), monday = today - (today + 3) % 7;
            account().ensure("offers").set("bag", {{"monday", monday}, {"buys", soldOut ? 2 : 1}});
            offerDays += refusal("special_gift_bag") != "敬请期待";
        }
        // With one of two bags bought, the offer shows on 4 of the 30 days. With both bought it
        // must not show at all, not even as sold out, which is how it answered above.
        EXPECT_EQ(offerDays, soldOut ? 0 : 4);
    }

    account().set("veteran", false).ensure("offers").erase("bag");
    for (int day = 1; day <= 7; ++day, now += kDay) {  // players see no offers in their first week
        set("history.days", day);
        EXPECT_EQ(refusal("special_gift_bag"), "敬请期待") << day;
    }
}

TEST_F(ServerOffers, OneYuanUnlocksTheSecondRowOfRewards) {
    setSkins({1});
    ask("userInfo");
    const auto days = [this] { return fieldsOf(data("yi_yuan_index")["rewards"], {"freeStatus", "rewardStatus"}); };
    EXPECT_EQ(days(), "1 0, 0 0, 0 0, 0 0, 0 0, 0 0, 0 0");
    // The offer runs for seven days and ends at midnight, so the rest of the first day counts as
    // one of them. Six whole days and the time until midnight give the expected seconds.
    const int64_t untilMidnight = (dayStart(gameDay(now) + 1) - now) / 1000;
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["surplus"].integer(), 6 * 24 * 3600 + untilMidnight);
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), tickets = itemCount(ItemId::ticket);
    EXPECT_EQ(refusal("yi_yuan_reward"), "");
    EXPECT_EQ(refusal("yi_yuan_reward"), "现在还没有可以领取的奖励");
    EXPECT_EQ(wallet("gold"), gold + 500);
    now += 2 * kDay;
    // The first number of each pair is the free reward and the second the paid one, with 1 for
    // claimable and 2 for taken. The second day opened although the player sent no request on it.
    EXPECT_EQ(days(), "2 0, 1 0, 1 0, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(refusal("pay", {{"productId", 231}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 231}}), "已经买过啦");
    EXPECT_EQ(days(), "2 1, 1 1, 1 1, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["tips"], 1);
    // A single request claims what is open in both rows: two free rewards and three paid ones. The
    // wallet checks below therefore compare sums.
    EXPECT_EQ(data("yi_yuan_reward")["style"], 2);  // the game presents a new skin on a stage
    EXPECT_EQ(days(), "2 2, 2 2, 2 2, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["tips"], 0);
    EXPECT_EQ(wallet("gold"), gold + 500 + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 5 + 30);
    EXPECT_EQ(itemCount(ItemId::ticket), tickets + 1);
    EXPECT_TRUE(account()["skins"]["owned"].contains(5));
    now += 10 * kDay;  // the days are over, but rewards that were paid for can still be claimed
    const auto entrance = [this] {
        return fieldsOf(Json::list({data("refresh_hall")["yi_yuan"]}), {"status", "tips"});
    };
    EXPECT_EQ(entrance(), "1 1");
    EXPECT_FALSE(data("yi_yuan_reward").has("style"));
    EXPECT_EQ(days(), "2 2, 2 2, 2 2, 2 2, 2 2, 2 2, 2 2");
    EXPECT_EQ(entrance(), "0 0");
    set("recharge.bought.231", 0);
    set("offers.oneYuan.paid", 0);
    // With the records of the payment removed, the entrance stays closed, since the days are over
    // and nothing paid for is waiting.
    EXPECT_EQ(entrance(), "0 0");
}

TEST_F(ServerOffers, VipRewardsPayOnceADayAndOnceALevel) {
    const auto statesOf = [this](const char* field) {
        std::string states;
        const Json levels = data("vvipInfo")[field];
        for (const Json& level : levels) states += level["status"].text();
        return states;
    };
    EXPECT_EQ(statesOf("dailyRewardLvs") + " " + statesOf("lvRewardStatus"), "2222222222 2222222222");
    account().ensure("recharge").set("total", 68);
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    // Here 0 can be claimed, 1 is taken and 2 isn't available. A total of 68 reaches level 3,
    // which opens the daily gift of that level alone but the one-time rewards of levels 1 to 3.
    EXPECT_EQ(statesOf("dailyRewardLvs") + " " + statesOf("lvRewardStatus"), "2202222222 0002222222");
    EXPECT_TRUE(data("vvipInfo")["tips"].flag());
    for (const char* link : {"vvipDailyreward", "vvipLvreward"}) {
        EXPECT_EQ(refusal(link, {{"lv", 3}}), "");
        // Tries a level that doesn't exist, one that was just claimed and one that isn't reached.
        // The wallet checks below show that none of them paid.
        for (int level : {0, 3, 4}) EXPECT_EQ(refusal(link, {{"lv", level}}), kNotDue) << link << level;
    }
    EXPECT_EQ(wallet("gold"), gold + 600);
    EXPECT_EQ(wallet("diamonds"), diamonds + 68);
    EXPECT_EQ(statesOf("dailyRewardLvs") + " " + statesOf("lvRewardStatus"), "2212222222 0012222222");
    for (int level : {1, 2}) EXPECT_EQ(refusal("vvipLvreward", {{"lv", level}}), "");
    EXPECT_FALSE(data("vvipInfo")["tips"].flag());
    now += kDay;
    EXPECT_EQ(statesOf("dailyRewardLvs"), "2202222222");
    std::string lengthBonuses;
    const Json levels = data("vvipInfo")["config"];
    for (const Json& level : levels) lengthBonuses += level["privilege"][0]["value"].text() + " ";
    // The values are hundredths of a percent: 600 at level 3 matches the 6% in the description
    // below. The text and the number must change together.
    EXPECT_EQ(lengthBonuses, "200 400 600 800 1000 1200 1400 1600 1800 2000 ");
    EXPECT_EQ(levels[2]["desc"][0], "无尽模式长度加成[6%]");
    EXPECT_EQ(levels[2]["privilege"][2]["value"]["diamonds"], 26);
}

TEST_F(ServerOffers, AdFreeDaysPayADailyGift) {
    ask("userInfo");
    EXPECT_EQ(refusal("vip_daily_reward"), "特权已经到期啦");
    EXPECT_EQ(refusal("pay", {{"productId", 241}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 241}}), "你已经订阅啦");
    EXPECT_EQ(fieldsOf(data("privilege_goods")["list"], {"id", "subscribeStatus"}), "241 1, 242 0, 243 0, 244 0");
    EXPECT_EQ(fieldsOf(data("privilege_goods")["list"], {"price", "oriPrice"}), "10 12, 25 30, 12 12, 30 30");
    EXPECT_EQ(totalPaid(), 10);
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 7 * 24 * 3600);
    EXPECT_TRUE(data("refresh_hall")["vipRewardTips"].flag());
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    EXPECT_EQ(refusal("vip_daily_reward"), "");
    EXPECT_EQ(refusal("vip_daily_reward"), "今天的礼包已经领过啦");
    EXPECT_EQ(wallet("gold"), gold + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 20);
    EXPECT_FALSE(data("refresh_hall")["vipRewardTips"].flag());
    EXPECT_EQ(refusal("pay", {{"productId", 243}}), "");  // a second week, without a subscription
    EXPECT_EQ(totalPaid(), 10 + 12);
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 14 * 24 * 3600);
    now += 13 * kDay + 1000;  // the subscription renews itself on the last day
    // After 13 days and a second, the time left of the 14 days is one day minus a second. The
    // renewal adds seven days to that, which gives eight days minus a second, and charges another
    // 10 yuan.
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 8 * 24 * 3600 - 1);
    EXPECT_EQ(totalPaid(), 10 + 12 + 10);
    EXPECT_EQ(rowOf(data("mail_index")["list"], "title", "免广告特权已续费")["diamonds"], 60);
    EXPECT_EQ(refusal("unsubscribe", {{"id", 241}}), "");
    EXPECT_EQ(refusal("unsubscribe", {{"id", 241}}), "没有这份订阅");
    // Eight days are longer than the time left. Since the subscription was cancelled, no renewal
    // extends it, and the privilege ends.
    now += 8 * kDay;
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 0);
    EXPECT_EQ(refusal("vip_daily_reward"), "特权已经到期啦");
}

TEST_F(ServerOffers, ReviveCardsHaveDailyLimits) {
    account().ensure("wallet").set("diamonds", 1000);
    const Json& offers = Economy::at("reviveCards");
    const int64_t adverts = offers[0]["aDay"].integer(), packs = offers[2]["aDay"].integer();
    int64_t expectedCards = itemCount(ItemId::reviveCard);
    // Offers are found by index, but requests use ids that start at 1, so index 0 is offer 1. The
    // expected cards are the goods of each offer times the purchases made below.
    for (const auto& [offer, times] : {std::pair{0, adverts}, {1, 1}, {2, packs}})
        expectedCards += goodsIn(offers[offer]["goods"].text()).props[0].num * times;
    const auto purchases = [this] { return fieldsOf(data("getConf"), {"id", "exchangeNum"}); };
    // The clock moves on an hour for each ad and must stay within one game day. If the hours
    // crossed midnight, the daily limit would begin again and the refusal after the loop would
    // fail.
    for (int64_t seen = 1; seen <= adverts; ++seen) {
        EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), "");
        EXPECT_EQ(data("getConf")[0]["exchangeTime"], 3600);
        EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), kUsedUp);  // an hour must pass between two ads
        now += 3600'000;
    }
    EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), kUsedUp);
    for (int64_t i = 0; i < packs; ++i) EXPECT_EQ(refusal("exchange", {{"id", 3}}), "");
    EXPECT_EQ(refusal("exchange", {{"id", 3}}), kUsedUp);
    EXPECT_EQ(refusal("exchange", {{"id", 2}}), "");
    EXPECT_EQ(refusal("exchange", {{"id", 1}}), "活动已结束");  // this offer is only for ads
    EXPECT_EQ(wallet("diamonds"), 1000 - packs * offers[2]["diamonds"].integer() - offers[1]["diamonds"].integer());
    EXPECT_EQ(itemCount(ItemId::reviveCard), expectedCards);
    EXPECT_EQ(purchases(), "1 " + std::to_string(adverts) + ", 2 1, 3 " + std::to_string(packs) + ", 4 0, 5 0");
    now += kDay;
    EXPECT_EQ(purchases(), "1 0, 2 0, 3 0, 4 0, 5 0");
}

TEST_F(ServerOffers, KingPassGrantsLevelsMorePointsAndASecondRow) {
    ask("userInfo");
    set("pass.level", 3);
    const auto points = [this] { return fieldsOfList("txz_task_list", {"integral"}); };
    EXPECT_EQ(points(), "40, 40, 80, 100, 160");
    EXPECT_EQ(refusal("pay", {{"productId", 251}}), "");
    // The pass multiplies the points of each task by 1.5, for example 40 to 60 and 100 to 150.
    EXPECT_EQ(points(), "60, 60, 120, 150, 240");
    const Json pass = data("txz_get_info");
    // The purchase adds 20 levels to the 3 that were set. The rows are indexed from 0, so row 22
    // is level 23, open in both rows of rewards, and row 23 is level 24, which isn't reached.
    EXPECT_EQ(fieldsOf(Json::list({pass}), {"level", "isBuy"}), "23 1");
    EXPECT_TRUE(account()["skins"]["owned"].contains(pass["leftRewardPropId"]));
    EXPECT_EQ(fieldsOf(Json::list({data("txz_levelreward_list")["list"][22], data("txz_levelreward_list")["list"][23]}),
                       {"cReceive", "kReceive"}),
              "2 2, 0 0");
    set("pass.level", 195);
    set("pass.king", false);
    EXPECT_EQ(refusal("pay", {{"productId", 251}}), "");
    // The 20 levels are cut off at the last one: 195 + 20 would be 215, but the pass ends at 200.
    // The king flag was cleared first, so that the product could be bought again.
    EXPECT_EQ(data("txz_get_info")["level"], 200);
}

TEST_F(ServerOffers, PassKeepsFinishedTasksOvernight) {
    ask("userInfo");
    playEndless(3000, 12);
    const auto finished = [this] {
        std::string ids;
        const Json tasks = data("txz_task_list")["list"];
        for (const Json& task : tasks)
            if (task["state"] == 2) ids += task["id"].text() + " ";
        return ids;
    };
    EXPECT_EQ(finished(), "2 ");
    now += kDay;
    EXPECT_EQ(finished(), "2 ");
    const int64_t before = wallet("gold");
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1"}}), "");
    EXPECT_EQ(wallet("gold"), before + 500);
    const auto dot = [this] { return data("limited_activity_tips")["carnivalSeasonTips"]["6"][0].flag(); };
    // The red dot stays after the level reward is claimed, because the finished task is still
    // waiting. It goes out when that is claimed too, so one flag covers both kinds.
    EXPECT_TRUE(dot());
    EXPECT_EQ(refusal("txz_task_reward", {{"taskId", 2}}), "");
    EXPECT_FALSE(dot());
    EXPECT_EQ(finished(), "");
    EXPECT_EQ(ask("userInfo")["data"]["passCheckConfig"]["integral"], 40);
    account().ensure("pass").set("level", 3);
    const auto levels = [this] {
        // Cuts a copy of the list to its first four rows by removing the last one again and again:
        // levels 1 to 3, which are reached, and level 4, which isn't.
        Json all = data("txz_levelreward_list")["list"];
        while (all.size() > 4) all.erase(int(all.size()) - 1);
        return fieldsOf(all, {"cReceive", "kReceive"});
    };
    EXPECT_EQ(levels(), "1 0, 2 0, 2 0, 0 0");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), coins = itemCount(passCoins);
    // The request may name levels that can't be claimed. Level 1 is taken and level 4 isn't
    // reached, so levels 2 and 3 are paid and the others are skipped. A refusal comes when no
    // level is left to pay.
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1,2,3,4"}}), "");
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1,2,3,4"}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(levels(), "1 0, 1 0, 1 0, 0 0");
    // Level 1 pays gold, so an unchanged amount shows that it wasn't paid a second time.
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(wallet("diamonds"), diamonds + 10);
    EXPECT_EQ(itemCount(passCoins), coins + 10);
}
