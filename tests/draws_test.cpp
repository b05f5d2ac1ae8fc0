// The draws as the local server runs them: what they cost, how likely a prize is, and what is sure.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/LocalServer.h"
#include "tests/ground.h"

namespace {
constexpr int64_t kDay = 24 * 3600'000;

// Requests go through ask() as a client would send them, while me() reaches into the account
// behind them, to set up what a player has or to check what is stored. Time stands still unless a
// test moves `now`.
struct ServerDraws : testing::Test {
    // In milliseconds. It stands before the server, whose clock reads it, because members are
    // initialised in the order of their declaration.
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};
    // Both ask() and me() go by this, so changing it switches to another player.
    std::string who = "100001";
    Json& me() { return server.account(who); }

    // The parameters are taken by value, as the login is added to them. The reply is returned as
    // soon as handleHttp() comes back, so this relies on the answer being given during that call.
    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", {{"ttaccid", who}, {"login_token", who}});
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // Enough that no draw in these tests fails for want of money. It sets the balances rather than
    // adding to them.
    void rich() { me().ensure("wallet").set("gold", 90'000'000).set("diamonds", 9'000'000); }
    int64_t have(const char* what) { return me()["wallet"][what].integer(); }
};
}  // namespace

TEST_F(ServerDraws, ABoxTakesTicketsBeforeDiamonds) {
    const Json box = ask("manghe_main")["data"]["list"][0];
    ASSERT_EQ(box["money"], 1);
    // Type 1 draws once and type 2 ten times.
    auto draw = [&](int type) {
        return ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", type}, {"isVideo", 0}, {"lotType", 1}});
    };
    const int64_t one = Economy::amount("draw.one"), ten = Economy::amount("draw.ten");
    // Tickets, type, and what is to be paid in tickets and diamonds. With 9 tickets for ten draws
    // all 9 go and the missing one costs the price of a single draw; without tickets the price for
    // ten applies.
    for (auto [tickets, type, paidTickets, paidDiamonds] :
         {std::tuple{3, 1, 1, int64_t{0}}, {0, 1, 0, one}, {9, 2, 9, one}, {10, 2, 10, 0}, {0, 2, 0, ten}}) {
        me().ensure("wallet").set("diamonds", 600);
        me().ensure("bag").set("45002", tickets);
        const Json reply = draw(type);
        EXPECT_EQ(reply["data"]["costPropNum"], paidTickets);
        EXPECT_EQ(reply["data"]["costDiamonds"], paidDiamonds);
        EXPECT_EQ(reply["data"]["prop"].size(), type == 1 ? 1 : 10);
        int64_t won = 0;
        // Diamonds can be among the prizes, under id 4. They land in the same wallet, so the
        // balance only adds up with them.
        for (const Json& prize : reply["data"]["prop"]) won += prize["id"] == 4 ? prize["num"].integer() : 0;
        EXPECT_EQ(have("diamonds"), 600 - paidDiamonds + won);
    }
    // One diamond short and no ticket: the draw is refused, and the balance stays as it was.
    me().ensure("wallet").set("diamonds", one - 1);
    me().ensure("bag").set("45002", 0);
    EXPECT_NE(draw(1)["code"], 0);
    EXPECT_EQ(have("diamonds"), one - 1);
}

// Who has few diamonds draws there.
TEST_F(ServerDraws, TwoBoxesTakeGold) {
    rich();
    std::set<int64_t> forGold;
    const Json boxes = ask("manghe_main")["data"]["list"];
    for (const Json& box : boxes) {
        // Tickets would be taken first and hide the price in diamonds, so the bag is emptied
        // before each draw.
        me().ensure("bag").set("45002", 0);  // tickets
        const Json reply = ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", 2}});
        EXPECT_EQ(reply["data"]["costDiamonds"], box["money"] == 2 ? 0 : Economy::amount("draw.ten"))
            << box["id"].text();
        if (box["money"] == 2) forGold.insert(box["id"].integer());
    }
    // Comparing the whole set also finds a third box that takes gold, or one that no longer does.
    EXPECT_EQ(forGold, (std::set<int64_t>{1004, 1008}));
}

TEST_F(ServerDraws, TheDaysBoxOpensOnceForNothing) {
    const Json first = ask("manghe_main")["data"]["list"][0];
    // The free draw is asked for with lotType 2, the one for an advert with isVideo 1 and lotType
    // 1.
    auto draw = [&](const Json& box, int advert) {
        return ask("manghe_choujiang",
                   {{"themeId", box}, {"type", 1}, {"isVideo", advert}, {"lotType", advert ? 1 : 2}})["code"]
            .integer();
    };
    // Only the first box of the list is free; the second refuses.
    EXPECT_NE(draw(ask("manghe_main")["data"]["list"][1]["id"], 0), 0);
    // The free draw comes first, then the one for an advert. The hall has to announce each before
    // it is taken, and each works just once.
    for (int advert : {0, 1}) {
        const Json hall = ask("refresh_hall")["data"];
        EXPECT_TRUE(hall["lotteryTips"].flag());
        EXPECT_EQ(hall["lotteryForAdvert"], advert == 1);
        EXPECT_EQ(draw(first["id"], advert), 0);
        EXPECT_NE(draw(first["id"], advert), 0);
    }
    EXPECT_EQ(ask("refresh_hall")["data"]["lotteryTips"], false);
    now += kDay;
    EXPECT_EQ(ask("refresh_hall")["data"]["lotteryTips"], true);
    // A day later another box leads the list, and that one can be opened for nothing.
    const Json next = ask("manghe_main")["data"]["list"][0];
    EXPECT_NE(next["id"], first["id"]);
    EXPECT_EQ(draw(next["id"], 0), 0);
}

// Each tier comes as often as the prize pool says, and one of ten is rare, however the ten are drawn.
TEST_F(ServerDraws, TheBoxesKeepTheirPromises) {
    rich();
    const Json box = ask("manghe_main")["data"]["list"][0];
    std::map<std::string, int> tiers;
    int sinceRare = 0, all = 0;
    for (int i = 0; i < 400; ++i) {
        // Read before the draw: how many draws are left until a rare prize is sure.
        const int64_t left = ask("manghe_main")["data"]["list"][0]["rareTimes"].integer();
        // Every seventh request is for ten, 58 of the 400, so 58 * 10 + 342 = 922 prizes are
        // drawn, with both kinds sharing one count.
        const bool ten = i % 7 == 0;
        me().ensure("bag").set("45002", 0);
        const Json won =
            ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", ten ? 2 : 1}, {"isVideo", 0}, {"lotType", 1}});
        for (const Json& prize : won["data"]["prop"]) {
            ++all;
            for (const char* tier : {"mystical", "rare", "normal"})
                if (box[tier].contains(prize["id"])) {
                    ++tiers[tier];
                    // A mystical prize ends the run of normal ones just as a rare one does.
                    sinceRare = tier == std::string("normal") ? sinceRare + 1 : 0;
                    break;
                }
            // If each ten holds a rare prize, the longest gap has it first in one ten and last in
            // the next: 9 + 9 = 18 normal ones between them.
            EXPECT_LT(sinceRare, 19);
        }
        // When a single draw was the last one before the sure prize, that very draw has to end the
        // run. A draw of ten is left out, as more prizes may follow the rare one.
        EXPECT_TRUE(ten || left > 1 || sinceRare == 0);
    }
    // The draws are random, so the shares get some room: 9 to 17 percent here, and 57 to 69 for
    // the normal tier.
    EXPECT_NEAR(tiers["mystical"] * 100.0 / all, 13, 4);  // with the sure ones
    EXPECT_NEAR(tiers["normal"] * 100.0 / all, 63, 6);
}

TEST_F(ServerDraws, WhoHasASkinGetsItsPieces) {
    rich();
    const Json box = ask("manghe_main")["data"]["list"][0];
    int changed = 0;
    // Draws tens until a prize is changed for the first time, 60 at most. The check after the loop
    // keeps the test from passing without having seen one.
    for (int i = 0; i < 60 && !changed; ++i) {
        const Json won = ask("manghe_choujiang", {{"themeId", box["id"]}, {"type", 2}});
        for (const Json& prize : won["data"]["prop"]) {
            // Zero means that the prize was handed out as it is.
            if (prize["changeId"].integer() == 0) continue;
            ++changed;
            EXPECT_TRUE(me()["skins"]["owned"].contains(prize["id"]));
            if (prize["changeId"] == int(ItemId::gold)) continue;  // once it has evolved to the top
            // The pieces of a skin have its id plus 1000. The bag may hold more of them than this
            // prize brought, hence "at least" in the next check.
            EXPECT_EQ(prize["changeId"].integer(), prize["id"].integer() + 1000);
            EXPECT_GE(me()["bag"][prize["changeId"].text()].integer(), prize["changeNum"].integer());
        }
    }
    EXPECT_GT(changed, 0);
}

TEST_F(ServerDraws, TheLighthouseGivesEachGreatPrizeOnce) {
    rich();
    std::set<int64_t> won;
    int draws = 0, since = 0, replaced = 0;
    // How many great prizes the pool has. The loop ends with the draw that reports isReplace, and
    // by then each of them has to be won.
    const int great = int(ask("luck_lottery_index")["data"]["list"][0]["reward"].size());
    while (!replaced && draws < 400) {
        const Json pool = ask("luck_lottery_index")["data"]["list"][0];
        const int64_t before = have("diamonds");
        const Json reply = ask("luck_lottery_lottery", {{"id", pool["id"]}, {"type", 1}});
        const Json& result = reply["data"]["rewards"][0];
        ++draws, ++since;
        EXPECT_LE(have("diamonds"), before);
        // Slot 6 comes only with a great prize, one whose rewardIdx is above 0. If such a prize
        // comes on another slot, the reply holds two props instead of one.
        EXPECT_TRUE(result["slotIdx"] != 6 || result["rewardIdx"].integer() > 0);
        EXPECT_EQ(reply["data"]["prop"].size(), result["slotIdx"] != 6 && result["rewardIdx"].integer() > 0 ? 2 : 1);
        if (result["rewardIdx"].integer() == 0) {
            // `since` already counts this draw, so after the first one without a great prize 19
            // are left, and the twentieth is sure to bring one.
            EXPECT_EQ(result["surplus"].integer(), 20 - since);
            continue;
        }
        EXPECT_LE(since, 20);
        since = 0;
        // insert() reports false for a prize that was won before.
        EXPECT_TRUE(won.insert(result["rewardIdx"].integer()).second);
        replaced = result["isReplace"].flag();
    }
    EXPECT_EQ(int(won.size()), great);
    EXPECT_GT(draws, 30);
    const Json pool = ask("luck_lottery_index")["data"]["list"][0];
    EXPECT_EQ(pool["getAll"], true);
    // Fourteen days later the next round runs, and its prizes are all to be had again.
    now += 14 * kDay;
    EXPECT_EQ(ask("luck_lottery_index")["data"]["list"][0]["getAll"], false);
}

TEST_F(ServerDraws, WhoHasDrawnAtTheLighthouseIsInvitedAgainInTheNextRound) {
    me().set("posters", true);
    rich();
    // Moves to the beginning of a round, as the remaining time is given in seconds and the clock
    // runs in milliseconds. From the middle of one, the first fourteen days would reach into the
    // next and count its invitations.
    now += ask("luck_lottery_index")["data"]["surplusTime"].integer() * 1000;
    // Visits the hall once a day and adds up the invitations. It moves the clock, so the second
    // call goes on where the first ended.
    auto invitations = [&](int days) {
        int64_t count = 0;
        for (; days > 0; --days, now += kDay)
            count += ask("refresh_hall")["data"]["luckLottery"]["popupStatus"].integer();
        return count;
    };
    ask("luck_lottery_lottery", {{"id", 1}, {"type", 1}});
    EXPECT_EQ(invitations(14), 0);
    EXPECT_GT(invitations(14), 0);
}

TEST_F(ServerDraws, TheHelmTurnsForMatches) {
    const Json act = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    auto turn = [&] { return ask("treasure_lottery", {{"actId", act}}); };
    const Json details = ask("treasure_index", {{"actId", act}})["data"];
    // Uses up the turns there are. The index in the reply has to point at the very prize that was
    // given, since the details list the rewards in that order.
    for (int64_t left = details["treasureSurplus"].integer(); left > 0; --left) {
        const Json won = turn()["data"];
        EXPECT_EQ(won["surplus"], left - 1);
        EXPECT_EQ(details["rewards"][int(won["idx"].integer())]["id"], won["prop"][0]["id"]);
    }
    EXPECT_NE(turn()["code"], 0);
    // Each match takes a minute on the server's clock before it is settled. Seven of them bring
    // the turns up to the day's limit.
    for (int i = 0; i < 7; ++i) {
        ask("fight_start");
        now += 60'000;
        ask("settleWJ", {{"len", 900}, {"addedLen", 900}, {"kill", 1}, {"rank", 2}});
    }
    EXPECT_EQ(ask("treasure_index", {{"actId", act}})["data"]["treasureSurplus"],
              Economy::at("treasureHunt.triesADay"));

    const Json chest = details["cumulativeRewards"][0]["treasureValue"];
    auto open = [&] { return ask("treasure_cumulative", {{"actId", act}, {"num", chest}})["code"].integer(); };
    EXPECT_NE(open(), 0);
    // Sets the value to just what the first chest asks for: it opens once, and the second attempt
    // is refused.
    me().ensure("hunt").set("value", chest);
    EXPECT_EQ(open(), 0);
    EXPECT_NE(open(), 0);
    // The hunt is over by then, so its old id no longer gives a turn.
    now += 14 * kDay;
    EXPECT_EQ(turn()["code"], -4001);
}

// Its chests stood at 10, 20, 30 and 40, and three turns were worth one of today's.
TEST_F(ServerDraws, AnOlderHuntGoesOnWhereItWas) {
    const Json act = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    Ground ground;
    Folder folder;
    struct Case {
        int before, tries, value, left;
        Json claimed;
        const char* chests;  // o open, c claimable, - not reached
    };
    // The expected values fit four tenths of the old ones: 9 comes to 3.6 and counts as 4, 25
    // gives 10 and 45 gives 18. Turns are divided by three and rounded up, so 7 become 3. Chests
    // already opened are carried over by their place, not by their old number.
    for (const Case& one : {Case{0, 3, 0, 1, Json::list(), "----"},
                            {9, 0, 4, 0, Json::list(), "c---"},
                            {25, 7, 10, 3, Json::list({10}), "oc--"},
                            {45, 0, 18, 0, Json::list({10, 30}), "ococ"}}) {
        SCOPED_TRACE(one.before);
        const std::string file = folder.file(std::to_string(one.before));
        {
            // In a scope of its own, so that this server is gone before the next one opens the
            // same file.
            LocalServer older(ground.options(file));
            Visitor player(older, Channel::game);
            player.logIn("a");
            Json& hunt = older.account("a").ensure("hunt");
            hunt = {{"id", act}, {"value", one.before}, {"claimed", one.claimed}, {"tries", one.tries}};
            hunt.set("day", gameDay(now)).set("earned", 3);
            link(older, "userInfo");
        }
        LocalServer today(ground.options(file));
        const Json told = link(today, "treasure_index", {{"actId", act}})["data"];
        EXPECT_EQ(told["treasureValue"], one.value);
        EXPECT_EQ(told["treasureSurplus"], one.left);
        std::string chests;
        for (const Json& chest : told["cumulativeRewards"]) {
            const int64_t status = chest["status"].integer();
            chests += status < 0 ? '-' : status ? 'o' : 'c';
            // Tries each chest twice: the first time it opens only if it was claimable, the second
            // time not at all. The list in `told` was fetched before, so it isn't affected.
            for (bool due : {status == 0, false})
                EXPECT_EQ(
                    link(today, "treasure_cumulative", {{"actId", act}, {"num", chest["treasureValue"]}})["code"] == 0,
                    due);
        }
        EXPECT_EQ(chests, one.chests);
    }
}

TEST_F(ServerDraws, EachThirdHuntTakesDiamondsAndIsWorthThem) {
    now += 14 * kDay;
    rich();
    const Json act = ask("refresh_hall")["data"]["treasure"][0]["activity_id"];
    const Json details = ask("treasure_index", {{"actId", act}})["data"];
    const int64_t price = details["typeInfo"]["num"].integer(), had = have("diamonds");
    EXPECT_EQ(details["typeInfo"]["type"], 3);
    // No turns from matches here: each one is paid for in diamonds.
    EXPECT_EQ(details["treasureSurplus"], 0);
    constexpr int kDraws = 400;
    int64_t worth = 0, diamonds = 0;
    for (int i = 0; i < kDraws; ++i) {
        const Json won = ask("treasure_lottery", {{"actId", act}})["data"]["prop"][0];
        const Goods goods = goodsIn(won["id"].text() + "," + won["num"].text());
        worth += worthOf(goods);
        // Prizes in diamonds go back into the wallet, so they are counted apart for the balance
        // below.
        diamonds += goods.diamonds;
    }
    EXPECT_EQ(have("diamonds"), had - price * kDraws + diamonds);
    // On average a turn has to bring between 1 and 1.9 times its price.
    EXPECT_NEAR(double(worth) / double(price * kDraws), 1.45, 0.45);
    me().ensure("wallet").set("diamonds", price - 1);
    EXPECT_NE(ask("treasure_lottery", {{"actId", act}})["code"], 0);
}

TEST_F(ServerDraws, EachMilestoneOfTheWishPoolIsPaidOnce) {
    rich();
    const Json pool = ask("skin_lottery_index")["data"];
    std::map<int64_t, int> milestones;
    for (const Json& prize : pool["special_reward_setting"])
        milestones[prize["id"].integer()] = int(prize["times"].integer());
    int wishes = 0;
    std::map<int64_t, int> won;
    Json next = pool["special_reward_setting"][0];
    // Rounds 0, 5 and 10 are single wishes and the other 11 are tens, 113 in all, which has to be
    // enough for the last milestone.
    for (int i = 0; i < 14; ++i) {
        const bool ten = i % 5 > 0;
        const int64_t before = have("diamonds");
        const Json reply = ask("skin_lottery_lottery", {{"type", ten ? 2 : 1}})["data"];
        wishes += ten ? 10 : 1;
        EXPECT_LT(have("diamonds"), before);
        for (const Json& prize : reply["prop"])
            if (milestones.contains(prize["id"].integer())) {
                ++won[prize["id"].integer()];
                // A milestone may not be paid before its number of wishes is reached.
                EXPECT_LE(milestones[prize["id"].integer()], wishes);
            }
        next = reply["nextInfo"];
        // What is still missing, added to the wishes made so far, has to give the number of the
        // next milestone. After the last one there is no next.
        EXPECT_TRUE(next.empty() || milestones[next["id"].integer()] == wishes + next["surplus_times"].integer());
    }
    EXPECT_EQ(won.size(), milestones.size());
    for (auto [id, times] : won) EXPECT_EQ(times, 1) << id;
    EXPECT_TRUE(next.empty());
    me().ensure("wallet").set("diamonds", Economy::amount("wishPool.one") - 1);
    EXPECT_NE(ask("skin_lottery_lottery", {{"type", 1}})["code"], 0);
}

// Drawing is as good as buying in a sale, not better: else nobody would buy, or draw.
TEST_F(ServerDraws, ADrawBringsAboutWhatItCosts) {
    struct Draws {
        const char* link;
        Json params;
        int tens;
    };
    std::vector<Draws> kinds{{"skin_lottery_lottery", {{"type", 2}}, 11}};
    for (int pool : {1, 2}) kinds.push_back({"luck_lottery_lottery", {{"id", pool}, {"type", 2}}, 6});
    // Themes 1001 to 1010, among them the two that take gold.
    for (int theme = 1; theme <= 10; ++theme)
        kinds.push_back({"manghe_choujiang", {{"themeId", 1000 + theme}, {"type", 2}}, 8});
    for (const Draws& draws : kinds) {
        int64_t cost = 0, worth = 0;
        for (int player = 0; player < 25; ++player) {
            // The same 25 players go through all 13 kinds, so in the later ones they may already
            // own what they draw.
            who = std::to_string(300'000 + player);
            rich();
            for (int i = 0; i < draws.tens; ++i) {
                me().ensure("bag").set("45002", 0);
                const Json won = ask(draws.link, draws.params)["data"];
                // The cost is a fixed price for ten in diamonds, not what left the wallet, so
                // boxes that take gold are measured by 280 as well. For the boxes that makes 25 *
                // 8 * 280 = 56000.
                cost += draws.link == std::string("skin_lottery_lottery") ? 300 : 280;
                Goods goods;
                for (const Json& prize : won["prop"]) {
                    // A prize that was changed is valued by what the player really got, the pieces
                    // or gold, and not by the skin.
                    const bool changed = prize["changeId"].integer() > 0;
                    goods.props.push_back({int(prize[changed ? "changeId" : "id"].integer()),
                                           prize[changed ? "changeNum" : "num"].integer()});
                }
                worth += worthOf(goods);
            }
        }
        EXPECT_NEAR(double(worth) / double(cost), 1.45, 0.45) << draws.link << " " << draws.params.dump();
    }
}
