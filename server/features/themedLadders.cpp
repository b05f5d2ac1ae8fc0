// The themed skins' event: three ladders of rewards, for what is paid, for diamonds that are spent, and for days of login.
// And its tasks, which are about raising themed skins.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Doings.h"
#include "server/features/Posters.h"
#include "server/Products.h"

namespace {
constexpr int kNotDue = 301;

struct Ladder {
    const char *name, *counts, *list, *claim, *step;  // step: the field that tells which one is claimed
};
constexpr Ladder kLadders[] = {{"paid", "recharge.total", "recharge_list", "recharge_reward", "amount"},
                               {"spent", "spentDiamonds", "consume_list", "consume_reward", "amount"},
                               {"days", "history.days", "ni_activity_sign_list", "ni_activity_sign_reward", "day"}};

const Json& rules() { return Economy::at("themedLadders"); }
Json dots(Call& call);
bool runs(Call& call);
const Poster poster("ladders", 5, Poster::activityCentre, runs);

CentreEvent ladders(
    {.type = 17,
     .title = "霓裳盛典",
     .place = 21,
     .fromDay = 2,
     .more =
         [](Call& call) {
             return Json{{"popup_num", int(poster.today(call))}, {"popup_prop_center", rules()["poster"]}};
         },
     .dots = dots});
bool runs(Call& call) { return ladders.runs(call); }

int64_t done(Call& call, const std::string& counts) {
    return doneSince(call.account, ladders.record(call).put("from"), counts, alreadyOf(counts));
}

Due stateOf(Call& call, const Ladder& ladder, int64_t need) {
    return claimState(ladders.record(call)["claimed"][ladder.name].holds(need), done(call, ladder.counts) >= need);
}

Json rowsOf(Call& call, const Ladder& ladder) {
    Json list = Json::list();
    for (const Json& row : rules()[ladder.name]) {
        const int64_t need = row["need"].integer();
        list.push({{"need", need},
                   {"had", done(call, ladder.counts)},
                   {"state", int(stateOf(call, ladder, need))},
                   {"reward", itemsOf(goodsIn(row["goods"].text()))}});
    }
    return list;
}

Json dots(Call& call) {
    Json flags = Json::list();
    for (const Ladder& ladder : kLadders) {
        Json rows = rowsOf(call, ladder);
        flags.push(rows.find("state", int(claimable)) != nullptr);
    }
    return flags;
}

Json claim(Call& call, const Ladder& ladder) {
    const Json rows = rules()[ladder.name];
    for (const Json& row : rows) {
        const int64_t need = row["need"].integer();
        if (need != call.params[ladder.step].integer()) continue;
        const Due state = stateOf(call, ladder, need);
        if (state != claimable) return refused(kNotDue, state == claimed ? "奖励已领取" : "还没达到领取条件");
        ladders.record(call).put("claimed").put(ladder.name).push(need);
        return ok(handOut(call, rewardIn(row["goods"].text())));
    }
    return refused(kNotDue, "没有找到这份奖励");
}

// --- Tasks

Json taskDots(Call& call);
CentreEvent tasks({.type = 18, .title = "霓裳任务", .place = 22, .fromDay = 2, .dots = taskDots});

Json taskRows(Call& call) {
    Json list = Json::list();
    Json& record = tasks.record(call);
    for (const Json& task : rules()["tasks"]) {
        const int id = int(list.size()) + 1;
        const bool met = doneSince(call.account, record.put("from"), task["counts"].text()) >= task["need"].integer();
        const Prop prize = rewardIn(task["goods"].text()).at(0);
        list.push({{"id", id},
                   {"desc", task["text"]},
                   {"prop_id", prize.id},
                   {"prop_num", prize.num},
                   {"state", int(claimState(record["claimed"].holds(id), met))}});
    }
    return list;
}

Json taskDots(Call& call) {
    Json rows = taskRows(call);
    return Json::list({rows.find("state", int(claimable)) != nullptr});
}

Json claimTask(Call& call) {
    Json rows = taskRows(call);
    const Json* task = rows.find("id", call.params["taskId"]);
    if (!task || (*task)["state"] != int(claimable)) return refused(kNotDue, "任务还没完成");
    tasks.record(call).put("claimed").push((*task)["id"]);
    return ok(handOut(call, {{int((*task)["prop_id"].integer()), (*task)["prop_num"].integer()}}));
}

Feature feature("themedLadders", [](Replies& on) {
    for (const Ladder& ladder : kLadders) {
        ladders.link(on, ladder.list, [&ladder](Call& call) { return ok({{"list", rowsOf(call, ladder)}}); });
        ladders.link(on, ladder.claim, [&ladder](Call& call) { return claim(call, ladder); });
    }
    tasks.link(on, "upgrade_task", [](Call& call) { return ok({{"list", taskRows(call)}}); });
    tasks.link(on, "upgrade_act_reward", claimTask);
});
}  // namespace
