// Melee: three difficulties, each opened by a win in the one before; a win is paid, and the best time is kept.

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Revivals.h"
#include "server/Residents.h"
#include "server/World.h"

namespace {
constexpr int kNoMorePay = -6008, kUnknown = -1002;
const int64_t kPaidADay = Economy::amount("match.melee.paidADay");

struct Gear {
    int target, revivals, seconds;  // kills; the time to beat
    Resident holder;                // who has left it
    const char *tempers, *more;     // of the crowd: timid 1, greedy 2, hunters 3
};
constexpr Gear kGears[] = {{10, 5, 68, {12}, "1,30;2,70", ""},
                           {25, 6, 122, {27}, "1,10;2,60;3,30", ""},
                           {50, 6, 196, {41}, "2,40;3,60", "25,4"}};

const Gear* gearOf(const Json& number) {
    const int64_t gear = number.integer(-1);
    return gear >= 0 && gear < int64_t(std::size(kGears)) ? &kGears[gear] : nullptr;
}
const Json& rewardOf(const Json& gear) { return Economy::at("match.melee.won")[int(gear.integer())]; }
const Json& extraOf(const Json& gear) {
    return Economy::at("match.melee.advert")[int(gear.integer())];
}  // what an advert adds

int revivalsOf(Call& call) {
    const Gear* gear = gearOf(call.params["gear"]);
    return (gear ? gear : kGears)->revivals;
}
Json& matchOf(Call& call) { return call.account.put("melee").put("match"); }

// Of the rewards of a day.
int64_t takenToday(Call& call) {
    Json& melee = call.account.put("melee");
    const int64_t today = gameDay(call.server.now());
    if (melee["day"].integer() != today) melee.set("day", today).set("taken", 0);
    return melee["taken"].integer();
}

Json configuration(Call&) {
    Json rows = Json::list();
    for (const Gear& gear : kGears) {
        const int64_t number = &gear - kGears;
        rows.push({{"gear", number},
                   {"target", gear.target},
                   {"rewardLimit", kPaidADay},
                   {"reward", rewardOf(number)},
                   {"levelConfig", gear.tempers},
                   {"aiAutoAddConf", gear.more},
                   {"adExtraReward", extraOf(number)},
                   {"uiCloud", ""},
                   {"settleAd", 1}});
    }
    return ok(rows);
}

Json activity(Call& call) {
    Json rows = Json::list();
    const int64_t won = call.account["melee"]["won"].integer();
    for (const Gear& gear : kGears) {
        const int64_t number = &gear - kGears;
        const Json best = call.server.sharedRecord("melee")["best"][std::to_string(number)];
        rows.push({{"gear", number},
                   {"unlock", number <= won},
                   {"bestScore", best["seconds"].integer(gear.seconds)},
                   {"nickname", best.exists() ? best["nickname"] : Json(gear.holder.nickname())}});
    }
    return ok({{"rewardNum", takenToday(call)}, {"activityInfo", rows}});
}

Json room(Call& call) {
    Json ids = Json::list();
    for (int64_t id = 1; id <= std::clamp<int64_t>(call.params["aiNum"].integer(), 1, 60); ++id) ids.push(id);
    Json& melee = call.account.put("melee");
    const int64_t number = melee.add("rooms", 1)["rooms"].integer();
    melee.set("match", {{"roomId", number}, {"started", call.server.now()}, {"revives", 0}});
    return ok({{"roomId", number}, {"aiIds", ids}});
}

// Each match ends with this, won or lost.
Json played(Call& call) {
    Json& match = matchOf(call);
    if (match["told"] == true) return ok();
    match.set("told", true);
    const Played time = takePlayed(call, match);
    if (!time.begun()) return ok();
    countMatch(call);
    const Gear* gear = gearOf(call.params["gear"]);
    const int64_t seconds = call.params["gameTime"].integer();
    Json& melee = call.account.put("melee");
    const bool isOpen = call.params["gear"].integer() <= melee["won"].integer();
    if (!gear || !isOpen || call.params["score"].integer() < gear->target ||
        !time.allows("melee" + call.params["gear"].text(), seconds))
        return ok();
    melee.set("won", std::max(melee["won"].integer(), call.params["gear"].integer() + 1));
    Json& all = call.server.shared("melee").put("best");
    const std::string number = call.params["gear"].text();
    score(call.account, "melee" + number, speedOf(seconds), call.server.now());
    if (seconds < all[number]["seconds"].integer(gear->seconds))
        all.set(number, {{"seconds", seconds}, {"nickname", call.account["user"]["nickname"]}});
    return ok();
}

Json settle(Call& call) {
    Json& match = matchOf(call);
    if (match.has("settled")) return match["settled"];
    const Gear* gear = gearOf(call.params["gear"]);
    if (!gear || call.params["score"].integer() < gear->target || match["roomId"] != call.params["roomId"])
        return refused(kUnknown, "本局没有奖励");
    const bool paid = takenToday(call) < kPaidADay && stillPaid(call);
    Json told = paid ? reward(call, goodsIn(rewardOf(call.params["gear"]).text())) : Json::object();
    if (paid) {
        call.account.put("melee").add("taken", 1);
        addPaid(call);
    }
    told.set("gameTime", call.params["gameTime"]);
    Json answer = paid ? ok(told) : refused(kNoMorePay, "今日奖励次数已达上限");
    answer.set("data", told);
    matchOf(call).set("settled", answer).set("claimed", !paid).set("gear", call.params["gear"]);
    return answer;
}

// The same again, and some diamonds.
Json more(Call& call) {
    const Json& gear = matchOf(call)["gear"];
    Goods goods = goodsIn(rewardOf(gear).text());
    goods.diamonds = goodsIn(extraOf(gear).text()).diamonds;
    return reward(call, goods);
}

Feature melee("melee", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("melee", {{"won", 0}, {"rooms", 0}, {"match", Json::object()}}); });
    on.link("big_fight_basicConf", configuration);
    on.link("bigFight_config", [](Call&) { return ok(); });
    on.link("big_fight_activityInfo", activity);
    on.link("big_fight_roomId", room);
    on.link("big_fight_resurrection_popup", [](Call& call) { return reviveCost(revivalsOf(call), matchOf(call)); });
    on.link("big_fight_resurrection", [](Call& call) { return payRevival(call, matchOf(call), revivalsOf(call)); });
    on.link("big_fight_settleInfo", played);
    on.link("big_fight_settle", settle);
    on.link("big_fight_adSettle",
            [](Call& call) { return claimMore(call, matchOf(call), [&] { return more(call); }); });
});
}  // namespace
