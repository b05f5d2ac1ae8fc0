#include "server/features/LengthRewards.h"

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Prizes.h"
#include "server/Products.h"

namespace {
constexpr int kNotToClaim = 1;

// --- The totals of a day. Each tier pays once as it is, and once for an advert.
struct Tier {
    int64_t total, gold;
    Goods forAd;  // on top of as much gold
};
struct Kind {
    const char* recordKey;
    const char* gold;  // as the replies call it
    std::vector<Tier> tiers;

    Kind(const char* name, const char* goldField) : recordKey(name), gold(goldField) {
        for (const Json& row : Economy::at("lengthChests")[name])
            tiers.push_back({row["at"].integer(), row["gold"].integer(), goodsIn(row["advert"].text())});
    }
};
const Kind kEndless("endless", "nggold"), kSurvival("survival", "gold");
const Kind& kindOf(DayTotal total) { return total == DayTotal::endlessLength ? kEndless : kSurvival; }

bool taken(const Json& day, const char* way, const Tier& tier) {
    return std::ranges::find(day[way], Json(tier.total)) != day[way].end();
}

void startNewDay(Call& call) {
    const int64_t today = gameDay(call.server.now());
    Goods left;
    for (const Kind* kind : {&kEndless, &kSurvival}) {
        Json& day = call.account.ensure("dayTotals").ensure(kind->recordKey);
        if (day["day"].integer() == today) continue;
        for (const Tier& tier : kind->tiers)
            if (day["total"].integer() >= tier.total && !taken(day, "plain", tier)) left.gold += tier.gold;
        day = {{"day", today}, {"total", 0}, {"plain", Json::list()}, {"forAd", Json::list()}};
    }
    sendUnclaimed(call, "长度宝箱", left);
}
const OnPeriodEnd day(startNewDay);

Json& todayOf(Call& call, const Kind& kind) {
    startNewDay(call);
    return call.account.ensure("dayTotals").ensure(kind.recordKey);
}

Json list(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    const Json& day = todayOf(call, kind);
    Json rows = Json::list();
    for (const Tier& tier : kind.tiers) {
        Json props = Json::list();
        for (const Prop& prop : tier.forAd.props) props.push({{"id", prop.id}, {"num", prop.num}});
        rows.push({{"num", tier.total},
                   {"status", day["total"].integer() >= tier.total ? 1 : 0},
                   {"commonGet", taken(day, "plain", tier) ? 1 : 0},
                   {"adGet", taken(day, "forAd", tier) ? 1 : 0},
                   {kind.gold, tier.gold},
                   {"diamonds", tier.forAd.diamonds},
                   {"prop", props}});
    }
    return ok({{"today_total", day["total"].integer()}, {"list", rows}});
}

Json claim(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    Json& day = todayOf(call, kind);
    const bool ad = call.params["type"].integer() == 1;
    const char* way = ad ? "forAd" : "plain";
    const auto tier = std::ranges::find(kind.tiers, call.params["num"].integer(), &Tier::total);
    if (tier == kind.tiers.end() || day["total"].integer() < tier->total)
        return refused(kNotToClaim, "还未达到领取条件");
    if (taken(day, way, *tier)) return refused(kNotToClaim, "奖励已领取");
    day.ensure(way).push(tier->total);
    Goods goods = ad ? tier->forAd : Goods{};
    goods.gold = tier->gold;
    Json won = reward(call, goods);
    won.set(kind.gold, goods.gold);
    return ok(won);
}

// --- The event: five waves of five rewards, one wave for each day of login.
const Json& kDays = Economy::at("lengthEvent.days");
const int64_t kStep = Economy::amount("lengthEvent.step");
const int kWaves = int(kDays.size()), kInWave = int(kDays[0].size());

struct WavePrize {
    Json item;  // {id, num}
    int64_t adverts;
};
WavePrize prizeOf(int id) {  // ids count from 1
    const int place = (id - 1) % kInWave;
    return {itemsOf(goodsIn(kDays[(id - 1) / kInWave][place].text()))[0],
            Economy::at("lengthEvent.adverts")[place].integer()};
}

Json& eventOf(Call& call) {
    Json& event = call.account.ensure("lengthEvent");
    const int64_t today = gameDay(call.server.now());
    if (event["day"].integer() != today) {
        event.set("day", today);
        event.addTo("days", 1);
    }
    return event;
}

bool reached(const Json& event, int id) { return event["total"].integer() >= int64_t(id) * kStep; }
bool unlocked(const Json& event, int id) { return (id - 1) / kInWave < event["days"].integer(); }
bool claimed(const Json& event, int id) { return event["claimed"][std::to_string(id)].integer() == 1; }
int64_t watched(const Json& event, int id) { return event["watched"][std::to_string(id)].integer(); }
bool canClaim(const Json& event, int id) {
    return id >= 1 && id <= kWaves * kInWave && reached(event, id) && unlocked(event, id) && !claimed(event, id);
}

Json countAdvert(Call& call) {
    Json& event = eventOf(call);
    const int id = call.number("id");
    if (!canClaim(event, id)) return refused(kNotToClaim, "还未达到领取条件");
    event.ensure("watched").set(std::to_string(id), watched(event, id) + 1);
    return ok({{"num", watched(event, id)}});
}

Json claimPrize(Call& call) {
    Json& event = eventOf(call);
    const int id = call.number("id");
    if (claimed(event, id)) return ok();  // asked again, as the answer was lost: it has been paid
    if (!canClaim(event, id)) return refused(kNotToClaim, "还未达到领取条件");
    const WavePrize prize = prizeOf(id);
    if (watched(event, id) < prize.adverts && vipSeconds(call.account, call.server.now()) == 0)
        return refused(kNotToClaim, "请先看完视频");
    event.ensure("claimed").set(std::to_string(id), 1);
    const Prop won{int(prize.item["id"].integer()), prize.item["num"].integer()};
    if (!isWearable(won.id)) return ok(reward(call, {.props = {won}}));
    const bool fresh = !hasAlready(call.account, won.id);
    Json clothes = grantPrizes(call, {won});
    if (fresh) clothes.set("style", kPresentSkinStyle);
    return ok(clothes);
}

Feature lengthRewards("lengthRewards", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("dayTotals", Json::object());
        account.set("lengthEvent",
                    {{"day", 0}, {"days", 0}, {"total", 0}, {"watched", Json::object()}, {"claimed", Json::object()}});
    });
    on.link("length_act_video", countAdvert);
    on.link("length_act_reward", claimPrize);
    on.link("endless_daily_list139", [](Call& call) { return list(call, DayTotal::endlessLength); });
    on.link("endless_daily_reward139", [](Call& call) { return claim(call, DayTotal::endlessLength); });
    on.link("survive_daily_list", [](Call& call) { return list(call, DayTotal::survivalScore); });
    on.link("survive_daily_reward", [](Call& call) { return claim(call, DayTotal::survivalScore); });
});
}  // namespace

void addToDayTotal(Call& call, DayTotal kind, int64_t amount) {
    Json& day = todayOf(call, kindOf(kind));
    day.addTo("total", std::max<int64_t>(0, amount));
}

Unclaimed unclaimedToday(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    const Json& day = todayOf(call, kind);
    auto pays = [&](const char* way) {
        return std::ranges::any_of(kind.tiers, [&](const Tier& tier) {
            return day["total"].integer() >= tier.total && !taken(day, way, tier);
        });
    };
    return pays("plain") ? Unclaimed::atOnce : pays("forAd") ? Unclaimed::forAdvert : Unclaimed::nothing;
}

Json lengthEvent(Call& call) {
    const Json& event = eventOf(call);
    Json waves = Json::list();
    bool open = false;
    for (int wave = 0; wave < kWaves; ++wave) {
        Json list = Json::list();
        for (int id = wave * kInWave + 1; id <= (wave + 1) * kInWave; ++id) {
            const WavePrize prize = prizeOf(id);
            open |= !claimed(event, id);
            list.push({{"id", id},
                       {"propId", prize.item["id"]},
                       {"num", prize.item["num"]},
                       {"length", id * kStep},
                       {"status", claimed(event, id)   ? 2
                                  : reached(event, id) ? 1
                                                       : 0},
                       {"dressNum", dressValueOf(int(prize.item["id"].integer()))},
                       {"adNeed", prize.adverts},
                       {"adNum", watched(event, id)}});
        }
        waves.push({{"day", wave + 1}, {"list", std::move(list)}});
    }
    return {{"status", open && !isFirstDay(call.account) ? 1 : 0},
            {"loginDays", event["days"].integer()},
            {"rewards", std::move(waves)}};
}

bool addToLengthEvent(Call& call, int64_t length) {
    Json& event = eventOf(call);
    event.set("total", Whole::clampedSum(event["total"].integer(), std::max<int64_t>(0, length)));
    if (isFirstDay(call.account)) return false;  // it isn't shown yet
    const int64_t told = event["told"].integer();
    int64_t last = told;
    bool waits = false;
    while (last < kWaves * kInWave && reached(event, int(last + 1)) && unlocked(event, int(last + 1)))
        waits |= !claimed(event, int(++last));
    event.set("told", last);
    return waits;
}
