// The two ticket draws of the activity centre: one for playing, one for following other players. A film ticket turns
// the wheel. Its prizes include tickets, which players exchange for diamonds in the first draw. In the second one, they
// exchange them for money, which this server only pretends to pay. Tickets that are left at the end of a round become
// gold.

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
constexpr int kMoneyTicket = 60, kDiamondTicket = 61, kFilmTicket = 62, kFreeADay = 1, kMostRecords = 100;
constexpr int64_t kMinuteMillis = 60'000;
constexpr int64_t kReviewMillis = 60 * kMinuteMillis;  // how long a withdrawal is shown as under review
constexpr size_t kLines = 8;                           // rows in the lists of recent winners

struct Draw {
    const char* name;                // in economy.json
    int ticket;                      // an item
    int task;                        // number of the task in the game; 1: play, 2: follow players
    const char *taskName, *counter;  // `counter`: the path of a number in the account
    CentreEvent& event() const;
    bool isForMoney() const { return ticket == kMoneyTicket; }
    const Json& at(const std::string& field) const { return Economy::at("tickets." + std::string(name) + "." + field); }
};
constexpr Draw kDraws[] = {{"playGame", kDiamondTicket, 1, "完成1局无尽", "endless.played"},
                           {"follow", kMoneyTicket, 2, "关注1位玩家", "progress.followed"}};

// Sends unclaimed tasks by mail, and turns the tickets that are left into gold.
void settle(Call& call, const Draw& draw, const Json& record);

// Both begin on a new player's eighth day of login, because the first week has enough posters.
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

// The game opens these draws by itself. This poster is never shown. It only keeps the other posters away on such days.
const Poster poster("tickets", 0, [](Call& call) { return playGame.isRunning(call) || follow.isRunning(call); });

// --- The daily task, which can be done several times

int64_t counterValue(Call& call, const Draw& draw) { return call.account.at(draw.counter).integer(); }

// Returns how many times the player can claim the reward now.
int64_t tasksDue(Call& call, const Draw& draw, const Json& record) {
    return std::min(counterValue(call, draw) - record["from"].integer(), Economy::amount("tickets.tasksADay")) -
           record["claimed"].integer();
}

void sendUnclaimedTasks(Call& call, const Draw& draw, const Json& record) {
    Goods unclaimed;
    for (int64_t due = record["day"].isSet() ? tasksDue(call, draw, record) : 0; due > 0; --due)
        unclaimed += Economy::goods("tickets.task");
    sendUnclaimed(call, draw.event().para().title, unclaimed);
}

void settle(Call& call, const Draw& draw, const Json& record) {
    sendUnclaimedTasks(call, draw, record);
    constexpr int64_t kGoldPerDiamond = 100;
    refundExpiredCoins(call, {{draw.ticket, kGoldPerDiamond * Economy::amount("worth." + std::to_string(draw.ticket))}},
                       "奖票换金币", "这一期的抽奖结束了，剩下的奖票换成了金币。");
}

Json& recordOf(Call& call, const Draw& draw) {
    Json& record = draw.event().playerRecord(call);
    const int64_t today = gameDay(call.server.now());
    if (record["day"].integer() != today) {
        if (!record["closed"].flag()) sendUnclaimedTasks(call, draw, record);
        record.set("day", today).set("from", counterValue(call, draw)).set("claimed", 0).set("free", kFreeADay);
    }
    return record;
}

enum TaskState { open, claimable, claimed };
int taskState(Call& call, const Draw& draw) {
    const Json& record = recordOf(call, draw);
    if (record["claimed"].integer() >= Economy::amount("tickets.tasksADay")) return claimed;
    return tasksDue(call, draw, record) > 0 ? claimable : open;
}

// The centre shows the second flag.
Json dots(Call& call, const Draw& draw) {
    return Json::list({false, draw.event().isRunning(call) && taskState(call, draw) == claimable});
}

// --- The history of tickets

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
        const int64_t age = call.server.now() - row["opTime"].integer();  // below 0 if the clock was ahead
        const bool isInReview = row["isMoney"].flag() && age >= 0 && age < kReviewMillis;
        const char* status = "<font color='#0EA319'>已到账</font>";
        if (isInReview) status = "<font color='#E0700F'>审核中</font>";
        else if (row["isMoney"].flag()) status = "<font color='#E0700F'>体验结束，没有打款</font>";
        rows.push(row.set("statusDesc", status));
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
           {"withdrawType", int(draw.isForMoney())},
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

// Returns the index of a prize for a random number from 0 to 999.
int prizeAt(const Draw& draw, int64_t random) {
    const Json& prizes = draw.at("prizes");
    int index = 0;
    while (index + 1 < int(prizes.size()) && random >= prizes[index]["of1000"].integer())
        random -= prizes[index++]["of1000"].integer();
    return index;
}

// Adds the player to the recent winners, whom everybody sees. Residents fill the rest of the list.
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
        const Resident resident{int((hour * 7 + i * 31) % kResidents) + 1};
        const Json& prize = draw.at("prizes")[prizeAt(draw, resident.pick("tickets", 1000))];
        lines.push({{"content", "恭喜 " + resident.nickname() + " 抽中 " + itemName(prize["id"].integer()) + "x" +
                                    prize["num"].text()}});
    }
    return ok({{"history", lines}});
}

Json raffle(Call& call, const Draw& draw) {
    Json& record = recordOf(call, draw);
    if (record["free"].integer() > 0) record.addTo("free", -1);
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

// --- Exchange of tickets for diamonds or money

int64_t timesLeft(Call& call, const Draw& draw, const Json& gear) {
    return gear["times"].integer() - recordOf(call, draw)["taken"][gear["amount"].text()].integer();
}

Json gears(Call& call, const Draw& draw) {
    Json list = Json::list(), recent = Json::list();
    for (const Json& gear : draw.at("gears"))
        list.push({{"amount", gear["amount"]}, {"remain", timesLeft(call, draw, gear)}});
    const int64_t now = call.server.now();
    for (int i = 0; i < int(kLines); ++i) {  // a resident for each of the last minutes
        const Resident resident{int((now / (10 * kMinuteMillis) + i * 37) % kResidents) + 1};
        const Json card = publicDataOf(call.server, resident.accid());
        recent.push({{"nickname", card["nickname"]},
                     {"figureurl", card["figure_url"]},
                     {"amount", draw.at("gears")[resident.pick("gear", int(draw.at("gears").size()))]["amount"]},
                     {"followStatus", call.account["follows"].contains(resident.accid()) ? 2 : 1},
                     {"time", now - i * kMinuteMillis - kMinuteMillis / 2}});
    }
    const int64_t owned = propCount(call.account, draw.ticket);
    Json data{{"ticketId", draw.ticket},     {"owned", owned},
              {"ratio", draw.at("perUnit")}, {"accumulative", recordOf(call, draw)["sum"].integer()},
              {"history", recent},           {"gears", list}};
    if (draw.isForMoney()) {
        const double fee = draw.at("fee").number(), worth = double(owned) / draw.at("perUnit").number();
        data.set("commissionRate", fee).set("estimateIncome", std::round(worth * (1 - fee) * 100) / 100);
    }
    return ok(data);
}

// Checks the payee that the player has typed. The server doesn't store it.
bool isPayee(const Json& params) {
    constexpr size_t kMostBytes = 80;  // at least 20 characters
    return isValidLine(params["name"], kMostBytes) && isValidLine(params["account"], kMostBytes);
}

Json withdraw(Call& call, const Draw& draw) {
    const Json* gear = nullptr;
    for (const Json& row : draw.at("gears"))
        if (row["amount"].integer() == call.params["amount"].integer()) gear = &row;
    if (!gear || timesLeft(call, draw, *gear) <= 0) return refused(303, "这一档的次数用完啦");
    if (draw.isForMoney() && !isPayee(call.params)) return refused(101, "请检查姓名和收款账号");
    const int64_t amount = (*gear)["amount"].integer(), cost = amount * draw.at("perUnit").integer();
    if (!charge(call.account, {.props = {{draw.ticket, cost}}}).empty()) return refused(402, "奖票不足");
    recordOf(call, draw).addTo("sum", amount).ensure("taken").addTo((*gear)["amount"].text(), 1);
    recordTickets(call, draw,
                  {{"ticketSource", draw.isForMoney() ? "提现" : "兑换钻石"},
                   {"opType", 2},
                   {"opNum", draw.isForMoney() ? amount : cost},
                   {"isMoney", draw.isForMoney()},
                   {"itemId", draw.ticket}});
    return ok(draw.isForMoney() ? Json::object() : reward(call, {.diamonds = amount}));
}

// Returns the handler of a link. It calls `answer` with the draw that the request names.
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
    on.periodEnd([](Call& call) {
        for (const Draw& draw : kDraws) recordOf(call, draw);
    });
    on.activityRedDots("26", [](Call& call) { return dots(call, kDraws[0]); });
    on.activityRedDots("27", [](Call& call) { return dots(call, kDraws[1]); });
});
}  // namespace
