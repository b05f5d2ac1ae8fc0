// The divination house. A run costs coins or an ad. It climbs up to thirty levels, and on each level a card grants
// medals, more of them on higher levels. If the card is the imp, the run ends and its medals are lost, unless the
// player watches an ad to continue. After that, the imp comes more often. A player who stops in time keeps the medals.
// Every fifth level is a full moon, which grants twice as many medals and has no imp. Players exchange the medals for
// prizes.

#include <algorithm>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
constexpr int kNotPossible = 1, kOver = 2;
constexpr int kCoin = 45005, kFirstMedal = 45006, kMedals = 3;  // kinds of medals, with ids from `kFirstMedal` on
constexpr int kLevels = 30;
constexpr int kLevelsPerBand = 10;  // levels of a band have the same chances
constexpr int kFullMoonInterval = 5;
constexpr int kSafeLevels = 2;  // the first levels, which have no imp

const Json& rules(const char* path) { return Economy::at("divination").at(path); }
int64_t amount(const char* path) { return rules(path).integer(); }

RewardState statusOf(const Json& today, const Json& task) {
    return rewardState(today["claimed"].contains(task["id"]),
                       today[task["counts"].text()].integer() >= task["need"].integer());
}

// Returns the player's record of the day. Before a new day, sends the rewards of finished tasks by mail.
Json& todayOf(Call& call) {
    Json& house = call.account.ensure("divination");
    if (house["today"]["day"] != gameDay(call.server.now())) {
        Goods unclaimed;
        for (const Json& task : rules("tasks"))
            if (statusOf(house["today"], task) == claimable) unclaimed += {.props = {{kCoin, task["coins"].integer()}}};
        // players who haven't unlocked the house get no mail about it
        if (isUnlocked(call.account, FunctionId::divination)) sendUnclaimed(call, "占卜屋", unclaimed);
    }
    return todaysRecord(house, call.server.now());
}

int64_t runsLeft(Call& call) { return std::max<int64_t>(0, amount("runsADay") - todayOf(call)["runs"].integer()); }
int64_t adsLeft(Call& call) { return std::max<int64_t>(0, amount("advertsADay") - todayOf(call)["adverts"].integer()); }

// Returns true for a run that is still at its first card. Its first reply may have got lost, so the player can begin it
// again without paying.
bool isAtFirstCard(const Json& run) { return run["level"].integer() == 1; }

// --- The house

// Returns the kind of medals that an exchange takes.
int medalOf(int exchangeId) {
    if (exchangeId <= 2) return kFirstMedal;
    return exchangeId <= 5 ? kFirstMedal + 2 : kFirstMedal + 1;
}

bool isOwned(Call& call, const Json& prize) { return !isOfUse(call.account, rewardIn(prize["goods"].text())[0].id); }

Json page(Call& call) {
    const int64_t now = call.server.now();
    // A run that is still at its first card can begin again for free. So its price is shown as not paid yet, unless the
    // player is in this run now (`run`).
    const Json& run = call.account["divination"]["run"];
    const bool canRestart = isAtFirstCard(run) && run["id"] != call.params["run"], isForAd = run["advert"].flag();
    Json props = Json::list(), exchange = Json::list();
    for (int id = kCoin; id <= kCoin + kMedals; ++id)
        props.push(
            {{"id", id},
             {"num", propCount(call.account, id) + (id == kCoin && canRestart && !isForAd ? amount("coins") : 0)}});
    for (const Json& row : rules("exchange")) {
        const int id = int(exchange.size()) + 1;
        exchange.push({{"id", id},
                       {"name", row["name"]},
                       {"open", 1},
                       {"own", int(isOwned(call, row))},
                       {"need", row["need"]},
                       {"owned", propCount(call.account, medalOf(id))}});
    }
    const int64_t runs = runsLeft(call) + canRestart;
    return ok({{"surTimes", runs},
               {"advSurTimes", std::min(runs, adsLeft(call) + (canRestart && isForAd))},
               {"prop", props},
               {"start_date", firstDayOf(Period::month, now, "%-m月%-d日")},
               {"end_date", lastDayOf(Period::month, now, "%-m月%-d日")},
               {"exchange", exchange}});
}

// --- Runs

bool isFullMoon(int level) { return level % kFullMoonInterval == 0; }

Goods wonIn(const Json& run) {
    Goods goods;
    for (const Json& prize : run["won"]) goods.props.push_back({int(prize["id"].integer()), prize["num"].integer()});
    return goods;
}

// Grants the medals of a run, once. The last level grants them at once, and `finish` then only lists them.
void payRun(Call& call, Json& run) {
    if (run["paid"].flag()) return;
    run.set("paid", true);
    reward(call.account, call.server.now(), wonIn(run));
}
Json finish(Call& call) {
    Json& house = call.account.ensure("divination");
    payRun(call, house.ensure("run"));
    const Json won = house["run"]["won"];
    house.erase("run");
    return won;
}

// Pays a run that the player left without collecting its medals, unless the imp ended it.
void finishAbandoned(Call& call) {
    const Json& run = call.account["divination"]["run"];
    if (run.exists() && !run["imp"].flag()) finish(call);
}

void drawCard(Call& call, Json& run) {
    const int level = int(run["level"].integer()), band = (level - 1) / kLevelsPerBand;
    auto pick = [&](const char* question, int count) {
        return Resident{}.pick(call.accid + question + std::to_string(level) + "," + std::to_string(call.server.now()),
                               count);
    };
    if (run["imp"].flag()) run.addTo("chased", 1);
    const int64_t impPercent = rules("impPercent")[band].integer() + run["chased"].integer() * amount("impAgain");
    run.set("imp", level > kSafeLevels && !isFullMoon(level) && pick("imp", 100) < impPercent);
    if (run["imp"].flag()) return;
    const int medal = pick("medal", kMedals);
    const int64_t num = rules("medals")[band][medal].integer() * (isFullMoon(level) ? 2 : 1);
    run.set("last", {{"id", kFirstMedal + medal}, {"num", num}});
    if (Json* existing = run.ensure("won").find("id", kFirstMedal + medal)) existing->addTo("num", num);
    else run.ensure("won").push(run["last"]);
}

// Begins a run, or begins one again that is still at its first card. Returns "" or the reason for a refusal.
std::string begin(Call& call) {
    const bool isForAd = call.params["isVideo"].integer() == 1;
    if (Json& house = call.account.ensure("divination"); isAtFirstCard(house["run"])) {
        // The new id ends all requests for the run under its old one.
        house.ensure("run").set("id", house.addTo("runs", 1)["runs"]);
        return {};
    }
    if (runsLeft(call) <= 0 || (isForAd && adsLeft(call) <= 0)) return "今日次数已用完";
    if (!isForAd)
        if (std::string reason = charge(call.account, {.props = {{kCoin, amount("coins")}}}); !reason.empty())
            return "占卜币不足";
    finishAbandoned(call);
    todayOf(call).addTo("runs", 1).addTo("adverts", isForAd);
    Json& house = call.account.ensure("divination");
    house.addTo("runs", 1);
    house.set("run", {{"id", house["runs"]}, {"level", 0}, {"advert", isForAd}, {"won", Json::list()}});
    return {};
}

Json draw(Call& call) {
    const int64_t id = call.params["divinationId"].integer();
    if (id == 0) {
        if (std::string reason = begin(call); !reason.empty()) return refused(kNotPossible, reason);
    } else if (const Json& run = call.account["divination"]["run"]; run["id"] != id || run["paid"].flag()) {
        return refused(kOver, "这一局已经结束了");
    }
    Json& run = call.account.ensure("divination").ensure("run");
    if (id != 0 || run["level"].integer() == 0) {
        run.addTo("level", 1);
        drawCard(call, run);
    }
    const Json card = run;
    Json answer{{"divinationId", card["id"]},
                {"divinationTimes", card["level"]},
                {"isDevilCard", card["imp"]},
                {"totalReward", card["won"]}};
    if (!card["imp"].flag()) answer.set("rewardId", card["last"]["id"]).set("rewardNum", card["last"]["num"]);
    if (card["level"].integer() >= kLevels) payRun(call, run);
    return ok(answer);
}

Json collect(Call& call) {
    const Json& run = call.account["divination"]["run"];
    if (!run.exists() || !call.isUpToDate("divinationId", run["id"])) return refused(kOver, "这一局已经结束了");
    return ok({{"totalReward", finish(call)}});
}

// --- Daily tasks, and the exchange of medals for prizes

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
        if (status != claimable) return refused(kNotPossible, status == claimed ? "奖励已领取" : "任务还没完成");
        todayOf(call).ensure("claimed").push(task["id"]);
        reward(call.account, call.server.now(), {.props = {{kCoin, task["coins"].integer()}}});
        return ok({{"divinationCoin", task["coins"]}});
    }
    return refused(kNotPossible, "没有这个任务");
}

Json exchange(Call& call) {
    const int id = call.number("exchangeId");
    const Json& row = rules("exchange")[id - 1];
    if (id < 1 || !row.exists()) return refused(kOver, "该奖励本时段已兑换结束");
    if (isOwned(call, row)) return refused(kOver, "已经拥有啦");
    if (!charge(call.account, {.props = {{medalOf(id), row["need"].integer()}}}).empty())
        return refused(kNotPossible, itemName(medalOf(id)) + "不足");
    return ok(grantPrizes(call, rewardIn(row["goods"].text())));
}

void countForTasks(Call& call, const MatchResult& match) {
    Json& today = todayOf(call);
    if (match.mode == arena::endless) {
        today.addTo("endless", 1).addTo("kills", match.kills);
        today.set("length", std::max(today["length"].integer(), match.length));
    } else if (match.mode == arena::team) {
        today.addTo("teams", 1);
    }
}

// The poster comes once a month.
int64_t monthOf(Call& call) { return periodAt(Period::month, call.server.now()); }
const Poster poster("divination", FunctionId::divination,
                    [](Call& call) { return call.account["divination"]["poster"].integer() != monthOf(call); });

Json hallEntry(Call& call) {
    const int64_t month = monthOf(call);
    Json& house = call.account.ensure("divination");
    const bool due = poster.shouldPopUp(call);
    if (due) house.set("poster", month);
    bool hasDotWithoutAd = propCount(call.account, kCoin) >= amount("coins");
    for (const Json& task : rules("tasks")) hasDotWithoutAd |= statusOf(todayOf(call), task) == claimable;
    return Json{{"stage", month % 12 + 1},
                {"tips", hasDotWithoutAd || (runsLeft(call) > 0 && adsLeft(call) > 0)},
                {"forAdvert", !hasDotWithoutAd},
                {"popup", due ? 0 : 1}};
}

Feature divination("divination", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("divination", {{"runs", 0}}); });
    on.link("divination_page", page);
    on.link("divination_draw", draw);
    on.link("divination_reward", collect);
    on.link("divination_task", tasks);
    on.link("divination_task_reward", claimTask);
    on.link("divination_exchange", exchange);
    on.periodEnd([](Call& call) { todayOf(call); });
    on.match(countForTasks);
    on.hall("divinationAct", hallEntry);
});
}  // namespace
