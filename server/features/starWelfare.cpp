// Rewards for the stars that a player wins in ranked teams. There are steps for a day's stars and for those of a
// season, which is a month. Each step has a plain and a luxury reward.

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
// Counts stars for the current day and month, and pays rewards for the steps reached. `addStar`
// adds to both counts after a ranked team match, `index` shows them, and `claim` pays one reward
// at a time. They reach the record through `recordOf`, which first lets `endSpans` close a day or
// season that is over, so old stars don't count for the new one.
constexpr int kNotYet = 1, kAlreadyClaimed = 2;  // error codes

struct Span {
    const char* name;  // in economy.json and in the player's record
    Period period;
};
constexpr Span kSpans[] = {{"day", Period::day}, {"season", Period::month}};  // index: the `type` of a claim

const Json& steps(const Span& span) { return Economy::at("stars").at(span.name); }

void endSpans(Call& call) {
    Goods unclaimed;
    for (const Span& span : kSpans) {
        Json& record = call.account.ensure("starWelfare").ensure(span.name);
        const int64_t current = periodAt(span.period, call.server.now());
        // A record without a period differs from the current one too, so a new player's first
        // record is also created below.
        if (record["period"].integer() == current) continue;
        // Collects before the record is replaced, which would lose the stars and claims. Only
        // plain rewards are made up for; a luxury reward that was not claimed lapses.
        for (const Json& step : steps(span))
            if (record["stars"].integer() >= step["stars"].integer() && !record["plain"].contains(step["stars"]))
                unclaimed += goodsIn(step["plain"].text());
        record = {{"period", current}, {"stars", 0}, {"plain", Json::list()}, {"luxury", Json::list()}};
    }
    sendUnclaimed(call, "升星福利", unclaimed);
}

// Returns the stars and claimed rewards of the current day or season.
Json& recordOf(Call& call, const Span& span) {
    // Must come before the record is fetched, or callers could read and change that of an ended
    // day or season.
    endSpans(call);
    return call.account.ensure("starWelfare").ensure(span.name);
}

// `status` tells whether the stars suffice, and the other two whether that reward has been
// claimed. `redDot` relies on these being 0 or 1.
Json stepRows(Call& call, const Span& span) {
    const Json& record = recordOf(call, span);
    Json list = Json::list();
    for (const Json& step : steps(span))
        list.push({{"num", step["stars"]},
                   {"status", int(record["stars"].integer() >= step["stars"].integer())},
                   {"rewardStatus", int(record["plain"].contains(step["stars"]))},
                   {"specialRewardStatus", int(record["luxury"].contains(step["stars"]))},
                   {"reward", itemsOf(goodsIn(step["plain"].text()))},
                   {"specialReward", itemsOf(goodsIn(step["luxury"].text()))}});
    return list;
}

Json index(Call& call) {
    const int64_t now = call.server.now();
    return ok({{"beginTime", firstDayOf(Period::month, now, "%Y-%m-%d 00:00:00")},
               {"endTime", lastDayOf(Period::month, now, "%Y-%m-%d 23:59:59")},
               {"seasonStar", recordOf(call, kSpans[1])["stars"]},
               {"dailyTask", stepRows(call, kSpans[0])},
               {"seasonTask", stepRows(call, kSpans[1])}});
}

Json claim(Call& call) {
    // The comparison gives 1 for the season and 0 for anything else, so an unknown type counts as
    // the day and stays inside the array.
    const Span& span = kSpans[call.params["type"].integer() == 1];
    const char* rewardKind = call.params["special"].integer() == 1 ? "luxury" : "plain";
    Json& record = recordOf(call, span);
    for (const Json& step : steps(span)) {
        // `num` must equal the stars of a step. A number between two steps matches none and ends
        // in the last refusal.
        if (step["stars"].integer() != call.params["num"].integer()) continue;
        if (record["stars"].integer() < step["stars"].integer()) return refused(kNotYet, "星星还不够");
        if (record[rewardKind].contains(step["stars"])) return refused(kAlreadyClaimed, "奖励已领取");
        // Stored by the step's number of stars, which `endSpans` and `stepRows` look up, so
        // changing that number in the table makes the step claimable again.
        record.ensure(rewardKind).push(step["stars"]);
        return ok(reward(call, goodsIn(step[rewardKind].text())));
    }
    return refused(kNotYet, "没有这个奖励");
}

void addStar(Call& call, const MatchResult& match) {
    if (match.mode != arena::team || match.stars <= 0) return;
    // The first match after midnight or a change of month finds a fresh record, since `recordOf`
    // has closed the old one.
    for (const Span& span : kSpans) recordOf(call, span).addTo("stars", 1);
}

// A reached step keeps the dot on until both its plain and its luxury reward are claimed.
Json redDot(Call& call) {
    for (const Span& span : kSpans)
        for (const Json& step : stepRows(call, span))
            if (step["status"] == 1 && (step["rewardStatus"] == 0 || step["specialRewardStatus"] == 0)) return Json(1);
    return Json(0);
}

Feature stars("starWelfare", [](Handlers& on) {
    on.link("star_index", index);
    on.link("star_reward", claim);
    on.periodEnd(endSpans);
    on.match(addStar);
    on.hall("star_status", redDot);
});
}  // namespace
