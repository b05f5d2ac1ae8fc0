// The survival mode: who lasts and grows, earns more.

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/LengthRewards.h"
#include "server/features/Revivals.h"
#include "server/features/Skins.h"
#include "server/Products.h"
#include "server/World.h"

namespace {
constexpr int kRevivals = 0, kNotBegun = 1;
const int64_t kLuckyMatch = Economy::amount("match.survivalLuck.eachMatch"),
              kLuckyRate = Economy::amount("match.survivalLuck.times");
const int64_t kAdvertDiamonds = Economy::amount("match.survival.advert");  // beside the double
const Goods kLuckyGift = Economy::goods("match.survivalLuck.props");

Json& matchOf(Call& call) { return call.account.put("survival").put("match"); }

void begin(Call& call) { matchOf(call) = {{"started", call.server.now()}, {"revives", 0}}; }

Json start(Call& call) {
    begin(call);
    const int64_t played = call.account["survival"]["played"].integer();
    return ok({{"isNew", played == 0 ? 1 : 0}, {"totalPlay", played}});
}

// Every so often more than the double is to be won: three times as much, and a ticket.
Json luck(int64_t gold) { return contentOf({.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props}); }

// The game sends a settlement again when it heard no answer, so a match settles once and answers the same each time.
Json settle(Call& call) {
    using Economy::amount;
    Json& survival = call.account.put("survival");
    const Json before = survival["match"],
               result = Json::list({call.params["score"], call.params["time"], call.params["kill"]});
    if (before.has("settled") && before["result"] == result) return ok(before["settled"]);

    const Played time = takePlayed(call, before);
    if (!time.begun()) return refused(kNotBegun, "没有进行中的对局");
    const int64_t claimed = std::max<int64_t>(0, call.params["addedScore"].integer(call.params["score"].integer())),
                  counted = time.most(claimed), score = Skins::withAdds(call, Skins::Counted::survivalScore, counted);
    const bool limit = !stillPaid(call);
    const int64_t earned = limit || score == 0
                               ? 0
                               : std::min(amount("match.survival.gold") + score / amount("match.survival.scorePerGold"),
                                          amount("match.survival.mostGold"));
    const int64_t gold = Skins::withAdds(call, Skins::Counted::gold, earned);
    reward(call, {.gold = gold});
    countMatch(call);
    addPaid(call);
    addToDay(call, DayTotal::survivalScore, score);
    if (counted == claimed) ::score(call.account, "survival", score, call.server.now());
    const int64_t played = survival.add("played", 1)["played"].integer();
    const bool lucky = gold > 0 && played % kLuckyMatch == 0;
    const Json told{
        {"cur_reward",
         {{"gold", gold}, {"diamonds", gold > 0 ? kAdvertDiamonds : 0}, {"video", 1}, {"no_reward", limit}}},
        {"layout_type", 1},
        {"luck_reward", lucky},
        {"luck_reward_info", lucky ? luck(gold) : Json::object()}};
    matchOf(call).set("result", result).set("settled", told).set("claimed", gold <= 0);
    return ok(told);
}

// After an advertisement: as much again, or the lucky prize.
Json more(Call& call) {
    const Json& settled = matchOf(call)["settled"];
    const int64_t gold = settled["cur_reward"]["gold"].integer();
    Goods goods{.gold = gold, .diamonds = kAdvertDiamonds};
    if (settled["luck_reward"] == true) goods = {.gold = gold * (kLuckyRate - 1), .props = kLuckyGift.props};
    return reward(call, goods);
}

Feature survival("survival", [](Replies& on) {
    on.link("survival_start", start);
    on.link("survival_resurrection_popup", [](Call& call) {
        if (matchOf(call).has("settled") || !matchOf(call).has("started"))
            begin(call);  // the first match on a device is not announced
        return reviveCost(kRevivals, matchOf(call));
    });
    on.link("survive_resurrection", [](Call& call) { return payRevival(call, matchOf(call), kRevivals); });
    on.link("settleSC", settle);
    on.link("surviveSettleCurReward",
            [](Call& call) { return claimMore(call, matchOf(call), [&] { return more(call); }); });
});
}  // namespace
