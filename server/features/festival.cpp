// The Mid-Autumn festival, in the eighth month of the Chinese calendar. Six nights open one after the other, until the
// moon is full. Their tasks grant pieces of skins. In a play script, `account festival.ahead 5` lets the festival take
// place five days earlier.

#include <chrono>
#include <cmath>
#include <numbers>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/features/Skins.h"
#include "server/Products.h"

namespace {
constexpr int kNotDue = 301;
constexpr double kLunarMonthDays = 29.530588861;
constexpr double kNewMoon = 10962.931;  // a mean new moon, in days like `gameDay`
constexpr int64_t kFirstMonth = 330;    // new moons between that one and the month with the number 0
constexpr int kOpeningDays[] = {3, 6, 9, 11, 13, 15}, kLastDay = 18;  // days of the month

int64_t todayOf(Call& call) { return gameDay(call.server.now()) + call.account["festival"]["ahead"].integer(); }
// Returns the first day of a lunar month, the day of its new moon. That is up to 14 hours before or after the mean one.
int64_t beginOf(int64_t month) {
    const double moon = double(month + kFirstMonth);
    auto sine = [](double degrees) { return std::sin(degrees * std::numbers::pi / 180); };
    return int64_t(std::floor(kNewMoon + moon * kLunarMonthDays + 0.1724 * sine(2.5534 + 29.1053567 * moon) -
                              0.4072 * sine(201.5643 + 385.8169353 * moon)));
}
int64_t monthOf(int64_t day) {
    int64_t month = int64_t(std::ceil((double(day) - kNewMoon) / kLunarMonthDays)) - kFirstMonth;
    while (beginOf(month) > day) --month;
    return month;
}
int dayOfMonth(int64_t day) { return int(day - beginOf(monthOf(day))) + 1; }
// Returns true in the eighth month, whose full moon is between 7 September and 6 October.
bool isEighthMonth(int64_t day) {
    using namespace std::chrono;
    const year_month_day full{sys_days{days{day - dayOfMonth(day) + 15}}};
    const month_day date{full.month(), full.day()};
    return date >= September / 7 && date <= October / 6;
}
bool isRunning(Call& call) {
    const int64_t today = todayOf(call);
    const int day = dayOfMonth(today);
    const Json& record = call.account["festival"];
    // unclaimed rewards have been sent by mail
    const bool ended = record["ended"].flag() && record["month"] == monthOf(today);
    return !ended && isEighthMonth(today) && day >= kOpeningDays[0] && day <= kLastDay;
}

// --- Tasks

const Json& nights() { return Economy::at("festival"); }

struct Task {
    // Progress counts from the first time that the player sees the night open.
    Task(Call& call, Json& record, int night, int index, bool isOpen)
        : row(nights()[night]["tasks"][index]), key(std::to_string(night + 1) + "-" + std::to_string(index + 1)) {
        if (!isOpen) return;
        const std::string counter = row["counts"].text();
        const int64_t need = row["need"].integer(),
                      done = countSince(call.account, record.ensure("from").ensure(std::to_string(night + 1)), counter,
                                        initialCount(counter));
        progress = std::clamp<int64_t>(done, 0, need);
        state = rewardState(record["claimed"].contains(key), progress >= need);
    }
    const Json& row;
    std::string key;
    int64_t progress = 0;
    RewardState state = unmet;
};

// Older accounts have a list of start values for each night. Its tasks count anew.
void migrateStartValues(Json& account) {
    const Json startValues = account["festival"]["from"];
    for (const auto& [night, values] : startValues.members())
        if (!values.isObject()) account.ensure("festival").ensure("from").set(night, Json::object());
}

// Ends the festival for the player, and sends unclaimed rewards by mail. Rewards that need an ad are lost.
void endFestival(Call& call) {
    Json& record = call.account.ensure("festival");
    const bool isOver = record["month"] != monthOf(todayOf(call)) || dayOfMonth(todayOf(call)) > kLastDay;
    if (!isOver || !record.has("month") || record["ended"].flag()) return;
    record.set("ended", true);
    Goods unclaimed;
    for (int night = 0; night < int(nights().size()); ++night)
        for (int i = 0; i < int(nights()[night]["tasks"].size()); ++i) {
            const Task task(call, record, night, i, record["from"].has(std::to_string(night + 1)));
            if (task.state == claimable && !task.row["video"].flag()) unclaimed += goodsIn(task.row["goods"].text());
        }
    sendUnclaimed(call, "月满中秋", unclaimed);
}

// Returns the player's record of this month's festival.
Json& recordOf(Call& call) {
    endFestival(call);
    const int64_t month = monthOf(todayOf(call));
    Json& record = call.account.ensure("festival");
    if (record["month"].integer(-1) != month)
        record = {{"month", month},
                  {"ahead", record["ahead"].integer()},
                  {"from", Json::object()},
                  {"claimed", Json::list()}};
    return record;
}
bool isOpen(Call& call, int night) { return dayOfMonth(todayOf(call)) >= kOpeningDays[night]; }

Json nightOf(Call& call, Json& record, int index) {
    const std::string night = std::to_string(index + 1);
    const int skin = int(nights()[index]["skin"].integer());
    Json tasks = Json::list();
    for (int i = 0; i < int(nights()[index]["tasks"].size()); ++i) {
        const Task task(call, record, index, i, isOpen(call, index));
        tasks.push({{"id", (index + 1) * 10 + i + 1},
                    {"key", task.key},
                    {"name", task.row["text"]},
                    {"complete", task.progress},
                    {"need", task.row["need"]},
                    {"state", int(task.state)},
                    {"type", task.row["type"]},
                    {"is_video", int(task.row["video"].flag())},
                    {"prop", itemsOf(goodsIn(task.row["goods"].text()))}});
    }
    return {{"stage", night},
            {"is_lock", int(isOpen(call, index))},  // the game takes 1 for open
            {"task", tasks},
            {"skinId", skin},
            {"skinOwned", int(hasAlready(call.account, skin))},
            {"skinDebrisOwned", propCount(call.account, Skins::pieceItemOf(skin))},
            {"skinDebrisNeed", Skins::piecesNeeded(skin)}};
}

Json allNights(Call& call) {
    Json& record = recordOf(call);
    Json list = Json::list();
    for (int i = 0; i < int(nights().size()); ++i) list.push(nightOf(call, record, i));
    return list;
}

Json claim(Call& call) {
    Json& record = recordOf(call);
    for (int i = 0; i < int(nights().size()); ++i) {
        Json night = nightOf(call, record, i);
        const Json* task =
            night["stage"] == call.params["stage"] ? night.ensure("task").find("key", call.params["key"]) : nullptr;
        if (!task) continue;
        if ((*task)["state"] != int(claimable))
            return refused(kNotDue, (*task)["state"] == int(claimed) ? "奖励已领取" : "任务还没完成");
        call.account.ensure("festival").ensure("claimed").push((*task)["key"]);
        Goods goods;
        for (const Json& prop : (*task)["prop"])
            goods.props.push_back({int(prop["id"].integer()), prop["num"].integer()});
        Json won = reward(call, goods);
        const int pieces = Skins::pieceItemOf(int(night["skinId"].integer()));
        if (Json* row = won.ensure("prop").find("id", pieces))
            row->set("ownSkin", night["skinOwned"].flag())
                .set("afterNum", propCount(call.account, pieces))
                .set("comDebrisNeed", night["skinDebrisNeed"]);
        return ok(won);
    }
    return refused(kNotDue, "没有找到这个任务");
}

// --- The entrance in the hall

struct Entry {
    bool shown = false, hasReward = false;
};
Entry entryOf(Call& call) {
    if (!isRunning(call)) return {};
    Entry entry;
    for (const Json& night : allNights(call)) {
        const bool unlocked = night["is_lock"].integer() == 1, owned = night["skinOwned"].integer() == 1;
        const bool complete = night["skinDebrisOwned"].integer() >= night["skinDebrisNeed"].integer();
        entry.shown |= !unlocked || !owned;
        entry.hasReward |= unlocked && !owned && complete;
        for (const Json& task : night["task"]) {
            entry.shown |= task["state"].integer() != claimed;
            entry.hasReward |= unlocked && task["state"].integer() == claimable;
        }
    }
    return entry;
}

const Poster poster("moon", FunctionId::moonPalace, [](Call& call) { return entryOf(call).shown; });

std::function<Json(Call&)> ifRunning(Json (*answer)(Call&)) {
    return
        [answer](Call& call) { return isRunning(call) ? answer(call) : refused(ReplyCode::eventOver, "活动已结束"); };
}

Feature festival("festival", [](Handlers& on) {
    on.link("zq_task", ifRunning([](Call& call) { return ok({{"list", allNights(call)}}); }));
    on.link("zq_task_reward", ifRunning(claim));
    on.link("zq_task_callback", [](Call& call) {  // the player has revived for an ad
        call.account.ensure("progress").addTo("revivals", 1);
        return ok();
    });
    on.periodEnd(endFestival);
    on.migrate(migrateStartValues);
    on.hall("zqAct", [](Call& call) {
        const Entry entry = entryOf(call);
        return Json{
            {"switch", entry.shown}, {"tips", entry.hasReward}, {"dailyPopup", poster.shouldPopUp(call) ? 0 : 1}};
    });
});
}  // namespace
