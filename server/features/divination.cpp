// The divination house: a run costs coins or an advert and climbs a ladder of thirty levels, on each of which a card brings
// medals, more of them the higher it stands. The imp ends the run, and with it goes what it had won, unless the player goes on
// for an advert; then it comes the more often. Who leaves in time keeps it. Each fifth level is a full moon: twice as much, and
// no imp. Each kind of medal buys prizes of its own.

#include <algorithm>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
constexpr int kNone = 1, kOver = 2;
constexpr int kCoin = 45005, kFirstMedal = 45006, kMedals = 3;
constexpr int kLevels = 30, kBand = 10, kFullMoon = 5, kSafeLevels = 2;
constexpr const char* kDivinationFunction = "19";  // of the functions

const Json& rules(const char* what) { return Economy::at("divination").at(what); }
int64_t amount(const char* what) { return rules(what).integer(); }

RewardState statusOf(const Json& today, const Json& task) {
    return rewardState(today["claimed"].contains(task["id"]),
                       today[task["counts"].text()].integer() >= task["need"].integer());
}

// To who doesn't know the house yet, no letter speaks of it.
bool isOpen(const Json& account) {
    const Json& lock = account["locks"][kDivinationFunction];  // an account without locks has all open
    return !lock.exists() || lock.integer() > 0;
}

Json& todayOf(Call& call) {
    Json& house = call.account.ensure("divination");
    if (house["today"]["day"] != gameDay(call.server.now())) {
        Goods left;
        for (const Json& task : rules("tasks"))
            if (statusOf(house["today"], task) == claimable) left += {.props = {{kCoin, task["coins"].integer()}}};
        if (isOpen(call.account)) sendUnclaimed(call, "占卜屋", left);
    }
    return todaysRecord(house, call.server.now());
}
const OnPeriodEnd day([](Call& call) { todayOf(call); });

int64_t runsLeft(Call& call) { return std::max<int64_t>(0, amount("runsADay") - todayOf(call)["runs"].integer()); }
int64_t advertsLeft(Call& call) {
    return std::max<int64_t>(0, amount("advertsADay") - todayOf(call)["adverts"].integer());
}

// A run that still stands at its first card: nobody may have heard that it had begun, and it begins once more for nothing.
bool isAtFirstCard(const Json& run) { return run["level"].integer() == 1; }

// --- The house

int medalOf(int exchange) { return kFirstMedal + (exchange <= 2 ? 0 : exchange <= 5 ? 2 : 1); }

bool isOwned(Call& call, const Json& prize) { return !isOfUse(call.account, rewardIn(prize["goods"].text())[0].id); }

Json page(Call& call) {
    const int64_t now = call.server.now();
    // What such a run has cost is told as the player's, save to who is playing it.
    const Json& run = call.account["divination"]["run"];
    const bool again = isAtFirstCard(run) && run["id"] != call.params["run"], advert = run["advert"].flag();
    Json props = Json::list(), exchange = Json::list();
    for (int id = kCoin; id <= kCoin + kMedals; ++id)
        props.push({{"id", id},
                    {"num", propCount(call.account, id) + (id == kCoin && again && !advert ? amount("coins") : 0)}});
    for (const Json& row : rules("exchange")) {
        const int id = int(exchange.size()) + 1;
        exchange.push({{"id", id},
                       {"name", row["name"]},
                       {"open", 1},
                       {"own", int(isOwned(call, row))},
                       {"need", row["need"]},
                       {"owned", propCount(call.account, medalOf(id))}});
    }
    const int64_t runs = runsLeft(call) + again;
    return ok({{"surTimes", runs},
               {"advSurTimes", std::min(runs, advertsLeft(call) + (again && advert))},
               {"prop", props},
               {"start_date", firstDayOf(Period::month, now, "%-m月%-d日")},
               {"end_date", lastDayOf(Period::month, now, "%-m月%-d日")},
               {"exchange", exchange}});
}

// --- A run

bool isFullMoon(int level) { return level % kFullMoon == 0; }

Goods wonIn(const Json& run) {
    Goods goods;
    for (const Json& prize : run["won"]) goods.props.push_back({int(prize["id"].integer()), prize["num"].integer()});
    return goods;
}

// Hands over what it has brought, once. The last level does so by itself; who leaves after it is told once more.
void payRun(Call& call, Json& run) {
    if (run["paid"].flag()) return;
    run.set("paid", true);
    reward(call, wonIn(run));
}
Json finish(Call& call) {
    Json& house = call.account.ensure("divination");
    payRun(call, house.ensure("run"));
    const Json won = house["run"]["won"];
    house.erase("run");
    return won;
}

// A run that was not ended properly pays all the same, but for one that the imp stopped.
void finishOld(Call& call) {
    const Json& run = call.account["divination"]["run"];
    if (run.exists() && !run["imp"].flag()) finish(call);
}

void drawCard(Call& call, Json& run) {
    const int level = int(run["level"].integer()), band = (level - 1) / kBand;
    auto dice = [&](const char* what, int of) {
        return Resident{}.pick(call.accid + what + std::to_string(level) + "," + std::to_string(call.server.now()), of);
    };
    if (run["imp"].flag()) run.addTo("chased", 1);
    const int64_t often = rules("impPercent")[band].integer() + run["chased"].integer() * amount("impAgain");
    run.set("imp", level > kSafeLevels && !isFullMoon(level) && dice("imp", 100) < often);
    if (run["imp"].flag()) return;
    const int medal = dice("medal", kMedals);
    const int64_t num = rules("medals")[band][medal].integer() * (isFullMoon(level) ? 2 : 1);
    run.set("last", {{"id", kFirstMedal + medal}, {"num", num}});
    if (Json* known = run.ensure("won").find("id", kFirstMedal + medal)) known->addTo("num", num);
    else run.ensure("won").push(run["last"]);
}

// "" when a run has been paid, else why not.
std::string begin(Call& call) {
    const bool advert = call.params["isVideo"].integer() == 1;
    if (Json& house = call.account.ensure("divination"); isAtFirstCard(house["run"])) {
        house.ensure("run").set("id",
                                house.addTo("runs", 1)["runs"]);  // what is still asked about the other one is over
        return {};
    }
    if (runsLeft(call) <= 0 || (advert && advertsLeft(call) <= 0)) return "今日次数已用完";
    if (!advert)
        if (std::string why = charge(call.account, {.props = {{kCoin, amount("coins")}}}); !why.empty())
            return "占卜币不足";
    finishOld(call);
    todayOf(call).addTo("runs", 1).addTo("adverts", advert);
    Json& house = call.account.ensure("divination");
    house.addTo("runs", 1);
    house.set("run", {{"id", house["runs"]}, {"level", 0}, {"advert", advert}, {"won", Json::list()}});
    return {};
}

Json draw(Call& call) {
    const int64_t id = call.params["divinationId"].integer();
    if (id == 0) {
        if (std::string why = begin(call); !why.empty()) return refused(kNone, why);
    } else if (const Json& run = call.account["divination"]["run"]; run["id"] != id || run["paid"].flag()) {
        return refused(kOver, "这一局已经结束了");
    }
    Json& run = call.account.ensure("divination").ensure("run");
    if (id != 0 || run["level"].integer() == 0) {
        run.addTo("level", 1);
        drawCard(call, run);
    }
    const Json told = run;
    Json answer{{"divinationId", told["id"]},
                {"divinationTimes", told["level"]},
                {"isDevilCard", told["imp"]},
                {"totalReward", told["won"]}};
    if (!told["imp"].flag()) answer.set("rewardId", told["last"]["id"]).set("rewardNum", told["last"]["num"]);
    if (told["level"].integer() >= kLevels) payRun(call, run);
    return ok(answer);
}

Json collect(Call& call) {
    const Json& run = call.account["divination"]["run"];
    if (!run.exists() || !call.isUpToDate("divinationId", run["id"])) return refused(kOver, "这一局已经结束了");
    return ok({{"totalReward", finish(call)}});
}

// --- Its tasks, anew each day, and what the medals buy

Json tasks(Call& call) {
    Json list = Json::list();
    for (const Json& task : rules("tasks"))
        list.push({{"id", task["id"]},
                   {"name", task["text"]},
                   {"divinationCoin", task["coins"]},
                   {"complete", todayOf(call)[task["counts"].text()].integer()},
                   {"need", task["need"]},
                   {"state", int(statusOf(todayOf(call), task))}});
    return ok({{"list", list}});
}

Json claimTask(Call& call) {
    for (const Json& task : rules("tasks")) {
        if (task["id"].integer() != call.params["taskId"].integer()) continue;
        const RewardState status = statusOf(todayOf(call), task);
        if (status != claimable) return refused(kNone, status == claimed ? "奖励已领取" : "任务还没完成");
        todayOf(call).ensure("claimed").push(task["id"]);
        reward(call, {.props = {{kCoin, task["coins"].integer()}}});
        return ok({{"divinationCoin", task["coins"]}});
    }
    return refused(kNone, "没有这个任务");
}

Json exchange(Call& call) {
    const int id = call.number("exchangeId");
    const Json& row = rules("exchange")[id - 1];
    if (id < 1 || !row.exists()) return refused(kOver, "该奖励本时段已兑换结束");
    if (isOwned(call, row)) return refused(kOver, "已经拥有啦");
    if (!charge(call.account, {.props = {{medalOf(id), row["need"].integer()}}}).empty())
        return refused(kNone, itemName(medalOf(id)) + "不足");
    return ok(grantPrizes(call, rewardIn(row["goods"].text())));
}

OnMatch played([](Call& call, const MatchResult& match) {
    Json& today = todayOf(call);
    if (match.mode == arena::endless) {
        today.addTo("endless", 1).addTo("kills", match.kills);
        today.set("length", std::max(today["length"].integer(), match.length));
    } else if (match.mode == arena::team) {
        today.addTo("teams", 1);
    }
});

// It comes once a month.
int64_t monthOf(Call& call) { return periodAt(Period::month, call.server.now()); }
const Poster poster("divination", Poster::divination,
                    [](Call& call) { return call.account["divination"]["poster"].integer() != monthOf(call); });

HallPart hall("divinationAct", [](Call& call) {
    const int64_t month = monthOf(call);
    Json& house = call.account.ensure("divination");
    const bool due = poster.shouldPopUp(call);
    if (due) house.set("poster", month);
    bool tips = propCount(call.account, kCoin) >= amount("coins");
    for (const Json& task : rules("tasks")) tips |= statusOf(todayOf(call), task) == claimable;
    return Json{{"stage", month % 12 + 1},
                {"tips", tips || (runsLeft(call) > 0 && advertsLeft(call) > 0)},
                {"forAdvert", !tips},
                {"popup", due ? 0 : 1}};
});

Feature divination("divination", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("divination", {{"runs", 0}}); });
    on.link("divination_page", page);
    on.link("divination_draw", draw);
    on.link("divination_reward", collect);
    on.link("divination_task", tasks);
    on.link("divination_task_reward", claimTask);
    on.link("divination_exchange", exchange);
});
}  // namespace
