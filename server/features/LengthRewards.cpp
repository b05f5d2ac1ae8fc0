#include "server/features/LengthRewards.h"

#include "server/Money.h"

namespace {
constexpr int kNotToClaim = 1;

// --- The totals of a day. Each tier pays once as it is, and once for an advert.
struct Tier {
    int64_t total;
    Goods plain, forAd;  // the advert's come on top of the plain gold
};
struct Kind {
    const char* record;
    const char* gold;  // as the replies call it
    std::vector<Tier> tiers;
};
const Kind& kindOf(DayTotal total) {
    static const Kind endless{"endless",
                              "nggold",
                              {{1000, {.gold = 100}, {.diamonds = 2}},
                               {3000, {.gold = 200}, {.diamonds = 5}},
                               {6000, {.gold = 300}, {.diamonds = 5, .props = {{Item::ticket, 1}}}},
                               {10000, {.gold = 500}, {.diamonds = 10, .props = {{Item::reviveCard, 1}}}},
                               {20000, {.gold = 800}, {.diamonds = 20, .props = {{Item::reviveCard, 2}}}}}};
    static const Kind survival{"survival",
                               "gold",
                               {{500, {.gold = 100}, {.diamonds = 2}},
                                {1500, {.gold = 200}, {.diamonds = 5}},
                                {3000, {.gold = 300}, {.diamonds = 5, .props = {{Item::ticket, 1}}}},
                                {6000, {.gold = 500}, {.diamonds = 10, .props = {{Item::reviveCard, 1}}}}}};
    return total == DayTotal::endlessLength ? endless : survival;
}

ordered& todayOf(Call& call, const Kind& kind) {
    ordered& day = call.account["dayTotals"][kind.record];
    const int64_t today = gameDay(call.server.now());
    if (numberOf(day, "day") != today)
        day = {{"day", today}, {"total", 0}, {"plain", ordered::array()}, {"forAd", ordered::array()}};
    return day;
}

bool taken(const ordered& day, const char* way, const Tier& tier) {
    return std::ranges::find(day[way], ordered(tier.total)) != day[way].end();
}

ordered list(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    const ordered& day = todayOf(call, kind);
    ordered rows = ordered::array();
    for (const Tier& tier : kind.tiers) {
        ordered props = ordered::array();
        for (const Prop& prop : tier.forAd.props) props.push_back({{"id", prop.id}, {"num", prop.num}});
        rows.push_back({{"num", tier.total},
                        {"status", numberOf(day, "total") >= tier.total ? 1 : 0},
                        {"commonGet", taken(day, "plain", tier) ? 1 : 0},
                        {"adGet", taken(day, "forAd", tier) ? 1 : 0},
                        {kind.gold, tier.plain.gold},
                        {"diamonds", tier.forAd.diamonds},
                        {"prop", props}});
    }
    return ok({{"today_total", numberOf(day, "total")}, {"list", rows}});
}

ordered claim(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    ordered& day = todayOf(call, kind);
    const bool ad = numberOf(call.params, "type") == 1;
    const char* way = ad ? "forAd" : "plain";
    const auto tier = std::ranges::find(kind.tiers, numberOf(call.params, "num"), &Tier::total);
    if (tier == kind.tiers.end() || numberOf(day, "total") < tier->total)
        return refused(kNotToClaim, "还未达到领取条件");
    if (taken(day, way, *tier)) return refused(kNotToClaim, "奖励已领取");
    day[way].push_back(tier->total);
    Goods goods = ad ? tier->forAd : tier->plain;
    goods.gold = tier->plain.gold;
    ordered won = reward(call, goods);
    won[kind.gold] = goods.gold;
    return ok(won);
}

// --- The event: five waves of five rewards, one wave for each day of login.
constexpr int kWaves = 5, kInWave = 5, kStep = 2000, kChest = 44001;

struct Prize {
    int item;
    int64_t num;
    int adverts;
};
Prize prizeOf(int id) {  // ids count from 1
    const int wave = (id - 1) / kInWave + 1;
    const Prize prizes[kInWave] = {{Item::gold, 200 * wave, 0},
                                   {Item::ticket, 1, 0},
                                   {Item::diamonds, 5 * wave, 1},
                                   {Item::reviveCard, wave, 0},
                                   {kChest, 1, 2}};
    return prizes[(id - 1) % kInWave];
}

ordered& eventOf(Call& call) {
    ordered& event = call.account["lengthEvent"];
    const int64_t today = gameDay(call.server.now());
    if (numberOf(event, "day") != today) {
        event["day"] = today;
        event["days"] = numberOf(event, "days") + 1;
    }
    return event;
}

bool reached(const ordered& event, int id) { return numberOf(event, "total") >= int64_t(id) * kStep; }
bool unlocked(const ordered& event, int id) { return (id - 1) / kInWave < numberOf(event, "days"); }
bool claimed(const ordered& event, int id) { return numberOf(event["claimed"], std::to_string(id).c_str()) == 1; }
int64_t watched(const ordered& event, int id) { return numberOf(event["watched"], std::to_string(id).c_str()); }
bool mayClaim(const ordered& event, int id) {
    return id >= 1 && id <= kWaves * kInWave && reached(event, id) && unlocked(event, id) && !claimed(event, id);
}

ordered countAdvert(Call& call) {
    ordered& event = eventOf(call);
    const int id = int(numberOf(call.params, "id"));
    if (!mayClaim(event, id)) return refused(kNotToClaim, "还未达到领取条件");
    event["watched"][std::to_string(id)] = watched(event, id) + 1;
    return ok({{"num", watched(event, id)}});
}

ordered claimPrize(Call& call) {
    ordered& event = eventOf(call);
    const int id = int(numberOf(call.params, "id"));
    if (!mayClaim(event, id)) return refused(kNotToClaim, claimed(event, id) ? "奖励已领取" : "还未达到领取条件");
    const Prize prize = prizeOf(id);
    if (watched(event, id) < prize.adverts && vipSeconds(call.account, call.server.now()) == 0)
        return refused(kNotToClaim, "请先看完视频");
    event["claimed"][std::to_string(id)] = 1;
    return ok(reward(call, {.props = {{prize.item, prize.num}}}));
}

Feature lengthRewards("lengthRewards", [](Replies& on) {
    on.newAccount([](ordered& account) {
        account["dayTotals"] = ordered::object();
        account["lengthEvent"] = {
            {"day", 0}, {"days", 0}, {"total", 0}, {"watched", ordered::object()}, {"claimed", ordered::object()}};
    });
    on.link("length_act_video", countAdvert);
    on.link("length_act_reward", claimPrize);
    on.link("endless_daily_list139", [](Call& call) { return list(call, DayTotal::endlessLength); });
    on.link("endless_daily_reward139", [](Call& call) { return claim(call, DayTotal::endlessLength); });
    on.link("survive_daily_list", [](Call& call) { return list(call, DayTotal::survivalScore); });
    on.link("survive_daily_reward", [](Call& call) { return claim(call, DayTotal::survivalScore); });
});
}  // namespace

void addToDay(Call& call, DayTotal kind, int64_t amount) {
    ordered& day = todayOf(call, kindOf(kind));
    day["total"] = numberOf(day, "total") + std::max<int64_t>(0, amount);
}

bool paysToday(Call& call, DayTotal total) {
    const Kind& kind = kindOf(total);
    const ordered& day = todayOf(call, kind);
    return std::ranges::any_of(kind.tiers, [&](const Tier& tier) {
        return numberOf(day, "total") >= tier.total && !(taken(day, "plain", tier) && taken(day, "forAd", tier));
    });
}

ordered lengthEvent(Call& call) {
    const ordered& event = eventOf(call);
    ordered waves = ordered::array();
    bool open = false;
    for (int wave = 0; wave < kWaves; ++wave) {
        ordered list = ordered::array();
        for (int id = wave * kInWave + 1; id <= (wave + 1) * kInWave; ++id) {
            const Prize prize = prizeOf(id);
            open |= !claimed(event, id);
            list.push_back({{"id", id},
                            {"propId", prize.item},
                            {"num", prize.num},
                            {"length", id * kStep},
                            {"status", claimed(event, id)   ? 2
                                       : reached(event, id) ? 1
                                                            : 0},
                            {"adNeed", prize.adverts},
                            {"adNum", watched(event, id)}});
        }
        waves.push_back({{"day", wave + 1}, {"list", list}});
    }
    return {{"status", open ? 1 : 0}, {"loginDays", numberOf(event, "days")}, {"rewards", waves}};
}

bool addToLengthEvent(Call& call, int64_t length) {
    ordered& event = eventOf(call);
    const int64_t before = numberOf(event, "total"), now = before + std::max<int64_t>(0, length);
    event["total"] = now;
    const int64_t last = std::min<int64_t>(now / kStep, kWaves * kInWave);
    return last > before / kStep && unlocked(event, int(last));
}
