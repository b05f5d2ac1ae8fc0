// The survival mode: the start of a match, revivals, and rewards for its score.

#include "server/Economy.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/features/SoloMatches.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr int kMaxRevivals = 0;  // no limit
constexpr int kNotBegun = 1;     // error code
constexpr const char* kMode = "survival";
const int64_t kLuckyMatch = Economy::amount("match.survivalLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.survivalLuck.times");
const int64_t kAdDiamonds = Economy::amount("match.survival.advert");  // added when an ad doubles the reward
const Goods kLuckyGift = Economy::goods("match.survivalLuck.props");

Json start(Call& call) {
    SoloMatches::begin(call, kMode);
    const int64_t played = call.account["survival"]["played"].integer();
    return ok({{"isNew", played == 0 ? 1 : 0}, {"totalPlay", played}});
}

// The prize for an ad after a lucky match: several times the gold, and items. It comes every few matches.
Json luckyPrize(int64_t gold) { return contentOf({.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props}); }

// Settles a match once. If the game repeats the request, it gets the same reply.
Json settle(Call& call) {
    using Economy::amount;
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(kNotBegun, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const Json& report = call.params;
    const MatchResult result =
        SoloMatches::plausibleResult(call, *match,
                                     {.mode = arena::survival,
                                      .seconds = report["time"].integer(),
                                      .length = report["addedScore"].integer(report["score"].integer()),
                                      .kills = report["kill"].integer()});
    const int64_t score = Skins::withBonus(call, Skins::BonusKind::survivalScore, result.length);
    const bool limitReached = !hasPaidMatchLeft(call);
    const int64_t earned = limitReached || score == 0
                               ? 0
                               : std::min(amount("match.survival.gold") + score / amount("match.survival.scorePerGold"),
                                          amount("match.survival.mostGold"));
    const int64_t gold = Skins::withBonus(call, Skins::BonusKind::gold, earned);
    reward(call.account, call.server.now(), {.gold = gold});
    countMatch(call, result);
    countPaidMatch(call);
    addToDayTotal(call, DayTotal::survivalScore, score);
    if (result.credible) ::addScore(call.account, "survival", score, call.server.now());
    const int64_t count = call.account.ensure("survival").addTo("played", 1)["played"].integer();
    const bool lucky = gold > 0 && count % kLuckyMatch == 0;
    const Json reply =
        ok({{"cur_reward",
             {{"gold", gold}, {"diamonds", gold > 0 ? kAdDiamonds : 0}, {"video", 1}, {"no_reward", limitReached}}},
            {"layout_type", 1},
            {"luck_reward", lucky},
            {"luck_reward_info", lucky ? luckyPrize(gold) : Json::object()}});
    match->set("settled", reply).set("claimed", gold <= 0);
    return reply;
}

// Pays the same gold once more after an ad and adds diamonds, or pays the lucky prize.
Json grantAdReward(Call& call, const Json& match) {
    const Json& settled = match["settled"]["data"];
    const int64_t gold = settled["cur_reward"]["gold"].integer();
    Goods goods{.gold = gold, .diamonds = kAdDiamonds};
    if (settled["luck_reward"] == true) goods = {.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props};
    return reward(call, goods);
}

Feature survival("survival", [](Handlers& on) {
    on.link("survival_start", start);
    on.link("survival_resurrection_popup",  // the first match on a device has no "survival_start"
            [](Call& call) { return reviveCost(kMaxRevivals, SoloMatches::beginOrContinue(call, kMode)); });
    on.link("survive_resurrection", [](Call& call) { return payRevival(call, kMode, kMaxRevivals); });
    on.link("settleSC", settle);
    on.link("surviveSettleCurReward",
            [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
