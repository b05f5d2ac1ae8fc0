// The daily, weekly and one-time tasks of family members, with a reward and another one for watching an ad.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/Tables.h"

namespace {
// The numbers go to the game as they are, in the `status` of `taskRow`: 1, 2 or 3.
enum Status { unfinished = 1, finished, rewarded };
enum AdRewardState { adRewardOpen, adRewardClaimed };
// Anchors of red dots. kPlay: the `linkType` that begins a match.
constexpr int kFirstDot = 100308, kAllTasksDot = 100305, kPlay = 6;
// The order matters: the index selects the period in `endPeriods` and the red dot in `showDots`,
// and index + 1 is the `taskType` that the game sends and receives.
constexpr const char* kKinds[] = {"day", "week", "achievement"};

// Looks at `paid` first, so a claimed task stays rewarded however high its counter is. `counts`
// names the counter in the record that is compared with `need`.
Status statusOf(const Json& task, const Json& done) {
    if (done["paid"].contains(task["id"])) return rewarded;
    return done[task["counts"].text()].integer() >= task["need"].integer() ? finished : unfinished;
}

// `what` is "task" or "advert". A task without its own `pays` uses the entry of its kind, for
// example "family.task.week".
Goods goodsOf(const Json& task, const char* what) {
    return Economy::goods("family." + std::string(what) + "." + task["pays"].text(task["kind"].text()));
}

// Shows or hides the red dots of the lists with unclaimed rewards.
void showDots(Call& call);

// Starts new records when a day or week has ended, and sends the rewards of finished tasks that were not claimed.
void endPeriods(Call& call) {
    // The constant 1 means that the achievement record doesn't end with a day or week. It is only
    // created once, when the stored period isn't 1 yet.
    const int64_t now = call.server.now(), periods[] = {periodAt(Period::day, now), periodAt(Period::week, now), 1};
    Goods unclaimed;
    bool ended = false;
    for (size_t i = 0; i < std::size(kKinds); ++i) {
        Json& record = call.account.ensure("familyTasks").ensure(kKinds[i]);
        if (record["period"].integer() == periods[i]) continue;
        // Must run before the record is replaced below, because the old counters and `paid` decide
        // what is still owed. Only the normal reward is collected here, not the one for an ad.
        for (const Json& task : table("families")["tasks"])
            if (task["kind"].text() == kKinds[i] && statusOf(task, record) == finished)
                unclaimed += goodsOf(task, "task");
        record = {{"period", periods[i]}, {"paid", Json::list()}, {"adverts", Json::list()}};
        ended = true;
    }
    sendUnclaimed(call, "家族任务", unclaimed);
    // `showDots` comes back here through `progress`. By then all periods are current, so `ended`
    // is false and the recursion stops.
    if (ended && !familyIdOf(call.account).empty()) showDots(call);
}

// Ends old periods before it hands out the record, so that callers neither count nor claim in a
// record of yesterday or last week.
Json& progress(Call& call, const std::string& kind) {
    endPeriods(call);
    return call.account.ensure("familyTasks").ensure(kind);
}

void showDots(Call& call) {
    bool any = false;
    for (int i = 0; i < int(std::size(kKinds)); ++i) {
        bool ready = false;
        for (const Json& task : table("families")["tasks"])
            ready |= task["kind"].text() == kKinds[i] && statusOf(task, progress(call, kKinds[i])) == finished;
        // Also called when nothing is ready, to hide the dot. The dots are 100308 for day, 100309
        // for week and 100310 for achievement.
        showDot(call, call.accid, kFirstDot + i, ready);
        any |= ready;
    }
    showDot(call, call.accid, kAllTasksDot, any);
}

Json taskRow(Call& call, const Json& task) {
    const std::string kind = task["kind"].text();
    const Json& done = progress(call, kind);
    const auto type = std::ranges::find(kKinds, kind) - kKinds + 1;
    // `current` is capped at the target: 7 matches for a task that needs 5 show as 5 of 5.
    return {{"taskId", task["id"]},
            {"type", 0},
            {"taskType", type},
            {"desc", task["text"]},
            {"status", int(statusOf(task, done))},
            {"linkType", task["way"].integer(kPlay)},
            {"current", std::min(done[task["counts"].text()].integer(), task["need"].integer())},
            {"target", task["need"]},
            {"rewards", messageItems(goodsOf(task, "task"))},
            {"advertisementRewards", messageItems(goodsOf(task, "advert"))},
            {"advancedRecvStatus", int(done["adverts"].contains(task["id"]) ? adRewardClaimed : adRewardOpen)}};
}

Json list(Call& call) {
    ownFamily(call);
    // A missing type becomes 1, and 9 becomes 3, so `type - 1` is always a valid index into
    // `kKinds`.
    const int64_t type = std::clamp<int64_t>(call.params["taskType"].integer(1), 1, int64_t(std::size(kKinds)));
    Json tasks = Json::list();
    for (const Json& task : table("families")["tasks"])
        if (task["kind"].text() == kKinds[type - 1]) tasks.push(taskRow(call, task));
    showDots(call);
    return {{"tasks", tasks}, {"showId", 1}, {"taskType", type}, {"type", 0}};
}

// When a player has watched the ad, the game marks the task as done. So the normal reward is paid with it, unless it
// was claimed before.
Json claim(Call& call) {
    ownFamily(call);
    const bool forAd = call.params["recvType"].integer() == 1;
    for (const Json& task : table("families")["tasks"]) {
        if (task["id"] != call.params["taskId"].integer()) continue;
        Json& done = progress(call, task["kind"].text());
        // A copy from before the claim. The steps below rely on it after `paid` has changed.
        const Status status = statusOf(task, done);
        if (status == unfinished) throw Refusal{"任务还没完成"};
        // The two rewards are tracked apart, so the ad reward can still be claimed after the
        // normal one.
        const bool wasClaimed = forAd ? done["adverts"].contains(task["id"]) : status == rewarded;
        if (wasClaimed) throw Refusal{"奖励已领取"};
        if (forAd) {
            done.ensure("adverts").push(task["id"]);
            reward(call.account, call.server.now(), goodsOf(task, "advert"));
        }
        // True for a normal claim and for an ad claim that comes first. The family work is
        // therefore added once per task and period.
        if (status == finished) {
            done.ensure("paid").push(task["id"]);
            reward(call.account, call.server.now(), goodsOf(task, "task"));
            addFamilyWork(call, Economy::amount("family.work.task"));
        }
        showDots(call);
        // Built after the claim is recorded, so the row already shows the new status.
        Json record = taskRow(call, task);
        // The reply to an ad claim lists everything that this call has paid.
        if (forAd && status == finished)
            for (const Json& item : record["rewards"]) record.ensure("advertisementRewards").push(item);
        return {{"recvType", int(forAd)}, {"tasks", record}};
    }
    throw Refusal{"没有这个任务"};
}

// Matches played without a family don't count. Otherwise each match is added to all three records,
// which keep separate totals.
void countForTasks(Call& call, const MatchResult& match) {
    if (familyIdOf(call.account).empty()) return;
    for (const char* kind : kKinds)
        for (const char* what : {"matches", "length", "kills"}) progress(call, kind).addTo(what, match.valueOf(what));
    showDots(call);
}

Feature tasks("familyTasks", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("familyTasks", Json::object()); });
    on.message(Messages::TASK_LIST, replyWith(list));
    on.message(Messages::TASK_RECEIVE_REWARDS, replyWith(claim));
    // `progress` makes the same check. Whichever runs second finds the new period stored and
    // doesn't collect the rewards again.
    on.periodEnd(endPeriods);
    on.match(countForTasks);
});
}  // namespace
