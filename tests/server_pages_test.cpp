// Tests rules that hold for many of the server's pages, without a game: players get and pay what a page shows, daily
// limits end with the day, rows have texts, and refusals tell the reason. server_offers_test.cpp and
// server_players_test.cpp test single pages.
#include "tests/server_pages.h"
#include "server/Calendar.h"

namespace {
// One row of the reward table in PaysTheShownRewards: a page that shows a reward, the path to it
// in the page's data, and the request that must pay exactly those goods. A new row covers another
// page without new code, as long as readReward understands the form of the reward.
struct Offer {
    const char* pageLink;
    // An empty path stands for the whole data, as with privilege_goods, which is itself the
    // reward.
    const char* rewardPath;  // in the reply
    const char* claimLink;
    Json claimParams;
    // Dotted paths in the account with their new values. They are written between two visits to
    // the page, and they stay for the rows that follow.
    std::vector<std::pair<const char*, Json>> accountFields;  // set before the claim
    // When true, the same claim is sent a second time and must leave the player's goods as they
    // are. Shops that sell an item several times set it to false.
    bool onlyOnce = true;
    Json pageParams = Json::object();  // of `pageLink`
    const char* pricePath = "";        // in the reply
    // Zero means that no price is checked, and then `pricePath` isn't read either.
    int priceItem = 0;                 // the item with which it is paid
};
}  // namespace

// Walks a table of pages on one account. For each row it reads the reward that the page shows,
// sends the claim, and compares the goods that the player gained with the goods shown. Both sides
// become a map from item to number, so the many forms of rewards can be compared directly.
TEST_F(ServerPages, PaysTheShownRewards) {
    using Goods = std::map<int64_t, int64_t>;
    // Takes a snapshot of what the player owns, by item. Diamonds and gold come from the wallet
    // under the numbers 4 and 6, other items from the bag. A skin counts as 1 under its own
    // number, so a skin that was owned before a claim doesn't show up as a gain.
    const auto ownedGoods = [this] {
        Goods owned{{4, wallet("diamonds")}, {6, wallet("gold")}};
        for (const auto& [item, num] : account()["bag"].members()) owned[std::stoi(item)] = num.integer();
        for (const Json& skin : account()["skins"]["owned"]) owned[skin.integer()] = 1;
        return owned;
    };
    // Turns a reward in any of the forms used by the table's pages into a map: a text, a list of
    // records, a record with a "prop" list, a single record, or plain fields for gold and
    // diamonds.
    const auto readReward = [](const Json& reward) {
        Goods result;
        // Adds up entries for the same item and drops amounts of zero. Without the check an item
        // with 0 pieces would stand in `shown` but never in `received`, and the comparison would
        // fail.
        const auto add = [&result](const Json& item, const Json& num) {
            if (num.integer() > 0) result[item.integer()] += num.integer();
        };
        // For "6,1000;4,20" the first pass reads 6 and 1000 and takes the semicolon. The second
        // reads 4 and 20, then finds no further separator, so the stream is no longer good and the
        // loop ends with both pairs added.
        if (reward.isText())  // "6,1000;4,20"
            for (std::istringstream list(reward.text()); list.good();) {
                char separator;
                // The zeros matter when there is nothing left to read, as in an empty text or
                // after a final semicolon: the number stays 0 and `add` ignores the pair.
                int64_t item = 0, num = 0;
                list >> item >> separator >> num >> separator;
                add(item, num);
            }
        // Both field names are counted as item 6, the number under which ownedGoods lists the gold
        // of the wallet.
        for (const char* gold : {"gold", "nggold"}) add(6, reward[gold]);
        add(4, reward["diamonds"]);
        // A record without a "prop" list is wrapped in a list of one row, so the loop below
        // handles single rewards and lists alike.
        const Json items = reward.isList() ? reward : reward.has("prop") ? reward["prop"] : Json::list({reward});
        // Rows name the item and its number differently from page to page. The pairs of names are
        // tried in this order, and both names must be present for a pair to count.
        for (const Json& record : items)
            for (const auto& [id, num] :
                 {std::pair{"propId", "num"}, {"propId", "propNum"}, {"prop_id", "prop_num"}, {"id", "num"}})
                if (record.has(id) && record.has(num)) {
                    add(record[id], record[num]);
                    // A record that carries two pairs of names is counted once, by the first pair
                    // that fits.
                    break;
                }
        return result;
    };

    account().set("allEvents", true).ensure("wallet").set("diamonds", 5000).set("coin", 1000);
    ask("userInfo");
    ask("refresh_hall");
    // The recharge_reward row claims the step for 30 yuan without setting any fields of its own,
    // so it relies on these purchases.
    for (const int product : {3, 241}) EXPECT_EQ(refusal("pay", {{"productId", product}}), "");  // 30 yuan, without ads
    // Prepares the consume_reward row, which claims the step for 300 diamonds. The diamonds have
    // to be really spent, as that row sets no fields.
    spend(300);
    // Marks stages 1 to 10 as passed, which is what the row for the reward of chapter 1 puts into
    // the account.
    Json stages = Json::object();
    for (int stage = 1; stage <= 10; ++stage) stages.set(std::to_string(stage), {{"passed", true}});
    // The order of the rows matters, because fields set by one row stay for the next. The total of
    // 68 yuan from the first row also serves vvipLvreward, and the 3 stars of the day serve both
    // the normal and the special star reward. Paths count from 0 while most claims count from 1:
    // "list.3" of txz_exchange_list belongs to exchangeId 4.
    const Offer offers[] = {
        {"vvipInfo", "config.2.dailyReward", "vvipDailyreward", {{"lv", 3}}, {{"recharge.total", 68}}},
        {"vvipInfo", "config.2.lvReward", "vvipLvreward", {{"lv", 3}}, {}},
        {"privilege_goods", "", "vip_daily_reward", {}, {}},
        {"yi_yuan_index", "rewards.0.free", "yi_yuan_reward", {}, {}},
        {"track_authorized", "rewards", "track_authorized_rewards", {}, {}},
        {"fashionMain", "rewardList.1", "dress_up_reward", {{"lv", 3}}, {}},
        {"fashionMain",
         "rewardList.1.adReward",
         "dress_up_reward",
         {{"lv", 3}, {"type", 1}},
         {},
         true,
         {{"twice", true}}},
        {"star_index", "dailyTask.1.reward", "star_reward", {{"num", 3}}, {{"starWelfare.day.stars", 3}}},
        {"star_index", "dailyTask.1.specialReward", "star_reward", {{"num", 3}, {"special", 1}}, {}},
        {"star_index",
         "seasonTask.1.reward",
         "star_reward",
         {{"num", 25}, {"type", 1}},
         {{"starWelfare.season.stars", 25}}},
        {"endless_daily_list139",
         "list.2",
         "endless_daily_reward139",
         {{"num", 6000}, {"type", 1}},
         {{"dayTotals.endless.total", 6000}}},
        {"survive_daily_list",
         "list.3",
         "survive_daily_reward",
         {{"num", 6000}, {"type", 1}},
         {{"dayTotals.survival.total", 6000}}},
        {"refresh_hall", "lengthAct.rewards.0.list.1", "length_act_reward", {{"id", 2}}, {{"lengthEvent.total", 4000}}},
        {"txz_levelreward_list", "list.2.cReward", "txz_level_reward", {{"lvStr", "3"}}, {{"pass.level", 3}}},
        {"txz_exchange_list",
         "list.3",
         "txz_exchange",
         {{"exchangeId", 4}},
         {{"bag.45015", 100}},
         false,
         {},
         "list.3.costCoin",
         45015},
        {"devour_info", "taskList.1.reward", "devour_task_receive", {{"taskId", 2}}, {{"blackHole.tasks.matches", 10}}},
        {"novice_task",
         "list.0.task.1",
         "novice_task_reward",
         {{"stage", 0}, {"key", "endless_score"}},
         {{"endless.best", 800}}},
        {"classic_index",
         "chapterReward.reward",
         "classic_chapter_reward",
         {{"chapter", 1}},
         {{"classic.stages", stages}}},
        {"snake_feed_lv_reward_list",
         "lvRewards.1.bigReward",
         "snake_feed_reward",
         {{"lv", 3}, {"type", 1}},
         {{"soulSnake.metres", 600}}},
        {"gift_bag_preview",
         "props",
         "wx_gift_bag",
         {{"exchangeCode", "早睡早起"}},
         {},
         true,
         {{"exchangeCode", "早睡早起"}}},
        {"activityzx_sign", "list.0.reward", "activityzx_sign_get", {{"signDay", 1}}, {}},
        {"activityzx_exchange", "list.1.reward", "activityzx_exchange_get", {{"exchangeId", 2}}, {}, false},
        {"recharge_list", "list.1.reward", "recharge_reward", {{"amount", 30}}, {}},
        {"consume_list", "list.1.reward", "consume_reward", {{"amount", 300}}, {}},
        {"upgrade_task", "list.0", "upgrade_act_reward", {{"taskId", 1}}, {{"progress.advanced", 1}}},
        {"ni_activity_shop", "list.1", "ni_activity_shop_buy", {{"cloudId", 2}}, {}, false, {}, "list.1.price", 4},
        {"history_black_shop", "list.1", "history_black_shop_buy", {{"cloudId", 2}}, {}, false, {}, "list.1.price", 4},
        {"treasure_box_exchange_list",
         "list.4.reward",
         "treasure_box_exchange_get",
         {{"exchangeId", "5"}},
         {{"events.11.props.101", 100}},
         false},
        {"newYearInfo",
         "actConf.exchangeShopConf.2",
         "newYear_exchangeReward",
         {{"id", 45002}},
         {{"bag.57", 100}},
         false,
         {},
         "actConf.exchangeShopConf.2.cost",
         57},
        {"getConf", "2.reward", "exchange", {{"id", 3}}, {}, false, {}, "2.cost", 4},
        {"special_gift_bag", "commodity", "pay", {{"productId", 221}}, {{"posters", "bag"}}, false},
    };
    for (const Offer& offer : offers) {
        SCOPED_TRACE(std::string(offer.claimLink) + " " + offer.rewardPath);
        // Visits the page once before the fields are set, so whatever this first visit writes to
        // the account can't overwrite them.
        data(offer.pageLink, offer.pageParams);
        for (const auto& [path, value] : offer.accountFields) set(path, value);
        // Reads the page again with the fields in place, so the reward and the price are those
        // shown to a player who is about to claim.
        const Json page = data(offer.pageLink, offer.pageParams);
        // The snapshot is taken after the page has been read, so goods that the visit itself may
        // give don't count as part of the claim.
        const Goods shown = readReward(*offer.rewardPath ? page.at(offer.rewardPath) : page), before = ownedGoods();
        Goods received;
        EXPECT_EQ(refusal(offer.claimLink, offer.claimParams), "");
        // Keeps just the items that became more, by their increase. A price paid lowers its item
        // and is left out here: when txz_exchange takes some of the 100 pieces of 45015,
        // `received` holds the bought goods alone. An item that was missing before counts from 0.
        for (const auto& [item, num] : ownedGoods())
            if (const auto old = before.find(item); num > (old == before.end() ? 0 : old->second))
                received[item] = num - (old == before.end() ? 0 : old->second);
        // Guards the comparison below: with a wrong path or an unknown form of reward, two empty
        // maps would be equal and the row would pass without testing anything.
        EXPECT_FALSE(shown.empty());
        // The maps must be equal as a whole, so goods that the page doesn't mention fail the test
        // just as missing goods do.
        EXPECT_EQ(received, shown);
        if (offer.priceItem) {
            // Compares the fall of the paying item with the price on the page. If the last piece
            // was spent and the item is gone from the bag, the lookup in the new snapshot gives 0
            // and the difference is still right. `at` throws if the player had none before the
            // claim.
            EXPECT_EQ(before.at(offer.priceItem) - ownedGoods()[offer.priceItem], page.at(offer.pricePath).integer());
        }
        if (!offer.onlyOnce) continue;
        const Goods after = ownedGoods();
        // The answer is ignored on purpose, since the pages refuse a second claim with different
        // texts. What counts is the check below that the goods stay the same.
        refusal(offer.claimLink, offer.claimParams);
        // Compares complete snapshots, so this also catches a second claim that pays nothing but
        // takes something away.
        EXPECT_EQ(ownedGoods(), after);
    }
    // After the table has bought the fourth article once, the page must count that purchase.
    EXPECT_EQ(data("txz_exchange_list")["list"][3]["exchanged"], 1);
}

// Sends a series of requests that cost diamonds and checks the fall of the wallet after each. The
// prices are written out here, apart from one taken from Economy, so a change of a price in the
// server shows up as a failure.
TEST_F(ServerPages, ChargesTheExpectedDiamonds) {
    // High totals from earlier days must not count towards today's tasks. The last check of this
    // test shows this: the unfinished tasks still stand at 0 in spite of 50,000 matches, kills and
    // metres of length.
    for (const char* done : {"endless.played", "endless.kills", "endless.length", "survival.played", "history.matches"})
        set(done, 50'000);  // before today, so no task of today is finished
    // Drops the progress of the pass, so the requests below start without it. The level is set
    // after them, to 3.
    account().set("allEvents", true).erase("pass");
    ask("userInfo");
    ask("txz_task_list");
    set("pass.level", 3);
    // The rows take 505 diamonds in total besides the price for changing a task, with the 40 from
    // the exchange already subtracted. New rows have to fit into the 1000, or later ones fail for
    // lack of diamonds.
    account().ensure("wallet").set("diamonds", 1000).set("colorful", 100);
    // Remembered before the table runs, because the buy_prop row adds one piece.
    const int64_t bugles = itemCount(45011);
    // Two matches of the same stage with different ids. They show that the price of a revival
    // rises from one match to the next, 20 and then 40, while a repeated request for the same
    // match costs nothing.
    const Json firstMatch{{"gameId", "100001_1"}, {"stage", 1}}, secondMatch{{"gameId", "100001_2"}, {"stage", 1}};
    const struct {
        const char* link;
        Json params;
        // What the wallet loses. A negative cost is a gain: changing 40 colourful diamonds gives
        // 40 normal ones.
        int64_t cost;
    } cases[] = {
        {"txz_purchase_level", {{"gradeNum", 2}}, 200},
        {"txz_finish_task", {{"taskId", 2}}, 40},
        {"txz_refresh_task", {{"taskId", 11}}, 0},  // the first one of the day is free
        {"txz_refresh_task", {{"taskId", 8}}, Economy::amount("pass.changeTask")},
        {"buy_prop", {{"propId", 45011}, {"propNum", 1}}, 20},
        {"classic_start", {{"stage", 1}}, 0},
        {"classic_revive", firstMatch, 20},
        {"classic_revive", firstMatch, 0},  // again after a lost reply
        {"classic_revive", secondMatch, 40},
        {"colorful_exchange", {{"num", 40}}, -40},
        {"treasure_chest_lottery", {{"type", 1}}, 5},
        {"treasure_chest_lottery", {{"type", 2}}, 50},
        {"ni_skin_lottery_exchange", {{"times", 3}}, 90},
        {"refresh_goods", {}, 0},
        {"refresh_goods", {}, 20},
        {"refresh_goods", {}, 20},
        {"refresh_goods", {}, 40},
    };
    // The rows build on each other and can't be reordered freely. The four refreshes of the shop
    // cost 0, 20, 20 and 40 because each one counts those before it.
    for (const auto& c : cases) {
        const int64_t before = wallet("diamonds");
        EXPECT_EQ(refusal(c.link, c.params), "") << c.link;
        EXPECT_EQ(before - wallet("diamonds"), c.cost) << c.link;
    }
    // The exchange in the table has left 60 of the 100, so 61 is the smallest number that must be
    // refused.
    EXPECT_EQ(refusal("colorful_exchange", {{"num", 61}}), "彩钻不足");
    // Still 60, so the refused exchange took nothing.
    EXPECT_EQ(wallet("colorful"), 60);
    EXPECT_EQ(itemCount(45011), bugles + 1);
    // Level 5 is the 3 set above plus the 2 levels bought for 200 diamonds.
    EXPECT_EQ(fieldsOf(Json::list({ask("userInfo")["data"]["passCheckConfig"]}), {"level", "integral"}), "5 40");
    // The second task is the one finished for 40 diamonds, with 5 counted and state 1. The others
    // haven't moved.
    EXPECT_EQ(fieldsOfList("txz_task_list", {"complete", "state"}), "0 0, 5 1, 0 0, 0 0, 0 0");
}

// Uses up each daily limit, checks the text of the next refusal, and does the same again a day
// later. The second day passes only if the limits have been lifted.
TEST_F(ServerPages, ResetsDailyLimitsOnTheNextDay) {
    // Has to cover the purchases of both days, so that a refusal comes from the limit and not from
    // a lack of diamonds.
    account().set("allEvents", true).ensure("wallet").set("diamonds", 100'000);
    // The row for vvipDailyreward claims the reward of level 3, for which PaysTheShownRewards uses
    // the same total.
    account().ensure("recharge").set("total", 68);
    // Item 57 pays for newYear_exchangeReward, which is accepted five times a day, so ten times in
    // this test.
    setItem("57", 1000);
    ask("userInfo");
    EXPECT_EQ(refusal("pay", {{"productId", 242}}), "");  // 30 days without ads, and a chest by mail
    // The chest isn't put into the bag at once but is attached to a letter, which is found here by
    // its title.
    EXPECT_EQ(rowOf(data("mail_index")["list"], "title", "免广告特权礼物")["prop"][0]["id"], 44101);
    const struct {
        const char* link;
        Json params;
        // How many requests are accepted in one day. Limits that belong to the economy are read
        // from there, so tuning them doesn't break the test.
        int64_t times;
        const char* refusedBecause;  // if requested once more
    } cases[] = {
        {"manghe_freeGold", {}, Economy::amount("blindBox.goldAdvertsADay"), kUsedUp},
        {"ni_skin_lottery_free_coin", {}, 1, "今天已经领过啦"},
        {"newYear_dailyFree", {}, 1, "今天已经领过啦"},
        {"newYear_exchangeReward", {{"id", 45001}}, 5, kUsedUp},
        {"edenParkSeek", {{"type", 1}, {"isVideo", 1}}, 2, kUsedUp},
        {"seeAdExchange", {}, Economy::amount("recast.advertsADay"), kUsedUp},
        {"snake_feed_video_food", {}, Economy::amount("soulSnake.videosADay"), kUsedUp},
        {"classic_free_power", {}, 1, "今天的时间已过"},
        {"classic_buy_power", {}, 3, kUsedUp},
        {"carnival_makeWish", {{"propId", 3}}, Economy::amount("carnival.wishes"), "今天的愿望许完啦"},
        {"vvip_red_package", {{"splitNum", 5}}, 1, "今天的免费红包已经发过了"},
        {"vvipDailyreward", {{"lv", 3}}, 1, kNotDue},
        {"refresh_goods", {}, 5, kUsedUp},
        {"vip_daily_reward", {}, 1, "今天的礼包已经领过啦"},
        {"sign_reward", {{"signt", 0}}, 1, "今天的奖励已经领过啦"},
        {"yi_yuan_reward", {}, 1, "现在还没有可以领取的奖励"},
        {"exchange", {{"id", 5}}, Economy::amount("reviveCards.4.aDay"), kUsedUp},
        {"spot_guard", {{"_accid", "2000001"}}, 1, "今天已经点亮过啦"},
        {"ni_activity_shop_buy", {{"cloudId", 1}}, 1, "已经售罄"},
    };
    // The clock moves on by a day after the whole table, so all rows use up their limits on the
    // same day. The account isn't changed by hand in between.
    for (int day = 0; day < 2; ++day, now += kDay)
        for (const auto& c : cases) {
            SCOPED_TRACE(c.link);
            for (int i = 0; i < c.times; ++i) EXPECT_EQ(refusal(c.link, c.params), "");
            // One request beyond the limit. For newYear_exchangeReward this is the sixth of the
            // day, after five that were accepted.
            EXPECT_EQ(refusal(c.link, c.params), c.refusedBecause);
        }
}

// Checks that the countdown or end time on a page agrees with the moment when the server really
// starts the next round, by looking at the page shortly before and shortly after that moment.
TEST_F(ServerPages, RoundsEndWhenThePageSays) {
    account().set("allEvents", true);
    ask("userInfo");
    const struct {
        const char *link, *field, *round;  // `round` is the field that changes with each round
        bool isSecondsLeft;                // false: the field is a time
    } pages[] = {{"luck_lottery_index", "surplusTime", "round", true},
                 {"skin_lottery_index", "surplus_seconds", "round", true},
                 {"time_shop_index", "autoRefreshSurplys", "refreshId", true},
                 {"match_get", "endTime", "seasonId", false},
                 {"txz_get_info", "endTime", "stage", false},
                 {"carnival_index", "exchangeTime", "state", false},  // the event's points end before its shop
                 {"carnival_treviFountain", "exchangeTime", "cycle", false}};
    // The clock is never set back, so each page is tested from the time at which the one before it
    // ended.
    for (const auto& page : pages) {
        SCOPED_TRACE(page.link);
        const Json shownPage = data(page.link);
        // Brings both kinds of field to a time in milliseconds. With 90 seconds left the end is
        // `now` plus 90,000, and an end time of 1764518400 becomes 1764518400000.
        const int64_t ends = shownPage[page.field].integer() * 1000 + (page.isSecondsLeft ? now : 0), before = now;
        EXPECT_GT(ends, now);
        // Two seconds before the end the round must be the same. The margin is larger than a
        // second because the pages give whole seconds, so the computed end may be slightly off.
        now = ends - 2000;
        EXPECT_EQ(data(page.link)[page.round], shownPage[page.round]);
        now = ends + 1000;
        // Exactly one more, so a round that is skipped or counted twice fails as well.
        EXPECT_EQ(data(page.link)[page.round].integer(), shownPage[page.round].integer() + 1);
        // A bound on the length of a round. It catches an end that lies absurdly far away, for
        // example from a field in the wrong unit, which the checks above could let through.
        EXPECT_LT(now - before, 61 * kDay);
    }
}

// Plays a fixed series of actions and then compares the counters, limits and next prices on many
// pages with the values that follow from these actions.
TEST_F(ServerPages, ShowsProgressAndNextPrices) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 5000).set("gold", 100'000);
    // The purchase of product 554 below brings this to 604 yuan, the amount that vvipInfo and
    // space_time_box are expected to show.
    account().ensure("recharge").set("total", 598);
    setSkins({1, 13});
    // Several figures below are these 3 pieces, such as the keys of space_time_box and the tickets
    // of jlottery.
    for (const char* item : {"50", "54", "55", "56", "57", "60", "61", "62"}) setItem(item, 3);
    ask("userInfo");
    // Changing this list changes the expected figures. The two chest requests make 10 + 1 = 11
    // draws. The two refreshes of the shop give "2 5 20": 2 of 5 used, and the third costs 20. The
    // two changes of a task double the price of the next.
    const std::pair<const char*, Json> actions[] = {{"manghe_freeGold", {}},
                                                    {"treasure_chest_lottery", {{"type", 2}}},
                                                    {"treasure_chest_lottery", {{"type", 1}}},
                                                    {"ni_skin_lottery_free_coin", {}},
                                                    {"ni_skin_lottery_exchange", {{"times", 2}}},
                                                    {"ni_skin_lottery_lottery", {}},
                                                    {"refresh_goods", {}},
                                                    {"refresh_goods", {}},
                                                    {"pay", {{"productId", 554}}},
                                                    {"txz_refresh_task", {{"taskId", 11}}},
                                                    {"txz_refresh_task", {{"taskId", 8}}},
                                                    {"classic_buy_power", {}},
                                                    {"propSave", {}},
                                                    {"edenParkSeek", {{"type", 1}, {"isVideo", 1}}}};
    // If an action is refused, the figures below would be wrong for a reason that is hard to see
    // there, so each one must succeed.
    for (const auto& [link, params] : actions) EXPECT_EQ(refusal(link, params), "") << link;
    const Json events = data("activity_activity_list")["temporaryActivities"];
    // Finds the id of the draw through the list of events, by its type, rather than writing down
    // an id.
    const Json draw{{"actId", rowOf(events, "actType", 27)["activity_id"]}};
    // Prices from Economy are taken as text, as the expected lines are texts too. Pages and test
    // then follow the same setting.
    const std::string one = Economy::at("draw.one").text(), ten = Economy::at("draw.ten").text();
    const Goods identity = Economy::goods("identity");
    const struct {
        const char* link;
        Json params;
        // Where the fields are looked up in the page's data. An empty path means the data itself.
        const char* path;
        // Fields may be paths themselves, such as "lvRewardStatus.2.lv". Their order is the order
        // of the values in `expected`.
        std::initializer_list<const char*> fields;
        std::string expected;
    } figures[] = {
        {"manghe_main",
         {},
         "",
         {"list.0.lottery", "list.0.tenslottery", "list.0.freetimes", "advInfo.advTimes", "advInfo.dailyAdvTimes"},
         one + " " + ten + " 1 " + Economy::at("blindBox.goldAdvertsADay").text() + " 1"},
        {"luck_lottery_index", {}, "list.0", {"cost", "costTen", "surplus"}, one + " " + ten + " 20"},
        {"familySession", {}, "", {"startTime", "endTime"}, "1764518400 1767196800"},
        {"vvipInfo", {}, "", {"lvRewardStatus.2.lv", "lvRewardStatus.2.status", "dailyRewardLvs.2.lv"}, "3 0 3"},
        {"big_fight_basicConf", {}, "1", {"target", "rewardLimit", "adExtraReward"}, "25 10 4,3"},
        {"survival_start", {}, "", {"isNew", "totalPlay"}, "1 0"},
        {"skin_lottery_index", {}, "", {"cost", "num"}, Economy::at("wishPool.one").text() + " 0"},
        {"edenParkMain", {}, "", {"drawOne", "drawTen", "advTimes"}, "5 45 1"},
        {"treasure_chest_lottery_page", {}, "", {"cost", "lotteryNum", "openBoxMaximum"}, "5 11 200"},
        {"ni_skin_lottery_index",
         {},
         "",
         {"lotteryNum", "coinNum", "exchangeTimes", "exchange", "num_per_ex", "exchange_diamonds", "dailyFree"},
         "1 21 2 60 10 30 1"},
        {"newYearInfo", {}, "", {"greenGem", "fourLeafClover", "buyNum.554", "buyNum.555", "limitNum"}, "48 3 1 0 2"},
        {"newYearInfo",
         {},
         "actConf.actParam",
         {"cost", "cost10", "freeNum", "diamond", "token"},
         Economy::at("newYear.one").text() + " " + Economy::at("newYear.ten").text() + " 5 10 7"},
        {"time_shop_index", {}, "", {"refreshNum", "refreshMax", "refreshNextPrice", "surplusDays"}, "2 5 20 13"},
        {"txz_task_list",
         {},
         "",
         {"changeTaskCost", "list.0.refreshCoin", "list.0.canRefresh"},
         std::to_string(2 * Economy::amount("pass.changeTask")) + " 40 true"},
        {"txz_get_info",
         {},
         "",
         {"level", "integral", "upgradeCost", "maxLv", "upgradeLevel", "kExperienceAdd", "isBuy"},
         "1 0 100 200 20 50 0"},
        {"classic_index", {}, "power", {"buyTimes", "buy.times", "buy.power", "buy.price", "total"}, "1 3 20 80 105"},
        {"userInfo", {{"afresh", true}}, "evaluate", {"show", "prop_num", "trigger_num"}, "1 0 2"},
        {"space_time_box",
         {},
         "",
         {"redKeys", "blueKeys", "exchangeBlueKeys", "totalAmount", "niSkin", "reward.0.param"},
         "3 3 5 604 0 55-4;54-30"},
        {"jlottery",
         draw,
         "ticketInfo",
         {"ticketItemId", "withdrawType", "owned", "withdrawRequired", "withdrawRemain"},
         "60 1 3 1 0"},
        {"yi_yuan_index", {}, "", {"day", "isUnlock", "diamondsValue", "goods.0.price"}, "1 false 400 1"},
        {"vvipInfo", {}, "", {"lv", "amount", "isMaxLv", "redPackageNum"}, "6 604 false 0"},
        {"big_fight_basicConf",
         {},
         "1",
         {"gear", "target", "rewardLimit", "reward", "adExtraReward"},
         "1 25 10 6,500;4,2 4,3"},
        {"invite_activity", {}, "", {"matchCount", "endDate"}, "3 2025.12.31 23:59"},
        {"divination_page", {}, "", {"surTimes", "advSurTimes", "start_date", "end_date"}, "3 1 12月1日 12月31日"},
        {"devour_info",
         {},
         "activityInfo.conf",
         {"cycle.0.remainingDays", "cycle.0.endTime", "base.watchAd"},
         "10 12.31 3"},
        {"holeConf", {}, "", {"type", "watchAd", "dailyNum"}, "1,3 3 0"},
        {"force_relieve_config", {}, "", {"diamonds"}, "100"},
        {"baping_fight_activityInfo",
         {{"model", "baping"}},
         "conf.reward",
         {"success.extraDiamond", "fail.extraDiamond"},
         "5 2"},
        {"ni_theme",
         {},
         "list.0",
         {"debrisNeed", "current.dressNum", "next.dressNum", "current.cost_jinjie"},
         "60 500 520 3"},
        {"fashionMain", {}, "", {"dress_lv", "isMaxLv"}, "12 false"},
        {"userInfo",
         {{"afresh", true}},
         "",
         {"modifyNameCostDia", "modifySexCostDia", "propPriceConfig.0.val", "redEnvelopes.maxSplitNum",
          "redEnvelopes.groupMsgInterval", "real_name.gold", "real_name.diamonds"},
         std::to_string(Economy::amount("profile.name")) + " 50 20 50 5 " + std::to_string(identity.gold) + " " +
             std::to_string(identity.diamonds)},
        {"userInfo",
         {{"afresh", true}},
         "packet",
         {"0.id", "0.num", "1.id", "1.num", "2.id", "3.id", "4.id"},
         "45001 5 45002 3 45011 45023 45024"},
        {"treasure_index",
         {},
         "",
         {"typeInfo.type", "typeInfo.num", "videoInfo.0", "videoInfo.9", "cumulativeRewards.1.video",
          "cumulativeRewards.1.treasureValue"},
         "1 1 5 50 2 8"},
        {"star_index", {}, "", {"beginTime", "endTime", "seasonStar"}, "2025-12-01 00:00:00 2025-12-31 23:59:59 0"},
        {"ni_skin_lottery_index", {}, "rewards", {"0.coin_cost", "1.coin_cost", "9.coin_cost"}, "5 10 270"},
        {"treasure_box_exchange_list", {}, "list.0", {"needPropId", "needPropNum", "limit"}, "103 8 1"},
        {"devour_resurrection_popup", {{"roomId", 5}}, "conf.card", {"resurrectionNum", "max", "diamond"}, "0 5 10"},
        {"big_fight_resurrection_popup",
         {{"gear", 0}},
         "",
         {"times", "video_times", "noAdTime", "seeAdFreeTime", "addition_times"},
         "5 2 30 60 2"},
    };
    for (const auto& c : figures) {
        const Json page = data(c.link, c.params);
        // fieldsOf works on rows, so the single record is wrapped in a list. The result is one
        // line of values separated by spaces, and a failure shows all figures of the page at once.
        EXPECT_EQ(fieldsOf(Json::list({*c.path ? page.at(c.path) : page}), c.fields), c.expected) << c.link;
    }
}

// Searches the replies of many pages for fields that players read, and fails on an empty one. It
// then checks the descriptions of how to get an item for three lists.
TEST_F(ServerPages, ListsHaveNoEmptyTexts) {
    account().set("allEvents", true).set("familyId", "1");
    ask("userInfo");
    // Names of fields whose content is shown as text. Some, such as endTime, hold numbers on other
    // pages, so the search also asks whether the entry is a text.
    const std::set<std::string> textFields{"name",     "desc",     "title",     "content",  "describe", "getWay",
                                           "text",     "taskDesc", "des",       "skinName", "itemName", "statusDesc",
                                           "taskName", "nickname", "startTime", "endTime"};
    int textCount = 0;
    // Goes through a reply to any depth, through the rows of lists and the members of objects. It
    // is a std::function because a lambda held by `auto` couldn't name itself in its own body.
    const std::function<void(const Json&)> countTexts = [&](const Json& value) {
        for (const Json& row : value.isList() ? value : Json::list()) countTexts(row);
        for (const auto& [field, entry] : value.members()) {
            if (textFields.contains(field) && entry.isText()) {
                // The start of the surrounding object tells which row is meant, without printing a
                // whole page.
                EXPECT_NE(entry.text(), "") << field << " in " << value.dump().substr(0, 200);
                ++textCount;
            }
            countTexts(entry);
        }
    };
    for (const char* link : {
             "userInfo",
             "refresh_hall",
             "mail_index",
             "titleList",
             "gong_list",
             "headBoxList",
             "head_portrait_list",
             "chat_bubble_list",
             "special_emoji_list",
             "chat_appellation_list",
             "carnival_taskList",
             "carnival_shopList",
             "carnival_treviFountain",
             "txz_task_list",
             "novice_task",
             "divination_task",
             "divination_page",
             "treasure_index",
             "activityzx_task",
             "activityzx_sign",
             "activityzx_exchange",
             "treasure_box_task_list",
             "upgrade_task",
             "devour_info",
             "skinThemeList",
             "kill_list",
             "pendant_list",
             "ni_activity_shop",
             "history_black_shop",
             "Skin_black_getActInfo",
             "space_time_box",
             "newYearInfo",
             "time_coins",
             "shopList",
             "colorful_list",
             "first_rechange",
             "new_user_bag",
             "yi_yuan_index",
             "privilege_goods",
             "report_type",
             "snake_feed_food_access",
             "luck_lottery_index",
             "cloudControlSwitch",
             "activity_activity_list",
             "pig_task",
             "pig_getInfo",
             "classic_shop_list",
             "suitAddition",
             "userinfo_skin_list",
             "daily_rank",
         }) {
        SCOPED_TRACE(link);
        const int before = textCount;
        countTexts(ask(link));
        // A page must contribute at least one text. Otherwise a reply without rows, or with
        // renamed fields, would pass because there was nothing to check.
        EXPECT_GT(textCount, before);
    }
    // Collects the different kinds of description in a list. Many rows differ just in a number, so
    // the texts are compared without digits.
    const auto sourcesIn = [this](const char* link, const char* field) {
        std::set<std::string> sources;
        const Json rows = data(link)["list"];
        for (const Json& row : rows) {
            std::string source = row[field].text();
            // "登录7天获得" and "登录30天获得" both become "登录天获得" and count as one kind in the set.
            std::erase_if(source, [](char c) { return c >= '0' && c <= '9'; });
            sources.insert(source);
        }
        // The set is sorted by the bytes of the texts, so the result doesn't depend on the order
        // of the rows. Each kind is followed by a space, including the last, which is why the
        // expected texts end with one.
        std::string result;
        for (const std::string& source : sources) result += source + " ";
        return result;
    };
    EXPECT_EQ(sourcesIn("headBoxList", "getWay"),
              "初始拥有 完成场对局获得 登录天获得 组队排位集满颗星获得 组队排位集满颗星获得，上周无尽榜前名可用天 "
              "装扮等级达到级获得 ");
    EXPECT_EQ(sourcesIn("head_portrait_list", "describe"),
              "关注位玩家获得 初始拥有 完成场对局获得 完成场对局获得，上周无尽榜前名可用天 登录天获得 送出次礼物获得 "
              "魅力值达到获得 ");
    EXPECT_EQ(sourcesIn("chat_bubble_list", "getWay"), "初始拥有 经典模式第一章通关获得 装扮等级达到级获得 ");
}

// Checks the exact message for many refused requests, and that a refusal leaves the wallet
// untouched. The rows share one account and run in order.
TEST_F(ServerPages, RefusalsTellTheReason) {
    ask("userInfo");
    ask("fight_start");
    // Plenty of gold and diamonds, so that requests are refused for the reason under test and not
    // for their price.
    account().ensure("wallet").set("gold", 10'000'000).set("diamonds", 100'000);
    setSkins({1, 13});
    const Json flower{{"propId", 40001}, {"propNum", 1}, {"toAccid", "2000001"}};
    // This gift is accepted and starts the pause between gifts. The first row sends the same gift
    // at once and is refused for that. The second row sets the time of the last gift to 0 to get
    // past the pause.
    EXPECT_EQ(refusal("sendGift", flower), "");
    // Makes a list of different invented players, for filling the list of followed players up to
    // its limit.
    const auto accids = [](int count) {
        Json list = Json::list();
        while (int(list.size()) < count) list.push("friend " + std::to_string(list.size()));
        return list;
    };
    // The same invented players as an object, with the current day as the value of each, in the
    // form in which the account keeps the players lit today.
    const auto today = [&](int count) {
        Json list = Json::object();
        for (const Json& accid : accids(count)) list.set(accid.text(), gameDay(now));
        return list;
    };
    // Parameters for buying a red envelope for one receiver. The rows use it with the player's own
    // id and with an id that doesn't exist, and expect the same message for both.
    const auto envelopeTo = [](const char* accid) {
        return Json{{"productId", 1501},
                    {"orderId", "mine"},
                    {"expandData", {{"chatId", "friend_0"}, {"bagSplitNum", 1}, {"recAccid", accid}}}};
    };
    const struct {
        const char* link;
        Json params;
        // An empty message means that the request must be accepted. Such rows prepare the next:
        // sign_reward first succeeds and is then refused as already claimed.
        const char* message;
        // These stay for later rows. The pass level of 200 also makes txz_finish_task fail as
        // already at the top, until a later row sets the level to 3.
        std::vector<std::pair<const char*, Json>> accountFields;
    } cases[] = {
        {"sendGift", flower, "送得太快啦，歇一会儿", {}},
        {"sendGift", Json(flower).set("propId", 40101), "背包里的礼物不够了", {{"gifts.last", 0}}},
        {"fight_resurrection", {{"type", 0}}, "复活卡不足", {{"bag.45001", 0}}},
        {"save_signature", {{"signature", std::string(201, 'x')}}, "签名太长了", {}},
        {"modifyUserInfo", {{"avatar", "{host}/avatar/10.png"}}, "还没有获得这个头像", {}},
        {"attentionTarget", {{"oid", "100001"}}, "不能关注自己", {}},
        {"apply_establish_relation", {{"friendType", 1}, {"otherAccid", "2000001"}}, "互相关注后才能申请哦", {}},
        {"wx_gift_bag", {{"exchangeCode", "nothing"}}, "没有这个礼包码，检查一下吧", {}},
        {"txz_exchange", {{"exchangeId", 1}}, "暂未解锁", {}},
        {"txz_exchange", {{"exchangeId", 4}}, "通行证币不足", {{"bag.45015", 0}}},
        {"txz_purchase_level", {{"gradeNum", 1}}, "已经是最高等级啦", {{"pass.level", 200}}},
        {"txz_finish_task", {{"taskId", 2}}, "已经是最高等级啦", {}},
        {"skinUpgrade", {{"skinId", 13}}, "已进化到最高级", {{"skins.levels.13", 30}}},
        {"ni_theme_upgrade", {{"themeId", 504}}, "尚未拥有该霓裳", {}},
        {"set_chat_appellation", {{"propId", 46001}}, "还没有获得这个称号", {}},
        {"consume_prop", {{"propId", 45011}, {"propNum", 1}}, "你已被禁言", {{"shouts.mutedUntil", now + 60'000}}},
        {"classic_start", {{"stage", 1}}, "体力不足", {{"classic.power", {{"now", 0}, {"at", now}}}}},
        {"classic_free_power", {}, "今天的时间已过", {{"classic.freeDay", gameDay(now)}}},
        {"classic_chapter_reward", {{"chapter", 1}}, kNotDue, {}},
        {"star_reward", {{"num", 5}}, "星星还不够", {}},
        {"sign_reward", {{"signt", 0}}, "", {}},
        {"sign_reward", {{"signt", 0}}, "今天的奖励已经领过啦", {}},
        {"wx_gift_bag", {{"exchangeCode", "XIAOJU"}}, "", {}},
        {"wx_gift_bag", {{"exchangeCode", "XIAOJU"}}, "你已领取过礼包码，不能重复领取", {}},
        {"wx_gift_bag", {{"exchangeCode", "MANMAN"}}, "账号还在冷却期，晚点再来吧", {}},
        {"vvip_red_package", {{"splitNum", 5}}, "今天的免费红包已经发过了", {}},
        {"carnival_taskReward", {{"taskId", 2}}, "任务还没有完成，或已经领取", {}},
        {"txz_task_reward", {{"taskId", 2}}, "任务还没有完成", {}},
        {"receive_season_reward", {}, "赛季奖励已经领过啦", {}},
        {"achievement_task_reward", {{"taskKey", "1_0"}}, "还没有达到这个等级", {}},
        {"length_act_reward", {{"id", 2}}, "还未达到领取条件", {{"lengthEvent.total", 3999}}},
        {"length_act_video", {{"id", 3}}, "还未达到领取条件", {}},
        {"length_act_reward", {{"id", 3}}, "请先看完视频", {{"lengthEvent.total", 1'000'000}}},
        {"novice_task_reward", {{"stage", 5}, {"key", "endless_play"}}, "暂未解锁", {}},
        {"novice_task_box", {{"stage", 0}}, "先领完今天的任务奖励吧", {}},
        {"openBox", {{"box_id", 44017}, {"num", 0}}, "宝箱不存在", {}},
        {"openBox", {{"box_id", 44017}, {"num", 99}}, "宝箱数量不足", {}},
        {"openBox", {{"box_id", 44102}, {"num", 1}, {"reward", "[]"}}, "请选择奖励", {{"bag.44102", 1}}},
        {"manghe_choujiang", {{"themeId", 1099}, {"type", 1}}, "没有找到盲盒", {}},
        {"manghe_choujiang",
         {{"themeId", 1001}, {"type", 2}, {"lotType", 2}},
         "没有找到盲盒",
         {}},  // ten draws for free
        {"txz_purchase_level", {{"gradeNum", -1}}, "等级不正确", {{"pass.level", 3}}},
        {"txz_purchase_level", {{"gradeNum", 0}}, "等级不正确", {}},
        {"txz_finish_task", {{"taskId", 999}}, "任务已经完成", {}},
        {"classic_start", {{"stage", 999}}, "这一关还没有开放", {}},
        {"star_reward", {{"num", 7}}, "没有这个奖励", {}},
        {"divination_draw", {{"divinationId", 99}}, "这一局已经结束了", {}},
        {"divination_exchange", {{"exchangeId", 0}}, "该奖励本时段已兑换结束", {}},
        {"kill_obtain", {{"skinId", 3003}}, "没有找到该装扮", {}},
        {"carnival_makeWish", {{"propId", 99}}, "没有找到这个愿望", {}},
        {"carnival_orderExchange", {{"propId", 99}}, "没有找到这件好物", {}},
        {"ni_skin_lottery_exchange", {{"times", -1}}, "兑换次数不足", {{"allEvents", true}}},
        {"more_model_settle", {{"isWin", 1}, {"gameTime", 100}}, "没有进行中的对局", {}},
        {"invited_friend_played", {{"by", "100001"}}, "没有收到邀请", {}},  // players can't invite themselves
        {"pay", envelopeTo("100001"), "红包没有发出去", {}},
        {"pay", envelopeTo("nobody"), "红包没有发出去", {}},
        {"pay", {{"productId", 242}, {"orderId", std::string(5000, 'x')}}, "订单不存在", {}},
        {"pay", {{"productId", 251}}, "你已经是王者啦", {{"pass.king", true}}},
        {"settleSC", {{"len", 50'000}}, "没有进行中的对局", {}},
        {"luck_lottery_lottery", {{"id", 99}}, "没有找到奖池", {}},
        {"resource_review", {{"filePath", "http://elsewhere/x.png"}}, "没有找到文件", {}},
        {"set_daily_task", {{"id", 99}}, "没有这项任务", {}},
        {"pig_exchange", {{"id", 99}}, "没有这样好物", {}},
        {"spot_guard", {{"_accid", "100001"}}, "该玩家不存在", {}},
        {"receive_box_rewards", {{"mail_Key", "mail_3"}, {"parm", "44199,0"}}, "请重新选择奖励", {}},
        {"spot_guard", {{"_accid", "2000003"}}, "今天点亮得够多啦，明天再来吧", {{"lit", today(300)}}},
        {"attentionTarget", {{"oid", "2000003"}}, "关注的人太多啦，先取消几个吧", {{"follows", accids(1000)}}},
        {"edenParkSeek", {{"price", 77}}, "这里刚刚更新啦，再看一眼吧", {}},
        {"consume_prop", {{"propId", 1}}, "该道具无法使用", {}},
        {"carnival_orderExchange", {{"propId", 14}}, "活动还没开始", {{"carnival.phase", 0}}},
        {"carnival_makeWish", {{"propId", 1}}, "许愿已结束", {{"carnival.phase", 2}}},
        {"carnival_taskReward", {{"taskId", 1}}, "积分赛已结束", {}},
        {"carnival_orderExchange",
         {{"propId", 900001}},
         "这件好物本期已经兑换过啦",
         {{"carnival.bought", Json::list({900001})}}},
        {"classic_index", {{"chapter", 99}}, "没有这一章", {}},
        {"divination_draw", {{"divinationId", 0}}, "占卜币不足", {{"bag.45005", 0}}},
        {"vvip_red_package", {{"splitNum", 4}}, "红包至少分成5份", {{"recharge.total", 68}}},
        {"sendGift", Json(flower).set("propId", 1), "没有这种礼物", {}},
        {"receive_box_rewards", {{"mail_Key", "mail_1"}, {"parm", "44101,77"}}, "请重新选择奖励", {}},
        {"big_fight_settle", {{"gear", 0}, {"score", 99}}, "本局没有奖励", {}},
        {"modifyUserInfo", {{"nickname", "\u200b"}}, "换个看得见的名字吧", {}},
        {"change_location", {{"new_province", "月球"}}, "没有找到这个地区", {}},
        {"handle_establish_apply", {{"otherAccid", "2000001"}, {"type", 1}}, "这个申请已经不在了", {}},
        {"handle_relieve_apply", {{"otherAccid", "2000001"}, {"type", 1}}, "这个申请已经不在了", {}},
        {"force_relieve", {{"otherAccid", "2000001"}}, "这段关系已经有了新的变化", {}},
        {"relieve_establish_relation", {{"otherAccid", "2000001"}}, "这段关系已经解除了", {}},
        {"achievement_task_reward", {{"taskKey", "0_3"}}, "奖励已经领取过了", {}},
        {"social_contact_rank", {{"relationship", 9}}, "没有这个榜单", {}},
        {"space_time_box_receive_reward", {{"id", 99}}, "没有找到宝箱", {}},
        {"recharge_reward", {{"amount", 7}}, "没有找到这份奖励", {}},
        {"ni_skin_upgrade", {{"skinId", 3}}, "没有找到霓裳", {}},
        {"ni_theme_upgrade",
         {{"themeId", 501}},
         "已经是最高品质",
         {{"skins.owned", Json::list({501})}, {"skins.forms.501", 18}}},
        {"ni_theme_upgrade", {{"themeId", 3}}, "尚未拥有该霓裳", {{"skins.owned", Json::list({3, 501})}}},
        {"pay", {{"productId", 541}, {"orderId", "a"}}, "", {}},
        {"pay", {{"productId", 541}, {"orderId", "b"}}, "今天已经买过啦", {}},
        {"title_set_up",
         {{"titleId", 42103}, {"type", 1}},
         "最多展示8个称号",
         {{"user.guard_value", 9000},
          {"titles.until",
           {{"42001", 0},
            {"42002", 0},
            {"42003", 0},
            {"42005", 0},
            {"42007", 0},
            {"42009", 0},
            {"42010", 0},
            {"42101", 0},
            {"42103", 0}}},
          {"titles.shown", Json::list({42001, 42002, 42003, 42005, 42007, 42009, 42010, 42101})}}},
        {"txz_refresh_task", {{"taskId", 99}}, "今天没有别的任务可换啦", {}},
        {"setInfo", {{"site", "[1,2]"}}, "这桌菜对不上，请重新进入", {}},
        {"upgradeMultiple", {}, "这份奖励已经翻倍过了", {}},
        {"offlineGoldMulti", {}, "这份收益已经领过了", {}},
        {"storeFoodValueBuy", {{"lv", 99}}, "这道菜不用美食值买", {}},
        {"pig_handbook_receive", {{"id", 1}, {"idx", 99}}, "图鉴里没有这一席", {}},
        {"pig_task_reward", {{"id", 99}}, "没有这张订单", {}},
        {"txz_task_list", {}, "新赛季已开启", {{"pass.told", 1}}},
    };
    for (const auto& c : cases) {
        for (const auto& [path, value] : c.accountFields) set(path, value);
        // Taken after the fields are set, since they may change the wallet themselves.
        const Json before = account()["wallet"];
        EXPECT_EQ(refusal(c.link, c.params), c.message) << c.link;
        // Accepted rows may pay or cost something, so their wallet isn't compared.
        if (*c.message) {
            EXPECT_EQ(account()["wallet"], before);
        }
    }
    // The number of claims of a code is shared by all players, so it is kept outside the account.
    // With a million taken, the answer is that none are left, instead of the waiting time that the
    // same code gave in the table.
    server.shared("giftCodes").ensure("taken").set("MANMAN", 1'000'000);
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "MANMAN"}}), "来晚一步，礼包已经领完了");
    // The code that PaysTheShownRewards claims successfully at the usual time must have run out 50
    // days later.
    now += 50 * kDay;
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "早睡早起"}}), "这个礼包码已经过期了");
}

// The game reacts to these codes: it shows another window, sends the request again or closes a page.
TEST_F(ServerPages, RefusalsHaveTheExpectedCodes) {
    account().set("allEvents", true);
    ask("userInfo");
    const Json flower{{"propId", 40001}, {"propNum", 1}, {"toAccid", "2000001"}};
    // Puts a red envelope straight into the server's shared data, so its state can be chosen
    // freely. An empty `takenBy` leaves all shares open, otherwise that player has already taken
    // one diamond.
    const auto envelope = [this](const char* id, int shares, const char* channel, const char* to, const char* takenBy) {
        Json taken = Json::list();
        if (*takenBy) taken.push({{"accid", takenBy}, {"diamonds", 1}, {"time", now / 1000}});
        server.shared("envelope " + std::string(id)) = {{"id", id},           {"sender", "100001"}, {"diamonds", 9},
                                                        {"shares", shares},   {"channel", channel}, {"to", to},
                                                        {"time", now / 1000}, {"taken", taken}};
    };
    // The single share went to someone else, so the envelope is empty.
    envelope("all", 1, "server_1_1", "", "2000001");
    // Two shares, one of them taken by the player. As one is still open, the refusal must come
    // from the player's own earlier share and not from an empty envelope.
    envelope("own", 2, "server_1_1", "", "100001");
    // Still full, but meant for another player, which gives a third code.
    envelope("friend", 1, "friend_0", "2000001", "");
    const struct {
        const char* link;
        Json params;
        // Compared as a number. The texts that belong to refusals are the subject of
        // RefusalsTellTheReason.
        int code;
        std::vector<std::pair<const char*, Json>> accountFields;
    } cases[] = {
        {"sendGift", flower, -1011, {{"gifts.last", now}}},
        {"fight_resurrection", {{"type", 1}}, -6001, {{"wallet.diamonds", 0}}},
        {"devour_resurrection", {{"type", 1}, {"roomId", 3}}, -6001, {{"bag", Json::object()}}},
        {"refreshQianNeng", {{"matchId", "a"}}, -6001, {{"wallet.gold", 0}, {"trial", {{"matchId", "a"}}}}},
        {"skin_lottery_lottery", {{"round", 1}}, -70001, {}},
        {"luck_lottery_lottery", {{"id", 1}, {"round", 1}}, -70001, {}},
        {"treasure_lottery", {{"actId", 1}}, -4001, {}},
        {"treasure_cumulative", {{"actId", 1}}, -4001, {}},
        {"time_shop_index", {{"actId", 1}}, -4001, {}},
        {"cumulative_recharge_page", {{"actId", 1}}, -4001, {}},
        {"activity_store_list", {{"actId", 1}}, -4001, {}},
        {"jlottery", {}, -4001, {}},
        {"zq_task", {}, -4001, {}},
        {"txz_task_list", {}, -4000, {{"pass.told", 1}}},
        {"gift_bag_preview", {{"exchangeCode", "XIAOJU"}}, -4001, {{"giftCodes.had", Json::list({"XIAOJU"})}}},
        {"consume_prop", {{"propId", 45011}, {"propNum", 1}}, -3103, {{"shouts.mutedUntil", now + 60'000}}},
        {"chat_extract", {{"orderId", "none"}}, -3821, {}},
        {"chat_extract", {{"orderId", "all"}}, -3823, {}},
        {"chat_extract", {{"orderId", "own"}}, -3824, {}},
        {"chat_extract", {{"orderId", "friend"}}, -3825, {}},
        {"foodValueDropReward", {}, -10010, {{"farm.jars", 0}}},
        {"big_fight_settle", {{"gear", 0}}, -1002, {}},
        {"carnival_getLogistics", {{"order_id", 1}}, 202, {}},
        {"edenParkSeek", {{"price", 77}}, 409, {}},
    };
    for (const auto& c : cases) {
        // The fields put the account into the state that leads to the code, such as no diamonds
        // for a revival. They aren't taken back, so later rows run with an empty wallet too.
        for (const auto& [path, value] : c.accountFields) set(path, value);
        EXPECT_EQ(ask(c.link, c.params)["code"], c.code) << c.link;
    }
}

// Performs one action after the other and checks by how much the counters in the account rise.
// Tasks are based on these counters, so an action that counts twice or not at all would show wrong
// progress.
TEST_F(ServerPages, CountsWhatTasksAskFor) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 5000).set("gold", 500'000);
    setSkins({1, 501});
    for (const auto& [item, num] : {std::pair{"45023", 100}, {"45024", 10}, {"45025", 5}}) setItem(item, num);
    ask("userInfo");
    // With the skin at form 5, the first upgrade below counts as an advance and the next one as an
    // awakening, so the same request covers both counters.
    account().ensure("skins").set("forms", {{"501", 5}});
    // Plays a match from start to end: it starts one, lets five minutes pass and settles it with
    // the room id from the start. The settlement has to be accepted, since the counters would
    // otherwise stay still for an unrelated reason.
    const auto play = [this](const char* start, const char* settle, Json result, Json mode = Json::object()) {
        const Json match = data(start, std::move(mode));
        now += 5 * 60'000;
        EXPECT_EQ(refusal(settle, result.set("roomId", match["roomId"])), "");
    };
    const struct {
        const char* description;
        std::function<void()> act;
        // Paths in the account with the expected increase. A 0 states that the action must not
        // move this counter.
        std::vector<std::pair<const char*, int>> counters;
    } actions[] = {
        {"an endless match",
         [&] {
             play("fight_start", "settleWJ", {{"len", 900}, {"addedLen", 900}, {"kill", 4}, {"rank", 2}});
         },
         {{"history.matches", 1},
          {"history.paid", 1},
          {"endless.played", 1},
          {"endless.kills", 4},
          {"endless.length", 900}}},
        {"an ad for double rewards",
         [&] {
             ask("endlessSettleCurReward", {{"type", 1}});
         },
         {{"progress.doubled", 1}}},
        {"a survival match",
         [&] {
             play("survival_start", "settleSC", {{"score", 900}, {"addedScore", 900}, {"time", 300}});
         },
         {{"history.matches", 1}, {"history.paid", 1}, {"survival.played", 1}}},
        {"a won melee match",
         [&] {
             play("big_fight_roomId", "big_fight_settle", {{"gear", 0}, {"gameTime", 60}, {"score", 10}});
         },
         {{"history.matches", 1}, {"history.paid", 1}, {"melee.taken", 1}, {"melee.won", 1}}},
        {"a domination match",
         [&] {
             play("more_model_start", "more_model_settle", {{"len", 900}, {"isWin", 0}, {"gameTime", 200}},
                  {{"model", "baping"}});
         },
         {{"history.matches", 1}, {"history.paid", 1}}},
        {"ten blind boxes",
         [&] {
             // One request for ten boxes counts as 10 boxes and as 1 draw of ten.
             ask("manghe_choujiang", {{"themeId", 1001}, {"type", 2}, {"lotType", 1}});
         },
         {{"boxes.drawn", 10}, {"boxes.tens", 1}}},
        {"ten draws in the Eden park",
         [&] {
             ask("edenParkSeek", {{"type", 2}});
         },
         {{"progress.goldDraws", 10}, {"edenPark.shaken", 10}}},
        {"signing in with an ad",
         [&] {
             ask("sign_reward", {{"signt", 2}});
         },
         {{"progress.signedTwice", 1}, {"sign.days", 1}}},
        {"advancing a themed skin",
         [&] {
             ask("ni_theme_upgrade", {{"themeId", 501}});
         },
         {{"progress.advanced", 1}}},
        {"awakening a themed skin",
         [&] {
             // The same request as in the row above, now starting from the form that the first
             // upgrade reached. The two rows have to stay in this order.
             ask("ni_theme_upgrade", {{"themeId", 501}});
         },
         {{"progress.awakened", 1}, {"progress.advanced", 0}}},
        {"following a player",
         [&] {
             ask("attentionTarget", {{"oid", "2000009"}});
         },
         {{"progress.followed", 1}}},
        {"following the same player again",
         [&] {
             // Unfollowing and following again gives no progress, so a task can't be finished with
             // one player over and over.
             ask("cancelAttentionTarget", {{"oid", "2000009"}});
             ask("attentionTarget", {{"oid", "2000009"}});
         },
         {{"progress.followed", 0}}},
        {"a revival for an ad", [&] { ask("zq_task_callback"); }, {{"progress.revivals", 1}}},
        {"spending diamonds",
         [&] {
             ask("refreshQianNeng");
             // The whole rise of 20 is the price of this item, which ChargesTheExpectedDiamonds
             // checks too. The request before it must add nothing to the spent diamonds.
             ask("buy_prop", {{"propId", 45011}, {"propNum", 1}});
         },
         {{"spentDiamonds", 20}}},
    };
    for (const auto& action : actions) {
        SCOPED_TRACE(action.description);
        // A full copy from before the action. Differences are compared rather than totals, because
        // the account carries on from row to row.
        const Json before = account();
        action.act();
        for (const auto& [counter, times] : action.counters)
            EXPECT_EQ(account().at(counter).integer() - before.at(counter).integer(), times) << counter;
    }
}
