// The survival mode: who lasts and grows, earns more.

#include "server/Economy.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/features/SoloMatches.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr int kRevivals = 0, kNotBegun = 1;
constexpr const char* kMode = "survival";
const int64_t kLuckyMatch = Economy::amount("match.survivalLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.survivalLuck.times");
const int64_t kAdvertDiamonds = Economy::amount("match.survival.advert");  // beside the double
const Goods kLuckyGift = Economy::goods("match.survivalLuck.props");

Json start(Call& call) {
    SoloMatches::begin(call, kMode);
    const int64_t played = call.account["survival"]["played"].integer();
    return ok({{"isNew", played == 0 ? 1 : 0}, {"totalPlay", played}});
}

// Every so often more than the double is to be won: three times as much, and a ticket.
Json luckyPrize(int64_t gold) { return contentOf({.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props}); }

// The game sends a settlement again when it heard no answer, so a match settles once and answers the same each time.
Json settle(Call& call) {
    using Economy::amount;
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(kNotBegun, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const Json& told = call.params;
    const MatchResult played =
        SoloMatches::plausibleResult(call, *match,
                                     {.mode = arena::survival,
                                      .seconds = told["time"].integer(),
                                      .length = told["addedScore"].integer(told["score"].integer()),
                                      .kills = told["kill"].integer()});
    const int64_t score = Skins::withBonus(call, Skins::BonusKind::survivalScore, played.length);
    const bool limit = !hasPaidMatchLeft(call);
    const int64_t earned = limit || score == 0
                               ? 0
                               : std::min(amount("match.survival.gold") + score / amount("match.survival.scorePerGold"),
                                          amount("match.survival.mostGold"));
    const int64_t gold = Skins::withBonus(call, Skins::BonusKind::gold, earned);
    reward(call, {.gold = gold});
    countMatch(call, played);
    countPaidMatch(call);
    addToDayTotal(call, DayTotal::survivalScore, score);
    if (played.credible) ::addScore(call.account, "survival", score, call.server.now());
    const int64_t count = call.account.ensure("survival").addTo("played", 1)["played"].integer();
    const bool lucky = gold > 0 && count % kLuckyMatch == 0;
    const Json answer =
        ok({{"cur_reward",
             {{"gold", gold}, {"diamonds", gold > 0 ? kAdvertDiamonds : 0}, {"video", 1}, {"no_reward", limit}}},
            {"layout_type", 1},
            {"luck_reward", lucky},
            {"luck_reward_info", lucky ? luckyPrize(gold) : Json::object()}});
    match->set("settled", answer).set("claimed", gold <= 0);
    return answer;
}

// After an advertisement: as much again, or the lucky prize.
Json grantAdReward(Call& call, const Json& match) {
    const Json& settled = match["settled"]["data"];
    const int64_t gold = settled["cur_reward"]["gold"].integer();
    Goods goods{.gold = gold, .diamonds = kAdvertDiamonds};
    if (settled["luck_reward"] == true) goods = {.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props};
    return reward(call, goods);
}

Feature survival("survival", [](Handlers& on) {
    on.link("survival_start", start);
    on.link("survival_resurrection_popup",  // the first match on a device has no start
            [](Call& call) { return reviveCost(kRevivals, SoloMatches::beginOrContinue(call, kMode)); });
    on.link("survive_resurrection", [](Call& call) { return payRevival(call, kMode, kRevivals); });
    on.link("settleSC", settle);
    on.link("surviveSettleCurReward",
            [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
