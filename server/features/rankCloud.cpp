// The event with the weekly recharge ranking. The first places are paid by mail when the week is over.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Mail.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr const char* kBoard = "recharge";
constexpr int64_t kMaxRows = 50;

// The tiers must be in order of rising `to`: `payLastRound` takes the first that reaches the
// place, and `page` starts each tier after the one before.
const Json& tiers() { return Economy::at("activities.rankCloud"); }

// Pays the player for the last round, whose score is in `record`.
void payLastRound(Call& call, const Json& record) {
    const int64_t end = record["until"].integer(), value = record["score"].integer();
    if (value <= 0) return;
    // `end` itself is already outside the round, so the place is looked up one moment earlier.
    const int64_t place = placeAtMoment(call.server, kBoard, Period::week, end - 1, value);
    for (const Json& tier : tiers()) {
        // With tiers up to 1 and up to 3, place 2 passes over the first and gets the second. A
        // place after the last tier gets no mail.
        if (place > tier["to"].integer()) continue;
        return sendMail(call, "充值排行奖励", "上周你排在第" + std::to_string(place) + "名，奖励请查收！",
                        goodsIn(tier["goods"].text()));
    }
}

const CentreEvent event({.type = 22, .title = "充值排行", .place = 60, .fromDay = 3, .settle = payLastRound});

// Keeps the score and the end of the round, from which `payLastRound` works later. It runs at
// payments and visits of the page, so a player who doesn't open the page is recorded too.
void recordScore(Call& call) {
    if (!event.isRunning(call)) return;
    event.playerRecord(call)
        .set("score", scoreOf(call.server, call.accid, kBoard, Period::week))
        .set("until", event.end(call.server.now()));
}

Json page(Call& call) {
    recordScore(call);
    const Standings ranking = standings(call.server, kBoard, Period::week);
    Json list = Json::list();
    for (int64_t i = 0; i < std::min(kMaxRows, ranking.size()); ++i)
        list.push(publicDataOf(call.server, ranking[i].accid).set("rank", i + 1).set("score", ranking[i].value));
    Json rewards = Json::list();
    // Each tier names just its last place. Tiers up to 1 and up to 3 become "1" and "2-3".
    int64_t first = 1;
    for (const Json& tier : tiers()) {
        const int64_t last = tier["to"].integer();
        rewards.push(
            {{"rank", first == last ? std::to_string(last) : std::to_string(first) + "-" + std::to_string(last)},
             {"props", itemsOf(goodsIn(tier["goods"].text()))}});
        first = last + 1;
    }
    const int64_t ownPlace = ranking.placeOf(call.accid);
    return ok({{"list", list},
               {"rewards", rewards},
               {"rank", ownPlace > 0 ? ownPlace : -1},
               {"score", scoreOf(call.server, call.accid, kBoard, Period::week)}});
}

Feature feature("rankCloud", [](Handlers& on) {
    event.link(on, "recharge_rank_rank", page);
    on.payment(recordScore);
});
}  // namespace
