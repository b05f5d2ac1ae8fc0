// The seasons of the ranked teams. At its end, a season pays each player who has played in it for the tier reached. The
// new season begins with the first star of a lower metal. In an account, `rank.season` is the season to which the
// player's stars belong, and `rank.from` is the number of matches played before it.

#include "server/features/Seasons.h"

#include "server/features/Honours.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Ranks.h"
#include "server/features/Tiers.h"
#include "server/features/Titles.h"
#include "server/features/Wardrobe.h"
#include "server/Money.h"

namespace {
constexpr int kNothingDue = 311;  // error code
// Matchmaking closes this long before the end of a season, so that running matches still count for it.
constexpr int64_t kClosedMillis = 10 * 60'000;

bool hasSeasonEnded(Call& call) {
    const int current = rankedSeason(call.server.now());
    return call.account["rank"]["season"].integer(current) < current;
}

int64_t teamMatches(const Json& account) { return account["progress"]["teamMatches"].integer(); }
bool hasPlayed(const Json& account) {
    const Json& rank = account["rank"];
    // Old accounts have no `from`. Only matches bring stars, so more than one star shows that the player has played.
    const int64_t defaultFrom = rank["stars"].integer() > 1 ? -1 : 0;
    return teamMatches(account) > rank["from"].integer(defaultFrom);
}

// Returns the stars that the player has won this month, before the account enters the new season. Only old servers
// counted matches before that, and added these stars to the old season.
int64_t starsWonEarly(Call& call) {
    const Json& won = call.account["starWelfare"]["season"];
    return won["period"].integer() == periodAt(Period::month, call.server.now()) ? won["stars"].integer() : 0;
}

void startSeason(Call& call) {
    paySeason(call, "rank");
    // The player has earned these with the old season's stars.
    grantEarnedTitles(call);
    grantEarnedWearables(call);
    const int64_t stars = starsAfterSeason(call.account["rank"]["stars"].integer());
    call.account.ensure("rank")
        .set("stars", stars + starsWonEarly(call))
        .set("season", rankedSeason(call.server.now()))
        .set("from", teamMatches(call.account));
}
// Players who haven't played in the season aren't told about its end: the new season begins at once.
void startMissedSeason(Call& call) {
    if (hasSeasonEnded(call) && !hasPlayed(call.account)) startSeason(call);
}

Json rewardOf(int64_t tier) {
    for (const Json& row : tierRewards())
        if (row["rankId"].integer() == tier) return row;
    return Json::object();
}

// Returns what the hall shows at the end of a season; empty while the season runs.
Json seasonResult(Call& call) {
    if (!call.account["rank"]["season"].exists())
        call.account.ensure("rank").set("season", rankedSeason(call.server.now()));
    if (!hasSeasonEnded(call)) return Json::object();
    Json result = rewardOf(tierOf(call.server, call.accid)["id"].integer());
    result.set("lastSeasonId", call.account["rank"]["season"]).set("lastDanId", result["rankId"].integer());
    return result;
}

// Begins the new season. Returns the reward for the tier that the player reached in the old one.
Goods endSeason(Call& call) {
    Json tier = tierOf(call.server, call.accid);
    const Json tierReward = rewardOf(tier["id"].integer());
    storeSeason(call.account, "team", tier.set("rank", paySeason(call, "rank")),
                call.account["rank"]["season"].integer());
    startSeason(call);
    return {.gold = tierReward["gold"].integer(), .diamonds = tierReward["diamonds"].integer()};
}
Json claim(Call& call) {
    if (!hasSeasonEnded(call)) return refused(kNothingDue, "赛季奖励已经领过啦");
    return ok(reward(call, endSeason(call)));
}

Feature seasons("seasons", [](Handlers& on) {
    on.link("match_get", [](Call& call) {
        const int64_t now = call.server.now(), end = periodEnd(Period::month, now);
        return ok({{"seasonId", rankedSeason(now)},
                   {"switch", end - now > kClosedMillis},
                   {"endTime", end / 1000},
                   {"rank", tierOf(call.server, call.accid)}});
    });
    on.link("get_match_reward", [](Call& call) {
        return ok({{"matchStage", rankedSeason(call.server.now())}, {"rankAward", tierRewards()}});
    });
    on.link("receive_season_reward", claim);
    on.periodEnd(startMissedSeason);
    on.hall("matchSettle", seasonResult);
    on.hall("matchStage", [](Call& call) { return Json(rankedSeason(call.server.now())); });
});
}  // namespace

void endRankedSeason(Call& call) {
    if (!hasSeasonEnded(call)) return;
    if (hasPlayed(call.account)) sendUnclaimed(call, "排位赛季", endSeason(call));
    else startSeason(call);
}
