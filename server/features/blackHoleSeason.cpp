// The season of the black hole: its tasks, the stars won in matches, the penalty for leaving a match early, and the
// reward at the end. `blackHole.season` in an account is the season to which the player's stars belong.

#include "server/Economy.h"
#include "server/features/BlackHole.h"
#include "server/features/History.h"
#include "server/features/Honours.h"
#include "server/features/Mail.h"
#include "server/features/Matches.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Ranks.h"
#include "server/features/Rooms.h"
#include "server/features/Seasons.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "server/Residents.h"

namespace {
constexpr int kNothingDue = 311, kNoTask = 312, kNothingToRestore = 313;  // error codes
constexpr int kMostStars = 7;                                             // the most stars that one match can bring
// Stars lost by leaving early: for the lost match, and as a penalty
constexpr int kLossStars = 1, kLeavingStars = 2;
constexpr int kMaxRestoresPerDay = 3;
constexpr int64_t kDayMillis = 24 * 3600'000;
enum TaskState : int { unfinished, claimable, claimed };

// Returns the rewards of all tiers. The game expects their items as text, too: "45001-1,45002-1".
Json rewardRows() {
    Json rows = Json::list();
    for (Json row : blackHoleTierRewards()) {
        std::string props;
        for (const Json& prop : row["prop"])
            props += (props.empty() ? "" : ",") + prop["id"].text() + "-" + prop["num"].text();
        rows.push(row.set("propStr", props));
    }
    return rows;
}

// --- Tasks. economy.json says what they count, how often, and what they pay.

TaskState stateOf(bool isClaimed, bool isFinished) {
    if (isClaimed) return claimed;
    return isFinished ? claimable : unfinished;
}

Json taskRows(const Json& account) {
    const Json& counts = account["blackHole"]["tasks"];
    Json list = Json::list();
    for (const Json& task : Economy::at("blackHoleTasks")) {
        const int id = int(list.size()) + 1;
        const Goods goods = goodsIn(task["goods"].text());
        Json reward = Json::list();
        if (goods.gold) reward.push({{"id", int(ItemId::gold)}, {"num", goods.gold}});
        if (goods.diamonds) reward.push({{"id", int(ItemId::diamonds)}, {"num", goods.diamonds}});
        for (const Prop& prop : goods.props) reward.push({{"id", prop.id}, {"num", prop.num}});
        const int64_t count = counts[task["counts"].text()].integer();
        const bool isClaimed = account["blackHole"]["claimed"].contains(id);
        list.push({{"id", id},
                   {"des", task["text"]},
                   {"done", count},
                   {"pram", task["times"]},
                   {"receive", int(stateOf(isClaimed, count >= task["times"].integer()))},
                   {"reward", std::move(reward)}});
    }
    return list;
}

Json claimTask(Call& call) {
    const Json rows = taskRows(call.account);
    const int64_t id = call.params["taskId"].integer();
    for (const Json& task : rows) {
        if (task["id"].integer() != id || task["receive"].integer() != claimable) continue;
        Json& claimedIds = call.account.ensure("blackHole").ensure("claimed");
        if (!claimedIds.isList()) claimedIds = Json::list();
        claimedIds.push(id);
        return ok(reward(call, goodsIn(Economy::at("blackHoleTasks")[int(id) - 1]["goods"].text())));
    }
    return refused(kNoTask, "任务还没有完成");
}

// --- End of the season

bool hasSeasonEnded(Call& call) {
    const int current = blackHoleSeason(call.server.now());
    return call.account["blackHole"]["season"].integer(current) < current;
}

bool hasPlayed(const Json& record) {
    return record.has("tasks") ? record["tasks"]["matches"].integer() > 0 : record["stars"].integer() > 0;
}

void startSeason(Call& call) {
    paySeason(call, "blackHole");
    Goods unclaimed;
    const Json rows = taskRows(call.account);
    for (const Json& task : rows)
        if (task["receive"] == int(claimable))
            unclaimed += goodsIn(Economy::at("blackHoleTasks")[int(task["id"].integer()) - 1]["goods"].text());
    sendUnclaimed(call, "黑洞任务", unclaimed);
    const int64_t stars = blackHoleStarsAfterSeason(call.account["blackHole"]["stars"].integer());
    call.account.ensure("blackHole")
        .set("stars", stars)
        .set("season", blackHoleSeason(call.server.now()))
        .set("tasks", Json::object())
        .set("claimed", Json::list());
}
// Players who haven't played in the season aren't told about its end: the new season begins at once.
void startMissedSeason(Call& call) {
    if (hasSeasonEnded(call) && !hasPlayed(call.account["blackHole"])) startSeason(call);
}

// Returns the tier in which the player begins the new season.
int64_t nextTier(Call& call) { return blackHoleTierOf(call.server, call.accid)["newRank"].integer(); }

Json rewardOf(Call& call) {
    const Json tier = blackHoleTierOf(call.server, call.accid)["id"];
    for (Json row : blackHoleTierRewards())
        if (row["rank"] == tier) return row;
    return Json::object();
}

// Returns what the hall shows at the end of a season; empty while the season runs.
Json seasonResult(Call& call) {
    if (!call.account["blackHole"]["season"].exists())
        call.account.ensure("blackHole").set("season", blackHoleSeason(call.server.now()));
    if (!hasSeasonEnded(call)) return Json::object();
    return {{"lastSeasonId", call.account["blackHole"]["season"]},
            {"rankId", blackHoleTierOf(call.server, call.accid)["id"]},
            {"reward", rewardOf(call)},
            {"newSeason", {{"rankId", nextTier(call)}}}};
}

// Begins the new season. Returns the reward for the tier that the player reached in the old one.
Goods endSeason(Call& call) {
    const Json tierReward = rewardOf(call);
    Goods goods{.gold = tierReward["gold"].integer(), .diamonds = tierReward["diamonds"].integer()};
    for (const Json& prop : tierReward["prop"])
        goods.props.push_back({int(prop["id"].integer()), prop["num"].integer()});
    storeSeason(call.account, "hole", blackHoleTierOf(call.server, call.accid),
                call.account["blackHole"]["season"].integer());
    startSeason(call);
    return goods;
}
Json claimSeason(Call& call) {
    if (!hasSeasonEnded(call)) return refused(kNothingDue, "赛季奖励已经领过啦");
    return ok(reward(call, endSeason(call)));
}

// --- The lobby

// Returns true if the player has left a match early and hasn't been told about the penalty.
bool hasUnreportedEscape(const Json& account) { return !account["blackHole"]["escape"]["told"].flag(true); }

int64_t restoredToday(Call& call) {
    const Json& restored = call.account["blackHole"]["restored"];
    return restored["day"].integer() == gameDay(call.server.now()) ? restored["times"].integer() : 0;
}

Json info(Call& call) {
    const Json lastSeason = seasonResult(call), tier = blackHoleTierOf(call.server, call.accid);
    const int64_t now = call.server.now(), remainingMillis = periodEnd(Period::month, now) - dayStart(gameDay(now));
    const int season = blackHoleSeason(now);
    Json reply{{"seasonId", season},
               {"seasonInfo", {{"id", tier["id"]}, {"name", tier["name"]}, {"star", tier["star"]}}},
               {"taskList", taskRows(call.account)},
               {"isEscapee", int(hasUnreportedEscape(call.account))},
               {"activityInfo",
                {{"conf",
                  {{"cycle", Json::list({{{"id", season},
                                          {"beginTime", firstDayOf(Period::month, now, "%m.%d")},
                                          {"endTime", lastDayOf(Period::month, now, "%m.%d")},
                                          {"remainingDays", remainingMillis / kDayMillis},
                                          {"rankAward", rewardRows()}}})},
                   {"base", {{"seeNum", restoredToday(call)}, {"watchAd", kMaxRestoresPerDay}}}}}}}};
    if (lastSeason.size() > 0) reply.set("lastSeasonInfo", lastSeason);
    return ok(std::move(reply));
}

// --- Leaving early

// Returns the penalty for leaving early. First leaves the match, because the game's report about that may still be on
// its way. The parameter `told` says that the player has seen the penalty. Such a request may arrive during the next
// match, which must go on.
Json settleEscape(Call& call) {
    const bool told = call.params["told"].flag();
    if (!told) abandonBlackHoleMatch(call);
    Json& escape = call.account.ensure("blackHole").ensure("escape");
    if (told) escape.set("told", true);
    const bool isReported = !hasUnreportedEscape(call.account);
    const Json cost{{"runStar", isReported ? 0 : -escape["forLeaving"].integer()},
                    {"addStar", isReported ? 0 : -escape["lost"].integer()}};
    return ok(Json::list({cost}));
}

// Gives the penalty's stars back after an ad.
Json restore(Call& call) {
    Json& record = call.account.ensure("blackHole");
    const int64_t stars = record["escape"]["forLeaving"].integer();
    if (stars <= 0) return refused(kNothingToRestore, "没有可以恢复的积分");
    const int64_t times = restoredToday(call);
    if (times >= kMaxRestoresPerDay) return refused(kNothingToRestore, "今日次数已用完");
    record.ensure("escape").set("forLeaving", 0);
    record.set("restored", {{"day", gameDay(call.server.now())}, {"times", times + 1}});
    record.addTo("stars", stars);
    return ok();
}

Feature season("blackHoleSeason", [](Handlers& on) {
    on.link("devour_info", info);
    on.link("devour_task_receive", claimTask);
    on.link("devour_receiveLastSeasonReward", claimSeason);
    on.link("blackHoleEscapeSettle", settleEscape);
    on.link("seeAdRunPunishment", restore);
    on.periodEnd(startMissedSeason);
    on.hall("blackHoleMatchSettle", seasonResult);
    on.userInfo("blackHoleRank", [](Call& call) -> Json {
        const Json tier = blackHoleTierOf(call.server, call.accid);
        return {{"id", tier["id"]}, {"star", tier["star"]}};
    });
});
}  // namespace

void endBlackHoleSeason(Call& call) {
    if (!hasSeasonEnded(call)) return;
    if (hasPlayed(call.account["blackHole"])) sendUnclaimed(call, "黑洞赛季", endSeason(call));
    else startSeason(call);
}

void settleBlackHoleMatch(Call& call, bool together) {
    const int64_t place = std::max<int64_t>(1, call.params["place"].integer(1));
    Json& record = call.account.ensure("blackHole");
    record.addTo("stars", std::clamp<int64_t>(call.params["stars"].integer(), 0, kMostStars));
    record.ensure("tasks")
        .addTo("kills", std::max<int64_t>(0, call.params["kill"].integer()))
        .addTo("matches", 1)
        .addTo("together", int(together));
    if (!hasPaidMatchLeft(call)) return;
    countPaidMatch(call);
    for (const auto& [lastPlace, goods] : Economy::at("match.blackHole").members()) {
        if (place > Json(lastPlace).integer()) continue;
        return addToMail(call, "黑洞大战奖金", "每一局都有奖金，攒在这封信里，随时来领。", goodsIn(goods.text()));
    }
}

void abandonBlackHoleMatch(Call& call) {
    if (roomOf(call.server, call.accid)["model"] != "devour") return;
    Matches::of(call.server).leave(call.accid);
    call.account.erase("room");
    endBlackHoleSeason(call);
    Json& record = call.account.ensure("blackHole");
    const int64_t stars = record["stars"].integer(), lost = std::min<int64_t>(stars, kLossStars + kLeavingStars);
    record.set("stars", stars - lost);
    record.set("escape", {{"lost", lost}, {"forLeaving", std::min<int64_t>(lost, kLeavingStars)}, {"told", false}});
}
