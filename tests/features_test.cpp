// Tests the replies of the server's features to requests as the game sends them.
#include <set>

#include "engine/io/Files.h"
#include "match/Mode.h"
#include "native/Messages.h"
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
#include "tests/server_fixture.h"
#include "tests/timed_server.h"

namespace {
// Drives the game server through its request links and checks the replies together with what the
// requests leave in the player's account. Most cases write the account's fields first to reach a
// state quickly, then send requests and compare the reply code, the reply's data and the stored
// money or items. Time comes from the fixture's `now` in milliseconds, which the cases move by
// hand to reach the next match or day, so calls between two such moves happen at the same moment.
// Room matches take another way: their results are handed to the server with `schedule`, not asked
// for by the player. The order of calls matters in most cases, because one account carries its
// state from step to step.
struct Features : ServerFixture {};
struct NewPlayers : TimedServer {};
}  // namespace

// A fresh account must be able to start a match from its first reply: it has money, a level list
// and a worn skin, and that skin is also in the owned list. A second account must get a nickname
// of its own.
TEST_F(Features, NewPlayerHasAllThatMatchesNeed) {
    Json userInfo = ask("userInfo")["data"];
    EXPECT_GT(userInfo["gold"].integer(), 0);
    EXPECT_GT(userInfo["diamonds"].integer(), 0);
    EXPECT_EQ(userInfo["is_new"], true);
    EXPECT_EQ(userInfo["fightSkin"], userInfo["guideRewardSkin"]);
    EXPECT_TRUE(account()["skins"]["owned"].contains(userInfo["guideRewardSkin"]));
    EXPECT_EQ(userInfo["unlock_info"]["totalUnlock"], true);
    EXPECT_EQ(userInfo["levelConfig"][0]["id"], 30101);
    EXPECT_EQ(userInfo["timestamp"], now);
    EXPECT_NE(userInfo["nickname"], ask("userInfo", {}, "100002")["data"]["nickname"]);
    EXPECT_EQ(ask("fight_ai_config")["code"], 0);
    EXPECT_TRUE(ask("cloudControlSwitch").has("real_name_popup"));
}

// The game also requests the account again while its player is doing something else.
TEST_F(Features, OneTimeNewsWaitForALogin) {
    // All the news is prepared once, before either request. The request marked `afresh` comes
    // first and must show none of it and use none of it up, or the login after it would have
    // nothing left to show. In the other order, the second check would prove nothing.
    addScore(account(), "carnival", 1'000'000, now);
    account().ensure("carnival").set("phase", 2);
    // One millisecond in the past, so the membership has just ended when the login comes.
    account().ensure("vip").set("until", now - 1);
    account().set("posters", "family");
    account().ensure("user").set("is_new", true);
    // The worn skin differs from the guide's reward, so the comparison of `fightSkin` tells
    // whether the reply has switched to that reward. Only the login may do this while the account
    // is marked as new.
    account().ensure("skins").set("worn", 2);
    for (bool isLogin : {false, true}) {
        SCOPED_TRACE(isLogin);
        const Json userInfo = ask("userInfo", isLogin ? Json::object() : Json{{"afresh", true}})["data"];
        EXPECT_EQ(!userInfo["carnival"]["reward"].empty(), isLogin);
        EXPECT_EQ(userInfo["vip_expire_popup"], int(isLogin));
        EXPECT_EQ(!account()["popups"].empty(), isLogin);
        EXPECT_EQ(userInfo["fightSkin"] == userInfo["guideRewardSkin"], isLogin);
    }
    // The same poster setting leads to different panels: without a family the player gets the
    // panel to apply, and with `joined` set the panel to enter. The popups and the poster's turn
    // are reset in between, so the second login can choose again.
    EXPECT_EQ(account()["popups"][0]["moduleId"], ModuleId::ApplyFamilyPanel);
    account().ensure("family").set("joined", true);
    set("popups", Json::list());
    set("posterTurns.asked", false);
    ask("userInfo");
    EXPECT_EQ(account()["popups"][0]["moduleId"], ModuleId::FamilyEnterPanel);
}

// The lists of winners and exchanges show invented entries of residents. They must be as likely as real ones.
TEST_F(Features, ResidentsWinAndExchangeWhatPlayersCan) {
    ask("userInfo");
    account().set("allEvents", true);
    const Json& prizes = Economy::at("tickets.playGame.prizes");
    std::vector<double> percent(prizes.size());
    // Each matching line adds 100 / (300 * 8), about 0.042 percentage points. A prize seen in 600
    // of the 2400 lines therefore ends at 25. The sum assumes eight lines an hour; fewer would
    // lower all the shares.
    constexpr int kHours = 300, kLines = 8, kPlayGame = 26;
    // One step is an hour, so the samples cover twelve and a half days.
    for (int hour = 0; hour < kHours; ++hour, now += kDay / 24) {
        // The list is requested anew each hour, so the draw is addressed by the id that is valid
        // at that time. `draw` refers into `events`, which must therefore live until the end of
        // the step.
        Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
        const Json& draw = *events.find("actType", kPlayGame);
        const Json lines = ask("jlottery_carousel", {{"actId", draw["activity_id"]}})["data"]["history"];
        // A line is matched by its end, which is a space, the item's name, "x" and the number. The
        // leading space keeps a name from matching when it is only the tail of a longer one.
        for (const Json& line : lines)
            for (int i = 0; i < int(prizes.size()); ++i)
                if (line["content"].text().ends_with(" " + itemName(prizes[i]["id"].integer()) + "x" +
                                                     prizes[i]["num"].text()))
                    percent[size_t(i)] += 100.0 / (kHours * kLines);
    }
    // `of1000` counts in thousandths, so 250 means 25 percent. The tolerance of 5 percentage
    // points leaves room for the spread of the samples.
    for (int i = 0; i < int(prizes.size()); ++i)
        EXPECT_NEAR(percent[size_t(i)], prizes[i]["of1000"].number() / 10, 5) << prizes[i].dump();

    const Json goods = ask("carnival_shopList")["data"]["list"],
               exchanged = ask("carnival_index")["data"]["exchangeRecord"];
    // With an empty record the loops below would compare nothing and the test would pass without a
    // check.
    EXPECT_FALSE(exchanged.empty());
    for (const Json& exchange : exchanged)
        for (const Json& offer : goods)
            if (offer["name"] == exchange["tradeName"]) {
                // Exchanges are linked to offers by name alone. An entry whose name is not in the
                // shop's list is passed over here.
                EXPECT_EQ(offer["propType"], 2) << offer["name"].text();
            }
}

// A blind box contains the pieces of the skins that name it as their source. Pieces of other ornaments are only in the
// boxes that these name.
TEST_F(Features, BlindBoxesContainTheSkinsThatNameThem) {
    const Json skins = Files::readJson("tables/skinClient.json");
    // The offers are checked at eight dates, 14 days apart, because both the boxes and the
    // exceptions for the wish pool depend on the time.
    for (int round = 0; round < 8; ++round, now += 14 * kDay) {
        const Json boxes = ask("manghe_main")["data"]["list"];
        // Box and item are packed into one number: item 345 in box 1001 becomes 10,010,345. This
        // stays unique only while item ids are below 10,000.
        std::set<int64_t> drawn;
        for (const Json& box : boxes)
            for (const char* tier : {"mystical", "rare", "normal"})
                for (const Json& item : box[tier]) drawn.insert(box["id"].integer() * 10'000 + item.integer());
        for (const auto& [id, skin] : skins.members()) {
            const int item = std::stoi(id);
            // Only skins with `getWay` 0 must be in a box. Those that the wish pool holds
            // exclusively at this time are left out, and since that depends on `now`, the choice
            // is made again in each round.
            if (skin["getWay"].integer() != 0 || isWishPoolOnly(item, now)) continue;
            // The box id is the theme plus 1000, so a skin of theme 1 is looked for in box 1001.
            const int64_t box = 1000 + table("items")[id]["theme"].integer();
            EXPECT_TRUE(drawn.contains(box * 10'000 + Skins::pieceItemOf(item))) << skin["name"].text();
        }
        constexpr int kPieces = 3;
        for (const char* ornaments : {"kill_list", "pendant_list"}) {
            const Json rows = ask(ornaments)["data"]["list"];
            // The condition on `unlockType` stands in the loop's own condition, so rows with
            // another type run it zero times. For the others all ten themes are tried: the piece
            // must be in the box of its own theme and in none of the other nine.
            for (const Json& row : rows)
                for (int64_t theme = 1; theme <= 10 && row["unlockType"].integer() == kPieces; ++theme)
                    EXPECT_EQ(drawn.contains((1000 + theme) * 10'000 + row["debrisId"].integer()),
                              theme == row["themeId"].integer())
                        << row["name"].text();
        }
    }
}

// Five followed players bring the new avatar, and its mark depends on the day it came.
TEST_F(Features, NewAvatarIsMarkedForADay) {
    const auto newAvatar = [this] { return ask("refresh_hall")["data"]["newAvatarTips"]; };
    for (const char* accid : {"1", "2", "3", "4", "5"}) account().ensure("follows").push(accid);
    // Asked twice, because reading the mark must not use it up within the day.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(newAvatar(), 43005);
    now += kDay;
    EXPECT_EQ(newAvatar(), 0);
    account().erase("newAvatarDay");  // as in old accounts
    // Without a stored day the avatar counts as old, so an account that lacks the field doesn't
    // show the mark.
    EXPECT_EQ(newAvatar(), 0);
}

TEST_F(Features, TrialsAreRareAndOnlyOfMissingSkins) {
    // Builds one letter per number of matches played, from 0 to 11. The number is written straight
    // into the history, so no match has to be played.
    auto offersByMatch = [this](const char* link, const char* skin) {
        std::string offers;
        for (int played = 0; played < 12; ++played) {
            account().ensure("history").set("matches", played);
            offers += ask(link)["data"][skin].integer() > 0 ? 'o' : '-';
        }
        return offers;
    };
    // The first offer comes after 6 matches and the next after 9, at positions 6 and 9 of the
    // string. Both modes follow the same rhythm.
    EXPECT_EQ(offersByMatch("endlessSkinShiyong", "trialSkinId"), "------o--o--");
    EXPECT_EQ(offersByMatch("surviveSkinShiyong", "skinId"), "------o--o--");
    // With these four skins owned, 13 is the only one left to offer.
    account().ensure("skins").set("owned", Json::list({10, 16, 11, 15}));
    // 6 is a number of matches at which an offer is due, as the strings above show. With another
    // number the reply could be 0 for that reason alone.
    account().ensure("history").set("matches", 6);
    // Repeated so that a random choice among several skins would show up as a different id.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(ask("endlessSkinShiyong")["data"]["trialSkinId"], 13);
    account().ensure("skins").ensure("owned").push(13);
    // When all candidates are owned there is no offer, although one would be due.
    EXPECT_EQ(ask("endlessSkinShiyong")["data"]["trialSkinId"], 0);
}

// Each change of an offer costs more than the last. The next match begins with the first price again.
TEST_F(Features, ChangingATrialCostsTheShownPrice) {
    // One match costs 100 + 300 gold and 10 + 10 diamonds, so two matches take 800 gold and 40
    // diamonds. The wallet covers both with some left over.
    account().ensure("wallet").set("gold", 1000).set("diamonds", 100);
    for (int match = 0; match < 2; ++match, now += 60'000) {
        Json offer = ask("endlessSkinShiyong")["data"];
        const Json params{{"matchId", offer["matchId"]}};
        // The price on display is checked before the change and the wallet after it, so what the
        // player saw is what was taken. A currency that the step doesn't use must stay as it was.
        for (const auto& [gold, diamonds] : {std::pair{100, 0}, {300, 0}, {0, 10}, {0, 10}}) {
            EXPECT_EQ(offer["refreshGold"], gold);
            EXPECT_EQ(offer["refreshDiamonds"], diamonds);
            const int64_t goldBefore = wallet("gold"), diamondsBefore = wallet("diamonds");
            // The reply to a change is itself the next offer and carries the next price, so it
            // replaces `offer` for the following step.
            offer = ask("refreshQianNeng", params)["data"];
            EXPECT_EQ(wallet("gold"), goldBefore - gold);
            EXPECT_EQ(wallet("diamonds"), diamondsBefore - diamonds);
        }
        now += 60'000;
        // The offer for the other mode takes the place of this one. A change that still names the
        // old match must then be refused.
        ask("surviveSkinShiyong");
        EXPECT_NE(ask("refreshQianNeng", params)["code"], 0);  // the offer has ended
    }
}

// Both offers report the level of the skin that is worn at that time, not of the skin on offer.
TEST_F(Features, TrialOffersNameTheLevelOfTheWornSkin) {
    Json& skins = account().ensure("skins");
    skins.ensure("levels").set("13", 4).set("501", 7);
    skins.ensure("forms").set("501", 7);
    for (int skin : {13, 501}) giveSkin(account(), skin);
    // Skin 502 was not given and has no level of its own, yet it can be worn and reports the 7
    // stored for 501. Skin 1 has no stored level in this test and reports 1.
    for (const auto& [worn, level] : {std::pair{13, 4}, {501, 7}, {502, 7}, {1, 1}}) {
        // Skins with ids above 500 are put on with a request of their own.
        EXPECT_EQ(ask(worn > 500 ? "set_ni_skin" : "set_skin", {{"skinId", worn}})["code"], 0) << worn;
        for (const char* offer : {"endlessSkinShiyong", "surviveSkinShiyong"})
            EXPECT_EQ(ask(offer)["data"]["skinLv"], level) << worn;
    }
}

// The number of times that each offer can be used on one day, and on the next.
TEST_F(Features, DailyLimitsHoldAndRestart) {
    ask("userInfo");
    // The account is made rich and privileged on purpose: when a request is refused below, the
    // reason should be its limit and not a missing price or condition.
    account().set("allEvents", true).ensure("recharge").set("total", 5000);
    account().ensure("wallet").set("diamonds", 1'000'000).set("gold", 1'000'000).set("coin", 100'000);
    account().ensure("vip").set("until", -1);
    account().ensure("farm").set("foodValue", 1'000'000);
    for (const char* item : {"54", "57", "45015"}) account().ensure("bag").set(item, 10'000);
    // Two residents with the same request show that this limit counts per resident: using up one
    // must leave the other its own turn.
    const std::string friendId = Resident{3}.accid(), otherId = Resident{4}.accid();
    // Each row gives the successes expected on the first and on the second day. 1 and 1 is a daily
    // limit, 1 and 0 an offer that comes once, and 14 and 6 a total of 20 that the first day can't
    // exhaust.
    struct Row {
        Row(const char* link, Json params, int64_t today, int64_t tomorrow)
            : link(link), params(std::move(params)), today(today), tomorrow(tomorrow) {}
        // Takes the limit from the economy's settings, so a change there needs no change here. It
        // must not exceed the 14 tries of a day, and it applies to both days.
        Row(const char* link, Json params, const char* path)
            : Row(link, std::move(params), Economy::amount(path), Economy::amount(path)) {}
        const char* link;
        Json params;
        int64_t today, tomorrow;
    } rows[] = {
        {"spot_guard", {{"_accid", friendId}}, 1, 1},
        {"spot_guard", {{"_accid", otherId}}, 1, 1},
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
    // Begins at the start of a game day, so that all seven rounds, three hours apart, fall within
    // the same one.
    now = dayStart(gameDay(now) + 1);
    // Requested before the amount below is stored, so that this request can't overwrite it.
    ask("treasure_chest_lottery_page");
    set("events.11.props.101", 10'000);
    // Runs on over both days. A payment whose order id was used before would count as a repetition
    // and not as a new purchase.
    int order = 0;
    for (int day : {0, 1}) {
        const Json box = ask("manghe_main")["data"]["list"][0]["id"];  // the box of the day
        std::vector<int64_t> uses(std::size(rows));
        // Seven rounds with two tries each make 14 tries per row and day. The two tries follow
        // each other directly, and the rounds show that a limit doesn't restart during the day.
        for (int hour = 0; hour < 7; ++hour, now += 3 * 3600'000)  // the last hour is 6 p.m.
            for (size_t i = 0; i < 2 * std::size(rows); ++i)
                uses[i / 2] += ask(rows[i / 2].link,
                                   Json(rows[i / 2].params).set("orderId", ++order).set("themeId", box))["code"] == 0;
        // The counts start from zero for the second day, so a limit that restarts gives the same
        // number again and a total gives only its remainder.
        for (size_t i = 0; i < std::size(rows); ++i)
            EXPECT_EQ(uses[i], day ? rows[i].tomorrow : rows[i].today) << rows[i].link << rows[i].params.dump();
        // The rounds end 21 hours into the day. This jumps to the start of the next one instead of
        // adding a fixed time.
        now = dayStart(gameDay(now) + 1);
    }
}

// For everything that has a price: players who can't pay get nothing, and players who can are charged.
TEST_F(Features, EveryPriceIsCharged) {
    // Each row goes through up to three stages: with nothing it must be refused, with plenty it
    // must be accepted and charged, and with the price found in this way it must fail when one
    // unit is missing and succeed when it is exact.
    account().set("allEvents", true).ensure("recharge").set("total", 5000);
    ask("userInfo");
    set("user.freeModifyName", false);
    set("user.freeModifySex", false);
    // Uses up the free refresh, so that the row for the same request below has a price.
    ask("refresh_goods");
    // The ids of the task and of the trial are fetched before the table is built, because its rows
    // carry them as parameters.
    const Json task = ask("txz_task_list")["data"]["list"][0]["id"];
    const Json trial = ask("endlessSkinShiyong")["data"]["matchId"];
    const struct {
        const char* link;
        Json params;
        // A draw can return the same money that it costs, so the difference of the wallet isn't
        // its price. Such rows skip the stage with the exact amount but must still show a loss
        // somewhere.
        bool draws = false;  // the draw may bring money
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
        {"refresh_goods", {}},  // the first refresh was free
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
    // Gives the same amount of all that can serve as a price. A new row that is paid with another
    // item needs that item in the list here, or its request fails even with a full wallet.
    const auto setWallet = [&](int64_t amount) {
        for (const char* money : {"gold", "diamonds", "coin", "colorful"})
            account().ensure("wallet").set(money, amount);
        // The bag is replaced and not just updated, so that items won by earlier rows don't stay
        // in it.
        Json& bag = account().ensure("bag") = Json::object();
        for (int item : {54, 55, 56, 57, 1015, 40101, 44017, 45001, 45002, 45009, 45011, 45015, 45019, 45025})
            bag.set(std::to_string(item), amount);
        // Items with a time limit are emptied as well, since they can be spent in place of those
        // in the bag.
        account().ensure("timedItems") = Json::list();
        account().ensure("farm").set("foodValue", amount);
        account().ensure("events").ensure("11").ensure("props").set("101", amount);
    };
    // The positions matter: 0 is the wallet, 1 the bag, 2 the food value and 3 the event's items.
    // `hasPaid` and the stage with the exact price read them by number.
    const auto owned = [&] {
        return Json::list({account()["wallet"], account()["bag"], account()["farm"]["foodValue"],
                           account()["events"]["11"]["props"]});
    };
    // One amount that has fallen is enough. Gains elsewhere are ignored, because most requests
    // also give something.
    const auto hasPaid = [](const Json& before, const Json& after) {
        bool isLess = before[2].integer() > after[2].integer();
        for (int i : {0, 1, 3})
            for (const auto& [name, oldAmount] : before[i].members())
                isLess |= oldAmount.integer() > after[i][name].integer();
        return isLess;
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.link + row.params.dump());
        now += 1000;
        // Comes before the wallet is filled, so that this request can't change the amounts after
        // they are set.
        ask("treasure_chest_lottery_page");
        setWallet(0);
        // The skins are compared too, as a refused purchase might still have handed over the skin.
        const Json emptyWallet = owned(), skins = account()["skins"];
        EXPECT_NE(ask(row.link, row.params)["code"], 0);
        EXPECT_EQ(owned(), emptyWallet);
        EXPECT_EQ(account()["skins"], skins);
        setWallet(100'000);
        // The copy of the account is taken after the wallet is filled and before the purchase. The
        // last stage returns to it, so that neither the purchase nor the failed try affects the
        // next one.
        const Json fullWallet = owned(), accountBefore = account();
        EXPECT_EQ(ask(row.link, row.params)["code"], 0);
        const Json after = owned();
        EXPECT_TRUE(hasPaid(fullWallet, after));
        if (row.draws) continue;
        // If 100,000 gold became 99,900, the price is 100: the first pass grants 99 and must fail,
        // the second grants 100 and must succeed.
        for (const int missing : {1, 0}) {  // a player who has just enough gets it, too
            account() = accountBefore;
            setWallet(0);
            const auto setPrice = [&](Json& wallet, const Json& amounts, const Json& remaining) {
                // Only amounts that fell are prices. An amount that rose is something bought and
                // gives a negative difference, so it stays at zero. If a row costs several things,
                // one unit of each is missing.
                for (const auto& [name, amount] : amounts.members())
                    if (const int64_t price = amount.integer() - remaining[name].integer(); price > 0)
                        wallet.set(name, price - missing);
            };
            setPrice(account().ensure("wallet"), fullWallet[0], after[0]);
            setPrice(account().ensure("bag"), fullWallet[1], after[1]);
            setPrice(account().ensure("events").ensure("11").ensure("props"), fullWallet[3], after[3]);
            // The food value is a single number and is set without the test for a positive price.
            // A row that leaves it unchanged gets -1 and then 0.
            account().ensure("farm").set("foodValue", fullWallet[2].integer() - after[2].integer() - missing);
            EXPECT_EQ(ask(row.link, row.params)["code"] == 0, missing == 0) << missing;
        }
    }
}

// The game sends the price, the step or the round that it has shown. If it differs from the current one, the server
// charges nothing.
TEST_F(Features, OutdatedOffersAreRefused) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 100'000).set("gold", 1'000'000);
    for (const char* item : {"45025", "45023"}) account().ensure("bag").set(item, 1000);
    giveSkin(account(), 501);
    const Json task = ask("txz_task_list")["data"]["list"][0]["id"];
    // The first search of a day can be had for nothing. Using it up here means that the row below
    // deals with a search that costs something.
    ask("edenParkSeek");
    // The rows for skin 3 replace and upgrade an entry, so one is made beforehand.
    ask("upgradeEntry", {{"skinId", 3}, {"res", 1}});
    // The rows hold only the parameters that the request needs. The field that can be outdated is
    // named apart and added just for the refused try.
    const struct {
        const char* link;
        Json params;
        const char* field;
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
        // 77 stands for an outdated value and works only while it isn't the current value of one
        // of these fields.
        EXPECT_NE(ask(row.link, Json(row.params).set(row.field, 77))["code"], 0) << row.link;
        EXPECT_EQ(account()["wallet"].dump() + account()["bag"].dump() + account()["skins"].dump(), before);
        // The same request without the field is accepted. This shows that the refusal came from
        // the mismatch, and that the field may be left out.
        EXPECT_EQ(ask(row.link, row.params)["code"], 0) << row.link;
    }
}

TEST_F(Features, LockedOffersOpenWhenTheirConditionIsMet) {
    account().set("allEvents", true);
    ask("userInfo");
    for (const char* item : {"54", "45015"}) account().ensure("bag").set(item, 100'000);
    // `from` is a value that keeps the offer locked and `to` one that opens it. Where the pairs
    // are neighbours, such as 597 and 598, they also fix the exact limit.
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
    // The locked state is tried first, as a success might use up the offer. Rows set their value
    // outright, so a total that an earlier payment has raised doesn't matter to the next row.
    for (const auto& row : rows)
        for (const bool isMet : {false, true}) {
            set(row.path, isMet ? row.to : row.from);
            EXPECT_EQ(ask(row.link, row.params)["code"] == 0, isMet) << row.link << row.path;
        }
}

// Each row is claimed three times: before its condition is met, just after it is met, and once
// more. The expected patterns are refused, paid, refused.
TEST_F(Features, ReachedRewardsAreClaimedOnce) {
    account().set("allEvents", true);
    const int64_t today = gameDay(now);
    Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
    const Json ladder = events.find("actType", 2)->at("activity_id");
    // Must outlive the table below, which keeps only a pointer to its characters.
    const std::string paidToday = "recharge.days." + std::to_string(today) + ".all";
    // Shared by both daily length rewards. The row for survival takes a copy with a total of 500,
    // so the original keeps 1000.
    const Json lengths{{"day", today}, {"total", 1000}, {"plain", Json::list()}, {"forAd", Json::list()}};
    Json stages = Json::object();
    for (int stage = 1; stage <= 20; ++stage) stages.set(std::to_string(stage), {{"passed", true}});
    // Rows share one account and what they set stays. The pass level 2 from one row, for instance,
    // is still there when the next row sets `pass.king`. For the hunt the id follows from the day:
    // day 20,000 gives 9000 + 1428 = 10,428, and it changes every 14 days.
    const struct {
        const char* link;
        // A row can hold several claims, such as a plain reward and its second type, which must be
        // paid independently. A claim without parameters is written as an empty object; an empty
        // list of claims would check nothing.
        std::vector<Json> claims;
        const char* path;
        Json value;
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
    // All the places where a reward in this table can arrive. A row whose reward goes elsewhere
    // would look unpaid, so its place has to be added here.
    const auto belongings = [this] {
        const Json& player = account();
        return player["wallet"].dump() + player["bag"].dump() + player["farm"]["foodValue"].text() +
               player["carnival"]["points"].text() + player["events"]["11"]["props"].dump();
    };
    for (const auto& row : rows) {
        const auto claim = [&] {
            std::string results;
            for (const Json& params : row.claims) {
                const std::string before = belongings();
                const bool paid = ask(row.link, params)["code"] == 0;
                // The reply code and the belongings must agree both ways: a refusal that pays and
                // an acceptance that brings nothing are both failures.
                EXPECT_EQ(belongings() != before, paid) << row.link;
                results += paid ? '+' : '-';
            }
            return results;
        };
        EXPECT_EQ(claim(), std::string(row.claims.size(), '-')) << row.link;
        set(row.path, row.value);
        EXPECT_EQ(claim(), std::string(row.claims.size(), '+')) << row.link;
        EXPECT_EQ(claim(), std::string(row.claims.size(), '-')) << row.link;
    }
}

// Checks an upgrade from level 1 to 2, and then that the next one is refused by name of the
// missing currency when there is no gold.
TEST_F(Features, FirstSkinIsUpgradedForGold) {
    const int64_t gold = wallet("gold");
    EXPECT_GT(ask("skinUpgrade", {{"skinId", 1}})["data"]["dressInfo"]["add_dress"].integer(), 0);
    EXPECT_EQ(account()["dressUntold"].integer(), 0);  // no later reward reports it again
    EXPECT_LT(wallet("gold"), gold);
    EXPECT_EQ(account()["skins"]["levels"]["1"], 2);
    account().ensure("wallet").set("gold", 0);
    EXPECT_EQ(ask("skinUpgrade", {{"skinId", 1}})["message"], "金币不足");
}

TEST_F(Features, EachOrderIsDeliveredOnce) {
    int64_t before = wallet("diamonds");
    // The price in the request is 0 and the product id is text, yet the order counts with 30 and
    // brings 330 diamonds. Both are added once, although the order arrives three times with a
    // successful reply.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(ask("pay", {{"productId", "3"}, {"price", 0}, {"orderId", "first"}})["code"], 0);
    EXPECT_EQ(wallet("diamonds"), before + 330);
    EXPECT_EQ(ask("vvipInfo")["data"]["amount"], 30);
    EXPECT_EQ(ask("refresh_hall")["data"]["vvip"], ask("vvipInfo")["data"]);
    EXPECT_NE(ask("pay", {{"productId", 12345}})["code"], 0);
    ask("pay", {{"productId", 101}, {"orderId", "second"}});
    EXPECT_EQ(ask("colorful_list")["data"]["colorfulDiamonds"], 60);
    // Read again, because the orders above have changed the wallet.
    before = wallet("diamonds");
    // Each of the 120 orders is sent twice in a row. Both replies report success, but the second
    // is marked as repeated, and only 120 * 60 = 7200 diamonds arrive.
    for (int order = 0; order < 120; ++order)
        for (const bool isRepeated : {false, true})
            EXPECT_EQ(ask("pay", {{"productId", 1}, {"orderId", order}})["repeated"].flag(), isRepeated) << order;
    EXPECT_EQ(wallet("diamonds"), before + 120 * 60);
}

TEST_F(Features, OrderCantChangeThePriceOfItsProduct) {
    const Json packs = ask("shopList")["data"]["list"];
    const Json &smallest = packs[0], &largest = packs[int(packs.size()) - 1];
    // The order names the cheapest pack with the price of the dearest. The recorded total must
    // follow the product's own price, so a request can't raise the player's recharge level.
    ask("pay", {{"productId", smallest["id"]}, {"name", "钻石"}, {"price", largest["price"]}, {"orderId", "forged"}});
    EXPECT_EQ(account()["recharge"]["total"].integer(), smallest["price"].integer());
}

TEST_F(Features, UniqueProductsCantBeBoughtTwice) {
    constexpr int kFirst = 201, kNewcomer = 211, kSkinPack = 212, kOneYuan = 231, kKingPass = 251;
    for (int product : {kFirst, kNewcomer, kSkinPack, kOneYuan, kKingPass}) {
        EXPECT_EQ(ask("pay", {{"productId", product}, {"orderId", product}})["code"], 0) << product;
        const Json paid = account()["recharge"], wallet = account()["wallet"];
        // A different order id is used, so the refusal is due to the product and not to a repeated
        // order.
        EXPECT_NE(ask("pay", {{"productId", product}, {"orderId", -product}})["code"], 0) << product;
        EXPECT_EQ(account()["recharge"], paid) << product;
        EXPECT_EQ(account()["wallet"], wallet) << product;
    }
}

TEST_F(Features, SurvivalMatchWithoutAStartIsPaid) {
    // No start of a match is sent. The second score is lower than the first, so the reward must
    // not depend on a new record.
    for (const int score : {900, 700}) {
        ask("survival_resurrection_popup");
        now += 60'000;
        ask("settleSC", {{"score", score}, {"addedScore", score}});
        // Read after the match is settled, so the comparison covers only what claiming the reward
        // adds.
        const int64_t gold = wallet("gold");
        ask("surviveSettleCurReward", {{"type", 1}});
        EXPECT_GT(wallet("gold"), gold);
    }
}

TEST_F(Features, MatchIsPaidOnceEvenIfSettledAgain) {
    const Json result{{"len", 9000}, {"addedLen", 9000}, {"kill", 4}, {"rank", 2}};
    int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    ask("fight_start");
    // Before the match is settled there is nothing to claim, even though it has started.
    EXPECT_NE(ask("endlessSettleCurReward", {{"type", 1}})["code"], 0);
    now += 10 * 60'000;
    Json first = ask("settleWJ", result);
    // The same result sent again returns the same data, and the wallet below shows that it was
    // paid once.
    EXPECT_EQ(ask("settleWJ", result)["data"], first["data"]);
    EXPECT_EQ(wallet("gold"), gold + first["data"]["cur_reward"]["nggold"].integer());
    Json claimed = ask("endlessSettleCurReward", {{"type", 1}});
    EXPECT_EQ(ask("endlessSettleCurReward", {{"type", 1}})["data"], claimed["data"]);  // the reply was lost
    // `gold` is still the amount from before the match. The claim's `nggold` is therefore the
    // whole sum for the match, including what settling it has already paid.
    EXPECT_EQ(wallet("gold"), gold + claimed["data"]["nggold"].integer());
    EXPECT_EQ(wallet("diamonds"), diamonds + claimed["data"]["diamonds"].integer());
    ask("fight_start");
    // Negative or non-numeric lengths are accepted as a result but earn nothing.
    EXPECT_EQ(ask("settleWJ", {{"len", -5}, {"addedLen", "x"}})["data"]["cur_reward"]["nggold"], 0);
}

TEST_F(Features, PaidMatchesPerDayAreLimited) {
    int paidMatches = 0;
    // The clock stands still, so all 60 matches fall on one day and only the first 50 can be paid.
    // The lengths differ, so that no result looks like a repetition of the last.
    for (int i = 0; i < 60; ++i) {
        ask("fight_start");
        paidMatches += ask("settleWJ", {{"len", 1000 + i}})["data"]["cur_reward"]["no_reward"] == false;
    }
    EXPECT_EQ(paidMatches, 50);
    // A full day later the count begins anew.
    now += 24 * 3600'000;
    ask("fight_start");
    EXPECT_EQ(ask("settleWJ", {{"len", 1000}})["data"]["cur_reward"]["no_reward"], false);
}

// Both room modes have their own page in the hall of honours. The best tier remains when the stars are lost.
TEST_F(Features, RoomMatchesCountForTheHonoursOfTheirMode) {
    account().erase("honours");
    account().ensure("rank").set("stars", 50);
    account().ensure("blackHole").set("stars", 12);
    // Joins the six totals and then the titles as id "x" number into one text, so that a single
    // comparison covers the whole page.
    const auto honoursOn = [this](const char* page) {
        const Json data = ask(page)["data"];
        std::string honours;
        for (const char* field : {"totalPlay", "totalMvp", "totalKill", "maxKill", "maxLen", "maxWeight"})
            honours += data["matchInfo"][field].text() + " ";
        for (const Json& title : data["honorList"]) honours += title["id"].text() + "x" + title["num"].text() + " ";
        return honours;
    };
    const auto bestTier = [this](const char* page) { return ask(page)["data"]["highestMatch"]["id"].integer(); };
    // Read while the stars are high. The end of the test lowers them and expects these same tiers.
    const int64_t bestTeamTier = bestTier("team_pattern"), bestBlackHoleTier = bestTier("devour_pattern");
    const struct {
        const char* model;
        int mode, kills, length, weight;
        bool mvp;
        Json titles;
    } matches[] = {{"rank", arena::team, 9, 2000, 0, true, Json::list({1, 3})},
                   {"rank", arena::team, 4, 3000, 0, false, Json::list({3})},
                   {"devour", arena::devour, 12, 100, 70'000, false, Json::list({6})}};
    for (const auto& match : matches) {
        account().set("room", {{"id", 7}, {"model", match.model}});
        // The result doesn't come from a request of the player but is scheduled on the server for
        // the account, and it names the room that was just stored there.
        server.schedule("100001", kSettleMatchLink,
                        {{"roomId", 7},
                         {"status", "1"},
                         {"fightModel", match.mode},
                         {"kill", match.kills},
                         {"len", match.length},
                         {"weight", match.weight},
                         {"mvp", match.mvp},
                         {"titles", match.titles}});
    }
    // The two team matches give 9 + 4 = 13 kills in total, 9 at best and a greatest length of
    // 3000. Title 1 was won once and title 3 twice. The match in the black hole must not show up
    // here.
    EXPECT_EQ(honoursOn("team_pattern"), "2 1 13 9 3000 0 1x1 3x2 ");
    EXPECT_EQ(honoursOn("devour_pattern"), "1 0 12 12 100 70000 6x1 ");
    EXPECT_EQ(account()["progress"]["teamMatches"], 2);
    // The event counts all three matches regardless of their mode: 2000 + 3000 + 100 = 5100 in
    // length and 9 + 4 + 12 = 25 kills.
    EXPECT_EQ(account()["events"]["1"]["tasks"], (Json{{"matches", 3}, {"length", 5100}, {"kills", 25}}));
    account().ensure("rank").set("stars", 1);
    account().ensure("blackHole").set("stars", 0);
    EXPECT_EQ(bestTier("team_pattern"), bestTeamTier);
    EXPECT_EQ(bestTier("devour_pattern"), bestBlackHoleTier);
}

TEST_F(Features, RoomMatchesChangeTheStarsOfTheirMode) {
    ask("star_index");
    set("rank.stars", 2);
    set("blackHole", {{"stars", 2}});
    // Ranked stars move by one at most, so 9 counts as 1, and a loss at 1 star leaves 1. In the
    // black hole 99 adds only 7, from 5 to 12, and -3 changes nothing. The third number grows with
    // a gain in ranked teams and doesn't fall with a loss.
    const struct {
        const char* model;
        int stars;
        const char* expected;  // stars in ranked teams, in the black hole, and for the rewards for stars
    } matches[] = {{"rank", 1, "3 2 1"}, {"rank", -1, "2 2 1"},  {"rank", -1, "1 2 1"},    {"rank", -1, "1 2 1"},
                   {"rank", 9, "2 2 2"}, {"devour", 3, "2 5 2"}, {"devour", 99, "2 12 2"}, {"devour", -3, "2 12 2"}};
    for (const auto& match : matches) {
        account().set("room", {{"id", 7}, {"model", match.model}, {"together", true}});
        server.schedule("100001", kSettleMatchLink,
                        {{"roomId", 7},
                         {"status", "1"},
                         {"fightModel", int(*match.model == 'r' ? arena::team : arena::devour)},
                         {"stars", match.stars},
                         {"kill", 2}});
        EXPECT_EQ(account()["rank"]["stars"].text() + " " + account()["blackHole"]["stars"].text() + " " +
                      account()["starWelfare"]["season"]["stars"].text(),
                  match.expected);
    }
    // Only the three matches in the black hole count for its tasks, with two kills each. The
    // ranked ones were played together too, but are not included.
    EXPECT_EQ(account()["blackHole"]["tasks"], (Json{{"kills", 6}, {"matches", 3}, {"together", 3}}));
    // Five ranked matches and three in the black hole share one daily count of paid matches.
    EXPECT_EQ(account()["history"]["paid"], 8);
    account().ensure("history").set("paid", 50);  // no more matches are paid today
    set("mails", Json::list());
    for (const char* model : {"rank", "devour"}) {
        account().set("room", {{"id", 7}, {"model", model}});
        server.schedule("100001", kSettleMatchLink, {{"roomId", 7}, {"status", "1"}, {"place", 1}});
    }
    // Even a first place sends no mail once the day's paid matches are used up.
    EXPECT_TRUE(account()["mails"].empty());
}

TEST_F(Features, ExpiringChestsAreOpenedFirst) {
    constexpr int kChest = 44017;
    account().ensure("bag").set(std::to_string(kChest), 3);
    // `limit` is in seconds while `now` is in milliseconds, hence the division.
    const auto timed = [&](int64_t hours, int num) {
        return Json{{"id", kChest}, {"num", num}, {"limit", now / 1000 + hours * 3600}};
    };
    account().set("timedItems", Json::list({timed(5, 2), timed(-1, 9)}));
    // Shows the number left in the first timed entry, a slash and the number in the bag, with "no"
    // in front when the request was refused.
    const auto open = [&](int num) {
        const bool opened = ask("openBox", {{"box_id", kChest}, {"num", num}})["code"] == 0;
        return (opened ? "" : "no ") + account()["timedItems"][0]["num"].text() + "/" +
               std::to_string(itemCount(kChest));
    };
    EXPECT_EQ(open(1), "1/3");
    // One timed chest and three in the bag make four. The nine that ran out an hour ago don't
    // count, so five can't be opened, and the refusal takes none.
    EXPECT_EQ(open(5), "no 1/3");
    // The last timed chest goes first and the other two come from the bag, which keeps one.
    EXPECT_EQ(open(3), "0/1");
}

// The text of a title names the number that is needed. One less doesn't bring the title.
TEST_F(Features, TitlesComeWithTheNumberInTheirText) {
    // Links each title to the account's field that its text speaks about.
    const std::map<int, const char*> counters{
        {42002, "endless.best"},     {42003, "survival.best"}, {42005, "history.matches"},  {42009, "user.charm_value"},
        {42010, "history.days"},     {42011, "user.dress_lv"}, {42101, "user.guard_value"}, {42102, "user.guard_value"},
        {42103, "user.guard_value"}, {49001, "history.days"},  {49002, "user.dress_lv"},    {49003, "history.matches"}};
    for (const auto& [id, path] : counters) {
        const char* list = id < 49000 ? "titleList" : "gong_list";
        // Returns a copy, because the list from which the row is taken ends with the call.
        const auto row = [&, id = id] {
            Json rows = ask(list)["data"]["list"];
            return Json(*rows.find("id", id));
        };
        set("titles", Json::object());
        const std::string text = row()["describe"].text();
        // Reads the first number in the description, so the text and the rule can't drift apart
        // unnoticed. A description must contain a digit for this to work.
        const int need = std::atoi(text.c_str() + text.find_first_of("0123456789"));
        // The titles are cleared before each try, so one that was won earlier can't hide a missing
        // condition.
        for (const int missing : {1, 0}) {
            set("titles", Json::object());
            set(path, need - missing);
            EXPECT_EQ(row()["owned"], 1 - missing) << text;
        }
    }
}

TEST_F(Features, OnlyOwnedItemsCanBeWorn) {
    account().erase("titles");
    account().ensure("user").set("dress_lv", 1);
    ask("userInfo");
    // Recorded after the login, which may itself change the skins or the user's data. The avatar
    // is chosen by its picture, which corresponds to item 43004.
    const std::string avatar = "{host}/avatar/3.png", before = account()["skins"].dump() + account()["user"].dump();
    const struct {
        const char* link;
        Json params;
        int item;
    } rows[] = {{"set_skin", {{"skinId", 15}}, 15},
                {"set_skin", {{"skinId", 2006}, {"type", 2}}, 2006},
                {"set_pendant", {{"skinId", 3004}}, 3004},
                {"set_ni_skin", {{"skinId", 501}}, 501},
                {"setHeadBox", {{"propId", 41010}}, 41010},
                {"modifyUserInfo", {{"avatar", avatar}}, 43004},
                {"set_chat_bubble", {{"propId", 47003}}, 47003},
                {"title_set_up", {{"titleId", 42103}, {"type", 1}}, 42103},
                {"set_gong", {{"id", 49004}, {"type", 1}}, 49004},
                {"classic_set_skin", {{"skinId", 50006}}, 50006}};
    // All refusals are tried before the first item is given, so a single comparison shows that
    // none of them changed what is worn.
    for (const auto& row : rows) EXPECT_NE(ask(row.link, row.params)["code"], 0) << row.link;
    EXPECT_EQ(account()["skins"].dump() + account()["user"].dump(), before);
    for (const auto& row : rows) {
        reward(account(), now, {.props = {{row.item, 1}}});
        // The lists are requested between the gift and its use: a title that was given must still
        // be owned after they have been put together.
        for (const char* list : {"titleList", "gong_list"}) ask(list);
        EXPECT_EQ(ask(row.link, row.params)["code"], 0) << row.link;
    }
}

// Leaving the black hole early costs three stars. An ad brings two of them back, three times a day.
TEST_F(Features, AdsRestoreStarsLostByLeaving) {
    for (int day = 0; day < 2; ++day, now += kDay) {
        set("blackHole.stars", 0);
        // Five departures a day bring 2, 4, 6, 6 and 6 stars in all, since the fourth and fifth
        // ads exceed the limit. The stars start from 0 on the second day and must rise in the same
        // way.
        for (int i = 0; i < 5; ++i) {
            set("blackHole.escape", {{"lost", 3}, {"forLeaving", 2}, {"told", false}});
            // The second request for the same departure must add nothing.
            for (int repeat = 0; repeat < 2; ++repeat) ask("seeAdRunPunishment");
            EXPECT_EQ(account()["blackHole"]["stars"], 2 * std::min(i + 1, 3));
        }
    }
}

// Each match begins with the full number of revivals.
TEST_F(Features, RevivalsPerMatchAreLimited) {
    account().ensure("wallet").set("diamonds", 1'000'000);
    // The last two rows differ only in `gear`, which raises the limit from 5 to 6.
    const struct {
        const char *start, *revival;
        Json params;
        int maxRevivals;
    } modes[] = {{"fight_start", "fight_resurrection", {}, 3},
                 {"more_model_start", "more_model_resurrection", {}, 5},
                 {"big_fight_roomId", "big_fight_resurrection", {{"gear", 0}}, 5},
                 {"big_fight_roomId", "big_fight_resurrection", {{"gear", 1}}, 6}};
    int room = 0;
    for (const auto& mode : modes)
        for (int match = 0; match < 2; ++match, now += 1000) {
            ask(mode.start);
            int revivals = 0, blackHoleRevivals = 0;
            // A new room id stands for a new match in the black hole, so its count of revivals
            // starts again.
            ++room;
            // Nine tries exceed the highest limit, which is 6. Both kinds of revival are tried in
            // turn to show that they are counted separately.
            for (int i = 0; i < 9; ++i) {
                revivals += ask(mode.revival, Json(mode.params).set("type", 1))["code"] == 0;
                blackHoleRevivals += ask("devour_resurrection", {{"type", 1}, {"roomId", room}})["code"] == 0;
            }
            EXPECT_EQ(revivals, mode.maxRevivals) << mode.revival;
            EXPECT_EQ(blackHoleRevivals, 5);
        }
}

TEST_F(Features, LostMatchesArePaidByDuration) {
    struct {
        // A loss pays 100 gold a minute for two minutes at most: 11 seconds give 1100 / 60,
        // rounded down to 18, and 900 seconds give the same 200 as 120. The ad brings one diamond
        // for each full minute within the same limit.
        int64_t seconds, gold, diamonds;  // `diamonds`: for the ad, which also brings the gold once more
    } cases[] = {{11, 18, 0}, {60, 100, 1}, {120, 200, 2}, {900, 200, 2}};
    for (const auto& match : cases) {
        ask("more_model_start", {{"model", "pipeline"}});
        now += match.seconds * 1000;
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        const Json settled = ask("more_model_settle", {{"len", match.seconds}, {"kill", 0}, {"isWin", 0}})["data"];
        EXPECT_EQ(settled["gold"], match.gold);
        EXPECT_EQ(settled["extraDiamond"], match.diamonds);  // the amount on the button
        ask("more_model_adSettle");
        // `gold` was read before settling, so the sum contains the pay for the match and the same
        // amount again for the ad.
        EXPECT_EQ(wallet("gold"), gold + 2 * match.gold) << match.seconds;
        EXPECT_EQ(wallet("diamonds"), diamonds + match.diamonds) << match.seconds;
    }
    const int64_t gold = wallet("gold");
    ask("fight_start");
    // No time passes between start and end, so a match that is left at once can't be used to
    // collect gold.
    ask("settleWJ", {{"len", 3}, {"kill", 0}, {"rank", 40}});  // left at once
    EXPECT_LE(wallet("gold"), gold + 1);
}

// The single card pays for the first revival and 10 of the 25 diamonds for the second. The third
// costs more than the remaining 15, is refused and leaves them untouched.
TEST_F(Features, RevivalsCostCardsThenDiamonds) {
    server.account("100001").ensure("bag").set(std::to_string(ItemId::reviveCard), 1);
    server.account("100001").ensure("wallet").set("diamonds", 25);
    ask("fight_start");
    EXPECT_EQ(ask("fight_resurrection")["data"]["costPropNum"], 1);
    EXPECT_EQ(ask("fight_resurrection")["data"]["spend"], 10);  // the first revival for diamonds
    EXPECT_EQ(ask("fight_resurrection")["code"], ReplyCode::moneyMissing);
    EXPECT_EQ(wallet("diamonds"), 15);
}

TEST_F(Features, ChecksIdentityNumbers) {
    struct Case {
        const char* number;
        int status;
    };
    // The last character is a check digit: the first 17 digits are multiplied by fixed weights,
    // and the sum modulo 11 selects it. For the number with 1949 the sum is 167, the remainder 2
    // and the character X, in either case; ending it in 1 is wrong and gives 5. A correct number
    // with 2015 as the year of birth gives 3. The first entry names its type so that the list's
    // type can be deduced.
    for (const Case& c : {Case{"11010519491231002X", 4},
                          {"11010519491231002x", 4},
                          {"110105201512310023", 3},
                          {"110105194912310021", 5},
                          {"1101051949123100", 5},
                          {"", 5},
                          {"11010519491231O02X", 5}})
        EXPECT_EQ(ask("toIdentification", {{"name", "王"}, {"IdCard", c.number}})["data"]["status"], c.status)
            << c.number;
    // The number is checked but must not remain anywhere in the account.
    EXPECT_EQ(server.account("100001").dump().find("1101051949"), std::string::npos);
}

TEST_F(Features, TimeCabinRefreshesPerDayAreLimited) {
    account().set("allEvents", true).ensure("wallet").set("diamonds", 1'000'000);
    // The limit is taken from the page that the player sees, so the test holds the server to the
    // number that it shows.
    const int64_t maxRefreshes = ask("time_shop_index")["data"]["refreshMax"].integer();
    for (int day = 0; day < 2; ++day, now += kDay) {
        for (int64_t i = 0; i < maxRefreshes; ++i) EXPECT_EQ(ask("refresh_goods")["code"], 0);
        EXPECT_NE(ask("refresh_goods")["code"], 0);
    }
}

TEST_F(Features, RedEnvelopesExpireAfterADay) {
    for (const bool isLate : {false, true}) {
        const std::string id = isLate ? "late" : "soon";
        giveEnvelope(server, {.id = id, .sender = Resident{8}.accid(), .diamonds = 40, .to = "100001"});
        // After exactly one day the envelope can still be opened; one second more and it is
        // refused.
        now += kDay + isLate * 1000;
        EXPECT_EQ(ask("chat_extract", {{"orderId", id}})["code"] != 0, isLate);
    }
}

TEST_F(Features, LuckyMatchesComeRegularly) {
    // Over twice this many matches exactly two must be lucky, wherever in the cycle the account
    // begins.
    const int64_t matchesPerLuck = Economy::amount("match.endlessLuck.eachMatch");
    int64_t luckyMatches = 0;
    for (int i = 0; i < 2 * matchesPerLuck; ++i) {
        ask("fight_start");
        now += 10 * 60'000;
        luckyMatches += ask("settleWJ", {{"len", 20'000 + i}})["data"]["luck_reward"].flag();
    }
    EXPECT_EQ(luckyMatches, 2);
}

TEST_F(Features, UnfinishedRewardsCantBeClaimed) {
    // The length alone is far more than enough, so the first refusal can only be due to the ad
    // that wasn't watched.
    account().ensure("lengthEvent").set("total", 1'000'000);
    const Json prize{{"id", 3}};  // needs one ad
    EXPECT_NE(ask("length_act_reward", prize)["code"], 0);
    ask("length_act_video", prize);
    const int64_t diamonds = wallet("diamonds");
    // Both claims report success, but the 5 diamonds are added once. A player whose first reply
    // was lost gets the same answer.
    for (int repeat = 0; repeat < 2; ++repeat) EXPECT_EQ(ask("length_act_reward", prize)["code"], 0);
    EXPECT_EQ(wallet("diamonds"), diamonds + 5);

    const Json tasks = ask("txz_task_list")["data"]["list"];
    // Stops here if there are no tasks, since the loop would then check nothing.
    ASSERT_GT(tasks.size(), 0u);
    for (const Json& task : tasks) EXPECT_NE(ask("txz_task_reward", {{"taskId", task["id"]}})["code"], 0);

    account().ensure("recharge").set("total", 1000);
    for (int day = 0; day < 2; ++day, now += kDay) {  // a VIP has one free envelope a day
        EXPECT_EQ(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);
        EXPECT_NE(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);
    }
}

// This also holds for players who have reached more waves than are unlocked, and for old accounts without the field
// `told`.
TEST_F(Features, LengthEventReportsEachWaveOnce) {
    // Plays two matches a day and notes "!" for each that reports a wave. `i` has already been
    // increased when the clock is moved, so the day changes after every second match.
    const auto playMatches = [&](const std::string& accid, int days, int length) {
        std::string reports;
        for (int i = 0; i < 2 * days; ++i, now += i % 2 ? 0 : kDay) {
            ask("fight_start", {}, accid);
            now += 10 * 60'000;
            reports += ask("settleWJ", {{"len", length}}, accid)["data"]["lengthAct"]["status"] == 1 ? '!' : '.';
        }
        return reports;
    };
    const std::string fastPlayer = "100001", finishedPlayer = "100002", slowPlayer = "100003", newPlayer = "100004";
    account(fastPlayer).ensure("lengthEvent").set("total", 1'000'000);
    // This player's length is enough for all waves at once, yet they are reported one a day, with
    // the first match. After five days nothing is left to report.
    EXPECT_EQ(playMatches(fastPlayer, 7, 2000), "!.!.!.!.!.....");
    // With the waves unlocked and all 25 rewards claimed, there is nothing to report.
    account(finishedPlayer).ensure("lengthEvent").set("total", 1'000'000).set("days", 9);
    for (int id = 1; id <= 25; ++id)
        account(finishedPlayer).ensure("lengthEvent").ensure("claimed").set(std::to_string(id), 1);
    EXPECT_EQ(playMatches(finishedPlayer, 1, 2000), "..");
    EXPECT_EQ(playMatches(slowPlayer, 2, 2000), "!!!!");
    account(newPlayer).erase("veteran");
    ask("userInfo", {}, newPlayer);
    // The second login comes a day later, since `playMatches` has moved the clock. From then on
    // the event reports, even after a match with a length of only 10.
    EXPECT_EQ(playMatches(newPlayer, 1, 2000), "..");  // new players don't see the event yet
    ask("userInfo", {}, newPlayer);
    EXPECT_EQ(playMatches(newPlayer, 1, 10), "!.");
}

TEST_F(Features, RequestsForAnEndedEventAreRefused) {
    account().set("allEvents", true);
    Json events = ask("activity_activity_list")["data"]["temporaryActivities"];
    const Json* cabin = events.find("actType", 21);
    // The pointer is used on the next line, so the test must stop if the event isn't in the list.
    ASSERT_TRUE(cabin);
    const Json page{{"actId", (*cabin)["activity_id"]}};
    EXPECT_EQ(ask("time_shop_index", page)["code"], 0);
    // By now the event that the page's id names is over. A request with that id is refused, while
    // one without an id is answered for the current event.
    now += 90 * kDay;
    EXPECT_NE(ask("time_shop_index", page)["code"], 0);
    EXPECT_EQ(ask("time_shop_index")["code"], 0);
}

TEST_F(Features, WardrobeListsTheLatestSkinFirst) {
    // The owned list is in the order in which the skins were received. The wardrobe must reverse
    // it and not sort by id, which would give 8 3 1.
    account().ensure("skins").set("owned", Json::list({1, 8, 3}));
    const Json wardrobe = ask("userinfo_skin_list")["data"];
    std::string ids;
    for (const Json& skin : wardrobe["skins"]) ids += skin["id"].text() + " ";
    EXPECT_EQ(ids, "3 8 1 ");
}

TEST_F(NewPlayers, HallUnlocksStepByStep) {
    // `guide` is 1: the module is open and the hall still has to point it out. `open` is 4,
    // without such a hint.
    enum { locked, guide, open = 4 };
    auto lockStates = [&] {
        std::map<int64_t, int64_t> all;
        // With this fixture the content of the reply is read directly, without the "data" that the
        // cases above go through.
        const Json userInfo = ask("userInfo");
        for (const Json& lock : userInfo["unlock_info"]["unlockList"])
            all[lock["id"].integer()] = lock["state"].integer();
        return all;
    };
    auto play = [&](int matches) {
        for (int i = 0; i < matches; ++i) {
            ask("fight_start");
            advance(kMinute);
            ask("settleWJ", {{"len", 500 + i}, {"addedLen", 500 + i}, {"kill", 0}, {"rank", 9}});
        }
    };
    std::map<int64_t, int64_t> locks = lockStates();
    EXPECT_EQ(locks[1], guide);
    // At the first login one module is available and all the others are locked.
    EXPECT_EQ(std::ranges::count_if(locks, [](const auto& lock) { return lock.second != locked; }), 1);
    // The text says that five more matches unlock module 2, and the five played next must do just
    // that.
    EXPECT_EQ(ask("guide_unlock_status", {{"moduleIds", "2"}})["unlockList"][0]["desc"], "再玩5局解锁");

    play(5);
    locks = lockStates();
    EXPECT_EQ(locks[2], guide);
    EXPECT_EQ(locks[3], open);  // the hall has no button for it, so there is no guide
    EXPECT_EQ(locks[15], locked);
    EXPECT_EQ(locks[11], locked);  // until the player wins a skin
    play(30);
    // 35 matches have been played by now, so only the age of the account can still hold this
    // module back. A day later it opens without another match.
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
    // A new player who hasn't played a match finds all three locked. After the option is set on
    // the running server, modules 2 and 27 open for the same player, while 3 stays locked because
    // it isn't one of the shared modes.
    EXPECT_EQ(friendsLocks(), Json::list({locked, locked, locked}));
    server->options().unlockSharedModes = true;
    EXPECT_EQ(friendsLocks(), Json::list({guide, guide, locked}));
}
