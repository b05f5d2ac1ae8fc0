// Two events for themed skins. One has three ladders of rewards: for payments, for spent diamonds, and for days of
// login. The other has tasks about upgrading themed skins.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/Products.h"

namespace {
// Runs two events that share a table of rules but keep separate player records. Progress in both
// comes from counters in the account, measured with countSince against the "from" part of the
// event's record, and what was taken is listed under "claimed". Lists, dots, claims and the final
// settlement work out a reward's state anew from these two parts, so no state is stored that could
// disagree with them. At the end, claimable rewards go out by mail, except those for days of
// login.
constexpr int kNotDue = 301;

struct Ladder {
    // `counter`: the path of a number in the account. `parameter`: the request's field that says which reward is
    // claimed.
    const char *name, *counter, *listLink, *claimLink, *parameter;
    bool signsIn = false;  // such rewards must be claimed, and are never sent by mail
};
// The name of a ladder is also its key in the rules and in the record's "claimed", so a changed
// name would lose sight of claims already made.
constexpr Ladder kLadders[] = {
    {"paid", "recharge.total", "recharge_list", "recharge_reward", "amount"},
    {"spent", "spentDiamonds", "consume_list", "consume_reward", "amount"},
    {"days", "history.days", "ni_activity_sign_list", "ni_activity_sign_reward", "day", true}};

const Json& rules() { return Economy::at("themedLadders"); }
// Sends rewards by mail. Replaces the coins of the themed wheel with gold, because the wheel has ended, too.
void sendRewards(Call& call, const char* event, const Goods& goods) {
    sendUnclaimed(call, event,
                  withCoinsAsGold(goods, {{ItemId::dragonCoin, Economy::amount("themedWheel.goldForCoin")}}));
}
// These declarations break a circle: the poster needs isRunning, isRunning needs the event, and
// the event's fields need the poster.
Json dots(Call& call);
void settle(Call& call, const Json& record);
bool isRunning(Call& call);
const Poster poster("ladders", FunctionId::activityCentre, isRunning);

CentreEvent ladders(
    {.type = 17,
     .title = "霓裳盛典",
     .place = 21,
     .fromDay = 2,
     .extraFields =
         [](Call& call) {
             return Json{{"popup_num", int(poster.isDueToday(call))}, {"popup_prop_center", rules()["poster"]}};
         },
     .dots = dots,
     .settle = settle});
bool isRunning(Call& call) { return ladders.isRunning(call); }

// The record can't be const, because ensure adds "from" when it is missing.
int64_t progressOf(Call& call, Json& record, const std::string& counter) {
    return countSince(call.account, record.ensure("from"), counter, initialCount(counter));
}

// A reward is known by its `need`, not by its place in the table. Rows of a ladder can be
// reordered, but two rows with the same `need` would count as claimed together.
RewardState stateOf(Call& call, Json& record, const Ladder& ladder, int64_t need) {
    return rewardState(record["claimed"][ladder.name].contains(need), progressOf(call, record, ladder.counter) >= need);
}

// Works on a copy, since progressOf needs a record it can change. Rewards of all ladders are added
// up first, so they are handed to sendRewards in one call.
void settle(Call& call, const Json& finalRecord) {
    Json record = finalRecord;
    Goods unclaimed;
    for (const Ladder& ladder : kLadders)
        for (const Json& row : rules()[ladder.name])
            if (!ladder.signsIn && stateOf(call, record, ladder, row["need"].integer()) == claimable)
                unclaimed += goodsIn(row["goods"].text());
    sendRewards(call, "霓裳盛典", unclaimed);
}

Json rowsOf(Call& call, const Ladder& ladder) {
    Json list = Json::list();
    Json& record = ladders.playerRecord(call);
    for (const Json& row : rules()[ladder.name]) {
        const int64_t need = row["need"].integer();
        list.push({{"need", need},
                   {"had", progressOf(call, record, ladder.counter)},
                   {"state", int(stateOf(call, record, ladder, need))},
                   {"reward", itemsOf(goodsIn(row["goods"].text()))}});
    }
    return list;
}

// Gives one flag for each ladder, in the order of kLadders. A flag is true when at least one row
// can be claimed now.
Json dots(Call& call) {
    Json flags = Json::list();
    for (const Ladder& ladder : kLadders) {
        Json rows = rowsOf(call, ladder);
        flags.push(rows.find("state", int(claimable)) != nullptr);
    }
    return flags;
}

// Finds the row whose `need` equals the number in the request. If the rules have a row for 100, a
// request with 100 claims that row, while 99 matches nothing and is refused, however far the
// player has come.
Json claim(Call& call, const Ladder& ladder) {
    const Json rows = rules()[ladder.name];
    for (const Json& row : rows) {
        const int64_t need = row["need"].integer();
        if (need != call.params[ladder.parameter].integer()) continue;
        const RewardState state = stateOf(call, ladders.playerRecord(call), ladder, need);
        if (state != claimable) return refused(kNotDue, state == claimed ? "奖励已领取" : "还没达到领取条件");
        // The claim is noted before the prizes are granted, so a repeated request finds the state
        // `claimed` and is refused.
        ladders.playerRecord(call).ensure("claimed").ensure(ladder.name).push(need);
        return ok(grantPrizes(call, rewardIn(row["goods"].text())));
    }
    return refused(kNotDue, "没有找到这份奖励");
}

// --- Tasks

Json taskDots(Call& call);
void settleTasks(Call& call, const Json& record);
CentreEvent tasks(
    {.type = 18, .title = "霓裳任务", .place = 22, .fromDay = 2, .dots = taskDots, .settle = settleTasks});

// The id of a task is its position in the rules, from 1, and claims are saved by that id.
// Inserting or reordering tasks during an event would therefore attach old claims to other tasks.
// Only the first item of a task's goods is shown and paid.
Json taskRows(Call& call, Json& record) {
    Json list = Json::list();
    for (const Json& task : rules()["tasks"]) {
        const int id = int(list.size()) + 1;
        const bool met =
            countSince(call.account, record.ensure("from"), task["counts"].text()) >= task["need"].integer();
        const Prop prize = rewardIn(task["goods"].text()).at(0);
        list.push({{"id", id},
                   {"desc", task["text"]},
                   {"prop_id", prize.id},
                   {"prop_num", prize.num},
                   {"state", int(rewardState(record["claimed"].contains(id), met))}});
    }
    return list;
}

// Takes the prizes from the same rows that the player's list is made of, so the mail holds what
// the list promised.
void settleTasks(Call& call, const Json& finalRecord) {
    Json record = finalRecord;
    Goods unclaimed;
    for (const Json& task : taskRows(call, record))
        if (task["state"] == int(claimable))
            unclaimed.props.push_back({int(task["prop_id"].integer()), task["prop_num"].integer()});
    sendRewards(call, "霓裳任务", unclaimed);
}

Json taskDots(Call& call) {
    Json rows = taskRows(call, tasks.playerRecord(call));
    return Json::list({rows.find("state", int(claimable)) != nullptr});
}

// An unknown id gets the same refusal as an unfinished or already claimed task. The task points
// into the local rows, so it stays valid while the record's "claimed" grows.
Json claimTask(Call& call) {
    Json rows = taskRows(call, tasks.playerRecord(call));
    const Json* task = rows.find("id", call.params["taskId"]);
    if (!task || (*task)["state"] != int(claimable)) return refused(kNotDue, "任务还没完成");
    tasks.playerRecord(call).ensure("claimed").push((*task)["id"]);
    return ok(grantPrizes(call, {{int((*task)["prop_id"].integer()), (*task)["prop_num"].integer()}}));
}

// The handlers keep a reference to their ladder after the loop has ended. That works because
// kLadders lasts as long as the program; a local copy of the ladder would not.
Feature feature("themedLadders", [](Handlers& on) {
    for (const Ladder& ladder : kLadders) {
        ladders.link(on, ladder.listLink, [&ladder](Call& call) { return ok({{"list", rowsOf(call, ladder)}}); });
        ladders.link(on, ladder.claimLink, [&ladder](Call& call) { return claim(call, ladder); });
    }
    tasks.link(on, "upgrade_task", [](Call& call) { return ok({{"list", taskRows(call, tasks.playerRecord(call))}}); });
    tasks.link(on, "upgrade_act_reward", claimTask);
});
}  // namespace
