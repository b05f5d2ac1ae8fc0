// The endless mode, played alone: its start, the price of coming back to life, and what a match earns.

#include "native/Messages.h"
#include "server/features/LengthRewards.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kDiamondsMissing = -6001, kNothingToClaim = 1;
constexpr int kFamilyCoin = 64, kFamilyCoins = 2;
constexpr int64_t kLengthPerGold = 20, kMostGold = 500;  // of one match
constexpr int64_t kLengthPerDiamond = 3000, kMostDiamonds = 5;
constexpr int kMatchesADay = 50;                              // that earn something
constexpr int kLuckyMatch = 5, kLuckyRate = 5, kDoubled = 2;  // each fifth match offers a lucky prize
constexpr int kMysteryMatch = 3, kMostTimes = 5;              // ... and each third one a mystery reward
constexpr int kPetFood = 45019, kPetTreat = 45020;
constexpr int kRevivePrices[] = {10, 20, 40};
// Whoever comes back more than once comes back stronger: reach, absorption (of ten thousand), speed.
constexpr int kReviveBonuses[][3] = {{0, 0, 0}, {10, 500, 5}, {20, 1000, 10}};

int64_t today(Call& call) { return gameDay(call.server.now()); }

ordered todaysBest(Call& call) {
    ordered best = ordered::object();
    for (const std::string& accid : call.server.players()) {
        ordered& one = call.server.account(accid);
        const ordered& endless = one["endless"];
        if (numberOf(endless, "day") != today(call) || numberOf(endless, "bestToday") <= numberOf(best, "len"))
            continue;
        best = {
            {"accid", accid}, {"nickname", textOf(one["user"], "nickname")}, {"len", numberOf(endless, "bestToday")}};
    }
    return best.empty() ? ordered::array() : ordered::array({best});
}

void newDay(Call& call) {
    ordered& endless = call.account["endless"];
    if (numberOf(endless, "day") == today(call)) return;
    endless["day"] = today(call);
    endless["bestToday"] = 0;
    endless["rewardedToday"] = 0;
}

ordered start(Call& call) {
    newDay(call);
    ordered& endless = call.account["endless"];
    endless["match"] = {{"started", call.server.now()}, {"revives", 0}};
    int64_t played = numberOf(endless, "played");
    return ok({{"daily_rank", todaysBest(call)},
               {"special_config", ordered::object()},
               {"noAdTime", 30},
               {"seeAdFreeTime", 60},
               {"isNew", played == 0 ? 1 : 0},
               {"totalPlay", played}});
}

ordered reviveCost(Call&) {
    return ok({{"times", int(std::size(kRevivePrices))},
               {"vip_video_times", 1},
               {"video_times", 2},
               {"spend", kRevivePrices[0]},
               {"addition_times", 0},
               {"addition_attribute", kReviveBonuses}});
}

// A revive card goes before diamonds, and first one that runs out.
ordered revive(Call& call) {
    ordered& match = call.account["endless"]["match"];
    size_t taken = size_t(std::max<int64_t>(0, numberOf(match, "revives")));
    if (taken >= std::size(kRevivePrices)) return refused(kNothingToClaim, "本局复活次数已用完");
    int price = kRevivePrices[taken];
    bool card = useTimed(call.account, call.server.now(), Item::timedReviveCard) ||
                charge(call.account, {.props = {{Item::reviveCard, 1}}}).empty();
    if (!card)
        if (std::string why = charge(call.account, {.diamonds = price}); !why.empty())
            return refused(kDiamondsMissing, why);
    match["revives"] = taken + 1;
    int next = kRevivePrices[std::min(taken + 1, std::size(kRevivePrices) - 1)];
    return ok({{"costPropNum", card ? 1 : 0}, {"spend", card ? 0 : price}, {"nextSpend", next}});
}

Goods mysteryReward(int64_t times) {
    return {.props = {{Item::gold, 100 * times}, {kPetFood, 2 * times}, {kPetTreat, times}}};
}

// As it is, or after an advertisement several times.
ordered claimMystery(Call& call) {
    ordered& match = call.account["endless"]["match"];
    if (!match.is_object() || !match.contains("mystery") || match["mystery"] != true)
        return refused(kNothingToClaim, "奖励已领取");
    match["mystery"] = false;
    const int64_t times = numberOf(call.params, "type") == 1 ? 2 + call.server.now() / 1000 % (kMostTimes - 1) : 1;
    ordered told = reward(call, mysteryReward(times));
    told["multiple"] = times;
    return ok(told);
}

// The game sends a settlement again when it heard no answer, so a match settles once and answers the same each time.
ordered settle(Call& call) {
    newDay(call);
    ordered& endless = call.account["endless"];
    ordered& match = endless["match"];
    if (!match.is_object()) match = ordered::object();
    ordered result{numberOf(call.params, "len"), numberOf(call.params, "kill"), numberOf(call.params, "rank")};
    if (match.contains("settled") && match["result"] == result) return ok(match["settled"]);

    int64_t length = std::max<int64_t>(0, numberOf(call.params, "addedLen", numberOf(call.params, "len")));
    bool limit = numberOf(endless, "rewardedToday") >= kMatchesADay;
    int64_t gold = limit ? 0 : std::min(length / kLengthPerGold, kMostGold);
    int64_t diamonds = limit ? 0 : std::min(length / kLengthPerDiamond, kMostDiamonds);
    int64_t played = numberOf(endless, "played") + 1;
    reward(call, {.gold = gold, .diamonds = diamonds, .props = {{kFamilyCoin, kFamilyCoins}}});
    endless["played"] = played;
    endless["rewardedToday"] = numberOf(endless, "rewardedToday") + 1;
    addToDay(call, DayTotal::endlessLength, length);
    const bool further = addToLengthEvent(call, length);
    endless["best"] = std::max(numberOf(endless, "best"), length);
    endless["bestToday"] = std::max(numberOf(endless, "bestToday"), length);

    ordered told{{"cur_reward", {{"diamonds", diamonds}, {"nggold", gold}, {"video", 1}, {"no_reward", limit}}},
                 {"layout_type", 1},
                 {"luck_reward", diamonds > 0 && played % kLuckyMatch == 0},
                 {"luck_reward_rate", kLuckyRate},
                 {"luck_reward_dia", diamonds},
                 {"family_rewards",
                  {{"joined", !textOf(call.account, "familyId").empty()},
                   {"joined_reward", std::to_string(kFamilyCoin) + ":20"},
                   {"nofamily_reward", std::to_string(kFamilyCoin) + ":" + std::to_string(kFamilyCoins)}}},
                 {"lengthAct", further ? lengthEvent(call) : ordered{{"status", 0}}},
                 {"snake_feed_reward", {{"rewards", ordered::array()}}}};
    match["mystery"] = played % kMysteryMatch == 0;
    if (match["mystery"] == true) {
        ordered& mystery = told["snake_feed_reward"];
        mystery = {{"len", length}, {"rewards", ordered::array()}, {"multi", kMostTimes}};
        for (const Prop& prop : mysteryReward(1).props)
            mystery["rewards"].push_back({{"id", prop.id}, {"num", prop.num}});
    }
    match["result"] = result;
    match["settled"] = told;
    match["claimed"] = false;
    return ok(told);
}

// After an advertisement the same reward once more, or several times for the lucky prize.
ordered claim(Call& call) {
    ordered& match = call.account["endless"]["match"];
    if (!match.is_object() || !match.contains("settled") || match["claimed"] != false)
        return refused(kNothingToClaim, "奖励已领取");
    const ordered& settled = match["settled"];
    int64_t gold = numberOf(settled["cur_reward"], "nggold"), diamonds = numberOf(settled["cur_reward"], "diamonds");
    int64_t goldAll = gold * kDoubled,
            diamondsAll = diamonds * (settled["luck_reward"] == true ? kLuckyRate : kDoubled);
    reward(call, {.gold = goldAll - gold, .diamonds = diamondsAll - diamonds});
    match["claimed"] = true;
    return ok({{"diamonds", diamondsAll}, {"nggold", goldAll}});
}

Feature endless("endless", [](Replies& on) {
    on.newAccount([](ordered& account) {
        account["endless"] = {{"played", 0}, {"best", 0}, {"day", 0}, {"bestToday", 0}, {"rewardedToday", 0}};
    });
    on.link("fight_start", start);
    on.link("fight_resurrection_popup", reviveCost);
    on.link("fight_resurrection", revive);
    on.link("settleWJ", settle);
    on.link("endlessSettleCurReward", claim);
    on.link("snake_feed_endless_reward", claimMystery);
    // Nobody waits for an answer to these.
    for (int told : {Messages::BattleStartSingle, Messages::BattleSettleSingle}) on.message(told, [](Call&) {});
});
}  // namespace
