// Events with rewards for payments and for spending diamonds. They count a day or a whole round, and either the total
// or the largest payment.

#include <algorithm>
#include <list>

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/PeriodEnds.h"
#include "server/Products.h"

namespace {
// Sets up one centre event for each row of `kLadders` and serves them all with the same page and
// claim handlers. What a player has paid or spent is summed afresh from `spendingBetween`; the
// player's record holds just a day and the list of steps claimed. Handlers reach that list through
// `claimedSteps`, which also starts a new list when the day changes and mails what earlier days
// left unclaimed. When a round is settled, `endRound` mails the rest.
constexpr int kRefused = 1;

struct Ladder {
    // The key of the ladder's steps in the economy table, and what `ladderEventOf` searches for,
    // so it must differ in each row.
    int type;
    const char* title;
    int place, fromDay;
    bool daily;
    // Picks the field of `Spending` that counts for this ladder. The same code can thus compare
    // total payments, the largest payment or spent diamonds with the steps.
    int64_t Spending::*measure;
    const char* rowTitle;  // shown before the amount in each row of the event's page
};
constexpr Ladder kLadders[] = {
    {2, "每日累充", 40, 2, true, &Spending::paidYuan, "今日充值"},
    {3, "累计充值", 42, 3, false, &Spending::paidYuan, "累计充值"},
    {4, "每日单充", 44, 4, true, &Spending::largestYuan, "今日单笔充值"},
    {5, "单笔充值", 46, 5, false, &Spending::largestYuan, "单笔充值"},
    {8, "每日消费", 30, 2, true, &Spending::spentDiamonds, "今日消费"},
    {9, "累计消费", 32, 3, false, &Spending::spentDiamonds, "累计消费"},
};

// Joins a row of `kLadders` to its event. The pointer stays valid because the table is static.
struct LadderEvent {
    LadderEvent(const Ladder& source, CentreEventPara para) : ladder(&source), event(std::move(para)) {}
    const Ladder* ladder;
    CentreEvent event;
};
// A list keeps its elements in place while others are added, so pointers and references to them
// stay valid. As a local static, it's created at first use, whatever part of the start-up asks for
// it first.
std::list<LadderEvent>& ladderEvents() {
    static std::list<LadderEvent> instance;
    return instance;
}

const Json& steps(const Ladder& ladder) { return Economy::at("activities.ladders")[std::to_string(ladder.type)]; }

// A daily ladder counts from the start of today, any other from the start of the running round.
// Both windows reach to the start of tomorrow, so that today's spending is included.
int64_t amountOf(Call& call, const LadderEvent& ladderEvent) {
    const int64_t now = call.server.now(), today = gameDay(now);
    return spendingBetween(call, ladderEvent.ladder->daily ? dayStart(today) : ladderEvent.event.start(now),
                           dayStart(today + 1)).*
           ladderEvent.ladder->measure;
}

// Returns the rewards that the player has reached in this time and not claimed.
Goods unclaimed(Call& call, const Ladder& ladder, int64_t from, int64_t to, const Json& claimedSteps) {
    const int64_t amount = spendingBetween(call, from, to).*ladder.measure;
    Goods total;
    // The keys are the amounts needed, as text. Several steps can be due at once: with steps at 6,
    // 30 and 100, an amount of 50 and 6 already claimed, the total holds just the reward for 30.
    for (const auto& [need, goods] : steps(ladder).members())
        if (const int64_t step = std::atoll(need.c_str()); amount >= step && !claimedSteps.contains(step))
            total += goodsIn(goods.text());
    return total;
}

// Returns the unclaimed rewards of a daily ladder, for all days from the record's day to the one before `end`.
Goods unclaimedDays(Call& call, const LadderEvent& ladderEvent, const Json& record, int64_t end) {
    Goods total;
    const int64_t recordDay = record["day"].integer();
    // Each day is summed by itself, since a daily ladder starts from zero every day. The claimed
    // list belongs to the record's day; on later days nothing was claimed, or the record would
    // have moved on. With a record of day 103, a round from day 101 and `end` 106, days 103 to 105
    // are paid, the first without its claimed steps.
    for (int64_t day = std::max(recordDay, gameDay(ladderEvent.event.roundStart(record))); day < end; ++day)
        total += unclaimed(call, *ladderEvent.ladder, dayStart(day), dayStart(day + 1),
                           day == recordDay ? record["taken"] : Json());
    return total;
}

void endRound(Call& call, const LadderEvent& ladderEvent, const Json& record) {
    // The round is taken from the record and not from the clock, because the round to settle may
    // already be over.
    const int64_t from = ladderEvent.event.roundStart(record), to = ladderEvent.event.end(from);
    sendUnclaimed(call, ladderEvent.ladder->title,
                  ladderEvent.ladder->daily ? unclaimedDays(call, ladderEvent, record, gameDay(to))
                                            : unclaimed(call, *ladderEvent.ladder, from, to, record["taken"]));
}

// Returns the steps whose rewards the player has claimed, today if the ladder is daily.
Json& claimedSteps(Call& call, const LadderEvent& ladderEvent) {
    Json& record = ladderEvent.event.playerRecord(call);
    // A ladder for the whole round has the constant day 0, so its list isn't renewed by a change
    // of day.
    const int64_t day = ladderEvent.ladder->daily ? gameDay(call.server.now()) : 0;
    if (!record["taken"].isList() || record["day"].integer() != day) {
        // This must come before the reset below, which overwrites the day and the claimed steps
        // that `unclaimedDays` reads. Today is left out, as its rewards can still be claimed. A
        // record marked as closed gets no mail here.
        if (ladderEvent.ladder->daily && !record["closed"].flag())
            sendUnclaimed(call, ladderEvent.ladder->title, unclaimedDays(call, ladderEvent, record, day));
        record.set("day", day).set("taken", Json::list());
    }
    return record.ensure("taken");
}

// Not a mere query: through `claimedSteps` it can send mail and reset the record when a new day
// has begun.
RewardState stateOf(Call& call, const LadderEvent& ladderEvent, int64_t need) {
    return rewardState(claimedSteps(call, ladderEvent).contains(need), amountOf(call, ladderEvent) >= need);
}

const LadderEvent* requestedLadder(Call& call) {
    const auto found = std::ranges::find_if(ladderEvents(), [&](const LadderEvent& candidate) {
        // The id is computed for the current time, so a request must name the event as it is
        // numbered now. If it doesn't match or the event isn't running, the result is null and
        // callers must check it.
        return candidate.event.id(call.server.now()) == call.params["actId"].integer() &&
               candidate.event.isRunning(call);
    });
    return found == ladderEvents().end() ? nullptr : &*found;
}

Json page(Call& call) {
    const LadderEvent* ladderEvent = requestedLadder(call);
    if (!ladderEvent) return CentreEvent::endedReply();
    Json list = Json::list();
    for (const auto& [need, goods] : steps(*ladderEvent->ladder).members()) {
        const int64_t amount = std::atoll(need.c_str());
        list.push({{"need", amount},
                   {"state", int(stateOf(call, *ladderEvent, amount))},
                   {"reward", contentOf(goodsIn(goods.text()))}});
    }
    // `recharged` holds the ladder's own measure, so for types 8 and 9 it's an amount of diamonds.
    return ok({{"recharged", amountOf(call, *ladderEvent)}, {"title", ladderEvent->ladder->rowTitle}, {"list", list}});
}

Json claim(Call& call) {
    const LadderEvent* ladderEvent = requestedLadder(call);
    if (!ladderEvent) return CentreEvent::endedReply();
    // The request names a step, not the amount reached. With a step at 30 and 50 paid, 30 can be
    // claimed, but 50 is refused unless the table has that step too.
    const int64_t need = call.params["amount"].integer();
    const Json& goods = steps(*ladderEvent->ladder)[std::to_string(need)];
    if (!goods.exists() || stateOf(call, *ladderEvent, need) != claimable) return refused(kRefused, "现在还不能领取");
    // This marks the step as claimed in the player's record, so a repeated request finds it no
    // longer claimable.
    claimedSteps(call, *ladderEvent).push(need);
    return ok(reward(call, goodsIn(goods.text())));
}

Feature feature("rewardLadders", [](Handlers& on) {
    on.link("cumulative_recharge_page", page);
    on.link("cumulative_recharge_reward", claim);
    on.periodEnd([](Call& call) {
        // The returned lists aren't needed. The calls are made so that daily ladders mail their
        // old rewards even if the player doesn't open the page.
        for (const LadderEvent& ladderEvent : ladderEvents()) claimedSteps(call, ladderEvent);
    });
});

const LadderEvent& ladderEventOf(int type) {
    // The result of the search isn't checked, so `type` must be one from `kLadders` whose event is
    // already in the list.
    return *std::ranges::find(ladderEvents(), type,
                              [](const LadderEvent& candidate) { return candidate.ladder->type; });
}
// Returns the flag for the event's red dot.
Json dotsOf(Call& call, const LadderEvent& ladderEvent) {
    for (const auto& [need, goods] : steps(*ladderEvent.ladder).members())
        if (stateOf(call, ladderEvent, std::atoll(need.c_str())) == claimable) return Json::list({true});
    return Json::list({false});
}
const bool registered = [] {
    for (const Ladder& ladder : kLadders) {
        // The handlers capture the type and look up the event when called, because the event
        // doesn't exist yet while they are being made.
        auto dots = [type = ladder.type](Call& call) { return dotsOf(call, ladderEventOf(type)); };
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
