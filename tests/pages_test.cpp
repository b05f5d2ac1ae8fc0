// The servers' pages, asked without a game: what each tells before and after what a player does there, and that it books
// what it tells.
#include "server/Economy.h"
#include "server/Money.h"
#include "server/World.h"
#include "tests/asked_server.h"

namespace {
// What many refusals say.
constexpr const char *kUsedUp = "今日次数已用完", *kTooFewDiamonds = "钻石不足", *kTaken = "奖励已领取",
                     *kNotDue = "现在还不能领取";

// Short ways to ask the server and to read its answers. `data` returns the part of an answer that
// a page shows, `refusal` its message or "" if it was done, and `told` flattens rows into one
// string, so that a whole page can be compared with one line. `record`, `bag` and `own` write
// straight into the account of the player who asks, past the rules under test, to set the scene.
// Tests move `now` themselves, so time passes only where they say so.
struct ServerPages : AskedServer {
    // These fields of each row, to be read at a glance: "1 0, 2 1".
    static std::string read(const Json& value) { return value.isBool() ? value.dump() : value.text(); }
    static std::string told(const Json& rows, std::initializer_list<const char*> fields) {
        std::string all;
        for (const Json& row : rows) {
            if (!all.empty()) all += ", ";
            // The first field is known by its pointer, not by its text, and gets no space before
            // it. A list should therefore not name a field twice. A field may be a path such as
            // "ranInfo.id", because at() follows the dots.
            for (const char* field : fields) all += (field == *fields.begin() ? "" : " ") + read(row.at(field));
        }
        return all;
    }
    static Json rowOf(Json rows, const char* field, const Json& is) {
        const Json* found = rows.find(field, is);
        // A copy, so it outlives the rows that were passed in. Without a match it is an empty
        // Json, whose fields read as missing, and a test can ask exists() to tell that no such row
        // is there.
        return found ? *found : Json();
    }
    Json data(const std::string& link, Json params = Json::object()) { return ask(link, std::move(params))["data"]; }
    std::string list(const char* link, std::initializer_list<const char*> fields, Json params = Json::object()) {
        return told(data(link, std::move(params))["list"], fields);
    }
    // "" when it was done, else what the player reads.
    std::string refusal(const char* link, Json params = Json::object()) {
        // A request that is done gives "", so several can be joined with + and compared with "" at
        // once. Any that fails leaves its text in the result.
        const Json answer = ask(link, std::move(params));
        return answer["code"] == 0 ? "" : answer["message"].text();
    }
    void record(std::string_view path, Json value) {  // "pass.level"
        Json* at = &account();
        // Each turn goes one name deeper and cuts it off the path. For "offers.oneYuan.paid" it
        // steps into `offers`, then `oneYuan`, and the rest, "paid", has no dot and is the field
        // to set. put() gives the child to go on with, also where there was none before.
        for (size_t dot; (dot = path.find('.')) != path.npos; path.remove_prefix(dot + 1))
            at = &at->put(std::string(path.substr(0, dot)));
        at->set(std::string(path), std::move(value));
    }
    // Sets the number and doesn't add to it, so 0 takes away what the account had from the start
    // or from earlier draws.
    void bag(const char* item, int64_t num) { account().put("bag").set(item, num); }
    int64_t paid() { return account()["recharge"]["total"].integer(); }  // yuan
    // As many diamonds or a few more, at the wish pool.
    int64_t spend(int64_t diamonds) {
        // Wishes have a fixed price, so the sum can go past what was asked for: at a price of 40,
        // 300 would become 320. The real sum is returned for tests that compare it with a page.
        int64_t spent = 0;
        for (const int64_t price = Economy::amount("wishPool.one"); spent < diamonds; spent += price)
            EXPECT_EQ(refusal("skin_lottery_lottery", {{"type", 1}}), "");
        return spent;
    }
    // Replaces the whole list, including the skins that a new account begins with. What isn't
    // named here isn't owned any more.
    void own(std::initializer_list<Json> skins) { account().put("skins").set("owned", Json::list(skins)); }
    // One endless match from start to settlement. It takes ten minutes of game time, which a test
    // has to allow for when it counts seconds or stands close to midnight. The place is the first
    // unless told otherwise, and the place counts for the player's honours.
    void playEndless(int length, int kills, int place = 1) {
        ask("fight_start");
        now += 10 * 60'000;
        ask("settleWJ", {{"len", length}, {"addedLen", length}, {"kill", kills}, {"rank", place}});
    }
};
}  // namespace

// --- Skins and dress

TEST_F(ServerPages, SetsOfSkinsAddUpOnceTheyAreActivated) {
    // Three of the second set's five skins are missing or there as the page below tells, and 201
    // to 203 are three of the other set's. The steps follow from these numbers: with three skins,
    // those for 2 and 3 are reached and that for 4 isn't.
    own({1, 2, 13, 14, 201, 202, 203});
    const Json sweets{{"themeId", 2}}, snacks{{"themeId", 4}};
    const auto steps = [&](const Json& theme) {
        return told(data("skinThemeInfo", theme)["propAdd"], {"need", "actState"});
    };
    EXPECT_EQ(told(data("skinThemeInfo", sweets)["skinLab"], {"id", "own"}), "1 1, 2 1, 5 0, 13 1, 14 1");
    // The second number of each step is its state: 0 not reached, 2 reached and waiting, 1
    // activated.
    EXPECT_EQ(steps(snacks), "2 2, 3 2, 4 0");
    // Steps that are reached add nothing yet. Their additions count from the activation on.
    EXPECT_EQ(list("suitAddition", {"additionId"}), "");
    EXPECT_TRUE(data("refresh_hall")["skinTips"]["theme"].flag());
    // One request per theme activates each step that waits there. Four sweets make three steps
    // active at once, while the step for four snacks stays at 0.
    for (const Json& theme : {sweets, snacks}) EXPECT_EQ(refusal("activation", theme), "");
    EXPECT_EQ(steps(sweets), "2 1, 3 1, 4 1");
    EXPECT_EQ(steps(snacks), "2 1, 3 1, 4 0");
    EXPECT_EQ(list("suitAddition", {"additionId", "totalAdd"}), "1 30, 2 300, 3 200, 4 200");
    // The first addition, 30 in all, is made up of 10 from one set and 20 from the other, so sets
    // add up and don't replace each other.
    EXPECT_EQ(told(data("suitAddition")["list"][0]["suitList"], {"name", "addition"}), "甜品小镇 10, 夜市小吃 20");
    EXPECT_FALSE(data("refresh_hall")["skinTips"]["theme"].flag());
    EXPECT_EQ(refusal("activation", {{"themeId", 99}}), "没有这个主题");
}

TEST_F(ServerPages, ASkinsSlotsOpenAtTheirLevelsAndKeepWhatWasSaved) {
    own({1, 13});
    const auto slots = [this](int level) {
        // Writes the level into the record and then reads which slots the page shows for it. Row 1
        // is skin 13, the second of the two owned. The keys of the slots are joined, so "12" means
        // slots 1 and 2.
        account().put("skins").put("levels").set("13", level);
        std::string open;
        const Json row = data("fight_list")["list"][1];
        for (const auto& [slot, entry] : row["holeEntry"].members()) open += slot;
        return open;
    };
    EXPECT_EQ(slots(1) + " " + slots(2) + " " + slots(3) + " " + slots(10), "1 1 12 1234");
    // The calls joined with + above may run in any order. Each sets its own level, so the string
    // is right either way, but the level that is left isn't certain. This sets it to 10 for what
    // follows.
    slots(10);
    EXPECT_EQ(told(Json::list({data("fight_list")["list"][1]["holeLevel"]}), {"current_level", "max_level"}), "4 16");
    const Json first{{"skinId", 13}, {"res", 1}};
    // One stone is enough for one offer. Saving before there is an offer is refused and doesn't
    // take it.
    bag("45025", 1);
    EXPECT_EQ(refusal("replaceEntry", first), "没有可以保存的属性");
    const Json offer = data("upgradeEntry", first);
    EXPECT_EQ(has(45025), 0);
    EXPECT_EQ(refusal("upgradeEntry", first), "洗练石不足");
    EXPECT_EQ(data("fight_list")["list"][1]["holeEntry"]["1"]["id"], offer["id"]);  // until it is saved
    data("replaceEntry", first);
    const Json saved = data("fight_list")["list"][1]["holeEntry"]["1"];
    EXPECT_EQ(saved["id"], offer["upgradeId"]);
    EXPECT_EQ(saved["picture"], offer["upgradePicture"]);
    EXPECT_EQ(refusal("upgradeEntry", {{"skinId", 2}, {"res", 1}}), "解锁后才能洗练");
    for (int seen = 1; seen <= 3; ++seen) {
        EXPECT_EQ(refusal("seeAdExchange"), "");
        EXPECT_EQ(data("holeConf")["dailyNum"], seen);
    }
    EXPECT_EQ(refusal("seeAdExchange"), kUsedUp);
    // Three adverts have brought nine stones, three for each, after the single one was spent. The
    // fourth request was refused and added nothing.
    EXPECT_EQ(has(45025), 9);
}

TEST_F(ServerPages, WhatWasLentIsTakenOffWhenItsTimeIsOver) {
    account().put("user").set("is_new", false);
    own({1, 2001, 10, 2002, 3001});
    // Each of the three kinds is lent for a day: skin 10, effect 2002 and pendant 3001. Skin 1 and
    // effect 2001 have no entry here and are owned for good, and they are what is put on again
    // when the loans end.
    account().put("skins").set("until", {{"10", now + kDay}, {"2002", now + kDay}, {"3001", now + kDay}});
    EXPECT_EQ(refusal("set_skin", {{"skinId", 10}}), "");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 2002}, {"type", 2}}), "");
    EXPECT_EQ(refusal("set_pendant", {{"skinId", 3001}, {"type", 1}}), "");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 11}}), "尚未拥有该皮肤");
    EXPECT_EQ(refusal("set_skin", {{"skinId", 2003}, {"type", 2}}), "尚未拥有该特效");
    EXPECT_EQ(refusal("set_pendant", {{"skinId", 3002}, {"type", 1}}), "尚未拥有该挂件");
    const auto worn = [this] {
        // Asked in a statement of its own, before the rest is read. The pendant comes straight
        // from the record, so a loan that has ended must have been taken off by this request or an
        // earlier one, and not by a later part of the same expression.
        const Json me = ask("userInfo")["data"];
        return me["fightSkin"].text() + " " + data("kill_list")["fighting"].text() + " " +
               account()["skins"]["pendant"].text() + " " + me["expirationTime"].text();
    };
    EXPECT_EQ(list("fight_list", {"id", "expirationTime"}), "1 0, 10 86400");
    EXPECT_EQ(worn(), "10 2002 3001 86400");
    const Json held = data("backpack")["knapsack"];
    // The backpack gives the end as a date in seconds, while fight_list tells the seconds that are
    // left. -1 stands for an item without an end.
    EXPECT_EQ(rowOf(held, "id", 10)["limit"].integer(), now / 1000 + 24 * 3600);
    EXPECT_EQ(rowOf(held, "id", 1)["limit"], -1);
    std::string wardrobe;
    for (const char* tab : {"skins", "kill_skins", "pandants", "ni_skins"})
        wardrobe += told(data("userinfo_skin_list")[tab], {"id"}) + "; ";
    // What came last stands first in each tab, which is why 10 is before 1 and 2002 before 2001.
    EXPECT_EQ(wardrobe, "10, 1; 2002, 2001; 3001; ; ");
    now += kDay;
    // Exactly at the end of the loan the skin and the effect fall back to those owned for good.
    // There is no such pendant, so the pendant is 0, and so is the time that is left.
    EXPECT_EQ(worn(), "1 2001 0 0");
    EXPECT_EQ(list("fight_list", {"id"}), "1");
    EXPECT_EQ(told(data("userinfo_skin_list")["kill_skins"], {"id"}), "2001");
}

TEST_F(ServerPages, EffectsAndPendantsCostWhatTheListSays) {
    own({1});
    account().put("wallet").set("gold", 100'000).set("diamonds", 10'000);
    const std::pair<const char*, const char*> lists[] = {{"kill_list", "kill_obtain"},
                                                         {"pendant_list", "pendant_obtain"}};
    for (const auto& [rows, obtain] : lists) {
        const Json all = data(rows)["list"];
        // Counts the rows by the way they are paid for, which is the index: 1 diamonds, 2 gold, 3
        // pieces. The ways in the lists have to stay below 4.
        int64_t bought[4]{};
        for (const Json& row : all) {
            const int64_t way = row["unlockType"].integer(), need = row["unlockNeed"].integer();
            // Takes the first item of each way that isn't owned yet and skips the rest. The count
            // goes up for the skipped ones too, so it tells how many were met, not how many were
            // bought.
            if (row["own"] == 1 || bought[way]++) continue;
            SCOPED_TRACE(row["name"].text());
            const Json item{{"skinId", row["id"]}};
            if (way == 3) {
                // First without a piece, to see the refusal, then with exactly the number that the
                // row names, so that nothing may be left after it.
                EXPECT_EQ(refusal(obtain, item), "碎片不足");
                bag(row["debrisId"].text().c_str(), need);
            }
            const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"),
                          dress = account()["user"]["dress_val"].integer();
            EXPECT_EQ(refusal(obtain, item), "");
            // Only the currency that belongs to the item's way may change. The other must stay as
            // it was, which a wrong branch on the server would show.
            EXPECT_EQ(gold - wallet("gold"), way == 2 ? need : 0);
            EXPECT_EQ(diamonds - wallet("diamonds"), way == 1 ? need : 0);
            EXPECT_EQ(has(int(row["debrisId"].integer())), 0);
            EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + row["dressNum"].integer());
            EXPECT_EQ(rowOf(data(rows)["list"], "id", row["id"])["own"], 1);
            EXPECT_EQ(refusal(obtain, item), "已经拥有啦");
        }
        // The product is above zero only if all three ways occurred in this list. Otherwise one of
        // the branches above would have been left out without notice.
        EXPECT_GT(bought[1] * bought[2] * bought[3], 0);
    }
}

TEST_F(ServerPages, EachDressLevelPaysOnceAndOnceMoreForAnAdvert) {
    ask("userInfo");
    account().put("user").set("dress_lv", 3);
    const auto levels = [this] {
        // With `twice` a row tells the plain reward and the one for an advert apart. Its state is
        // then 1 once the level is reached and 0 before, and `commonGet` and `adGet` say what was
        // taken.
        Json all = data("fashionMain", {{"twice", true}})["rewardList"];
        while (all.size() > 3) all.erase(int(all.size()) - 1);
        return told(all, {"lv", "state", "commonGet", "adGet"});
    };
    const auto waits = [this] { return data("limited_activity_tips")["carnivalSeasonTips"]["4"][0].flag(); };
    EXPECT_EQ(levels(), "2 1 0 0, 3 1 0 0, 4 0 0 0");
    const std::string all = told(data("fashionMain")["rewardList"], {"lv"});
    // Above level 59 the rewards come in wider steps. The piece is cut after 56 characters, in the
    // middle of the number after 150, so the last "1" is only the beginning of it.
    EXPECT_EQ(all.substr(all.find("59"), 56), "59, 60, 70, 80, 90, 100, 110, 120, 130, 135, 140, 150, 1");
    // Without `twice` the same states have other numbers: 2 waits to be taken and 1 isn't reached
    // yet. A reader of this page mustn't mix up the two.
    EXPECT_EQ(told(data("fashionMain")["rewardList"], {"lv", "state"}).substr(0, 13), "2 2, 3 2, 4 1");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), pieces = has(1213);
    EXPECT_TRUE(waits());
    // Each level is claimed plainly and for an advert. Each claim succeeds once and is refused the
    // second time, so four rewards come in all, and the sums below are twice those of levels 2 and
    // 3.
    for (int level : {2, 3})
        for (int advert : {0, 1}) {
            EXPECT_EQ(refusal("dress_up_reward", {{"lv", level}, {"type", advert}}), "");
            EXPECT_EQ(refusal("dress_up_reward", {{"lv", level}, {"type", advert}}), kNotDue);
        }
    EXPECT_EQ(refusal("dress_up_reward", {{"lv", 4}}), kNotDue);
    EXPECT_FALSE(waits());
    EXPECT_EQ(levels(), "2 1 1 1, 3 1 1 1, 4 0 0 0");
    EXPECT_EQ(wallet("gold"), gold + 2 * (500 + 800));
    EXPECT_EQ(wallet("diamonds"), diamonds + 2 * (5 + 8));
    EXPECT_EQ(has(1213), pieces + 10);
}

TEST_F(ServerPages, FramesAndAvatarsComeWithWhatWasDone) {
    account().put("history").set("matches", 200).set("days", 60);
    // Both calls of the lambda below add to this: the value of each frame and each avatar that the
    // player has.
    int64_t adds = 0;
    const auto owned = [&](const char* link) {
        std::string ids;
        const Json all = data(link)["list"];
        for (const Json& one : all)
            if (one["owned"] == 1) {
                // Shortened to the last two digits: frame 41011 is shown as 11.
                ids += std::to_string(one["id"].integer() % 100) + " ";
                adds += one["dressNum"].integer();
            }
        return ids;
    };
    // Has to be read before the two lists are asked for. Asking for them is what hands over the
    // frames and avatars that are due, and the dress value rises by the sum of what they add.
    const int64_t dress = account()["user"]["dress_val"].integer();
    EXPECT_EQ(owned("headBoxList"), "0 1 2 3 7 11 ");
    EXPECT_EQ(owned("head_portrait_list"), "1 2 3 4 6 8 9 11 12 ");
    EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + adds);
    EXPECT_EQ(refusal("setHeadBox", {{"propId", 41011}}), "");
    EXPECT_EQ(refusal("setHeadBox", {{"propId", 41012}}), "还没有获得这个头像框");
    EXPECT_EQ(ask("userInfo")["data"]["picFrameId"], 41011);
}

// --- The activity centre

TEST_F(ServerPages, TheAppleTreePaysEachAppleThatItShows) {
    account().put("wallet").set("diamonds", 1000);
    const auto shake = [this](int type, bool advert = false) {
        const int64_t gold = wallet("gold");
        const Json answer = ask("edenParkSeek", {{"type", type}, {"isVideo", int(advert)}});
        int64_t sum = 0;
        for (const Json& apple : answer["data"]["drawList"]) {
            // A double apple shows twice its worth. Halved, it must lie between 400 and 600 like
            // the others, while the sum takes the doubled number, because that is what is paid.
            const int64_t one = apple["gold"].integer(), plain = one / (apple["is_double"] == 1 ? 2 : 1);
            EXPECT_TRUE(plain >= 400 && plain <= 600) << one;
            sum += one;
        }
        EXPECT_EQ(answer["data"]["totalGold"].integer(), sum);
        EXPECT_EQ(wallet("gold"), gold + sum);
        // A millisecond goes by, so that no two draws are made at the same moment.
        ++now;
        return answer["code"] == 0 ? std::to_string(answer["data"]["drawList"].size()) : answer["message"].text();
    };
    const auto left = [this] {
        const Json page = data("edenParkMain");
        return read(page["freeDraw"]) + " " + page["advTimes"].text() + " " + std::to_string(wallet("diamonds"));
    };
    EXPECT_EQ(left(), "true 2 1000");
    EXPECT_EQ(shake(1), "1");
    EXPECT_EQ(left(), "false 2 1000");
    EXPECT_EQ(shake(1), "1");
    for (int i = 0; i < 10; ++i) EXPECT_EQ(shake(2), "10");
    // The first shake was free, the second cost 5 and the ten large ones 45 each: 1000 - 5 - 10 ×
    // 45 = 545. Adverts cost nothing, so the number is the same after them.
    EXPECT_EQ(left(), "false 2 545");
    EXPECT_EQ(shake(1, true) + shake(1, true), "11");
    EXPECT_EQ(shake(1, true), kUsedUp);
    EXPECT_EQ(left(), "false 0 545");
    // One diamond less than ten apples cost.
    account().put("wallet").set("diamonds", 44);
    EXPECT_EQ(shake(2), kTooFewDiamonds);
    now += kDay;
    // The free shake and both adverts are back on the new day, while the 44 diamonds are still
    // there: the refused draw took none.
    EXPECT_EQ(left(), "true 2 44");
    const auto task = [this] { return data("carnival_taskList")["commonTask"][7]["complete"]; };
    EXPECT_EQ(task(), 0);
    EXPECT_EQ(shake(1), "1");
    EXPECT_EQ(task(), 1);
}

TEST_F(ServerPages, TheSnowyMarketPaysDaysAndTasksInItsCoinsAndSwapsThem) {
    ask("userInfo");
    // Enough for two tasks at once: 12 kills where 10 are asked for, and the length of 3000
    // exactly. The page shows progress up to the goal, so it says 10 and not 12.
    playEndless(3000, 12);
    const auto tasks = [this] { return list("activityzx_task", {"id", "complete", "state"}); };
    const auto days = [this] { return list("activityzx_sign", {"need", "sign", "state"}); };
    const auto waits = [this] { return data("refresh_hall")["carnivalSeasonTips"]["2"].dump(); };
    EXPECT_EQ(waits(), "[false,true,true]");
    EXPECT_EQ(tasks(), "1 1 0, 2 10 2, 3 3000 2");
    // Each row tells the days it needs, the days that were signed and its state: 2 waits, 1 was
    // taken, 0 isn't reached.
    EXPECT_EQ(days(), "1 1 2, 3 1 0, 5 1 0, 7 1 0, 10 1 0");
    for (int id : {2, 3}) {
        EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", id}}), "");
        EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", id}}), kNotDue);
    }
    EXPECT_EQ(refusal("activityzx_sign_get", {{"signDay", 1}}), "");
    for (int day : {1, 3}) EXPECT_EQ(refusal("activityzx_sign_get", {{"signDay", day}}), kNotDue);
    EXPECT_EQ(wallet("coin"), 2 + 2 + 3);
    EXPECT_EQ(tasks(), "1 1 0, 2 10 1, 3 3000 1");
    EXPECT_EQ(days(), "1 1 1, 3 1 0, 5 1 0, 7 1 0, 10 1 0");
    EXPECT_EQ(waits(), "[false,false,false]");
    playEndless(500, 0), playEndless(600, 0);  // the third match waits for the next day
    now += kDay;
    // The match of the first day and the two later ones add up to three for task 1, which goes on
    // over midnight. Kills and length begin again at 0.
    EXPECT_EQ(tasks(), "1 3 2, 2 0 0, 3 0 0");
    EXPECT_EQ(days(), "1 1 1, 3 2 0, 5 2 0, 7 2 0, 10 2 0");
    EXPECT_EQ(refusal("activityzx_task_get", {{"taskId", 1}}), "");
    // Once taken, the first task starts over: its progress goes back to 0 and isn't marked as
    // done, unlike tasks 2 and 3 on the day before.
    EXPECT_EQ(tasks(), "1 0 0, 2 0 0, 3 0 0");

    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 3}}), "雪花币不足");
    // Five swaps at 8 coins each leave one of 41, which shows the price without reading it from
    // the page.
    account().put("wallet").set("coin", 41);
    const int64_t gold = wallet("gold");
    for (int i = 0; i < 5; ++i) EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 5}}), "");
    EXPECT_EQ(wallet("coin"), 1);
    EXPECT_EQ(wallet("gold"), gold + 5 * 800);
    // Enough for the dear offer 1 once, and its limit is 1. The second try is refused for the
    // limit, not for the coins, so the limit is looked at first.
    account().put("wallet").set("coin", 90);
    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 1}}), "");
    EXPECT_EQ(refusal("activityzx_exchange_get", {{"exchangeId", 1}}), "已达上限");
    EXPECT_EQ(list("activityzx_exchange", {"id", "hadGet", "limit"}), "1 1 1, 2 0 2, 3 0 5, 4 0 3, 5 5 10, 6 0 5");
}

TEST_F(ServerPages, TheTicketDrawsCountWhatIsLeftAndPayForTickets) {
    account().set("allEvents", true);
    bag("62", 1);
    const Json events = data("activity_activity_list")["temporaryActivities"];
    // The same course for two draws that differ in what their tickets are worth: type 26 with
    // ticket 61 pays in diamonds, type 27 with ticket 60 in money. `cash` below marks the second.
    for (const auto& [type, ticket] : {std::pair{26, 61}, {27, 60}}) {
        SCOPED_TRACE(type);
        const Json page{{"actId", rowOf(events, "actType", type)["activity_id"]}};
        // Hides the fixture's ask within the loop, so that each request goes to the draw under
        // test. It returns the refusal, as the checks below expect. `more` is a copy, and adding
        // the id to it doesn't change what the caller holds.
        const auto ask = [&](const char* link, Json more = Json::object()) {
            return refusal(link, more.set("actId", page["actId"]));
        };
        const auto left = [&] {
            const Json told = data("jlottery", page);
            return told["freeRaffleTimes"].text() + " " + told["remainRaffleTimes"].text() + " " +
                   told["tasks"][0]["taskCompletionsLeft"].text() + " " + told["tasks"][0]["status"].text();
        };
        // Set again for each draw, because both use up the same ticket.
        bag("62", 1);
        // The four numbers are free draws, draws that are left, times the task can still be
        // rewarded, and its state. One free draw and one ticket make two draws.
        EXPECT_EQ(left(), "1 2 2 0");
        EXPECT_EQ(ask("jlottery_raffle"), "");
        EXPECT_EQ(left(), "0 1 2 0");
        EXPECT_EQ(ask("jlottery_raffle"), "");
        EXPECT_EQ(ask("jlottery_raffle"), "电影票不足");
        EXPECT_EQ(ask("jlottery_receiveTaskRewards"), "任务还没有完成");
        // Both counters are raised, so that the first task is done in either draw. Each goes up by
        // three with add() and isn't set, so that the second draw sees progress on top of what the
        // first has used.
        account().put("endless").add("played", 3);
        account().put("progress").add("followed", 3);
        EXPECT_EQ(left(), "0 0 2 1");
        for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("jlottery_receiveTaskRewards"), "");
        // Two rewards bring two more draws. None of the task's times is left, and its state is now
        // 2.
        EXPECT_EQ(left(), "0 2 0 2");

        const std::string item = std::to_string(ticket);
        const bool cash = ticket == 60;
        const int64_t amount = cash ? 5 : 30, cost = amount;
        // Exactly two payments of the smallest step and three tickets over: 13 for money, 63 for
        // diamonds. After both payments 3 are left, too few for the next step.
        bag(item.c_str(), 2 * cost + 3);
        if (cash) {
            // One hundredth is kept back from money: 13 × 0.99 = 12.87.
            EXPECT_EQ(data("withdrawGears", page)["estimateIncome"].number(), 12.87);  // of 13
        }
        const int64_t diamonds = wallet("diamonds");
        const Json payee{{"amount", amount}, {"name", "王小明"}, {"account", "someone"}};
        if (cash) {
            EXPECT_EQ(ask("withdraw", {{"amount", amount}}), "请检查姓名和收款账号");
        }
        EXPECT_EQ(ask("withdraw", payee), "");
        EXPECT_EQ(has(ticket), cost + 3);
        EXPECT_EQ(data("withdrawGears", page)["accumulative"].integer(), amount);
        // The step can be taken twice. After the first payment one is left, and the third try is
        // refused for the count even though it is asked for in the same way.
        EXPECT_EQ(rowOf(data("withdrawGears", page)["gears"], "amount", amount)["remain"], 1);
        EXPECT_EQ(ask("withdraw", payee), "");
        EXPECT_EQ(ask("withdraw", payee), "这一档的次数用完啦");
        EXPECT_EQ(ask("withdraw", {{"amount", cash ? 10 : 60}, {"name", "王小明"}, {"account", "someone"}}),
                  "奖票不足");
        // Diamonds are in the wallet at once, 2 × 30. A payment in money doesn't touch the wallet:
        // its history says that it is being looked at, and an hour later that nothing was paid
        // out.
        EXPECT_EQ(wallet("diamonds"), diamonds + (cash ? 0 : 2 * amount));
        const Json last = data("withdrawHistory", page)["ticketRecords"][0];
        EXPECT_EQ(last["opNum"].integer(), amount);
        EXPECT_EQ(last["afNum"], 3);
        EXPECT_EQ(last["statusDesc"].text().find("审核中") != std::string::npos, cash);
        now += 3600'000;
        EXPECT_EQ(data("withdrawHistory", page)["ticketRecords"][0]["statusDesc"].text().find("没有打款") !=
                      std::string::npos,
                  cash);
    }
}

TEST_F(ServerPages, TheDivinationHousesTasksPayOnceADay) {
    ask("userInfo");
    playEndless(3000, 12);
    // Written into the record, because no match of this test is played in a team.
    account().put("divination").put("today").set("teams", 1);
    const auto tasks = [this](std::initializer_list<const char*> fields) {
        const Json all = data("divination_task")["list"];
        Json rows = Json::list();
        // The rows are taken by their id and not as they stand on the page, so that the test holds
        // however the page sorts them.
        for (int id : {1, 2, 3, 4, 5, 6}) rows.push(rowOf(all, "id", id));
        return told(rows, fields);
    };
    EXPECT_EQ(tasks({"complete", "state"}), "1 2, 3000 2, 1 2, 12 2, 1 0, 1 0");
    for (int id : {1, 2, 3, 4}) {
        EXPECT_EQ(refusal("divination_task_reward", {{"taskId", id}}), "");
        EXPECT_EQ(refusal("divination_task_reward", {{"taskId", id}}), kTaken);
    }
    EXPECT_EQ(refusal("divination_task_reward", {{"taskId", 5}}), "任务还没完成");
    // One coin for each of the four tasks. The refused second claims have added none.
    EXPECT_EQ(has(45005), 4);
    EXPECT_EQ(tasks({"state"}), "1, 1, 1, 1, 0, 0");
    now += kDay;
    EXPECT_EQ(tasks({"state"}), "0, 0, 0, 0, 0, 0");
}

// --- Money and what it opens

TEST_F(ServerPages, VipLevelsPayEachDayAndEachLevelOnce) {
    const auto told = [this](const char* what) {
        std::string all;
        const Json levels = data("vvipInfo")[what];
        for (const Json& one : levels) all += one["status"].text();
        return all;
    };
    // One digit for each of the ten levels: 2 isn't open, 0 can be taken, 1 was taken.
    EXPECT_EQ(told("dailyRewardLvs") + " " + told("lvRewardStatus"), "2222222222 2222222222");
    account().put("recharge").set("total", 68);
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    // 68 yuan make level 3. The daily gift is that of the present level alone, so a single 0
    // stands in third place, while the rewards for reaching a level wait for levels 1, 2 and 3.
    EXPECT_EQ(told("dailyRewardLvs") + " " + told("lvRewardStatus"), "2202222222 0002222222");
    EXPECT_TRUE(data("vvipInfo")["tips"].flag());
    for (const char* link : {"vvipDailyreward", "vvipLvreward"}) {
        EXPECT_EQ(refusal(link, {{"lv", 3}}), "");
        // Level 0 is below the range, 3 has just been taken and 4 isn't reached. All three have
        // the same answer.
        for (int level : {0, 3, 4}) EXPECT_EQ(refusal(link, {{"lv", level}}), kNotDue) << link << level;
    }
    EXPECT_EQ(wallet("gold"), gold + 600);
    EXPECT_EQ(wallet("diamonds"), diamonds + 68);
    EXPECT_EQ(told("dailyRewardLvs") + " " + told("lvRewardStatus"), "2212222222 0012222222");
    // The rewards of the lower levels don't lapse when a higher one is taken. Only when these two
    // are gone as well does the dot go out.
    for (int level : {1, 2}) EXPECT_EQ(refusal("vvipLvreward", {{"lv", level}}), "");
    EXPECT_FALSE(data("vvipInfo")["tips"].flag());
    now += kDay;
    // The daily gift of level 3 is there again, while the rewards for the levels come once.
    EXPECT_EQ(told("dailyRewardLvs"), "2202222222");
    std::string longer;
    const Json levels = data("vvipInfo")["config"];
    for (const Json& level : levels) longer += level["privilege"][0]["value"].text() + " ";
    // The first privilege grows by 200 with each level, up to 2000 at the tenth.
    EXPECT_EQ(longer, "200 400 600 800 1000 1200 1400 1600 1800 2000 ");
    EXPECT_EQ(levels[2]["desc"][0], "无尽模式长度加成[6%]");
    EXPECT_EQ(levels[2]["privilege"][2]["value"]["diamonds"], 26);
}

TEST_F(ServerPages, OneYuanOpensTheSecondRowOfItsDays) {
    own({1});
    ask("userInfo");
    const auto days = [this] { return told(data("yi_yuan_index")["rewards"], {"freeStatus", "rewardStatus"}); };
    // Seven days, each with the state of its free gift and of the gift for one yuan: 1 can be
    // taken, 2 was taken, 0 neither.
    EXPECT_EQ(days(), "1 0, 0 0, 0 0, 0 0, 0 0, 0 0, 0 0");
    // The offer runs for seven days counted by midnights, so what is left is the rest of today and
    // six whole days, in seconds.
    const int64_t untilMidnight = (dayStart(gameDay(now) + 1) - now) / 1000;
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["surplus"].integer(), 6 * 24 * 3600 + untilMidnight);
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), tickets = has(45002);
    EXPECT_EQ(refusal("yi_yuan_reward"), "");
    EXPECT_EQ(refusal("yi_yuan_reward"), "现在还没有可以领取的奖励");
    EXPECT_EQ(wallet("gold"), gold + 500);
    // Two days later the gifts of days 2 and 3 wait side by side: a day that was left out isn't
    // lost.
    now += 2 * kDay;
    EXPECT_EQ(days(), "2 0, 1 0, 1 0, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(refusal("pay", {{"productId", 231}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 231}}), "已经买过啦");
    // The payment opens the second row for the days that have come, back to the first, whose free
    // gift was taken long before.
    EXPECT_EQ(days(), "2 1, 1 1, 1 1, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["tips"], 1);
    // One request takes whatever waits: the free gifts of days 2 and 3 and the paid ones of days 1
    // to 3. The sums below are those of all five.
    EXPECT_EQ(data("yi_yuan_reward")["style"], 2);  // a skin is shown on its stage
    EXPECT_EQ(days(), "2 2, 2 2, 2 2, 0 0, 0 0, 0 0, 0 0");
    EXPECT_EQ(data("refresh_hall")["yi_yuan"]["tips"], 0);
    EXPECT_EQ(wallet("gold"), gold + 500 + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 5 + 30);
    EXPECT_EQ(has(45002), tickets + 1);
    EXPECT_TRUE(account()["skins"]["owned"].holds(5));
    now += 10 * kDay;  // its days are over, and what was paid for can still be had
    const auto shown = [this] { return told(Json::list({data("refresh_hall")["yi_yuan"]}), {"status", "tips"}); };
    EXPECT_EQ(shown(), "1 1");
    EXPECT_FALSE(data("yi_yuan_reward").has("style"));
    // Again a single request takes the rest of both rows. With nothing left to take, the offer
    // disappears from the hall.
    EXPECT_EQ(days(), "2 2, 2 2, 2 2, 2 2, 2 2, 2 2, 2 2");
    EXPECT_EQ(shown(), "0 0");
    // Takes the payment back in both places where it is recorded. For a player who hasn't paid,
    // the offer must stay closed after its days, with no dot for gifts that can't be had.
    record("recharge.bought.231", 0);
    record("offers.oneYuan.paid", 0);
    EXPECT_EQ(shown(), "0 0");
}

TEST_F(ServerPages, PacksForMoneyHandOverWhatTheyList) {
    ask("userInfo");
    now += 20 * kDay;
    EXPECT_TRUE(ask("userInfo")["data"]["fir_gift_switch"].flag());
    const auto buy = [this](const Json& pack, Json more = Json::object()) {
        SCOPED_TRACE(pack["name"].text());
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), yuan = paid();
        std::map<int, int64_t> before;
        // The numbers are noted before the payment. Afterwards the gain is compared with what the
        // pack lists, item by item, along with gold, diamonds and the yuan that count towards the
        // total.
        for (const Json& prop : pack["prop"]) before[int(prop["id"].integer())] = has(int(prop["id"].integer()));
        EXPECT_EQ(refusal("pay", more.set("productId", pack["id"])), "");
        EXPECT_EQ(paid(), yuan + pack["price"].integer());
        EXPECT_EQ(wallet("gold"), gold + pack["gold"].integer());
        EXPECT_EQ(wallet("diamonds"), diamonds + pack["diamonds"].integer());
        for (const Json& prop : pack["prop"])
            if (prop.has("num")) {
                EXPECT_EQ(has(int(prop["id"].integer())), before[int(prop["id"].integer())] + prop["num"].integer());
            }
    };
    // The buyer chooses skin 211. It must come in place of skin 10, and not in addition to it.
    buy(data("first_rechange")["list"][0], {{"prop_id", 211}});
    EXPECT_TRUE(account()["skins"]["owned"].holds(211));
    EXPECT_FALSE(account()["skins"]["owned"].holds(10));
    EXPECT_EQ(refusal("first_rechange"), "已经买过啦");
    EXPECT_FALSE(ask("userInfo")["data"]["fir_gift_switch"].flag());
    EXPECT_TRUE(ask("userInfo")["data"]["new_bag_status"].flag());
    EXPECT_EQ(list("new_user_bag", {"id", "canBuy"}), "211 true, 212 true");
    // Must stand before the packs are read below. Since the player owns skin 2 by then, the page
    // lists pieces in its place, and `buy` can count them.
    account().put("skins").put("owned").push(2);  // then its pieces come
    const Json packs = data("new_user_bag")["list"];
    for (const Json& pack : packs) {
        EXPECT_TRUE(ask("userInfo")["data"]["new_bag_status"].flag());  // as long as one is left
        // The entrance stays open while one of the two packs can still be bought and closes after
        // the second.
        buy(pack);
    }
    EXPECT_EQ(list("new_user_bag", {"id", "canBuy"}), "211 false, 212 false");
    EXPECT_FALSE(ask("userInfo")["data"]["new_bag_status"].flag());
    const Json diamonds = data("shopList")["list"];
    for (const Json& pack : diamonds) {
        const int64_t before = wallet("diamonds"), yuan = paid();
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        // The diamonds that come on top are listed apart from the ones paid for, and both have to
        // arrive.
        EXPECT_EQ(wallet("diamonds"), before + pack["diamonds"].integer() + pack["giveDiamonds"].integer());
        EXPECT_EQ(paid(), yuan + pack["price"].integer());
    }
    const Json colourful = data("colorful_list")["list"];
    for (const Json& pack : colourful) {
        const int64_t before = wallet("colorful"), yuan = paid();
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        EXPECT_EQ(wallet("colorful"), before + pack["prop"][0]["num"].integer() + pack["prop"][1]["num"].integer());
        EXPECT_EQ(paid(), yuan + pack["price"].integer());
    }
}

TEST_F(ServerPages, TheSpecialBagIsOfferedTwiceAWeek) {
    EXPECT_EQ(refusal("special_gift_bag"), "敬请期待");
    // The text "bag" makes this offer the one that is shown, so that the first half can test the
    // limit without waiting for the right day. The second half goes back to `true`, and the days
    // decide.
    account().set("posters", "bag");
    // Two packs in a week and then a refusal. Seven days later the count is 0 again, as the first
    // number of the second round shows.
    for (int week = 0; week < 2; ++week, now += 7 * kDay) {
        for (int bought = 0; bought < 2; ++bought) {
            const Json page = data("special_gift_bag");
            EXPECT_EQ(told(Json::list({page}), {"buys", "canBuys"}), std::to_string(bought) + " 2");
            const int64_t yuan = paid();
            EXPECT_EQ(refusal("pay", {{"productId", 221}}), "");
            EXPECT_EQ(paid(), yuan + page["commodity"]["price"].integer());
        }
        EXPECT_EQ(refusal("special_gift_bag"), "本周特惠已售罄");
    }

    account().set("posters", true);
    account().put("history").set("days", 30);
    for (const bool soldOut : {false, true}) {
        int days = 0;
        for (int day = 0; day < 30; ++day, now += kDay) {
            // The formula takes day 0 for a Thursday. Day 4 gives (4 + 3) % 7 = 0 and is itself a
            // Monday, while day 10 gives 6 and goes back to 4.
            const int64_t today = gameDay(now), monday = today - (today + 3) % 7;
            // Written anew each day, since the entry is good for the week of its Monday alone.
            // With one pack bought the offer may appear, and with both it must not.
            account().put("offers").set("bag", {{"monday", monday}, {"buys", soldOut ? 2 : 1}});
            days += refusal("special_gift_bag") != "敬请期待";
        }
        // On four of 30 days the offer is shown, while one that is sold out for the week isn't
        // shown on any of them.
        EXPECT_EQ(days, soldOut ? 0 : 4);
    }

    // Makes the player a beginner without a history of this offer, so that what hides it is the
    // first week and nothing else.
    account().set("veteran", false).put("offers").erase("bag");
    for (int day = 1; day <= 7; ++day, now += kDay) {  // the first week belongs to the player
        record("history.days", day);
        EXPECT_EQ(refusal("special_gift_bag"), "敬请期待") << day;
    }
}

TEST_F(ServerPages, DotsAreThoseOfEventsThatRun) {
    size_t most = 0;
    for (int week = 0; week < 10; ++week, now += 7 * kDay) {
        const Json listed = ask("userInfo")["data"]["temporaryActivities"];
        const Json dots = data("limited_activity_tips")["carnivalSeasonTips"];
        std::set<std::string> running;
        for (const Json& event : listed) running.insert(std::to_string(event["activity_id"].integer()));
        // A dot for an event that the list doesn't name would lead nowhere, so each id under "5"
        // has to be one of those that run.
        for (const auto& [id, flags] : dots["5"].members()) EXPECT_TRUE(running.contains(id)) << week << " " << id;
        most = std::max(most, size_t(dots["5"].size()));
    }
    // Shows that there were dots to look at in at least one of the ten weeks.
    EXPECT_GT(most, 0u);
}

TEST_F(ServerPages, AChestThatCameByLetterIsOpenedOnce) {
    const auto seen = [this] { return rowOf(data("mail_index")["list"], "key", "mail_3")["view_status"].integer(); };
    // 2 is the state of a letter whose contents were taken. It is checked before as well, so that
    // the change is known to come from the claim.
    EXPECT_NE(seen(), 2);
    const Json choice{{"mail_Key", "mail_3"}, {"parm", "44101,1;44101,2"}};
    // Both choices from the chest are made in one request. Sending the same request again must not
    // open it a second time.
    EXPECT_EQ(refusal("receive_box_rewards", choice), "");
    EXPECT_EQ(seen(), 2);
    EXPECT_EQ(refusal("receive_box_rewards", choice), "请重新选择奖励");
}

TEST_F(ServerPages, AMemberWinsTheWavesPrizesWithoutAdverts) {
    // Far beyond the length that this prize needs, so that the advert is the only thing that is
    // missing.
    record("lengthEvent.total", 1'000'000);
    const Json prize{{"id", 3}};
    EXPECT_EQ(refusal("length_act_reward", prize), "请先看完视频");
    // A membership that still runs takes the place of the advert. The same request as before now
    // goes through.
    record("vip.until", now + kDay);
    EXPECT_EQ(refusal("length_act_reward", prize), "");
}

TEST_F(ServerPages, TheDivinationHouseAsksForAnAdvertOnceTheCoinsAreGone) {
    const auto house = [this] {
        return told(Json::list({data("refresh_hall")["divinationAct"]}), {"tips", "forAdvert"});
    };
    // Five coins are enough to play without an advert. With four the house still has a dot, but
    // offers the advert, and when the day's adverts are used up the dot goes out while `forAdvert`
    // stays.
    bag("45005", 5);
    EXPECT_EQ(house(), "true false");
    bag("45005", 4);
    EXPECT_EQ(house(), "true true");
    record("divination.today.adverts", 99);
    EXPECT_EQ(house(), "false true");
}

TEST_F(ServerPages, AMatchLastsOnThoughTheClockIsSetBack) {
    ask("userInfo");
    ask("fight_start");
    // The match now began a day in the future. Unless steady() takes notice before the clock goes
    // on, the length would be judged by a time that makes no sense. After it, ten minutes have to
    // be enough for a match of 3000 to count.
    now -= kDay;
    server.steady();  // sees it at once, as a clock that only goes on does
    now += 10 * 60'000;
    ask("settleWJ", {{"len", 3000}, {"addedLen", 3000}, {"kill", 3}, {"rank", 1}});
    EXPECT_EQ(data("total_rank")["max_len"], 3000);
}

TEST_F(ServerPages, CardsAreSoldAsOftenAsTheirShopSays) {
    account().put("wallet").set("diamonds", 1000);
    const Json& offers = Economy::at("reviveCards");
    const int64_t adverts = offers[0]["aDay"].integer(), packs = offers[2]["aDay"].integer();
    int64_t cards = has(45001);  // and what will have been taken
    // Adds in advance what the whole test will bring: each offer's number of cards times how often
    // it is taken. The check at the end then covers all purchases and refusals together.
    for (const auto& [offer, times] : {std::pair{0, adverts}, {1, 1}, {2, packs}})
        cards += goodsIn(offers[offer]["goods"].text()).props[0].num * times;
    const auto taken = [this] { return told(data("getConf"), {"id", "exchangeNum"}); };
    for (int64_t seen = 1; seen <= adverts; ++seen) {
        EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), "");
        EXPECT_EQ(data("getConf")[0]["exchangeTime"], 3600);
        EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), kUsedUp);  // not so soon
        // After an hour the next advert can be seen. The refusal just before came from this wait,
        // the one after the loop from the day's limit, since the hour has passed by then. All of
        // it has to fit into one day.
        now += 3600'000;
    }
    EXPECT_EQ(refusal("seeAdGetReward", {{"id", 1}}), kUsedUp);
    // The packs have no waiting time between them. They can be bought one after the other until
    // the day's number is reached.
    for (int64_t i = 0; i < packs; ++i) EXPECT_EQ(refusal("exchange", {{"id", 3}}), "");
    EXPECT_EQ(refusal("exchange", {{"id", 3}}), kUsedUp);
    EXPECT_EQ(refusal("exchange", {{"id", 2}}), "");
    EXPECT_EQ(refusal("exchange", {{"id", 1}}), "活动已结束");  // not for diamonds
    EXPECT_EQ(wallet("diamonds"), 1000 - packs * offers[2]["diamonds"].integer() - offers[1]["diamonds"].integer());
    EXPECT_EQ(has(45001), cards);
    EXPECT_EQ(taken(), "1 " + std::to_string(adverts) + ", 2 1, 3 " + std::to_string(packs) + ", 4 0, 5 0");
    now += kDay;
    // The counts start over on the next day, also that of the single offer.
    EXPECT_EQ(taken(), "1 0, 2 0, 3 0, 4 0, 5 0");
}

TEST_F(ServerPages, DaysWithoutAdvertsBringAGiftEach) {
    ask("userInfo");
    EXPECT_EQ(refusal("vip_daily_reward"), "特权已经到期啦");
    EXPECT_EQ(refusal("pay", {{"productId", 241}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 241}}), "你已经订阅啦");
    // Product 241 is the one subscribed to. Its first week costs 10 and not 12, which the next
    // line and the sum of the payments show.
    EXPECT_EQ(told(data("privilege_goods")["list"], {"id", "subscribeStatus"}), "241 1, 242 0, 243 0, 244 0");
    EXPECT_EQ(told(data("privilege_goods")["list"], {"price", "oriPrice"}), "10 12, 25 30, 12 12, 30 30");
    EXPECT_EQ(paid(), 10);
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 7 * 24 * 3600);
    EXPECT_TRUE(data("refresh_hall")["vipRewardTips"].flag());
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    EXPECT_EQ(refusal("vip_daily_reward"), "");
    EXPECT_EQ(refusal("vip_daily_reward"), "今天的礼包已经领过啦");
    EXPECT_EQ(wallet("gold"), gold + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 20);
    EXPECT_FALSE(data("refresh_hall")["vipRewardTips"].flag());
    EXPECT_EQ(refusal("pay", {{"productId", 243}}), "");  // once more of it
    // Product 243 is bought once and not subscribed to. Its seven days are put after the others,
    // so 14 are left.
    EXPECT_EQ(paid(), 10 + 12);
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 14 * 24 * 3600);
    // 13 days and a second later, one day less a second is left of the 14. The renewal falls on
    // this last day, adds seven days and makes 8 days less a second. It also books another 10
    // yuan.
    now += 13 * kDay + 1000;  // on the last day it is paid again
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 8 * 24 * 3600 - 1);
    EXPECT_EQ(paid(), 10 + 12 + 10);
    // The renewal sends its diamonds by letter, and they wait there until they are taken.
    EXPECT_EQ(rowOf(data("mail_index")["list"], "title", "免广告特权已续费")["diamonds"], 60);
    EXPECT_EQ(refusal("unsubscribe", {{"id", 241}}), "");
    EXPECT_EQ(refusal("unsubscribe", {{"id", 241}}), "没有这份订阅");
    // The subscription was ended, so this time nothing is renewed, and the membership runs out.
    now += 8 * kDay;
    EXPECT_EQ(data("center_vip_info")["vip_surplus_time"], 0);
    EXPECT_EQ(refusal("vip_daily_reward"), "特权已经到期啦");
}

TEST_F(ServerPages, KeysOpenEachTimeBoxOnce) {
    account().set("allEvents", true).put("wallet").set("diamonds", 1000);
    EXPECT_EQ(refusal("space_time_box_exchange", {{"num", 1}}), "累计充值满598元，或拥有一件霓裳，才能兑换");
    // The least sum that opens the exchange.
    account().put("recharge").set("total", 598);
    // 40 blue keys at 5 diamonds each.
    EXPECT_EQ(refusal("space_time_box_exchange", {{"num", 40}}), "");
    EXPECT_EQ(wallet("diamonds"), 1000 - 40 * 5);
    EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", 3}}), "钥匙不足");
    const int64_t chests = has(44018) + has(44017);
    // Brings the keys of the other colour that box 3 was refused for.
    EXPECT_EQ(refusal("pay", {{"productId", 521}}), "");
    for (int id : {3, 5}) EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", id}}), "");
    EXPECT_EQ(refusal("space_time_box_receive_reward", {{"id", 3}}), "已达上限");
    const Json page = data("space_time_box");
    EXPECT_EQ(told(page["reward"], {"status"}), "0, 0, 1, 0, 1, 0");
    EXPECT_EQ(page["redKeys"], 0);
    // The two boxes also take blue keys, 20 and 11, so 9 of 40 are left. The refused second
    // opening of box 3 has taken none.
    EXPECT_EQ(page["blueKeys"], 40 - 20 - 11);
    // The two kinds of chest are counted together, because each box may bring either.
    EXPECT_EQ(has(44018) + has(44017), chests + 2);
}

// --- Draws

TEST_F(ServerPages, TheWishPoolBringsItsSkinsAtTheirNumbers) {
    account().put("wallet").set("diamonds", 1000);
    own({1});
    const Json great = data("skin_lottery_index")["special_reward_setting"];
    const Json ten = data("skin_lottery_lottery", {{"type", 2}});
    // Ten wishes bring ten prizes, and the skin that the tenth wish is certain to bring is put
    // after them as an eleventh.
    EXPECT_EQ(ten["prop"].size(), 11u);
    EXPECT_EQ(ten["prop"][10]["id"], great[0]["id"]);
    EXPECT_TRUE(account()["skins"]["owned"].holds(great[0]["id"]));
    EXPECT_EQ(ten["nextInfo"]["id"], great[1]["id"]);
    // The next skin is certain 20 wishes later. The count goes on over the whole round and isn't
    // set back by a skin.
    EXPECT_EQ(ten["nextInfo"]["surplus_times"], 20);
    data("skin_lottery_lottery", {{"type", 1}});
    EXPECT_EQ(data("skin_lottery_index")["num"], 11);
    account().put("wallet").set("diamonds", Economy::amount("wishPool.one") - 1);
    EXPECT_EQ(refusal("skin_lottery_lottery", {{"type", 1}}), kTooFewDiamonds);
    // A wish that couldn't be paid isn't counted.
    EXPECT_EQ(data("skin_lottery_index")["num"], 11);
    now += 14 * kDay;
    // After 14 days there is a new round, and the count begins at 0.
    EXPECT_EQ(data("skin_lottery_index")["num"], 0);
}

TEST_F(ServerPages, TheLuckyTreasureGivesEachGreatPrizeOnceBeforeOthersCome) {
    account().put("wallet").set("diamonds", 100'000);
    const auto pool = [this] { return data("luck_lottery_index")["list"][0]; };
    // `since` counts the draws since the last great prize, `great` the great prizes, `tens` the
    // rounds of ten draws.
    int64_t great = 0, tens = 0, since = 0;
    // A great prize comes within 20 draws, so six of them need at most 120, or twelve rounds. The
    // limit of 20 rounds is therefore never what ends the loop if the rule is kept, and the check
    // after it makes sure of that.
    for (; !pool()["getAll"].flag() && tens < 20; ++tens, ++now) {
        const Json results = data("luck_lottery_lottery", {{"id", 1}, {"type", 2}})["rewards"];
        for (const Json& one : results) {
            // A prize with an index other than 0 is a great one and sets the count back. After
            // seven others in a row `since` is 7, and the page must say that 13 draws are left.
            since = one["rewardIdx"].integer() ? 0 : since + 1;
            great += since == 0;
            EXPECT_LT(since, 20);
            EXPECT_EQ(one["surplus"].integer(), 20 - since);
        }
        EXPECT_EQ(pool()["surplus"].integer(), 20 - since);
        int64_t won = 0;
        const Json prizes = pool()["reward"];
        for (const Json& prize : prizes) won += prize["get"].flag();
        // Six great prizes are marked as won one after the other. If one came twice before the six
        // were complete, fewer would be marked than were drawn.
        EXPECT_EQ(won, std::min<int64_t>(6, great));
    }
    EXPECT_TRUE(pool()["getAll"].flag());
    // Too little for ten draws, but enough for a single one, which the last line then makes.
    account().put("wallet").set("diamonds", Economy::amount("draw.ten") - 1);
    EXPECT_EQ(refusal("luck_lottery_lottery", {{"id", 1}, {"type", 2}}), kTooFewDiamonds);
    EXPECT_EQ(refusal("luck_lottery_lottery", {{"id", 1}, {"type", 1}}), "");
}

TEST_F(ServerPages, ABlindBoxTakesWhatItSays) {
    account().put("wallet").set("diamonds", 1000).set("gold", 50'000);
    // Without tickets, so that draws are paid for in diamonds until the test brings some.
    bag("45002", 0);
    Json boxes = data("manghe_main")["list"];
    // The first box of the list is the day's box, with a free draw and an advert. `gold` is the
    // one that is paid for in gold.
    const Json today = boxes[0]["id"], other = boxes[1]["id"], gold = rowOf(boxes, "money", 2)["id"];
    const auto draw = [this](const Json& box, int type, int lot = 1, int advert = 0) {
        // Each draw has a moment of its own.
        ++now;
        return refusal("manghe_choujiang", {{"themeId", box}, {"type", type}, {"lotType", lot}, {"isVideo", advert}});
    };
    const auto row = [this] {
        return told(Json::list({data("manghe_main")["list"][0]}), {"dailyFreeTimes", "advTimes", "rareTimes"});
    };
    EXPECT_EQ(row(), "0 1 10");
    EXPECT_EQ(told(boxes, {"freetimes", "dailyFreeTimes", "advTimes"}).substr(0, 15), "1 0 1, 0 0 0, 0");
    // The free draw and the advert belong to the day's box. Any other box refuses both with the
    // text for used-up chances.
    EXPECT_EQ(draw(other, 1, 2) + draw(other, 1, 1, 1), std::string(kUsedUp) + kUsedUp);
    EXPECT_EQ(draw(today, 1, 2) + draw(today, 1, 1, 1), "");
    EXPECT_EQ(draw(today, 1, 2) + draw(today, 1, 1, 1), std::string(kUsedUp) + kUsedUp);
    // The free draw is used, no advert is left, and both draws count towards the rare prize: from
    // 10 to 8.
    EXPECT_EQ(row(), "1 0 8");
    const auto costs = [&](const Json& box, int type) {
        account().put("wallet").set("diamonds", 1000).set("gold", 50'000);
        // The wallet is set to a round sum before the draw. Diamonds (4) and gold (6) may be among
        // the prizes, and they are added back below, so that the result is the price and not the
        // price less the winnings.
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
                  inGold = Economy::amount("draw.gold");
    bag("45002", 0);
    EXPECT_EQ(costs(other, 1), std::to_string(one) + " 0");
    bag("45002", 0);
    EXPECT_EQ(costs(other, 2), std::to_string(ten) + " 0");
    bag("45002", 3);
    // Three tickets pay for three of ten draws, and the other seven cost the price of a single one
    // each. The lower price for ten applies only if all of them are paid for in diamonds.
    EXPECT_EQ(costs(other, 2), std::to_string(7 * one) + " 0");
    EXPECT_EQ(costs(gold, 2), "0 " + std::to_string(10 * inGold));
    account().put("wallet").set("gold", inGold - 1);
    EXPECT_EQ(draw(gold, 1), "金币不足");
}

TEST_F(ServerPages, TheTreasureShipOpensAChestAtEachIsland) {
    ask("userInfo");
    const Json ship{{"actId", data("refresh_hall")["treasure"][0]["activity_id"]}};
    // A copy of the event's id is completed with the island's number, so that `ship` stays as it
    // is for the other requests.
    const auto chest = [&](int value) { return refusal("treasure_cumulative", Json(ship).set("num", value)); };
    EXPECT_EQ(data("treasure_index")["treasureSurplus"], 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(refusal("treasure_lottery", ship), "");
    EXPECT_EQ(refusal("treasure_lottery", ship), "寻宝次数不足");
    EXPECT_EQ(chest(4), "宝箱还不能领取");
    // Two matches in one day bring one voyage, not two.
    playEndless(500, 1), playEndless(600, 1);  // one a day
    EXPECT_EQ(data("treasure_index")["treasureSurplus"], 1);
    EXPECT_EQ(refusal("treasure_lottery", ship), "");
    EXPECT_EQ(data("refresh_hall")["treasure"][0]["reward"], 1);
    const int64_t gold = wallet("gold");
    // The fourth voyage has reached the first island. Its chest opens once and is refused after
    // that, while the distance stays at 4.
    EXPECT_EQ(chest(4), "");
    EXPECT_EQ(chest(4), "宝箱还不能领取");
    EXPECT_EQ(wallet("gold"), gold + 300);
    EXPECT_EQ(data("treasure_index")["treasureValue"], 4);
    EXPECT_EQ(data("refresh_hall")["treasure"][0]["reward"], 0);
}

TEST_F(ServerPages, TheCarnivalTakesTheDaysWishesAndItsCoins) {
    const auto wishes = [this] { return told(data("carnival_treviFountain")["wishGoods"], {"isWish"}); };
    const int64_t most = Economy::amount("carnival.wishes");
    // The first wish is for item 5 and the others for item 3. The page then marks these two,
    // however often one of them was wished for.
    for (int64_t i = 0; i < most; ++i) EXPECT_EQ(refusal("carnival_makeWish", {{"propId", i ? 3 : 5}}), "");
    EXPECT_EQ(refusal("carnival_makeWish", {{"propId", 1}}), "今天的愿望许完啦");
    EXPECT_EQ(wishes(), "0, 0, 1, 0, 1, 0, 0, 0");
    EXPECT_EQ(data("carnival_treviFountain")["dailyWish"], most);
    bag("45009", 500);
    own({1});
    const Json melon{{"propId", 14}};
    EXPECT_TRUE(rowOf(data("carnival_shopList")["list"], "propId", 14).exists());
    // The melon skin costs 450 of the 500 coins. It then leaves the shop list, and a second order
    // is refused because it is owned.
    EXPECT_EQ(refusal("carnival_orderExchange", melon), "");
    EXPECT_EQ(refusal("carnival_orderExchange", melon), "已经拥有啦");
    EXPECT_FALSE(rowOf(data("carnival_shopList")["list"], "propId", 14).exists());
    EXPECT_EQ(refusal("carnival_orderExchange", {{"propId", 213}}), "欢乐币不足");
    // Goods that are sent by post need an address. This is looked at before the price, since 50
    // coins are all that is left.
    EXPECT_EQ(refusal("carnival_orderExchange", {{"propId", 900005}}), "收货信息不完整");
    EXPECT_EQ(data("carnival_index")["carnivalCoin"], 50);
    // Type 2 lists what was spent and type 1 what was earned. The coins that the test put into the
    // bag weren't earned, so that list is empty.
    EXPECT_EQ(data("carnival_carnivalWallet", {{"type", 2}})["list"][0]["coin"], 450);
    EXPECT_EQ(list("carnival_carnivalWallet", {"coin"}, {{"type", 1}}), "");
    now += kDay;
    EXPECT_EQ(data("carnival_treviFountain")["dailyWish"], 0);
    EXPECT_EQ(refusal("carnival_makeWish", {{"propId", 1}}), "");
}

TEST_F(ServerPages, ThePetGrowsOnItsFoodAndEachLevelPaysTwice) {
    // Four kinds of food, set to known numbers, two of them to none.
    bag("45019", 4), bag("45020", 0), bag("45021", 2), bag("45022", 0);
    const auto pet = [](const Json& told) {
        return told["snakeInfo"]["lv"].text() + " " + told["snakeInfo"]["len"].text();
    };
    EXPECT_EQ(pet(data("snake_feed_index")), "1 40");
    // Three portions of 40 are added to the 40 that the pet begins with: 160, which is level 2.
    EXPECT_EQ(pet(data("snake_feed_feed", {{"id", 45019}, {"num", 3}})), "2 160");
    EXPECT_EQ(has(45019), 1);
    EXPECT_EQ(refusal("snake_feed_feed", {{"id", 45019}, {"num", 2}}), "食物不够了");
    // Type 1 feeds whatever is there: the last portion of 40 and two of 200 make 160 + 40 + 400 =
    // 600.
    EXPECT_EQ(pet(data("snake_feed_feed", {{"type", 1}})), "3 600");
    EXPECT_EQ(refusal("snake_feed_feed", {{"type", 1}}), "食物不够了");
    const auto levels = [this] {
        Json all = data("snake_feed_lv_reward_list")["lvRewards"];
        while (all.size() > 3) all.erase(int(all.size()) - 1);
        return told(all, {"lv", "rewardStatus", "bigRewardStatus"});
    };
    // For each level the states of the plain and the big reward: 0 waits, 1 was taken, -1 isn't
    // reached.
    EXPECT_EQ(levels(), "2 0 0, 3 0 0, 4 -1 -1");
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 0}}), "");
    // Type 2 takes both rewards of the level at once. Type 0 before it took the plain one of level
    // 2, so the big one is what still keeps the dot in the hall.
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 3}, {"type", 2}}), "");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 4}, {"type", 2}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(levels(), "2 1 0, 3 1 1, 4 -1 -1");
    EXPECT_EQ(data("refresh_hall")["snake_feed"]["tips"], 1);
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 1}}), "");
    EXPECT_EQ(refusal("snake_feed_reward", {{"lv", 2}, {"type", 1}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(data("refresh_hall")["snake_feed"]["tips"], 0);
    EXPECT_EQ(wallet("gold"), gold + 200 + 200);
    EXPECT_EQ(has(45020), 2 + 2 + 1);
    for (int seen = 1; seen <= 3; ++seen) EXPECT_EQ(data("snake_feed_video_food")["videoTimes"], seen);
    EXPECT_EQ(refusal("snake_feed_video_food"), kUsedUp);
    EXPECT_EQ(data("snake_feed_food_access")["list"][0]["times"], 3);
}

TEST_F(ServerPages, WhatIsRefusedSaysWhy) {
    ask("userInfo");
    ask("fight_start");
    account().put("wallet").set("gold", 10'000'000).set("diamonds", 100'000);
    own({1, 13});
    const Json flower{{"propId", 40001}, {"propNum", 1}, {"toAccid", "2000001"}};
    // Sent so that the first case below comes too soon after it.
    EXPECT_EQ(refusal("sendGift", flower), "");
    const auto numbers = [](int many) {
        Json all = Json::list();
        while (int(all.size()) < many) all.push("friend " + std::to_string(all.size()));
        return all;
    };
    // As many names as asked for, each with today's date, which is how the record keeps whom a
    // player has lit up. It fills the day's limit without a request for each.
    const auto today = [&](int many) {
        Json all = Json::object();
        for (const Json& one : numbers(many)) all.set(one.text(), gameDay(now));
        return all;
    };
    const auto envelopeTo = [](const char* who) {
        return Json{{"productId", 1501},
                    {"orderId", "mine"},
                    {"expandData", {{"chatId", "friend_0"}, {"bagSplitNum", 1}, {"recAccid", who}}}};
    };
    const struct {
        const char* link;
        Json params;
        const char* why;
        // Set in the record before the request, as path and value. An entry isn't taken back
        // afterwards, so it also holds for the cases that follow.
        std::vector<std::pair<const char*, Json>> record;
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
        {"manghe_choujiang", {{"themeId", 1001}, {"type", 2}, {"lotType", 2}}, "没有找到盲盒", {}},  // ten for nothing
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
        {"invited_friend_played", {{"by", "100001"}}, "没有收到邀请", {}},  // nobody is their own guest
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
        {"attentionTarget", {{"oid", "2000003"}}, "关注的人太多啦，先取消几个吧", {{"follows", numbers(1000)}}},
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
    // The cases share one account and depend on their order. Some stand in pairs, where the first
    // is done, with an empty `why`, and the second is refused because of it. A new case belongs
    // where the record still fits both it and those after it.
    for (const auto& one : cases) {
        for (const auto& [path, value] : one.record) record(path, value);
        // apart() makes a copy that the request can't change. A refused request must leave gold,
        // diamonds and the other currencies as they were.
        const Json before = account()["wallet"].apart();
        EXPECT_EQ(refusal(one.link, one.params), one.why) << one.link;
        if (*one.why) {
            EXPECT_EQ(account()["wallet"], before);
        }
    }
    // Writes a number beyond the code's stock into the shared record, so that the code counts as
    // used up for this player as well.
    server.shared("giftCodes").put("taken").set("MANMAN", 1'000'000);
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "MANMAN"}}), "来晚一步，礼包已经领完了");
    now += 50 * kDay;
    // The date is what ends this code. It hasn't been used by the player in this test, so no other
    // refusal can come first.
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "早睡早起"}}), "这个礼包码已经过期了");
}

TEST_F(ServerPages, WhatADayAllowsIsThereAgainTheNext) {
    account().set("allEvents", true).put("wallet").set("diamonds", 100'000);
    account().put("recharge").set("total", 68);
    // Enough clovers for the swaps of both days, so that these end at their daily limit.
    bag("57", 1000);
    ask("userInfo");
    // The membership covers both days of the loop below, which the daily gift for members needs.
    EXPECT_EQ(refusal("pay", {{"productId", 242}}), "");  // 30 days without adverts, and a chest by letter
    EXPECT_EQ(rowOf(data("mail_index")["list"], "title", "免广告特权礼物")["prop"][0]["id"], 44101);
    // What can be done a fixed number of times a day: the request, how often it succeeds, and what
    // it says the next time. Where the number comes from the economy's table, the test follows it
    // if it is changed.
    const struct {
        const char* link;
        Json params;
        int64_t times;
        const char* why;  // not once more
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
    // The second day repeats the first without any change to the record. It can pass only if each
    // of the limits has been lifted overnight.
    for (int day = 0; day < 2; ++day, now += kDay)
        for (const auto& one : cases) {
            SCOPED_TRACE(one.link);
            for (int i = 0; i < one.times; ++i) EXPECT_EQ(refusal(one.link, one.params), "");
            EXPECT_EQ(refusal(one.link, one.params), one.why);
        }
}

TEST_F(ServerPages, DiamondsPayForWhatWasAskedFor) {
    for (const char* done : {"endless.played", "endless.kills", "endless.length", "survival.played", "history.matches"})
        record(done, 50'000);  // long ago: it finishes no task of today
    // The pass is removed after the counters are set, so that its tasks are made with these
    // numbers as their start.
    account().set("allEvents", true).erase("pass");
    ask("userInfo");
    ask("txz_task_list");
    record("pass.level", 3);
    account().put("wallet").set("diamonds", 1000).set("colorful", 100);
    const int64_t bugles = has(45011);
    // Two matches of the same stage. The price of a revival goes by the match: asked again for the
    // same one it is free, while the next costs more.
    const Json first{{"gameId", "100001_1"}, {"stage", 1}}, second{{"gameId", "100001_2"}, {"stage", 1}};
    const struct {
        const char* link;
        Json params;
        // In diamonds, and negative where the request brings some, as the exchange of coloured
        // diamonds does.
        int64_t cost;
    } cases[] = {
        {"txz_purchase_level", {{"gradeNum", 2}}, 200},
        {"txz_finish_task", {{"taskId", 2}}, 40},
        {"txz_refresh_task", {{"taskId", 11}}, 0},  // the day's first
        {"txz_refresh_task", {{"taskId", 8}}, 10},
        {"buy_prop", {{"propId", 45011}, {"propNum", 1}}, 20},
        {"classic_start", {{"stage", 1}}, 0},
        {"classic_revive", first, 20},
        {"classic_revive", first, 0},  // the answer was lost
        {"classic_revive", second, 40},
        {"colorful_exchange", {{"num", 40}}, -40},
        {"treasure_chest_lottery", {{"type", 1}}, 5},
        {"treasure_chest_lottery", {{"type", 2}}, 50},
        {"ni_skin_lottery_exchange", {{"times", 3}}, 90},
        {"refresh_goods", {}, 0},
        {"refresh_goods", {}, 20},
        {"refresh_goods", {}, 20},
        {"refresh_goods", {}, 40},
    };
    for (const auto& one : cases) {
        const int64_t before = wallet("diamonds");
        EXPECT_EQ(refusal(one.link, one.params), "") << one.link;
        EXPECT_EQ(before - wallet("diamonds"), one.cost) << one.link;
    }
    // 40 of the 100 coloured diamonds have been exchanged, so 61 is one more than there are.
    EXPECT_EQ(refusal("colorful_exchange", {{"num", 61}}), "彩钻不足");
    EXPECT_EQ(wallet("colorful"), 60);
    EXPECT_EQ(has(45011), bugles + 1);
    // Two levels were bought on top of 3. The 40 points are those of task 2, which was finished
    // for diamonds, and tell that finishing it that way is also paid.
    EXPECT_EQ(told(Json::list({ask("userInfo")["data"]["passCheckConfig"]}), {"level", "integral"}), "5 40");
    EXPECT_EQ(list("txz_task_list", {"complete", "state"}), "0 0, 5 1, 0 0, 0 0, 0 0");
}

// --- What a page shows of a reward or a ware is what comes, and a reward comes once

namespace {
// One thing that a page shows and the request that brings it. The test compares the two, so a row
// has to name the exact place on the page, and in `record` whatever makes the reward due.
struct Shown {
    const char* page;
    const char* at;  // in what the page tells
    const char* claim;
    Json order;
    std::vector<std::pair<const char*, Json>> record;  // by which it is due
    // False for wares and swaps that can be had more than once. For the others the test claims a
    // second time and expects no change.
    bool once = true;
    Json params = Json::object();  // the page's
    const char* price = "";        // where it stands there, and in what it is paid
    // The item that the price is paid in, with 4 for diamonds. At 0 the price isn't looked at.
    int coin = 0;
};
}  // namespace

TEST_F(ServerPages, WhatIsShownIsWhatComes) {
    using Goods = std::map<int64_t, int64_t>;
    const auto held = [this] {
        // Puts whatever the player has into one map by item number, with diamonds as 4 and gold as
        // 6. Skins count as 1, so a new skin shows up as a gain just like an item in the bag.
        Goods all{{4, wallet("diamonds")}, {6, wallet("gold")}};
        for (const auto& [item, num] : account()["bag"].members()) all[std::stoi(item)] = num.integer();
        for (const Json& skin : account()["skins"]["owned"]) all[skin.integer()] = 1;
        return all;
    };
    // Pages describe goods in several forms: as text, as a list of rows, as an object with `prop`,
    // or as a single row. This turns each into the same map, so that it can be compared with the
    // gain.
    const auto goods = [](const Json& shown) {
        Goods all;
        const auto add = [&all](const Json& item, const Json& num) {
            // Pages often name an item with the number 0. It is left out, because the gain has no
            // entry for what didn't come.
            if (num.integer() > 0) all[item.integer()] += num.integer();
        };
        if (shown.isText())  // "6,1000;4,20"
            for (std::istringstream list(shown.text()); list.good();) {
                char apart;
                int64_t item = 0, num = 0;
                // Reads "item,num;" at a time. After the last pair there is no separator, so that
                // final read fails and ends the loop, but by then the item and its number have
                // been read.
                list >> item >> apart >> num >> apart;
                add(item, num);
            }
        for (const char* gold : {"gold", "nggold"}) add(6, shown[gold]);
        add(4, shown["diamonds"]);
        const Json items = shown.isList() ? shown : shown.has("prop") ? shown["prop"] : Json::list({shown});
        for (const Json& one : items)
            for (const auto& [id, num] :
                 {std::pair{"propId", "num"}, {"propId", "propNum"}, {"prop_id", "prop_num"}, {"id", "num"}})
                if (one.has(id) && one.has(num)) {
                    add(one[id], one[num]);
                    break;
                }
        return all;
    };

    account().set("allEvents", true).put("wallet").set("diamonds", 5000).set("coin", 1000);
    ask("userInfo");
    ask("refresh_hall");
    // A payment of 30 yuan and a membership, both of which later rows rely on: the ladder of
    // payments, the daily gift and prizes that would otherwise need an advert.
    for (const int product : {3, 241}) EXPECT_EQ(refusal("pay", {{"productId", product}}), "");  // 30 yuan, no adverts
    spend(300);
    Json stages = Json::object();
    for (int stage = 1; stage <= 10; ++stage) stages.set(std::to_string(stage), {{"passed", true}});
    // The rows run in order on one account. A second row for the same page may lean on what the
    // first has put into the record, and so has nothing of its own there.
    const Shown all[] = {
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
    for (const Shown& one : all) {
        SCOPED_TRACE(std::string(one.claim) + " " + one.at);
        // The page is visited once before the record is changed, so that what a first visit does
        // to the account is over by then and isn't taken for a part of the reward.
        data(one.page, one.params);
        for (const auto& [path, value] : one.record) record(path, value);
        const Json page = data(one.page, one.params);
        const Goods shown = goods(*one.at ? page.at(one.at) : page), before = held();
        Goods come;
        EXPECT_EQ(refusal(one.claim, one.order), "");
        // Only what has grown counts as what came. A price paid in some other item makes that item
        // shrink and is looked at separately below.
        for (const auto& [item, num] : held())
            if (const auto had = before.find(item); num > (had == before.end() ? 0 : had->second))
                come[item] = num - (had == before.end() ? 0 : had->second);
        EXPECT_FALSE(shown.empty());
        EXPECT_EQ(come, shown);
        if (one.coin) {
            // The price is compared with what is missing from the item it is paid in, as the page
            // named it before the purchase.
            EXPECT_EQ(before.at(one.coin) - held()[one.coin], page.at(one.price).integer());
        }
        if (!one.once) continue;
        const Goods after = held();
        // What the second claim answers isn't important here. It must not change anything that the
        // player holds.
        refusal(one.claim, one.order);
        EXPECT_EQ(held(), after);
    }
    EXPECT_EQ(data("txz_exchange_list")["list"][3]["exchanged"], 1);
}

// --- Matches

TEST_F(ServerPages, TheLengthOfADayPaysEachChestAndOnceMoreForAnAdvert) {
    EXPECT_EQ(data("refresh_hall")["endlessDailyReward"], 0);
    playEndless(3500, 1);
    EXPECT_EQ(data("refresh_hall")["endlessDailyReward"], 1);
    const auto chests = [this] { return list("endless_daily_list139", {"num", "status", "commonGet", "adGet"}); };
    EXPECT_EQ(chests(), "1000 1 0 0, 3000 1 0 0, 6000 0 0 0, 10000 0 0 0, 20000 0 0 0");
    // The first chest is opened plainly, the second plainly and for an advert. For an advert the
    // gold comes once more, and with it the goods that are named under `advert`.
    const Json &first = Economy::at("lengthChests.endless.0"), &second = Economy::at("lengthChests.endless.1");
    const int64_t gold = wallet("gold") + first["gold"].integer() + 2 * second["gold"].integer(),
                  diamonds = wallet("diamonds") + goodsIn(second["advert"].text()).diamonds;
    const auto claim = [this](int num, int type) {
        return refusal("endless_daily_reward139", {{"num", num}, {"type", type}});
    };
    EXPECT_EQ(claim(1000, 0) + claim(3000, 0) + claim(3000, 1), "");
    EXPECT_EQ(claim(1000, 0), kTaken);
    EXPECT_EQ(claim(6000, 0), "还未达到领取条件");
    // The columns are the length, whether it is reached, and whether the plain and the advert's
    // reward were taken. For the first chest the advert's is still open.
    EXPECT_EQ(chests(), "1000 1 1 0, 3000 1 1 1, 6000 0 0 0, 10000 0 0 0, 20000 0 0 0");
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(wallet("diamonds"), diamonds);
    // Survival has chests of its own, which go by the score. 700 reaches that for 500 and not the
    // next.
    ask("survival_start");
    now += 10 * 60'000;
    ask("settleSC", {{"score", 700}, {"addedScore", 700}});
    EXPECT_EQ(list("survive_daily_list", {"num", "status"}), "500 1, 1500 0, 3000 0, 6000 0");
    now += kDay;
    EXPECT_EQ(data("endless_daily_list139")["today_total"], 0);
}

TEST_F(ServerPages, EachMeleeThatIsWonOpensTheNextAndKeepsTheBestTime) {
    const auto gears = [this] { return told(data("big_fight_activityInfo")["activityInfo"], {"unlock", "bestScore"}); };
    // At first only the lowest melee is open. The times are those of the record holders.
    EXPECT_EQ(gears(), "true 68, false 122, false 196");
    std::string revivals;
    for (int gear : {0, 1, 2}) revivals += data("big_fight_resurrection_popup", {{"gear", gear}})["times"].text();
    EXPECT_EQ(revivals, "566");
    const Json room = data("big_fight_roomId", {{"aiNum", 9}});
    EXPECT_EQ(room["aiIds"].size(), 9u);
    // As long as the match is said to have taken: 60 seconds.
    now += 60'000;
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    const Json won{{"roomId", room["roomId"]}, {"gear", 0}, {"gameTime", 60}, {"score", 10}};
    EXPECT_EQ(refusal("big_fight_settle", won), "");
    EXPECT_EQ(refusal("big_fight_adSettle", won), "");
    // The advert pays the 300 gold once more and two diamonds in addition to the one from the
    // match.
    EXPECT_EQ(wallet("gold"), gold + 2 * 300);
    EXPECT_EQ(wallet("diamonds"), diamonds + 1 + 2);
    // 60 seconds beat the 68 of the first melee, so the time changes there, and the second melee
    // is open now. The third has to wait until the second is won.
    EXPECT_EQ(gears(), "true 60, true 122, false 196");
    const Json records = data("big_fight_activityInfo")["activityInfo"];
    // The first record bears the player's own name, while the second still belongs to someone
    // else.
    EXPECT_EQ(records[0]["nickname"], account()["user"]["nickname"]);
    EXPECT_NE(records[1]["nickname"], account()["user"]["nickname"]);
    EXPECT_EQ(data("big_fight_activityInfo")["rewardNum"], 1);
}

TEST_F(ServerPages, ClassicStagesOpenOneAfterTheOtherAndPayOnce) {
    account().put("wallet").set("diamonds", 10'000);
    const auto power = [this] { return data("classic_index")["power"]["power"].integer(); };
    const int64_t full = power();
    EXPECT_EQ(refusal("classic_start", {{"stage", 2}}), "先通过前一关吧");
    const Json begun = data("classic_start", {{"stage", 1}});
    // A start costs 5 of the power. The later sums go on from `full` less 5.
    EXPECT_EQ(begun["curPower"].integer(), full - 5);
    const auto run = [&](int score) { return Json{{"gameId", begun["gameId"]}, {"stage", 1}, {"score", score}}; };
    now += 5 * 60'000;
    // The stage asks for 10. One point less must not count as passed.
    EXPECT_EQ(refusal("classic_stage_reward", run(9)), "分数还不够");
    const int64_t gold = wallet("gold"), chests = has(44023);
    EXPECT_EQ(refusal("classic_stage_reward", run(10)), "");
    EXPECT_EQ(refusal("classic_stage_reward", run(10)), "首通奖励已领取");
    // Builds the reward from the actual gain in the same form in which the stage announced it, so
    // one comparison covers gold and chest together.
    EXPECT_EQ("6," + std::to_string(wallet("gold") - gold) + ";44023," + std::to_string(has(44023) - chests),
              begun["stage"]["reward"].text());
    const Json ended = data("classic_settle", run(40))["info"];
    EXPECT_TRUE(ended["isNew"].flag());
    const Json board = data("classic_rank", {{"stage", 1}})["list"];
    EXPECT_EQ(board[int(ended["rank"].integer()) - 1]["accid"], "100001");
    EXPECT_EQ(board[int(ended["rank"].integer()) - 1]["score"], 40);
    const Json stages = data("classic_index")["stages"];
    // 2 is passed, 1 is open and 0 is closed. Passing a stage opens just the one after it.
    EXPECT_EQ(stages["1"]["status"].text() + stages["2"]["status"].text() + stages["3"]["status"].text(), "210");
    EXPECT_EQ(stages["1"]["score"], 40);
    EXPECT_EQ(data("barrier_rank")["stage"], 1);
    // What a fallen snake lacks to the next place, or to the board.
    const auto lacks = [&](int64_t score, const char* who = "100001") {
        return ask("classic_revive_info", {{"stage", 1}, {"score", score}}, who)["data"]["descInfo"];
    };
    const int64_t first = board[0]["score"].integer();
    int ahead = 1;
    while (board[ahead]["score"] == first) ++ahead;
    EXPECT_EQ(lacks(first), (Json{{"type", 3}, {"score", 1}, {"before", ahead}}));
    // Above the first score there is nobody left to overtake, which has a type of its own.
    EXPECT_EQ(lacks(first + 1)["type"], 4);
    EXPECT_EQ(lacks(40)["type"], 1);
    // A player who isn't on the board needs one point more than its last place, the hundredth.
    // With 5 points that is the last score + 1 - 5, so the last score - 4.
    EXPECT_EQ(lacks(5, "100002"), (Json{{"type", 2}, {"score", board[99]["score"].integer() - 4}}));

    // Together with the 5 minutes of the match these are two hours since the power was spent, so
    // two points have come back.
    now += 115 * 60'000;  // each hour one comes back
    EXPECT_EQ(power(), full - 5 + 2);
    EXPECT_EQ(refusal("classic_buy_power") + refusal("classic_buy_power") + refusal("classic_buy_power"), "");
    EXPECT_EQ(refusal("classic_buy_power"), kUsedUp);
    // Each purchase adds 20, also above the full amount: full - 3 + 60.
    EXPECT_EQ(power(), full - 3 + 3 * 20);
    // The price doubles with each purchase of the day: 40, 80, 160. A fourth is refused.
    EXPECT_EQ(wallet("diamonds"), 10'000 - 40 - 80 - 160);

    EXPECT_EQ(refusal("classic_set_skin", {{"skinId", 50007}}), "尚未拥有该皮肤");
    EXPECT_EQ(refusal("classic_buy", {{"skinId", 50007}}), "");
    EXPECT_EQ(refusal("classic_buy", {{"skinId", 50007}}), "已拥有该皮肤");
    EXPECT_EQ(refusal("classic_set_skin", {{"skinId", 50007}}), "");
    // The 280 are the three purchases of power, and 2250 is the price of the skin.
    EXPECT_EQ(wallet("diamonds"), 10'000 - 280 - 2250);
    EXPECT_EQ(list("classic_shop_list", {"state", "fighting"}), "1 false, 0 false, 1 true, 0 false");
}

TEST_F(ServerPages, AFinishedTaskOfThePassWaitsOverNight) {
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
    // Tasks of the pass that are finished but not yet taken aren't replaced at midnight.
    EXPECT_EQ(finished(), "2 ");
    const int64_t before = wallet("gold");
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1"}}), "");
    EXPECT_EQ(wallet("gold"), before + 500);
    const auto dot = [this] { return data("limited_activity_tips")["carnivalSeasonTips"]["6"][0].flag(); };
    EXPECT_TRUE(dot());
    EXPECT_EQ(refusal("txz_task_reward", {{"taskId", 2}}), "");
    EXPECT_FALSE(dot());
    EXPECT_EQ(finished(), "");
    EXPECT_EQ(ask("userInfo")["data"]["passCheckConfig"]["integral"], 40);
    account().put("pass").set("level", 3);
    const auto levels = [this] {
        Json all = data("txz_levelreward_list")["list"];
        while (all.size() > 4) all.erase(int(all.size()) - 1);
        return told(all, {"cReceive", "kReceive"});
    };
    // For each level the plain reward and that of the king pass: 2 waits, 1 was taken, 0 can't be
    // had. Level 1 was taken above, and without the king pass the second row stays at 0.
    EXPECT_EQ(levels(), "1 0, 2 0, 2 0, 0 0");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), coins = has(45015);
    // The list also names level 1, which was taken, and level 4, which isn't reached. Both are
    // passed over, and levels 2 and 3 are paid. When none of the four is due any more, the request
    // is refused.
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1,2,3,4"}}), "");
    EXPECT_EQ(refusal("txz_level_reward", {{"lvStr", "1,2,3,4"}}), "现在还没有可以领取的奖励");
    EXPECT_EQ(levels(), "1 0, 1 0, 1 0, 0 0");
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(wallet("diamonds"), diamonds + 10);
    EXPECT_EQ(has(45015), coins + 10);
}

// --- More of the activity centre

TEST_F(ServerPages, LaddersCountWhatWasPaidOrSpentInTheirTime) {
    account().set("allEvents", true).put("wallet").set("diamonds", 1000);
    ask("userInfo");
    const Json events = data("activity_activity_list")["temporaryActivities"];
    const auto ladder = [&](int type) { return Json{{"actId", rowOf(events, "actType", type)["activity_id"]}}; };
    const auto reached = [&](int type) {
        const Json page = data("cumulative_recharge_page", ladder(type));
        std::string states = page["recharged"].text() + ":";
        for (const Json& row : page["list"]) states += row["state"].text();
        return states;
    };
    for (int product : {1, 2, 3}) EXPECT_EQ(refusal("pay", {{"productId", product}}), "");  // 6, 18 and 30 yuan
    const std::string spent = std::to_string(spend(300));
    // Types 2 and 3 add up the payments, 6 + 18 + 30 = 54, while 4 and 5 go by the largest single
    // one, 30. After the colon stand the states of the steps, with 2 for one that waits.
    EXPECT_EQ(reached(2) + " " + reached(3) + " " + reached(4) + " " + reached(5), "54:2200 54:20000 30:220 30:2000");
    // Types 8 and 9 count the diamonds that were spent, so they show the sum that `spend`
    // returned, which can be a little more than 300.
    EXPECT_EQ(reached(8) + " " + reached(9), spent + ":2220 " + spent + ":20000");
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("cumulative_recharge_reward", ladder(2).set("amount", 6)), "");
    // The step of 6 was just taken, and 68 is more than the 54 that were paid. Neither brings
    // anything, and a single 1000 gold is added.
    for (int amount : {6, 68})
        EXPECT_EQ(refusal("cumulative_recharge_reward", ladder(2).set("amount", amount)), kNotDue);
    EXPECT_EQ(wallet("gold"), gold + 1000);
    EXPECT_EQ(reached(2), "54:1200");
    now += kDay;
    // Types 2 and 8 count one day and are back at 0. Types 3 and 9 go on with their sums through
    // the whole event.
    EXPECT_EQ(reached(2) + " " + reached(3) + " " + reached(8) + " " + reached(9),
              "0:0000 54:20000 0:0000 " + spent + ":20000");
}

TEST_F(ServerPages, MarketsSellSoOftenADayOrInAll) {
    account().set("allEvents", true).put("wallet").set("diamonds", 10'000);
    // For each market: its list, its purchase, the pack that is sold for money, and what wares 1
    // and 2 cost together.
    const std::tuple<const char*, const char*, int, int64_t> markets[] = {
        {"ni_activity_shop", "ni_activity_shop_buy", 546, 20 + 120},
        {"history_black_shop", "history_black_shop_buy", 551, 15 + 75}};
    for (const auto& [rows, purchase, pack, price] : markets) {
        SCOPED_TRACE(rows);
        const int64_t diamonds = wallet("diamonds");
        for (int ware : {1, 2}) EXPECT_EQ(refusal(purchase, {{"cloudId", ware}}), "");
        EXPECT_EQ(refusal(purchase, {{"cloudId", 1}}), "已经售罄");
        EXPECT_EQ(wallet("diamonds"), diamonds - price);
        EXPECT_EQ(refusal("pay", {{"productId", pack}}), "");
        const std::string sold = list(rows, {"times"});
        EXPECT_EQ(sold.substr(0, 4), "1, 1");
        // Two wares and the pack are sold once each. The characters are counted, so this relies on
        // no other row showing a number with a 1 in it.
        EXPECT_EQ(std::ranges::count(sold, '1'), 3);
        now += kDay;
        // Ware 1 can be bought again the next day. Ware 2 is limited for the whole event and stays
        // sold.
        EXPECT_EQ(list(rows, {"times"}).substr(0, 4), "0, 1");
    }
}

TEST_F(ServerPages, TheTimeCabinSellsWhatLiesThere) {
    account().set("allEvents", true).put("wallet").set("diamonds", 1000);
    bag("51", 2000);
    own({1});
    const Json page = data("time_shop_index");
    std::set<std::string> wares;
    for (const Json& ware : page["list"]) wares.insert(ware["id"].text());
    EXPECT_EQ(wares.size(), 9u);  // none twice
    int64_t diamonds = 1000, coins = 2000;
    const auto order = [&](const Json& ware) {
        // An order names the state of the shop it was made from. That is how an order from an old
        // page can be told apart after the wares have been changed.
        return Json{{"refreshId", page["refreshId"]}, {"slotId", ware["slotId"]}, {"id", ware["id"]}};
    };
    bag("51", 0);
    EXPECT_EQ(refusal("time_shop_buy", order(rowOf(page["list"], "money_type", 2))), "时光币不足");
    bag("51", 2000);
    for (const Json& ware : page["list"]) {
        (ware["money_type"] == 1 ? diamonds : coins) -= ware["price"].integer();
        const int item = int(ware["item_id"].integer());
        // Gold is one of the wares, and it lies in the wallet and not in the bag.
        const int64_t before = item == 6 ? wallet("gold") : has(item);
        EXPECT_EQ(refusal("time_shop_buy", order(ware)), "") << ware.dump();
        EXPECT_EQ((item == 6 ? wallet("gold") : has(item)) - before, ware["item_num"].integer());
        EXPECT_EQ(refusal("time_shop_buy", order(ware)), "已达上限");
    }
    EXPECT_EQ(wallet("diamonds"), diamonds);
    EXPECT_EQ(has(51), coins);
    EXPECT_EQ(list("time_shop_index", {"status"}), "1, 1, 1, 1, 1, 1, 1, 1, 1");
    EXPECT_EQ(refusal("refresh_goods"), "");  // the first is free
    EXPECT_EQ(wallet("diamonds"), diamonds);
    // `page` is from before the change, so its refreshId is out of date, and the order is refused
    // whatever lies in that slot now.
    EXPECT_EQ(refusal("time_shop_buy", order(page["list"][0])), "商品已经更新啦");
    EXPECT_EQ(data("time_shop_index")["refreshNextPrice"], 20);
}

TEST_F(ServerPages, TheNewYearTakesGemsAndClovers) {
    account().set("allEvents", true).put("wallet").set("diamonds", 1000);
    EXPECT_EQ(refusal("newYear_dailyFree"), "");
    EXPECT_EQ(refusal("newYear_dailyFree"), "今天已经领过啦");
    EXPECT_EQ(refusal("newYear_exchange", {{"num", 12}}), "");
    EXPECT_EQ(wallet("diamonds"), 1000 - 120);
    // Five gems were free, and the 120 diamonds brought 12 × 7 = 84.
    EXPECT_EQ(data("newYearInfo")["greenGem"], 5 + 84);
    const int64_t one = Economy::amount("newYear.one"), ten = Economy::amount("newYear.ten");
    // Exactly the price of ten draws, then one less. The same follows for a single draw, so that
    // each price is tried on both sides.
    bag("56", ten);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 10}}), "");
    bag("56", ten - 1);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 10}}), "绿宝石不足");
    bag("56", one);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 1}}), "");
    // The clovers are set after the draws, because draws may bring some. Nine are enough for the
    // three swaps of item 45002 that a day allows, and none is left for the swap after them.
    bag("56", one - 1), bag("57", 9);
    EXPECT_EQ(refusal("newYear_lottery", {{"num", 1}}), "绿宝石不足");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45002}}), "");
    EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45002}}), kUsedUp);
    EXPECT_EQ(refusal("newYear_exchangeReward", {{"id", 45001}}), "四叶草不足");
    const Json info = data("newYearInfo");
    EXPECT_EQ(told(info["actConf"]["exchangeShopConf"], {"exchangeNum"}), "0, 0, 3, 0, 0, 0");
    EXPECT_EQ(info["dailyFree"], 1);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(refusal("pay", {{"productId", 554}}), "");
    EXPECT_EQ(refusal("pay", {{"productId", 554}}), kUsedUp);
    // The failed draw has taken none of the gems that were left, and each of the two packs brought
    // 45.
    EXPECT_EQ(has(56), one - 1 + 2 * 45);
}

TEST_F(ServerPages, SweetsAreEarnedByTasksAndSwapped) {
    account().set("allEvents", true);
    ask("userInfo");
    const auto tasks = [this] { return list("treasure_box_task_list", {"complete", "state"}); };
    EXPECT_EQ(tasks(), "1 2, 0 0, 0 0, 1 0, 0 0, 1 0");
    playEndless(500, 20);
    // One match moves several tasks: 20 kills finish the third, which waits with state 2, while
    // the others have only begun.
    EXPECT_EQ(tasks(), "1 2, 1 0, 20 2, 1 0, 1 0, 1 0");
    for (int id : {1, 3}) EXPECT_EQ(refusal("treasure_box_task_get", {{"taskId", id}}), "");
    for (int id : {1, 2}) EXPECT_EQ(refusal("treasure_box_task_get", {{"taskId", id}}), "任务还没完成");
    // Two tasks have brought three sweets of kind 101 and two of kind 102, which the refused
    // claims don't add to.
    EXPECT_EQ(told(data("treasure_chest_lottery_page")["props"], {"id", "num"}), "101 3, 102 2, 103 0");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "7"}}), "商品不存在");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "6"}}), "道具不足");
    // Sweets are kept with the event and not in the bag, here under event 11.
    account().put("events").put("11").put("props").set("101", 5);
    const int64_t gold = wallet("gold");
    EXPECT_EQ(refusal("treasure_box_exchange_get", {{"exchangeId", "6"}}), "");
    EXPECT_EQ(wallet("gold"), gold + 800);
    EXPECT_EQ(list("treasure_box_exchange_list", {"owned", "hadGet"}), "0 0, 0 0, 2 0, 2 0, 0 0, 0 1");
}

TEST_F(ServerPages, AThemedSkinIsMadeAdvancedAndAwakened) {
    account().put("wallet").set("gold", 100'000);
    own({1});
    // One piece too few, so that the first try is refused. The two other items are the stones for
    // advancing and for awakening.
    bag("1501", 59), bag("45023", 30), bag("45024", 3);
    const auto theme = [this] { return data("ni_theme")["list"][0]; };
    EXPECT_EQ(refusal("ni_skin_upgrade", {{"skinId", 501}}), "碎片不足");
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "尚未拥有该霓裳");
    bag("1501", 60);
    EXPECT_EQ(refusal("ni_skin_upgrade", {{"skinId", 501}}), "");
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "");
    EXPECT_EQ(theme()["own"], 1);
    EXPECT_EQ(list("fight_list", {"id", "isNi"}), "1 0, 501 1");
    int64_t stones = 30, gold = wallet("gold");
    for (int step = 1; step < 6; ++step) {
        // The costs are read before each step, since they change with the form. Five steps take 25
        // of the 30 stones in all.
        stones -= theme()["current"]["cost_jinjie"].integer();
        gold -= theme()["current"]["cost_gold"].integer();
        EXPECT_EQ(refusal("ni_theme_upgrade", {{"themeId", 501}}), "");
    }
    EXPECT_EQ(std::pair(has(45023), wallet("gold")), std::pair(stones, gold));
    EXPECT_EQ(stones, 30 - 25);
    // The next step is an awakening. It takes the three stones of the other kind, and none of
    // those for advancing.
    EXPECT_EQ(theme()["current"]["isJueXing"], 1);
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 502}}), "尚未拥有该霓裳");
    EXPECT_EQ(data("ni_theme_upgrade", {{"themeId", 501}})["isFighting"], 1);
    EXPECT_EQ(has(45024), 0);
    // An awakened skin has a number of its own, 502. Who wore the skin wears the new look at once,
    // but the earlier look can still be chosen.
    EXPECT_EQ(theme()["realId"], 502);
    EXPECT_EQ(data("ni_theme")["fighting"], 502);
    EXPECT_EQ(refusal("set_ni_skin", {{"skinId", 501}}), "");
}

// --- Players among themselves

TEST_F(ServerPages, AProfileTellsWhoCameAndWhatTheyGave) {
    ask("userInfo");
    const std::string guest = "100002";
    const Json host{{"_accid", "100001"}};
    // Two visits by the same player on one day count as one.
    for (int i = 0; i < 2; ++i) ask("centIndex", host, guest);  // one visit
    EXPECT_EQ(ask("spot_guard", host, guest)["code"], 0);
    EXPECT_EQ(ask("spot_guard", host, guest)["message"], "今天已经点亮过啦");
    account(guest).put("bag").set("40001", 3);
    const int64_t charm = account()["user"]["charm_value"].integer();
    EXPECT_EQ(ask("sendGift", {{"propId", 40001}, {"propNum", 3}, {"toAccid", "100001"}}, guest)["code"], 0);
    EXPECT_EQ(account(guest)["bag"]["40001"], 0);
    // Each of the three flowers adds one to the charm of the player who receives them.
    EXPECT_EQ(account()["user"]["charm_value"].integer(), charm + 3);
    // Two guardings are told although the guest lit the player up only once: the gift counts as
    // one as well. The record of guards names the guest twice for the same reason.
    EXPECT_EQ(told(data("latest_news")["news"], {"text"}), "1次新来访, 2次新守护, 1份新礼物");
    ask("clear_news", {{"type", "2"}});
    // Type 2 clears the news about guards and leaves those about visits and gifts.
    EXPECT_EQ(told(data("latest_news")["news"], {"text"}), "1次新来访, 1份新礼物");
    EXPECT_EQ(list("guardRank", {"accid", "guard"}), "100002 8");
    EXPECT_EQ(list("giftHistory", {"accid", "propId", "propNum"}, {{"type", 1}}), "100002 40001 3");
    EXPECT_EQ(list("giftHistory", {"accid"}, {{"type", 2}}), "");
    EXPECT_EQ(list("guard_record", {"accid"}), "100002, 100002");
    const auto visits = [this] {
        return told(Json::list({data("visitor_record")}), {"todayTimes", "yesterdayTimes", "totalTimes"});
    };
    EXPECT_EQ(visits(), "1 0 1");
    now += kDay;
    // The visit has moved from today to yesterday, and the total stays. The visit that follows
    // counts for today again, because the day is a new one.
    EXPECT_EQ(visits(), "0 1 1");
    ask("centIndex", host, guest);
    EXPECT_EQ(visits(), "1 1 2");
    EXPECT_EQ(ask("spot_guard", host, guest)["code"], 0);
}

TEST_F(ServerPages, TitlesStandOnTheProfileInTheChosenOrder) {
    ask("titleList");
    // Takes off the titles that are shown from the start, so that the order below is the test's
    // own.
    account().put("titles").set("shown", Json::list());
    const auto shown = [this] {
        // The same titles have to stand on two pages, on the list of titles and on the profile.
        // They are joined, so each check covers both.
        return told(data("titleList")["showList"], {"id"}) + "; " + told(data("centIndex")["showList"], {"id"});
    };
    for (int id : {42010, 42007, 42001}) EXPECT_EQ(refusal("title_set_up", {{"titleId", id}, {"type", 1}}), "");
    EXPECT_EQ(refusal("title_set_up", {{"titleId", 42011}, {"type", 1}}), "还没有获得这个称号");
    EXPECT_EQ(shown(), "42010, 42007, 42001; 42010, 42007, 42001");
    // The request names two of three titles. These come first, in the given order, and the one
    // left out follows after them.
    ask("sort_show_title", {{"titleIds", "42001,42010"}});
    EXPECT_EQ(shown(), "42001, 42010, 42007; 42001, 42010, 42007");
    EXPECT_EQ(refusal("set_title_effect", {{"titleId", 42001}}), "这个称号没有特效");
    EXPECT_EQ(refusal("set_title_effect", {{"titleId", 42007}}), "");
    EXPECT_EQ(data("centIndex")["effectTitleId"], 42007);
    ask("title_set_up", {{"titleId", 42007}, {"type", 2}});
    EXPECT_EQ(shown(), "42001, 42010; 42001, 42010");
    // The effect belonged to title 42007. When the title is taken off the profile, its effect goes
    // with it.
    EXPECT_EQ(data("centIndex")["effectTitleId"], 0);
    EXPECT_EQ(refusal("set_gong", {{"id", 49003}, {"type", 1}}), "还没有获得这面铜锣");
    EXPECT_EQ(refusal("set_gong", {{"id", 49001}, {"type", 1}}), "");
    EXPECT_EQ(list("gong_list", {"inuse"}), "1, 0, 0, 0");
    const auto gong = [this] { return told(Json::list({data("userInfo")["gong"]}), {"id", "surplusTime", "show"}); };
    EXPECT_EQ(gong(), "49001 -1 1");
    // The gong is now lent for a minute. Before it had no end, which the page shows as -1.
    record("titles.until.49001", now + 60'000);
    EXPECT_EQ(gong(), "49001 60 1");
    now += 60'000;
    // At the end of the time the gong isn't shown any more and its number is 0.
    EXPECT_EQ(gong(), "0 -1 0");
}

TEST_F(ServerPages, AResidentsPastSeasonsAreThoseBeforeThisOne) {
    const Json who{{"_accid", "2000016"}};
    // A month later the present season has another number, and the past ones have to move along
    // with it. They mustn't be fixed to the first season that was asked for.
    for (int month = 0; month < 2; ++month, now += 31 * kDay) {
        const int64_t season = data("match_get")["seasonId"].integer();
        EXPECT_EQ(told(data("team_pattern", who)["historySeason"], {"season"}),
                  std::to_string(season - 1) + ", " + std::to_string(season - 2));
    }
    EXPECT_EQ(refusal("team_pattern", {{"_accid", "nobody"}}), "该玩家不存在");
}

TEST_F(ServerPages, PlacesArePaidByTheirSteps) {
    const auto steps = [this](const char* link, Json params) {
        return told(data(link, std::move(params))["reward_config"], {"gold", "diamonds"});
    };
    EXPECT_EQ(steps("rank_reward", {{"type", "daily"}}), "2000 30, 1000 20, 600 10, 400 5, 200 2");
    // Three times the daily rewards at each step.
    EXPECT_EQ(steps("rank_reward", {{"type", "weekly"}}), "6000 90, 3000 60, 1800 30, 1200 15, 600 6");
    EXPECT_EQ(steps("meili_shouhu_reward", {{"list_type", 2}, {"rank_type", "monthly"}}),
              "8000 0, 4800 0, 3200 0, 2400 0, 1600 0");
    EXPECT_EQ(steps("rank_reward", {{"type", "daily"}, {"is_province", 1}}), "");
    EXPECT_EQ(steps("team_rank_reward", Json::object()), "5000 200, 3000 120, 2000 60, 1000 30, 500 10");
    for (const auto& [link, rows, params] : {std::tuple{"daily_rank", "rank", Json::object()},
                                             {"team_national_rank", "rank_list", Json::object()},
                                             {"big_fight_rankInfo", "rank", Json{{"gear", 1}, {"type", "daily"}}}}) {
        const Json board = data(link, params)[rows];
        std::string gold;
        // The places on both sides of the steps: 1 alone, 2 and 3, 4 to 10, and 11 as the first of
        // the next. A step that is off by one shows up in one of them.
        for (int place : {1, 2, 3, 4, 10, 11}) {
            EXPECT_EQ(board[place - 1]["rank"], place);
            gold += board[place - 1]["reward"]["gold"].text() + " ";
        }
        // Compared as std::string, so that the text decides and not the address of the literal.
        EXPECT_EQ(gold, link == std::string("daily_rank")           ? "2000 1000 1000 600 600 400 "
                        : link == std::string("team_national_rank") ? "5000 3000 3000 2000 2000 1000 "
                                                                    : "500 300 300 200 200 150 ")
            << link;
    }
}

TEST_F(ServerPages, WhoHasMostStandsFirstOnEachBoard) {
    const struct {
        const char *link, *rows, *place, *record;
    } boards[] = {{"team_national_rank", "rank_list", "current_rank", "rank.stars"},
                  {"devour_fight_rankInfo", "rank", "cur_rank", "blackHole.stars"},
                  {"rank_snake_feed", "rank", "cur_rank", "soulSnake.metres"},
                  {"dress_up_rank", "rank_list", "current_rank", "user.dress_val"}};
    for (const auto& board : boards) {
        SCOPED_TRACE(board.link);
        // The board as it was before, so that the former first can be found again in second place.
        const Json before = data(board.link)[board.rows];
        // More than anyone else has, which must put the player first.
        record(board.record, 10'000'000);
        const Json page = data(board.link);
        EXPECT_EQ(page[board.place], 1);
        EXPECT_EQ(page[board.rows][0]["accid"], "100001");
        EXPECT_EQ(page[board.rows][1]["accid"], before[0]["accid"]);
        EXPECT_EQ(page[board.rows][1]["rank"], 2);
    }
    EXPECT_EQ(data("dress_up_rank")["dress_val"], 10'000'000);
}

TEST_F(ServerPages, ADaysPlaceIsPaidAsItWasWhateverComesTheNextDay) {
    const std::string rival = "100002";
    score(account(), "survival", 3'000'000, now);
    score(account(rival), "survival", 2'000'000, now);
    // Nobody asks between the day's end and the rival's new score. The letter is written only at
    // the next request, and it must still go by the scores of the day that is over.
    now += kDay;
    score(account(rival), "survival", 4'000'000, now);
    ask("userInfo");
    const Json letters = data("mail_index")["list"];
    // The letter says first place on the survival board of the day. If the rival's later 4,000,000
    // counted, it would say second.
    EXPECT_NE(letters[0]["content"].text().find("生存日榜：第1名"), std::string::npos) << letters[0].dump();
}

TEST_F(ServerPages, ALetterIsReadEmptiedAndDeleted) {
    ask("mail_index");
    const auto letter = [this](const char* key) { return rowOf(data("mail_index")["list"], "key", key); };
    const Json gift{{"mail_Key", "mail_1"}}, news{{"mail_Key", "mail_2"}};
    // A letter with something in it can't be deleted, so that nothing is lost by mistake. After
    // its contents are taken it can be, once.
    EXPECT_EQ(refusal("mail_delete", gift), "请先领取附件");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), cards = has(45001);
    EXPECT_EQ(refusal("mail_receive_rewards", gift), "");
    EXPECT_EQ(refusal("mail_receive_rewards", gift), "附件已领取");
    EXPECT_EQ(wallet("gold"), gold + 1000);
    EXPECT_EQ(wallet("diamonds"), diamonds + 50);
    EXPECT_EQ(has(45001), cards + 2);
    EXPECT_EQ(letter("mail_1")["view_status"], 2);
    EXPECT_EQ(refusal("mail_delete", gift), "");
    EXPECT_EQ(refusal("mail_delete", gift), "邮件已不存在");
    ask("mail_read", news);
    // State 1 is a letter that was read, and 2 above one that was emptied.
    EXPECT_EQ(letter("mail_2")["view_status"], 1);
}

TEST_F(ServerPages, AChestsChoicesTellWhatThePlayerHas) {
    own({1, 13});
    bag("45001", 4);
    const Json told = data("getPropNum", {{"props", "13,14,45001"}});
    // For a skin the stock is 1 or 0, for an item its number.
    EXPECT_EQ(told["stock"], (Json{{"13", 1}, {"14", 0}, {"45001", 4}}));
    EXPECT_GT(told["dress"]["14"].integer(), 0);
}

TEST_F(ServerPages, AFirstChangeOfNameAndSexIsFree) {
    ask("userInfo");
    // Enough for one change of name at 100 and one change of sex at 50, with 20 left over, too
    // little for another of either.
    account().put("wallet").set("diamonds", 170);
    const int64_t sex = account()["user"]["sex"].integer();
    const auto name = [this](const char* to) { return refusal("modifyUserInfo", {{"nickname", to}}); };
    EXPECT_EQ(name("小星星"), "");
    EXPECT_EQ(name("大星星"), "");
    // The first name was free and the second cost 100. The third is refused and the name stays.
    EXPECT_EQ(wallet("diamonds"), 70);
    EXPECT_EQ(name("月亮"), kTooFewDiamonds);
    EXPECT_EQ(ask("userInfo")["data"]["nickname"], "大星星");
    // 3 less the sex turns 1 into 2 and 2 into 1. The first change is free here as well, and the
    // age goes along with it.
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", 3 - sex}, {"age", 20}}), "");
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", sex}}), "");
    EXPECT_EQ(wallet("diamonds"), 20);
    EXPECT_EQ(refusal("modifyAgeSex", {{"sex", 3 - sex}}), kTooFewDiamonds);
    EXPECT_EQ(refusal("modifyAgeSex", {{"age", 121}}), "请填写1到120之间的年龄");
    EXPECT_EQ(data("centIndex")["age"], 20);
    EXPECT_EQ(data("centIndex")["sex"], sex);
}

TEST_F(ServerPages, OtherPotentialsCostGoldTwiceAndThenDiamonds) {
    account().put("history").set("matches", 6);
    const Json offer = data("endlessSkinShiyong");
    EXPECT_GT(offer["trialSkinId"].integer(), 0);
    // Exactly what three changes cost: 100 and 300 gold, then 10 diamonds. The fourth has nothing
    // to be paid with.
    account().put("wallet").set("gold", 400).set("diamonds", 10);
    std::string costs;
    for (int i = 0; i < 3; ++i) {
        const Json next = data("refreshQianNeng", {{"matchId", offer["matchId"]}});
        costs += next["costGold"].text() + "/" + next["costDiamonds"].text() + " ";
    }
    EXPECT_EQ(costs, "100/0 300/0 0/10 ");
    EXPECT_EQ(wallet("gold") + wallet("diamonds"), 0);
    EXPECT_EQ(refusal("refreshQianNeng", {{"matchId", offer["matchId"]}}), kTooFewDiamonds);
    // An offer is bound to its match, so the number of another one is refused.
    EXPECT_EQ(refusal("refreshQianNeng", {{"matchId", "another"}}), "本次试用已失效");
}

TEST_F(ServerPages, StarsMakeATier) {
    ask("userInfo");
    std::string ranked, hole;
    for (const int stars : {0, 3, 4, 45, 120}) {
        record("rank.stars", stars);
        record("blackHole.stars", stars);
        ranked += told(Json::list({data("refresh_hall")["match"]["rank"]}), {"id", "star"}) + ", ";
        hole += told(Json::list({data("devour_info")["seasonInfo"]}), {"id", "star"}) + ", ";
    }
    // The first tier holds up to three stars, and the fourth opens the next one with one star.
    // Both ladders agree so far, but at 45 they part: 30112 with 2 stars here, 30113 with 3 in the
    // black hole.
    EXPECT_EQ(ranked, "30101 0, 30101 3, 30102 1, 30112 2, 30125 12, ");
    EXPECT_EQ(hole, "30101 0, 30101 3, 30102 1, 30113 3, 30121 38, ");
}

TEST_F(ServerPages, TheBlackHolesTasksPayOnceASeason) {
    ask("devour_info");
    account().put("blackHole").set("tasks", {{"kills", 25}, {"matches", 9}, {"together", 1}});
    const auto tasks = [this] { return told(data("devour_info")["taskList"], {"done", "receive"}); };
    // Kills and a game with others are enough for their tasks. Nine matches are one too few.
    EXPECT_EQ(tasks(), "25 1, 9 0, 1 1");
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    EXPECT_EQ(refusal("devour_task_receive", {{"taskId", 1}}), "");
    // The first was just taken, the second isn't finished and the fourth doesn't exist. None of
    // them pays.
    for (int id : {1, 2, 4}) EXPECT_EQ(refusal("devour_task_receive", {{"taskId", id}}), "任务还没有完成");
    EXPECT_EQ(wallet("gold"), gold + 500);
    EXPECT_EQ(wallet("diamonds"), diamonds + 20);
    EXPECT_EQ(tasks(), "25 2, 9 0, 1 1");
    // A match that was left has cost three stars, and two more as a punishment. `told` is false,
    // so the page still has to report it.
    account().put("blackHole").set("stars", 10).set("escape", {{"lost", 3}, {"forLeaving", 2}, {"told", false}});
    EXPECT_EQ(told(data("blackHoleEscapeSettle"), {"runStar", "addStar"}), "-2 -3");
    EXPECT_EQ(refusal("seeAdRunPunishment"), "");
    // The advert gives back the two for leaving, 10 + 2, and not the three that were lost.
    EXPECT_EQ(account()["blackHole"]["stars"], 12);
    EXPECT_EQ(refusal("seeAdRunPunishment"), "没有可以恢复的积分");
}

// --- What matches pay, plainly and after an advert

TEST_F(ServerPages, EndlessMatchesPayOnceMoreAndTheLuckyOnesFivefold) {
    ask("userInfo");
    std::string doubled, mysteries;
    for (int match = 1; match <= 6; ++match) {
        ask("fight_start");
        now += 10 * 60'000;
        const Json told = data("settleWJ", {{"len", 2000 + match}, {"kill", 1}, {"rank", 2}});
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        // Claimed for an advert after the match is settled. The plain reward is in the wallet
        // already, so the wallet grows by that amount once more, while the answer shows both parts
        // together.
        const Json all = data("endlessSettleCurReward", {{"type", 1}});
        EXPECT_EQ(wallet("gold") - gold, told["cur_reward"]["nggold"].integer());
        EXPECT_EQ(all["nggold"].integer(), 2 * told["cur_reward"]["nggold"].integer());
        doubled += std::to_string(wallet("diamonds") - diamonds) + " ";
        mysteries += refusal("snake_feed_endless_reward", {{"type", 0}}).empty() ? "!" : ".";
    }
    // A match brings two diamonds, and the advert adds two more. In the fifth match the advert
    // makes ten of them, so eight are added.
    EXPECT_EQ(doubled, "2 2 2 2 8 2 ");
    // A mystery reward comes with each third match and is refused after the others.
    EXPECT_EQ(mysteries, "..!..!");
    const Json record = data("endless_pattern");
    // Second places count neither as first nor as third ones, so both columns stay at 0.
    EXPECT_EQ(told(Json::list({record}), {"totalPlay", "oneTimes", "threeTimes", "maxLen", "maxKill"}), "6 0 0 2006 1");
}

TEST_F(ServerPages, EachRevivalCostsWhatItsWindowSays) {
    const struct {
        // `costs` lists the revivals as diamonds/cards, in the order in which they are paid for,
        // and "!" for the refusal once no more are allowed.
        const char *start, *window, *revive, *costs;
    } modes[] = {
        {"fight_start", "fight_resurrection_popup", "fight_resurrection", "10/0 0/1 20/0 !"},
        {"survival_start", "survival_resurrection_popup", "survive_resurrection", "10/0 0/1 20/0 0/1 40/0 0/2 60/0 "},
        {"more_model_start", "more_model_resurrection_popup", "more_model_resurrection", "10/0 0/1 20/0 0/1 40/0 !"},
        {"big_fight_roomId", "big_fight_resurrection_popup", "big_fight_resurrection", "10/0 0/1 20/0 0/1 40/0 !"},
    };
    account().put("wallet").set("diamonds", 1000);
    bag("45001", 100);
    for (const auto& mode : modes) {
        ask(mode.start);
        std::string costs;
        for (int time = 0; time < 7 && !costs.ends_with('!'); ++time) {
            // The window is asked before each revival, because the price grows. What is taken has
            // to be what the window said just before.
            const Json price = data(mode.window);
            const int64_t diamonds = wallet("diamonds"), cards = has(45001);
            // Diamonds and cards take turns, beginning with diamonds, which are type 1. The loop
            // tries at most seven times, and survival isn't refused within these.
            const std::string why = refusal(mode.revive, {{"type", time % 2 ? 0 : 1}});
            if (why.empty()) {
                EXPECT_EQ(time % 2 ? cards - has(45001) : diamonds - wallet("diamonds"),
                          price[time % 2 ? "propNum" : "spend"].integer());
                costs += std::to_string(diamonds - wallet("diamonds")) + "/" + std::to_string(cards - has(45001)) + " ";
            } else {
                EXPECT_EQ(why, "本局复活次数已用完");
                costs += "!";
            }
        }
        EXPECT_EQ(costs, mode.costs) << mode.revive;
    }
}

TEST_F(ServerPages, SurvivalPaysByItsScoreAndEachFourthTimeMore) {
    // A plain skin, so that no bonus of the skin the account would otherwise wear changes the
    // rewards.
    account().put("skins").set("worn", 1);
    std::string more;
    const int64_t tickets = has(45002);
    for (int match = 1; match <= 4; ++match) {
        ask("survival_start");
        now += 10 * 60'000;
        const int64_t before = wallet("gold"), diamonds = wallet("diamonds");
        const Json told =
            data("settleSC", {{"score", 800 + match}, {"addedScore", 800 + match}, {"time", 600}, {"kill", 2}});
        const int64_t gold = wallet("gold");
        EXPECT_EQ(gold - before, told["cur_reward"]["gold"].integer());
        // Stops the test here if the match paid too little, since the gain is a divisor below.
        ASSERT_GE(gold - before, 200);
        data("surviveSettleCurReward", {{"type", 1}});
        // How many times the match's gold the advert added, and the diamonds of match and advert
        // together. The fourth match gives twice the gold for the advert and a ticket instead of
        // the diamond.
        more += std::to_string((wallet("gold") - gold) / (gold - before)) + "/" +
                std::to_string(wallet("diamonds") - diamonds) + " ";
    }
    EXPECT_EQ(more, "1/1 1/1 1/1 2/0 ");
    EXPECT_EQ(has(45002), tickets + 1);
    EXPECT_EQ(told(Json::list({data("survival_pattern")}), {"totalPlay", "maxScore", "maxKill"}), "4 804 2");
}

TEST_F(ServerPages, AWonDominationPaysAndStandsOnItsBoard) {
    ask("more_model_start", {{"model", "baping"}});
    // The 200 seconds that the match is said to have lasted.
    now += 200'000;
    const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
    const Json won = data("more_model_settle", {{"len", 9000}, {"kill", 20}, {"isWin", 1}, {"gameTime", 200}});
    EXPECT_EQ(won["extraDiamond"], 5);
    EXPECT_EQ(wallet("gold"), gold + 500);
    ask("more_model_adSettle");
    EXPECT_EQ(wallet("gold"), gold + 2 * 500);
    // One diamond from the match, one more for the advert and five for the win. The extra five
    // aren't doubled.
    EXPECT_EQ(wallet("diamonds"), diamonds + 1 + 1 + 5);
    const Json board = data("baping_fight_rankInfo", {{"model", "baping"}, {"type", "daily"}});
    // The page counts places from 1, the list from 0.
    const Json own = board["rank"][int(board["cur_rank"].integer()) - 1];
    EXPECT_EQ(own["accid"], "100001");
    EXPECT_EQ(own["gameTime"], 200);
    // The two kinds of domination have boards of their own. The player has won nothing on the
    // other one and has no place there.
    EXPECT_LT(data("baping_fight_rankInfo", {{"model", "pipeline"}, {"type", "daily"}})["cur_rank"].integer(), 1);
}

// --- Profile, chat and friends

TEST_F(ServerPages, AnAlbumHoldsEightPicturesAndAVoiceIsCounted) {
    const auto send = [this](int scene, const std::string& file) {
        return ask("resource_review", {{"scene", scene}, {"filePath", "{host}/" + file}, {"audioDuration", 4}})["code"]
            .integer();
    };
    for (int i = 0; i < 8; ++i) EXPECT_EQ(send(2, "photo/" + std::to_string(i) + ".png"), 0);
    EXPECT_EQ(refusal("resource_review", {{"scene", 2}, {"filePath", "{host}/photo/9.png"}}), "相册放不下了");
    // The eight pictures have the numbers 0 to 7, so 8 is just outside.
    EXPECT_EQ(refusal("delete_album_picture", {{"albumIdx", 8}}), "没有找到这张照片");
    EXPECT_EQ(refusal("delete_album_picture", {{"albumIdx", 2}}), "");
    // Asked by another player, because the album is for visitors too.
    const Json album = ask("album_list", {{"_accid", "100001"}}, "100002")["data"]["list"];
    EXPECT_EQ(album.size(), 7u);
    EXPECT_TRUE(album[1]["img"].text().ends_with("photo/1.png"));
    // The voice is kept although the answer is the code for something still being looked at. The
    // profile shows state 3 for a minute and 1 after it.
    account().set("review", -2022);  // it is looked at for a minute
    EXPECT_EQ(send(3, "voice/a.mp3"), -2022);
    for (int i = 0; i < 2; ++i) ask("add_audio_playback", {{"toAccid", "100001"}}, "100002");
    const auto voice = [this] {
        return told(Json::list({data("centIndex")}), {"audioStatus", "audioDuration", "audioViews"});
    };
    EXPECT_EQ(voice(), "3 4 2");
    now += 60'000;
    EXPECT_EQ(voice(), "1 4 2");
}

TEST_F(ServerPages, BubblesComeWithTheDressLevelOrForSomeDays) {
    ask("userInfo");
    account().put("user").set("dress_lv", 12);
    const auto owned = [this] { return list("chat_bubble_list", {"owned"}); };
    EXPECT_EQ(owned(), "1, 1, 1, 0, 0, 0, 0");
    EXPECT_EQ(refusal("set_chat_bubble", {{"propId", 47003}}), "还没有获得这个气泡");
    // For a bubble that is lent the number in the bag is days: 7 make 7 × 24 × 3600 seconds from
    // the first time it is looked at.
    bag("47531", 7);
    EXPECT_EQ(owned(), "1, 1, 1, 0, 0, 0, 1");
    EXPECT_EQ(data("chat_bubble_list")["list"][6]["surplus_time"], 7 * 24 * 3600);
    EXPECT_EQ(refusal("set_chat_bubble", {{"propId", 47531}}), "");
    EXPECT_EQ(ask("userInfo")["data"]["chat_bubble"], 47531);
    now += 7 * kDay;
    // When the days are over, the bubble that was worn gives way to the one that everybody starts
    // with.
    EXPECT_EQ(ask("userInfo")["data"]["chat_bubble"], 47000);
    EXPECT_EQ(list("special_emoji_list", {"owned"}), "1, 1, 1, 0, 0, 0");
}

TEST_F(ServerPages, WhoIsBusyStaysSoForAWhile) {
    std::string all;
    for (Resident who{1}; who.number <= kResidents; ++who.number) all += who.accid() + ",";
    const auto doing = [&] { return list("get_online_status", {"status"}, {{"userIds", all}}); };
    const std::string before = doing();
    // The comma and the space between the rows are two of the characters, so more than four means
    // at least three different states among the residents.
    EXPECT_GT(std::set<char>(before.begin(), before.end()).size(), 4u);
    now += 1000;
    EXPECT_EQ(doing(), before);
    // The state must hold for a while but not for good. Among this many residents at least one has
    // to be doing something else ten minutes later.
    now += 10 * 60'000;
    EXPECT_NE(doing(), before);
}

TEST_F(ServerPages, AGiftCodeListsWhatItHolds) {
    const auto look = [this](const char* code) {
        return told(Json::list({data("gift_bag_preview", {{"exchangeCode", code}})}),
                    {"type", "props", "advancedprops", "remain", "received"});
    };
    // The two spaces in a row are there because this code has no advanced props, and an empty
    // field still gets its separator.
    EXPECT_EQ(look("早睡早起"), "common 4,30|45011,2  80 false");
    EXPECT_EQ(look("XIAOJU"), "anchor 6,800|4,15|45001,1|45011,1 1202,10 300 false");
    EXPECT_EQ(refusal("wx_gift_bag", {{"exchangeCode", "早睡早起"}}), "");
    // Taking the gift lowers the stock that the next look shows from 80 to 79 and marks the code
    // as received.
    EXPECT_EQ(look("早睡早起"), "common 4,30|45011,2  79 true");
}

TEST_F(ServerPages, ThanksAreGivenOnce) {
    const auto pays = [this](const char* link, Json params, const Goods& thanks) {
        SCOPED_TRACE(link);
        const int64_t before = wallet("gold"), gems = wallet("diamonds");
        EXPECT_EQ(refusal(link, params), "");
        EXPECT_EQ(wallet("gold"), before + thanks.gold);
        EXPECT_EQ(wallet("diamonds"), gems + thanks.diamonds);
    };
    EXPECT_FALSE(data("track_authorized")["receiveRewarded"].flag());
    pays("track_authorized_rewards", Json::object(), Economy::goods("tracking"));
    EXPECT_EQ(refusal("track_authorized_rewards"), kTaken);
    EXPECT_TRUE(data("track_authorized")["receiveRewarded"].flag());
    pays("follow_reward", {{"order", "a"}}, Economy::goods("follow"));
    // The same order again is answered as done, since the first answer may have been lost, but it
    // brings nothing. A new order is refused.
    pays("follow_reward", {{"order", "a"}}, {});  // the same once more
    EXPECT_EQ(refusal("follow_reward", {{"order", "b"}}), kTaken);
    // Starts without a proven identity. The reward can't be had before the identity is told, and
    // then once.
    account().put("identity").set("status", 0);
    EXPECT_EQ(refusal("readNameReward"), kTaken);
    ask("toIdentification", {{"name", "王"}, {"IdCard", "11010519491231002X"}});
    pays("readNameReward", Json::object(), Economy::goods("identity"));
    EXPECT_EQ(refusal("readNameReward"), kTaken);
    EXPECT_EQ(data("getIdentifyInfo")["status"], 2);
}

TEST_F(ServerPages, FriendsWhoCameAreThankedForStepByStep) {
    const auto came = [this](int friends) {
        // The page is asked first so that the activity's own record exists before friends are
        // written into it.
        ask("invite_activity");
        Json& all = account().put("invitations").put("friends");
        while (int(all.size()) < friends) all.push(std::to_string(all.size()));
        const Json told = data("invite_activity")["rewardInfo"];
        std::string letters = told["inviteNum"].text() + ":";
        const Json list = data("mail_index")["list"];
        for (const Json& mail : list)
            if (mail["title"] == "邀请好友奖励") letters += " " + mail["gold"].text() + "/" + mail["diamonds"].text();
        return letters;
    };
    EXPECT_EQ(told(data("invite_activity")["rewardInfo"]["rewardConfig"], {"need"}), "5, 10, 20");
    EXPECT_EQ(came(4), "4:");
    EXPECT_EQ(came(5), "5: 2000/20");
    // From 5 to 20 friends two steps are passed at once, and a letter comes for each. Asking again
    // brings no further letters.
    EXPECT_EQ(came(20), "20: 5000/50 3000/30 2000/20");
    EXPECT_EQ(came(20), "20: 5000/50 3000/30 2000/20");
    now += 31 * kDay;
    EXPECT_EQ(data("invite_activity")["rewardInfo"]["inviteNum"], 0);

    std::vector<std::function<void()>> later;  // one a day follows the invitation, after some matches
    // What the server wants to do later is collected here and not left to a timer, so that the
    // test decides when it happens.
    server.options().later = [&](double, std::function<void()> fn) { later.push_back(std::move(fn)); };
    for (int i = 0; i < 2; ++i) ask("share", {{"q", "yq_svip"}});
    now += 60 * 60'000;
    // The list is emptied before its functions run. They may put new ones into it, which would
    // otherwise change the vector while it is being read.
    for (const auto& fn : std::exchange(later, {})) fn();
    const std::string friendly = account()["invitations"]["friends"][0].text();
    const auto plays = [&](const std::string& who) {
        server.act(who, 0, "invited_friend_played", {{"by", "100001"}});
        for (const auto& fn : std::exchange(later, {})) fn();
        return data("invite_activity")["rewardInfo"]["inviteNum"].integer();
    };
    EXPECT_EQ(plays(friendly), 1);  // who plays on is no further friend
    // A resident who isn't the friend that already came, because the same one wouldn't count
    // again.
    EXPECT_EQ(plays(friendly == "2000007" ? "2000008" : "2000007"), 2);
}

// --- Offers of the activity centre for money

TEST_F(ServerPages, ThemedLaddersPayWhatWasReachedOnce) {
    account().set("allEvents", true).put("wallet").set("diamonds", 1000);
    const auto states = [this](const char* rows) { return list(rows, {"state"}); };
    EXPECT_EQ(states("upgrade_task"), "0, 0, 0");
    // Before anything is paid or spent no step is reached.
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "0, 0, 0, 0, 0; 0, 0, 0, 0, 0");
    EXPECT_EQ(refusal("pay", {{"productId", 3}}), "");
    spend(300);
    // 30 yuan and 300 diamonds reach the first two steps of each ladder. Both wait independently
    // of each other.
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "2, 2, 0, 0, 0; 2, 2, 0, 0, 0");
    const int64_t coins = has(50);
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 30}}), "");
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 30}}), kTaken);
    EXPECT_EQ(refusal("recharge_reward", {{"amount", 68}}), "还没达到领取条件");
    EXPECT_EQ(refusal("consume_reward", {{"amount", 300}}), "");
    // 30 coins from one ladder and 10 from the other. The refused claims brought none.
    EXPECT_EQ(has(50), coins + 30 + 10);
    EXPECT_EQ(states("recharge_list") + "; " + states("consume_list"), "2, 1, 0, 0, 0; 2, 1, 0, 0, 0");
    account().put("progress").set("advanced", 1);
    EXPECT_EQ(states("upgrade_task"), "2, 0, 0");
    EXPECT_EQ(refusal("upgrade_act_reward", {{"taskId", 1}}), "");
    EXPECT_EQ(refusal("upgrade_act_reward", {{"taskId", 1}}), "任务还没完成");
    EXPECT_EQ(has(50), coins + 30 + 10 + 5);
}

TEST_F(ServerPages, TheSkinMarketHandsOverItsSkinAndWhatComesWithIt) {
    account().set("allEvents", true);
    own({1, 13});
    const Json shop = data("Skin_black_getActInfo")["shop"];
    for (const Json& pack : shop) {
        SCOPED_TRACE(pack["name"].text());
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "");
        EXPECT_EQ(wallet("gold"), gold + pack["gold"].integer());
        EXPECT_EQ(wallet("diamonds"), diamonds + pack["diamonds"].integer());
        // A pack with contents lists several things. Each must then be there, either in the bag or
        // among the skins, since an owned skin may come as something else.
        for (const Json& skin : pack["contents"])
            EXPECT_TRUE(has(int(skin["id"].integer())) > 0 || account()["skins"]["owned"].holds(skin["id"]));
        // Without contents the pack is one skin. It can't be bought again once it is owned.
        if (pack["contents"].empty()) {
            EXPECT_TRUE(account()["skins"]["owned"].holds(pack["prop"][0]["id"]));
            EXPECT_EQ(refusal("pay", {{"productId", pack["id"]}}), "已经拥有啦");
        }
    }
    EXPECT_EQ(told(data("Skin_black_getActInfo")["shop"], {"skin"}), "1, 1, 0");
}

TEST_F(ServerPages, TheSignInPaysADayAndMoreForAnAdvert) {
    ask("userInfo");
    // Worked out in advance: the first day's gold, then the second day's times the factor for an
    // advert.
    const int64_t first = wallet("gold") + Economy::goods("sign.week.0").gold,
                  second = first + Economy::amount("sign.times") * Economy::goods("sign.week.1").gold;
    EXPECT_EQ(refusal("sign_reward", {{"signt", 0}}), "");
    EXPECT_EQ(wallet("gold"), first);
    now += kDay;
    // `signt` 2 signs in with an advert and 0 without. The page marks the two days differently, 1
    // and 2.
    EXPECT_EQ(refusal("sign_reward", {{"signt", 2}}), "");
    EXPECT_EQ(wallet("gold"), second);
    EXPECT_EQ(told(data("sign_index")["sign"], {"status"}), "1, 2, 0, 0, 0, 0, 0");
    // The day is already signed in, so the plain way is refused too and the gold stays.
    EXPECT_NE(refusal("sign_reward", {{"signt", 0}}), "");
    EXPECT_EQ(wallet("gold"), second);
}

TEST_F(ServerPages, TheDressPageCountsWhatIsThereForGood) {
    own({1, 2, 2001, 3001});
    const Json page = data("fashionMain");
    EXPECT_EQ(told(Json::list({page}), {"skinOwnDre", "killOwnDre", "pendantOwnDre"}), "90 40 60");
    EXPECT_GT(page["skinTotalDre"].integer(), 1000);
}

TEST_F(ServerPages, EventsNameTheirFirstAndLastDay) {
    ask("userInfo");
    const Json market = ask("userInfo")["data"]["carnivalSeason"];
    EXPECT_EQ(told(Json::list({market}), {"startTime", "endTime"}), "12月22日 1月4日");
    // A skin to try is offered after six matches and not after seven, so both sides are looked at.
    account().put("history").set("matches", 6);
    EXPECT_EQ(data("surviveSkinShiyong")["isTrialPopup"], 1);
    account().put("history").set("matches", 7);
    EXPECT_EQ(data("surviveSkinShiyong")["isTrialPopup"], 0);
}

// --- What waits somewhere has a dot in the hall, for as long as it waits

TEST_F(ServerPages, ADotStandsInTheHallWhileSomethingWaits) {
    account().set("allEvents", true);
    ask("userInfo");
    ask("star_index");
    const auto event = [&](int type) {
        // The path of an event's dot holds the event's id, which depends on the date, so it is
        // looked up by the type.
        return "carnivalSeasonTips.5." +
               rowOf(data("activity_activity_list")["temporaryActivities"], "actType", type)["activity_id"].text() +
               ".0";
    };
    const std::string wheel = event(16), fireworks = event(24);
    const auto box = [this] { return data("manghe_main")["list"][0]["id"]; };
    const struct {
        const char* about;
        std::string dot;
        std::vector<std::pair<const char*, Json>> comes;  // into the record
        // The dot has to stand before each of these requests and be gone after the last. Where
        // there are two, it must outlast the first.
        std::vector<std::pair<const char*, Json>> taken;  // by all of these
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
        {"one for the score",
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
    // Both pages have to say the same, because the game asks for the small one alone after a
    // change and the hall for both.
    EXPECT_EQ(data("skintips_info"), data("refresh_hall")["skinTips"]);  // asked alone after a change of clothes
    const auto shown = [&](const std::string& dot) {
        const Json value = data("refresh_hall").at(dot);
        // Some dots are true or false and others a number, where anything but 0 is a dot.
        return value.isBool() ? value.flag() : value.integer() != 0;
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.about);
        for (const auto& [path, value] : one.comes) record(path, value);
        for (const auto& [link, params] : one.taken) {
            EXPECT_TRUE(shown(one.dot)) << link;
            EXPECT_EQ(refusal(link, params), "");
        }
        EXPECT_FALSE(shown(one.dot));
    }
}

// --- Evolving

TEST_F(ServerPages, ASkinEvolvesForWhatItsPageAsksUpToTheTop) {
    own({1, 13});
    bag("1013", 1000);
    account().put("wallet").set("gold", 1'000'000);
    const Json skin{{"skinId", 13}};
    const auto page = [this] { return rowOf(data("fight_list")["list"], "id", 13); };
    // What the step from level 1 takes. The step from level n takes n times as much, so the nine
    // steps take 45 times these amounts.
    const int64_t each = Economy::amount("evolve.gold") * qualityOf(13), some = Economy::amount("evolve.pieces");
    for (int level = 1; level < 10; ++level) {
        const Json told = page();
        const int64_t gold = wallet("gold"), pieces = has(1013), dress = account()["user"]["dress_val"].integer();
        EXPECT_EQ(told["lv"], level);
        // Only the last step, to level 10, is told as something new.
        EXPECT_EQ(data("skinUpgrade", skin)["is_new"], level == 9);
        EXPECT_EQ(told["upgradeNeed"]["gold"], each * level);
        EXPECT_EQ(told["upgradeNeed"]["debris"], some * level);
        EXPECT_EQ(gold - wallet("gold"), each * level);
        EXPECT_EQ(pieces - has(1013), some * level);
        EXPECT_EQ(account()["user"]["dress_val"].integer(), dress + Economy::amount("evolve.dress"));
        // What the page promised for the next level has to be what the skin has once it is there.
        EXPECT_EQ(page()["curAttr"], told["nextAttr"]);
    }
    // At the top there is no next step, and its price is shown as 0.
    EXPECT_EQ(page()["upgradeNeed"]["gold"], 0);
    EXPECT_EQ(refusal("skinUpgrade", skin), "已进化到最高级");
}

// --- What a match pays by what was done in it

TEST_F(ServerPages, AMatchPaysByItsLengthUpToSoMuchAndSoManyADay) {
    ask("userInfo");
    // A plain skin without steps of its own, so that the gold follows from the length alone.
    account().put("skins").set("worn", 1).set("steps", Json::object());
    const auto endless = [this](int length) {
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds"), coins = has(64);
        playEndless(length, 0);
        return std::to_string(wallet("gold") - gold) + " " + std::to_string(wallet("diamonds") - diamonds) + " " +
               std::to_string(has(64) - coins);
    };
    // The gold grows with the length but more and more slowly: 25 for 100, 250 for 999 and 504 for
    // 2000. 30,000 bring 806, far from fifteen times as much.
    EXPECT_EQ(endless(100) + ", " + endless(999) + ", " + endless(2000) + ", " + endless(30'000),
              "25 0 2, 250 0 2, 504 2 2, 806 3 2");
    account().set("familyId", "1");  // which adds to the gold, and brings more of its coins
    // The family adds to the gold, 569 and not 504, and raises its coins from 2 to 20.
    EXPECT_EQ(endless(2000), "569 2 20");
    // With ten paid matches behind the player the family's coins stop for the day. The gold goes
    // on until the fiftieth.
    account().put("history").set("paid", 10);
    EXPECT_EQ(endless(2000), "569 2 0");
    account().put("history").set("paid", 50);  // all of a day
    EXPECT_EQ(endless(2000), "0 0 0");
    const int64_t gold = wallet("gold");
    ask("survival_start");
    now += 10 * 60'000;
    // The limit is shared by the modes. Survival is settled but pays nothing, and the melee and
    // the domination are refused.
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
    // Noted before the three other modes were played, to show that none of them paid past the
    // limit.
    EXPECT_EQ(wallet("gold"), gold);
}

// --- Until when something goes on, and what comes after it

TEST_F(ServerPages, ItLastsAsLongAsThePageSays) {
    account().set("allEvents", true);
    ask("userInfo");
    const struct {
        // The field that names the round, season or cycle. It has to be one higher just after the
        // end and unchanged just before it.
        const char *link, *field, *round;  // `round`: what is another one after that
        bool left;                         // in seconds, else a date
    } pages[] = {{"luck_lottery_index", "surplusTime", "round", true},
                 {"skin_lottery_index", "surplus_seconds", "round", true},
                 {"time_shop_index", "autoRefreshSurplys", "refreshId", true},
                 {"match_get", "endTime", "seasonId", false},
                 {"txz_get_info", "endTime", "stage", false},
                 {"carnival_index", "exchangeTime", "state", false},  // its points end before its shop
                 {"carnival_treviFountain", "exchangeTime", "cycle", false}};
    for (const auto& page : pages) {
        SCOPED_TRACE(page.link);
        const Json told = data(page.link);
        // Turned into milliseconds. Some pages tell the seconds that are left, to which the
        // present time is added, and others a date.
        const int64_t ends = told[page.field].integer() * 1000 + (page.left ? now : 0), before = now;
        EXPECT_GT(ends, now);
        // Two seconds before the end and one second after it. Each page goes on from the time
        // where the one before stopped, so the pages are tried on different days.
        now = ends - 2000;
        EXPECT_EQ(data(page.link)[page.round], told[page.round]);
        now = ends + 1000;
        EXPECT_EQ(data(page.link)[page.round].integer(), told[page.round].integer() + 1);
        EXPECT_LT(now - before, 61 * kDay);
    }
}

// --- What players see of each other

TEST_F(ServerPages, AProfileTellsWhoSomebodyIs) {
    const std::string other = "100002", resident = "2000007";
    ask("userInfo"), ask("userInfo", {}, other);
    account(other).set("follows", Json::list({"100001", resident})).set("familyId", "3");
    // 68 yuan, which make VIP level 3.
    account(other).put("recharge").set("total", 68);
    account(other).put("rank").set("stars", 45);
    account(other).put("blackHole").set("stars", 45);
    account(other).put("skins").set("worn", 13);
    account(other).put("user").set("signature", "你好").set("age", 20);
    const Json card = data("centIndex", {{"_accid", other}});
    EXPECT_EQ(told(Json::list({card}), {"accid", "vvip_lv", "fockOnCount", "inviteCode", "skinId", "signature", "age"}),
              "100002 3 2 100002 13 你好 20");
    // 45 stars in both modes give different tiers, as their ladders differ. The card has to take
    // each from its own.
    EXPECT_EQ(told(Json::list({card}), {"ranInfo.id", "ranInfo.star", "blackInfoRank.id"}), "30112 2 30113");
    EXPECT_EQ(card["familyName"], server.sharedRecord("family 3")["name"]);
    const auto between = [&] {
        return told(Json::list({data("centIndex", {{"_accid", other}})}), {"followed", "is_spot_guard", "fansCount"});
    };
    // The other player follows this one, but not the other way round: 1. Once both follow each
    // other it is 0, and on one's own profile -1.
    EXPECT_EQ(between(), "1 0 0");
    EXPECT_EQ(refusal("attentionTarget", {{"oid", other}}) + refusal("spot_guard", {{"_accid", other}}), "");
    EXPECT_EQ(between(), "0 1 1");
    EXPECT_EQ(data("centIndex")["followed"], -1);
}

TEST_F(ServerPages, FriendsAreKnownByWhatTheyDidLately) {
    const std::string guest = "100002";
    const Json host{{"_accid", "100001"}};
    ask("userInfo"), ask("userInfo", {}, guest);
    account().set("follows", Json::list({guest}));
    const auto row = [this] { return list("friendAttentionList", {"desc", "is_focus_on", "is_friends"}); };
    // The friend hasn't done anything here yet, so the text is empty and the row begins with the
    // space before the next field.
    EXPECT_EQ(row(), " 1 0");
    ask("attentionTarget", {{"oid", "100001"}}, guest);
    ask("centIndex", host, guest);
    EXPECT_EQ(row(), "今天来看过你 1 1");
    now += 3600'000;
    ask("spot_guard", host, guest);
    // The guarding is an hour later than the visit and takes its place in the text, which tells
    // just the latest of the two.
    EXPECT_EQ(row(), "今天守护过你 1 1");
    now += kDay;
    EXPECT_EQ(row(), "昨天守护过你 1 1");
    now += 2 * kDay;
    EXPECT_EQ(row(), "3天前守护过你 1 1");
    EXPECT_EQ(list("guard_record", {"accid", "pastTimes", "is_light"}), guest + " 259200 0");
    // The visit was an hour before the guarding: 262,800 is three days, 259,200, plus 3600
    // seconds.
    EXPECT_EQ(list("visitor_record", {"accid", "pastTimes", "is_light"}), guest + " 262800 0");
    EXPECT_EQ(refusal("spot_guard", {{"_accid", guest}}), "");
    EXPECT_EQ(list("guard_record", {"is_light"}), "1");
}

TEST_F(ServerPages, AHallOfHonoursCountsFirstPlacesAndLongLives) {
    // A first, a third and a second place. The second counts in neither column, and length and
    // kills come from different matches.
    playEndless(900, 3, 1), playEndless(800, 5, 3), playEndless(700, 2, 2);
    EXPECT_EQ(told(Json::list({data("endless_pattern")}), {"totalPlay", "oneTimes", "threeTimes", "maxLen", "maxKill"}),
              "3 1 1 900 5");
    EXPECT_EQ(data("endless_pattern")["maxLenRank"], data("total_rank")["cur_rank"]);
    // Just under ten minutes, just over it and over twenty. The longest counts in both columns, so
    // it is one above 20 and two above 10.
    for (const int minutes : {9, 11, 21}) {
        ask("survival_start");
        now += minutes * 60'000;
        ask("settleSC", {{"score", 700}, {"addedScore", 700}, {"time", minutes * 60}, {"kill", 2}});
    }
    EXPECT_EQ(told(Json::list({data("survival_pattern")}), {"totalPlay", "liveTime20", "liveTime10"}), "3 1 2");
}

// --- More of what things cost

TEST_F(ServerPages, EachRevivalInTheBlackHoleTakesACardMore) {
    account().put("wallet").set("diamonds", 1000);
    // A card with a limit, which has to be used before those without one.
    account().set("timedItems", Json::list({{{"id", 45047}, {"num", 1}, {"limit", (now + kDay) / 1000}}}));
    bag("45001", 3);
    const Json room{{"type", 1}, {"roomId", 3}};
    std::string asked, paid;
    for (int i = 0; i < 5; ++i) {
        asked += data("devour_resurrection_popup", room)["cardCost"].text() + " ";
        const int64_t diamonds = wallet("diamonds"), cards = has(45001);
        const Json told = data("devour_resurrection", room);
        EXPECT_EQ(told["diamond"].integer(), diamonds - wallet("diamonds"));
        paid += std::to_string(cards - has(45001)) + "/" + std::to_string(diamonds - wallet("diamonds")) + " ";
    }
    EXPECT_EQ(asked, "1 2 3 4 5 ");
    // The revivals cost 1 to 5 cards. The first takes the timed card, the second two from the bag,
    // and the third the last one and 10 diamonds for each of the two missing. The fourth and fifth
    // are paid for in diamonds alone, 40 and 50.
    EXPECT_EQ(paid, "0/0 2/0 1/20 0/40 0/50 ");
    EXPECT_EQ(refusal("devour_resurrection", room), "本局付费复活次数已用完");
}

TEST_F(ServerPages, YesterdaysPlacesBringPointsForTheCarnival) {
    ask("userInfo");
    const auto points = [this] { return data("carnival_reakPage")["selfScore"].integer(); };
    score(account(), "endless", 50'000, now);
    // The points are for yesterday's place, so a score of today brings nothing yet.
    EXPECT_EQ(points(), 0);
    now += kDay;
    EXPECT_EQ(points(), 40);
    EXPECT_EQ(points(), 40);  // once
    // A score that is far down on both boards brings no points for that day and doesn't take away
    // the earlier ones.
    for (const char* board : {"endless", "survival"}) score(account(), board, 1, now);
    now += kDay;
    EXPECT_EQ(points(), 40);  // far from the first fifty
    for (const char* board : {"endless", "survival"}) score(account(), board, 50'000, now);
    now += kDay;
    // Good places on two boards count separately, 40 for each.
    EXPECT_EQ(points(), 40 + 80);
}

// --- Words. A row without its name, or a task without its text, tells nobody anything.

TEST_F(ServerPages, WhatStandsInAListHasItsWords) {
    account().set("allEvents", true).set("familyId", "1");
    ask("userInfo");
    const std::set<std::string> words{"name",     "desc",     "title",     "content",  "describe", "getWay",
                                      "text",     "taskDesc", "des",       "skinName", "itemName", "statusDesc",
                                      "taskName", "nickname", "startTime", "endTime"};
    int read = 0;
    // A std::function and not a plain lambda, because it calls itself for each value inside. It
    // goes through lists and objects to any depth.
    const std::function<void(const Json&)> look = [&](const Json& value) {
        for (const Json& one : value.isList() ? value : Json::list()) look(one);
        for (const auto& [field, one] : value.members()) {
            // The check goes by the field's name, wherever on a page it stands. Only texts are
            // looked at, since some of these fields are numbers on other pages.
            if (words.contains(field) && one.isText()) {
                EXPECT_NE(one.text(), "") << field << " in " << value.dump().substr(0, 200);
                ++read;
            }
            look(one);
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
        const int before = read;
        look(ask(link));
        // A page on which none of the words occurs would pass without being tested. Each therefore
        // has to add to the count.
        EXPECT_GT(read, before);
    }
    const auto ways = [this](const char* link, const char* field) {
        std::set<std::string> all;
        const Json rows = data(link)["list"];
        for (const Json& row : rows) {
            std::string way = row[field].text();
            // Takes out the digits, so that conditions which differ in their number alone become
            // one. The set also puts them in a fixed order, whatever the order on the page.
            std::erase_if(way, [](char c) { return c >= '0' && c <= '9'; });
            all.insert(way);
        }
        std::string found;
        for (const std::string& one : all) found += one + " ";
        return found;
    };
    EXPECT_EQ(ways("headBoxList", "getWay"),
              "初始拥有 完成场对局获得 登录天获得 组队排位集满颗星获得 组队排位集满颗星获得，上周无尽榜前名可用天 "
              "装扮等级达到级获得 ");
    EXPECT_EQ(ways("head_portrait_list", "describe"),
              "关注位玩家获得 初始拥有 完成场对局获得 完成场对局获得，上周无尽榜前名可用天 登录天获得 送出次礼物获得 "
              "魅力值达到获得 ");
    EXPECT_EQ(ways("chat_bubble_list", "getWay"), "初始拥有 经典模式第一章通关获得 装扮等级达到级获得 ");
}

// --- The figures that a player reads on a page, after some of what can be done there

TEST_F(ServerPages, APageShowsWhatWasDoneAndWhatTheNextOneCosts) {
    account().set("allEvents", true).put("wallet").set("diamonds", 5000).set("gold", 100'000);
    account().put("recharge").set("total", 598);
    own({1, 13});
    for (const char* item : {"50", "54", "55", "56", "57", "60", "61", "62"}) bag(item, 3);
    ask("userInfo");
    // What is done before the pages are read. The figures below follow from these deeds and from
    // the amounts set above, so a change here moves several of them, for example the 604 yuan,
    // which are 598 and the 6 for product 554.
    const std::pair<const char*, Json> deeds[] = {{"manghe_freeGold", {}},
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
    for (const auto& [link, params] : deeds) EXPECT_EQ(refusal(link, params), "") << link;
    const Json events = data("activity_activity_list")["temporaryActivities"];
    const Json draw{{"actId", rowOf(events, "actType", 27)["activity_id"]}};
    const std::string one = Economy::at("draw.one").text(), ten = Economy::at("draw.ten").text();
    const Goods identity = Economy::goods("identity");
    const struct {
        const char* link;
        Json params;
        // The part of the page that the fields are looked up in, with "" for the page as a whole.
        const char* at;
        std::initializer_list<const char*> fields;
        std::string told;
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
        {"txz_task_list", {}, "", {"changeTaskCost", "list.0.refreshCoin", "list.0.canRefresh"}, "20 40 true"},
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
         "100 50 20 50 5 " + std::to_string(identity.gold) + " " + std::to_string(identity.diamonds)},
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
    // The pages are read after all deeds and only looked at, so their order doesn't matter as long
    // as a row doesn't change the account.
    for (const auto& one : figures) {
        const Json page = data(one.link, one.params);
        EXPECT_EQ(told(Json::list({*one.at ? page.at(one.at) : page}), one.fields), one.told) << one.link;
    }
}

TEST_F(ServerPages, TheKingPassBringsLevelsAndMorePointsAndASecondRow) {
    ask("userInfo");
    record("pass.level", 3);
    const auto points = [this] { return list("txz_task_list", {"integral"}); };
    EXPECT_EQ(points(), "40, 40, 80, 100, 160");
    EXPECT_EQ(refusal("pay", {{"productId", 251}}), "");
    // With the king pass each task brings half as much again: 40 becomes 60 and 160 becomes 240.
    EXPECT_EQ(points(), "60, 60, 120, 150, 240");
    const Json pass = data("txz_get_info");
    // The king pass adds 20 levels to the 3 that were there.
    EXPECT_EQ(told(Json::list({pass}), {"level", "isBuy"}), "23 1");
    EXPECT_TRUE(account()["skins"]["owned"].holds(pass["leftRewardPropId"]));
    // Rows 22 and 23 are levels 23 and 24, the last one reached and the first one that isn't. On
    // the reached one both rewards wait.
    EXPECT_EQ(told(Json::list({data("txz_levelreward_list")["list"][22], data("txz_levelreward_list")["list"][23]}),
                   {"cReceive", "kReceive"}),
              "2 2, 0 0");
    // From 195 the 20 levels would lead to 215, but 200 is the highest there is.
    record("pass.level", 195);
    record("pass.king", false);
    EXPECT_EQ(refusal("pay", {{"productId", 251}}), "");
    EXPECT_EQ(data("txz_get_info")["level"], 200);
}

TEST_F(ServerPages, APetsLookChangesAsItGrows) {
    std::string all;
    for (const int metres : {0, 1, 6, 50, 200, 700, 2000}) {
        account().put("soulSnake").set("metres", metres).set("more", 40);
        all +=
            told(Json::list({data("snake_feed_index")["snakeInfo"]}), {"lv", "curExp", "expValue", "skinId", "stage"}) +
            ", ";
    }
    // Each entry tells level, progress, what the level needs, look and stage. The stage goes up at
    // some levels only: it is 2 at level 10, 3 at 21, 4 at 39 and 5 at 67.
    EXPECT_EQ(all,
              "1 10 40 1 1, 1 35 40 1 1, 3 58 84 1 1, 10 108 238 2 2, 21 30 480 10 3, 39 524 876 13 4, "
              "67 180 1492 224 5, ");
}

// --- What a hall opens with, day by day

TEST_F(ServerPages, BeginnersAreOfferedMoreFromDayToDay) {
    account().set("veteran", false);
    std::string all;
    // The days on both sides of the changes. The four offers are closed on the first day and open
    // on the second, and the entrance for members appears on the eighth, after the first week.
    for (const int days : {1, 2, 7, 8}) {
        ask("userInfo");
        account().put("history").set("days", days);
        const Json hall = data("refresh_hall"), me = data("userInfo", {{"afresh", true}}),
                   rules = ask("cloudControlSwitch");
        for (const char* part : {"yi_yuan.status", "lengthAct.status", "luckLottery.status", "inviteActivity.status"})
            all += hall.at(part).text();
        all += " " + me["show_vip_entrance"].text() + rules["more_games"]["show_status"].text() + ", ";
    }
    EXPECT_EQ(all, "0000 00, 1111 01, 1111 01, 1111 11, ");
}

TEST_F(ServerPages, AFunctionOpensWhenItIsDueAndItsGuideIsPaidOnce) {
    account().set("veteran", false).put("history").set("days", 0).set("matches", 0);
    // Function 2 is closed and function 27 is open, whatever the player's history would make of
    // them.
    record("locks", {{"2", 0}, {"27", 1}});
    const auto locks = [this] {
        return told(data("guide_unlock_status", {{"moduleIds", "2,27"}})["unlockList"], {"state", "desc"});
    };
    EXPECT_EQ(locks(), "0 再玩5局解锁, 1 ");
    // Asks for a state and returns what it paid, as gold/diamonds, so that a step that must pay
    // nothing reads "0/0".
    const auto moves = [this](int function, int state) {
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        EXPECT_EQ(refusal("guide_set_status", {{"moduleId", function}, {"status", state}}), "");
        return std::to_string(wallet("gold") - gold) + "/" + std::to_string(wallet("diamonds") - diamonds);
    };
    EXPECT_EQ(moves(2, 4), "0/0");
    // The request was answered without a refusal but changed nothing: a closed function can't be
    // set to a later state from outside.
    EXPECT_EQ(locks(), "0 再玩5局解锁, 1 ");  // no game opens it by itself
    EXPECT_EQ(moves(27, 2), "0/0");
    const Goods guide = Economy::goods("blackHoleGuide");
    EXPECT_EQ(moves(27, 4), std::to_string(guide.gold) + "/" + std::to_string(guide.diamonds));
    // The guide of this function is paid when its last state is reached for the first time. The
    // same state again brings nothing.
    EXPECT_EQ(moves(27, 4), "0/0");
    EXPECT_TRUE(account()["skins"]["owned"].holds(17));
    account().put("history").set("matches", 5);
    EXPECT_EQ(locks(), "1 , 4 ");
    // State 1 after 4 is a step back. It is accepted without a refusal and has no effect, as the
    // next line shows.
    for (const int state : {4, 1}) EXPECT_EQ(moves(2, state), "0/0");  // what is open stays so
    EXPECT_EQ(locks(), "4 , 4 ");
}

// What is never open on the first day says how many matches are missing for tomorrow, and then it is true.
TEST_F(ServerPages, ALockTellsWhatOpensIt) {
    account().set("veteran", false).put("history").set("days", 0).set("matches", 0);
    record("locks", {{"5", 0}, {"8", 0}});
    const auto locks = [this](int64_t matches) {
        account().put("history").set("matches", matches);
        return told(data("guide_unlock_status", {{"moduleIds", "5,8"}})["unlockList"], {"state", "desc"});
    };
    // The two functions need 14 and 21 matches, so after 7 there are 7 and 14 missing. On the
    // first day even enough matches don't open them, and the text then speaks of tomorrow alone.
    EXPECT_EQ(locks(7), "0 再玩7局，明天解锁, 0 再玩14局，明天解锁");
    EXPECT_EQ(locks(14), "0 明天就能解锁, 0 再玩7局，明天解锁");
    EXPECT_EQ(locks(100), "0 明天就能解锁, 0 明天就能解锁");
    now += kDay;
    // On the second day the same numbers hold, 14 - 13 = 1 and 21 - 13 = 8, without the word for
    // tomorrow.
    EXPECT_EQ(locks(13), "0 再玩1局解锁, 0 再玩8局解锁");
    EXPECT_EQ(locks(14), "1 , 0 再玩7局解锁");
}

// --- What counts for the tasks of other pages

TEST_F(ServerPages, EachDeedCountsWhereATaskAsksForIt) {
    account().set("allEvents", true).put("wallet").set("diamonds", 5000).set("gold", 500'000);
    own({1, 501});
    bag("45023", 100), bag("45024", 10), bag("45025", 5);
    ask("userInfo");
    // One step before the highest form that can be reached by advancing. The deed "an advance"
    // takes it there, so that the same request after it is an awakening.
    account().put("skins").set("forms", {{"501", 5}});
    const auto play = [this](const char* start, const char* settle, Json result, Json mode = Json::object()) {
        const Json begun = data(start, std::move(mode));
        // Five minutes lie between start and settlement. The room's number is handed on from the
        // answer to the start, for the modes that ask for it.
        now += 5 * 60'000;
        EXPECT_EQ(refusal(settle, result.set("roomId", begun["roomId"])), "");
    };
    // A deed and by how much it has to move each counter. The deeds build on each other: the
    // advert needs the match before it, and the awakening the advance. A 0 says that a counter
    // must not move.
    const struct {
        const char* about;
        std::function<void()> deed;
        std::vector<std::pair<const char*, int>> counts;
    } deeds[] = {
        {"an endless match",
         [&] {
             play("fight_start", "settleWJ", {{"len", 900}, {"addedLen", 900}, {"kill", 4}, {"rank", 2}});
         },
         {{"history.matches", 1},
          {"history.paid", 1},
          {"endless.played", 1},
          {"endless.kills", 4},
          {"endless.length", 900}}},
        {"its advert",
         [&] {
             ask("endlessSettleCurReward", {{"type", 1}});
         },
         {{"progress.doubled", 1}}},
        {"survival",
         [&] {
             play("survival_start", "settleSC", {{"score", 900}, {"addedScore", 900}, {"time", 300}});
         },
         {{"history.matches", 1}, {"history.paid", 1}, {"survival.played", 1}}},
        {"a won melee",
         [&] {
             play("big_fight_roomId", "big_fight_settle", {{"gear", 0}, {"gameTime", 60}, {"score", 10}});
         },
         {{"history.matches", 1}, {"history.paid", 1}, {"melee.taken", 1}, {"melee.won", 1}}},
        {"a domination",
         [&] {
             play("more_model_start", "more_model_settle", {{"len", 900}, {"isWin", 0}, {"gameTime", 200}},
                  {{"model", "baping"}});
         },
         {{"history.matches", 1}, {"history.paid", 1}}},
        {"ten boxes",
         [&] {
             ask("manghe_choujiang", {{"themeId", 1001}, {"type", 2}, {"lotType", 1}});
         },
         {{"boxes.drawn", 10}, {"boxes.tens", 1}}},
        {"ten apples",
         [&] {
             ask("edenParkSeek", {{"type", 2}});
         },
         {{"progress.goldDraws", 10}, {"edenPark.shaken", 10}}},
        {"signing in for an advert",
         [&] {
             ask("sign_reward", {{"signt", 2}});
         },
         {{"progress.signedTwice", 1}, {"sign.days", 1}}},
        {"an advance",
         [&] {
             ask("ni_theme_upgrade", {{"themeId", 501}});
         },
         {{"progress.advanced", 1}}},
        {"an awakening",
         [&] {
             ask("ni_theme_upgrade", {{"themeId", 501}});
         },
         {{"progress.awakened", 1}, {"progress.advanced", 0}}},
        {"a new friend",
         [&] {
             ask("attentionTarget", {{"oid", "2000009"}});
         },
         {{"progress.followed", 1}}},
        {"the same again",
         [&] {
             ask("cancelAttentionTarget", {{"oid", "2000009"}});
             ask("attentionTarget", {{"oid", "2000009"}});
         },
         {{"progress.followed", 0}}},
        {"a revival for an advert", [&] { ask("zq_task_callback"); }, {{"progress.revivals", 1}}},
        {"diamonds that are spent",
         [&] {
             ask("refreshQianNeng"), ask("buy_prop", {{"propId", 45011}, {"propNum", 1}});
         },
         {{"spentDiamonds", 20}}},
    };
    for (const auto& one : deeds) {
        SCOPED_TRACE(one.about);
        // A copy that the deed can't change. The counters are compared as differences, so it
        // doesn't matter what earlier deeds have left in them.
        const Json before = account().apart();
        one.deed();
        for (const auto& [counter, times] : one.counts)
            EXPECT_EQ(account().at(counter).integer() - before.at(counter).integer(), times) << counter;
    }
}

// The game shows another window, asks again or closes a page by the number of a refusal.
TEST_F(ServerPages, ARefusalBearsTheNumberThatTheGameGoesBy) {
    account().set("allEvents", true);
    ask("userInfo");
    const Json flower{{"propId", 40001}, {"propNum", 1}, {"toAccid", "2000001"}};
    const auto envelope = [this](const char* id, int shares, const char* channel, const char* to, const char* takenBy) {
        Json taken = Json::list();
        if (*takenBy) taken.push({{"accid", takenBy}, {"diamonds", 1}, {"time", now / 1000}});
        // Writes the envelope straight into the shared record, in the form in which a sent one is
        // kept, so that each can begin with its shares already taken or meant for somebody else.
        server.shared("envelope " + std::string(id)) = {{"id", id},           {"sender", "100001"}, {"diamonds", 9},
                                                        {"shares", shares},   {"channel", channel}, {"to", to},
                                                        {"time", now / 1000}, {"taken", taken}};
    };
    // Three envelopes for three refusals. The first has no share left, of the second the player
    // has taken one, and the third is meant for another friend.
    envelope("all", 1, "server_1_1", "", "2000001");
    envelope("own", 2, "server_1_1", "", "100001");
    envelope("friend", 1, "friend_0", "2000001", "");
    const struct {
        const char* link;
        Json params;
        int code;
        std::vector<std::pair<const char*, Json>> record;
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
    // Here the number counts and not the text. The entries of the record stay in force for the
    // cases after them, as in WhatIsRefusedSaysWhy.
    for (const auto& one : cases) {
        for (const auto& [path, value] : one.record) record(path, value);
        EXPECT_EQ(ask(one.link, one.params)["code"], one.code) << one.link;
    }
}

TEST_F(ServerPages, OnesOwnPlaceShowsOnesOwnFigures) {
    ask("userInfo");
    account().put("rank").set("stars", 145);
    account().put("blackHole").set("stars", 150);
    account().put("soulSnake").set("metres", 1900);
    for (const auto& [board, value] :
         {std::pair{"endless", 14'000}, {"charm", 50'000}, {"guard", 40'000}, {"survival", 5000}})
        score(account(), board, value, now);
    // Boards put the highest number first, but in a melee the shortest time wins. speedOf turns
    // the 80 seconds into a score, and the page has to turn it back into 80.
    score(account(), "melee1", speedOf(80), now);
    const struct {
        const char* link;
        Json params;
        const char *rows, *place;
        // The same figures under two sets of names: those in the page's head for the player, and
        // those in a row of the list. Both must read as `told`.
        std::initializer_list<const char*> own, row;
        const char* told;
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
    for (const auto& one : boards) {
        SCOPED_TRACE(one.link);
        const Json page = data(one.link, one.params);
        const int place = int(page[one.place].integer());
        // The place is used as an index below, so the test stops if the player isn't among the
        // first 50.
        ASSERT_GT(place, 0);
        ASSERT_LE(place, 50);
        const Json row = page[one.rows][place - 1];
        EXPECT_EQ(row["accid"], "100001");
        EXPECT_EQ(page["cur_reward"], row["reward"]);
        EXPECT_EQ(told(Json::list({page}), one.own), one.told);
        EXPECT_EQ(told(Json::list({row}), one.row), one.told);
    }

    account().set("familyId", "3");
    for (const char* time : {"DAILY", "WEEKLY", "SEASON"}) {
        const Json families = data("familyRankList", {{"timeType", time}}), mine = families["myRankInfo"];
        // The family's own line has to be equal to the row at its place, in each field. On the
        // second page, where that row isn't listed, the line must still be the same.
        EXPECT_EQ(families["list"][int(mine["rank"].integer()) - 1], mine) << time;
        EXPECT_EQ(data("familyRankList", {{"timeType", time}, {"page", 2}})["myRankInfo"], mine) << time;
    }
}

TEST_F(ServerPages, WhoBroadcastsTooOftenIsSilentForAWhile) {
    bag("45011", 20);
    const Json bugle{{"propId", 45011}, {"propNum", 1}};
    const auto shouts = [&] {
        // Broadcasts until one is refused and returns how many were heard. The limit of nine ends
        // the loop if nothing is refused.
        int heard = 0;
        while (heard < 9 && ask("consume_prop", bugle)["code"] == 0) ++heard;
        return heard;
    };
    EXPECT_EQ(shouts(), 5);
    // Five bugles are used. The refused sixth wasn't taken from the bag.
    EXPECT_EQ(has(45011), 15);
    now += 9 * 60'000;
    EXPECT_EQ(shouts(), 0);
    // Now a little more than ten minutes after the refusal. The try at nine minutes was refused as
    // well but hasn't made the silence longer.
    now += 61'000;
    EXPECT_EQ(shouts(), 5);
}

TEST_F(ServerPages, AnEnvelopeTellsWhoTookWhatAndWhoHadMostLuck) {
    for (const char* who : {"100001", "100002", "100003"}) account(who).set("familyId", "77");  // no residents take any
    EXPECT_EQ(refusal("pay", {{"productId", 1501},
                              {"orderId", "mine"},
                              {"expandData", {{"chatId", "group_77"}, {"bagSplitNum", 3}}}}),
              "");
    auto states = [&] {  // as the first who takes a share and the last one see it, and one that never was
        std::string each;
        for (const char* who : {"100002", "100003"})
            each += told(ask("chat_red_envelopes_status", {{"verifyList", R"([{"itemId":"mine"},{"itemId":"other"}])"}},
                             who)["data"]["list"],
                         {"itemId", "state"}) +
                    "; ";
        return each;
    };
    EXPECT_EQ(states(), "mine 0, other 3; mine 0, other 3; ");
    Json last;
    int64_t all = 0;
    account("100003").set("envelopes", 9);  // the tenth asks who takes them
    // The sender takes a share too, as the second of three. The times are 20 seconds apart, so the
    // last share goes 60 seconds after the envelope was sent.
    for (const char* who : {"100002", "100001", "100003"}) {
        now += 20'000;
        const int64_t before = account(who)["wallet"]["diamonds"].integer();
        last = ask("chat_extract", {{"orderId", "mine"}}, who)["data"];
        EXPECT_EQ(account(who)["wallet"]["diamonds"].integer() - before, last["diamonds"].integer());
        EXPECT_GT(last["diamonds"].integer(), 0);
        all += last["diamonds"].integer();
        // Before the last share the first taker sees 1, taken by herself, and the last one 0,
        // still to be had. Once all three are gone both see 2. An envelope that doesn't exist is
        // always 3.
        EXPECT_EQ(states(), last["received"].integer() < 3 ? "mine 1, other 3; mine 0, other 3; "
                                                           : "mine 2, other 3; mine 2, other 3; ");
    }
    // The shares are drawn by luck, but together they are exactly what was paid for.
    EXPECT_EQ(all, 60);
    EXPECT_EQ(told(Json::list({last}), {"received", "total_bag", "total_time", "verify"}), "3 3 60 1");
    EXPECT_EQ(told(last["userList"], {"accid"}), "100002, 100001, 100003");
    int64_t most = 0, luckiest = 0;
    for (const Json& one : last["userList"]) most = std::max(most, one["diamonds"].integer());
    for (const Json& one : last["userList"])
        if (one["isMaximal"].flag()) luckiest += one["diamonds"].integer();
    // Each share is above 0, so the sum of the marked ones equals the largest only if a single
    // player is marked as the luckiest.
    EXPECT_EQ(luckiest, most);
    // A player outside the family comes when nothing is left, while one who has had a share is
    // told so, and not that the envelope is over.
    EXPECT_EQ(ask("chat_extract", {{"orderId", "mine"}}, "100004")["message"], "红包已过期");
    EXPECT_EQ(refusal("chat_extract", {{"orderId", "mine"}}), "你已经领过这个红包了");
}
