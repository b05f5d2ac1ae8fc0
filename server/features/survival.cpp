// The survival mode: who lasts and grows, earns more.

#include "server/Economy.h"
#include "server/features/Alone.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/Products.h"
#include "server/World.h"

namespace {
constexpr int kRevivals = 0, kNotBegun = 1;
constexpr const char* kMode = "survival";
const int64_t kLuckyMatch = Economy::amount("match.survivalLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.survivalLuck.times");
const int64_t kAdvertDiamonds = Economy::amount("match.survival.advert");  // beside the double
const Goods kLuckyGift = Economy::goods("match.survivalLuck.props");

Json start(Call& call) {
    Alone::begin(call, kMode);
    const int64_t played = call.account["survival"]["played"].integer();
    return ok({{"isNew", played == 0 ? 1 : 0}, {"totalPlay", played}});
}

// Every so often more than the double is to be won: three times as much, and a ticket.
Json luck(int64_t gold) { return contentOf({.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props}); }

// The game sends a settlement again when it heard no answer, so a match settles once and answers the same each time.
Json settle(Call& call) {
    using Economy::amount;
    Json* match = Alone::find(call, kMode);
    if (!match) return refused(kNotBegun, "没有进行中的对局");
    if (match->has("settled")) return Alone::again((*match)["settled"]);
    const Json& told = call.params;
    const Played played = Alone::takePlayed(call, *match,
                                            {.mode = arena::survival,
                                             .seconds = told["time"].integer(),
                                             .length = told["addedScore"].integer(told["score"].integer()),
                                             .kills = told["kill"].integer()});
    const int64_t score = Skins::withAdds(call, Skins::Counted::survivalScore, played.length);
    const bool limit = !stillPaid(call);
    const int64_t earned = limit || score == 0
                               ? 0
                               : std::min(amount("match.survival.gold") + score / amount("match.survival.scorePerGold"),
                                          amount("match.survival.mostGold"));
    const int64_t gold = Skins::withAdds(call, Skins::Counted::gold, earned);
    reward(call, {.gold = gold});
    countMatch(call, played);
    addPaid(call);
    addToDay(call, DayTotal::survivalScore, score);
    if (played.credible) ::score(call.account, "survival", score, call.server.now());
    const int64_t count = call.account.put("survival").add("played", 1)["played"].integer();
    const bool lucky = gold > 0 && count % kLuckyMatch == 0;
    const Json answer =
        ok({{"cur_reward",
             {{"gold", gold}, {"diamonds", gold > 0 ? kAdvertDiamonds : 0}, {"video", 1}, {"no_reward", limit}}},
            {"layout_type", 1},
            {"luck_reward", lucky},
            {"luck_reward_info", lucky ? luck(gold) : Json::object()}});
    match->set("settled", answer).set("claimed", gold <= 0);
    return answer;
}

// After an advertisement: as much again, or the lucky prize.
Json more(Call& call, const Json& match) {
    const Json& settled = match["settled"]["data"];
    const int64_t gold = settled["cur_reward"]["gold"].integer();
    Goods goods{.gold = gold, .diamonds = kAdvertDiamonds};
    if (settled["luck_reward"] == true) goods = {.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props};
    return reward(call, goods);
}

Feature survival("survival", [](Replies& on) {
    on.link("survival_start", start);
    on.link("survival_resurrection_popup",  // the first match on a device has no start
            [](Call& call) { return reviveCost(kRevivals, Alone::open(call, kMode)); });
    on.link("survive_resurrection", [](Call& call) { return payRevival(call, kMode, kRevivals); });
    on.link("settleSC", settle);
    on.link("surviveSettleCurReward", [](Call& call) { return Alone::claimMore(call, kMode, more); });
});
}  // namespace
