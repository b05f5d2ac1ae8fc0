// The black hole's season: its tasks, the stars of its matches, what leaving one early costs, and what the tier reached
// pays at the end. `blackHole.season` of an account is the season that its stars belong to.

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
#include "server/features/UserInfo.h"
#include "server/Residents.h"

namespace {
constexpr int kNothingDue = 311, kNoTask = 312, kNothingToRestore = 313;
constexpr int kMostStars = 7;                     // of one match
constexpr int kLossStars = 1, kLeavingStars = 2;  // by leaving early: as the last one, and on top of that
constexpr int kRestoresADay = 3;
constexpr int64_t kDayMillis = 24 * 3600'000;
enum Task : int { toDo, claimable, claimed };

// The rewards' items as this list writes them: "45001-1,45002-1".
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

// --- Its tasks, by economy.json: what counts, how often, and what it pays

Json tasks(const Json& account) {
    const Json& done = account["blackHole"]["tasks"];
    Json list = Json::list();
    for (const Json& task : Economy::at("blackHoleTasks")) {
        const int id = int(list.size()) + 1;
        const Goods goods = goodsIn(task["goods"].text());
        Json reward = Json::list();
        if (goods.gold) reward.push({{"id", int(ItemId::gold)}, {"num", goods.gold}});
        if (goods.diamonds) reward.push({{"id", int(ItemId::diamonds)}, {"num", goods.diamonds}});
        for (const Prop& prop : goods.props) reward.push({{"id", prop.id}, {"num", prop.num}});
        const int64_t count = done[task["counts"].text()].integer();
        const bool taken = account["blackHole"]["claimed"].contains(id);
        list.push({{"id", id},
                   {"des", task["text"]},
                   {"done", count},
                   {"pram", task["times"]},
                   {"receive", int(taken                              ? claimed
                                   : count >= task["times"].integer() ? claimable
                                                                      : toDo)},
                   {"reward", std::move(reward)}});
    }
    return list;
}

Json claimTask(Call& call) {
    const Json all = tasks(call.account);
    const int64_t id = call.params["taskId"].integer();
    for (const Json& task : all) {
        if (task["id"].integer() != id || task["receive"].integer() != claimable) continue;
        Json& taken = call.account.ensure("blackHole").ensure("claimed");
        if (!taken.isList()) taken = Json::list();
        taken.push(id);
        return ok(reward(call, goodsIn(Economy::at("blackHoleTasks")[int(id) - 1]["goods"].text())));
    }
    return refused(kNoTask, "任务还没有完成");
}

// --- Its end

bool hasSeasonEnded(Call& call) {
    const int running = blackHoleSeason(call.server.now());
    return call.account["blackHole"]["season"].integer(running) < running;
}

bool hasPlayed(const Json& hole) {
    return hole.has("tasks") ? hole["tasks"]["matches"].integer() > 0 : hole["stars"].integer() > 0;
}

void startSeason(Call& call) {
    paySeason(call, "blackHole");
    Goods left;
    const Json last = tasks(call.account);
    for (const Json& task : last)
        if (task["receive"] == int(claimable))
            left += goodsIn(Economy::at("blackHoleTasks")[int(task["id"].integer()) - 1]["goods"].text());
    sendUnclaimed(call, "黑洞任务", left);
    const int64_t stars = blackHoleStarsAfterSeason(call.account["blackHole"]["stars"].integer());
    call.account.ensure("blackHole")
        .set("stars", stars)
        .set("season", blackHoleSeason(call.server.now()))
        .set("tasks", Json::object())
        .set("claimed", Json::list());
}
// Who has played no match in it isn't told of its end.
const OnPeriodEnd ending([](Call& call) {
    if (hasSeasonEnded(call) && !hasPlayed(call.account["blackHole"])) startSeason(call);
});

// The tier that the new season begins with.
int64_t nextTier(Call& call) { return blackHoleTierOf(call.server, call.accid)["newRank"].integer(); }

Json rewardOf(Call& call) {
    const Json tier = blackHoleTierOf(call.server, call.accid)["id"];
    for (Json row : blackHoleTierRewards())
        if (row["rank"] == tier) return row;
    return Json::object();
}

Json settlement(Call& call) {
    if (!call.account["blackHole"]["season"].exists())
        call.account.ensure("blackHole").set("season", blackHoleSeason(call.server.now()));
    if (!hasSeasonEnded(call)) return Json::object();
    return {{"lastSeasonId", call.account["blackHole"]["season"]},
            {"rankId", blackHoleTierOf(call.server, call.accid)["id"]},
            {"reward", rewardOf(call)},
            {"newSeason", {{"rankId", nextTier(call)}}}};
}
HallPart due("blackHoleMatchSettle", settlement);

// Begins the next one, and tells what the tier reached has earned.
Goods endSeason(Call& call) {
    const Json earned = rewardOf(call);
    Goods goods{.gold = earned["gold"].integer(), .diamonds = earned["diamonds"].integer()};
    for (const Json& prop : earned["prop"]) goods.props.push_back({int(prop["id"].integer()), prop["num"].integer()});
    noteSeason(call.account, "hole", blackHoleTierOf(call.server, call.accid),
               call.account["blackHole"]["season"].integer());
    startSeason(call);
    return goods;
}
Json claimSeason(Call& call) {
    if (!hasSeasonEnded(call)) return refused(kNothingDue, "赛季奖励已经领过啦");
    return ok(reward(call, endSeason(call)));
}

// --- What the lobby shows

bool hasUnreportedEscape(const Json& account) { return !account["blackHole"]["escape"]["told"].flag(true); }

int64_t restoredToday(Call& call) {
    const Json& ads = call.account["blackHole"]["restored"];
    return ads["day"].integer() == gameDay(call.server.now()) ? ads["times"].integer() : 0;
}

Json info(Call& call) {
    const Json last = settlement(call), tier = blackHoleTierOf(call.server, call.accid);
    const int64_t now = call.server.now(), left = periodEnd(Period::month, now) - dayStart(gameDay(now));
    const int running = blackHoleSeason(now);
    Json told{{"seasonId", running},
              {"seasonInfo", {{"id", tier["id"]}, {"name", tier["name"]}, {"star", tier["star"]}}},
              {"taskList", tasks(call.account)},
              {"isEscapee", int(hasUnreportedEscape(call.account))},
              {"activityInfo",
               {{"conf",
                 {{"cycle", Json::list({{{"id", running},
                                         {"beginTime", firstDayOf(Period::month, now, "%m.%d")},
                                         {"endTime", lastDayOf(Period::month, now, "%m.%d")},
                                         {"remainingDays", left / kDayMillis},
                                         {"rankAward", rewardRows()}}})},
                  {"base", {{"seeNum", restoredToday(call)}, {"watchAd", kRestoresADay}}}}}}}};
    if (last.size() > 0) told.set("lastSeasonInfo", last);
    return ok(std::move(told));
}

// --- Leaving early

// The game asks in the lobby; its report of the match may still be on its way. Once the player has read it, it says so.
Json settleEscape(Call& call) {
    abandonBlackHoleMatch(call);
    Json& escape = call.account.ensure("blackHole").ensure("escape");
    if (call.params["told"].flag()) escape.set("told", true);
    const bool told = !hasUnreportedEscape(call.account);
    const Json cost{{"runStar", told ? 0 : -escape["forLeaving"].integer()},
                    {"addStar", told ? 0 : -escape["lost"].integer()}};
    return ok(Json::list({cost}));
}

Json restore(Call& call) {
    Json& hole = call.account.ensure("blackHole");
    const int64_t stars = hole["escape"]["forLeaving"].integer();
    if (stars <= 0) return refused(kNothingToRestore, "没有可以恢复的积分");
    const int64_t times = restoredToday(call);
    if (times >= kRestoresADay) return refused(kNothingToRestore, "今日次数已用完");
    hole.ensure("escape").set("forLeaving", 0);
    hole.set("restored", {{"day", gameDay(call.server.now())}, {"times", times + 1}});
    hole.addTo("stars", stars);
    return ok();
}

UserInfoPart rank("blackHoleRank", [](Call& call) -> Json {
    const Json tier = blackHoleTierOf(call.server, call.accid);
    return {{"id", tier["id"]}, {"star", tier["star"]}};
});

Feature season("blackHoleSeason", [](Handlers& on) {
    on.link("devour_info", info);
    on.link("devour_task_receive", claimTask);
    on.link("devour_receiveLastSeasonReward", claimSeason);
    on.link("blackHoleEscapeSettle", settleEscape);
    on.link("seeAdRunPunishment", restore);
});
}  // namespace

void endBlackHoleSeason(Call& call) {
    if (!hasSeasonEnded(call)) return;
    if (hasPlayed(call.account["blackHole"])) sendUnclaimed(call, "黑洞赛季", endSeason(call));
    else startSeason(call);
}

void settleBlackHoleMatch(Call& call, bool together) {
    const int64_t place = std::max<int64_t>(1, call.params["place"].integer(1));
    Json& hole = call.account.ensure("blackHole");
    hole.addTo("stars", std::clamp<int64_t>(call.params["stars"].integer(), 0, kMostStars));
    hole.ensure("tasks")
        .addTo("kills", std::max<int64_t>(0, call.params["kill"].integer()))
        .addTo("matches", 1)
        .addTo("together", int(together));
    if (!hasPaidMatchLeft(call)) return;
    countPaidMatch(call);
    for (const auto& [upTo, goods] : Economy::at("match.blackHole").members()) {
        if (place > Json(upTo).integer()) continue;
        return addToMail(call, "黑洞大战奖金", "每一局都有奖金，攒在这封信里，随时来领。", goodsIn(goods.text()));
    }
}

void abandonBlackHoleMatch(Call& call) {
    if (roomOf(call.server, call.accid)["model"] != "devour") return;
    Matches::of(call.server).leave(call.accid);
    call.account.erase("room");
    endBlackHoleSeason(call);
    Json& hole = call.account.ensure("blackHole");
    const int64_t stars = hole["stars"].integer(), lost = std::min<int64_t>(stars, kLossStars + kLeavingStars);
    hole.set("stars", stars - lost);
    hole.set("escape", {{"lost", lost}, {"forLeaving", std::min<int64_t>(lost, kLeavingStars)}, {"told", false}});
}
