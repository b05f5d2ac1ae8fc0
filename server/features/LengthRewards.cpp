/*
 * Keeps running totals in the player's account and pays rewards when they reach set marks. Daily
 * totals are reached through todayOf, which first closes an older day and mails its unclaimed
 * gold, so a caller never sees yesterday's numbers. The event's total is reached through eventOf
 * and keeps growing across days, while each further login day unlocks one more wave of prizes.
 * Matches raise the totals, the list functions show them, and the claim functions check them again
 * before paying.
 */
#include "server/features/LengthRewards.h"

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Prizes.h"
#include "server/Products.h"

namespace {
constexpr int kNotClaimable = 1;  // error code

// --- Daily totals. Each tier has two rewards: a plain one, and one for an ad.
struct Tier {
    int64_t total, gold;
    Goods adGoods;  // besides the same amount of gold
};
struct ChestKind {
    const char* recordKey;
    const char* goldField;  // in replies
    std::vector<Tier> tiers;

    // The name is both the key of the tiers in the economy data and the key of the record in the
    // account, so renaming it would cut players off from their stored totals.
    ChestKind(const char* name, const char* goldName) : recordKey(name), goldField(goldName) {
        for (const Json& row : Economy::at("lengthChests")[name])
            tiers.push_back({row["at"].integer(), row["gold"].integer(), goodsIn(row["advert"].text())});
    }
};
const ChestKind kEndless("endless", "nggold"), kSurvival("survival", "gold");
const ChestKind& kindOf(DayTotal total) { return total == DayTotal::endlessLength ? kEndless : kSurvival; }

// Returns true if the player has claimed this tier's reward. `rewardKind`: "plain" or "forAd".
bool isClaimed(const Json& day, const char* rewardKind, const Tier& tier) {
    // A claim is stored as the tier's total, not its position. Changing a tier's total therefore
    // makes it claimable again on the same day.
    return std::ranges::find(day[rewardKind], Json(tier.total)) != day[rewardKind].end();
}

// Starts the new day of both totals, and sends unclaimed plain rewards by mail.
void startNewDay(Call& call) {
    const int64_t today = gameDay(call.server.now());
    Goods unclaimed;
    for (const ChestKind* kind : {&kEndless, &kSurvival}) {
        Json& day = call.account.ensure("dayTotals").ensure(kind->recordKey);
        if (day["day"].integer() == today) continue;
        // This must run before the record is replaced below. With tiers at 100 and 200 and a total
        // of 150, only the first tier's gold is added.
        for (const Tier& tier : kind->tiers)
            if (day["total"].integer() >= tier.total && !isClaimed(day, "plain", tier)) unclaimed.gold += tier.gold;
        day = {{"day", today}, {"total", 0}, {"plain", Json::list()}, {"forAd", Json::list()}};
    }
    // Stands after the loop so that both totals share one letter. On a day that has already begun,
    // the goods are empty and no letter is sent.
    sendUnclaimed(call, "长度宝箱", unclaimed);
}

Json& todayOf(Call& call, const ChestKind& kind) {
    startNewDay(call);
    return call.account.ensure("dayTotals").ensure(kind.recordKey);
}

Json list(Call& call, DayTotal total) {
    const ChestKind& kind = kindOf(total);
    const Json& day = todayOf(call, kind);
    Json rows = Json::list();
    for (const Tier& tier : kind.tiers) {
        Json props = Json::list();
        for (const Prop& prop : tier.adGoods.props) props.push({{"id", prop.id}, {"num", prop.num}});
        rows.push({{"num", tier.total},
                   {"status", day["total"].integer() >= tier.total ? 1 : 0},
                   {"commonGet", isClaimed(day, "plain", tier) ? 1 : 0},
                   {"adGet", isClaimed(day, "forAd", tier) ? 1 : 0},
                   {kind.goldField, tier.gold},
                   {"diamonds", tier.adGoods.diamonds},
                   {"prop", props}});
    }
    return ok({{"today_total", day["total"].integer()}, {"list", rows}});
}

Json claim(Call& call, DayTotal total) {
    const ChestKind& kind = kindOf(total);
    Json& day = todayOf(call, kind);
    // Any type other than 1 claims the plain reward.
    const bool isForAd = call.params["type"].integer() == 1;
    const char* rewardKind = isForAd ? "forAd" : "plain";
    // The number must match a tier's total exactly. An unknown one gets the same refusal as a tier
    // that isn't reached yet.
    const auto tier = std::ranges::find(kind.tiers, call.params["num"].integer(), &Tier::total);
    if (tier == kind.tiers.end() || day["total"].integer() < tier->total)
        return refused(kNotClaimable, "还未达到领取条件");
    if (isClaimed(day, rewardKind, *tier)) return refused(kNotClaimable, "奖励已领取");
    // Plain and ad claims have separate lists, so one tier can be claimed once in each way per
    // day.
    day.ensure(rewardKind).push(tier->total);
    Goods goods = isForAd ? tier->adGoods : Goods{};
    goods.gold = tier->gold;
    Json reply = reward(call, goods);
    reply.set(kind.goldField, goods.gold);
    return ok(reply);
}

// --- The event: waves of rewards, one wave for each day of login.
const Json& kDays = Economy::at("lengthEvent.days");
const int64_t kStep = Economy::amount("lengthEvent.step");
// Waves must all be as long as the first, because prize numbers are turned into wave and place by
// dividing by this length.
const int kWaves = int(kDays.size()), kInWave = int(kDays[0].size());

struct WavePrize {
    Json item;            // {id, num}
    int64_t requiredAds;  // to watch before the prize can be claimed
};
// `id`: the number of the prize, from 1
WavePrize prizeOf(int id) {
    // With 4 prizes in a wave, number 6 gives place 1 and wave 1, both counted from 0: the second
    // prize of the second wave. The number must be in range, as nothing is checked here.
    const int place = (id - 1) % kInWave;
    return {itemsOf(goodsIn(kDays[(id - 1) / kInWave][place].text()))[0],
            Economy::at("lengthEvent.adverts")[place].integer()};
}

// Counts a login day at the first call of a day, so skipped days don't unlock a wave. Calls on
// days 10, 11 and 15 give 3 login days.
Json& eventOf(Call& call) {
    Json& event = call.account.ensure("lengthEvent");
    const int64_t today = gameDay(call.server.now());
    if (event["day"].integer() != today) {
        event.set("day", today);
        event.addTo("days", 1);
    }
    return event;
}

bool isReached(const Json& event, int id) { return event["total"].integer() >= int64_t(id) * kStep; }
// With 4 prizes in a wave, number 4 needs one login day and number 5 needs two.
bool isUnlocked(const Json& event, int id) { return (id - 1) / kInWave < event["days"].integer(); }
bool isPrizeClaimed(const Json& event, int id) { return event["claimed"][std::to_string(id)].integer() == 1; }
// Ignores login days, so a prize in a locked wave can show as reached although canClaim refuses
// it. The values 0, 1 and 2 are sent to the game, so their order matters.
int prizeStatus(const Json& event, int id) {
    enum { notReached, reached, claimed };
    if (isPrizeClaimed(event, id)) return claimed;
    return isReached(event, id) ? reached : notReached;
}
int64_t watchedAds(const Json& event, int id) { return event["watched"][std::to_string(id)].integer(); }
bool canClaim(const Json& event, int id) {
    return id >= 1 && id <= kWaves * kInWave && isReached(event, id) && isUnlocked(event, id) &&
           !isPrizeClaimed(event, id);
}

Json countAd(Call& call) {
    Json& event = eventOf(call);
    const int id = call.number("id");
    // An ad counts only for a prize that could be claimed now, so ads can't be watched ahead for a
    // later one.
    if (!canClaim(event, id)) return refused(kNotClaimable, "还未达到领取条件");
    event.ensure("watched").set(std::to_string(id), watchedAds(event, id) + 1);
    return ok({{"num", watchedAds(event, id)}});
}

Json claimPrize(Call& call) {
    Json& event = eventOf(call);
    const int id = call.number("id");
    if (isPrizeClaimed(event, id)) return ok();  // the prize has already been paid, but the reply was lost
    if (!canClaim(event, id)) return refused(kNotClaimable, "还未达到领取条件");
    // Comes after canClaim, which has checked that the number is in range.
    const WavePrize prize = prizeOf(id);
    // Players with VIP time left don't need the ads.
    if (watchedAds(event, id) < prize.requiredAds && vipSeconds(call.account, call.server.now()) == 0)
        return refused(kNotClaimable, "请先看完视频");
    event.ensure("claimed").set(std::to_string(id), 1);
    const Prop won{int(prize.item["id"].integer()), prize.item["num"].integer()};
    if (!isWearable(won.id)) return ok(reward(call, {.props = {won}}));
    // Must be asked before the grant, which changes what the player owns.
    const bool isNew = !hasAlready(call.account, won.id);
    Json reply = grantPrizes(call, {won});
    if (isNew) reply.set("style", kPresentSkinStyle);
    return ok(reply);
}

Feature lengthRewards("lengthRewards", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("dayTotals", Json::object());
        account.set("lengthEvent",
                    {{"day", 0}, {"days", 0}, {"total", 0}, {"watched", Json::object()}, {"claimed", Json::object()}});
    });
    on.link("length_act_video", countAd);
    on.link("length_act_reward", claimPrize);
    on.link("endless_daily_list139", [](Call& call) { return list(call, DayTotal::endlessLength); });
    on.link("endless_daily_reward139", [](Call& call) { return claim(call, DayTotal::endlessLength); });
    on.link("survive_daily_list", [](Call& call) { return list(call, DayTotal::survivalScore); });
    on.link("survive_daily_reward", [](Call& call) { return claim(call, DayTotal::survivalScore); });
    // Lets unclaimed gold be mailed even if the player doesn't open the chests again.
    on.periodEnd(startNewDay);
});
}  // namespace

void addToDayTotal(Call& call, DayTotal kind, int64_t amount) {
    Json& day = todayOf(call, kindOf(kind));
    // A negative amount counts as 0, so a total can't shrink.
    day.addTo("total", std::max<int64_t>(0, amount));
}

Unclaimed unclaimedToday(Call& call, DayTotal total) {
    const ChestKind& kind = kindOf(total);
    const Json& day = todayOf(call, kind);
    auto hasReward = [&](const char* rewardKind) {
        return std::ranges::any_of(kind.tiers, [&](const Tier& tier) {
            return day["total"].integer() >= tier.total && !isClaimed(day, rewardKind, tier);
        });
    };
    // A plain reward takes precedence: the ad reward is reported only when no plain one is left.
    if (hasReward("plain")) return Unclaimed::atOnce;
    return hasReward("forAd") ? Unclaimed::forAd : Unclaimed::nothing;
}

Json lengthEvent(Call& call) {
    const Json& event = eventOf(call);
    Json waves = Json::list();
    bool hasUnclaimed = false;
    for (int wave = 0; wave < kWaves; ++wave) {
        Json list = Json::list();
        for (int id = wave * kInWave + 1; id <= (wave + 1) * kInWave; ++id) {
            const WavePrize prize = prizeOf(id);
            // True while a prize is unclaimed, reached or not, so the status drops to 0 only after
            // the last claim.
            hasUnclaimed |= !isPrizeClaimed(event, id);
            list.push({{"id", id},
                       {"propId", prize.item["id"]},
                       {"num", prize.item["num"]},
                       {"length", id * kStep},
                       {"status", prizeStatus(event, id)},
                       {"dressNum", dressValueOf(int(prize.item["id"].integer()))},
                       {"adNeed", prize.requiredAds},
                       {"adNum", watchedAds(event, id)}});
        }
        waves.push({{"day", wave + 1}, {"list", std::move(list)}});
    }
    return {{"status", hasUnclaimed && !isFirstDay(call.account) ? 1 : 0},
            {"loginDays", event["days"].integer()},
            {"rewards", std::move(waves)}};
}

bool addToLengthEvent(Call& call, int64_t length) {
    Json& event = eventOf(call);
    // Added before the first-day check, so the length of a new player's first day counts once the
    // event appears.
    event.set("total", Whole::clampedSum(event["total"].integer(), std::max<int64_t>(0, length)));
    if (isFirstDay(call.account)) return false;  // new players don't see the event yet
    // The highest prize number already reported. Storing it makes each prize be reported once.
    const int64_t lastReported = event["told"].integer();
    int64_t lastReached = lastReported;
    bool canClaimNew = false;
    // Stops at the first prize that isn't reached or is locked, as later ones need at least as
    // much. With a step of 1000, 4 prizes in a wave, one login day, 2 reported and a total of
    // 5200, it passes 3 and 4 and stops at the locked 5, which is reported after the next login
    // day.
    while (lastReached < kWaves * kInWave && isReached(event, int(lastReached + 1)) &&
           isUnlocked(event, int(lastReached + 1)))
        canClaimNew |= !isPrizeClaimed(event, int(++lastReached));
    event.set("told", lastReached);
    return canClaimNew;
}
