// The limited-time event. Players get its coins for days of login and for daily tasks, and exchange them for goods.
// Coins that are left at its end become gold.

#include <algorithm>

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/Products.h"

namespace {
// Runs an event whose progress is one record for each player, kept by `event`. The handlers of
// links and matches reach it through `todayOf`, which moves finished but unclaimed tasks to
// `waiting` when the day changes and then starts the day's counters anew. Matches raise those
// counters, and the claiming handlers compare the record with the rules and mark a reward as taken
// before they pay it. Coins are kept in the wallet, not in the record, until an exchange spends
// them or `settle` turns the rest into gold.
constexpr int kRefused = 1;
constexpr int kCycleWeeks = 8;  // the calendar's cycle, which has two rounds of this event
const std::string kCoin = "雪花币";

const Json& rules(const char* field) { return Economy::at("activities.limited")[field]; }

// Leaves out `coins`: in the exchange they are the price, and the sign-in list shows them in a
// separate field.
Json rewardOf(const Json& row) { return contentOf(goodsIn(row["goods"].text())); }
Goods rewardWithCoins(const Json& row) {
    Goods goods = goodsIn(row["goods"].text());
    goods.coin = row["coins"].integer();
    return goods;
}

// Returns the ids of all tasks that are finished and unclaimed, from the record's last day and from earlier ones
// (`waiting`).
Json finishedTasks(const Json& record) {
    // Works on a copy, so the record stays unchanged. A task that waits from an earlier day and
    // was finished again is listed twice, and `settle` pays both entries.
    Json waiting = record["waiting"].isList() ? record["waiting"] : Json::list();
    int64_t id = 0;
    for (const Json& task : rules("tasks")) {
        // `++id` is in the first operand, so it runs for each task even when the rest is skipped.
        // Ids are places in the rules, counted from 1. Records store them, so moving a row changes
        // what a stored id means.
        const bool isFinished = !record["done"].contains(++id) &&
                                record["tasks"][task["counts"].text()].integer() >= task["times"].integer();
        if (isFinished) waiting.push(id);
    }
    return waiting;
}

// Pays unclaimed tasks, and exchanges the coins that are left for gold. Sends both by mail.
void settle(Call& call, const Json& record) {
    // The wallet's coins are read before it is emptied below. At a rate of 10, a wallet of 30
    // coins adds 300 gold to the gold from the tasks.
    Goods goods{.coin = call.account["wallet"]["coin"].integer()};
    for (const Json& id : finishedTasks(record)) goods += rewardWithCoins(rules("tasks")[int(id.integer()) - 1]);
    call.account.ensure("wallet").set("coin", 0);
    goods.gold += goods.coin * Economy::amount("activities.limited.goldForCoin");
    if (goods.gold || !goods.props.empty())
        sendMail(call, "活动币换金币", "活动已结束，剩下的" + kCoin + "已换成金币。", goods);
}

// Declared early, because `event` needs these two functions and their bodies use `event`.
Json dots(Call& call);
bool isPersonalRound(Call& call);
const CentreEvent event({.type = 1,
                         .title = "雪夜集市",
                         .place = 10,
                         .extraFields =
                             [](Call&) {
                                 return Json{{"coinName", kCoin}, {"coinPicture", "{host}/coin/2.png"}};
                             },
                         .dots = dots,
                         .isPersonal = isPersonalRound,
                         .settle = settle});

// Returns true in every second round. The centre doesn't list the event then. The game gets its entry at login.
bool isPersonalRound(Call& call) {
    // The remainder decides: an id of 18 leaves 2, so the centre lists the round, while 21 leaves
    // 5, so the round is personal. An account with `allEvents` has no personal rounds.
    return !call.account["allEvents"].flag() && event.id(call.server.now()) % kCycleWeeks >= kCycleWeeks / 2;
}
Json personalEntry(Call& call) {
    if (!event.isRunning(call) || !isPersonalRound(call)) return Json{{"switch", false}};
    Json entry = event.entry(call);
    return entry.set("actId", entry["activity_id"]).set("cycleId", 1);
}

// Returns the player's record. The first call of a day counts as signing in and brings new tasks.
Json& todayOf(Call& call) {
    Json& record = event.playerRecord(call);
    const int64_t day = gameDay(call.server.now());
    // `waiting` must be set first, since it is worked out from `tasks` and `done`, which are
    // emptied afterwards. `signed` rises by 1 however many days were missed, so the days needn't
    // be consecutive. A finished match or a check of the red dots also gets here, and so counts as
    // signing in.
    if (record["day"].integer() != day)
        record.set("waiting", finishedTasks(record))
            .set("day", day)
            .addTo("signed", 1)
            .set("tasks", Json::object())
            .set("done", Json::list());
    return record;
}

// --- Exchange of coins

Json exchangeOffers(Call& call) {
    const Json& record = todayOf(call);
    Json list = Json::list();
    int64_t id = 0;
    for (const Json& row : rules("exchange"))
        list.push({{"id", ++id},
                   {"needCoin", row["coins"]},
                   {"limit", row["limit"]},
                   {"hadGet", record["swapped"][std::to_string(id)].integer()},
                   {"reward", rewardOf(row)}});
    return ok({{"title", "攒下" + kCoin + "，来集市换走心仪的好礼吧！"},
               {"coin", call.account["wallet"]["coin"].integer()},
               {"list", list}});
}

Json exchange(Call& call) {
    const int id = call.number("exchangeId");
    const Json& row = rules("exchange")[id - 1];
    const std::string key = std::to_string(id);
    if (id < 1 || !row.exists()) return refused(kRefused, "商品不存在");
    // A new day doesn't clear `swapped`, so the limit covers the whole life of the record.
    if (todayOf(call)["swapped"][key].integer() >= row["limit"].integer()) return refused(kRefused, "已达上限");
    // Must come before `charge`, whose result isn't read here.
    if (call.account["wallet"]["coin"].integer() < row["coins"].integer()) return refused(kRefused, kCoin + "不足");
    charge(call.account, {.coin = row["coins"].integer()});
    todayOf(call).ensure("swapped").addTo(key, 1);
    return ok(reward(call, goodsIn(row["goods"].text())));
}

// --- Rewards for signing in

RewardState stateOf(const Json& record, const Json& row) {
    const int64_t days = row["days"].integer();
    // `rungs` holds the `days` of claimed rows, not their places, so no two rows may have the same
    // `days`. A reward that was reached stays claimable on later days.
    return rewardState(record["rungs"].contains(days), record["signed"].integer() >= days);
}

Json signInRewards(Call& call) {
    const Json& record = todayOf(call);
    Json list = Json::list();
    // Progress stops at the goal: 9 days are shown as 7 for a reward that needs 7.
    for (const Json& row : rules("sign"))
        list.push({{"coin", row["coins"]},
                   {"sign", std::min(record["signed"].integer(), row["days"].integer())},
                   {"need", row["days"]},
                   {"state", int(stateOf(record, row))},
                   {"reward", rewardOf(row)}});
    return ok({{"title", "每天来一次，登录天数越多，礼物越大！"}, {"list", list}});
}

Json claimSignInReward(Call& call) {
    const Json& rows = rules("sign");
    const auto row = std::ranges::find_if(
        rows, [&](const Json& candidate) { return candidate["days"].integer() == call.params["signDay"].integer(); });
    if (row == rows.end() || stateOf(todayOf(call), *row) != claimable) return refused(kRefused, "现在还不能领取");
    todayOf(call).ensure("rungs").push((*row)["days"].integer());
    return ok(reward(call, rewardWithCoins(*row)));
}

// --- Tasks

// An unclaimed task of an earlier day is claimed first. Today's progress is kept meanwhile.
RewardState taskState(const Json& record, int64_t id, const Json& task) {
    if (record["waiting"].contains(id)) return claimable;
    return rewardState(record["done"].contains(id),
                       record["tasks"][task["counts"].text()].integer() >= task["times"].integer());
}

Json tasks(Call& call) {
    const Json& record = todayOf(call);
    Json list = Json::list();
    int64_t id = 0;
    // A task waiting from an earlier day is shown with full progress, even if today's counter is
    // at 0, to fit its claimable state.
    for (const Json& task : rules("tasks")) {
        ++id;
        list.push({{"id", id},
                   {"coin", task["coins"]},
                   {"content", task["text"]},
                   {"times", task["times"]},
                   {"complete",
                    record["waiting"].contains(id)
                        ? task["times"]
                        : Json(std::min(record["tasks"][task["counts"].text()].integer(), task["times"].integer()))},
                   {"type", task["leadsTo"]},
                   {"state", int(taskState(record, id, task))}});
    }
    return ok({{"title", "任务每天更新，做完就能拿" + kCoin + "！"}, {"list", list}});
}

Json claimTask(Call& call) {
    const int id = call.number("taskId");
    const Json& task = rules("tasks")[id - 1];
    if (id < 1 || !task.exists() || taskState(todayOf(call), id, task) != claimable)
        return refused(kRefused, "现在还不能领取");
    Json& earlierTasks = todayOf(call).ensure("waiting");
    // Removes a single entry. If task 2 was finished yesterday and again today, the first claim
    // uses up yesterday's entry, and the second adds 2 to `done`, which blocks further claims
    // until the next day.
    if (const auto found = std::ranges::find(earlierTasks, Json(id)); found != earlierTasks.end())
        earlierTasks.erase(&*found);
    else todayOf(call).ensure("done").push(id);
    return ok(reward(call, rewardWithCoins(task)));
}

Json dots(Call& call) {
    const Json& record = todayOf(call);
    // Counts along with the rows that `any_of` visits in order, because `taskState` needs each
    // task's id.
    int64_t id = 0;
    const bool hasSignInReward = std::ranges::any_of(rules("sign"),
                                                     [&](const Json&row) { return stateOf(record, row) == claimable; }),
               hasTaskReward = std::ranges::any_of(
                   rules("tasks"), [&](const Json&row) { return taskState(record, ++id, row) == claimable; });
    return Json::list({false, hasSignInReward, hasTaskReward});
}

Feature feature("limitedEvent", [](Handlers& on) {
    const std::pair<const char*, Json (*)(Call&)> links[] = {{"exchange", exchangeOffers},
                                                             {"exchange_get", exchange},
                                                             {"sign", signInRewards},
                                                             {"sign_get", claimSignInReward},
                                                             {"task", tasks},
                                                             {"task_get", claimTask}};
    // The game adds "2" to the links' names while the centre lists the event.
    for (const auto& [name, answer] : links)
        for (const char* suffix : {"", "2"}) event.link(on, std::string("activityzx_") + name + suffix, answer);
    on.userInfo("carnivalSeason", personalEntry);
    // The event may begin while the player is in the hall.
    on.hall("carnivalSeason", personalEntry);
    on.match([](Call& call, const MatchResult& match) {
        // `todayOf` comes first, so a match after the change of day counts for the new day. Tasks
        // name one of these counters in `counts`; a task with another name there wouldn't advance.
        Json& counts = todayOf(call).ensure("tasks");
        for (const char* counter : {"matches", "length", "kills"}) counts.addTo(counter, match.valueOf(counter));
    });
});
}  // namespace
