// Tests the prices and rewards in economy.json, and what a player earns with them.

#include "server/Economy.h"
#include "server/Tables.h"
#include "tests/timed_server.h"

namespace {
struct Income : TimedServer {};
}  // namespace

TEST(Economy, ReadsAmountsByPathAndRejectsUnknownPaths) {
    const Goods goods = Economy::goods("match.team.won");
    EXPECT_EQ(goods.gold, 700);
    EXPECT_EQ(goods.diamonds, 2);
    EXPECT_EQ(goodsIn("45001,3;45011,1").props[1].id, 45011);
    EXPECT_EQ(Economy::ofQuality("price.skin", 1), 60);
    EXPECT_EQ(Economy::ofQuality("price.skin", 9), 3000);
    EXPECT_THROW(Economy::amount("match.endless.golds"), std::out_of_range);
    EXPECT_THROW(table("economies"), std::out_of_range);
}

TEST(Economy, WorthFollowsFromShopPrices) {
    struct {
        const char* goods;
        int64_t diamonds;
    } cases[] = {
        {"6,1000;4,5", 15}, {"45002,2", 60},
        {"10,1", 900},      {"1010,2", 45},  // a skin, and two of the forty pieces that make it
        {"2506,5", 50},     {"3504,4", 40},  // pieces of an effect and of a pendant
        {"44017,1", 60},                     // a pack with 2000 gold and other items
    };
    for (const auto& [goods, diamonds] : cases) EXPECT_EQ(worthOf(goodsIn(goods)), diamonds) << goods;
    EXPECT_THROW(worthOf(goodsIn("44101,1")), std::out_of_range);  // the player chooses one of its items
}

// Simulates a month of a player who plays for twenty minutes a day and watches a third of the ads. If the income
// changes much, prices no longer fit.
TEST_F(Income, CasualPlayerEarnsTheExpectedAmounts) {
    constexpr int kDays = 30, kMatches = 8;
    constexpr int kLengths[kMatches] = {150, 350, 600, 750, 850, 1100, 1500, 2600};
    std::map<std::string, std::pair<int64_t, int64_t>> income;  // gold and diamonds, by source
    auto earn = [&](const std::string& source, const std::string& link, const Json& params = Json::object()) {
        const Json& wallet = server->account("me")["wallet"];
        const int64_t gold = wallet["gold"].integer(), diamonds = wallet["diamonds"].integer();
        const Json reply = ask(link, params);
        income[source].first += server->account("me")["wallet"]["gold"].integer() - gold;
        income[source].second += server->account("me")["wallet"]["diamonds"].integer() - diamonds;
        return reply;
    };
    for (int day = 0; day < kDays; ++day, now += kDay - kMatches * 2 * kMinute) {
        ask("userInfo");
        earn("sign-in", "sign_reward", {{"signt", day % 3 ? 0 : 2}});
        for (int match = 0; match < kMatches; ++match) {
            const int length = kLengths[match];
            ask("fight_start");
            now += 2 * kMinute;
            earn("matches", "settleWJ", {{"len", length}, {"addedLen", length}, {"kill", day}, {"rank", 5}});
            if (match % 3 == 1) earn("matches", "endlessSettleCurReward", {{"type", 1}});
        }
        const Json chests = ask("endless_daily_list139");
        for (const Json& chest : chests["list"])
            for (int type : {0, 1})
                if (chest["status"].flag() && (type == 0 || day % 3 == 0))
                    earn("length chests", "endless_daily_reward139", {{"num", chest["num"]}, {"type", type}});
    }
    for (const auto& [source, sum] : income)
        printf("%-14s %5ld gold %3ld diamonds a day\n", source.c_str(), long(sum.first / kDays),
               long(sum.second / kDays));
    EXPECT_NEAR(double(income["matches"].first / kDays), 2900, 400);
    EXPECT_NEAR(double(income["matches"].second / kDays), 6, 3);
    EXPECT_NEAR(double((income["sign-in"].first + income["length chests"].first) / kDays), 1100, 500);
}
