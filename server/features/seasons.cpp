// The ranked teams' seasons. Who comes back after one has ended is paid once for the tier reached in it, and begins the
// new one with the first star of a lower metal. `rank.season` of an account is the season that its stars belong to.

#include "server/features/Honours.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/World.h"

namespace {
constexpr int kNothingDue = 311;

bool isDue(const Json& account) { return account["rank"]["season"].integer(kRankedSeason) < kRankedSeason; }

Json rewardOf(int64_t tier) {
    for (const Json& row : tierRewards())
        if (row["rankId"].integer() == tier) return row;
    return Json::object();
}

Json settlement(Call& call) {
    if (!call.account["rank"]["season"].exists()) call.account.put("rank").set("season", kRankedSeason);
    if (!isDue(call.account)) return Json::object();
    Json due = rewardOf(tierOf(call.account)["id"].integer());
    due.set("lastDanId", due["rankId"].integer());
    return due;
}
HallPart due("matchSettle", settlement);

Json claim(Call& call) {
    if (!isDue(call.account)) return refused(kNothingDue, "赛季奖励已经领过啦");
    const Json earned = rewardOf(tierOf(call.account)["id"].integer());
    const int64_t stars = starsAfterSeason(call.account);
    const int64_t place = placeOf(standings(call.server, "teamStars"), call.accid);
    noteSeason(call.account, "team", tierOf(call.account).set("rank", place), call.account["rank"]["season"].integer());
    call.account.put("rank").set("stars", stars).set("season", kRankedSeason);
    return ok(reward(call, {.gold = earned["gold"].integer(), .diamonds = earned["diamonds"].integer()}));
}

Feature seasons("seasons", [](Replies& on) {
    on.link("match_get", [](Call& call) {
        return ok({{"seasonId", kRankedSeason},
                   {"switch", true},
                   {"endTime", seasonEnds(call.server.now()) / 1000},
                   {"rank", tierOf(call.account)}});
    });
    on.link("get_match_reward",
            [](Call&) { return ok({{"matchStage", kRankedSeason}, {"rankAward", tierRewards()}}); });
    on.link("receive_season_reward", claim);
});
}  // namespace
