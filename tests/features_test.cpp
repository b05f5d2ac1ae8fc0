// What the local servers' features answer, asked like the game asks.
#include <set>

#include "engine/io/Files.h"
#include "match/Mode.h"
#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/EventHelpers.h"
#include "server/features/Matches.h"
#include "server/features/Prizes.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"
#include "server/Residents.h"
#include "server/Tables.h"
#include "src/parts/windows/ModuleMgr.h"
#include "tests/asked_server.h"
#include "tests/timed_server.h"

namespace {
struct Features : AskedServer {};
struct NewPlayers : TimedServer {};
}  // namespace

TEST_F(Features, AFreshPlayerCanPlayEverything) {
    Json me = ask("userInfo")["data"];
    EXPECT_GT(me["gold"].integer(), 0);
    EXPECT_GT(me["diamonds"].integer(), 0);
    EXPECT_EQ(me["is_new"], true);
    EXPECT_EQ(me["fightSkin"], me["guideRewardSkin"]);
    EXPECT_TRUE(account()["skins"]["owned"].contains(me["guideRewardSkin"]));
    EXPECT_EQ(me["unlock_info"]["totalUnlock"], true);
    EXPECT_EQ(me["levelConfig"][0]["id"], 30101);
    EXPECT_EQ(me["timestamp"], now);
    EXPECT_NE(me["nickname"], ask("userInfo", {}, "100002")["data"]["nickname"]);
    EXPECT_EQ(ask("fight_ai_config")["code"], 0);
    EXPECT_TRUE(ask("cloudControlSwitch").has("real_name_popup"));
}

// The game loads the record afresh also while its player is in the middle of something.
TEST_F(Features, WhatIsToldOnceWaitsForALogin) {
    addScore(account(), "carnival", 1'000'000, now);
    account().ensure("carnival").set("phase", 2);
    account().ensure("vip").set("until", now - 1);
    account().set("posters", "family");
    account().ensure("user").set("is_new", true);
    account().ensure("skins").set("worn", 2);
    for (bool login : {false, true}) {
        SCOPED_TRACE(login);
        const Json me = ask("userInfo", login ? Json::object() : Json{{"afresh", true}})["data"];
        EXPECT_EQ(!me["carnival"]["reward"].empty(), login);
        EXPECT_EQ(me["vip_expire_popup"], int(login));
        EXPECT_EQ(!account()["popups"].empty(), login);
        EXPECT_EQ(me["fightSkin"] == me["guideRewardSkin"], login);
    }
    EXPECT_EQ(account()["popups"][0]["moduleId"], ModuleId::ApplyFamilyPanel);
    account().ensure("family").set("joined", true);
    set("popups", Json::list());
    set("posterTurns.asked", false);
    ask("userInfo");
    EXPECT_EQ(account()["popups"][0]["moduleId"], ModuleId::FamilyEnterPanel);
}

// What the draw and the carnival tell of residents happens to players, too, and as often.
TEST_F(Features, ResidentsWinAndExchangeWhatPlayersCan) {
    ask("userInfo");
    account().set("allEvents", true);
    const Json& prizes = Economy::at("tickets.playGame.prizes");
    std::vector<double> percent(prizes.size());
    constexpr int kHours = 300, kLines = 8, kPlayGame = 26;
    for (int hour = 0; hour < kHours; ++hour, now += kDay / 24) {
        Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
        const Json& draw = *events.find("actType", kPlayGame);
        const Json lines = ask("jlottery_carousel", {{"actId", draw["activity_id"]}})["data"]["history"];
        for (const Json& line : lines)
            for (int i = 0; i < int(prizes.size()); ++i)
                if (line["content"].text().ends_with(" " + itemName(prizes[i]["id"].integer()) + "x" +
                                                     prizes[i]["num"].text()))
                    percent[size_t(i)] += 100.0 / (kHours * kLines);
    }
    for (int i = 0; i < int(prizes.size()); ++i)
        EXPECT_NEAR(percent[size_t(i)], prizes[i]["of1000"].number() / 10, 5) << prizes[i].dump();

    const Json goods = ask("carnival_shopList")["data"]["list"],
               exchanged = ask("carnival_index")["data"]["exchangeRecord"];
    EXPECT_FALSE(exchanged.empty());
    for (const Json& one : exchanged)
        for (const Json& good : goods)
            if (good["name"] == one["tradeName"]) {
                EXPECT_EQ(good["propType"], 2) << good["name"].text();
            }
}

// A way that leads to a blind box is one: the skin or its pieces are in it. What has another way is in none.
TEST_F(Features, EachSkinIsWhereItsWayLeads) {
    const Json skins = Files::readJson("tables/skinClient.json");
    for (int rounds = 0; rounds < 8; ++rounds, now += 14 * kDay) {
        const Json boxes = ask("manghe_main")["data"]["list"];
        std::set<int64_t> drawn;
        for (const Json& box : boxes)
            for (const char* tier : {"mystical", "rare", "normal"})
                for (const Json& item : box[tier]) drawn.insert(box["id"].integer() * 10'000 + item.integer());
        for (const auto& [id, skin] : skins.members()) {
            const int item = std::stoi(id);
            if (skin["getWay"].integer() != 0 || isWishPoolOnly(item, now)) continue;
            const int64_t box = 1000 + table("items")[id]["theme"].integer();
            EXPECT_TRUE(drawn.contains(box * 10'000 + Skins::pieceItemOf(item))) << skin["name"].text();
        }
        constexpr int kPieces = 3;
        for (const char* ornaments : {"kill_list", "pendant_list"}) {
            const Json rows = ask(ornaments)["data"]["list"];
            for (const Json& row : rows)
                for (int64_t theme = 1; theme <= 10 && row["unlockType"].integer() == kPieces; ++theme)
                    EXPECT_EQ(drawn.contains((1000 + theme) * 10'000 + row["debrisId"].integer()),
                              theme == row["themeId"].integer())
                        << row["name"].text();
        }
    }
}

TEST_F(Features, AnEarnedAvatarIsNewForTheDay) {
    const auto fresh = [this] { return ask("refresh_hall")["data"]["newAvatarTips"]; };
    for (const char* friendly : {"1", "2", "3", "4", "5"}) account().ensure("follows").push(friendly);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(fresh(), 43005);
    now += kDay;
    EXPECT_EQ(fresh(), 0);
    account().erase("newAvatarDay");  // as in older records
    EXPECT_EQ(fresh(), 0);
}

TEST_F(Features, ATrialIsOfferedSeldomAndNeverOfWhatOneHas) {
    auto offered = [this](const char* link, const char* skin) {
        std::string all;
        for (int played = 0; played < 12; ++played) {
            account().ensure("history").set("matches", played);
            all += ask(link)["data"][skin].integer() > 0 ? 'o' : '-';
        }
        return all;
    };
    EXPECT_EQ(offered("endlessSkinShiyong", "trialSkinId"), "------o--o--");
    EXPECT_EQ(offered("surviveSkinShiyong", "skinId"), "------o--o--");
    account().ensure("skins").set("owned", Json::list({10, 16, 11, 15}));
    account().ensure("history").set("matches", 6);
    for (int i = 0; i < 6; ++i) EXPECT_EQ(ask("endlessSkinShiyong")["data"]["trialSkinId"], 13);
    account().ensure("skins").ensure("owned").push(13);
    EXPECT_EQ(ask("endlessSkinShiyong")["data"]["trialSkinId"], 0);
}

// Each time others are looked for they cost more, and with the next match the first price again.
TEST_F(Features, AnotherTrialHasThePriceThatWasShown) {
    account().ensure("wallet").set("gold", 1000).set("diamonds", 100);
    for (int match = 0; match < 2; ++match, now += 60'000) {
        Json told = ask("endlessSkinShiyong")["data"];
        const Json asked{{"matchId", told["matchId"]}};
        for (const auto& [gold, diamonds] : {std::pair{100, 0}, {300, 0}, {0, 10}, {0, 10}}) {
            EXPECT_EQ(told["refreshGold"], gold);
            EXPECT_EQ(told["refreshDiamonds"], diamonds);
            const int64_t had = wallet("gold"), rich = wallet("diamonds");
            told = ask("refreshQianNeng", asked)["data"];
            EXPECT_EQ(wallet("gold"), had - gold);
            EXPECT_EQ(wallet("diamonds"), rich - diamonds);
        }
        now += 60'000;
        ask("surviveSkinShiyong");
        EXPECT_NE(ask("refreshQianNeng", asked)["code"], 0);  // of an offer that is over
    }
}

TEST_F(Features, AMatchBeginsWithWhatTheWornSkinHasReached) {
    Json& skins = account().ensure("skins");
    skins.ensure("levels").set("13", 4).set("501", 7);
    skins.ensure("forms").set("501", 7);
    for (int skin : {13, 501}) giveSkin(account(), skin);
    for (const auto& [worn, level] : {std::pair{13, 4}, {501, 7}, {502, 7}, {1, 1}}) {
        EXPECT_EQ(ask(worn > 500 ? "set_ni_skin" : "set_skin", {{"skinId", worn}})["code"], 0) << worn;
        for (const char* offer : {"endlessSkinShiyong", "surviveSkinShiyong"})
            EXPECT_EQ(ask(offer)["data"]["skinLv"], level) << worn;
    }
}

// What can be had so often a day, and what so often as long as it is there.
TEST_F(Features, EachDayBringsAsMuchAsTheNext) {
    ask("userInfo");
    account().set("allEvents", true).ensure("recharge").set("total", 5000);
    account().ensure("wallet").set("diamonds", 1'000'000).set("gold", 1'000'000).set("coin", 100'000);
    account().ensure("vip").set("until", -1);
    account().ensure("farm").set("foodValue", 1'000'000);
    for (const char* item : {"54", "57", "45015"}) account().ensure("bag").set(item, 10'000);
    const std::string heart = Resident{3}.accid(), another = Resident{4}.accid();
    struct Row {
        Row(const char* link, Json params, int64_t today, int64_t tomorrow)
            : link(link), params(std::move(params)), today(today), tomorrow(tomorrow) {}
        Row(const char* link, Json params, const char* aDay)
            : Row(link, std::move(params), Economy::amount(aDay), Economy::amount(aDay)) {}
        const char* link;
        Json params;
        int64_t today, tomorrow;
    } rows[] = {
        {"spot_guard", {{"_accid", heart}}, 1, 1},
        {"spot_guard", {{"_accid", another}}, 1, 1},
        {"sign_reward", {{"signt", 2}}, 1, 1},
        {"manghe_freeGold", {}, "blindBox.goldAdvertsADay"},
        {"manghe_choujiang", {{"lotType", 2}}, "draw.freeADay"},
        {"manghe_choujiang", {{"isVideo", 1}}, "blindBox.advertsADay"},
        {"edenParkSeek", {{"price", 0}}, 1, 1},
        {"edenParkSeek", {{"isVideo", 1}}, 2, 2},
        {"vvipDailyreward", {{"lv", 10}}, 1, 1},
        {"vvipLvreward", {{"lv", 1}}, 1, 0},
        {"vip_daily_reward", {}, 1, 1},
        {"seeAdGetReward", {{"id", 1}}, "reviveCards.0.aDay"},
        {"exchange", {{"id", 3}}, "reviveCards.2.aDay"},
        {"seeAdExchange", {}, "recast.advertsADay"},
        {"snake_feed_video_food", {}, "soulSnake.videosADay"},
        {"classic_buy_power", {}, 3, 3},
        {"classic_free_power", {}, 1, 1},
        {"yi_yuan_reward", {}, 1, 1},
        {"carnival_makeWish", {{"propId", 1}}, "carnival.wishes"},
        {"ni_skin_lottery_free_coin", {}, 1, 1},
        {"newYear_dailyFree", {}, 1, 1},
        {"newYear_exchangeReward", {{"id", 45001}}, 5, 5},
        {"ni_activity_shop_buy", {{"cloudId", 1}}, 1, 1},
        {"ni_activity_shop_buy", {{"cloudId", 2}}, 3, 0},
        {"history_black_shop_buy", {{"cloudId", 2}}, 3, 0},
        {"ni_skin_lottery_exchange", {{"times", 20}}, 3, 0},
        {"activityzx_exchange_get2", {{"exchangeId", 3}}, 5, 0},
        {"space_time_box_receive_reward", {{"id", 4}}, 1, 0},
        {"treasure_box_exchange_get", {{"exchangeId", 6}}, 10, 0},
        {"treasure_chest_lottery", {{"type", 2}}, 14, 6},
        {"txz_exchange", {{"exchangeId", 4}}, 14, 6},
        {"track_authorized_rewards", {}, 1, 0},
        {"pay", {{"productId", 541}}, 1, 1},
        {"pay", {{"productId", 546}}, 1, 1},
        {"pay", {{"productId", 551}}, 2, 0},
        {"pay", {{"productId", 554}}, 2, 2},
        {"pig_exchange", {{"id", 1}}, 1, 1},
        {"fine_food_turn", {{"type", 1}}, "farm.wheel.aDay"},
        {"fine_food_turn", {{"type", 2}}, 5, 5},
        {"superBox", {{"type", 0}}, "farm.superBox.aDay"},
        {"superBox", {{"type", 1}}, "farm.superBox.adsADay"},
        {"speedTime", {{"type", 0}}, "farm.speedUp.aDay"},
        {"speedTime", {{"type", 1}}, "farm.speedUp.adsADay"},
        {"autoMerge", {}, "farm.autoMergesADay"},
        {"foodValueReceive", {}, "farm.freeValueADay"},
    };
    now = dayStart(gameDay(now) + 1);
    ask("treasure_chest_lottery_page");
    set("events.11.props.101", 10'000);
    int order = 0;
    for (int day : {0, 1}) {
        const Json box = ask("manghe_main")["data"]["list"][0]["id"];  // the day's own
        std::vector<int64_t> had(std::size(rows));
        for (int hour = 0; hour < 7; ++hour, now += 3 * 3600'000)  // the last one is at six in the evening
            for (size_t i = 0; i < 2 * std::size(rows); ++i)
                had[i / 2] += ask(rows[i / 2].link,
                                  Json(rows[i / 2].params).set("orderId", ++order).set("themeId", box))["code"] == 0;
        for (size_t i = 0; i < std::size(rows); ++i)
            EXPECT_EQ(had[i], day ? rows[i].tomorrow : rows[i].today) << rows[i].link << rows[i].params.dump();
        now = dayStart(gameDay(now) + 1);
    }
}

// Whatever is for sale: who can't pay gets nothing, and who can pays.
TEST_F(Features, NothingIsHadForNothing) {
    account().set("allEvents", true).ensure("recharge").set("total", 5000);
    ask("userInfo");
    set("user.freeModifyName", false);
    set("user.freeModifySex", false);
    ask("refresh_goods");
    const Json task = ask("txz_task_list")["data"]["list"][0]["id"];
    const Json trial = ask("endlessSkinShiyong")["data"]["matchId"];
    const struct {
        const char* link;
        Json params;
        bool draws = false;  // which may bring money, too
    } rows[] = {
        {"exchange", {{"id", 2}}},
        {"buy_prop", {{"propId", 45011}, {"propNum", 1}}},
        {"consume_prop", {{"propId", 45011}, {"propNum", 1}}},
        {"manghe_choujiang", {{"themeId", 1001}, {"type", 1}}, true},
        {"manghe_choujiang", {{"themeId", 1001}, {"type", 2}}, true},
        {"manghe_choujiang", {{"themeId", 1004}, {"type", 1}}, true},
        {"edenParkSeek", {{"type", 2}}, true},
        {"luck_lottery_lottery", {{"id", 1}}, true},
        {"skin_lottery_lottery", {{"type", 2}}, true},
        {"fight_resurrection", {}},
        {"survive_resurrection", {{"type", 0}}},
        {"more_model_resurrection", {{"type", 1}}},
        {"devour_resurrection", {{"type", 1}, {"roomId", 3}}},
        {"classic_buy_power", {}},
        {"classic_buy", {{"skinId", 50006}}},
        {"txz_purchase_level", {{"gradeNum", 1}}},
        {"txz_exchange", {{"exchangeId", 8}}},
        {"txz_finish_task", {{"taskId", task}}},
        {"modifyUserInfo", {{"nickname", "大蛇王"}}},
        {"modifyAgeSex", {{"sex", 1}}},
        {"kill_obtain", {{"skinId", 2004}}},
        {"pendant_obtain", {{"skinId", 3003}}},
        {"skinUpgrade", {{"skinId", 1}}},
        {"skinUpgrade", {{"skinId", 15}}},
        {"upgradeEntry", {{"skinId", 3}, {"res", 1}}},
        {"ni_activity_shop_buy", {{"cloudId", 1}}},
        {"history_black_shop_buy", {{"cloudId", 5}}},
        {"refresh_goods", {}},  // the first was free
        {"refreshQianNeng", {{"matchId", trial}}},
        {"treasure_chest_lottery", {{"type", 1}}},
        {"newYear_lottery", {{"num", 1}}, true},
        {"newYear_exchange", {{"num", 1}}},
        {"newYear_exchangeReward", {{"id", 45001}}},
        {"ni_skin_lottery_exchange", {{"times", 1}}},
        {"space_time_box_exchange", {{"num", 1}}},
        {"space_time_box_receive_reward", {{"id", 1}}},
        {"activityzx_exchange_get2", {{"exchangeId", 3}}},
        {"treasure_box_exchange_get", {{"exchangeId", 6}}},
        {"carnival_orderExchange", {{"propId", 45002}}},
        {"colorful_exchange", {{"num", 1}}},
        {"pig_exchange", {{"id", 1}}},
        {"fine_food_turn", {{"type", 1}}, true},
        {"superBox", {{"type", 0}}},
        {"speedTime", {{"type", 0}}},
        {"snake_feed_feed", {{"id", 45019}}},
        {"openBox", {{"box_id", 44017}, {"num", 1}}, true},
        {"sendGift", {{"propId", 40003}, {"propNum", 1}, {"toAccid", Resident{3}.accid()}}},
        {"sendGift", {{"propId", 40101}, {"propNum", 1}, {"toAccid", Resident{3}.accid()}}},
    };
    const auto purse = [&](int64_t each) {
        for (const char* money : {"gold", "diamonds", "coin", "colorful"}) account().ensure("wallet").set(money, each);
        Json& bag = account().ensure("bag") = Json::object();
        for (int item : {54, 55, 56, 57, 1015, 40101, 44017, 45001, 45002, 45009, 45011, 45015, 45019, 45025})
            bag.set(std::to_string(item), each);
        account().ensure("timedItems") = Json::list();
        account().ensure("farm").set("foodValue", each);
        account().ensure("events").ensure("11").ensure("props").set("101", each);
    };
    const auto owned = [&] {
        return Json::list({account()["wallet"], account()["bag"], account()["farm"]["foodValue"],
                           account()["events"]["11"]["props"]});
    };
    const auto paid = [](const Json& before, const Json& after) {
        bool less = before[2].integer() > after[2].integer();
        for (int i : {0, 1, 3})
            for (const auto& [what, had] : before[i].members()) less |= had.integer() > after[i][what].integer();
        return less;
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.link + row.params.dump());
        now += 1000;
        ask("treasure_chest_lottery_page");
        purse(0);
        const Json poor = owned(), skins = account()["skins"];
        EXPECT_NE(ask(row.link, row.params)["code"], 0);
        EXPECT_EQ(owned(), poor);
        EXPECT_EQ(account()["skins"], skins);
        purse(100'000);
        const Json rich = owned(), whole = account();
        EXPECT_EQ(ask(row.link, row.params)["code"], 0);
        const Json after = owned();
        EXPECT_TRUE(paid(rich, after));
        if (row.draws) continue;
        for (const int missing : {1, 0}) {  // who has just enough gets it, too
            account() = whole;
            purse(0);
            const auto leave = [&](Json& place, const Json& had, const Json& left) {
                for (const auto& [what, num] : had.members())
                    if (const int64_t price = num.integer() - left[what].integer(); price > 0)
                        place.set(what, price - missing);
            };
            leave(account().ensure("wallet"), rich[0], after[0]);
            leave(account().ensure("bag"), rich[1], after[1]);
            leave(account().ensure("events").ensure("11").ensure("props"), rich[3], after[3]);
            account().ensure("farm").set("foodValue", rich[2].integer() - after[2].integer() - missing);
            EXPECT_EQ(ask(row.link, row.params)["code"] == 0, missing == 0) << missing;
        }
    }
}

// The game tells the price, the step or the round that its player has read. When it was another one, nothing is taken.
TEST_F(Features, NobodyPaysForAnotherThingThanTheyRead) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 100'000).set("gold", 1'000'000);
    for (const char* item : {"45025", "45023"}) account().ensure("bag").set(item, 1000);
    giveSkin(account(), 501);
    const Json task = ask("txz_task_list")["data"]["list"][0]["id"];
    ask("edenParkSeek");
    ask("upgradeEntry", {{"skinId", 3}, {"res", 1}});
    const struct {
        const char* link;
        Json params;
        const char* read;
    } rows[] = {{"edenParkSeek", {}, "price"},
                {"refresh_goods", {}, "price"},
                {"classic_buy_power", {}, "price"},
                {"txz_refresh_task", {{"taskId", task}}, "price"},
                {"luck_lottery_lottery", {{"id", 1}}, "round"},
                {"skin_lottery_lottery", {}, "round"},
                {"manghe_choujiang", {{"themeId", 1001}, {"type", 1}}, "tickets"},
                {"skinUpgrade", {{"skinId", 1}}, "lv"},
                {"ni_theme_upgrade", {{"themeId", 501}}, "step"},
                {"replaceEntry", {{"skinId", 3}, {"res", 1}}, "upgradeId"},
                {"upgradeEntry", {{"skinId", 3}, {"res", 1}}, "upgradePicture"}};
    for (const auto& row : rows) {
        const std::string before = account()["wallet"].dump() + account()["bag"].dump() + account()["skins"].dump();
        EXPECT_NE(ask(row.link, Json(row.params).set(row.read, 77))["code"], 0) << row.link;
        EXPECT_EQ(account()["wallet"].dump() + account()["bag"].dump() + account()["skins"].dump(), before);
        EXPECT_EQ(ask(row.link, row.params)["code"], 0) << row.link;
    }
}

TEST_F(Features, WhatIsLockedIsHadOnceItsTimeHasCome) {
    account().set("allEvents", true);
    ask("userInfo");
    for (const char* item : {"54", "45015"}) account().ensure("bag").set(item, 100'000);
    const struct {
        const char* link;
        Json params;
        const char* path;
        Json from, to;
    } rows[] = {
        {"txz_exchange", {{"exchangeId", 2}}, "pass.level", 9, 10},
        {"txz_exchange", {{"exchangeId", 3}}, "pass.level", 19, 30},
        {"txz_exchange", {{"exchangeId", 1}}, "pass.king", false, true},
        {"space_time_box_exchange", {{"num", 1}}, "recharge.total", 597, 598},
        {"space_time_box_receive_reward", {{"id", 4}}, "recharge.total", 597, 598},
        {"pay", {{"productId", 521}}, "recharge.total", 597, 598},
        {"vvip_red_package", {{"splitNum", 5}}, "recharge.total", 5, 6},
        {"classic_start", {{"stage", 2}}, "classic.stages.1.passed", false, true},
        {"carnival_makeWish", {{"propId", 1}}, "carnival.phase", 2, 1},
        {"carnival_orderExchange", {{"propId", 44017}}, "carnival.phase", 0, 2},
    };
    for (const auto& row : rows)
        for (const bool late : {false, true}) {
            set(row.path, late ? row.to : row.from);
            EXPECT_EQ(ask(row.link, row.params)["code"] == 0, late) << row.link << row.path;
        }
}

TEST_F(Features, WhatIsReachedIsClaimedOnce) {
    account().set("allEvents", true);
    const int64_t today = gameDay(now);
    Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
    const Json ladder = events.find("actType", 2)->at("activity_id");
    const std::string paidToday = "recharge.days." + std::to_string(today) + ".all";
    const Json lengths{{"day", today}, {"total", 1000}, {"plain", Json::list()}, {"forAd", Json::list()}};
    Json stages = Json::object();
    for (int stage = 1; stage <= 20; ++stage) stages.set(std::to_string(stage), {{"passed", true}});
    const struct {
        const char* link;
        std::vector<Json> claims;
        const char* path;
        Json reached;
    } rows[] = {
        {"snake_feed_reward", {{{"lv", 2}, {"type", 0}}, {{"lv", 2}, {"type", 1}}}, "soulSnake.metres", 50},
        {"dress_up_reward", {{{"lv", 13}, {"type", 0}}, {{"lv", 13}, {"type", 1}}}, "user.dress_lv", 13},
        {"devour_task_receive", {{{"taskId", 1}}}, "blackHole.tasks.kills", 20},
        {"treasure_cumulative", {{{"num", 4}, {"actId", 9000 + today / 14}}}, "hunt.value", 4},
        {"txz_level_reward", {{{"lvStr", "2"}, {"getType", 1}}}, "pass.level", 2},
        {"txz_level_reward", {{{"lvStr", "2"}, {"getType", 2}}}, "pass.king", true},
        {"endless_daily_reward139",
         {{{"num", 1000}, {"type", 0}}, {{"num", 1000}, {"type", 1}}},
         "dayTotals.endless",
         lengths},
        {"survive_daily_reward",
         {{{"num", 500}, {"type", 0}}, {{"num", 500}, {"type", 1}}},
         "dayTotals.survival",
         Json(lengths).set("total", 500)},
        {"star_reward",
         {{{"num", 10}, {"type", 1}, {"special", 0}}, {{"num", 10}, {"type", 1}, {"special", 1}}},
         "starWelfare.season.stars",
         10},
        {"pig_task_reward", {{{"id", 9}, {"type", 1}}, {{"id", 9}, {"type", 2}}}, "farm.today.tasks.9", 1000},
        {"carnival_taskReward", {{{"taskId", 1}}}, "endless.played", 1},
        {"classic_chapter_reward", {{{"chapter", 1}}}, "classic.stages", stages},
        {"activityzx_sign_get2", {{{"signDay", 3}}}, "events.1.signed", 3},
        {"activityzx_task_get2", {{{"taskId", 1}}}, "events.1.tasks.matches", 3},
        {"treasure_box_task_get", {{{"taskId", 2}}}, "history.matches", 5},
        {"ni_activity_sign_reward", {{{"day", 3}}}, "history.days", 1000},
        {"recharge_reward", {{{"amount", 6}}}, "recharge.total", 6},
        {"consume_reward", {{{"amount", 100}}}, "spentDiamonds", 100},
        {"upgrade_act_reward", {{{"taskId", 1}}}, "progress.advanced", 1},
        {"readNameReward", {Json::object()}, "identity.reward", true},
        {"cumulative_recharge_reward", {{{"actId", ladder}, {"amount", 6}}}, paidToday.c_str(), 6},
    };
    const auto belongings = [this] {
        const Json& mine = account();
        return mine["wallet"].dump() + mine["bag"].dump() + mine["farm"]["foodValue"].text() +
               mine["carnival"]["points"].text() + mine["events"]["11"]["props"].dump();
    };
    for (const auto& row : rows) {
        const auto claim = [&] {
            std::string all;
            for (const Json& one : row.claims) {
                const std::string before = belongings();
                const bool paid = ask(row.link, one)["code"] == 0;
                EXPECT_EQ(belongings() != before, paid) << row.link;
                all += paid ? '+' : '-';
            }
            return all;
        };
        EXPECT_EQ(claim(), std::string(row.claims.size(), '-')) << row.link;
        set(row.path, row.reached);
        EXPECT_EQ(claim(), std::string(row.claims.size(), '+')) << row.link;
        EXPECT_EQ(claim(), std::string(row.claims.size(), '-')) << row.link;
    }
}

TEST_F(Features, TheFirstSkinEvolvesForGoldAlone) {
    const int64_t gold = wallet("gold");
    EXPECT_GT(ask("skinUpgrade", {{"skinId", 1}})["data"]["dressInfo"]["add_dress"].integer(), 0);
    EXPECT_EQ(account()["dressUntold"].integer(), 0);  // no later reward tells it again
    EXPECT_LT(wallet("gold"), gold);
    EXPECT_EQ(account()["skins"]["levels"]["1"], 2);
    account().ensure("wallet").set("gold", 0);
    EXPECT_EQ(ask("skinUpgrade", {{"skinId", 1}})["message"], "金币不足");
}

TEST_F(Features, AnOrderIsBookedOnce) {
    int64_t before = wallet("diamonds");
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(ask("pay", {{"productId", "3"}, {"price", 0}, {"orderId", "first"}})["code"], 0);
    EXPECT_EQ(wallet("diamonds"), before + 330);
    EXPECT_EQ(ask("vvipInfo")["data"]["amount"], 30);
    EXPECT_EQ(ask("refresh_hall")["data"]["vvip"], ask("vvipInfo")["data"]);
    EXPECT_NE(ask("pay", {{"productId", 12345}})["code"], 0);
    ask("pay", {{"productId", 101}, {"orderId", "second"}});
    EXPECT_EQ(ask("colorful_list")["data"]["colorfulDiamonds"], 60);
    before = wallet("diamonds");
    for (int order = 0; order < 120; ++order)
        for (const bool again : {false, true})
            EXPECT_EQ(ask("pay", {{"productId", 1}, {"orderId", order}})["repeated"].flag(), again) << order;
    EXPECT_EQ(wallet("diamonds"), before + 120 * 60);
}

TEST_F(Features, WhatIsThereOnceIsNotPaidForTwice) {
    constexpr int kFirst = 201, kNewcomer = 211, kSkinPack = 212, kOneYuan = 231, kKingPass = 251;
    for (int product : {kFirst, kNewcomer, kSkinPack, kOneYuan, kKingPass}) {
        EXPECT_EQ(ask("pay", {{"productId", product}, {"orderId", product}})["code"], 0) << product;
        const Json paid = account()["recharge"], purse = account()["wallet"];
        EXPECT_NE(ask("pay", {{"productId", product}, {"orderId", -product}})["code"], 0) << product;
        EXPECT_EQ(account()["recharge"], paid) << product;
        EXPECT_EQ(account()["wallet"], purse) << product;
    }
}

TEST_F(Features, ASurvivalThatNobodyAnnouncedEarnsLikeAnyOther) {
    for (const int score : {900, 700}) {
        ask("survival_resurrection_popup");
        now += 60'000;
        ask("settleSC", {{"score", score}, {"addedScore", score}});
        const int64_t gold = wallet("gold");
        ask("surviveSettleCurReward", {{"type", 1}});
        EXPECT_GT(wallet("gold"), gold);
    }
}

TEST_F(Features, AMatchEarnsOnceHoweverOftenItIsSettled) {
    const Json result{{"len", 9000}, {"addedLen", 9000}, {"kill", 4}, {"rank", 2}};
    int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    ask("fight_start");
    EXPECT_NE(ask("endlessSettleCurReward", {{"type", 1}})["code"], 0);
    now += 10 * 60'000;
    Json first = ask("settleWJ", result);
    EXPECT_EQ(ask("settleWJ", result)["data"], first["data"]);
    EXPECT_EQ(wallet("gold"), gold + first["data"]["cur_reward"]["nggold"].integer());
    Json claimed = ask("endlessSettleCurReward", {{"type", 1}});
    EXPECT_EQ(ask("endlessSettleCurReward", {{"type", 1}})["data"], claimed["data"]);  // the answer got lost
    EXPECT_EQ(wallet("gold"), gold + claimed["data"]["nggold"].integer());
    EXPECT_EQ(wallet("diamonds"), diamonds + claimed["data"]["diamonds"].integer());
    ask("fight_start");
    EXPECT_EQ(ask("settleWJ", {{"len", -5}, {"addedLen", "x"}})["data"]["cur_reward"]["nggold"], 0);
}

TEST_F(Features, ADayEarnsSoMuchAndNoMore) {
    int earning = 0;
    for (int i = 0; i < 60; ++i) {
        ask("fight_start");
        earning += ask("settleWJ", {{"len", 1000 + i}})["data"]["cur_reward"]["no_reward"] == false;
    }
    EXPECT_EQ(earning, 50);
    now += 24 * 3600'000;
    ask("fight_start");
    EXPECT_EQ(ask("settleWJ", {{"len", 1000}})["data"]["cur_reward"]["no_reward"], false);
}

// Both modes with rooms have a hall of honours of their own. The best tier stays when the stars are gone.
TEST_F(Features, AMatchInARoomHonoursItsOwnMode) {
    account().erase("honours");
    account().ensure("rank").set("stars", 50);
    account().ensure("blackHole").set("stars", 12);
    const auto told = [this](const char* page) {
        const Json data = ask(page)["data"];
        std::string all;
        for (const char* field : {"totalPlay", "totalMvp", "totalKill", "maxKill", "maxLen", "maxWeight"})
            all += data["matchInfo"][field].text() + " ";
        for (const Json& title : data["honorList"]) all += title["id"].text() + "x" + title["num"].text() + " ";
        return all;
    };
    const auto best = [this](const char* page) { return ask(page)["data"]["highestMatch"]["id"].integer(); };
    const int64_t team = best("team_pattern"), hole = best("devour_pattern");
    const struct {
        const char* model;
        int mode, kills, length, weight;
        bool mvp;
        Json titles;
    } matches[] = {{"rank", arena::team, 9, 2000, 0, true, Json::list({1, 3})},
                   {"rank", arena::team, 4, 3000, 0, false, Json::list({3})},
                   {"devour", arena::devour, 12, 100, 70'000, false, Json::list({6})}};
    for (const auto& one : matches) {
        account().set("room", {{"id", 7}, {"model", one.model}});
        server.schedule("100001", kMatchOver,
                        {{"roomId", 7},
                         {"status", "1"},
                         {"fightModel", one.mode},
                         {"kill", one.kills},
                         {"len", one.length},
                         {"weight", one.weight},
                         {"mvp", one.mvp},
                         {"titles", one.titles}});
    }
    EXPECT_EQ(told("team_pattern"), "2 1 13 9 3000 0 1x1 3x2 ");
    EXPECT_EQ(told("devour_pattern"), "1 0 12 12 100 70000 6x1 ");
    EXPECT_EQ(account()["progress"]["teamMatches"], 2);
    EXPECT_EQ(account()["events"]["1"]["tasks"], (Json{{"matches", 3}, {"length", 5100}, {"kills", 25}}));
    account().ensure("rank").set("stars", 1);
    account().ensure("blackHole").set("stars", 0);
    EXPECT_EQ(best("team_pattern"), team);
    EXPECT_EQ(best("devour_pattern"), hole);
}

TEST_F(Features, AMatchInARoomMovesTheStarsOfItsMode) {
    ask("star_index");
    set("rank.stars", 2);
    set("blackHole", {{"stars", 2}});
    const struct {
        const char* model;
        int stars;
        const char* told;  // ranked, in the black hole; for the star welfare
    } matches[] = {{"rank", 1, "3 2 1"}, {"rank", -1, "2 2 1"},  {"rank", -1, "1 2 1"},    {"rank", -1, "1 2 1"},
                   {"rank", 9, "2 2 2"}, {"devour", 3, "2 5 2"}, {"devour", 99, "2 12 2"}, {"devour", -3, "2 12 2"}};
    for (const auto& one : matches) {
        account().set("room", {{"id", 7}, {"model", one.model}, {"together", true}});
        server.schedule("100001", kMatchOver,
                        {{"roomId", 7},
                         {"status", "1"},
                         {"fightModel", int(*one.model == 'r' ? arena::team : arena::devour)},
                         {"stars", one.stars},
                         {"kill", 2}});
        EXPECT_EQ(account()["rank"]["stars"].text() + " " + account()["blackHole"]["stars"].text() + " " +
                      account()["starWelfare"]["season"]["stars"].text(),
                  one.told);
    }
    EXPECT_EQ(account()["blackHole"]["tasks"], (Json{{"kills", 6}, {"matches", 3}, {"together", 3}}));
    EXPECT_EQ(account()["history"]["paid"], 8);
    account().ensure("history").set("paid", 50);  // what a day pays
    set("mails", Json::list());
    for (const char* model : {"rank", "devour"}) {
        account().set("room", {{"id", 7}, {"model", model}});
        server.schedule("100001", kMatchOver, {{"roomId", 7}, {"status", "1"}, {"place", 1}});
    }
    EXPECT_TRUE(account()["mails"].empty());
}

TEST_F(Features, ChestsThatRunOutAreOpenedFirst) {
    constexpr int kChest = 44017;
    account().ensure("bag").set(std::to_string(kChest), 3);
    const auto timed = [&](int64_t hours, int num) {
        return Json{{"id", kChest}, {"num", num}, {"limit", now / 1000 + hours * 3600}};
    };
    account().set("timedItems", Json::list({timed(5, 2), timed(-1, 9)}));
    const auto open = [&](int num) {
        const bool opened = ask("openBox", {{"box_id", kChest}, {"num", num}})["code"] == 0;
        return (opened ? "" : "no ") + account()["timedItems"][0]["num"].text() + "/" + std::to_string(has(kChest));
    };
    EXPECT_EQ(open(1), "1/3");
    EXPECT_EQ(open(5), "no 1/3");
    EXPECT_EQ(open(3), "0/1");
}

// By a title's own words the number that brings it; one less doesn't.
TEST_F(Features, ATitleComesWithWhatItNames) {
    const std::map<int, const char*> counted{
        {42002, "endless.best"},     {42003, "survival.best"}, {42005, "history.matches"},  {42009, "user.charm_value"},
        {42010, "history.days"},     {42011, "user.dress_lv"}, {42101, "user.guard_value"}, {42102, "user.guard_value"},
        {42103, "user.guard_value"}, {49001, "history.days"},  {49002, "user.dress_lv"},    {49003, "history.matches"}};
    for (const auto& [id, path] : counted) {
        const char* list = id < 49000 ? "titleList" : "gong_list";
        const auto row = [&, id = id] {
            Json rows = ask(list)["data"]["list"];
            return Json(*rows.find("id", id));
        };
        set("titles", Json::object());
        const std::string words = row()["describe"].text();
        const int need = std::atoi(words.c_str() + words.find_first_of("0123456789"));
        for (const int less : {1, 0}) {
            set("titles", Json::object());
            set(path, need - less);
            EXPECT_EQ(row()["owned"], 1 - less) << words;
        }
    }
}

TEST_F(Features, NobodyWearsWhatTheyLack) {
    account().erase("titles");
    account().ensure("user").set("dress_lv", 1);
    ask("userInfo");
    const std::string face = "{host}/avatar/3.png", before = account()["skins"].dump() + account()["user"].dump();
    const struct {
        const char* link;
        Json params;
        int item;
    } rows[] = {{"set_skin", {{"skinId", 15}}, 15},
                {"set_skin", {{"skinId", 2006}, {"type", 2}}, 2006},
                {"set_pendant", {{"skinId", 3004}}, 3004},
                {"set_ni_skin", {{"skinId", 501}}, 501},
                {"setHeadBox", {{"propId", 41010}}, 41010},
                {"modifyUserInfo", {{"avatar", face}}, 43004},
                {"set_chat_bubble", {{"propId", 47003}}, 47003},
                {"title_set_up", {{"titleId", 42103}, {"type", 1}}, 42103},
                {"set_gong", {{"id", 49004}, {"type", 1}}, 49004},
                {"classic_set_skin", {{"skinId", 50006}}, 50006}};
    for (const auto& row : rows) EXPECT_NE(ask(row.link, row.params)["code"], 0) << row.link;
    EXPECT_EQ(account()["skins"].dump() + account()["user"].dump(), before);
    for (const auto& row : rows) {
        reward(account(), now, {.props = {{row.item, 1}}});
        for (const char* list : {"titleList", "gong_list"}) ask(list);
        EXPECT_EQ(ask(row.link, row.params)["code"], 0) << row.link;
    }
}

// Who leaves the black hole early loses three stars; for an advert two of them come back, three times a day.
TEST_F(Features, StarsThatLeavingCostComeBackForAdverts) {
    for (int day = 0; day < 2; ++day, now += kDay) {
        set("blackHole.stars", 0);
        for (int i = 0; i < 5; ++i) {
            set("blackHole.escape", {{"lost", 3}, {"forLeaving", 2}, {"told", false}});
            for (int again = 0; again < 2; ++again) ask("seeAdRunPunishment");
            EXPECT_EQ(account()["blackHole"]["stars"], 2 * std::min(i + 1, 3));
        }
    }
}

// And the next match as many again.
TEST_F(Features, AMatchHasSoManyRevivals) {
    account().ensure("wallet").set("diamonds", 1'000'000);
    const struct {
        const char *start, *revival;
        Json params;
        int most;
    } modes[] = {{"fight_start", "fight_resurrection", {}, 3},
                 {"more_model_start", "more_model_resurrection", {}, 5},
                 {"big_fight_roomId", "big_fight_resurrection", {{"gear", 0}}, 5},
                 {"big_fight_roomId", "big_fight_resurrection", {{"gear", 1}}, 6}};
    int room = 0;
    for (const auto& mode : modes)
        for (int match = 0; match < 2; ++match, now += 1000) {
            ask(mode.start);
            int revivals = 0, inTheHole = 0;
            ++room;
            for (int i = 0; i < 9; ++i) {
                revivals += ask(mode.revival, Json(mode.params).set("type", 1))["code"] == 0;
                inTheHole += ask("devour_resurrection", {{"type", 1}, {"roomId", room}})["code"] == 0;
            }
            EXPECT_EQ(revivals, mode.most) << mode.revival;
            EXPECT_EQ(inTheHole, 5);
        }
}

TEST_F(Features, LosingOnPurposePaysForTheTimeThatItTook) {
    struct {
        int64_t seconds, gold, diamonds;  // the latter with the advert, which brings the gold once more
    } cases[] = {{11, 18, 0}, {60, 100, 1}, {120, 200, 2}, {900, 200, 2}};
    for (const auto& one : cases) {
        ask("more_model_start", {{"model", "pipeline"}});
        now += one.seconds * 1000;
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        const Json settled = ask("more_model_settle", {{"len", one.seconds}, {"kill", 0}, {"isWin", 0}})["data"];
        EXPECT_EQ(settled["gold"], one.gold);
        EXPECT_EQ(settled["extraDiamond"], one.diamonds);  // as the button promises
        ask("more_model_adSettle");
        EXPECT_EQ(wallet("gold"), gold + 2 * one.gold) << one.seconds;
        EXPECT_EQ(wallet("diamonds"), diamonds + one.diamonds) << one.seconds;
    }
    const int64_t gold = wallet("gold");
    ask("fight_start");
    ask("settleWJ", {{"len", 3}, {"kill", 0}, {"rank", 40}});  // left at once
    EXPECT_LE(wallet("gold"), gold + 1);
}

TEST_F(Features, LivesCostCardsThenDiamonds) {
    server.account("100001").ensure("bag").set(std::to_string(ItemId::reviveCard), 1);
    server.account("100001").ensure("wallet").set("diamonds", 25);
    ask("fight_start");
    EXPECT_EQ(ask("fight_resurrection")["data"]["costPropNum"], 1);
    EXPECT_EQ(ask("fight_resurrection")["data"]["spend"], 10);  // the first one for diamonds
    EXPECT_EQ(ask("fight_resurrection")["code"], -6001);
    EXPECT_EQ(wallet("diamonds"), 15);
}

TEST_F(Features, ReadsIdentityNumbers) {
    struct Case {
        const char* number;
        int status;
    };
    for (const Case& c : {Case{"11010519491231002X", 4},
                          {"11010519491231002x", 4},
                          {"110105201512310023", 3},
                          {"110105194912310021", 5},
                          {"1101051949123100", 5},
                          {"", 5},
                          {"11010519491231O02X", 5}})
        EXPECT_EQ(ask("toIdentification", {{"name", "王"}, {"IdCard", c.number}})["data"]["status"], c.status)
            << c.number;
    EXPECT_EQ(server.account("100001").dump().find("1101051949"), std::string::npos);
}

TEST_F(Features, TheTimeCabinIsDealtAfreshSoOftenADay) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1'000'000);
    const int64_t most = ask("time_shop_index")["data"]["refreshMax"].integer();
    for (int day = 0; day < 2; ++day, now += kDay) {
        for (int64_t i = 0; i < most; ++i) EXPECT_EQ(ask("refresh_goods")["code"], 0);
        EXPECT_NE(ask("refresh_goods")["code"], 0);
    }
}

TEST_F(Features, ARedEnvelopeCanBeTakenForADay) {
    for (const bool late : {false, true}) {
        const std::string id = late ? "late" : "soon";
        giveEnvelope(server, {.id = id, .sender = Resident{8}.accid(), .diamonds = 40, .to = "100001"});
        now += kDay + late * 1000;
        EXPECT_EQ(ask("chat_extract", {{"orderId", id}})["code"] != 0, late);
    }
}

TEST_F(Features, EverySoManyMatchesAreLucky) {
    const int64_t each = Economy::amount("match.endlessLuck.eachMatch");
    int64_t lucky = 0;
    for (int i = 0; i < 2 * each; ++i) {
        ask("fight_start");
        now += 10 * 60'000;
        lucky += ask("settleWJ", {{"len", 20'000 + i}})["data"]["luck_reward"].flag();
    }
    EXPECT_EQ(lucky, 2);
}

TEST_F(Features, NothingIsPaidBeforeItIsDue) {
    account().ensure("lengthEvent").set("total", 1'000'000);
    const Json prize{{"id", 3}};  // after one advert
    EXPECT_NE(ask("length_act_reward", prize)["code"], 0);
    ask("length_act_video", prize);
    const int64_t diamonds = wallet("diamonds");
    for (int again = 0; again < 2; ++again) EXPECT_EQ(ask("length_act_reward", prize)["code"], 0);
    EXPECT_EQ(wallet("diamonds"), diamonds + 5);

    const Json tasks = ask("txz_task_list")["data"]["list"];
    ASSERT_GT(tasks.size(), 0u);
    for (const Json& task : tasks) EXPECT_NE(ask("txz_task_reward", {{"taskId", task["id"]}})["code"], 0);

    account().ensure("recharge").set("total", 1000);
    for (int day = 0; day < 2; ++day, now += kDay) {  // of a VIP's envelopes one a day is free
        EXPECT_EQ(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);
        EXPECT_NE(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);
    }
}

// Also who is further than the waves that are open, and whose record is older than that it was kept.
TEST_F(Features, EachWaveOfTheLengthEventIsToldOnce) {
    const auto matches = [&](const std::string& who, int days, int length) {
        std::string told;
        for (int i = 0; i < 2 * days; ++i, now += i % 2 ? 0 : kDay) {
            ask("fight_start", {}, who);
            now += 10 * 60'000;
            told += ask("settleWJ", {{"len", length}}, who)["data"]["lengthAct"]["status"] == 1 ? '!' : '.';
        }
        return told;
    };
    const std::string quick = "100001", done = "100002", slow = "100003", fresh = "100004";
    account(quick).ensure("lengthEvent").set("total", 1'000'000);
    EXPECT_EQ(matches(quick, 7, 2000), "!.!.!.!.!.....");
    account(done).ensure("lengthEvent").set("total", 1'000'000).set("days", 9);
    for (int id = 1; id <= 25; ++id) account(done).ensure("lengthEvent").ensure("claimed").set(std::to_string(id), 1);
    EXPECT_EQ(matches(done, 1, 2000), "..");
    EXPECT_EQ(matches(slow, 2, 2000), "!!!!");
    account(fresh).erase("veteran");
    ask("userInfo", {}, fresh);
    EXPECT_EQ(matches(fresh, 1, 2000), "..");  // their hall doesn't show it yet
    ask("userInfo", {}, fresh);
    EXPECT_EQ(matches(fresh, 1, 10), "!.");
}

TEST_F(Features, WhatAnOlderPageAsksForAfterItsEventIsRefused) {
    account().set("allEvents", true);
    Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
    const Json* cabin = events.find("actType", 21);
    ASSERT_TRUE(cabin);
    const Json page{{"actId", (*cabin)["activity_id"]}};
    EXPECT_EQ(ask("time_shop_index", page)["code"], 0);
    now += 90 * kDay;
    EXPECT_NE(ask("time_shop_index", page)["code"], 0);
    EXPECT_EQ(ask("time_shop_index")["code"], 0);
}

TEST_F(Features, WardrobeListsTheLatestSkinFirst) {
    account().ensure("skins").set("owned", Json::list({1, 8, 3}));
    const Json wardrobe = ask("userinfo_skin_list")["data"];
    std::string ids;
    for (const Json& skin : wardrobe["skins"]) ids += skin["id"].text() + " ";
    EXPECT_EQ(ids, "3 8 1 ");
}

TEST_F(NewPlayers, HallUnlocksStepByStep) {
    enum { locked, guide, open = 4 };
    auto lockStates = [&] {
        std::map<int64_t, int64_t> all;
        const Json userInfo = ask("userInfo");
        for (const Json& lock : userInfo["unlock_info"]["unlockList"])
            all[lock["id"].integer()] = lock["state"].integer();
        return all;
    };
    auto play = [&](int matches) {
        for (int i = 0; i < matches; ++i) {
            ask("fight_start");
            pass(kMinute);
            ask("settleWJ", {{"len", 500 + i}, {"addedLen", 500 + i}, {"kill", 0}, {"rank", 9}});
        }
    };
    std::map<int64_t, int64_t> locks = lockStates();
    EXPECT_EQ(locks[1], guide);
    EXPECT_EQ(std::ranges::count_if(locks, [](const auto& lock) { return lock.second != locked; }), 1);
    EXPECT_EQ(ask("guide_unlock_status", {{"moduleIds", "2"}})["unlockList"][0]["desc"], "再玩5局解锁");

    play(5);
    locks = lockStates();
    EXPECT_EQ(locks[2], guide);
    EXPECT_EQ(locks[3], open);  // the hall has no button for it, so there is no guide
    EXPECT_EQ(locks[15], locked);
    EXPECT_EQ(locks[11], locked);  // until the player wins a skin
    play(30);
    EXPECT_EQ(lockStates()[5], locked);  // on the first day, nothing is offered for money
    now += kDay;
    EXPECT_EQ(lockStates()[5], guide);

    // On a server for friends, the modes that they play together are unlocked.
    auto friendsLocks = [&] {
        Json states = Json::list();
        const Json reply = ask("guide_unlock_status", {{"moduleIds", "2,27,3"}}, "friend");
        for (const Json& lock : reply["unlockList"]) states.push(lock["state"]);
        return states;
    };
    EXPECT_EQ(friendsLocks(), Json::list({locked, locked, locked}));
    server->options().unlockSharedModes = true;
    EXPECT_EQ(friendsLocks(), Json::list({guide, guide, locked}));
}
