// 总动员, the weekly event of the families. Members complete tasks in matches. The family reaches milestones, and the best
// of each group get another totem.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/FamilyMembers.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Posters.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
// The numbers are stored in tasks, sent to the game, and used as keys ("1", "2") of `renewed` in a
// player's record, so they must not change. Exclusive tasks live in the player's own record,
// common ones in the family's.
enum Kind { exclusive = 1, common };  // for one player, or for the family
// Stored in the records and sent in replies. An open task may still be in its cooldown, so whoever
// hands one out must check `refreshCdTime` as well.
enum Status { open, accepted };
enum Reward { notReached, ready, claimed };
constexpr int64_t kHourMillis = 3600'000, kDayMillis = 24 * kHourMillis;
// Milliseconds since the beginning of the week.
constexpr int64_t kStartOffset = 10 * kHourMillis, kEndOffset = 6 * kDayMillis + 20 * kHourMillis,
                  kCloseOffset = 6 * kDayMillis + 23 * kHourMillis;
// These two are in seconds, because replies send them so. The clock and the stored times are in
// milliseconds, hence the factor 1000 wherever they are added to one.
constexpr int64_t kTaskSeconds = 4 * 3600, kNewTaskSeconds = 300;
// A player with a lower score than kMinScore gets no reward for a place.
constexpr int kCommonTasks = 5, kExclusiveTasks = 3, kGroups = 3, kMinScore = 100;
// Factors for a task's score, in hundredths of a percent.
constexpr int64_t kUsualScoreRatio = 10000, kLuckyScoreRatio = 15000;
// Both boards divide by it, so that players and families are measured on the same scale. An
// activity of 250 gives 62 points, and one below 4 gives none.
constexpr int64_t kActivityPerScore = 4;  // activity of a resident that counts as one point
constexpr int64_t kGuestTotemPlaces = 3;  // places with a guest totem in the next week
// The link under which `accept` schedules the end of a task and under which `timeIsUp` is
// registered. Both must use the same name.
constexpr const char* kTimeIsUp = "familyEvent.timeIsUp";

// Lists in it are read by index: a tier is its name and the worst rank that still rises, a
// milestone is the family's score and the player's score that it needs. Stored tasks refer to
// their row by index too, so reordering the tasks changes those already handed out.
const Json& rules() { return table("families")["event"]; }

// --- The week

int64_t weekOf(int64_t now) { return periodAt(Period::week, now); }
int64_t startOf(int64_t now) { return periodStart(Period::week, now); }
// Limits the actions on tasks and the progress from matches, both ends included. Milestones can
// still be claimed after the end, because `claimMilestone` doesn't ask for this.
bool isRunning(int64_t now) {
    const int64_t since = now - startOf(now);
    return since >= kStartOffset && since <= kEndOffset;
}

// --- Scores. Those of residents are computed from the time, so last week's are still known.

int64_t ownScore(const Json& record, int64_t week) {
    // A record that nobody has touched since last week still has that week under `week`, and a
    // renewed one has it under `lastWeek`. With week 10 and last week 9 in the record, asking for
    // 8 or 11 gives 0.
    if (record["week"].integer() == week) return record["score"].integer();
    return record["lastWeek"].integer() == week ? record["lastScore"].integer() : 0;
}

// Prefix for the names of the players' ranked lists. The number of the week follows.
const std::string kScoreList = "familyEvent ";

// The time chooses both the residents' simulated activity and the players' list, so the last
// millisecond of a week gives that week's final board. The list's name must be built as in
// `enterLists` below, or players would be missing.
Standings playerStandings(LocalServer& server, int64_t at) {
    std::vector<Standing> residents;
    const std::vector<int64_t> activity = simulatedScores("activity", Period::week, at);
    // Residents are numbered from 1 and the scores from 0. Residents without a whole point are
    // left out.
    for (Resident who{1}; who.number <= int(activity.size()); ++who.number)
        if (const int64_t score = activity[size_t(who.number) - 1] / kActivityPerScore; score > 0)
            residents.push_back({who.accid(), score});
    return {server, kScoreList + std::to_string(weekOf(at)), std::move(residents)};
}

// The group follows from the number in the id alone, so a family stays in its group for good.
// Family 7 is in group 1.
int groupOf(const std::string& id) { return int(Json(id).integer()) % kGroups; }

// Only reads the record. A family that hasn't been looked at this week therefore counts with 0 for
// this week and keeps its score for the last one.
int64_t familyScore(LocalServer& server, const std::string& id, int64_t week) {
    return ownScore(readFamily(server, id)["event"], week);
}

// Returns the families of a group that have a score, the best first.
std::vector<FamilyScore> familiesInGroup(LocalServer& server, int group, int64_t at) {
    static constexpr FamilyMetric kScore{"event", familyScore};
    // Activity is turned into points before the families are ranked, with the same divisor as on
    // the players' board.
    std::vector<int64_t> residentScores = simulatedScores("activity", Period::week, at);
    for (int64_t& score : residentScores) score /= kActivityPerScore;
    std::vector<FamilyScore> families = familiesByMetric(server, kScore, weekOf(at), residentScores);
    // Families are dropped after sorting, so the position in the remaining list is the rank within
    // the group.
    std::erase_if(families, [group](const FamilyScore& one) { return one.score <= 0 || groupOf(one.id) != group; });
    return families;
}
// Ranks start at 1. A result of 0 means that the family isn't on the board, either because it has
// no score or because it belongs to another group.
int64_t rankIn(const std::vector<FamilyScore>& families, const std::string& id) {
    auto found = std::ranges::find(families, id, &FamilyScore::id);
    return found == families.end() ? 0 : found - families.begin() + 1;
}
int64_t scoreIn(const std::vector<FamilyScore>& families, const std::string& id) {
    const int64_t rank = rankIn(families, id);
    return rank ? families[size_t(rank) - 1].score : 0;
}

// --- Tasks

Json newTask(LocalServer& server, Kind kind, int64_t availableFrom = 0) {
    // One counter serves players and families, so an id is never used twice, and a task can be
    // found in either list by its id alone. The number also chooses the row: with 4 rows, task 6
    // uses row 2. As an exclusive task it would be a lucky one, because 6 is divisible by 3.
    const int64_t number = server.shared("families").addTo("tasks", 1)["tasks"].integer();
    const Json& all = rules()["tasks"];
    const Json& row = all[int(number % int64_t(all.size()))];
    return {{"uniqueId", "t" + std::to_string(number)},
            {"row", number % int64_t(all.size())},
            {"type", int(kind)},
            {"status", int(open)},
            {"current", 0},
            {"score", row["score"]},
            {"scoreRatio", kind == exclusive && number % 3 == 0 ? kLuckyScoreRatio : kUsualScoreRatio},
            {"refreshCdTime", availableFrom}};
}

// Joins the stored task with its row of the table for the game. Only the changing fields are
// stored, so everything else follows the current table.
Json taskRow(LocalServer& server, const Json& task) {
    const Json& row = rules()["tasks"][int(task["row"].integer())];
    Json record{{"taskId", row["id"]},
                {"taskQuality", row["quality"]},
                {"taskIcon", "familyevent_" + row["icon"].text()},
                {"desc", row["text"]},
                {"target", row["need"]},
                {"taskTime", kTaskSeconds},
                {"refreshCd", kNewTaskSeconds},
                {"clothingGrade", row["dress"].integer(1)},
                {"linkAddress", 6}};
    for (const char* field : {"uniqueId", "type", "status", "current", "score", "scoreRatio", "refreshCdTime"})
        record.set(field, task[field]);
    // A task that nobody is doing gets no `acceptor`. The field is missing in a new task and empty
    // in a released one, which reads the same.
    if (const std::string accid = task["by"].text(); !accid.empty()) {
        const Json card = publicDataOf(server, accid);
        record.set("acceptor", {{"accid", accid},
                                {"portrait", card["figure_url"]},
                                {"avatarFrame", card["picFrameId"]},
                                {"acceptTime", task["at"]}});
    }
    return record;
}

// The progress is lost, but the id and the score stay. Emptying `by` matters as much as the
// status, because `acceptedTask` searches by that field.
void releaseTask(Json& task) { task.set("status", int(open)).set("current", 0).set("by", "").set("at", 0); }

// Releases tasks whose time is up or whose player has left the family. Then fills the list.
void updateTasks(LocalServer& server, Json& event, Kind kind, const Json& members = {}) {
    Json& tasks = event.ensure("tasks");
    const int64_t now = server.now();
    for (int i = 0; i < int(tasks.size()); ++i) {
        const int64_t availableFrom = tasks[i]["refreshCdTime"].integer();
        // The clock may have been ahead when the task was created.
        if (cooldownEnd(availableFrom, now, kNewTaskSeconds * 1000) != availableFrom)
            tasks.item(i).set("refreshCdTime", 0);
        if (tasks[i]["status"] != int(accepted)) continue;
        // Otherwise the task would last four hours longer than the clock was ahead, and block the
        // player's next one for as long.
        if (tasks[i]["at"].integer() > now) tasks.item(i).set("at", now);  // the clock was ahead
        const bool isExpired = tasks[i]["at"].integer() + kTaskSeconds * 1000 <= now;
        // Read before `releaseTask` empties the field, since the message below still needs the
        // player.
        const std::string accid = tasks[i]["by"].text();
        // Only the family's list is checked against the members. Exclusive tasks belong to the
        // player, so for them the default of `members` is enough.
        if (!isExpired && (kind != common || members.has(accid))) continue;
        releaseTask(tasks.item(i));
        // Only the end of the time is reported. A player who has left the family loses the common
        // task without a message.
        if (isExpired)
            server.sendMessage(Channel::game, accid, Messages::GAME_PUSH_FAMILY_TASK_FAIL, taskRow(server, tasks[i]));
    }
    while (int(tasks.size()) < (kind == common ? kCommonTasks : kExclusiveTasks)) tasks.push(newTask(server, kind));
}

// --- The families' records for this week. A new record starts with the result of the last week.

Json& familyEvent(LocalServer& server, const std::string& id) {
    Json& event = writableFamily(server, id).ensure("event");
    const int64_t week = weekOf(server.now());
    if (event["week"].integer() != week) {
        // The last millisecond of the previous week, which `weekOf` and the boards map to that
        // week.
        const int64_t last = startOf(server.now()) - 1;
        // The residents' families have always existed, so they were on last week's board.
        const bool isResidentFamily = Json(id).integer() <= int64_t(table("residents")["families"].size());
        // A stored tier wins over the default. Without one, a residents' family starts at a tier
        // picked by its number, and a players' family at 1.
        int64_t tier =
            event["tier"].integer(isResidentFamily ? 1 + Resident{int(Json(id).integer())}.pick("tier", 3) : 1);
        // True only if the old record is from the week directly before. A family that was away
        // longer keeps its tier but gets no rank, and so neither rises nor hosts a guest totem.
        const bool tookPart = event["week"].integer() == weekOf(last);
        const int64_t rank = tookPart || isResidentFamily ? rankIn(familiesInGroup(server, groupOf(id), last), id) : 0;
        const Json& tiers = rules()["tiers"];
        // The second value of the current tier is the worst rank that rises. If it is 5, a family
        // of tier 2 in place 4 moves to tier 3, and one in place 6 stays. No family moves down,
        // and the last tier is the limit.
        if (tookPart && rank && rank <= tiers[int(tier) - 1][1].integer())
            tier = std::min<int64_t>(tier + 1, int64_t(tiers.size()));
        Json& record = writableFamily(server, id).ensure("event");
        // The right side is built from the old record before it is replaced, so `lastWeek` and
        // `lastScore` get the finished week. The empty task list is filled by `updateTasks` below.
        record = {{"week", week},
                  {"score", 0},
                  {"lastWeek", record["week"]},
                  {"lastScore", record["score"]},
                  {"tier", tier},
                  {"hosts", rank > 0 && rank <= kGuestTotemPlaces},
                  {"tasks", Json::list()}};
    }
    Json& current = writableFamily(server, id).ensure("event");
    // Done on each call, not just in a new week. Callers can therefore rely on a full list without
    // expired tasks, and reading through this function also changes the family's record and may
    // send messages.
    updateTasks(server, current, common, writableFamily(server, id)["members"]);
    return current;
}

Goods rankReward(const char* board, int64_t rank) {
    return goodsIn(ladderStep(Economy::at("familyEvent")[board], rank).text());
}

// Each milestone has a reward for the family's score, and one that also needs a score of the player.
struct MilestoneKind {
    // `name` is used in claims, `goods` is a path in economy.json, the others are fields of the reply.
    const char *name, *status, *rewards, *goods;
    // Levels start at 1 and the list of goods at 0, so level 3 has the third entry.
    Goods rewardOf(const Json& milestone) const {
        return goodsIn(Economy::at(goods)[int(milestone["level"].integer()) - 1].text());
    }
};
// The order matters twice. `milestonesOf` tests the family's reward first and adds the player's
// condition only for the second, and a claim's `type` is the position here plus 1. Names are part
// of the stored claims, such as "family3".
constexpr MilestoneKind kMilestones[] = {{"family", "familyStatus", "familyRewards", "familyEvent.milestones"},
                                         {"player", "personalStatus", "personalRewards", "familyEvent.personal"}};

// Returns the milestones with their rewards. `own`: the player's record. `score`: the family's score.
Json milestonesOf(const Json& own, int64_t score) {
    Json list = Json::list();
    for (const Json& needs : rules()["milestones"]) {
        Json milestone{{"level", list.size() + 1}, {"familyScore", needs[0]}, {"personalScore", needs[1]}};
        // For the first kind, the family's score is enough.
        bool reached = score >= needs[0].integer();
        for (const MilestoneKind& kind : kMilestones) {
            Reward state = reached ? ready : notReached;
            // A claim counts even if the score is no longer reached, for example after a change of
            // family, so that a reward can't be claimed twice.
            if (own["claimed"].contains(kind.name + milestone["level"].text())) state = claimed;
            milestone.set(kind.status, int(state)).set(kind.rewards, messageItems(kind.rewardOf(milestone)));
            // Applies from the next kind on. If a milestone needs 1000 and 50, and the family has
            // 1200 but the player 30, the family's reward is ready and the player's isn't.
            reached &= own["score"].integer() >= needs[1].integer();
        }
        list.push(milestone);
    }
    return list;
}

// The shared record with the results of past weeks.
constexpr const char* kResults = "familyEvents";
// Freezes the boards of the week that contains `last`. `payWeek` reads them much later, when a
// player returns, and then can't compute them from the current records anymore.
void storeWeek(LocalServer& server, int64_t last) {
    constexpr int64_t kRewardedPlaces = 100;
    Json playerScores = Json::list(), families = Json::object();
    const Standings players = playerStandings(server, last);
    // Values are enough, because `payWeek` only counts better scores. A player behind all 100
    // stored ones gets rank 101, whatever the true rank is.
    for (int64_t i = 0; i < std::min(kRewardedPlaces, players.size()); ++i) playerScores.push(players[i].value);
    for (int number = 0; number < kGroups; ++number) {
        // Starts again for each group, so there is a first place in each. A family is stored as
        // its rank and its score, in this order.
        int64_t rank = 0;
        for (const FamilyScore& family : familiesInGroup(server, number, last))
            families.set(family.id, Json::list({++rank, family.score}));
    }
    storeResult(server, kResults, weekOf(last), {{"players", playerScores}, {"families", families}});
}

// Mails the rewards of the last week. A player who was dismissed and joined another family gets the better result.
void payWeek(Call& call, const Json& own) {
    const Json& result = call.server.sharedRecord(kResults)[own["week"].text()];
    int64_t place = 0, reached = 0;
    // `family` is the one in which the player started the week, and `next` the one for which the
    // player scored later. An empty or unranked id has no entry in the result and is skipped.
    for (const std::string& id : {own["family"].text(familyIdOf(call.account)), own["next"].text()}) {
        const Json& family = result["families"][id];
        if (!family.exists()) continue;
        // The best place and the best score are taken separately. With place 7 and 500 points in
        // one family, and place 2 and 300 points in the other, the player gets place 2 and the
        // milestones of 500 points. A place of 0 means none found yet.
        place = place ? std::min(place, family[0].integer()) : family[0].integer();
        reached = std::max(reached, family[1].integer());
    }
    const int64_t score = own["score"].integer();
    auto pay = [&](const char* board, const char* title, int64_t rank) {
        // Places without goods get no mail.
        if (const Goods won = rankReward(board, rank); !messageItems(won).empty())
            sendMail(call, title, "上期家族总动员第" + std::to_string(rank) + "名，这是你的奖励。", won);
    };
    // The minimum applies to the family's reward too, so members who hardly played don't get it.
    // Without a stored result, nobody would count as better, and the player would be taken for the
    // first.
    if (score >= kMinScore && result.exists()) {
        // Only higher scores count, so equal ones share a place: with 300, 200 and 200, both of
        // the latter are second.
        const auto ahead =
            std::ranges::count_if(result["players"], [&](const Json& other) { return other.integer() > score; });
        pay("player", "总动员个人奖励", ahead + 1);
        pay("family", "总动员家族奖励", place);
    }
    if (own["left"] == own["week"]) return;  // no milestones for a player who has left
    Goods unclaimed;
    // Uses the family's final score from the stored result. Milestones that were claimed during
    // the week have the state `claimed` and aren't paid again.
    for (const Json& milestone : milestonesOf(own, reached))
        for (const MilestoneKind& kind : kMilestones)
            if (milestone[kind.status] == int(ready)) unclaimed += kind.rewardOf(milestone);
    sendUnclaimed(call, "总动员里程碑", unclaimed);
}

// Returns the caller's record for this week. A new one is created after the last week was paid.
Json& thisWeek(Call& call) {
    const int64_t week = weekOf(call.server.now());
    Json& own = call.account.ensure("familyEvent");
    if (own["week"].integer() != week) {
        // Must come before `payWeek`, which needs the stored result of the week that has ended.
        closeSharedPeriods(call.server);
        payWeek(call, own);
        // Replaced only after the payment, which still needs the old score and claims. `left` is
        // carried over because it is the number of a week and stops matching by itself. `next` is
        // dropped, and `family` is set again below.
        own = {{"week", week},
               {"score", 0},
               {"lastWeek", own["week"]},
               {"lastScore", own["score"]},
               {"left", own["left"].integer()},
               {"accepted", 0},
               {"bought", 0},
               {"renewed", Json::object()},
               {"finished", 0},
               {"tasks", Json::list()},
               {"claimed", Json::list()}};
    }
    // Set once a week, as soon as the player has a family. Joining another one doesn't change it;
    // `advance` notes that in `next` instead.
    if (own["family"].text().empty()) own.set("family", familyIdOf(call.account));
    return own;
}

// Returns the caller's record for this week, with up-to-date tasks.
Json& ownEvent(Call& call) {
    Json& own = thisWeek(call);
    // Because of this, even a mere look at the record releases an expired task and tells the
    // player.
    updateTasks(call.server, own, exclusive);
    return own;
}

// --- Replies

// Returns the family's totems: one for each tier that it has reached. The best families of a week also get a guest from
// the next tier for the week after it.
std::vector<Json> totemsOf(LocalServer& server, const std::string& id) {
    const Json& event = familyEvent(server, id);
    const Json& all = rules()["totems"];
    const int tier = int(event["tier"].integer());
    std::vector<Json> totems;
    // The list of totems needs an entry for each tier, or this would read past its end. With tier
    // 2 and a guest, the family gets the first two totems and the guest version of the third.
    for (int i = 0; i < tier; ++i) totems.push_back(all[i]);
    // At the highest tier there is no next totem, so such a family gets no guest even if it was
    // among the best.
    if (event["hosts"].flag() && tier < int(all.size())) totems.push_back(all[tier]["guest"]);
    return totems;
}

// Returns why the caller can't take part, or "".
std::string whyExcluded(Call& call) {
    if (familyIdOf(call.account).empty()) return "请先加入一个家族";
    // `left` holds the week in which the player left a family, so the exclusion ends with the week
    // without any cleanup.
    const bool left = call.account["familyEvent"]["left"].integer() == weekOf(call.server.now());
    return left ? "本期中途离开过家族，下期再来吧" : "";
}

Json base(Call& call) {
    if (!isUnlocked(call.account, FunctionId::family)) return {{"hasQualification", false}};
    const int64_t start = startOf(call.server.now());
    const std::string id = familyIdOf(call.account), why = whyExcluded(call);
    Json reply{{"hasQualification", why.empty()},
               {"denyMessage", why},
               {"activateTotems", Json::list()},
               {"activityInfo",
                {{"showTime", start},
                 {"startTime", start + kStartOffset},
                 {"endTime", start + kEndOffset},
                 {"closeTime", start + kCloseOffset},
                 {"nextTime", start + 7 * kDayMillis}}}};
    // Players without a family still get the times and the reason, but there is no family whose
    // totems could be looked up.
    if (id.empty()) return reply;
    Json titles = Json::list();
    for (const Json& totem : totemsOf(call.server, id)) titles.push(totem["title"]);
    return reply.set("activateTotems", titles).set("familyInfo", familyCard(call.server, id));
}

Json costs(const char* ladder, int64_t bought) {
    const Json& prices = Economy::at(ladder);
    // `bought` is also the index of the next price. With three prices, 2 gives the last one, and
    // from 3 on the empty list tells the game that nothing more is for sale.
    if (bought >= int64_t(prices.size())) return Json::list();
    return messageItems({.diamonds = prices[int(bought)].integer()});
}
int64_t acceptLimit(Call& call) {
    // Days count from the beginning of the week, not from the start of the event: 30 hours after
    // it is day 2.
    const int64_t days = (call.server.now() - startOf(call.server.now())) / kDayMillis + 1;
    // Unused tasks aren't lost, since the limit grows each day. With 2 a day, on day 3 and with 1
    // bought, a player may have accepted 7 in this week.
    return Economy::amount("familyEvent.acceptsADay") * days + ownEvent(call)["bought"].integer();
}
// Positions above an ordinary member have smaller numbers.
bool canRefreshCommon(Call& call) { return positionOf(ownFamily(call), call.accid) < FamilyPosition::member; }
// Also for common tasks this is the player's own count, so each member who may refresh them has
// separate free refreshes and prices.
int64_t refreshCount(Call& call, Kind kind) { return ownEvent(call)["renewed"][std::to_string(kind)].integer(); }

Json attributes(const Json& totem) {
    Json list = Json::list();
    for (const auto& [id, value] : totem["adds"].members()) list.push({{"id", std::stoi(id)}, {"value", value}});
    return list;
}

Json info(Call& call) {
    const std::string id = familyIdOf(call.account);
    if (id.empty()) return Json::object();
    const int64_t now = call.server.now(), free = Economy::amount("familyEvent.freeRefreshes");
    const std::vector<FamilyScore> families = familiesInGroup(call.server, groupOf(id), now);
    Json tasks = Json::list(), ownTask;
    // Copies, so the reply stays consistent although `acceptLimit` and `refreshCount` below go
    // through `ownEvent` again.
    const Json own = ownEvent(call), family = familyEvent(call.server, id);
    for (const Json* event : {&own, &family})
        for (const Json& task : (*event)["tasks"]) {
            const Json record = taskRow(call.server, task);
            // The task that the caller is doing may be in either list. It is listed among the
            // others and also sent separately as `recTask`.
            if (task["by"].text() == call.accid) ownTask = record;
            tasks.push(record);
        }
    Json gears = Json::list();
    for (int i = 0; i < int(rules()["tiers"].size()); ++i)
        gears.push({{"rank", i + 1},
                    {"rankName", rules()["tiers"][i][0]},
                    {"riseCondition", rules()["tiers"][i][1]},
                    {"isOpen", 1},
                    {"totem", {{"attributes", attributes(rules()["totems"][i])}}}});
    // The count of refreshes includes the paid ones, so it is cut at the free ones for display,
    // and the excess is the index of the next price. With 2 free and 3 used, the game shows 2 of 2
    // and the second price.
    Json reply{{"tasks", tasks},
               {"acceptTimes", own["accepted"]},
               {"acceptTotalTimes", acceptLimit(call)},
               {"buyAcceptTimesCosts", costs("familyEvent.accept", own["bought"].integer())},
               {"freeRefreshTimes", std::min(refreshCount(call, common), free)},
               {"freeRefreshTotalTimes", free},
               {"personalFreeRefreshTimes", std::min(refreshCount(call, exclusive), free)},
               {"personalFreeRefreshTotalTimes", free},
               {"refreshCosts", costs("familyEvent.refresh", std::max<int64_t>(0, refreshCount(call, common) - free))},
               {"personalRefreshCosts",
                costs("familyEvent.refresh", std::max<int64_t>(0, refreshCount(call, exclusive) - free))},
               {"pubRefreshEnabled", canRefreshCommon(call)},
               {"familyJf", scoreIn(families, id)},
               {"familyJfRank", rankIn(families, id)},
               {"myJf", own["score"]},
               {"personalJfRank", playerStandings(call.server, now).placeOf(call.accid)},
               {"familyInfo", {{"rank", family["tier"]}}},
               {"gears", gears}};
    if (ownTask.exists()) reply.set("recTask", ownTask);
    return reply;
}

// --- Milestones

Json milestones(Call& call) {
    const std::string id = familyIdOf(call.account);
    if (id.empty()) throw Refusal{"请先加入一个家族", kSilentRefusal};
    const Json own = ownEvent(call);
    const int64_t score = scoreIn(familiesInGroup(call.server, groupOf(id), call.server.now()), id);
    const Json list = milestonesOf(own, score);
    // `myLevel` counts the milestones that the family's score has reached, which is the highest
    // level as long as their scores rise in the table.
    return {{"milestones", list},
            {"familyScore", score},
            {"personalScore", own["score"]},
            {"myLevel", std::ranges::count_if(
                            list, [](const Json& milestone) { return milestone["familyStatus"] != int(notReached); })}};
}

Json claimMilestone(Call& call) {
    if (const std::string why = whyExcluded(call); !why.empty()) throw Refusal{why};
    // The level -1 claims all milestones.
    const int64_t level = call.params["level"].integer(), type = call.params["type"].integer();
    // Computed once before the loop. Each reward occurs once in it, and the next request sees the
    // claims stored below.
    const Json all = milestones(call)["milestones"];
    Json won = Json::list();
    for (const Json& milestone : all)
        for (const MilestoneKind& kind : kMilestones) {
            // The position in `kMilestones` plus 1 is the type, so 1 is the family's reward and 2
            // the player's. With level -1 the type is ignored.
            const bool isRequested = level == -1 || (milestone["level"] == level && type == &kind - kMilestones + 1);
            if (!isRequested || milestone[kind.status] != int(ready)) continue;
            // The key must be built as in `milestonesOf`, or the reward would stay ready and could
            // be claimed again.
            ownEvent(call).ensure("claimed").push(kind.name + milestone["level"].text());
            reward(call.account, call.server.now(), kind.rewardOf(milestone));
            for (const Json& item : milestone[kind.rewards]) won.push(item);
        }
    if (won.empty()) throw Refusal{"无可领取的奖励"};
    return {{"rewards", won}};
}

// --- Actions on tasks

Json* taskIn(Json& event, const Json& uniqueId) { return event.ensure("tasks").find("uniqueId", uniqueId); }

// Returns a task of the caller or of the family.
Json& taskOf(Call& call, const Json& uniqueId) {
    if (!isRunning(call.server.now())) throw Refusal{"活动已结束"};
    // Checked before `familyEvent` is called below, which needs the id of a family.
    if (const std::string why = whyExcluded(call); !why.empty()) throw Refusal{why};
    if (Json* task = taskIn(ownEvent(call), uniqueId)) return *task;
    if (Json* task = taskIn(familyEvent(call.server, familyIdOf(call.account)), uniqueId)) return *task;
    throw Refusal{"这个任务已经不在了"};
}

// Returns the task that the caller is doing, or null.
Json* acceptedTask(Call& call) {
    if (familyIdOf(call.account).empty()) return nullptr;
    // Both lists are brought up to date first, so a task whose time is over is released here and
    // no longer found. A player does one task at a time, whether exclusive or common.
    if (Json* task = ownEvent(call).ensure("tasks").find("by", call.accid)) return task;
    return familyEvent(call.server, familyIdOf(call.account)).ensure("tasks").find("by", call.accid);
}

// Only common tasks concern the other members.
void sendTaskToFamily(Call& call, const Json& task) {
    // Despite its name, the message is used for any change of a common task: when it is accepted,
    // given up or replaced. The status in the row tells the game which.
    if (task["type"] == int(common))
        sendToFamily(call, ownFamily(call), Messages::GAME_PUSH_FAMILY_TASK_FAIL, taskRow(call.server, task));
}

Json accept(Call& call) {
    if (acceptedTask(call)) throw Refusal{"已有进行中的任务"};
    Json& task = taskOf(call, call.params["uniqueId"]);
    // Another member may have been faster, or the game's list may be old. The refusal carries the
    // current state of the task to correct the display.
    if (task["status"] != int(open) || task["refreshCdTime"].integer() > call.server.now())
        throw Refusal{.why = "这个任务已经有人在做了",
                      .correctionId = Messages::GAME_PUSH_FAMILY_TASK_FAIL,
                      .correction = taskRow(call.server, task)};
    if (rules()["tasks"][int(task["row"].integer())]["dress"].integer(1) > call.account["user"]["dress_lv"].integer())
        throw Refusal{"装扮等级不足"};
    if (ownEvent(call)["accepted"].integer() >= acceptLimit(call))
        throw Refusal{.why = "次数已用尽", .correctionId = Messages::FAMILY_ACTIVITY_INFO, .correction = info(call)};
    // Counted when the task is accepted, not when it is completed. Giving up or running out of
    // time doesn't return it.
    call.account.ensure("familyEvent").addTo("accepted", 1);
    // Looked up again, because the checks above went through `ownEvent`, which updates the task
    // lists.
    Json& current = taskOf(call, call.params["uniqueId"]);
    current.set("status", int(accepted)).set("by", call.accid).set("at", call.server.now()).set("current", 0);
    sendTaskToFamily(call, current);
    const Json reply{{"task", taskRow(call.server, current)}};
    // One second later than the limit, so that `updateTasks` finds the time over when this runs.
    call.server.schedule(call.accid, kTimeIsUp, {}, kTaskSeconds + 1);
    return reply;
}

// `acceptedTask` releases the task if its time is over, and tells the player.
Json timeIsUp(Call& call) {
    // Harmless if the player has given up the task and taken another one since, because that one
    // has a later `at` and its own call.
    acceptedTask(call);
    return ok();
}

Json abandon(Call& call) {
    Json& task = taskOf(call, call.params["uniqueId"]);
    if (task["by"].text() != call.accid) throw Refusal{"这不是你的任务"};
    // The task has no new cooldown, so another member, or the same player, can accept it at once.
    releaseTask(task);
    sendTaskToFamily(call, task);
    return {{"task", taskRow(call.server, task)}};
}

Json refreshTask(Call& call) {
    // `task` is a copy here, used for the checks only. The stored task is looked up again when it
    // is replaced.
    const Json old = call.params["uniqueId"], task = taskOf(call, old);
    const Kind kind = task["type"] == int(exclusive) ? exclusive : common;
    if (task["status"] != int(open) || task["refreshCdTime"].integer() > call.server.now())
        throw Refusal{"这个任务现在不能更新"};
    if (kind == common && !canRefreshCommon(call)) throw Refusal{"族长、副族长和长老才能更新公共任务"};
    const int64_t times = refreshCount(call, kind), free = Economy::amount("familyEvent.freeRefreshes");
    if (times >= free) {
        const Json& prices = Economy::at("familyEvent.refresh");
        // The free refreshes come first, then one price after the other. With 2 free ones, the
        // third refresh costs the first price.
        if (times - free >= int64_t(prices.size())) throw Refusal{"刷新次数已用尽"};
        // The last step that can refuse, so a refused request changes neither the count nor the
        // task.
        if (std::string why = charge(call.account, {.diamonds = prices[int(times - free)].integer()}); !why.empty())
            throw Refusal{why};
    }
    call.account.ensure("familyEvent").ensure("renewed").set(std::to_string(kind), times + 1);
    // The new task can't be accepted for five minutes, and can't be refreshed again in that time
    // either.
    const Json next = newTask(call.server, kind, call.server.now() + kNewTaskSeconds * 1000);
    taskOf(call, old) = next;
    return {{"oldUniqueId", old}, {"task", taskRow(call.server, next)}};
}

Json buyAccept(Call& call) {
    const int64_t bought = ownEvent(call)["bought"].integer();
    const Json& prices = Economy::at("familyEvent.accept");
    if (!isRunning(call.server.now())) throw Refusal{"活动已结束"};
    // Checked before the payment, since there is no price to charge after the last one.
    if (bought >= int64_t(prices.size())) throw Refusal{"次数已用尽"};
    if (std::string why = charge(call.account, {.diamonds = prices[int(bought)].integer()}); !why.empty())
        throw Refusal{why};
    ownEvent(call).set("bought", bought + 1);
    return {{"acceptTimes", ownEvent(call)["accepted"]},
            {"acceptTotalTimes", acceptLimit(call)},
            {"buyAcceptTimesCosts", costs("familyEvent.accept", bought + 1)}};
}

// Adds progress to a task. A completed task is replaced by a new one.
void advance(Call& call, Json& task, int64_t progress) {
    const int64_t target = rules()["tasks"][int(task["row"].integer())]["need"].integer();
    // Cut at the target, so surplus progress from one match isn't carried into the next task.
    task.set("current", std::min(target, task["current"].integer() + progress));
    if (task["current"].integer() < target) {
        call.push(call.accid, Messages::GAME_PUSH_FAMILY_TASK_CHANGED, taskRow(call.server, task));
        return;
    }
    // Multiplied before dividing, to keep whole numbers: a lucky task with 30 points gives 30 *
    // 15000 / 10000 = 45.
    const int64_t score = task["score"].integer() * task["scoreRatio"].integer() / kUsualScoreRatio;
    // The finished row and the kind must be read before the next line but one overwrites the task
    // in its list.
    const Json done = taskRow(call.server, task);
    const Kind kind = task["type"] == int(exclusive) ? exclusive : common;
    task = newTask(call.server, kind, call.server.now() + kNewTaskSeconds * 1000);
    const std::string id = familyIdOf(call.account);
    // Exclusive tasks count for the family as well. Only the sending of the new task below depends
    // on the kind.
    familyEvent(call.server, id).addTo("score", score);
    // The score of residents is computed from their activity, so storing points for them would
    // have no effect on the players' board.
    if (!Resident::byId(call.accid)) {
        Json& own = ownEvent(call).addTo("score", score).addTo("finished", 1);
        // The player has scored for another family than the one noted for this week. `payWeek`
        // then compares the results of both.
        if (id != own["family"].text() && own["left"] != own["week"]) own.set("next", id);
    }
    call.push(call.accid, Messages::GAME_PUSH_FAMILY_TASK_FINISHED, done);
    if (kind == common) sendTaskToFamily(call, task);
}

void advanceAcceptedTask(Call& call, const MatchResult& match) {
    if (!isRunning(call.server.now())) return;
    Json* task = acceptedTask(call);
    if (!task) return;
    const std::string counted = rules()["tasks"][int((*task)["row"].integer())]["counts"].text();
    // A match that didn't add to the counted value sends no message.
    if (const int64_t progress = match.valueOf(counted)) advance(call, *task, progress);
}

// Residents do common tasks in families with players, but leave some for the players.
void helpWithCommonTasks(Call& call) {
    constexpr int kTasksForPlayers = 3, kSteps = 4;
    if (familyIdOf(call.account).empty() || !isRunning(call.server.now())) return;
    const Json& family = ownFamily(call);
    // Families without players are skipped, because nobody would see the tasks there.
    if (std::ranges::none_of(family["members"].members(), [](const auto& one) { return !Resident::byId(one.first); }))
        return;
    Json& tasks = familyEvent(call.server, familyIdOf(call.account)).ensure("tasks");
    if (Json* ownTask = tasks.find("by", call.accid)) {
        const int64_t need = rules()["tasks"][int((*ownTask)["row"].integer())]["need"].integer();
        // A task takes several visits, as if matches were played: with a need of 10, each adds 2,
        // so five visits complete it. The minimum of 1 makes sure that needs below 4 get done,
        // too.
        advance(call, *ownTask, std::max<int64_t>(1, need / kSteps));
        return;
    }
    // At least four tasks are open beyond this point, so the search below finds one. Of five open
    // tasks, residents take two and leave three.
    if (std::ranges::count_if(tasks, [](const Json& task) { return task["status"] == int(open); }) <= kTasksForPlayers)
        return;
    Json* task = tasks.find("status", int(open));
    // The resident doesn't look for another task but tries again on a later visit.
    if ((*task)["refreshCdTime"].integer() > call.server.now()) return;
    task->set("status", int(accepted)).set("by", call.accid).set("at", call.server.now()).set("current", 0);
    sendTaskToFamily(call, *task);
}

// --- Boards and totems

constexpr int64_t kMaxRows = 100;

Json familyBoard(Call& call) {
    enum Season { current = 1, previous };
    const std::string id = familyIdOf(call.account);
    // The previous season is asked for by its last millisecond. `ownScore` still knows that week,
    // whether or not a family's record has been renewed.
    const int64_t at = call.params["season"].integer() == previous ? startOf(call.server.now()) - 1 : call.server.now();
    Json list = Json::list();
    std::vector<FamilyScore> families = familiesInGroup(call.server, groupOf(id), at);
    if (families.size() > size_t(kMaxRows)) families.resize(kMaxRows);
    for (const FamilyScore& family : families)
        list.push({{"rank", list.size() + 1}, {"family", familyCard(call.server, family.id)}, {"val", family.score}});
    return {{"list", list}, {"season", call.params["season"].integer(current)}};
}

Json playerBoard(Call& call) {
    Json list = Json::list();
    const Standings players = playerStandings(call.server, call.server.now());
    for (int64_t i = 0; i < std::min(kMaxRows, players.size()); ++i) {
        const auto [id, score] = players[i];
        const Json card = publicDataOf(call.server, id);
        // Residents have no stored count, so one is made up from the score: 250 points show as 3
        // finished tasks.
        const int64_t finished =
            Resident::byId(id) ? 1 + score / 100 : call.server.readAccount(id)["familyEvent"]["finished"].integer();
        list.push({{"rank", list.size() + 1},
                   {"score", score},
                   {"finishedCnt", finished},
                   {"totalCnt", finished + 1},
                   {"baseInfo",
                    {{"roleId", id},
                     {"nickname", card["nickname"]},
                     {"figureUrl", card["figure_url"]},
                     {"picFrameId", card["picFrameId"]}}}});
    }
    return {{"list", list}};
}

Json rankRewards(Call& call) {
    const char* board = call.params["type"].integer() == 1 ? "player" : "family";
    Json list = Json::list();
    // The keys of the list are the last place of each step and must rise. Despite their names, the
    // reply's `from` is the worse place and `to` the better one: keys 1, 3 and 10 give 1 to 1, 3
    // to 2 and 10 to 4.
    int from = 1;
    for (const auto& [place, goods] : Economy::at("familyEvent")[board].members()) {
        list.push({{"from", std::stoi(place)},
                   {"to", from},
                   {"rewards", messageItems(goodsIn(goods.text()))},
                   {"score", kMinScore}});
        from = std::stoi(place) + 1;
    }
    return {{"list", list}};
}

// Lists the totem of each tier, and the version of it that other families have as a guest.
Json totems(Call& call) {
    enum Valid { whileOwned = 1, forEver, forAWeek };
    const std::string id = familyIdOf(call.account);
    // Without a family the tier reads as 0, so all totems are listed as not owned.
    const Json event = id.empty() ? Json::object() : familyEvent(call.server, id);
    const int tier = int(event["tier"].integer());
    Json groups = Json::list();
    const Json& all = rules()["totems"];
    for (int i = 0; i < int(all.size()); ++i) {
        auto describe = [&](const Json& totem, bool owned, Valid valid) {
            return Json{{"name", all[i]["name"]}, {"title", totem["title"]}, {"desc", totem["text"]},
                        {"status", int(owned)},   {"validType", int(valid)}, {"attributes", attributes(totem)}};
        };
        // The first totem is shown as permanent, because each family has at least tier 1 and tiers
        // don't fall.
        Json totems = Json::list({describe(all[i], i < tier, i == 0 ? forEver : whileOwned)});
        // Index `tier` is the totem after the last one owned, the same that `totemsOf` adds for
        // the best families.
        if (const Json& guest = all[i]["guest"]; guest.exists())
            totems.push(describe(guest, i == tier && event["hosts"].flag(), forAWeek));
        groups.push({{"type", i + 1}, {"totems", totems}});
    }
    return {{"totemGroups", groups}};
}

// --- The hall's poster, which invites to a family or to the event

const Poster poster("family", FunctionId::family, [](Call& call) {
    // Shown to players without a family at any time, and to members only while they can take part.
    return !call.account["family"]["joined"].flag() || (isRunning(call.server.now()) && whyExcluded(call).empty());
});

// The game doesn't deduct the prices of this event, so it gets the new balance. It also gets it with a repeated reply,
// because the first message with the balance may have been lost, too.
std::function<void(Call&)> sendingBalance(Json (*reply)(Call&)) {
    return [answer = replyWith(reply)](Call& call) {
        answer(call);
        sendDiamondBalance(call);
    };
}

Feature event("familyEvent", [](Handlers& on) {
    // Week 0 differs from the current one, so the first call of `thisWeek` creates the full
    // record. The score of 0 earns nothing in the payment before it.
    on.newAccount([](Json& account) { account.set("familyEvent", {{"week", 0}, {"score", 0}}); });
    on.enterLists([](const Json& account, const EnterList& enter) {
        // Enters the score of last week, too. Its list is still needed when `storeWeek` freezes
        // the board after the week has ended.
        const Json& own = account["familyEvent"];
        for (auto [week, score] : {std::pair{"week", "score"}, {"lastWeek", "lastScore"}})
            if (own[score].integer() > 0) enter(kScoreList + own[week].text(), own[score].integer());
    });
    on.residentHabit(40, helpWithCommonTasks);
    using namespace Messages;
    const std::pair<int, Json (*)(Call&)> replies[] = {{FAMILY_ACTIVITY_BASE_INFO, base},
                                                       {FAMILY_ACTIVITY_INFO, info},
                                                       {FAMILY_MILESTONE, milestones},
                                                       {FAMILY_MILESTONE_RECV, claimMilestone},
                                                       {FAMILY_TASK_ACCEPTED, accept},
                                                       {FAMILY_TASK_ABANDON, abandon},
                                                       {FAMILY_ACTIVITY_PERSONAL_RANK, playerBoard},
                                                       {FAMILY_ACTIVITY_PUBLIC_RANK, familyBoard},
                                                       {FAMILY_RANK_REWARD_CONF, rankRewards},
                                                       {FAMILY_TOTEM_LIST, totems}};
    for (const auto& [message, reply] : replies) on.message(message, replyWith(reply));
    // This and the purchase of further tasks can cost diamonds, so they are registered apart from
    // the replies above.
    on.message(FAMILY_TASK_REFRESH, sendingBalance(refreshTask));
    on.link(kTimeIsUp, timeIsUp);
    on.message(FAMILY_TASK_INCR_ACCEPT_TIMES, sendingBalance(buyAccept));
    on.sharedPeriodEnd("families", "eventWeek", Period::week, storeWeek);
    // Called for its effect: it pays the last week and starts the new record, even if the player
    // doesn't open the event.
    on.periodEnd([](Call& call) { thisWeek(call); });
    on.match(advanceAcceptedTask);
});
}  // namespace

void addFamilyPopup(Call& call) {
    enum Window { join = 2601, event };
    if (!poster.shouldPopUp(call)) return;
    const int window = call.account["family"]["joined"].flag() ? event : join;
    // The day is part of the id, so the popup counts as a new one each day.
    call.account.ensure("popups").push({{"sceneId", 1},
                                        {"moduleId", window},
                                        {"id", window},
                                        {"popupUniqId", "family " + std::to_string(gameDay(call.server.now()))}});
}

// Adds up equal attributes over all totems, the guest included: 5 from one and 3 from another give
// 8. It goes through `familyEvent`, so asking for the bonus can start the family's new week and
// release tasks.
FamilyBonus totemBonus(LocalServer& server, const std::string& id) {
    FamilyBonus bonus;
    for (const Json& totem : totemsOf(server, id))
        for (const auto& [attribute, value] : totem["adds"].members()) bonus[std::stoi(attribute)] += value.integer();
    return bonus;
}
