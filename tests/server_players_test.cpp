// Tests the server's features that concern players: skins, matches, boards, profiles, friends, chat and the hall. The
// tests send the links that the game sends, and check that the replies agree with what the server changes.
#include "server/Players.h"
#include "tests/server_pages.h"

namespace {
// Prepares a player's record by hand, sends links to the server, and compares the replies with the
// wallet, the bag and the stored account. GoogleTest builds a new fixture object for each test, so
// a test sets up what it needs and then relies on the order of its own requests. Time passes when
// a test changes now, which stands for the server's clock in milliseconds. A request goes through
// data, refusal or ask. An accepted request gives an empty refusal, so several refusals can be
// joined and compared with "". The fieldsOf helpers flatten rows into text, with a space between
// fields and ", " between rows, so that one string checks a whole page.
struct ServerPlayers : ServerPages {};
}  // namespace

// --- Skins, dress and the pet

TEST_F(ServerPlayers, AddsTheBonusesOfActivatedSkinSets) {
    // Owns four of the five skins of theme 2 and three skins of theme 4, so that one theme has
    // more steps due than the other and theme 4 keeps a step that is out of reach.
    setSkins({1, 2, 13, 14, 201, 202, 203});
    const Json sweets{{"themeId", 2}}, snacks{{"themeId", 4}};
    const auto steps = [&](const Json& theme) {
        return fieldsOf(data("skinThemeInfo", theme)["propAdd"], {"need", "actState"});
    };
    EXPECT_EQ(fieldsOf(data("skinThemeInfo", sweets)["skinLab"], {"id", "own"}), "1 1, 2 1, 5 0, 13 1, 14 1");
    // An actState of 2 means due but not activated, 1 activated, and 0 not reached. Three owned
    // skins make the steps for 2 and 3 due, while the step for 4 stays at 0 even after the
    // activation.
    EXPECT_EQ(steps(snacks), "2 2, 3 2, 4 0");
    // Owning the skins is not enough: before the activation no bonus is listed, and the hall shows
    // a tip instead.
    EXPECT_EQ(fieldsOfList("suitAddition", {"additionId"}), "");
    EXPECT_TRUE(data("refresh_hall")["skinTips"]["theme"].flag());
    // One activation covers all steps of the theme that are due. For theme 2 the steps for 2, 3
    // and 4 skins change together.
    for (const Json& theme : {sweets, snacks}) EXPECT_EQ(refusal("activation", theme), "");
    EXPECT_EQ(steps(sweets), "2 1, 3 1, 4 1");
    EXPECT_EQ(steps(snacks), "2 1, 3 1, 4 0");
    EXPECT_EQ(fieldsOfList("suitAddition", {"additionId", "totalAdd"}), "1 30, 2 300, 3 200, 4 200");
    // The first bonus adds up over the themes: 10 from one set and 20 from the other give the
    // total of 30 expected above.
    EXPECT_EQ(fieldsOf(data("suitAddition")["list"][0]["suitList"], {"name", "addition"}), "甜品小镇 10, 夜市小吃 20");
    EXPECT_FALSE(data("refresh_hall")["skinTips"]["theme"].flag());
    EXPECT_EQ(refusal("activation", {{"themeId", 99}}), "没有这个主题");
}

TEST_F(ServerPlayers, UnlocksTheSlotsOfASkinAndKeepsSavedAttributes) {
    setSkins({1, 13});
    // Writes the level of skin 13 straight into the record and joins the keys of its open slots.
    // Row 1 is skin 13, because the list starts with skin 1. The result "12" therefore means that
    // slots 1 and 2 are open.
    const auto slots = [this](int level) {
        account().ensure("skins").ensure("levels").set("13", level);
        std::string open;
        const Json row = data("fight_list")["list"][1];
        for (const auto& [slot, entry] : row["holeEntry"].members()) open += slot;
        return open;
    };
    EXPECT_EQ(slots(1) + " " + slots(2) + " " + slots(3) + " " + slots(10), "1 1 12 1234");
    // C++ does not fix the order of the calls in the sum above, so the last level written is
    // uncertain. This call brings the skin back to level 10, where four slots are open.
    slots(10);
    EXPECT_EQ(fieldsOf(Json::list({data("fight_list")["list"][1]["holeLevel"]}), {"current_level", "max_level"}),
              "4 16");
    const Json first{{"skinId", 13}, {"res", 1}};
    setItem("45025", 1);
    // Saving needs an offer made earlier by upgradeEntry, so a save without one must be refused.
    EXPECT_EQ(refusal("replaceEntry", first), "没有可以保存的属性");
    // Making an offer uses up the single stone at once, whether or not the offer is saved later.
    // The reply holds the present attribute as id and the offered one as upgradeId.
    const Json offer = data("upgradeEntry", first);
    EXPECT_EQ(itemCount(45025), 0);
    EXPECT_EQ(refusal("upgradeEntry", first), "洗练石不足");
    EXPECT_EQ(data("fight_list")["list"][1]["holeEntry"]["1"]["id"], offer["id"]);  // the offer is not saved yet
    data("replaceEntry", first);
    const Json saved = data("fight_list")["list"][1]["holeEntry"]["1"];
    EXPECT_EQ(saved["id"], offer["upgradeId"]);
    EXPECT_EQ(saved["picture"], offer["upgradePicture"]);
    // Skin 2 is not owned, so its first slot counts as locked.
    EXPECT_EQ(refusal("upgradeEntry", {{"skinId", 2}, {"res", 1}}), "解锁后才能洗练");
    for (int ads = 1; ads <= 3; ++ads) {
        EXPECT_EQ(refusal("seeAdExchange"), "");
        EXPECT_EQ(data("holeConf")["dailyNum"], ads);
    }
    EXPECT_EQ(refusal("seeAdExchange"), kUsedUp);
    // The bag was empty before the three ads, so each ad brings 3 stones. The refused fourth one
    // adds nothing.
    EXPECT_EQ(itemCount(45025), 9);
}

TEST_F(ServerPlayers, EvolvesASkinForTheShownPrice) {
    setSkins({1, 13});
    setItem("1013", 1000);
    account().ensure("wallet").set("gold", 1'000'000);
    const Json skin{{"skinId", 13}};
    const auto page = [this] { return rowOf(data("fight_list")["list"], "id", 13); };
    // The gold price depends on the quality of the skin, the price in pieces does not. Both are
    // multiplied by the present level. Going from level 1 to 10 takes 1 + 2 + ... + 9 = 45 times
    // these amounts, which the wallet and the bag filled above must cover.
    const int64_t goldPerLevel = Economy::amount("evolve.gold") * qualityOf(13),
                  piecesPerLevel = Economy::amount("evolve.pieces");
    for (int level = 1; level < 10; ++level) {
        // The page has to be read before the upgrade: its price is compared with what is really
        // taken, and its nextAttr with the curAttr that the skin has afterwards.
        const Json before = page();
        const int64_t gold = wallet("gold"), pieces = itemCount(1013), dress = account()["user"]["dress_val"].integer();
        EXPECT_EQ(before["lv"], level);
        // The reply announces something new only for the step from level 9 to 10, the last one.
        EXPECT_EQ(data("skinUpgrade", skin)["is_new"], level == 9);
        EXPECT_EQ(before["upgradeNeed"]["gold"], goldPerLevel * level);
        EXPECT_EQ(before["upgradeNeed"]["debris"], piecesPerLevel * level);
        EXPECT_EQ(gold - wallet("gold"), goldPerLevel * level);
        EXPECT_EQ(pieces - itemCount(1013), piecesPerLevel * level);
        EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + Economy::amount("evolve.dress"));
        EXPECT_EQ(page()["curAttr"], before["nextAttr"]);
    }
    // At the highest level the page shows a price of 0, yet the upgrade is refused and not given
    // away for nothing.
    EXPECT_EQ(page()["upgradeNeed"]["gold"], 0);
    EXPECT_EQ(refusal("skinUpgrade", skin), "已进化到最高级");
}

TEST_F(ServerPlayers, MakesAdvancesAndAwakensAThemedSkin) {
    account().ensure("wallet").set("gold", 100'000);
    setSkins({1});
    // One piece less than the 60 that the skin costs, to test the limit from both sides. The other
    // two items pay for the later steps: 45023 for the five advances, 45024 for the awakening.
    setItem("1501", 59), setItem("45023", 30), setItem("45024", 3);
    // Requests the page again on each use, since its costs and state change with every step.
    const auto theme = [this] { return data("ni_theme")["list"][0]; };
    EXPECT_EQ(refusal("ni_skin_upgrade", {{"skinId", 501}}), "碎片不足");
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "尚未拥有该霓裳");
    setItem("1501", 60);
    EXPECT_EQ(refusal("ni_skin_upgrade", {{"skinId", 501}}), "");
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "");
    EXPECT_EQ(theme()["own"], 1);
    EXPECT_EQ(fieldsOfList("fight_list", {"id", "isNi"}), "1 0, 501 1");
    int64_t stones = 30, gold = wallet("gold");
    for (int step = 1; step < 6; ++step) {
        // The costs are taken from the page before the step is made, because afterwards the page
        // shows those of the next step. Gold and stones are summed here and compared with the
        // account after the loop.
        stones -= theme()["current"]["cost_jinjie"].integer();
        gold -= theme()["current"]["cost_gold"].integer();
        EXPECT_EQ(refusal("ni_theme_upgrade", {{"themeId", 501}}), "");
    }
    EXPECT_EQ(std::pair(itemCount(45023), wallet("gold")), std::pair(stones, gold));
    // Fixes the sum of the five steps at 25 stones, independently of the costs that the page
    // shows.
    EXPECT_EQ(stones, 30 - 25);
    EXPECT_EQ(theme()["current"]["isJueXing"], 1);
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 502}}), "尚未拥有该霓裳");
    // The same link that advanced the theme now awakens it. It takes the 3 items 45024, and as
    // skin 501 is being worn, the player wears 502 from then on. Before this step 502 was refused.
    EXPECT_EQ(data("ni_theme_upgrade", {{"themeId", 501}})["isFighting"], 1);
    EXPECT_EQ(itemCount(45024), 0);
    EXPECT_EQ(theme()["realId"], 502);
    EXPECT_EQ(data("ni_theme")["fighting"], 502);
    // Awakening does not take the earlier look away: the player can still go back to 501.
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "");
}

TEST_F(ServerPlayers, TakesOffExpiredSkins) {
    account().ensure("user").set("is_new", false);
    setSkins({1, 2001, 10, 2002, 3001});
    // Limits the skin 10, the effect 2002 and the pendant 3001 to one day. Skin 1 and effect 2001
    // have no entry here and so stay for good, which gives the server something to fall back to.
    account().ensure("skins").set("until", {{"10", now + kDay}, {"2002", now + kDay}, {"3001", now + kDay}});
    EXPECT_EQ(refusal("set_skin", {{"skinId", 10}}), "");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 2002}, {"type", 2}}), "");
    EXPECT_EQ(refusal("set_pendant", {{"skinId", 3001}, {"type", 1}}), "");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 11}}), "尚未拥有该皮肤");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 2003}, {"type", 2}}), "尚未拥有该特效");
    EXPECT_EQ(refusal("set_pendant", {{"skinId", 3002}, {"type", 1}}), "尚未拥有该挂件");
    // Joins the worn skin, effect and pendant with the seconds that the skin has left. The request
    // for userInfo comes first in each use, and the pendant is read from the stored account.
    const auto worn = [this] {
        const Json user = ask("userInfo")["data"];
        return user["fightSkin"].text() + " " + data("kill_list")["fighting"].text() + " " +
               account()["skins"]["pendant"].text() + " " + user["expirationTime"].text();
    };
    EXPECT_EQ(fieldsOfList("fight_list", {"id", "expirationTime"}), "1 0, 10 86400");
    EXPECT_EQ(worn(), "10 2002 3001 86400");
    const Json bagItems = data("backpack")["knapsack"];
    // The pages express the limit in different ways: fight_list gives the seconds left, 86400
    // here, while the bag gives the end as a time in seconds, or -1 for an item without a limit.
    EXPECT_EQ(rowOf(bagItems, "id", 10)["limit"].integer(), now / 1000 + 24 * 3600);
    EXPECT_EQ(rowOf(bagItems, "id", 1)["limit"], -1);
    std::string wardrobe;
    for (const char* tab : {"skins", "kill_skins", "pandants", "ni_skins"})
        wardrobe += fieldsOf(data("userinfo_skin_list")[tab], {"id"}) + "; ";
    EXPECT_EQ(wardrobe, "10, 1; 2002, 2001; 3001; ; ");
    // Moves the clock exactly to the limit, so the test also fixes that an item is gone at that
    // very moment and not one step later. The skin and the effect fall back to 1 and 2001, the
    // pendant to 0.
    now += kDay;
    EXPECT_EQ(worn(), "1 2001 0 0");
    EXPECT_EQ(fieldsOfList("fight_list", {"id"}), "1");
    EXPECT_EQ(fieldsOf(data("userinfo_skin_list")["kill_skins"], {"id"}), "2001");
}

TEST_F(ServerPlayers, SellsEffectsAndPendantsForTheListedPrices) {
    setSkins({1});
    account().ensure("wallet").set("gold", 100'000).set("diamonds", 10'000);
    const std::pair<const char*, const char*> lists[] = {{"kill_list", "kill_obtain"},
                                                         {"pendant_list", "pendant_obtain"}};
    for (const auto& [rows, obtain] : lists) {
        const Json items = data(rows)["list"];
        // Counts the unowned rows by unlockType, so that one item of each kind is bought. An owned
        // row ends the condition below before the count is raised. The type is used as an index
        // and has to stay below 4.
        int64_t bought[4]{};
        for (const Json& row : items) {
            const int64_t unlockType = row["unlockType"].integer(), need = row["unlockNeed"].integer();
            if (row["own"] == 1 || bought[unlockType]++) continue;
            SCOPED_TRACE(row["name"].text());
            const Json item{{"skinId", row["id"]}};
            if (unlockType == 3) {
                // Type 3 is paid with pieces. The purchase must fail without them and then succeed
                // with exactly the needed number, which leaves none.
                EXPECT_EQ(refusal(obtain, item), "碎片不足");
                setItem(row["debrisId"].text().c_str(), need);
            }
            const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"),
                          dress = account()["user"]["dress_val"].integer();
            EXPECT_EQ(refusal(obtain, item), "");
            // Type 1 costs diamonds and type 2 gold. Checking both currencies for each item shows
            // that a price is not taken twice or from the wrong one.
            EXPECT_EQ(gold - wallet("gold"), unlockType == 2 ? need : 0);
            EXPECT_EQ(diamonds - wallet("diamonds"), unlockType == 1 ? need : 0);
            EXPECT_EQ(itemCount(int(row["debrisId"].integer())), 0);
            EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + row["dressNum"].integer());
            EXPECT_EQ(rowOf(data(rows)["list"], "id", row["id"])["own"], 1);
            EXPECT_EQ(refusal(obtain, item), "已经拥有啦");
        }
        // The product is above 0 only if at least one item of each type was bought. Without this,
        // a list that lacks a type would pass with that type untested.
        EXPECT_GT(bought[1] * bought[2] * bought[3], 0);
    }
}

TEST_F(ServerPlayers, PaysEachDressLevelOnceAndAgainForAnAd) {
    ask("userInfo");
    // Sets the level without claiming anything, so that levels 2 and 3 are due and level 4 is the
    // first that is not.
    account().ensure("user").set("dress_lv", 3);
    const auto levels = [this] {
        // With the parameter twice, a row tells the plain reward and the one for an ad apart. Only
        // the first three rows are kept, since the list runs beyond level 150.
        Json rewards = data("fashionMain", {{"twice", true}})["rewardList"];
        while (rewards.size() > 3) rewards.erase(int(rewards.size()) - 1);
        return fieldsOf(rewards, {"lv", "state", "commonGet", "adGet"});
    };
    const auto hasReward = [this] { return data("limited_activity_tips")["carnivalSeasonTips"]["4"][0].flag(); };
    EXPECT_EQ(levels(), "2 1 0 0, 3 1 0 0, 4 0 0 0");
    const std::string levelList = fieldsOf(data("fashionMain")["rewardList"], {"lv"});
    // The 56 characters from "59" on cover the rows up to 150 and the first digit of the next.
    // They show that the steps between levels widen after 60 and are uneven near 135.
    EXPECT_EQ(levelList.substr(levelList.find("59"), 56), "59, 60, 70, 80, 90, 100, 110, 120, 130, 135, 140, 150, 1");
    // Without the parameter twice the same levels have other codes: 2 for a reward that can be
    // claimed and 1 for a level not reached yet.
    EXPECT_EQ(fieldsOf(data("fashionMain")["rewardList"], {"lv", "state"}).substr(0, 13), "2 2, 3 2, 4 1");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), pieces = itemCount(1213);
    EXPECT_TRUE(hasReward());
    for (int level : {2, 3})
        for (int forAd : {0, 1}) {
            // The plain reward and the one for an ad are claimed apart, and a repeated claim of
            // either is refused with the same text as a level that is not reached.
            EXPECT_EQ(refusal("dress_up_reward", {{"lv", level}, {"type", forAd}}), "");
            EXPECT_EQ(refusal("dress_up_reward", {{"lv", level}, {"type", forAd}}), kNotDue);
        }
    EXPECT_EQ(refusal("dress_up_reward", {{"lv", 4}}), kNotDue);
    EXPECT_FALSE(hasReward());
    EXPECT_EQ(levels(), "2 1 1 1, 3 1 1 1, 4 0 0 0");
    // For each level the ad pays the plain amount once more, hence the factor 2 for the gold and
    // the diamonds of both levels. The red dot goes out only when the four rewards are taken.
    EXPECT_EQ(wallet("gold"), gold + 2 * (500 + 800));
    EXPECT_EQ(wallet("diamonds"), diamonds + 2 * (5 + 8));
    EXPECT_EQ(itemCount(1213), pieces + 10);
}

TEST_F(ServerPlayers, CountsOnlyOwnedItemsOnTheDressPage) {
    setSkins({1, 2, 2001, 3001});
    const Json page = data("fashionMain");
    // The value counts what the player owns: 90 for the skins 1 and 2 together, 40 for effect 2001
    // and 60 for pendant 3001. The total below it covers far more than the owned items.
    EXPECT_EQ(fieldsOf(Json::list({page}), {"skinOwnDre", "killOwnDre", "pendantOwnDre"}), "90 40 60");
    EXPECT_GT(page["skinTotalDre"].integer(), 1000);
}

TEST_F(ServerPlayers, GivesFramesAndAvatarsForAchievements) {
    account().ensure("history").set("matches", 200).set("days", 60);
    int64_t gained = 0;
    // Shortens the ids to their last two digits and also adds up the dress values of the owned
    // rows, which the check of the player's dress value needs below.
    const auto owned = [&](const char* link) {
        std::string ids;
        const Json items = data(link)["list"];
        for (const Json& item : items)
            if (item["owned"] == 1) {
                ids += std::to_string(item["id"].integer() % 100) + " ";
                gained += item["dressNum"].integer();
            }
        return ids;
    };
    // Must be read before the two lists are requested. The player gets the frames and avatars with
    // these requests, and the dress value rises by what they are worth.
    const int64_t dress = account()["user"]["dress_val"].integer();
    EXPECT_EQ(owned("headBoxList"), "0 1 2 3 7 11 ");
    EXPECT_EQ(owned("head_portrait_list"), "1 2 3 4 6 8 9 11 12 ");
    EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + gained);
    EXPECT_EQ(refusal("setHeadBox", {{"propId", 41011}}), "");
    EXPECT_EQ(refusal("setHeadBox", {{"propId", 41012}}), "还没有获得这个头像框");
    EXPECT_EQ(ask("userInfo")["data"]["picFrameId"], 41011);
}

TEST_F(ServerPlayers, FeedsThePetAndPaysEachLevelTwice) {
    // Fixes the number of each food, so that the growth and the later rewards can be counted
    // exactly. Food 45020 starts at 0 because the level rewards are paid in it.
    setItem("45019", 4), setItem("45020", 0), setItem("45021", 2), setItem("45022", 0);
    const auto pet = [](const Json& reply) {
        return reply["snakeInfo"]["lv"].text() + " " + reply["snakeInfo"]["len"].text();
    };
    EXPECT_EQ(pet(data("snake_feed_index")), "1 40");
    // Three portions of 45019 add 120, so one adds 40, and the pet grows from 40 to 160.
    EXPECT_EQ(pet(data("snake_feed_feed", {{"id", 45019}, {"num", 3}})), "2 160");
    EXPECT_EQ(itemCount(45019), 1);
    EXPECT_EQ(refusal("snake_feed_feed", {{"id", 45019}, {"num", 2}}), "食物不够了");
    // Type 1 feeds everything that is left: one 45019 for 40 and two 45021 for 200 each, so 160 +
    // 40 + 400 = 600. A second try finds nothing to feed.
    EXPECT_EQ(pet(data("snake_feed_feed", {{"type", 1}})), "3 600");
    EXPECT_EQ(refusal("snake_feed_feed", {{"type", 1}}), "食物不够了");
    const auto levels = [this] {
        Json rewards = data("snake_feed_lv_reward_list")["lvRewards"];
        while (rewards.size() > 3) rewards.erase(int(rewards.size()) - 1);
        // A status of -1 means that the level is not reached, 0 that the reward can be claimed,
        // and 1 that it is taken. The plain and the big reward have a status of their own.
        return fieldsOf(rewards, {"lv", "rewardStatus", "bigRewardStatus"});
    };
    EXPECT_EQ(levels(), "2 0 0, 3 0 0, 4 -1 -1");
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 0}}), "");
    // Type 0 takes the plain reward, type 1 the big one and type 2 both at once. Level 3 is
    // therefore finished by this call, while level 2 still has its big reward open and keeps the
    // tip in the hall on.
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 3}, {"type", 2}}), "");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 4}, {"type", 2}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(levels(), "2 1 0, 3 1 1, 4 -1 -1");
    EXPECT_EQ(data("refresh_hall")["snake_feed"]["tips"], 1);
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 1}}), "");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 1}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(data("refresh_hall")["snake_feed"]["tips"], 0);
    EXPECT_EQ(wallet("gold"), gold + 200 + 200);
    // The four claimed rewards bring five portions of 45020 in all, besides 400 gold.
    EXPECT_EQ(itemCount(45020), 2 + 2 + 1);
    for (int ads = 1; ads <= 3; ++ads) EXPECT_EQ(data("snake_feed_video_food")["videoTimes"], ads);
    EXPECT_EQ(refusal("snake_feed_video_food"), kUsedUp);
    EXPECT_EQ(data("snake_feed_food_access")["list"][0]["times"], 3);
}

TEST_F(ServerPlayers, ChangesThePetsLookAsItGrows) {
    std::string looks;
    // The lengths are chosen so that the five stages appear: the first three samples are stage 1,
    // the others stages 2 to 5. At each new stage the skin changes too, from 1 to 2, 10, 13 and
    // 224. The experience shown stays below the amount that the level needs.
    for (const int metres : {0, 1, 6, 50, 200, 700, 2000}) {
        account().ensure("soulSnake").set("metres", metres).set("more", 40);
        looks += fieldsOf(Json::list({data("snake_feed_index")["snakeInfo"]}),
                          {"lv", "curExp", "expValue", "skinId", "stage"}) +
                 ", ";
    }
    EXPECT_EQ(looks,
              "1 10 40 1 1, 1 35 40 1 1, 3 58 84 1 1, 10 108 238 2 2, 21 30 480 10 3, 39 524 876 13 4, "
              "67 180 1492 224 5, ");
}

// --- Matches

TEST_F(ServerPlayers, PaysMatchesByLengthWithDailyLimits) {
    ask("userInfo");
    // Fixes the worn skin and clears the steps, so that the expected amounts do not depend on what
    // the player happens to wear.
    account().ensure("skins").set("worn", 1).set("steps", Json::object());
    // Plays one match and returns what it added: gold, diamonds and item 64. The values are
    // differences, so matches can follow each other without a reset.
    const auto endless = [this](int length) {
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), coins = itemCount(64);
        playEndless(length, 0);
        return std::to_string(wallet("gold") - gold) + " " + std::to_string(wallet("diamonds") - diamonds) + " " +
               std::to_string(itemCount(64) - coins);
    };
    // Short matches bring about a quarter of the length in gold: 25 for 100 and 250 for 999.
    // Growth slows down afterwards, so that 30000 brings no more than 806.
    EXPECT_EQ(endless(100) + ", " + endless(999) + ", " + endless(2000) + ", " + endless(30'000),
              "25 0 2, 250 0 2, 504 2 2, 806 3 2");
    account().set("familyId", "1");  // a family adds to the gold and gives more coins
    EXPECT_EQ(endless(2000), "569 2 20");
    // From ten paid matches on, the coins stop while gold and diamonds go on: the same match now
    // gives 569 2 0 in place of 569 2 20.
    account().ensure("history").set("paid", 10);
    EXPECT_EQ(endless(2000), "569 2 0");
    account().ensure("history").set("paid", 50);  // the limit for one day
    EXPECT_EQ(endless(2000), "0 0 0");
    const int64_t gold = wallet("gold");
    ask("survival_start");
    // The clock moves by as much as the result claims, here 10 minutes for a time of 600 seconds.
    // The two matches below do the same with 60 and 200 seconds.
    now += 10 * 60'000;
    // The limit of the endless matches holds for the other modes as well. Survival still accepts
    // the result and marks it with no_reward, while the melee and the domination refuse theirs.
    EXPECT_TRUE(data("settleSC", {{"score", 2000}, {"time", 600}})["cur_reward"]["no_reward"].flag());
    ask("big_fight_roomId", {{"aiNum", 9}});
    now += 60'000;
    EXPECT_EQ(refusal("big_fight_settle",
                      {{"roomId", account()["melee"]["rooms"]}, {"gear", 0}, {"gameTime", 60}, {"score", 10}}),
              "今日奖励次数已达上限");
    ask("more_model_start", {{"model", "baping"}});
    now += 200'000;
    EXPECT_EQ(refusal("more_model_settle", {{"len", 9000}, {"kill", 20}, {"isWin", 1}, {"gameTime", 200}}),
              "今日奖励次数已达上限");
    EXPECT_EQ(wallet("gold"), gold);
}

TEST_F(ServerPlayers, DoublesTheRewardOfAnEndlessMatch) {
    ask("userInfo");
    std::string doubled, mysteries;
    for (int match = 1; match <= 6; ++match) {
        ask("fight_start");
        now += 10 * 60'000;
        const Json result = data("settleWJ", {{"len", 2000 + match}, {"kill", 1}, {"rank", 2}});
        // The wallet is read after the match has paid its own reward, so the differences below are
        // just what the ad adds. The ad adds the plain gold once more, but its reply shows the
        // doubled sum.
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        const Json doubledResult = data("endlessSettleCurReward", {{"type", 1}});
        EXPECT_EQ(wallet("gold") - gold, result["cur_reward"]["nggold"].integer());
        EXPECT_EQ(doubledResult["nggold"].integer(), 2 * result["cur_reward"]["nggold"].integer());
        doubled += std::to_string(wallet("diamonds") - diamonds) + " ";
        mysteries += refusal("snake_feed_endless_reward", {{"type", 0}}).empty() ? "!" : ".";
    }
    // The fifth ad brings 8 diamonds and the others 2. The mystery reward works with a step of
    // three: it is refused after two matches and given after the third and the sixth.
    EXPECT_EQ(doubled, "2 2 2 2 8 2 ");
    EXPECT_EQ(mysteries, "..!..!");
    const Json record = data("endless_pattern");
    // The longest match is the sixth, with 2000 + 6. Rank 2 counts neither as a first nor as a
    // third place.
    EXPECT_EQ(fieldsOf(Json::list({record}), {"totalPlay", "oneTimes", "threeTimes", "maxLen", "maxKill"}),
              "6 0 0 2006 1");
}

// The results suggest a family to players who have none.
TEST_F(ServerPlayers, TellsInTheResultsWhetherThePlayerHasAFamily) {
    ask("userInfo");
    for (const char* family : {"", "1"}) {
        account().set("familyId", family);
        EXPECT_EQ(playEndless(900, 1)["data"]["family_rewards"]["joined"], *family != 0);
    }
}

TEST_F(ServerPlayers, PaysTheChestsForTheLengthOfADay) {
    EXPECT_EQ(data("refresh_hall")["endlessDailyReward"], 0);
    // A length of 3500 reaches the chests for 1000 and 3000 and leaves the other three closed, so
    // the page shows both states.
    playEndless(3500, 1);
    EXPECT_EQ(data("refresh_hall")["endlessDailyReward"], 1);
    const auto chests = [this] {
        return fieldsOfList("endless_daily_list139", {"num", "status", "commonGet", "adGet"});
    };
    EXPECT_EQ(chests(), "1000 1 0 0, 3000 1 0 0, 6000 0 0 0, 10000 0 0 0, 20000 0 0 0");
    const Json &first = Economy::at("lengthChests.endless.0"), &second = Economy::at("lengthChests.endless.1");
    // Works out the wallet before claiming. The first chest is opened once. The second is opened
    // plain and for an ad, which pays its gold twice and adds the diamonds listed in its advert.
    const int64_t gold = wallet("gold") + first["gold"].integer() + 2 * second["gold"].integer(),
                  diamonds = wallet("diamonds") + goodsIn(second["advert"].text()).diamonds;
    const auto claim = [this](int num, int type) {
        return refusal("endless_daily_reward139", {{"num", num}, {"type", type}});
    };
    EXPECT_EQ(claim(1000, 0) + claim(3000, 0) + claim(3000, 1), "");
    // The two errors differ: a chest that was opened is already taken, while one for a greater
    // length is not reached yet.
    EXPECT_EQ(claim(1000, 0), kTaken);
    EXPECT_EQ(claim(6000, 0), "还未达到领取条件");
    EXPECT_EQ(chests(), "1000 1 1 0, 3000 1 1 1, 6000 0 0 0, 10000 0 0 0, 20000 0 0 0");
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(wallet("diamonds"), diamonds);
    ask("survival_start");
    now += 10 * 60'000;
    // Survival has a total and chests of its own. A score of 700 opens the one for 500, and the
    // 3500 of the endless match does not count here.
    ask("settleSC", {{"score", 700}, {"addedScore", 700}});
    EXPECT_EQ(fieldsOfList("survive_daily_list", {"num", "status"}), "500 1, 1500 0, 3000 0, 6000 0");
    now += kDay;
    EXPECT_EQ(data("endless_daily_list139")["today_total"], 0);
}

TEST_F(ServerPlayers, AcceptsAResultAfterTheClockWasSetBack) {
    ask("userInfo");
    ask("fight_start");
    now -= kDay;
    server.steadyNow();  // notes that the clock has been set back, as frequent calls would
    // By the wall clock the match now ends almost a day before it began. The result can only be
    // accepted if the server measures the match with its steady time.
    now += 10 * 60'000;
    ask("settleWJ", {{"len", 3000}, {"addedLen", 3000}, {"kill", 3}, {"rank", 1}});
    EXPECT_EQ(data("total_rank")["max_len"], 3000);
}

TEST_F(ServerPlayers, PaysMoreForEachFourthSurvivalMatch) {
    account().ensure("skins").set("worn", 1);
    std::string adRewards;
    const int64_t tickets = itemCount(45002);
    for (int match = 1; match <= 4; ++match) {
        ask("survival_start");
        now += 10 * 60'000;
        // Diamonds are read before the result is sent and gold again after it. The first number in
        // adRewards is thus the gold of the ad as a multiple of the match's gold, and the second
        // is the diamonds of match and ad together.
        const int64_t before = wallet("gold"), diamonds = wallet("diamonds");
        const Json result =
            data("settleSC", {{"score", 800 + match}, {"addedScore", 800 + match}, {"time", 600}, {"kill", 2}});
        const int64_t gold = wallet("gold");
        EXPECT_EQ(gold - before, result["cur_reward"]["gold"].integer());
        // Has to stop the test if it fails, since the amount is the divisor below.
        ASSERT_GE(gold - before, 200);
        data("surviveSettleCurReward", {{"type", 1}});
        adRewards += std::to_string((wallet("gold") - gold) / (gold - before)) + "/" +
                     std::to_string(wallet("diamonds") - diamonds) + " ";
    }
    // The ads of the first three matches pay the gold once more and leave one diamond. The fourth
    // pays it twice more, so three times in all, and brings no diamond.
    EXPECT_EQ(adRewards, "1/1 1/1 1/1 2/0 ");
    EXPECT_EQ(itemCount(45002), tickets + 1);
    EXPECT_EQ(fieldsOf(Json::list({data("survival_pattern")}), {"totalPlay", "maxScore", "maxKill"}), "4 804 2");
}

TEST_F(ServerPlayers, PaysAWonDominationAndRanksIt) {
    ask("more_model_start", {{"model", "baping"}});
    now += 200'000;
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    const Json won = data("more_model_settle", {{"len", 9000}, {"kill", 20}, {"isWin", 1}, {"gameTime", 200}});
    EXPECT_EQ(won["extraDiamond"], 5);
    EXPECT_EQ(wallet("gold"), gold + 500);
    ask("more_model_adSettle");
    EXPECT_EQ(wallet("gold"), gold + 2 * 500);
    // The match and the ad give one diamond each. The 5 extra diamonds of the win come once and
    // are not doubled by the ad, unlike the 500 gold.
    EXPECT_EQ(wallet("diamonds"), diamonds + 1 + 1 + 5);
    const Json board = data("baping_fight_rankInfo", {{"model", "baping"}, {"type", "daily"}});
    // Places start at 1 and rows at 0, so the player's row lies one before the place.
    const Json own = board["rank"][int(board["cur_rank"].integer()) - 1];
    EXPECT_EQ(own["accid"], "100001");
    EXPECT_EQ(own["gameTime"], 200);
    // Each model has its own board. A win in one leaves the player without a place in the other,
    // where the place is below 1.
    EXPECT_LT(data("baping_fight_rankInfo", {{"model", "pipeline"}, {"type", "daily"}})["cur_rank"].integer(), 1);
}

TEST_F(ServerPlayers, UnlocksTheNextMeleeAfterAWin) {
    const auto gears = [this] {
        return fieldsOf(data("big_fight_activityInfo")["activityInfo"], {"unlock", "bestScore"});
    };
    EXPECT_EQ(gears(), "true 68, false 122, false 196");
    std::string revivals;
    // Asks for the number of revivals in each of the three gears: 5 in the first and 6 in the
    // others.
    for (int gear : {0, 1, 2}) revivals += data("big_fight_resurrection_popup", {{"gear", gear}})["times"].text();
    EXPECT_EQ(revivals, "566");
    const Json room = data("big_fight_roomId", {{"aiNum", 9}});
    EXPECT_EQ(room["aiIds"].size(), 9u);
    now += 60'000;
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    // The time of 60 seconds beats the record of 68 that the first gear shows above, so this one
    // result checks the reward, the new record and the unlocking of the next gear.
    const Json won{{"roomId", room["roomId"]}, {"gear", 0}, {"gameTime", 60}, {"score", 10}};
    EXPECT_EQ(refusal("big_fight_settle", won), "");
    EXPECT_EQ(refusal("big_fight_adSettle", won), "");
    EXPECT_EQ(wallet("gold"), gold + 2 * 300);
    EXPECT_EQ(wallet("diamonds"), diamonds + 1 + 2);
    // The win replaces the record of gear 0 and unlocks gear 1. Gear 2 stays locked, because it
    // needs a win in gear 1.
    EXPECT_EQ(gears(), "true 60, true 122, false 196");
    const Json records = data("big_fight_activityInfo")["activityInfo"];
    EXPECT_EQ(records[0]["nickname"], account()["user"]["nickname"]);
    EXPECT_NE(records[1]["nickname"], account()["user"]["nickname"]);
    // The result and its ad count as one rewarded match.
    EXPECT_EQ(data("big_fight_activityInfo")["rewardNum"], 1);
}

TEST_F(ServerPlayers, UnlocksClassicStagesInOrderAndPaysThemOnce) {
    account().ensure("wallet").set("diamonds", 10'000);
    const auto power = [this] { return data("classic_index")["power"]["power"].integer(); };
    const int64_t full = power();
    EXPECT_EQ(refusal("classic_start", {{"stage", 2}}), "先通过前一关吧");
    const Json begun = data("classic_start", {{"stage", 1}});
    EXPECT_EQ(begun["curPower"].integer(), full - 5);
    // Builds the parameters of a result for the match begun above. Its gameId has to be sent with
    // both the reward and the final result.
    const auto run = [&](int score) { return Json{{"gameId", begun["gameId"]}, {"stage", 1}, {"score", score}}; };
    now += 5 * 60'000;
    // Stage 1 is passed with 10 points, so 9 must fail and 10 succeed. The reward is paid during
    // the match, before the result is settled.
    EXPECT_EQ(refusal("classic_stage_reward", run(9)), "分数还不够");
    const int64_t gold = wallet("gold"), chests = itemCount(44023);
    EXPECT_EQ(refusal("classic_stage_reward", run(10)), "");
    EXPECT_EQ(refusal("classic_stage_reward", run(10)), "首通奖励已领取");
    // Writes the gains in the form of the reward text, as pairs of item and number, where item 6
    // is gold. The text that the game showed at the start must equal what was paid.
    EXPECT_EQ("6," + std::to_string(wallet("gold") - gold) + ";44023," + std::to_string(itemCount(44023) - chests),
              begun["stage"]["reward"].text());
    const Json ended = data("classic_settle", run(40))["info"];
    EXPECT_TRUE(ended["isNew"].flag());
    const Json board = data("classic_rank", {{"stage", 1}})["list"];
    EXPECT_EQ(board[int(ended["rank"].integer()) - 1]["accid"], "100001");
    EXPECT_EQ(board[int(ended["rank"].integer()) - 1]["score"], 40);
    const Json stages = data("classic_index")["stages"];
    // A stage has the status 2 when passed, 1 when open and 0 when locked. Passing stage 1 opens
    // the second but not the third.
    EXPECT_EQ(stages["1"]["status"].text() + stages["2"]["status"].text() + stages["3"]["status"].text(), "210");
    EXPECT_EQ(stages["1"]["score"], 40);
    EXPECT_EQ(data("barrier_rank")["stage"], 1);
    // How much a dead snake lacks to the next place, or to the board.
    const auto missingScore = [&](int64_t score, const char* accid = "100001") {
        // Asks what a snake that died with this score would still need. The reply's type tells the
        // case: 1 for a score not above the own record, 2 for a player below the board, 3 for a
        // place within reach, and 4 for the lead.
        return ask("classic_revive_info", {{"stage", 1}, {"score", score}}, accid)["data"]["descInfo"];
    };
    const int64_t first = board[0]["score"].integer();
    // Counts the rows that share the highest score, starting with the first row. A player who ties
    // with them needs one point more to pass them together, so the reply names this number as
    // before.
    int sharingFirstPlace = 1;
    while (board[sharingFirstPlace]["score"] == first) ++sharingFirstPlace;
    EXPECT_EQ(missingScore(first), (Json{{"type", 3}, {"score", 1}, {"before", sharingFirstPlace}}));
    EXPECT_EQ(missingScore(first + 1)["type"], 4);
    EXPECT_EQ(missingScore(40)["type"], 1);
    // The second player has no record yet, and the board ends with row 99. To pass a last score of
    // S with 5 points takes S - 5 + 1, which is S - 4.
    EXPECT_EQ(missingScore(5, "100002"), (Json{{"type", 2}, {"score", board[99]["score"].integer() - 4}}));

    now += 115 * 60'000;  // one point of stamina comes back each hour
    // With the 5 minutes that passed during the match, these 115 make two full hours, so two of
    // the five points are back.
    EXPECT_EQ(power(), full - 5 + 2);
    EXPECT_EQ(refusal("classic_buy_power") + refusal("classic_buy_power") + refusal("classic_buy_power"), "");
    EXPECT_EQ(refusal("classic_buy_power"), kUsedUp);
    // Three purchases add 20 points each, even beyond the full amount. Their price doubles each
    // time, from 40 to 80 and 160 diamonds, which makes the 280 used below.
    EXPECT_EQ(power(), full - 3 + 3 * 20);
    EXPECT_EQ(wallet("diamonds"), 10'000 - 40 - 80 - 160);

    EXPECT_EQ(refusal("classic_set_skin", {{"skinId", 50007}}), "尚未拥有该皮肤");
    EXPECT_EQ(refusal("classic_buy", {{"skinId", 50007}}), "");
    EXPECT_EQ(refusal("classic_buy", {{"skinId", 50007}}), "已拥有该皮肤");
    EXPECT_EQ(refusal("classic_set_skin", {{"skinId", 50007}}), "");
    EXPECT_EQ(wallet("diamonds"), 10'000 - 280 - 2250);
    // The skin bought above is the third row, owned and worn. The first row is owned from the
    // start.
    EXPECT_EQ(fieldsOfList("classic_shop_list", {"state", "fighting"}), "1 false, 0 false, 1 true, 0 false");
}

TEST_F(ServerPlayers, ChargesTheShownPriceForRevivals) {
    // Lists for each mode the links and the expected payments, as diamonds/cards, with "!" where
    // the server refuses. Diamonds and cards are used in turn. In the first mode the third revival
    // is the last, while survival allows the seven that are tried.
    const struct {
        const char *start, *window, *revive, *costs;
    } modes[] = {
        {"fight_start", "fight_resurrection_popup", "fight_resurrection", "10/0 0/1 20/0 !"},
        {"survival_start", "survival_resurrection_popup", "survive_resurrection", "10/0 0/1 20/0 0/1 40/0 0/2 60/0 "},
        {"more_model_start", "more_model_resurrection_popup", "more_model_resurrection", "10/0 0/1 20/0 0/1 40/0 !"},
        {"big_fight_roomId", "big_fight_resurrection_popup", "big_fight_resurrection", "10/0 0/1 20/0 0/1 40/0 !"},
    };
    account().ensure("wallet").set("diamonds", 1000);
    setItem("45001", 100);
    for (const auto& mode : modes) {
        ask(mode.start);
        std::string costs;
        for (int i = 0; i < 7 && !costs.ends_with('!'); ++i) {
            // The price has to be read before each revival, since it rises with use. Both ways of
            // paying have their own price: in survival the diamonds go from 10 to 20, 40 and 60,
            // and the cards from 1 to 2 at the third use.
            const Json price = data(mode.window);
            const int64_t diamonds = wallet("diamonds"), cards = itemCount(45001);
            const std::string reason = refusal(mode.revive, {{"type", i % 2 ? 0 : 1}});
            if (reason.empty()) {
                EXPECT_EQ(i % 2 ? cards - itemCount(45001) : diamonds - wallet("diamonds"),
                          price[i % 2 ? "propNum" : "spend"].integer());
                costs += std::to_string(diamonds - wallet("diamonds")) + "/" +
                         std::to_string(cards - itemCount(45001)) + " ";
            } else {
                EXPECT_EQ(reason, "本局复活次数已用完");
                costs += "!";
            }
        }
        EXPECT_EQ(costs, mode.costs) << mode.revive;
    }
}

TEST_F(ServerPlayers, ChargesOneMoreCardForEachRevivalInTheBlackHole) {
    account().ensure("wallet").set("diamonds", 1000);
    // Gives a card with a time limit besides the three plain ones. The first revival takes this
    // card, and so costs none of the others.
    account().set("timedItems", Json::list({{{"id", 45047}, {"num", 1}, {"limit", (now + kDay) / 1000}}}));
    setItem("45001", 3);
    const Json room{{"type", 1}, {"roomId", 3}};
    std::string shownCosts, paid;
    for (int i = 0; i < 5; ++i) {
        shownCosts += data("devour_resurrection_popup", room)["cardCost"].text() + " ";
        const int64_t diamonds = wallet("diamonds"), cards = itemCount(45001);
        const Json reply = data("devour_resurrection", room);
        EXPECT_EQ(reply["diamond"].integer(), diamonds - wallet("diamonds"));
        paid += std::to_string(cards - itemCount(45001)) + "/" + std::to_string(diamonds - wallet("diamonds")) + " ";
    }
    EXPECT_EQ(shownCosts, "1 2 3 4 5 ");
    // The costs rise from 1 to 5 cards, and each missing card costs 10 diamonds. The limited card
    // pays the first, two plain cards the second. The third needs 3, finds one and takes 20
    // diamonds for the other two. The last two are paid with 40 and 50 diamonds.
    EXPECT_EQ(paid, "0/0 2/0 1/20 0/40 0/50 ");
    EXPECT_EQ(refusal("devour_resurrection", room), "本局付费复活次数已用完");
}

TEST_F(ServerPlayers, PaysTheTasksOfTheBlackHoleOnce) {
    ask("devour_info");
    // Sets one task as done, one as unfinished and one as done but left unclaimed. The field
    // receive shows 1 for a reward that can be taken, 0 for an unfinished task and 2 after the
    // claim.
    account().ensure("blackHole").set("tasks", {{"kills", 25}, {"matches", 9}, {"together", 1}});
    const auto tasks = [this] { return fieldsOf(data("devour_info")["taskList"], {"done", "receive"}); };
    EXPECT_EQ(tasks(), "25 1, 9 0, 1 1");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    EXPECT_EQ(refusal("devour_task_receive", {{"taskId", 1}}), "");
    // A claimed task, an unfinished one and an id that does not exist are refused with the same
    // text.
    for (int id : {1, 2, 4}) EXPECT_EQ(refusal("devour_task_receive", {{"taskId", id}}), "任务还没有完成");
    EXPECT_EQ(wallet("gold"), gold + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 20);
    EXPECT_EQ(tasks(), "25 2, 9 0, 1 1");
    account().ensure("blackHole").set("stars", 10).set("escape", {{"lost", 3}, {"forLeaving", 2}, {"told", false}});
    // The two losses are shown apart. The ad gives back the 2 stars lost for leaving and not the
    // other 3, so 10 stars become 12, and it works once.
    EXPECT_EQ(fieldsOf(data("blackHoleEscapeSettle"), {"runStar", "addStar"}), "-2 -3");
    EXPECT_EQ(refusal("seeAdRunPunishment"), "");
    EXPECT_EQ(account()["blackHole"]["stars"], 12);
    EXPECT_EQ(refusal("seeAdRunPunishment"), "没有可以恢复的积分");
}

TEST_F(ServerPlayers, ChargesGoldAndThenDiamondsForOtherPotentials) {
    account().ensure("history").set("matches", 6);
    const Json offer = data("endlessSkinShiyong");
    EXPECT_GT(offer["trialSkinId"].integer(), 0);
    // The wallet holds just enough for three changes: 100 and 300 gold, then 10 diamonds. The
    // fourth try fails for lack of diamonds, which also shows that the price no longer falls back
    // to gold.
    account().ensure("wallet").set("gold", 400).set("diamonds", 10);
    std::string costs;
    for (int i = 0; i < 3; ++i) {
        const Json next = data("refreshQianNeng", {{"matchId", offer["matchId"]}});
        costs += next["costGold"].text() + "/" + next["costDiamonds"].text() + " ";
    }
    EXPECT_EQ(costs, "100/0 300/0 0/10 ");
    EXPECT_EQ(wallet("gold") + wallet("diamonds"), 0);
    EXPECT_EQ(refusal("refreshQianNeng", {{"matchId", offer["matchId"]}}), kTooFewDiamonds);
    // The match is checked before the wallet. An unknown matchId gives its own error even though
    // the player could not pay either.
    EXPECT_EQ(refusal("refreshQianNeng", {{"matchId", "another"}}), "本次试用已失效");
}

// --- Boards and tiers

TEST_F(ServerPlayers, RanksTheHighestValueFirst) {
    // Names for each board the fields that hold its rows and the player's place, as the links do
    // not agree on them, and the path of the value in the account that decides the order.
    const struct {
        const char *link, *rows, *place, *record;
    } boards[] = {{"team_national_rank", "rank_list", "current_rank", "rank.stars"},
                  {"devour_fight_rankInfo", "rank", "cur_rank", "blackHole.stars"},
                  {"rank_snake_feed", "rank", "cur_rank", "soulSnake.metres"},
                  {"dress_up_rank", "rank_list", "current_rank", "user.dress_val"}};
    for (const auto& board : boards) {
        SCOPED_TRACE(board.link);
        const Json before = data(board.link)[board.rows];
        set(board.record, 10'000'000);
        const Json page = data(board.link);
        EXPECT_EQ(page[board.place], 1);
        EXPECT_EQ(page[board.rows][0]["accid"], "100001");
        // The former first row must move to the second place. This shows that the player was
        // inserted and did not replace someone.
        EXPECT_EQ(page[board.rows][1]["accid"], before[0]["accid"]);
        EXPECT_EQ(page[board.rows][1]["rank"], 2);
    }
    EXPECT_EQ(data("dress_up_rank")["dress_val"], 10'000'000);
}

TEST_F(ServerPlayers, ShowsTheSameValuesInThePlayersRowAndSummary) {
    ask("userInfo");
    account().ensure("rank").set("stars", 145);
    account().ensure("blackHole").set("stars", 150);
    account().ensure("soulSnake").set("metres", 1900);
    for (const auto& [board, value] :
         {std::pair{"endless", 14'000}, {"charm", 50'000}, {"guard", 40'000}, {"survival", 5000}})
        addScore(account(), board, value, now);
    // The melee board stores a value that speedOf makes from the time, because boards put the
    // highest value first. The page has to turn it back into the 80 seconds that are expected
    // below.
    addScore(account(), "melee1", speedOf(80), now);
    // The player's own place appears twice on a page, in a row and in the summary, and the field
    // names may differ. Each entry gives both sets of fields and one expected text for the two.
    const struct {
        const char* link;
        Json params;
        const char *rows, *place;
        std::initializer_list<const char*> summaryFields, rowFields;
        const char* expected;
    } boards[] = {
        {"total_rank", {}, "rank", "cur_rank", {"max_len"}, {"len"}, "14000"},
        {"meili_shouhu_rank", {{"list_type", 1}}, "rank", "cur_rank", {"max_val"}, {"val"}, "50060"},
        {"meili_shouhu_rank",
         {{"list_type", 2}, {"rank_type", "weekly"}},
         "rank",
         "cur_rank",
         {"max_val"},
         {"val"},
         "40000"},
        {"meili_shouhu_rank",
         {{"list_type", 3}, {"rank_type", "daily"}},
         "rank",
         "cur_rank",
         {"max_val"},
         {"val"},
         "5000"},
        {"big_fight_rankInfo",
         {{"gear", 1}, {"type", "daily"}},
         "rank",
         "cur_rank",
         {"cur_gameTime"},
         {"gameTime"},
         "80"},
        {"team_national_rank",
         {},
         "rank_list",
         "current_rank",
         {"dan_id", "dan_star"},
         {"dan_id", "dan_star"},
         "30125 37"},
        {"devour_fight_rankInfo",
         {},
         "rank",
         "cur_rank",
         {"cur_rankName", "cur_star"},
         {"rankName", "star"},
         "神龙Ⅰ 68"},
        {"rank_snake_feed", {}, "rank", "cur_rank", {"curSnakeInfo.lv"}, {"snakeInfo.lv"}, "65"},
    };
    for (const auto& board : boards) {
        SCOPED_TRACE(board.link);
        const Json page = data(board.link, board.params);
        const int place = int(page[board.place].integer());
        // The place is used as an index below, so the test stops unless the player is among the
        // first 50.
        ASSERT_GT(place, 0);
        ASSERT_LE(place, 50);
        const Json rowFields = page[board.rows][place - 1];
        EXPECT_EQ(rowFields["accid"], "100001");
        EXPECT_EQ(page["cur_reward"], rowFields["reward"]);
        EXPECT_EQ(fieldsOf(Json::list({page}), board.summaryFields), board.expected);
        EXPECT_EQ(fieldsOf(Json::list({rowFields}), board.rowFields), board.expected);
    }

    account().set("familyId", "3");
    for (const char* time : {"DAILY", "WEEKLY", "SEASON"}) {
        const Json families = data("familyRankList", {{"timeType", time}}), mine = families["myRankInfo"];
        EXPECT_EQ(families["list"][int(mine["rank"].integer()) - 1], mine) << time;
        // The family's own row must not depend on the page that is requested: the second page has
        // other rows in its list but the same myRankInfo.
        EXPECT_EQ(data("familyRankList", {{"timeType", time}, {"page", 2}})["myRankInfo"], mine) << time;
    }
}

TEST_F(ServerPlayers, ShowsTheRewardsOfTheBoards) {
    const auto steps = [this](const char* link, Json params) {
        return fieldsOf(data(link, std::move(params))["reward_config"], {"gold", "diamonds"});
    };
    EXPECT_EQ(steps("rank_reward", {{"type", "daily"}}), "2000 30, 1000 20, 600 10, 400 5, 200 2");
    // The weekly rewards are three times the daily ones in every step, from 6000 gold and 90
    // diamonds down to 600 and 6.
    EXPECT_EQ(steps("rank_reward", {{"type", "weekly"}}), "6000 90, 3000 60, 1800 30, 1200 15, 600 6");
    EXPECT_EQ(steps("meili_shouhu_reward", {{"list_type", 2}, {"rank_type", "monthly"}}),
              "8000 0, 4800 0, 3200 0, 2400 0, 1600 0");
    // The board of a province has no rewards of its own.
    EXPECT_EQ(steps("rank_reward", {{"type", "daily"}, {"is_province", 1}}), "");
    EXPECT_EQ(steps("team_rank_reward", Json::object()), "5000 200, 3000 120, 2000 60, 1000 30, 500 10");
    for (const auto& [link, rows, params] : {std::tuple{"daily_rank", "rank", Json::object()},
                                             {"team_national_rank", "rank_list", Json::object()},
                                             {"big_fight_rankInfo", "rank", Json{{"gear", 1}, {"type", "daily"}}}}) {
        const Json board = data(link, params)[rows];
        std::string gold;
        // These places lie at the edges of the reward steps: 1, 2 to 3, 4 to 10, and from 11 on.
        // An error of one place in a step would change one of the six numbers.
        for (int place : {1, 2, 3, 4, 10, 11}) {
            EXPECT_EQ(board[place - 1]["rank"], place);
            gold += board[place - 1]["reward"]["gold"].text() + " ";
        }
        EXPECT_EQ(gold, link == std::string("daily_rank")           ? "2000 1000 1000 600 600 400 "
                        : link == std::string("team_national_rank") ? "5000 3000 3000 2000 2000 1000 "
                                                                    : "500 300 300 200 200 150 ")
            << link;
    }
}

TEST_F(ServerPlayers, PaysTheFinalPlaceOfADay) {
    const std::string rival = "100002";
    addScore(account(), "survival", 3'000'000, now);
    addScore(account(rival), "survival", 2'000'000, now);
    now += kDay;
    // The rival's higher score falls on the next day. It must not change the result of the day
    // before, where 3,000,000 beats 2,000,000. If the reward were based on the scores known at the
    // time of the request, the player would come second.
    addScore(account(rival), "survival", 4'000'000, now);
    ask("userInfo");
    const Json mails = data("mail_index")["list"];
    EXPECT_NE(mails[0]["content"].text().find("生存日榜：第1名"), std::string::npos) << mails[0].dump();
}

TEST_F(ServerPlayers, ConvertsStarsToTiers) {
    ask("userInfo");
    std::string teamTiers, blackHoleTiers;
    // The numbers cover no stars, a full first tier, the first star of the second tier and higher
    // tiers. Three stars still belong to tier 30101, and the fourth gives 30102 with one star.
    // From 45 stars on the two modes differ, so each must use its own table.
    for (const int stars : {0, 3, 4, 45, 120}) {
        set("rank.stars", stars);
        set("blackHole.stars", stars);
        teamTiers += fieldsOf(Json::list({data("refresh_hall")["match"]["rank"]}), {"id", "star"}) + ", ";
        blackHoleTiers += fieldsOf(Json::list({data("devour_info")["seasonInfo"]}), {"id", "star"}) + ", ";
    }
    EXPECT_EQ(teamTiers, "30101 0, 30101 3, 30102 1, 30112 2, 30125 12, ");
    EXPECT_EQ(blackHoleTiers, "30101 0, 30101 3, 30102 1, 30113 3, 30121 38, ");
}

TEST_F(ServerPlayers, ShowsThePastSeasonsOfAResident) {
    const Json resident{{"_accid", "2000016"}};
    // Moves the clock by 31 days after the first pass, which leads to another month. The past
    // seasons must follow the present one and be the two directly before it.
    for (int month = 0; month < 2; ++month, now += 31 * kDay) {
        const int64_t season = data("match_get")["seasonId"].integer();
        EXPECT_EQ(fieldsOf(data("team_pattern", resident)["historySeason"], {"season"}),
                  std::to_string(season - 1) + ", " + std::to_string(season - 2));
    }
    EXPECT_EQ(refusal("team_pattern", {{"_accid", "nobody"}}), "该玩家不存在");
}

// --- Profiles

TEST_F(ServerPlayers, ShowsAProfile) {
    const std::string other = "100002", resident = "2000007";
    ask("userInfo"), ask("userInfo", {}, other);
    // Two follows, a recharge total of 68 and 45 stars give the 2, the level 3 and the tiers 30112
    // and 30113 that the card must show.
    account(other).set("follows", Json::list({"100001", resident})).set("familyId", "3");
    account(other).ensure("recharge").set("total", 68);
    account(other).ensure("rank").set("stars", 45);
    account(other).ensure("blackHole").set("stars", 45);
    account(other).ensure("skins").set("worn", 13);
    account(other).ensure("user").set("signature", "你好").set("age", 20);
    const Json card = data("centIndex", {{"_accid", other}});
    EXPECT_EQ(
        fieldsOf(Json::list({card}), {"accid", "vvip_lv", "fockOnCount", "inviteCode", "skinId", "signature", "age"}),
        "100002 3 2 100002 13 你好 20");
    EXPECT_EQ(fieldsOf(Json::list({card}), {"ranInfo.id", "ranInfo.star", "blackInfoRank.id"}), "30112 2 30113");
    EXPECT_EQ(card["familyName"], server.sharedRecord("family 3")["name"]);
    const auto relation = [&] {
        return fieldsOf(Json::list({data("centIndex", {{"_accid", other}})}),
                        {"followed", "is_spot_guard", "fansCount"});
    };
    // In the field followed, 1 means that the viewer does not follow the player, 0 that he does,
    // and -1 that it is the viewer's own profile. That the other player follows the viewer makes
    // no difference.
    EXPECT_EQ(relation(), "1 0 0");
    EXPECT_EQ(refusal("attentionTarget", {{"oid", other}}) + refusal("spot_guard", {{"_accid", other}}), "");
    EXPECT_EQ(relation(), "0 1 1");
    EXPECT_EQ(data("centIndex")["followed"], -1);
}

TEST_F(ServerPlayers, ShowsVisitorsAndGiftsOnTheProfile) {
    ask("userInfo");
    const std::string guest = "100002";
    const Json host{{"_accid", "100001"}};
    for (int i = 0; i < 2; ++i) ask("centIndex", host, guest);  // two visits on one day count as one
    EXPECT_EQ(ask("spot_guard", host, guest)["code"], 0);
    EXPECT_EQ(ask("spot_guard", host, guest)["message"], "今天已经点亮过啦");
    account(guest).ensure("bag").set("40001", 3);
    const int64_t charm = account()["user"]["charm_value"].integer();
    EXPECT_EQ(ask("sendGift", {{"propId", 40001}, {"propNum", 3}, {"toAccid", "100001"}}, guest)["code"], 0);
    EXPECT_EQ(account(guest)["bag"]["40001"], 0);
    EXPECT_EQ(account()["user"]["charm_value"].integer(), charm + 3);
    // The second try to guard was refused, so the two new guards are the accepted one and the
    // gift, which counts as a guard too. Each of the three gifts also adds one point of charm.
    EXPECT_EQ(fieldsOf(data("latest_news")["news"], {"text"}), "1次新来访, 2次新守护, 1份新礼物");
    // Type 2 marks the guards as seen and leaves the visits and gifts as they are.
    ask("clear_news", {{"type", "2"}});
    EXPECT_EQ(fieldsOf(data("latest_news")["news"], {"text"}), "1次新来访, 1份新礼物");
    EXPECT_EQ(fieldsOfList("guardRank", {"accid", "guard"}), "100002 8");
    EXPECT_EQ(fieldsOfList("giftHistory", {"accid", "propId", "propNum"}, {{"type", 1}}), "100002 40001 3");
    EXPECT_EQ(fieldsOfList("giftHistory", {"accid"}, {{"type", 2}}), "");
    EXPECT_EQ(fieldsOfList("guard_record", {"accid"}), "100002, 100002");
    // Joins the visits of today, of yesterday and in all. A new day moves the first number to the
    // second place, and a visit then raises the first and the last.
    const auto visits = [this] {
        return fieldsOf(Json::list({data("visitor_record")}), {"todayTimes", "yesterdayTimes", "totalTimes"});
    };
    EXPECT_EQ(visits(), "1 0 1");
    now += kDay;
    EXPECT_EQ(visits(), "0 1 1");
    ask("centIndex", host, guest);
    EXPECT_EQ(visits(), "1 1 2");
    EXPECT_EQ(ask("spot_guard", host, guest)["code"], 0);
}

TEST_F(ServerPlayers, ShowsTitlesInTheChosenOrder) {
    ask("titleList");
    // The first request prepares the titles. Clearing the shown ones after it lets the test choose
    // the order from an empty list.
    account().ensure("titles").set("shown", Json::list());
    const auto shown = [this] {
        return fieldsOf(data("titleList")["showList"], {"id"}) + "; " + fieldsOf(data("centIndex")["showList"], {"id"});
    };
    for (int id : {42010, 42007, 42001}) EXPECT_EQ(refusal("title_set_up", {{"titleId", id}, {"type", 1}}), "");
    EXPECT_EQ(refusal("title_set_up", {{"titleId", 42011}, {"type", 1}}), "还没有获得这个称号");
    EXPECT_EQ(shown(), "42010, 42007, 42001; 42010, 42007, 42001");
    // The request names two of the three shown titles. The one left out, 42007, is not removed but
    // moves to the end.
    ask("sort_show_title", {{"titleIds", "42001,42010"}});
    EXPECT_EQ(shown(), "42001, 42010, 42007; 42001, 42010, 42007");
    EXPECT_EQ(refusal("set_title_effect", {{"titleId", 42001}}), "这个称号没有特效");
    EXPECT_EQ(refusal("set_title_effect", {{"titleId", 42007}}), "");
    EXPECT_EQ(data("centIndex")["effectTitleId"], 42007);
    // Hiding a title also ends its effect, otherwise the profile would keep the effect of a title
    // that is no longer shown.
    ask("title_set_up", {{"titleId", 42007}, {"type", 2}});
    EXPECT_EQ(shown(), "42001, 42010; 42001, 42010");
    EXPECT_EQ(data("centIndex")["effectTitleId"], 0);
    EXPECT_EQ(refusal("set_gong", {{"id", 49003}, {"type", 1}}), "还没有获得这面铜锣");
    EXPECT_EQ(refusal("set_gong", {{"id", 49001}, {"type", 1}}), "");
    EXPECT_EQ(fieldsOfList("gong_list", {"inuse"}), "1, 0, 0, 0");
    const auto gong = [this] {
        // A surplusTime of -1 means no limit. With a limit the seconds left are shown, and at the
        // moment when it is reached the gong disappears and the id turns to 0.
        return fieldsOf(Json::list({data("userInfo")["gong"]}), {"id", "surplusTime", "show"});
    };
    EXPECT_EQ(gong(), "49001 -1 1");
    set("titles.until.49001", now + 60'000);
    EXPECT_EQ(gong(), "49001 60 1");
    now += 60'000;
    EXPECT_EQ(gong(), "0 -1 0");
}

TEST_F(ServerPlayers, CountsMatchResultsInTheHonours) {
    // The arguments are length, kills and rank. The best length and the most kills come from
    // different matches, so each record must be kept by itself.
    playEndless(900, 3, 1), playEndless(800, 5, 3), playEndless(700, 2, 2);
    EXPECT_EQ(
        fieldsOf(Json::list({data("endless_pattern")}), {"totalPlay", "oneTimes", "threeTimes", "maxLen", "maxKill"}),
        "3 1 1 900 5");
    EXPECT_EQ(data("endless_pattern")["maxLenRank"], data("total_rank")["cur_rank"]);
    // The times lie on both sides of the limits of 10 and 20 minutes. The match of 21 minutes
    // counts for both, which gives one for liveTime20 and two for liveTime10.
    for (const int minutes : {9, 11, 21}) {
        ask("survival_start");
        now += minutes * 60'000;
        ask("settleSC", {{"score", 700}, {"addedScore", 700}, {"time", minutes * 60}, {"kill", 2}});
    }
    EXPECT_EQ(fieldsOf(Json::list({data("survival_pattern")}), {"totalPlay", "liveTime20", "liveTime10"}), "3 1 2");
}

TEST_F(ServerPlayers, LimitsTheAlbumAndCountsPlaysOfTheVoice) {
    const auto upload = [this](int scene, const std::string& file) {
        return ask("resource_review", {{"scene", scene}, {"filePath", "{host}/" + file}, {"audioDuration", 4}})["code"]
            .integer();
    };
    // Eight pictures fill the album, so the ninth is refused, and index 8 lies just past the last
    // picture.
    for (int i = 0; i < 8; ++i) EXPECT_EQ(upload(2, "photo/" + std::to_string(i) + ".png"), 0);
    EXPECT_EQ(refusal("resource_review", {{"scene", 2}, {"filePath", "{host}/photo/9.png"}}), "相册放不下了");
    EXPECT_EQ(refusal("delete_album_picture", {{"albumIdx", 8}}), "没有找到这张照片");
    EXPECT_EQ(refusal("delete_album_picture", {{"albumIdx", 2}}), "");
    const Json album = ask("album_list", {{"_accid", "100001"}}, "100002")["data"]["list"];
    EXPECT_EQ(album.size(), 7u);
    // Removing index 2 leaves the pictures before it in place. Another player sees the change too.
    EXPECT_TRUE(album[1]["img"].text().ends_with("photo/1.png"));
    account().set("review", -2022);  // the upload is in review for a minute
    EXPECT_EQ(upload(3, "voice/a.mp3"), -2022);
    for (int i = 0; i < 2; ++i) ask("add_audio_playback", {{"toAccid", "100001"}}, "100002");
    const auto voice = [this] {
        return fieldsOf(Json::list({data("centIndex")}), {"audioStatus", "audioDuration", "audioViews"});
    };
    // The voice has status 3 while it is in review and 1 once the minute is over. The plays are
    // counted in both states.
    EXPECT_EQ(voice(), "3 4 2");
    now += 60'000;
    EXPECT_EQ(voice(), "1 4 2");
}

TEST_F(ServerPlayers, ChangesNameAndSexForFreeOnce) {
    ask("userInfo");
    const int64_t price = Economy::amount("profile.name"), sexPrice = Economy::amount("profile.sex");
    // Leaves one diamond less than two changes cost. The first name is free and the second takes
    // the price, so the third fails by a single diamond. If the first were charged, the second
    // would already fail.
    account().ensure("wallet").set("diamonds", 2 * price - 1);
    const auto rename = [this](const char* to) { return refusal("modifyUserInfo", {{"nickname", to}}); };
    EXPECT_EQ(rename("小星星"), "");
    EXPECT_EQ(rename("大星星"), "");
    EXPECT_EQ(wallet("diamonds"), price - 1);
    EXPECT_EQ(rename("月亮"), kTooFewDiamonds);
    EXPECT_EQ(ask("userInfo")["data"]["nickname"], "大星星");
    account().ensure("wallet").set("diamonds", 2 * sexPrice - 1);
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", 1}, {"age", 20}}), "");
    // Changing the sex without sending an age keeps the stored age, which must still be 20 at the
    // end. The refused age of 121 must not replace it either.
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", 2}}), "");
    EXPECT_EQ(wallet("diamonds"), sexPrice - 1);
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", 1}}), kTooFewDiamonds);
    EXPECT_EQ(refusal("modifyAgeSex", {{"age", 121}}), "请填写1到120之间的年龄");
    EXPECT_EQ(data("centIndex")["age"], 20);
    EXPECT_EQ(data("centIndex")["sex"], 2);
}

// --- Friends, mail and chat

TEST_F(ServerPlayers, ShowsWhatFriendsDidLately) {
    const std::string guest = "100002";
    const Json host{{"_accid", "100001"}};
    ask("userInfo"), ask("userInfo", {}, guest);
    account().set("follows", Json::list({guest}));
    const auto row = [this] { return fieldsOfList("friendAttentionList", {"desc", "is_focus_on", "is_friends"}); };
    EXPECT_EQ(row(), " 1 0");
    // The player already follows the guest, so following back makes the two friends and changes
    // is_friends to 1.
    ask("attentionTarget", {{"oid", "100001"}}, guest);
    ask("centIndex", host, guest);
    EXPECT_EQ(row(), "今天来看过你 1 1");
    now += 3600'000;
    ask("spot_guard", host, guest);
    // The row describes the latest deed. The guard came an hour after the visit and takes its
    // place in the text.
    EXPECT_EQ(row(), "今天守护过你 1 1");
    now += kDay;
    EXPECT_EQ(row(), "昨天守护过你 1 1");
    now += 2 * kDay;
    EXPECT_EQ(row(), "3天前守护过你 1 1");
    // The guard is 3 days old, 3 * 86400 = 259200 seconds. The visit came an hour earlier and
    // gives 262800.
    EXPECT_EQ(fieldsOfList("guard_record", {"accid", "pastTimes", "is_light"}), guest + " 259200 0");
    EXPECT_EQ(fieldsOfList("visitor_record", {"accid", "pastTimes", "is_light"}), guest + " 262800 0");
    EXPECT_EQ(refusal("spot_guard", {{"_accid", guest}}), "");
    // The field is_light tells whether the player has guarded the guest in return, not whether the
    // guest did.
    EXPECT_EQ(fieldsOfList("guard_record", {"is_light"}), "1");
}

TEST_F(ServerPlayers, RewardsInvitedFriendsInSteps) {
    // Fills the list of invited friends up to the given number and returns the number shown with
    // the reward mails. The first request prepares the record before friends are added, and the
    // second one pays for the steps reached.
    const auto mailsFor = [this](int friends) {
        ask("invite_activity");
        Json& invited = account().ensure("invitations").ensure("friends");
        while (int(invited.size()) < friends) invited.push(std::to_string(invited.size()));
        const Json info = data("invite_activity")["rewardInfo"];
        std::string rewards = info["inviteNum"].text() + ":";
        const Json list = data("mail_index")["list"];
        for (const Json& mail : list)
            if (mail["title"] == "邀请好友奖励") rewards += " " + mail["gold"].text() + "/" + mail["diamonds"].text();
        return rewards;
    };
    EXPECT_EQ(fieldsOf(data("invite_activity")["rewardInfo"]["rewardConfig"], {"need"}), "5, 10, 20");
    EXPECT_EQ(mailsFor(4), "4:");
    EXPECT_EQ(mailsFor(5), "5: 2000/20");
    // Going from 5 to 20 friends passes two steps at once, and both must be paid. The newest mail
    // comes first. The repeated call after it must add no further mail.
    EXPECT_EQ(mailsFor(20), "20: 5000/50 3000/30 2000/20");
    EXPECT_EQ(mailsFor(20), "20: 5000/50 3000/30 2000/20");
    now += 31 * kDay;
    EXPECT_EQ(data("invite_activity")["rewardInfo"]["inviteNum"], 0);

    std::vector<std::function<void()>> later;  // One resident a day accepts the invitation and plays some matches.
    // Collects the delayed work of the server in a list, so that the test decides when it runs and
    // needs no real waiting.
    server.options().later = [&](double, std::function<void()> fn) { later.push_back(std::move(fn)); };
    for (int i = 0; i < 2; ++i) ask("share", {{"q", "yq_svip"}});
    now += 60 * 60'000;
    // Takes the list out before running it. A function may schedule further work, and adding to a
    // vector that is being walked through would break the loop.
    for (const auto& fn : std::exchange(later, {})) fn();
    const std::string invited = account()["invitations"]["friends"][0].text();
    const auto countAfterMatchOf = [&](const std::string& accid) {
        server.scheduleResident(accid, 0, "invited_friend_played", {{"by", "100001"}});
        for (const auto& fn : std::exchange(later, {})) fn();
        return data("invite_activity")["rewardInfo"]["inviteNum"].integer();
    };
    EXPECT_EQ(countAfterMatchOf(invited), 1);  // counts only once
    // Picks a resident who is certainly not the one who accepted first, so the number must rise to
    // 2.
    EXPECT_EQ(countAfterMatchOf(invited == "2000007" ? "2000008" : "2000007"), 2);
}

TEST_F(ServerPlayers, PaysOneTimeRewardsOnce) {
    const auto expectReward = [this](const char* link, Json params, const Goods& expected) {
        SCOPED_TRACE(link);
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        EXPECT_EQ(refusal(link, params), "");
        EXPECT_EQ(wallet("gold"), gold + expected.gold);
        EXPECT_EQ(wallet("diamonds"), diamonds + expected.diamonds);
    };
    EXPECT_FALSE(data("track_authorized")["receiveRewarded"].flag());
    expectReward("track_authorized_rewards", Json::object(), Economy::goods("tracking"));
    EXPECT_EQ(refusal("track_authorized_rewards"), kTaken);
    EXPECT_TRUE(data("track_authorized")["receiveRewarded"].flag());
    expectReward("follow_reward", {{"order", "a"}}, Economy::goods("follow"));
    // A repeated order is answered without an error, so that the game can send a request again
    // after a lost reply, but it pays nothing. Another order is a new claim and is refused.
    expectReward("follow_reward", {{"order", "a"}}, {});  // the same request again
    EXPECT_EQ(refusal("follow_reward", {{"order", "b"}}), kTaken);
    account().ensure("identity").set("status", 0);
    // Without an identification the reward is refused, with the same text as after it was taken.
    EXPECT_EQ(refusal("readNameReward"), kTaken);
    EXPECT_EQ(data("getIdentifyInfo")["status"], 2) << "the game asks a player only once";
    ask("toIdentification", {{"name", "王"}, {"IdCard", "110105201512310023"}});
    expectReward("readNameReward", Json::object(), Economy::goods("identity"));
    EXPECT_EQ(refusal("readNameReward"), kTaken);
    EXPECT_EQ(data("getIdentifyInfo")["status"], 1);
}

TEST_F(ServerPlayers, KeepsTheStatusOfResidentsForAWhile) {
    std::string accids;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number) accids += resident.accid() + ",";
    const auto statuses = [&] { return fieldsOfList("get_online_status", {"status"}, {{"userIds", accids}}); };
    const std::string before = statuses();
    // The text also holds commas and spaces, which make two of the characters. More than four
    // therefore means at least three different characters in the statuses themselves.
    EXPECT_GT(std::set<char>(before.begin(), before.end()).size(), 4u);
    now += 1000;
    EXPECT_EQ(statuses(), before);
    // After one second the statuses must be unchanged, so that they do not flicker between
    // requests. After ten minutes at least one has to differ.
    now += 10 * 60'000;
    EXPECT_NE(statuses(), before);
}

TEST_F(ServerPlayers, ReadsClaimsAndDeletesMail) {
    ask("mail_index");
    const auto mail = [this](const char* key) { return rowOf(data("mail_index")["list"], "key", key); };
    const Json gift{{"mail_Key", "mail_1"}}, news{{"mail_Key", "mail_2"}};
    // A mail with unclaimed goods can't be deleted, so the rewards have to be claimed first.
    EXPECT_EQ(refusal("mail_delete", gift), "请先领取附件");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), cards = itemCount(45001);
    EXPECT_EQ(refusal("mail_receive_rewards", gift), "");
    EXPECT_EQ(refusal("mail_receive_rewards", gift), "附件已领取");
    EXPECT_EQ(wallet("gold"), gold + 1000);
    EXPECT_EQ(wallet("diamonds"), diamonds + 50);
    EXPECT_EQ(itemCount(45001), cards + 2);
    // A view_status of 2 means that the goods were taken, and 1 that the mail was read.
    EXPECT_EQ(mail("mail_1")["view_status"], 2);
    EXPECT_EQ(refusal("mail_delete", gift), "");
    EXPECT_EQ(refusal("mail_delete", gift), "邮件已不存在");
    ask("mail_read", news);
    EXPECT_EQ(mail("mail_2")["view_status"], 1);
}

TEST_F(ServerPlayers, OpensAChestInAMailOnce) {
    const auto mailStatus = [this] {
        return rowOf(data("mail_index")["list"], "key", "mail_3")["view_status"].integer();
    };
    EXPECT_NE(mailStatus(), 2);
    const Json choice{{"mail_Key", "mail_3"}, {"parm", "44101,1;44101,2"}};
    EXPECT_EQ(refusal("receive_box_rewards", choice), "");
    EXPECT_EQ(mailStatus(), 2);
    // A second choice for the same mail is refused, as its chest has been opened.
    EXPECT_EQ(refusal("receive_box_rewards", choice), "请重新选择奖励");
}

TEST_F(ServerPlayers, ShowsHowManyOfAChestsItemsThePlayerHas) {
    setSkins({1, 13});
    setItem("45001", 4);
    const Json reply = data("getPropNum", {{"props", "13,14,45001"}});
    // Skins and items share one list of ids. An owned skin counts as 1 and a missing one as 0,
    // while an item shows its number.
    EXPECT_EQ(reply["stock"], (Json{{"13", 1}, {"14", 0}, {"45001", 4}}));
    EXPECT_GT(reply["dress"]["14"].integer(), 0);
}

TEST_F(ServerPlayers, ShowsTheContentOfAGiftCode) {
    const auto preview = [this](const char* code) {
        return fieldsOf(Json::list({data("gift_bag_preview", {{"exchangeCode", code}})}),
                        {"type", "props", "advancedprops", "remain", "received"});
    };
    // The two spaces before 80 come from an empty list of advanced items. Looking at a code does
    // not use it: the remaining number falls to 79 only after the code is redeemed.
    EXPECT_EQ(preview("早睡早起"), "common 4,30|45011,2  80 false");
    EXPECT_EQ(preview("XIAOJU"), "anchor 6,800|4,15|45001,1|45011,1 1202,10 300 false");
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "早睡早起"}}), "");
    EXPECT_EQ(preview("早睡早起"), "common 4,30|45011,2  79 true");
}

TEST_F(ServerPlayers, UnlocksChatBubblesByDressLevelOrItem) {
    ask("userInfo");
    account().ensure("user").set("dress_lv", 12);
    const auto owned = [this] { return fieldsOfList("chat_bubble_list", {"owned"}); };
    EXPECT_EQ(owned(), "1, 1, 1, 0, 0, 0, 0");
    EXPECT_EQ(refusal("set_chat_bubble", {{"propId", 47003}}), "还没有获得这个气泡");
    // For this item the number in the bag stands for days. Seven of them unlock the bubble for 7 *
    // 24 * 3600 seconds, although the dress level of 12 alone unlocks only the first three.
    setItem("47531", 7);
    EXPECT_EQ(owned(), "1, 1, 1, 0, 0, 0, 1");
    EXPECT_EQ(data("chat_bubble_list")["list"][6]["surplus_time"], 7 * 24 * 3600);
    EXPECT_EQ(refusal("set_chat_bubble", {{"propId", 47531}}), "");
    EXPECT_EQ(ask("userInfo")["data"]["chat_bubble"], 47531);
    now += 7 * kDay;
    // When the time is over, the chosen bubble falls back to 47000 without any request from the
    // player.
    EXPECT_EQ(ask("userInfo")["data"]["chat_bubble"], 47000);
    EXPECT_EQ(fieldsOfList("special_emoji_list", {"owned"}), "1, 1, 1, 0, 0, 0");
}

TEST_F(ServerPlayers, LimitsTheUseOfBugles) {
    setItem("45011", 20);
    const Json bugle{{"propId", 45011}, {"propNum", 1}};
    const auto useBugles = [&] {
        // Tries up to nine times and stops at the first refusal, so the loop ends even if the
        // limit fails.
        int used = 0;
        while (used < 9 && ask("consume_prop", bugle)["code"] == 0) ++used;
        return used;
    };
    EXPECT_EQ(useBugles(), 5);
    EXPECT_EQ(itemCount(45011), 15);
    now += 9 * 60'000;
    EXPECT_EQ(useBugles(), 0);
    // With the 9 minutes before, 10 minutes and 1 second have passed since the first uses. Then
    // five more are allowed, while after 9 minutes there were none.
    now += 61'000;
    EXPECT_EQ(useBugles(), 5);
}

TEST_F(ServerPlayers, ShowsTheSharesOfAnEnvelope) {
    // A family without residents, who would also take shares.
    for (const char* accid : {"100001", "100002", "100003"}) account(accid).set("familyId", "77");
    EXPECT_EQ(refusal("pay", {{"productId", 1501},
                              {"orderId", "mine"},
                              {"expandData", {{"chatId", "group_77"}, {"bagSplitNum", 3}}}}),
              "");
    // Returns the state of a known and an unknown envelope for the first and the last player who take a share.
    auto states = [&] {
        std::string text;
        for (const char* accid : {"100002", "100003"})
            text += fieldsOf(ask("chat_red_envelopes_status",
                                 {{"verifyList", R"([{"itemId":"mine"},{"itemId":"other"}])"}}, accid)["data"]["list"],
                             {"itemId", "state"}) +
                    "; ";
        return text;
    };
    // The state is 0 for a share that can be taken, 1 when the player took one and others are
    // left, 2 when the envelope is empty, and 3 for an unknown envelope.
    EXPECT_EQ(states(), "mine 0, other 3; mine 0, other 3; ");
    Json last;
    int64_t total = 0;
    account("100003").set("envelopes", 9);  // every tenth envelope requires a verification
    for (const char* accid : {"100002", "100001", "100003"}) {
        // Three shares at 20 seconds each explain the total_time of 60 that the last reply gives.
        now += 20'000;
        const int64_t before = account(accid)["wallet"]["diamonds"].integer();
        last = ask("chat_extract", {{"orderId", "mine"}}, accid)["data"];
        EXPECT_EQ(account(accid)["wallet"]["diamonds"].integer() - before, last["diamonds"].integer());
        EXPECT_GT(last["diamonds"].integer(), 0);
        total += last["diamonds"].integer();
        EXPECT_EQ(states(), last["received"].integer() < 3 ? "mine 1, other 3; mine 0, other 3; "
                                                           : "mine 2, other 3; mine 2, other 3; ");
    }
    // The sizes of the shares may vary, but together they must be the whole content of the
    // envelope.
    EXPECT_EQ(total, 60);
    EXPECT_EQ(fieldsOf(Json::list({last}), {"received", "total_bag", "total_time", "verify"}), "3 3 60 1");
    EXPECT_EQ(fieldsOf(last["userList"], {"accid"}), "100002, 100001, 100003");
    int64_t highest = 0, marked = 0;
    for (const Json& share : last["userList"]) highest = std::max(highest, share["diamonds"].integer());
    for (const Json& share : last["userList"])
        if (share["isMaximal"].flag()) marked += share["diamonds"].integer();
    // Adds up the marked shares and not just their number. If two equal shares were both marked,
    // the sum would be twice the highest, so a tie may mark only one.
    EXPECT_EQ(marked, highest);
    EXPECT_EQ(ask("chat_extract", {{"orderId", "mine"}}, "100004")["message"], "红包已过期");
    EXPECT_EQ(refusal("chat_extract", {{"orderId", "mine"}}), "你已经领过这个红包了");
}

// --- The hall

TEST_F(ServerPlayers, ShowsARedDotWhileARewardIsUnclaimed) {
    account().set("allEvents", true);
    ask("userInfo");
    ask("star_index");
    // Builds the path of an event's red dot. The activity_id is looked up by type, since it is
    // part of the path.
    const auto event = [&](int type) {
        return "carnivalSeasonTips.5." +
               rowOf(data("activity_activity_list")["temporaryActivities"], "actType", type)["activity_id"].text() +
               ".0";
    };
    const std::string wheel = event(16), fireworks = event(24);
    const auto box = [this] { return data("manghe_main")["list"][0]["id"]; };
    // The cases run one after another on the same account, and some share a dot. So the claims of
    // a case have to put its dot out before the next case begins.
    const struct {
        const char* description;
        std::string dot;
        std::vector<std::pair<const char*, Json>> changes;  // fields of the account that make the reward available
        std::vector<std::pair<const char*, Json>> claims;   // the dot disappears after all of these links
    } cases[] = {
        {"a level of the pass",
         "carnivalSeasonTips.6.0",
         {{"pass.level", 2}},
         {{"txz_level_reward", {{"lvStr", "1,2"}}}}},
        {"wishes",
         "carnivalTips",
         {{"carnival.wishes", Economy::amount("carnival.wishes") - 1}},
         {{"carnival_makeWish", {{"propId", 1}}}}},
        {"a task of the carnival",
         "carnivalTips",
         {{"endless.played", 100}},
         {{"carnival_taskReward", {{"taskId", 1}}}}},
        {"stars",
         "star_status",
         {{"starWelfare.day.stars", 1}},
         {{"star_reward", {{"num", 1}}}, {"star_reward", {{"num", 1}, {"special", 1}}}}},
        {"a chest for the length",
         "endlessDailyReward",
         {{"dayTotals.endless.total", 1000}},
         {{"endless_daily_reward139", {{"num", 1000}, {"type", 0}}},
          {"endless_daily_reward139", {{"num", 1000}, {"type", 1}}}}},
        {"a chest for the score",
         "liveDailyReward",
         {{"dayTotals.survival.total", 500}},
         {{"survive_daily_reward", {{"num", 500}, {"type", 0}}},
          {"survive_daily_reward", {{"num", 500}, {"type", 1}}}}},
        {"the day's box",
         "lotteryTips",
         {{"boxes.free", 0}},
         {{"manghe_choujiang", {{"themeId", box()}, {"lotType", 2}}},
          {"manghe_choujiang", {{"themeId", box()}, {"isVideo", 1}}}}},
        {"the apple tree",
         "carnivalSeasonTips.3.0",
         {{"edenPark.today.free", false}},
         {{"edenParkSeek", {{"type", 1}}}}},
        {"coins for the wheel", wheel, {}, {{"ni_skin_lottery_free_coin", {}}}},
        {"gems", fireworks, {}, {{"newYear_dailyFree", {}}}},
    };
    // The game requests this part alone after a change of clothes.
    EXPECT_EQ(data("skintips_info"), data("refresh_hall")["skinTips"]);
    // Some dots are sent as a truth value and others as a number, so both forms are turned into
    // one.
    const auto shown = [&](const std::string& dot) {
        const Json value = data("refresh_hall").at(dot);
        return value.isBool() ? value.flag() : value.integer() != 0;
    };
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.description);
        for (const auto& [path, value] : testCase.changes) set(path, value);
        for (const auto& [link, params] : testCase.claims) {
            // The dot is checked before each claim. If a reward has a second part for an ad, the
            // dot must stay on until that part is taken as well.
            EXPECT_TRUE(shown(testCase.dot)) << link;
            EXPECT_EQ(refusal(link, params), "");
        }
        EXPECT_FALSE(shown(testCase.dot));
    }
}

TEST_F(ServerPlayers, UnlocksOffersInTheFirstDays) {
    account().set("veteran", false);
    std::string visible;
    for (const int days : {1, 2, 7, 8}) {
        ask("userInfo");
        account().ensure("history").set("days", days);
        // The pages are requested after the days have been changed, and userInfo is asked for
        // afresh, so that the replies show the new day.
        const Json hall = data("refresh_hall"), user = data("userInfo", {{"afresh", true}}),
                   rules = ask("cloudControlSwitch");
        for (const char* part : {"yi_yuan.status", "lengthAct.status", "luckLottery.status", "inviteActivity.status"})
            visible += hall.at(part).text();
        visible += " " + user["show_vip_entrance"].text() + rules["more_games"]["show_status"].text() + ", ";
    }
    // The digits are the four offers, then the VIP entrance and the list of more games. On day 2
    // everything but the VIP entrance opens. It is still closed on day 7 and appears on day 8.
    EXPECT_EQ(visible, "0000 00, 1111 01, 1111 01, 1111 11, ");
}

TEST_F(ServerPlayers, UnlocksAFeatureWhenDueAndPaysItsGuideOnce) {
    account().set("veteran", false).ensure("history").set("days", 0).set("matches", 0);
    set("locks", {{"2", 0}, {"27", 1}});
    const auto locks = [this] {
        return fieldsOf(data("guide_unlock_status", {{"moduleIds", "2,27"}})["unlockList"], {"state", "desc"});
    };
    // A state of 0 means locked, with a text that tells what is missing, 1 means unlocked, and 4
    // that the guide is finished. Without a text the field is empty, hence the space at the end.
    EXPECT_EQ(locks(), "0 再玩5局解锁, 1 ");
    const auto rewardForStatus = [this](int feature, int state) {
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        EXPECT_EQ(refusal("guide_set_status", {{"moduleId", feature}, {"status", state}}), "");
        return std::to_string(wallet("gold") - gold) + "/" + std::to_string(wallet("diamonds") - diamonds);
    };
    EXPECT_EQ(rewardForStatus(2, 4), "0/0");
    EXPECT_EQ(locks(), "0 再玩5局解锁, 1 ");  // the game can't unlock it itself
    // Reporting a step on the way pays nothing. The reward comes with state 4, and once only.
    EXPECT_EQ(rewardForStatus(27, 2), "0/0");
    const Goods guide = Economy::goods("blackHoleGuide");
    EXPECT_EQ(rewardForStatus(27, 4), std::to_string(guide.gold) + "/" + std::to_string(guide.diamonds));
    EXPECT_EQ(rewardForStatus(27, 4), "0/0");
    EXPECT_TRUE(account()["skins"]["owned"].contains(17));
    account().ensure("history").set("matches", 5);
    EXPECT_EQ(locks(), "1 , 4 ");
    // Feature 2 is now open, so 4 is accepted, without a reward. The later 1 would be a step back
    // and is ignored.
    for (const int state : {4, 1}) EXPECT_EQ(rewardForStatus(2, state), "0/0");  // unlocked features stay unlocked
    EXPECT_EQ(locks(), "4 , 4 ");
}

// Some features never unlock on the first day. The text then tells how many matches are missing to unlock them the next
// day.
TEST_F(ServerPlayers, ShowsWhatUnlocksAFeature) {
    account().set("veteran", false).ensure("history").set("days", 0).set("matches", 0);
    set("locks", {{"5", 0}, {"8", 0}});
    const auto locks = [this](int64_t matches) {
        account().ensure("history").set("matches", matches);
        return fieldsOf(data("guide_unlock_status", {{"moduleIds", "5,8"}})["unlockList"], {"state", "desc"});
    };
    // The numbers show that feature 5 needs 14 matches and feature 8 needs 21. After 7 matches, 7
    // and 14 are missing.
    EXPECT_EQ(locks(7), "0 再玩7局，明天解锁, 0 再玩14局，明天解锁");
    EXPECT_EQ(locks(14), "0 明天就能解锁, 0 再玩7局，明天解锁");
    EXPECT_EQ(locks(100), "0 明天就能解锁, 0 明天就能解锁");
    // On the second day the text no longer mentions tomorrow, and a feature opens as soon as its
    // matches are played: 13 leave one missing for the first, and 14 unlock it.
    now += kDay;
    EXPECT_EQ(locks(13), "0 再玩1局解锁, 0 再玩8局解锁");
    EXPECT_EQ(locks(14), "1 , 0 再玩7局解锁");
}
