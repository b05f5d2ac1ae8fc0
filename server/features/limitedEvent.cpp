// The limited-time event: its coins come from signing in and from each day's tasks, and are swapped for goods. What is
// left of them when it ends becomes gold.

#include <algorithm>

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 1, kTwoRounds = 8;  // weeks
const std::string kCoin = "雪花币";

const Json& figures(const char* what) { return Economy::at("activities.limited")[what]; }

Json rewardOf(const Json& row) { return contentOf(goodsIn(row["goods"].text())); }
Goods paidFor(const Json& row) {
    Goods goods = goodsIn(row["goods"].text());
    goods.coin = row["coins"].integer();
    return goods;
}

// What the last day has finished and nobody claimed waits beside what did so before.
Json finishedTasks(const Json& mine) {
    Json waiting = mine["waiting"].isList() ? mine["waiting"] : Json::list();
    int64_t id = 0;
    for (const Json& task : figures("tasks")) {
        const bool today =
            !mine["done"].contains(++id) && mine["tasks"][task["counts"].text()].integer() >= task["times"].integer();
        if (today) waiting.push(id);
    }
    return waiting;
}

void toGold(Call& call, const Json& record) {
    Goods left{.coin = call.account["wallet"]["coin"].integer()};
    for (const Json& id : finishedTasks(record)) left += paidFor(figures("tasks")[int(id.integer()) - 1]);
    call.account.ensure("wallet").set("coin", 0);
    left.gold += left.coin * Economy::amount("activities.limited.goldForCoin");
    if (left.gold || !left.props.empty())
        sendMail(call, "活动币换金币", "活动已结束，剩下的" + kCoin + "已换成金币。", left);
}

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
                         .settle = toGold});

// Every other round is the player's own.
bool isPersonalRound(Call& call) {
    return !call.account["allEvents"].flag() && event.id(call.server.now()) % kTwoRounds >= kTwoRounds / 2;
}
Json personalEntry(Call& call) {
    if (!event.isRunning(call) || !isPersonalRound(call)) return Json{{"switch", false}};
    Json told = event.entry(call);
    return told.set("actId", told["activity_id"]).set("cycleId", 1);
}
const UserInfoPart atLogin("carnivalSeason", personalEntry);
const HallPart inHall("carnivalSeason", personalEntry);  // it may begin while the player is there

// Each day that the player is there counts as signed in, and brings new tasks.
Json& todayOf(Call& call) {
    Json& mine = event.playerRecord(call);
    const int64_t day = gameDay(call.server.now());
    if (mine["day"].integer() != day)
        mine.set("waiting", finishedTasks(mine))
            .set("day", day)
            .addTo("signed", 1)
            .set("tasks", Json::object())
            .set("done", Json::list());
    return mine;
}

// --- Swapping

Json goods(Call& call) {
    const Json& mine = todayOf(call);
    Json list = Json::list();
    int64_t id = 0;
    for (const Json& row : figures("exchange"))
        list.push({{"id", ++id},
                   {"needCoin", row["coins"]},
                   {"limit", row["limit"]},
                   {"hadGet", mine["swapped"][std::to_string(id)].integer()},
                   {"reward", rewardOf(row)}});
    return ok({{"title", "攒下" + kCoin + "，来集市换走心仪的好礼吧！"},
               {"coin", call.account["wallet"]["coin"].integer()},
               {"list", list}});
}

Json swap(Call& call) {
    const int id = call.number("exchangeId");
    const Json& row = figures("exchange")[id - 1];
    const std::string key = std::to_string(id);
    if (id < 1 || !row.exists()) return refused(kRefused, "商品不存在");
    if (todayOf(call)["swapped"][key].integer() >= row["limit"].integer()) return refused(kRefused, "已达上限");
    if (call.account["wallet"]["coin"].integer() < row["coins"].integer()) return refused(kRefused, kCoin + "不足");
    charge(call.account, {.coin = row["coins"].integer()});
    todayOf(call).ensure("swapped").addTo(key, 1);
    return ok(reward(call, goodsIn(row["goods"].text())));
}

// --- Signing in

RewardState stateOf(const Json& mine, const Json& rung) {
    const int64_t days = rung["days"].integer();
    return rewardState(mine["rungs"].contains(days), mine["signed"].integer() >= days);
}

Json rungs(Call& call) {
    const Json& mine = todayOf(call);
    Json list = Json::list();
    for (const Json& rung : figures("sign"))
        list.push({{"coin", rung["coins"]},
                   {"sign", std::min(mine["signed"].integer(), rung["days"].integer())},
                   {"need", rung["days"]},
                   {"state", int(stateOf(mine, rung))},
                   {"reward", rewardOf(rung)}});
    return ok({{"title", "每天来一次，登录天数越多，礼物越大！"}, {"list", list}});
}

Json claimRung(Call& call) {
    const Json& all = figures("sign");
    const auto rung = std::ranges::find_if(
        all, [&](const Json& one) { return one["days"].integer() == call.params["signDay"].integer(); });
    if (rung == all.end() || stateOf(todayOf(call), *rung) != claimable) return refused(kRefused, "现在还不能领取");
    todayOf(call).ensure("rungs").push((*rung)["days"].integer());
    return ok(reward(call, paidFor(*rung)));
}

// --- Tasks

// One that waits from another day is claimed first, and what was done today counts on.
RewardState taskState(const Json& mine, int64_t id, const Json& task) {
    if (mine["waiting"].contains(id)) return claimable;
    return rewardState(mine["done"].contains(id),
                       mine["tasks"][task["counts"].text()].integer() >= task["times"].integer());
}

Json tasks(Call& call) {
    const Json& mine = todayOf(call);
    Json list = Json::list();
    int64_t id = 0;
    for (const Json& task : figures("tasks")) {
        ++id;
        list.push({{"id", id},
                   {"coin", task["coins"]},
                   {"content", task["text"]},
                   {"times", task["times"]},
                   {"complete",
                    mine["waiting"].contains(id)
                        ? task["times"]
                        : Json(std::min(mine["tasks"][task["counts"].text()].integer(), task["times"].integer()))},
                   {"type", task["leadsTo"]},
                   {"state", int(taskState(mine, id, task))}});
    }
    return ok({{"title", "任务每天更新，做完就能拿" + kCoin + "！"}, {"list", list}});
}

Json claimTask(Call& call) {
    const int id = call.number("taskId");
    const Json& task = figures("tasks")[id - 1];
    if (id < 1 || !task.exists() || taskState(todayOf(call), id, task) != claimable)
        return refused(kRefused, "现在还不能领取");
    Json& waiting = todayOf(call).ensure("waiting");
    if (const auto found = std::ranges::find(waiting, Json(id)); found != waiting.end()) waiting.erase(&*found);
    else todayOf(call).ensure("done").push(id);
    return ok(reward(call, paidFor(task)));
}

OnMatch played([](Call& call, const MatchResult& match) {
    Json& counts = todayOf(call).ensure("tasks");
    for (const char* what : {"matches", "length", "kills"}) counts.addTo(what, match.valueOf(what));
});

Json dots(Call& call) {
    const Json& mine = todayOf(call);
    int64_t id = 0;
    const bool rung = std::ranges::any_of(figures("sign"),
                                          [&](const Json&one) { return stateOf(mine, one) == claimable; }),
               task = std::ranges::any_of(figures("tasks"),
                                          [&](const Json&one) { return taskState(mine, ++id, one) == claimable; });
    return Json::list({false, rung, task});
}

Feature feature("limitedEvent", [](Handlers& on) {
    const std::pair<const char*, Json (*)(Call&)> links[] = {{"exchange", goods}, {"exchange_get", swap},
                                                             {"sign", rungs},     {"sign_get", claimRung},
                                                             {"task", tasks},     {"task_get", claimTask}};
    // The event stands in the centre's list or in the player's own record; the links of the list's have a 2 at their end.
    for (const auto& [name, answer] : links)
        for (const char* end : {"", "2"}) event.link(on, std::string("activityzx_") + name + end, answer);
});
}  // namespace
