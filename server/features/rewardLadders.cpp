// Reward ladders over what was paid or spent: of a day or a whole round, all of it or the largest payment.

#include <algorithm>
#include <list>

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/PeriodEnds.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 1;

struct Ladder {
    int type;
    const char* title;
    int place, fromDay;
    bool daily;
    int64_t Tally::*counts;
    const char* step;  // of each row
};
constexpr Ladder kLadders[] = {
    {2, "每日累充", 40, 2, true, &Spending::paidYuan, "今日充值"},
    {3, "累计充值", 42, 3, false, &Spending::paidYuan, "累计充值"},
    {4, "每日单充", 44, 4, true, &Spending::largestYuan, "今日单笔充值"},
    {5, "单笔充值", 46, 5, false, &Spending::largestYuan, "单笔充值"},
    {8, "每日消费", 30, 2, true, &Spending::spentDiamonds, "今日消费"},
    {9, "累计消费", 32, 3, false, &Spending::spentDiamonds, "累计消费"},
};

struct LadderEvent {
    LadderEvent(const Ladder& of, CentreEventPara para) : ladder(&of), event(std::move(para)) {}
    const Ladder* ladder;
    CentreEvent event;
};
std::list<LadderEvent>& ladderEvents() {
    static std::list<LadderEvent> all;
    return all;
}

const Json& steps(const Ladder& ladder) { return Economy::at("activities.ladders")[std::to_string(ladder.type)]; }

int64_t counted(Call& call, const LadderEvent& one) {
    const int64_t now = call.server.now(), today = gameDay(now);
    return spendingBetween(call, one.ladder->daily ? dayStart(today) : one.event.start(now), dayStart(today + 1)).*
           one.ladder->counts;
}

// What was reached in that time, but for the rungs that were claimed.
Goods unclaimed(Call& call, const Ladder& ladder, int64_t from, int64_t to, const Json& taken) {
    const int64_t amount = spendingBetween(call, from, to).*ladder.counts;
    Goods left;
    for (const auto& [need, goods] : steps(ladder).members())
        if (const int64_t rung = std::atoll(need.c_str()); amount >= rung && !taken.contains(rung))
            left += goodsIn(goods.text());
    return left;
}

// A daily ladder begins again each day. `record` tells of the last one that was looked at.
Goods unclaimedDays(Call& call, const LadderEvent& one, const Json& record, int64_t end) {
    Goods left;
    const int64_t last = record["day"].integer();
    for (int64_t day = std::max(last, gameDay(one.event.roundStart(record))); day < end; ++day)
        left += unclaimed(call, *one.ladder, dayStart(day), dayStart(day + 1), day == last ? record["taken"] : Json());
    return left;
}

void endRound(Call& call, const LadderEvent& one, const Json& record) {
    const int64_t from = one.event.roundStart(record), to = one.event.end(from);
    sendUnclaimed(call, one.ladder->title,
                  one.ladder->daily ? unclaimedDays(call, one, record, gameDay(to))
                                    : unclaimed(call, *one.ladder, from, to, record["taken"]));
}

// The rungs that were claimed: of the day where the ladder begins again each day.
Json& taken(Call& call, const LadderEvent& one) {
    Json& mine = one.event.playerRecord(call);
    const int64_t day = one.ladder->daily ? gameDay(call.server.now()) : 0;
    if (!mine["taken"].isList() || mine["day"].integer() != day) {
        if (one.ladder->daily && !mine["closed"].flag())
            sendUnclaimed(call, one.ladder->title, unclaimedDays(call, one, mine, day));
        mine.set("day", day).set("taken", Json::list());
    }
    return mine.ensure("taken");
}
const OnPeriodEnd days([](Call& call) {
    for (const LadderEvent& one : ladderEvents()) taken(call, one);
});

RewardState stateOf(Call& call, const LadderEvent& one, int64_t need) {
    return rewardState(taken(call, one).contains(need), counted(call, one) >= need);
}

const LadderEvent* requestedLadder(Call& call) {
    const auto found = std::ranges::find_if(ladderEvents(), [&](const LadderEvent& one) {
        return one.event.id(call.server.now()) == call.params["actId"].integer() && one.event.isRunning(call);
    });
    return found == ladderEvents().end() ? nullptr : &*found;
}

Json page(Call& call) {
    const LadderEvent* one = requestedLadder(call);
    if (!one) return CentreEvent::endedReply();
    Json list = Json::list();
    for (const auto& [need, goods] : steps(*one->ladder).members()) {
        const int64_t amount = std::atoll(need.c_str());
        list.push({{"need", amount},
                   {"state", int(stateOf(call, *one, amount))},
                   {"reward", contentOf(goodsIn(goods.text()))}});
    }
    return ok({{"recharged", counted(call, *one)}, {"title", one->ladder->step}, {"list", list}});
}

Json claim(Call& call) {
    const LadderEvent* one = requestedLadder(call);
    if (!one) return CentreEvent::endedReply();
    const int64_t need = call.params["amount"].integer();
    const Json& goods = steps(*one->ladder)[std::to_string(need)];
    if (!goods.exists() || stateOf(call, *one, need) != claimable) return refused(kRefused, "现在还不能领取");
    taken(call, *one).push(need);
    return ok(reward(call, goodsIn(goods.text())));
}

Feature feature("rewardLadders", [](Handlers& on) {
    on.link("cumulative_recharge_page", page);
    on.link("cumulative_recharge_reward", claim);
});

const LadderEvent& ladderEventOf(int type) {
    return *std::ranges::find(ladderEvents(), type, [](const LadderEvent& each) { return each.ladder->type; });
}
const bool listed = [] {
    for (const Ladder& ladder : kLadders) {
        auto dots = [type = ladder.type](Call& call) {
            const LadderEvent& one = ladderEventOf(type);
            for (const auto& [need, goods] : steps(*one.ladder).members())
                if (stateOf(call, one, std::atoll(need.c_str())) == claimable) return Json::list({true});
            return Json::list({false});
        };
        auto settle = [type = ladder.type](Call& call, const Json& record) {
            endRound(call, ladderEventOf(type), record);
        };
        ladderEvents().emplace_back(ladder, CentreEventPara{.type = ladder.type,
                                                            .title = ladder.title,
                                                            .place = ladder.place,
                                                            .fromDay = ladder.fromDay,
                                                            .dots = dots,
                                                            .settle = settle});
    }
    return true;
}();
}  // namespace
