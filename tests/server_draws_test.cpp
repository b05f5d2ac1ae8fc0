// Tests the draws on the local server: their prices, their chances and their guaranteed prizes.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "native/Messages.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/LocalServer.h"
#include "tests/server_host.h"

namespace {
// Asks the local server for draws as the game does and compares its replies with the account it
// keeps. A typical test fills the wallet or empties the tickets, draws through ask(), and then
// checks prices, prizes and balances. Rules that depend on the day or the round are tested by
// moving the clock, which stands still otherwise. Chances and values are checked over hundreds of
// draws with wide tolerances, while guarantees are checked after each draw.
constexpr int64_t kDay = 24 * 3600'000;
// The key of the tickets in the bag. They are spent before diamonds, so tests that check a price
// in diamonds set their count to 0 before each draw.
constexpr const char* kTickets = "45002";

// The server reads the time through a lambda that refers to this object, so adding to `now` moves
// its clock at once. `now` must stay declared before `server`, because members are initialised in
// that order and the server may ask for the time while it is built.
struct ServerDraws : testing::Test {
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};
    // Names the player for ask() and account(). A test can change it to go on as another player.
    std::string accid = "100001";
    // Returns a reference into the server's own data, so a test can change the account without a
    // link.
    Json& account() { return server.account(accid); }

    // Takes a copy of the parameters, so the caller can use the same ones again after the public
    // ones were added. The callback writes to a local variable, so the answer has to come before
    // handleHttp() returns.
    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", {{"ttaccid", accid}, {"login_token", accid}});
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    void makeRich() { account().ensure("wallet").set("gold", 90'000'000).set("diamonds", 9'000'000); }
    int64_t walletOf(const char* what) { return account()["wallet"][what].integer(); }
};
}  // namespace

TEST_F(ServerDraws, BlindBoxesTakeTicketsBeforeDiamonds) {
    // The first box in the list is the one of the day. A value of 1 for `money` means that it
    // costs diamonds, and the prices below hold for such boxes.
    const Json box = ask("manghe_main")["data"]["list"][0];
    ASSERT_EQ(box["money"], 1);
    auto draw = [&](int type) {
        return ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", type}, {"isVideo", 0}, {"lotType", 1}});
    };
    const int64_t one = Economy::amount("draw.one"), ten = Economy::amount("draw.ten");
    // Type 1 is one draw and type 2 is ten. With 9 tickets for ten draws, all 9 are spent and the
    // missing one costs the price of a single draw. With none, the price for ten applies. The
    // int64_t in the first tuple gives the last column the type of the prices.
    for (auto [tickets, type, paidTickets, paidDiamonds] :
         {std::tuple{3, 1, 1, int64_t{0}}, {0, 1, 0, one}, {9, 2, 9, one}, {10, 2, 10, 0}, {0, 2, 0, ten}}) {
        account().ensure("wallet").set("diamonds", 600);
        account().ensure("bag").set(kTickets, tickets);
        const Json reply = draw(type);
        EXPECT_EQ(reply["data"]["costPropNum"], paidTickets);
        EXPECT_EQ(reply["data"]["costDiamonds"], paidDiamonds);
        EXPECT_EQ(reply["data"]["prop"].size(), type == 1 ? 1 : 10);
        int64_t won = 0;
        // A prize can be diamonds itself, so what was won has to be added before the balance is
        // compared.
        for (const Json& prize : reply["data"]["prop"])
            won += prize["id"] == int(ItemId::diamonds) ? prize["num"].integer() : 0;
        EXPECT_EQ(walletOf("diamonds"), 600 - paidDiamonds + won);
    }
    // One diamond short and no ticket: the draw must be refused and leave the balance as it was.
    account().ensure("wallet").set("diamonds", one - 1);
    account().ensure("bag").set(kTickets, 0);
    EXPECT_NE(draw(1)["code"], 0);
    EXPECT_EQ(walletOf("diamonds"), one - 1);
}

TEST_F(ServerDraws, TwoBlindBoxesCostGold) {
    makeRich();
    std::set<int64_t> forGold;
    const Json boxes = ask("manghe_main")["data"]["list"];
    for (const Json& box : boxes) {
        // With tickets, a box for diamonds could cost 0 diamonds as well and would look like one
        // for gold.
        account().ensure("bag").set(kTickets, 0);
        const Json reply = ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", 2}});
        EXPECT_EQ(reply["data"]["costDiamonds"], box["money"] == 2 ? 0 : Economy::amount("draw.ten"))
            << box["id"].text();
        if (box["money"] == 2) forGold.insert(box["id"].integer());
    }
    EXPECT_EQ(forGold, (std::set<int64_t>{1004, 1008}));
}

TEST_F(ServerDraws, EachDayAnotherBoxHasAFreeDrawAndOneForAnAd) {
    const Json first = ask("manghe_main")["data"]["list"][0];
    // A lotType of 2 asks for the free draw, and isVideo with a lotType of 1 for the draw after an
    // ad. The result is the reply's code, which is 0 on success.
    auto draw = [&](const Json& box, int isForAd) {
        return ask("manghe_choujiang",
                   {{"themeId", box}, {"type", 1}, {"isVideo", isForAd}, {"lotType", isForAd ? 1 : 2}})["code"]
            .integer();
    };
    // The second box in the list isn't the one of the day, so it has no free draw.
    EXPECT_NE(draw(ask("manghe_main")["data"]["list"][1]["id"], 0), 0);
    // The order matters: the hall first announces the free draw, and the one for an ad after the
    // free one is used. Each works once, and the tip goes away when both are used.
    for (int isForAd : {0, 1}) {
        const Json hall = ask("refresh_hall")["data"];
        EXPECT_TRUE(hall["lotteryTips"].flag());
        EXPECT_EQ(hall["lotteryForAdvert"], isForAd == 1);
        EXPECT_EQ(draw(first["id"], isForAd), 0);
        EXPECT_NE(draw(first["id"], isForAd), 0);
    }
    EXPECT_EQ(ask("refresh_hall")["data"]["lotteryTips"], false);
    // One day later the tip is back, and another box is first in the list.
    now += kDay;
    EXPECT_EQ(ask("refresh_hall")["data"]["lotteryTips"], true);
    const Json next = ask("manghe_main")["data"]["list"][0];
    EXPECT_NE(next["id"], first["id"]);
    EXPECT_EQ(draw(next["id"], 0), 0);
}

// Each tier comes as often as its chance says. One of ten draws is rare, whether the ten are drawn together or not.
TEST_F(ServerDraws, BlindBoxesKeepTheirChances) {
    makeRich();
    const Json box = ask("manghe_main")["data"]["list"][0];
    std::map<std::string, int> tiers;
    int sinceRare = 0, drawCount = 0;
    for (int i = 0; i < 400; ++i) {
        const int64_t untilRare = ask("manghe_main")["data"]["list"][0]["rareTimes"].integer();
        // Every seventh round draws ten at once. That makes 58 rounds of ten and 342 single draws,
        // 922 draws in all, and mixes both kinds within the same count towards a rare prize.
        const bool isTenDraws = i % 7 == 0;
        account().ensure("bag").set(kTickets, 0);
        const Json won = ask("manghe_choujiang",
                             {{"themeId", box["id"]}, {"type", isTenDraws ? 2 : 1}, {"isVideo", 0}, {"lotType", 1}});
        for (const Json& prize : won["data"]["prop"]) {
            ++drawCount;
            for (const char* tier : {"mystical", "rare", "normal"})
                if (box[tier].contains(prize["id"])) {
                    ++tiers[tier];
                    // Counts the normal prizes since the last better one. The comparison needs a
                    // std::string, as two char pointers would compare addresses and not text.
                    sinceRare = tier == std::string("normal") ? sinceRare + 1 : 0;
                    break;
                }
            // If the rare prize is the first of one ten and the last of the next, 9 + 9 = 18
            // normal ones lie between them. So 18 is the most that the guarantee allows.
            EXPECT_LT(sinceRare, 19);
        }
        // If the page announced the rare prize for the very next draw, a single draw must have
        // brought it. Ten draws are left out, because normal prizes may follow the rare one.
        EXPECT_TRUE(isTenDraws || untilRare > 1 || sinceRare == 0);
    }
    // more than its chance of 10, because it may also come in place of a guaranteed rare prize
    EXPECT_NEAR(tiers["mystical"] * 100.0 / drawCount, 13, 4);
    EXPECT_NEAR(tiers["normal"] * 100.0 / drawCount, 63, 6);
}

TEST_F(ServerDraws, OwnedSkinsBecomePieces) {
    makeRich();
    const Json box = ask("manghe_main")["data"]["list"][0];
    int replaced = 0;
    // Stops after the first ten draws with a replaced skin, or after 600 draws at the latest. The
    // inner loop still checks the other prizes of that ten.
    for (int i = 0; i < 60 && !replaced; ++i) {
        const Json won = ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", 2}});
        for (const Json& prize : won["data"]["prop"]) {
            if (prize["changeId"].integer() == 0) continue;
            ++replaced;
            EXPECT_TRUE(account()["skins"]["owned"].contains(prize["id"]));
            // the skin has its highest level and needs no more pieces
            if (prize["changeId"] == int(ItemId::gold)) continue;
            // The pieces of a skin have its id plus 1000. The bag may hold more of them than this
            // prize gave, so the next check is for at least that many.
            EXPECT_EQ(prize["changeId"].integer(), prize["id"].integer() + 1000);
            EXPECT_GE(account()["bag"][prize["changeId"].text()].integer(), prize["changeNum"].integer());
        }
    }
    EXPECT_GT(replaced, 0);
}

TEST_F(ServerDraws, LighthouseGrantsEachGreatPrizeOnce) {
    makeRich();
    std::set<int64_t> won;
    int draws = 0, since = 0;
    bool isReplaced = false;
    const int greatPrizes = int(ask("luck_lottery_index")["data"]["list"][0]["reward"].size());
    // The loop ends with the first reply that sets isReplace. As `won` must then hold every great
    // prize, this flag has to come with the last of them. The limit of 400 keeps a server that
    // doesn't set it from looping forever.
    while (!isReplaced && draws < 400) {
        const Json pool = ask("luck_lottery_index")["data"]["list"][0];
        const int64_t before = walletOf("diamonds");
        const Json reply = ask("luck_lottery_lottery", {{"id", pool["id"]}, {"type", 1}});
        const Json& result = reply["data"]["rewards"][0];
        ++draws;
        ++since;
        // The balance may stay the same but must not grow: no draw may bring more diamonds than it
        // costs.
        EXPECT_LE(walletOf("diamonds"), before);
        // Slot 6 stands for the great prize alone. If another slot brings one, the reply lists two
        // prizes, the slot's own and the great one.
        EXPECT_TRUE(result["slotIdx"] != 6 || result["rewardIdx"].integer() > 0);
        EXPECT_EQ(reply["data"]["prop"].size(), result["slotIdx"] != 6 && result["rewardIdx"].integer() > 0 ? 2 : 1);
        if (result["rewardIdx"].integer() == 0) {
            // After the first draw without a great prize 19 are left, and after the nineteenth 1,
            // so the twentieth has to bring it.
            EXPECT_EQ(result["surplus"].integer(), 20 - since);
            continue;
        }
        EXPECT_LE(since, 20);
        since = 0;
        // insert() reports false for an index that is already there, so a great prize that comes
        // twice fails here.
        EXPECT_TRUE(won.insert(result["rewardIdx"].integer()).second);
        isReplaced = result["isReplace"].flag();
    }
    EXPECT_EQ(int(won.size()), greatPrizes);
    EXPECT_GT(draws, 30);
    const Json pool = ask("luck_lottery_index")["data"]["list"][0];
    EXPECT_EQ(pool["getAll"], true);
    // A round lasts 14 days. The next one offers the great prizes again.
    now += 14 * kDay;
    EXPECT_EQ(ask("luck_lottery_index")["data"]["list"][0]["getAll"], false);
}

TEST_F(ServerDraws, LighthousePosterComesBackInTheNextRound) {
    account().set("posters", true);
    makeRich();
    // Moves to the start of a round, as surplusTime is the seconds left in the current one.
    // Otherwise the 14 days counted below would reach into a second round.
    now += ask("luck_lottery_index")["data"]["surplusTime"].integer() * 1000;
    // Visits the hall once a day and leaves the clock that many days later, so the second call
    // goes on where the first one stopped.
    auto countPosters = [&](int days) {
        int64_t count = 0;
        for (; days > 0; --days, now += kDay)
            count += ask("refresh_hall")["data"]["luckLottery"]["popupStatus"].integer();
        return count;
    };
    // A draw in this round keeps the poster away until the round is over.
    ask("luck_lottery_lottery", {{"id", 1}, {"type", 1}});
    EXPECT_EQ(countPosters(14), 0);
    EXPECT_GT(countPosters(14), 0);
}

TEST_F(ServerDraws, MatchesEarnTriesInTheTreasureHunt) {
    const Json huntId = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    auto turn = [&] { return ask("treasure_lottery", {{"actId", huntId}}); };
    const Json details = ask("treasure_index", {{"actId", huntId}})["data"];
    // Uses up the tries the account starts with, so that those counted after the matches were all
    // earned. The number left must fall by one each time, and `idx` must point to the prize that
    // was granted.
    for (int64_t tries = details["treasureSurplus"].integer(); tries > 0; --tries) {
        const Json won = turn()["data"];
        EXPECT_EQ(won["surplus"], tries - 1);
        EXPECT_EQ(details["rewards"][int(won["idx"].integer())]["id"], won["prop"][0]["id"]);
    }
    EXPECT_NE(turn()["code"], 0);
    // Seven matches of a minute each. The tries must then be exactly those of a day, no more.
    for (int i = 0; i < 7; ++i) {
        ask("fight_start");
        now += 60'000;
        ask("settleWJ", {{"len", 900}, {"addedLen", 900}, {"kill", 1}, {"rank", 2}});
    }
    EXPECT_EQ(ask("treasure_index", {{"actId", huntId}})["data"]["treasureSurplus"],
              Economy::at("treasureHunt.triesADay"));

    const Json steps = details["cumulativeRewards"][0]["treasureValue"];
    auto open = [&] { return ask("treasure_cumulative", {{"actId", huntId}, {"num", steps}})["code"].integer(); };
    EXPECT_NE(open(), 0);
    // Puts the hunt at the first chest without drawing. The chest opens once, and a second request
    // is refused.
    account().ensure("hunt").set("value", steps);
    EXPECT_EQ(open(), 0);
    EXPECT_NE(open(), 0);
    // The old id is still sent, but its hunt has ended.
    now += 14 * kDay;
    EXPECT_EQ(turn()["code"], ReplyCode::eventOver);
}

// Older accounts have chests at 10, 20, 30 and 40 steps, and three tries for each one of today.
TEST_F(ServerDraws, ConvertsTheTreasureHuntOfOlderAccounts) {
    const Json huntId = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    ServerHost host;
    TempFolder folder;
    struct Case {
        int oldValue, oldTries, value, tries;
        Json claimed;
        const char* chests;  // for each chest: o opened, c claimable, - not reached
    };
    // The new steps are the old ones times 0.4: 25 become 10 and 45 become 18, while 9 give 3.6
    // and count as 4, enough for the first chest. Tries are divided by three and rounded up, so 7
    // become 3. Chests that were opened before stay opened, even with an unopened one between
    // them.
    for (const Case& test : {Case{0, 3, 0, 1, Json::list(), "----"},
                             {9, 0, 4, 0, Json::list(), "c---"},
                             {25, 7, 10, 3, Json::list({10}), "oc--"},
                             {45, 0, 18, 0, Json::list({10, 30}), "ococ"}}) {
        SCOPED_TRACE(test.oldValue);
        const std::string file = folder.file(std::to_string(test.oldValue));
        {
            // The inner block ends the first server before the second one opens the same file,
            // which then has to convert what was saved.
            LocalServer oldServer(host.options(file));
            TestClient player(oldServer, Channel::game);
            player.logIn("a");
            Json& hunt = oldServer.account("a").ensure("hunt");
            hunt = {{"id", huntId}, {"value", test.oldValue}, {"claimed", test.claimed}, {"tries", test.oldTries}};
            hunt.set("day", gameDay(now)).set("earned", 3);
            callLink(oldServer, "userInfo");
        }
        LocalServer newServer(host.options(file));
        const Json page = callLink(newServer, "treasure_index", {{"actId", huntId}})["data"];
        EXPECT_EQ(page["treasureValue"], test.value);
        EXPECT_EQ(page["treasureSurplus"], test.tries);
        std::string chests;
        for (const Json& chest : page["cumulativeRewards"]) {
            const int64_t status = chest["status"].integer();
            if (status < 0) chests += '-';
            else chests += status ? 'o' : 'c';
            // Asks twice for each chest: the first request works just for a claimable one, and the
            // second is refused for all. The statuses come from the page loaded before, so these
            // claims don't change the string.
            for (bool isClaimable : {status == 0, false})
                EXPECT_EQ(callLink(newServer, "treasure_cumulative",
                                   {{"actId", huntId}, {"num", chest["treasureValue"]}})["code"] == 0,
                          isClaimable);
        }
        EXPECT_EQ(chests, test.chests);
    }
}

TEST_F(ServerDraws, EveryThirdTreasureHuntCostsDiamondsAndIsWorthThem) {
    // This hunt gives no free tries. Each draw costs the diamonds named in typeInfo.
    now += 14 * kDay;
    makeRich();
    const Json huntId = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    const Json details = ask("treasure_index", {{"actId", huntId}})["data"];
    const int64_t price = details["typeInfo"]["num"].integer(), before = walletOf("diamonds");
    EXPECT_EQ(details["typeInfo"]["type"], 3);
    EXPECT_EQ(details["treasureSurplus"], 0);
    constexpr int kDraws = 400;
    int64_t worth = 0, diamonds = 0;
    for (int i = 0; i < kDraws; ++i) {
        const Json won = ask("treasure_lottery", {{"actId", huntId}})["data"]["prop"][0];
        const Goods goods = goodsIn(won["id"].text() + "," + won["num"].text());
        worth += worthOf(goods);
        diamonds += goods.diamonds;
    }
    // Diamonds among the prizes flow back into the wallet, so they are added to what the price
    // leaves.
    EXPECT_EQ(walletOf("diamonds"), before - price * kDraws + diamonds);
    // The prizes must be worth between 1 and 1.9 times their price.
    EXPECT_NEAR(double(worth) / double(price * kDraws), 1.45, 0.45);
    account().ensure("wallet").set("diamonds", price - 1);
    EXPECT_NE(ask("treasure_lottery", {{"actId", huntId}})["code"], 0);
}

TEST_F(ServerDraws, WishPoolGrantsEachMilestoneOnce) {
    makeRich();
    const Json pool = ask("skin_lottery_index")["data"];
    std::map<int64_t, int> milestones;
    for (const Json& prize : pool["special_reward_setting"])
        milestones[prize["id"].integer()] = int(prize["times"].integer());
    int wishes = 0;
    std::map<int64_t, int> won;
    Json next = pool["special_reward_setting"][0];
    for (int i = 0; i < 14; ++i) {
        // Three single wishes and eleven times ten make 113. The single ones shift the count, so
        // that a ten starts at 1 or 11 instead of at a multiple of ten.
        const bool isTenWishes = i % 5 > 0;
        const int64_t before = walletOf("diamonds");
        const Json reply = ask("skin_lottery_lottery", {{"type", isTenWishes ? 2 : 1}})["data"];
        wishes += isTenWishes ? 10 : 1;
        EXPECT_LT(walletOf("diamonds"), before);
        for (const Json& prize : reply["prop"])
            if (milestones.contains(prize["id"].integer())) {
                ++won[prize["id"].integer()];
                // A prize must not come before its milestone. With the counts after the loop, this
                // means that each comes exactly once and not too early.
                EXPECT_LE(milestones[prize["id"].integer()], wishes);
            }
        next = reply["nextInfo"];
        // For example, 11 wishes and 9 still to go must belong to a milestone at 20. When none is
        // left, nextInfo is empty.
        EXPECT_TRUE(next.empty() || milestones[next["id"].integer()] == wishes + next["surplus_times"].integer());
    }
    EXPECT_EQ(won.size(), milestones.size());
    for (auto [id, times] : won) EXPECT_EQ(times, 1) << id;
    EXPECT_TRUE(next.empty());
    account().ensure("wallet").set("diamonds", Economy::amount("wishPool.one") - 1);
    EXPECT_NE(ask("skin_lottery_lottery", {{"type", 1}})["code"], 0);
}

// A draw is worth about as much as goods in a sale. If it were worth more, nobody would buy, and if it were worth less,
// nobody would draw.
TEST_F(ServerDraws, PrizesAreWorthAboutTheirPrice) {
    struct Draws {
        const char* link;
        Json params;
        int count;
    };
    std::vector<Draws> kinds{{"skin_lottery_lottery", {{"type", 2}}, 11}};
    for (int pool : {1, 2}) kinds.push_back({"luck_lottery_lottery", {{"id", pool}, {"type", 2}}, 6});
    for (int theme = 1; theme <= 10; ++theme)
        kinds.push_back({"manghe_choujiang", {{"themeId", 1000 + theme}, {"type", 2}}, 8});
    for (const Draws& draws : kinds) {
        int64_t cost = 0, worth = 0;
        // Takes 25 players, because guarantees and owned skins change what later draws give. The
        // same accounts serve all kinds of draws, so a skin won in one kind can come as pieces in
        // another.
        for (int player = 0; player < 25; ++player) {
            accid = std::to_string(300'000 + player);
            makeRich();
            for (int i = 0; i < draws.count; ++i) {
                account().ensure("bag").set(kTickets, 0);
                const Json won = ask(draws.link, draws.params)["data"];
                // The price of ten draws in diamonds. It also stands for the boxes that take gold,
                // so all kinds are measured alike.
                cost += draws.link == std::string("skin_lottery_lottery") ? 300 : 280;
                Goods goods;
                for (const Json& prize : won["prop"]) {
                    // Counts what the player really got: the replacement if there is one, and the
                    // prize otherwise.
                    const bool isReplaced = prize["changeId"].integer() > 0;
                    goods.props.push_back({int(prize[isReplaced ? "changeId" : "id"].integer()),
                                           prize[isReplaced ? "changeNum" : "num"].integer()});
                }
                worth += worthOf(goods);
            }
        }
        EXPECT_NEAR(double(worth) / double(cost), 1.45, 0.45) << draws.link << " " << draws.params.dump();
    }
}
