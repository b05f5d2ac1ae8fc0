// Tests what a player owns for good, and what replaces rewards and goods that the player can't use.

#include "server/Owned.h"

#include "engine/io/Undo.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Tables.h"
#include "tests/server_fixture.h"

namespace {
// Each test starts with `allEvents` on and with plenty of diamonds and gold, so that a lack of
// either doesn't get in the way of what is asked about ownership. A test that deletes the account
// loses this and has to set again what it needs.
struct Owned : ServerFixture {
    Owned() {
        account().set("allEvents", true);
        account().ensure("wallet").set("diamonds", 100'000).set("gold", 10'000'000);
    }
    // A loan takes two entries: the skin stands in `owned` like one that was won, and `until`
    // holds the millisecond at which it ends, here a day from now. hasAlready is expected to be
    // false for such a skin, and that difference is what several tests rest on.
    void lend(int skin) {
        Json& skins = account().ensure("skins");
        skins.ensure("owned").push(skin);
        skins.ensure("until").set(std::to_string(skin), now + kDay);
    }
    // The field comes back as a copy. A pointer that find() gives into it is good only until the
    // end of the full expression, so callers use it at once or keep the copy in a variable first,
    // as `goods` does in DoesNotSellUselessPieces.
    Json listed(const std::string& link, Json params = Json::object(), const char* field = "list") {
        return ask(link, std::move(params))["data"][field];
    }
    int64_t dressValue() { return account()["user"]["dress_val"].integer(); }
};

// One way to win a skin: the request, its parameters and the number of the skin that it brings.
// The number is 11 unless the row says otherwise, as the first recharge does with 10.
struct Source {
    const char* link;
    Json params;
    int skin = 11;
};

TEST_F(Owned, KeepsALentSkinOnceItIsWon) {
    const Source sources[] = {
        {"openBox", {{"box_id", 44101}, {"num", 1}, {"reward", R"([{"id": 11, "num": 1}])"}}},
        {"skinUpgrade", {{"skinId", 11}}},
        {"pay", {{"productId", 201}, {"prop_id", 10}}, 10},  // the first recharge
        {"receive_box_rewards", {{"mail_Key", "mail_3"}, {"parm", "44101,1"}}},
    };
    for (const Source& source : sources) {
        SCOPED_TRACE(source.link);
        // A new account for each source, or the skin won from the one before would already be
        // owned for good. The fixture's settings go with the old account, so `allEvents` is set
        // again on the next line.
        server.deleteAccount("100001");
        account().set("allEvents", true);
        // Pieces of skin 11, whose item number is 1000 more than the skin's. The source
        // `skinUpgrade` makes the skin of them, while the others don't need them.
        account().ensure("bag").set("1011", 40);
        ask("mail_index");
        lend(source.skin);
        EXPECT_FALSE(hasAlready(account(), source.skin));
        // Read after the loan, so that the gain below is measured from the state in which the skin
        // is already worn on loan.
        const int64_t before = dressValue();
        EXPECT_EQ(ask(source.link, source.params)["code"], 0);
        // At least the skin's own value must be added. The comparison leaves room for a source
        // that brings more than the skin.
        EXPECT_GE(dressValue(), before + dressValueOf(source.skin));
        // Thirty days are far beyond the one-day loan. The skin can still be listed then only if
        // winning it has ended the loan, and not just added to it.
        now += 30 * kDay;
        EXPECT_TRUE(hasAlready(account(), source.skin));
        EXPECT_TRUE(listed("fight_list").find("id", source.skin));
    }
}

TEST_F(Owned, ReplacesUselessRewards) {
    constexpr int kEffect = 2006, kBuyableEffect = 2003, kSkin = 3, kFrame = 41010, kTopSkin = 10, kGold = ItemId::gold;
    struct Case {
        const char* description;
        Prop won, granted;
    };
    Json& skins = account().ensure("skins");
    for (int item : {kEffect, kTopSkin}) skins.ensure("owned").push(item);
    // The level of skin 10 is set to the number of levels there are, so that it has nothing left
    // to evolve to and its pieces are of no more use.
    skins.ensure("levels").set(std::to_string(kTopSkin), Economy::amount("evolve.levels"));
    account().ensure("bag").set(std::to_string(kFrame), 1).set("2505", 40);
    // All cases run on one account, in this order. The gold follows from a price for each piece:
    // two of 1010 bring 2250, so one is 1125 and the whole skin, as 20 of them, 22,500. For effect
    // 2006 it is 500 each and 20 × 500 = 10,000.
    for (const Case& c : std::vector<Case>{{"a new effect", {2013, 1}, {2013, 1}},
                                           {"pieces that will make one", {2512, 5}, {2512, 5}},
                                           {"a skin again", {kSkin, 1}, {1003, 15}},
                                           {"pieces of a skin that still evolves", {1003, 5}, {1003, 5}},
                                           {"a skin at the top", {kTopSkin, 1}, {kGold, 22'500}},
                                           {"its pieces", {1010, 2}, {kGold, 2250}},
                                           {"an effect again", {kEffect, 1}, {kGold, 10'000}},
                                           {"its pieces", {2506, 2}, {kGold, 1000}},
                                           {"more pieces than it takes", {2505, 3}, {kGold, 1500}},
                                           {"pieces of what is bought whole", {kBuyableEffect + 500, 3}, {kGold, 1000}},
                                           {"a frame again", {kFrame, 1}, {kGold, 5000}}}) {
        const int64_t gold = wallet("gold"), before = itemCount(c.granted.id);
        const Json row = reward(account(), now, {.props = {c.won}})["prop"][0];
        EXPECT_EQ(row["id"], c.won.id) << c.description;
        // A row without a replacement has no `changeId` or `changeNum`. The argument of integer()
        // stands in for the missing field, so that the same check serves the cases where what was
        // won is also what is granted.
        EXPECT_EQ(row["changeId"].integer(c.won.id), c.granted.id) << c.description;
        EXPECT_EQ(row["changeNum"].integer(c.won.num), c.granted.num) << c.description;
        // Gold lies in the wallet and not in the bag, so its gain is read from there. For the rest
        // itemCount tells the difference.
        EXPECT_EQ(c.granted.id == kGold ? wallet("gold") - gold : itemCount(c.granted.id) - before, c.granted.num)
            << c.description;
    }
    const Json two = reward(account(), now, {.props = {{14, 2}}})["prop"];  // the second is not new any more
    EXPECT_EQ(two[0]["changeId"], Json());
    EXPECT_EQ(two[1]["changeId"], 1014);
}

// The message tells the game which items the player has won, and when lent ones expire.
TEST_F(Owned, ReportsBagChangesWithTheirExpiry) {
    // Has to be made before the two changes below, because bagChanges finds what is new by way of
    // it. The expected list is ordered by item, 10 before 11, although 11 was given first.
    const Undo undo(account());
    giveSkin(account(), 11);
    lend(10);
    const std::string until = std::to_string(now / 1000 + kDay / 1000);
    EXPECT_EQ(bagChanges(undo, account()).dump(), R"([{"itemId":10,"itemNum":1,"extJson":"{\"expirationTime\":)" +
                                                      until + R"(}"},{"itemId":11,"itemNum":1,"extJson":""}])");
}

// Shops that sell single items don't sell those that the player already has.
TEST_F(Owned, DoesNotSellOwnedItems) {
    constexpr int kOwned[] = {201, 227, 230, 202, 203, 207, 3007, 3004, 2007, 2013, 10, 15};
    for (int item : kOwned) giveSkin(account(), item);
    ask("txz_get_info");
    // Enough of each shop's own means of payment, so that a refusal can't come from a lack of it.
    // The last lines of the test check that these amounts are untouched, which shows that no
    // refused order was paid for.
    account().ensure("farm").set("foodValue", 10'000'000);
    account().ensure("pass").set("level", 200).set("king", true);
    account().ensure("bag").set("45015", 10'000).set("57", 1000).set("51", 100'000);

    for (const Json& row : listed("pig_exchange_page"))
        if (isWearable(int(row["itemId"].integer()))) {
            EXPECT_EQ(row["bought"], 1);
            EXPECT_NE(ask("pig_exchange", {{"id", row["id"]}})["code"], 0);
        }
    EXPECT_NE(ask("newYear_exchangeReward", {{"id", 2013}})["code"], 0);
    for (const Json& row : listed("txz_exchange_list"))
        if (isWearable(int(row["propId"].integer()))) {
            EXPECT_EQ(row["exchanged"], row["limit"]);
            EXPECT_NE(ask("txz_exchange", {{"exchangeId", row["id"]}})["code"], 0);
        }
    int ownedWares = 0;
    for (int day = 0; day < 12; ++day, now += kDay) {
        const Json page = ask("time_shop_index")["data"];
        for (const Json& ware : page["list"]) {
            // Wares that the player can still use may be sold. Those that are left must be marked
            // as sold and refused.
            if (isOfUse(account(), int(ware["item_id"].integer()))) continue;
            ++ownedWares;
            EXPECT_EQ(ware["status"], 1) << ware["item_id"].text();
            EXPECT_NE(ask("time_shop_buy",
                          {{"refreshId", page["refreshId"]}, {"id", ware["id"]}, {"slotId", ware["slotId"]}})["code"],
                      0);
        }
    }
    // Without this the loop would also pass if the shop had never offered anything that the player
    // owns.
    EXPECT_GT(ownedWares, 5);
    EXPECT_NE(ask("pay", {{"productId", 511}})["code"], 0);  // skin 15, for ¥68
    EXPECT_EQ(itemCount(57), 1000);
    EXPECT_EQ(itemCount(51), 100'000);
    EXPECT_EQ(itemCount(45015), 10'000);
    EXPECT_EQ(account()["farm"]["foodValue"], 10'000'000);
}

TEST_F(Owned, DoesNotSellUselessPieces) {
    constexpr int kCarnival = 13, kThemed = 501, kTopLevel = 10;
    // The skin that the pass sells pieces of belongs to the season, so its number is asked for and
    // not written down.
    const int season = int(ask("txz_get_info")["data"]["leftRewardPropId"].integer());
    account().ensure("pass").set("level", 200);
    account().ensure("carnival").set("phase", 1);
    struct {
        const char* description;
        bool owned;
        int level, pieces;
        bool sold;
    } cases[] = {{"nothing yet", false, 1, 0, true},
                 {"still evolves", true, kTopLevel - 1, 0, true},
                 {"has all pieces that it takes", true, kTopLevel - 1, 1000, false},
                 {"at the top", true, kTopLevel, 0, false}};
    // The order matters: giveSkin isn't undone between the cases, so the one without the skin has
    // to come first. Bag and level are set anew for each skin, and nothing that an earlier case
    // bought is left over.
    for (const auto& testCase : cases)
        for (int skin : {kCarnival, season, kThemed}) {
            SCOPED_TRACE(testCase.description + std::to_string(skin));
            const int pieces = Skins::pieceItemOf(skin);
            account().ensure("bag").set("45015", 1000).set("45009", 1000).set(std::to_string(pieces), testCase.pieces);
            account().ensure("skins").ensure("levels").set(std::to_string(skin), testCase.level);
            if (testCase.owned) giveSkin(account(), skin);
            Json goods = listed(skin == kCarnival ? "carnival_shopList" : "txz_exchange_list");
            const Json* row = goods.find("propId", pieces);
            // The two shops tell it differently. The carnival leaves out a row that is of no use,
            // while the pass keeps it and shows as many exchanged as its limit allows. That is why
            // the row may be dereferenced for the pass alone.
            if (skin == kCarnival) EXPECT_EQ(row != nullptr, testCase.sold);
            else EXPECT_EQ((*row)["exchanged"] != (*row)["limit"], testCase.sold);
            const Json reply = skin == kCarnival ? ask("carnival_orderExchange", {{"propId", pieces}})
                                                 : ask("txz_exchange", {{"exchangeId", (*row)["id"]}});
            EXPECT_EQ(reply["code"] == 0, testCase.sold);
            // Both coins start at 1000, so the sum falls below 2000 exactly when one of the shops
            // has taken its price.
            EXPECT_EQ(itemCount(45015) + itemCount(45009) < 2000, testCase.sold);
        }
}

TEST_F(Owned, ShowsTheReplacementOfAnOwnedPrize) {
    for (int item : {2002, 2006}) giveSkin(account(), item);
    EXPECT_EQ(listed("sign_index", {}, "sign")[5]["reward"][0]["type"], 1);  // gold in place of the kill effect
    EXPECT_EQ((*listed("ni_skin_lottery_index", {}, "rewards").find("idx", 6))["name"], "金币x10000");
}

// The shop sells exactly as many pieces as the item needs.
TEST_F(Owned, SellsAllPiecesOfAnItem) {
    int count = 0;
    for (int week = 0; week < 8; ++week, now += 7 * kDay) {
        for (const Json& event : listed("activity_activity_list", {}, "temporaryActivities")) {
            const int kind = int(event["actType"].integer());
            if (kind < 13 || kind > 15) continue;
            for (const Json& ware : listed("activity_store_list", {{"actId", event["activity_id"]}})) {
                if (ware["sellType"] != 0 || ware["status"] == 1) continue;
                // What is still lacking, for example 30 needed and 12 there make 18. Buying that
                // many and then making the item proves the number: with one piece fewer the
                // request below would be refused.
                const Json missing = ware["unlockNeed"].integer() - ware["debrisOwn"].integer();
                EXPECT_EQ(ask("activity_store_buy", {{"actId", event["activity_id"]},
                                                     {"gid", ware["gid"]},
                                                     {"id", ware["id"]},
                                                     {"num", missing}})["code"],
                          0);
                const char* link = kind == 13 ? "skinUpgrade" : kind == 14 ? "kill_obtain" : "pendant_obtain";
                EXPECT_EQ(ask(link, {{"skinId", ware["id"]}})["code"], 0) << ware["id"].text();
                ++count;
            }
        }
    }
    // Makes sure that the eight weeks did bring enough wares to try, since a loop over empty lists
    // would pass too.
    EXPECT_GT(count, 12);
}

TEST_F(Owned, MakesBuyableItemsOfOldPieces) {
    account().ensure("bag").set("2511", 30);
    const int64_t gold = wallet("gold");
    EXPECT_EQ((*listed("kill_list").find("id", 2011))["unlockType"], 3);
    EXPECT_EQ(ask("kill_obtain", {{"skinId", 2011}})["code"], 0);
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(itemCount(2511), 0);
}

TEST_F(Owned, ExtendsALoan) {
    constexpr int kSkinForADay = 1110, kSkin = 10;
    // The first card is used at hour 0 and lends the skin until hour 24. The second comes at hour
    // 12 and must add its day to the end, hour 48, and not count from its own time, which would
    // give hour 36.
    for (int i = 0; i < 2; ++i, now += kDay / 2) reward(account(), now, {.props = {{kSkinForADay, 1}}});
    now += kDay / 2;
    EXPECT_TRUE(listed("fight_list").find("id", kSkin));  // 36 hours after the start of a loan that now lasts two days
    now += kDay;
    EXPECT_FALSE(listed("fight_list").find("id", kSkin));
}

TEST_F(Owned, UsesTheItemThatExpiresFirst) {
    constexpr int kCard = ItemId::timedReviveCard;
    Json& timed = account().ensure("timedItems") = Json::list();
    // The cards are out of order on purpose, and the one with 0 days has expired at this very
    // moment. The uses must go by the limit: 1, 2, 3 days. After them only the expired card is
    // left, so the fourth use fails.
    for (int days : {0, 3, 1, 2}) timed.push({{"id", kCard}, {"num", 1}, {"limit", (now + days * kDay) / 1000}});
    for (int days : {1, 2, 3}) {
        EXPECT_TRUE(useTimed(account(), now, kCard));
        EXPECT_EQ(timed.find("limit", (now + days * kDay) / 1000)->at("num"), 0) << days;
    }
    EXPECT_FALSE(useTimed(account(), now, kCard));
}

TEST_F(Owned, CountsTheBestAttributeOfASlotForTheDressValue) {
    account().ensure("skins").ensure("owned").push(3);
    account().ensure("bag").set("45025", 10'000);
    auto dressValueOfAttribute = [](const Json& id) {
        return table("skinRecasting")[id.text()]["totalDressNum"].integer();
    };
    const int64_t before = dressValue(),
                  first = dressValueOfAttribute(listed("fight_list").find("id", 3)->at("holeEntry.1.id"));
    int64_t best = first;
    for (int i = 0; i < 20; ++i) {
        const Json offer = ask("upgradeEntry", {{"skinId", 3}, {"res", 1}})["data"];
        // Each offer is saved, also one that is worse than the last. `best` is therefore the best
        // attribute that the slot has ever held, and the dress value must have risen by its lead
        // over the first one, not by that of the one held now.
        best = std::max(best, dressValueOfAttribute(offer["upgradeId"]));
        EXPECT_EQ(ask("replaceEntry", {{"skinId", 3}, {"res", 1}})["code"], 0);
    }
    EXPECT_GT(best, first);
    EXPECT_EQ(dressValue() - before, best - first);
}

// The list of attributes shows the lowest and the highest value of each. Recasting must reach both.
TEST_F(Owned, ReachesAllListedAttributesByRecasting) {
    constexpr int kRolls = 20'000;
    account().ensure("skins").ensure("owned").push(3);
    account().ensure("bag").set("45025", kRolls);
    std::map<std::string, std::pair<int64_t, int64_t>> ranges;
    std::map<int64_t, int> qualities;
    for (int i = 0; i < kRolls; ++i) {
        const Json offer = ask("upgradeEntry", {{"skinId", 3}, {"res", 1}})["data"];
        const int64_t value = offer["upgradePicture"].integer();
        // The first value of an attribute becomes both its lowest and its highest. Later
        // try_emplace leaves the pair as it is and returns it, and the two references then widen
        // it in place.
        auto& [lowest, highest] = ranges.try_emplace(offer["upgradeId"].text(), value, value).first->second;
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
        // The quality is the number of hundreds in the id, so 305 would count for quality 3.
        ++qualities[offer["upgradeId"].integer() / 100];
    }
    for (const auto& [id, row] : table("skinRecasting").members()) {
        const std::vector<int64_t> limits = numbersIn(row["values"].text());
        EXPECT_EQ(ranges[id], std::pair(limits.front(), limits.back())) << id;
    }
    // With 20,000 rolls the share of a quality that comes half the time has a standard deviation
    // of about 0.35 points, so a tolerance of one point leaves room for chance and still shows a
    // wrong share.
    for (const auto& [quality, percent] : {std::pair{1, 50}, {2, 30}, {3, 15}, {4, 5}})
        EXPECT_NEAR(qualities[quality] * 100.0 / kRolls, percent, 1) << quality;
}

TEST_F(Owned, CountsOnlyOwnedSkinsForASet) {
    account().ensure("skins").set("owned", Json::list({1, 3}));
    lend(8);
    auto state = [this] { return ask("skinThemeInfo", {{"themeId", 1}})["data"]["propAdd"][0]["actState"].integer(); };
    EXPECT_EQ(state(), 0);
    // This must change nothing: the set still lacks a skin of the player's own, because 8 is only
    // lent. If it did count, the state below would be 1 and not 2, which stands for ready to be
    // activated.
    ask("activation", {{"themeId", 1}});  // not all skins are owned yet
    giveSkin(account(), 8);
    EXPECT_EQ(state(), 2);
    ask("activation", {{"themeId", 1}});
    EXPECT_EQ(state(), 1);
}

TEST_F(Owned, GivesAnotherSkinWithEachKingPass) {
    std::vector<int64_t> skins;
    for (int season = 0; season < 3; ++season, now += 60 * kDay) {
        const Json pass = ask("txz_get_info")["data"];
        skins.push_back(pass["suitRewardProp"]["prop"][0]["id"].integer());
        EXPECT_EQ(ask("pay", {{"productId", 251}})["code"], 0);
        EXPECT_TRUE(hasAlready(account(), int(skins.back())));
    }
    EXPECT_NE(skins[0], skins[1]);
    EXPECT_NE(skins[1], skins[2]);
    now += 60 * kDay;
    // With the whole list of king skins owned, the pass has no new one to give. It then offers
    // pieces, whose numbers lie above 1000, 30 of them.
    for (const Json& skin : Economy::at("pass.king.skins")) giveSkin(account(), int(skin.integer()));
    const Json replacement = ask("txz_get_info")["data"]["suitRewardProp"]["prop"][0];
    EXPECT_GT(replacement["id"].integer(), 1000);
    EXPECT_EQ(replacement["num"], 30);

    auto lastSkinInShop = [this] {
        const Json goods = listed("txz_exchange_list");
        return goods[int(goods.size()) - 1]["propId"].integer();
    };
    // The last row of the shop is for pieces, and their number is 1000 more than the skin's: 1501
    // belongs to 501 and 1504 to 504.
    EXPECT_EQ(lastSkinInShop(), 1501);
    giveSkin(account(), 501);
    EXPECT_EQ(lastSkinInShop(), 1504);  // the next themed skin replaces the owned one
}
}  // namespace
