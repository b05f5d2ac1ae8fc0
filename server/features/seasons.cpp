// The ranked teams' seasons. Who has played in one is paid once for the tier reached in it, and everybody begins the new one with
// the first star of a lower metal. `rank.season` of an account is the season that its stars belong to, `rank.from` how
// many matches there were before it.

#include "server/features/Seasons.h"

#include "server/features/Honours.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Ranks.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"

namespace {
constexpr int kNothingDue = 311;
constexpr int64_t kSettles = 10 * 60'000;  // so long before a season ends, nobody plays for it any more

bool hasSeasonEnded(Call& call) {
    const int running = rankedSeason(call.server.now());
    return call.account["rank"]["season"].integer(running) < running;
}

int64_t teamMatches(const Json& account) { return account["progress"]["teamMatches"].integer(); }
bool hasPlayed(const Json& account) {
    const Json& rank = account["rank"];
    const int64_t unknown = rank["stars"].integer() > 1 ? -1 : 0;  // stars come from matches
    return teamMatches(account) > rank["from"].integer(unknown);
}

// Of the new season's, before it has begun: an older server let who played on win them for the old one.
int64_t wonEarly(Call& call) {
    const Json& won = call.account["starWelfare"]["season"];
    return won["period"].integer() == periodAt(Period::month, call.server.now()) ? won["stars"].integer() : 0;
}

void startSeason(Call& call) {
    paySeason(call, "rank");
    const int64_t stars = starsAfterSeason(call.account["rank"]["stars"].integer());
    call.account.ensure("rank")
        .set("stars", stars + wonEarly(call))
        .set("season", rankedSeason(call.server.now()))
        .set("from", teamMatches(call.account));
}
const OnPeriodEnd season([](Call& call) {
    if (hasSeasonEnded(call) && !hasPlayed(call.account)) startSeason(call);
});

Json rewardOf(int64_t tier) {
    for (const Json& row : tierRewards())
        if (row["rankId"].integer() == tier) return row;
    return Json::object();
}

Json settlement(Call& call) {
    if (!call.account["rank"]["season"].exists())
        call.account.ensure("rank").set("season", rankedSeason(call.server.now()));
    if (!hasSeasonEnded(call)) return Json::object();
    Json due = rewardOf(tierOf(call.server, call.accid)["id"].integer());
    due.set("lastSeasonId", call.account["rank"]["season"]).set("lastDanId", due["rankId"].integer());
    return due;
}
HallPart due("matchSettle", settlement);
HallPart running("matchStage", [](Call& call) { return Json(rankedSeason(call.server.now())); });

// Begins the next one, and tells what the tier reached has earned.
Goods endSeason(Call& call) {
    Json tier = tierOf(call.server, call.accid);
    const Json earned = rewardOf(tier["id"].integer());
    noteSeason(call.account, "team", tier.set("rank", paySeason(call, "rank")),
               call.account["rank"]["season"].integer());
    startSeason(call);
    return {.gold = earned["gold"].integer(), .diamonds = earned["diamonds"].integer()};
}
Json claim(Call& call) {
    if (!hasSeasonEnded(call)) return refused(kNothingDue, "赛季奖励已经领过啦");
    return ok(reward(call, endSeason(call)));
}

Feature seasons("seasons", [](Handlers& on) {
    on.link("match_get", [](Call& call) {
        const int64_t now = call.server.now(), end = periodEnd(Period::month, now);
        return ok({{"seasonId", rankedSeason(now)},
                   {"switch", end - now > kSettles},
                   {"endTime", end / 1000},
                   {"rank", tierOf(call.server, call.accid)}});
    });
    on.link("get_match_reward", [](Call& call) {
        return ok({{"matchStage", rankedSeason(call.server.now())}, {"rankAward", tierRewards()}});
    });
    on.link("receive_season_reward", claim);
});
}  // namespace

void endRankedSeason(Call& call) {
    if (!hasSeasonEnded(call)) return;
    if (hasPlayed(call.account)) sendUnclaimed(call, "排位赛季", endSeason(call));
    else startSeason(call);
}
