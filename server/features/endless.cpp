// The endless mode: the start of a match, revivals, and rewards.

#include "server/Economy.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/features/SoloMatches.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr const char* kMode = "endless";
constexpr int kNothingToClaim = 1;  // error code
// The factor for the reward of a match after an ad, and the number of paid revivals
constexpr int kAdFactor = 2, kMaxRevivals = 3;
// A new player's first match is guided. In the next ones, up to this number, the snake is protected at the start.
constexpr int64_t kProtectedMatches = 5, kShieldSeconds = 6;
// Every few matches, a match offers a lucky prize or a mystery reward.
const int64_t kLuckyMatch = Economy::amount("match.endlessLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.endlessLuck.times"),
              kMysteryMatch = Economy::amount("match.endlessMystery.eachMatch"),
              kMostTimes = Economy::amount("match.endlessMystery.mostTimes");

// Returns today's best player, whose length the game shows as the one to beat.
Json todaysBest(Call& call) {
    const Standings board = standings(call.server, "endless", Period::day);
    if (board.size() == 0) return Json::list();
    Json card = publicDataOf(call.server, board[0].accid);
    return Json::list({card.set("len", board[0].value)});
}

// Returns the reward for a match of this length; nothing if no more matches are paid today.
Goods rewardFor(Call& call, int64_t length) {
    using Economy::amount;
    if (!hasPaidMatchLeft(call)) return {};
    const int64_t gold = amount("match.endless.gold") + length / amount("match.endless.lengthPerGold");
    return {
        .gold = length > 0
                    ? Skins::withBonus(call, Skins::BonusKind::gold, std::min(gold, amount("match.endless.mostGold")))
                    : 0,
        .diamonds = std::min(length / amount("match.endless.lengthPerDiamond"), amount("match.endless.mostDiamonds"))};
}

// The first matches of a day bring family coins. Members of a family get more.
int64_t familyCoins(Call& call) {
    if (paidMatchesToday(call) >= Economy::amount("match.familyCoinMatches")) return 0;
    const bool member = !call.account["familyId"].text().empty();
    return Economy::amount(member ? "match.familyCoins" : "match.withoutFamily");
}

// Returns family coins as the game reads them, such as "64:20".
std::string familyPrize(int64_t coins) { return std::to_string(ItemId::familyCoin) + ":" + std::to_string(coins); }

Json start(Call& call) {
    SoloMatches::begin(call, kMode);
    const int64_t played = call.account["endless"]["played"].integer();
    return ok({{"daily_rank", todaysBest(call)},
               {"special_config", {{"notDead", played > 0 && played < kProtectedMatches ? kShieldSeconds : 0}}},
               {"noAdTime", kFreeSecondsAtStart},
               {"seeAdFreeTime", kFreeSecondsAfterAd},
               {"isNew", played == 0 ? 1 : 0},
               {"totalPlay", played}});
}

Goods mysteryReward(int64_t factor) {
    Goods goods = Economy::goods("match.endlessMystery.goods");
    goods.gold *= factor;
    for (Prop& prop : goods.props) prop.num *= factor;
    return goods;
}

// Pays the mystery reward, after an ad several times. If the game repeats the request, it gets the same reply.
Json claimMystery(Call& call) {
    Json* match = SoloMatches::find(call, kMode);
    if (match && match->has("mysteryPaid")) return SoloMatches::asRepeated((*match)["mysteryPaid"]);
    if (!match || (*match)["mystery"] != true) return refused(kNothingToClaim, "奖励已领取");
    const int64_t factor = call.params["type"].integer() == 1 ? 2 + call.server.now() / 1000 % (kMostTimes - 1) : 1;
    const Json reply = ok(reward(call, mysteryReward(factor)).set("multiple", factor));
    match->set("mystery", false).set("mysteryPaid", reply);
    return reply;
}

// Settles a match once. If the game repeats the request, it gets the same reply.
Json settle(Call& call) {
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(kNothingToClaim, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const Json& report = call.params;
    const MatchResult result =
        SoloMatches::plausibleResult(call, *match,
                                     {.mode = arena::endless,
                                      .length = report["addedLen"].integer(report["len"].integer()),
                                      .kills = report["kill"].integer(),
                                      .place = report["rank"].integer()});
    const int64_t length = result.length;
    const bool limitReached = !hasPaidMatchLeft(call);
    Goods payment = rewardFor(call, length);
    Json& endless = call.account.ensure("endless");
    const int64_t gold = payment.gold, diamonds = payment.diamonds, played = endless["played"].integer() + 1;
    const int64_t coins = result.counts ? familyCoins(call) : 0;
    payment.props.push_back({ItemId::familyCoin, coins});
    reward(call.account, call.server.now(), payment);
    countMatch(call, result);
    endless.set("played", played);
    countPaidMatch(call);
    endless.addTo("kills", result.kills).addTo("length", length);
    addToDayTotal(call, DayTotal::endlessLength, length);
    const bool hasNewReward = addToLengthEvent(call, length);
    if (result.credible) addScore(call.account, "endless", length, call.server.now());

    Json reply{{"cur_reward", {{"diamonds", diamonds}, {"nggold", gold}, {"video", 1}, {"no_reward", limitReached}}},
               {"layout_type", 1},
               {"luck_reward", diamonds > 0 && played % kLuckyMatch == 0},
               {"luck_reward_rate", kLuckyRate},
               {"luck_reward_dia", diamonds},
               {"family_rewards",
                {{"joined", !call.account["familyId"].text().empty()},
                 {"joined_reward", familyPrize(Economy::amount("match.familyCoins"))},
                 {"nofamily_reward", familyPrize(coins)}}},
               {"lengthAct", hasNewReward ? lengthEvent(call) : Json{{"status", 0}}},
               {"snake_feed_reward", {{"rewards", Json::list()}}}};
    const bool hasMystery = result.counts && !limitReached && played % kMysteryMatch == 0;
    if (hasMystery)
        reply.set("snake_feed_reward",
                  {{"len", length}, {"rewards", itemsOf(mysteryReward(1))}, {"multi", kMostTimes}});
    reply = ok(std::move(reply));
    match->set("mystery", hasMystery).set("settled", reply).set("claimed", false).set("familyCoins", coins);
    return reply;
}

// Pays the reward once more after an ad, or several times if it is the lucky prize. The reply contains the totals.
Json grantAdReward(Call& call, const Json& match) {
    const Json& settled = match["settled"]["data"];
    int64_t gold = settled["cur_reward"]["nggold"].integer(), diamonds = settled["cur_reward"]["diamonds"].integer();
    int64_t totalGold = gold * kAdFactor,
            totalDiamonds = diamonds * (settled["luck_reward"] == true ? kLuckyRate : kAdFactor);
    reward(call.account, call.server.now(), {.gold = totalGold - gold, .diamonds = totalDiamonds - diamonds});
    // The family coins were already paid, but the game shows everything that the match has brought.
    return {{"diamonds", totalDiamonds},
            {"nggold", totalGold},
            {"familyRewards", {{"prop", ItemId::familyCoin}}},
            {"familyProps", Json::list({{{"id", ItemId::familyCoin}, {"userNum", match["familyCoins"]}}})}};
}

Feature endless("endless", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("endless", {{"played", 0}, {"best", 0}}); });
    on.link("fight_start", start);
    on.link("fight_resurrection_popup",  // a new player's first match has no "fight_start"
            [](Call& call) { return reviveCost(kMaxRevivals, SoloMatches::beginOrContinue(call, kMode)); });
    on.link("fight_resurrection", [](Call& call) { return payRevival(call, kMode, kMaxRevivals); });
    on.link("settleWJ", settle);
    on.link("endlessSettleCurReward",
            [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
    on.link("snake_feed_endless_reward", claimMystery);
});
}  // namespace
