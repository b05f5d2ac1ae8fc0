// The recharge ranking of a week. Its first places are paid by letter when the week is over.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Mail.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
constexpr const char* kBoard = "recharge";
constexpr int64_t kShown = 50;

const Json& tiers() { return Economy::at("activities.rankCloud"); }

// The score stands in the player's record until that of another week takes its place: by then it has been paid.
void payLast(Call& call, const Json& record) {
    const int64_t over = record["until"].integer(), value = record["score"].integer();
    if (value <= 0) return;
    const int64_t place = placeAtMoment(call.server, kBoard, Period::week, over - 1, value);
    for (const Json& tier : tiers()) {
        if (place > tier["to"].integer()) continue;
        return sendMail(call, "充值排行奖励", "上周你排在第" + std::to_string(place) + "名，奖励请查收！",
                        goodsIn(tier["goods"].text()));
    }
}

const CentreEvent event({.type = 22, .title = "充值排行", .place = 60, .fromDay = 3, .settle = payLast});

void recordScore(Call& call) {
    if (!event.isRunning(call)) return;
    event.playerRecord(call)
        .set("score", scoreOf(call.server, call.accid, kBoard, Period::week))
        .set("until", event.end(call.server.now()));
}
OnPayment paid(recordScore);

Json page(Call& call) {
    recordScore(call);
    const Standings all = standings(call.server, kBoard, Period::week);
    Json list = Json::list();
    for (int64_t i = 0; i < std::min(kShown, all.size()); ++i)
        list.push(cardOf(call.server, all[i].accid).set("rank", i + 1).set("score", all[i].value));
    Json rewards = Json::list();
    int64_t first = 1;
    for (const Json& tier : tiers()) {
        const int64_t last = tier["to"].integer();
        rewards.push(
            {{"rank", first == last ? std::to_string(last) : std::to_string(first) + "-" + std::to_string(last)},
             {"props", itemsOf(goodsIn(tier["goods"].text()))}});
        first = last + 1;
    }
    const int64_t own = all.placeOf(call.accid);
    return ok({{"list", list},
               {"rewards", rewards},
               {"rank", own > 0 ? own : -1},
               {"score", scoreOf(call.server, call.accid, kBoard, Period::week)}});
}

Feature feature("rankCloud", [](Handlers& on) { event.link(on, "recharge_rank_rank", page); });
}  // namespace
