// The endless mode, played alone: its start, the price of coming back to life, and what a match earns.

#include "server/Economy.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/features/SoloMatches.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr const char* kMode = "endless";
constexpr int kNothingToClaim = 1;
constexpr int kFamilyCoin = 64;
constexpr int kDoubled = 2, kRevivals = 3;
constexpr int64_t kFirstMatches = 5,
                  kShieldSeconds = 6;  // after the guided one, these begin so many seconds in a bubble
// Every so often a match offers a lucky prize, or a mystery reward.
const int64_t kLuckyMatch = Economy::amount("match.endlessLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.endlessLuck.times"),
              kMysteryMatch = Economy::amount("match.endlessMystery.eachMatch"),
              kMostTimes = Economy::amount("match.endlessMystery.mostTimes");

// Whom to beat today.
Json todaysBest(Call& call) {
    const Standings best = standings(call.server, "endless", Period::day);
    if (best.size() == 0) return Json::list();
    Json card = cardOf(call.server, best[0].accid);
    return Json::list({card.set("len", best[0].value)});
}

// What a match of this length earns; nothing once the day's matches are paid.
Goods payOf(Call& call, int64_t length) {
    using Economy::amount;
    if (!hasPaidMatchLeft(call)) return {};
    const int64_t gold = amount("match.endless.gold") + length / amount("match.endless.lengthPerGold");
    return {
        .gold = length > 0
                    ? Skins::withBonus(call, Skins::BonusKind::gold, std::min(gold, amount("match.endless.mostGold")))
                    : 0,
        .diamonds = std::min(length / amount("match.endless.lengthPerDiamond"), amount("match.endless.mostDiamonds"))};
}

// The first matches of a day bring family coins, more of them to those who have a family.
int64_t familyCoins(Call& call) {
    if (paidMatchesToday(call) >= Economy::amount("match.familyCoinMatches")) return 0;
    const bool member = !call.account["familyId"].text().empty();
    return Economy::amount(member ? "match.familyCoins" : "match.withoutFamily");
}

std::string familyPrize(int64_t coins) { return std::to_string(kFamilyCoin) + ":" + std::to_string(coins); }

Json start(Call& call) {
    SoloMatches::begin(call, kMode);
    const int64_t played = call.account["endless"]["played"].integer();
    return ok({{"daily_rank", todaysBest(call)},
               {"special_config", {{"notDead", played > 0 && played < kFirstMatches ? kShieldSeconds : 0}}},
               {"noAdTime", kFreeSecondsAtStart},
               {"seeAdFreeTime", kFreeSecondsAfterAd},
               {"isNew", played == 0 ? 1 : 0},
               {"totalPlay", played}});
}

Goods mysteryReward(int64_t times) {
    Goods goods = Economy::goods("match.endlessMystery.goods");
    goods.gold *= times;
    for (Prop& prop : goods.props) prop.num *= times;
    return goods;
}

// As it is, or after an advertisement several times. The game asks again when it heard no answer, and hears the same.
Json claimMystery(Call& call) {
    Json* match = SoloMatches::find(call, kMode);
    if (match && match->has("mysteryPaid")) return SoloMatches::asRepeated((*match)["mysteryPaid"]);
    if (!match || (*match)["mystery"] != true) return refused(kNothingToClaim, "奖励已领取");
    const int64_t times = call.params["type"].integer() == 1 ? 2 + call.server.now() / 1000 % (kMostTimes - 1) : 1;
    const Json answer = ok(reward(call, mysteryReward(times)).set("multiple", times));
    match->set("mystery", false).set("mysteryPaid", answer);
    return answer;
}

// The game sends a settlement again when it heard no answer, so a match settles once and answers the same each time.
Json settle(Call& call) {
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(kNothingToClaim, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const Json& told = call.params;
    const MatchResult result = SoloMatches::plausibleResult(call, *match,
                                                            {.mode = arena::endless,
                                                             .length = told["addedLen"].integer(told["len"].integer()),
                                                             .kills = told["kill"].integer(),
                                                             .place = told["rank"].integer()});
    const int64_t length = result.length;
    const bool limit = !hasPaidMatchLeft(call);
    Goods pay = payOf(call, length);
    Json& endless = call.account.ensure("endless");
    const int64_t gold = pay.gold, diamonds = pay.diamonds, played = endless["played"].integer() + 1;
    const int64_t coins = result.counts ? familyCoins(call) : 0;
    pay.props.push_back({kFamilyCoin, coins});
    reward(call, pay);
    countMatch(call, result);
    endless.set("played", played);
    countPaidMatch(call);
    endless.addTo("kills", result.kills).addTo("length", length);
    addToDayTotal(call, DayTotal::endlessLength, length);
    const bool further = addToLengthEvent(call, length);
    if (result.credible) addScore(call.account, "endless", length, call.server.now());

    Json answer{{"cur_reward", {{"diamonds", diamonds}, {"nggold", gold}, {"video", 1}, {"no_reward", limit}}},
                {"layout_type", 1},
                {"luck_reward", diamonds > 0 && played % kLuckyMatch == 0},
                {"luck_reward_rate", kLuckyRate},
                {"luck_reward_dia", diamonds},
                {"family_rewards",
                 {{"joined", !call.account["familyId"].text().empty()},
                  {"joined_reward", familyPrize(Economy::amount("match.familyCoins"))},
                  {"nofamily_reward", familyPrize(coins)}}},
                {"lengthAct", further ? lengthEvent(call) : Json{{"status", 0}}},
                {"snake_feed_reward", {{"rewards", Json::list()}}}};
    const bool mystery = result.counts && !limit && played % kMysteryMatch == 0;
    if (mystery)
        answer.set("snake_feed_reward",
                   {{"len", length}, {"rewards", itemsOf(mysteryReward(1))}, {"multi", kMostTimes}});
    answer = ok(std::move(answer));
    match->set("mystery", mystery).set("settled", answer).set("claimed", false).set("familyCoins", coins);
    return answer;
}

// After an advertisement the same reward once more, or several times for the lucky prize.
Json grantAdReward(Call& call, const Json& match) {
    const Json& settled = match["settled"]["data"];
    int64_t gold = settled["cur_reward"]["nggold"].integer(), diamonds = settled["cur_reward"]["diamonds"].integer();
    int64_t goldAll = gold * kDoubled,
            diamondsAll = diamonds * (settled["luck_reward"] == true ? kLuckyRate : kDoubled);
    reward(call, {.gold = goldAll - gold, .diamonds = diamondsAll - diamonds});
    // The family coins came with the settlement. The game shows them among all that the match has brought.
    return {{"diamonds", diamondsAll},
            {"nggold", goldAll},
            {"familyRewards", {{"prop", kFamilyCoin}}},
            {"familyProps", Json::list({{{"id", kFamilyCoin}, {"userNum", match["familyCoins"]}}})}};
}

Feature endless("endless", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("endless", {{"played", 0}, {"best", 0}}); });
    on.link("fight_start", start);
    on.link("fight_resurrection_popup",  // a new player's first match has no start
            [](Call& call) { return reviveCost(kRevivals, SoloMatches::beginOrContinue(call, kMode)); });
    on.link("fight_resurrection", [](Call& call) { return payRevival(call, kMode, kRevivals); });
    on.link("settleWJ", settle);
    on.link("endlessSettleCurReward",
            [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
    on.link("snake_feed_endless_reward", claimMystery);
});
}  // namespace
