// The two ticket draws of the activity centre. A film ticket turns the wheel; what it brings besides prizes are tickets, which
// become diamonds in the draw for matches, and money in the one for friends. What is left at the end of a round becomes gold.

#include <algorithm>
#include <cmath>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Residents.h"
#include "server/Tables.h"

namespace {
constexpr int kFilmTicket = 62, kFreeADay = 1, kMostRecords = 100;
constexpr int64_t kMinuteMillis = 60'000, kPaidAfter = 60 * kMinuteMillis;
constexpr size_t kLines = 8;

struct Draw {
    const char* name;  // in economy.json
    int ticket;        // 60: for money, 61: for diamonds
    int task;          // 1: play, 2: follow players
    const char *taskName, *sourceTask;
    CentreEvent& event() const;
    bool cash() const { return ticket == 60; }
    const Json& at(const std::string& field) const { return Economy::at("tickets." + std::string(name) + "." + field); }
};
constexpr Draw kDraws[] = {{"playGame", 61, 1, "完成1局无尽", "endless.played"},
                           {"follow", 60, 2, "关注1位玩家", "progress.followed"}};

// What becomes gold: a hundred for each diamond that it is worth.
void settle(Call& call, const Draw& draw, const Json& record);

// Newcomers have posters enough in their first week.
CentreEvent playGame({.type = 26,
                      .title = "玩无尽抽奖",
                      .place = 60,
                      .fromDay = 8,
                      .extraFields =
                          [](Call&) {
                              return Json{{"type", 0}};
                          },
                      .settle = [](Call& call, const Json& record) { settle(call, kDraws[0], record); }});
CentreEvent follow({.type = 27,
                    .title = "交朋友抽奖",
                    .place = 61,
                    .fromDay = 8,
                    .extraFields =
                        [](Call&) {
                            return Json{{"type", 1}};
                        },
                    .settle = [](Call& call, const Json& record) { settle(call, kDraws[1], record); }});
CentreEvent& Draw::event() const { return task == 1 ? playGame : follow; }

// The game shows it by itself; no other poster comes on such days.
const Poster poster("tickets", 0, [](Call& call) { return playGame.isRunning(call) || follow.isRunning(call); });

// --- The day's task, which comes several times

int64_t figure(Call& call, const Draw& draw) { return call.account.at(draw.sourceTask).integer(); }

// How often it can be claimed.
int64_t tasksDue(Call& call, const Draw& draw, const Json& mine) {
    return std::min(figure(call, draw) - mine["from"].integer(), Economy::amount("tickets.tasksADay")) -
           mine["claimed"].integer();
}

void sendTasks(Call& call, const Draw& draw, const Json& mine) {
    Goods left;
    for (int64_t due = mine["day"].isSet() ? tasksDue(call, draw, mine) : 0; due > 0; --due)
        left += Economy::goods("tickets.task");
    sendUnclaimed(call, draw.event().para().title, left);
}

void settle(Call& call, const Draw& draw, const Json& record) {
    sendTasks(call, draw, record);
    constexpr int64_t kGold = 100;
    refundExpiredCoins(call, {{draw.ticket, kGold * Economy::amount("worth." + std::to_string(draw.ticket))}},
                       "奖票换金币", "这一期的抽奖结束了，剩下的奖票换成了金币。");
}

Json& recordOf(Call& call, const Draw& draw) {
    Json& mine = draw.event().playerRecord(call);
    const int64_t today = gameDay(call.server.now());
    if (mine["day"].integer() != today) {
        if (!mine["closed"].flag()) sendTasks(call, draw, mine);
        mine.set("day", today).set("from", figure(call, draw)).set("claimed", 0).set("free", kFreeADay);
    }
    return mine;
}
const OnPeriodEnd days([](Call& call) {
    for (const Draw& draw : kDraws) recordOf(call, draw);
});

enum TaskState { open, claimable, claimed };
int taskState(Call& call, const Draw& draw) {
    const Json& mine = recordOf(call, draw);
    if (mine["claimed"].integer() >= Economy::amount("tickets.tasksADay")) return claimed;
    return tasksDue(call, draw, mine) > 0 ? claimable : open;
}

// The centre reads the second one.
Json dots(Call& call, const Draw& draw) {
    return Json::list({false, draw.event().isRunning(call) && taskState(call, draw) == claimable});
}
CentreRedDot playGameDot("26", [](Call& call) { return dots(call, kDraws[0]); });
CentreRedDot followDot("27", [](Call& call) { return dots(call, kDraws[1]); });

// --- What came and went

void recordTickets(Call& call, const Draw& draw, Json entry) {
    Json& records = recordOf(call, draw).ensure("records");
    records.push(entry.set("afNum", propCount(call.account, draw.ticket)).set("opTime", call.server.now()));
    while (records.size() > kMostRecords) records.erase(0);
}

Json history(Call& call, const Draw& draw) {
    Json rows = Json::list();
    const Json records = recordOf(call, draw)["records"];
    for (int i = int(records.size()) - 1; i >= 0; --i) {
        Json row = records[i];
        const int64_t since = call.server.now() - row["opTime"].integer();  // below 0: the clock was ahead
        const bool waits = row["isMoney"].flag() && since >= 0 && since < kPaidAfter;
        rows.push(row.set("statusDesc", waits                   ? "<font color='#E0700F'>审核中</font>"
                                        : row["isMoney"].flag() ? "<font color='#E0700F'>体验结束，没有打款</font>"
                                                                : "<font color='#0EA319'>已到账</font>"));
    }
    return ok({{"ticketRecords", rows}, {"itemId", draw.ticket}});
}

// --- The wheel

int64_t drawsLeft(Call& call, const Draw& draw) {
    return recordOf(call, draw)["free"].integer() + propCount(call.account, kFilmTicket);
}

Json page(Call& call, const Draw& draw) {
    const Json& prizes = draw.at("prizes");
    Json wheel = Json::list();
    for (int i = 0; i < int(prizes.size()); ++i)
        wheel.push({{"index", i}, {"id", prizes[i]["id"]}, {"num", prizes[i]["num"]}});
    const int64_t owned = propCount(call.account, draw.ticket),
                  required = draw.at("gears")[0]["amount"].integer() * draw.at("perUnit").integer();
    const Goods reward = Economy::goods("tickets.task");
    return ok(
        {{"ticketInfo",
          {{"ticketItemId", draw.ticket},
           {"withdrawType", int(draw.cash())},
           {"owned", owned},
           {"withdrawRequired", required},
           {"withdrawRemain", std::max<int64_t>(0, required - owned)}}},
         {"turntableRewards", wheel},
         {"tasks",
          Json::list({Json{
              {"type", draw.task},
              {"missionId", draw.task},
              {"title", draw.taskName},
              {"taskCompletionsLeft", Economy::amount("tickets.tasksADay") - recordOf(call, draw)["claimed"].integer()},
              {"status", taskState(call, draw)},
              {"rewards", Json::list({Json{{"id", reward.props[0].id}, {"num", reward.props[0].num}}})}}})},
         {"freeRaffleTimes", recordOf(call, draw)["free"]},
         {"turntableItem", kFilmTicket},
         {"turntableNum", 1},
         {"remainRaffleTimes", drawsLeft(call, draw)}});
}

// Which prize it is: `thrown` goes from 0 to 999.
int prizeAt(const Draw& draw, int64_t thrown) {
    const Json& prizes = draw.at("prizes");
    int index = 0;
    while (index + 1 < int(prizes.size()) && thrown >= prizes[index]["of1000"].integer())
        thrown -= prizes[index++]["of1000"].integer();
    return index;
}

// Lines that everybody reads: players first, then residents of the last hours.
void addPrizeNotice(Call& call, const Draw& draw, const Json& prize) {
    Json& lines = call.server.shared("tickets").ensure(draw.name);
    lines.push({{"content", "恭喜 " + call.account["user"]["nickname"].text() + " 抽中 " +
                                itemName(prize["id"].integer()) + "x" + prize["num"].text()}});
    while (lines.size() > kLines) lines.erase(0);
}
Json recentWinners(Call& call, const Draw& draw) {
    Json lines = call.server.sharedRecord("tickets")[draw.name];
    if (!lines.isList()) lines = Json::list();
    const int64_t hour = call.server.now() / (60 * kMinuteMillis);
    for (int i = 0; lines.size() < kLines; ++i) {
        const Resident who{int((hour * 7 + i * 31) % kResidents) + 1};
        const Json& prize = draw.at("prizes")[prizeAt(draw, who.pick("tickets", 1000))];
        lines.push({{"content", "恭喜 " + who.nickname() + " 抽中 " + itemName(prize["id"].integer()) + "x" +
                                    prize["num"].text()}});
    }
    return ok({{"history", lines}});
}

Json raffle(Call& call, const Draw& draw) {
    Json& mine = recordOf(call, draw);
    if (mine["free"].integer() > 0) mine.addTo("free", -1);
    else if (!charge(call.account, {.props = {{kFilmTicket, 1}}}).empty()) return refused(402, "电影票不足");
    const int index = prizeAt(draw, nextRandom(call, 1000));
    const Json& prize = draw.at("prizes")[index];
    const int64_t id = prize["id"].integer(), num = prize["num"].integer();
    Json won = reward(call, {.props = {{int(id), num}}});
    if (id == draw.ticket)
        recordTickets(call, draw, {{"ticketSource", "转盘抽中"}, {"opType", 1}, {"opNum", num}, {"itemId", id}});
    addPrizeNotice(call, draw, prize);
    return ok(won.set("index", index));
}

Json claimTask(Call& call, const Draw& draw) {
    if (taskState(call, draw) != claimable) return refused(301, "任务还没有完成");
    recordOf(call, draw).addTo("claimed", 1);
    return ok(reward(call, Economy::goods("tickets.task")));
}

// --- Diamonds or money for tickets

int64_t timesLeft(Call& call, const Draw& draw, const Json& gear) {
    return gear["times"].integer() - recordOf(call, draw)["taken"][gear["amount"].text()].integer();
}

Json gears(Call& call, const Draw& draw) {
    Json list = Json::list(), recent = Json::list();
    for (const Json& gear : draw.at("gears"))
        list.push({{"amount", gear["amount"]}, {"remain", timesLeft(call, draw, gear)}});
    const int64_t now = call.server.now();
    for (int i = 0; i < int(kLines); ++i) {  // residents, a few minutes apart
        const Resident who{int((now / (10 * kMinuteMillis) + i * 37) % kResidents) + 1};
        const Json card = cardOf(call.server, who.accid());
        recent.push({{"nickname", card["nickname"]},
                     {"figureurl", card["figure_url"]},
                     {"amount", draw.at("gears")[who.pick("gear", int(draw.at("gears").size()))]["amount"]},
                     {"followStatus", call.account["follows"].contains(who.accid()) ? 2 : 1},
                     {"time", now - i * kMinuteMillis - kMinuteMillis / 2}});
    }
    const int64_t owned = propCount(call.account, draw.ticket);
    Json told{{"ticketId", draw.ticket},     {"owned", owned},
              {"ratio", draw.at("perUnit")}, {"accumulative", recordOf(call, draw)["sum"].integer()},
              {"history", recent},           {"gears", list}};
    if (draw.cash()) {
        const double fee = draw.at("fee").number(), worth = double(owned) / draw.at("perUnit").number();
        told.set("commissionRate", fee).set("estimateIncome", std::round(worth * (1 - fee) * 100) / 100);
    }
    return ok(told);
}

// Of the payee nothing is kept: it is looked at, and that is all.
bool isPayee(const Json& params) {
    constexpr size_t kMostBytes = 80;  // 20 characters
    return isValidLine(params["name"], kMostBytes) && isValidLine(params["account"], kMostBytes);
}

Json withdraw(Call& call, const Draw& draw) {
    const Json* gear = nullptr;
    for (const Json& each : draw.at("gears"))
        if (each["amount"].integer() == call.params["amount"].integer()) gear = &each;
    if (!gear || timesLeft(call, draw, *gear) <= 0) return refused(303, "这一档的次数用完啦");
    if (draw.cash() && !isPayee(call.params)) return refused(101, "请检查姓名和收款账号");
    const int64_t amount = (*gear)["amount"].integer(), cost = amount * draw.at("perUnit").integer();
    if (!charge(call.account, {.props = {{draw.ticket, cost}}}).empty()) return refused(402, "奖票不足");
    recordOf(call, draw).addTo("sum", amount).ensure("taken").addTo((*gear)["amount"].text(), 1);
    recordTickets(call, draw,
                  {{"ticketSource", draw.cash() ? "提现" : "兑换钻石"},
                   {"opType", 2},
                   {"opNum", draw.cash() ? amount : cost},
                   {"isMoney", draw.cash()},
                   {"itemId", draw.ticket}});
    return ok(draw.cash() ? Json::object() : reward(call, {.diamonds = amount}));
}

// By the activity that the call names.
std::function<Json(Call&)> inDraw(Json (*answer)(Call&, const Draw&)) {
    return [answer](Call& call) {
        for (const Draw& draw : kDraws)
            if (call.params["actId"].isSet() && draw.event().isRunning(call)) return answer(call, draw);
        return CentreEvent::endedReply();
    };
}

Feature tickets("tickets", [](Handlers& on) {
    on.link("jlottery", inDraw(page));
    on.link("jlottery_carousel", inDraw(recentWinners));
    on.link("jlottery_raffle", inDraw(raffle));
    on.link("jlottery_receiveTaskRewards", inDraw(claimTask));
    on.link("withdrawGears", inDraw(gears));
    on.link("withdraw", inDraw(withdraw));
    on.link("withdrawHistory", inDraw(history));
});
}  // namespace
