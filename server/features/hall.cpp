// Answers the hall when it opens: best scores, rank, seasons, and which entrances are open or have news.

#include "server/features/History.h"
#include "server/features/LengthRewards.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/Requests.h"
#include "server/Residents.h"

namespace {
// Puts the answer to `refresh_hall` together from the account's stored bests and from what other
// features report. refresh first counts the login, ends the guided match and marks the player as
// back, and only then reads the account, so that the answer includes these changes. Seasons last a
// month, and their limits are converted from milliseconds to seconds.
Json seasonOf(int id, int64_t now) {
    return {{"seasonId", id},
            {"switch", true},
            {"startTime", periodStart(Period::month, now) / 1000},
            {"endTime", periodEnd(Period::month, now) / 1000}};
}

Json refresh(Call& call) {
    countLogin(call);                                  // the game may have been open since yesterday
    call.account.ensure("user").set("is_new", false);  // the guided first match is over
    markBackInHall(call);
    const Json& endless = call.account["endless"];
    const int64_t now = call.server.now();
    const int64_t best = endless["best"].integer(), survival = call.account["survival"]["best"].integer();
    // A reward that needs an advertisement sets both of its fields below: the daily one to 1 and
    // the advert one to true.
    const Unclaimed lengths = unclaimedToday(call, DayTotal::endlessLength),
                    scores = unclaimedToday(call, DayTotal::survivalScore);
    Json data{{"new_fans", int(call.account["newFans"].flag())},
              {"endlessMaxLen", best},
              {"liveMaxScore", survival},
              {"endless_play", endless["played"].integer()},
              {"match", {{"rank", tierOf(call.server, call.accid)}}},
              {"blackHole", seasonOf(blackHoleSeason(now), now)},
              {"hall_rank_info", {{"endless", best}, {"survival", survival}}},
              {"endlessDailyReward", int(lengths != Unclaimed::nothing)},
              {"endlessForAdvert", lengths == Unclaimed::forAd},
              {"liveDailyReward", int(scores != Unclaimed::nothing)},
              {"liveForAdvert", scores == Unclaimed::forAd},
              {"lengthAct", lengthEvent(call)},
              {"act_popup_show", 0}};
    // Other features add their fields here. This comes last, so a field with the same name as one
    // above replaces it.
    for (const auto& [field, value] : call.server.handlers().hall) data.set(field, value(call));
    return ok(std::move(data));
}

Feature hall("hall", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("rank", {{"stars", 1}}); });
    on.link("refresh_hall", refresh);
    on.link("blackHoleGuideInfo", [](Call&) { return ok({{"noviceSwitch", "1"}}); });
});
}  // namespace
