// The event for a new player's first seven days of login. Each day opens a stage with three tasks. A player who has
// claimed them all can open the stage's box. Two of the boxes contain one of six skins. The event ends after fourteen
// days of login.

#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/Owned.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
// Works out the state of tasks and boxes from counters that the account keeps anyway, and stores
// just what has been claimed, stage by stage. `statusOf` and `boxState` make that decision for the
// page, the claims, the red dot and the final mail, so these agree. A claim first checks that the
// event runs, then that the stage is open, then the state. `endDays` closes the event for good and
// mails what's left.
constexpr int kOver = 1, kNotYet = 2;
constexpr int kActivity = 1, kPosters = 3;  // the event's id and the number of its posters, as the game knows them

const Json& stages() { return Economy::at("sevenDays.stages"); }

// Returns the player's progress in a kind of task. `key`: the name that the game has for it.
int64_t progressIn(const Json& account, const std::string& key) {
    // These counters belong to the account and not to a stage, so progress made before a stage
    // opens counts for it as well. A key without a line here has progress 0, so its task can't be
    // finished if it needs more than that.
    if (key == "endless_score") return account["endless"]["best"].integer();
    if (key == "endless_play") return account["endless"]["played"].integer();
    if (key == "kill_snake") return account["endless"]["kills"].integer();
    if (key == "snake_len") return account["endless"]["length"].integer();
    if (key == "team_match") return account["progress"]["teamMatches"].integer();
    // Raised by `claimTask` for each task claimed in this event. Boxes don't count.
    if (key == "task_reward") return account["sevenDays"]["rewards"].integer();
    if (key == "sign_reward") return account["sign"]["days"].integer();
    if (key == "double_sign") return account["progress"]["signedTwice"].integer();
    if (key == "double_settle") return account["progress"]["doubled"].integer();
    if (key == "lottery_num") return account["boxes"]["drawn"].integer();
    if (key == "ten_lottery") return account["boxes"]["tens"].integer();
    return 0;
}

bool isOpen(const Json& account, int stage) {
    // Stages count from 0: on the third day of login, stages 0 to 2 are open. The lower bound also
    // refuses the -1 that stands for a missing stage in a request. Callers rely on this check
    // before they use the stage as an index.
    return stage >= 0 && stage < std::min<int64_t>(int(stages().size()), loginDaysOf(account));
}
const Json& claimsOf(const Json& account, int stage) { return account["sevenDays"]["stages"][std::to_string(stage)]; }
// For writing: creates the missing levels on the way, while the overload above leaves the account
// as it is.
Json& claimsOf(Call& call, int stage) {
    return call.account.ensure("sevenDays").ensure("stages").ensure(std::to_string(stage));
}

RewardState statusOf(const Json& account, int stage, const Json& task) {
    // A claim is stored under the task's `counts`, so the tasks of one stage must all have
    // different ones.
    return rewardState(claimsOf(account, stage)["tasks"].contains(task["counts"]),
                       progressIn(account, task["counts"].text()) >= task["need"].integer());
}
RewardState boxState(const Json& account, int stage) {
    const Json& claims = claimsOf(account, stage);
    // Comparing sizes is enough, because a task enters the list once, when it's claimed. A
    // finished but unclaimed task still keeps the box shut. The box counts as claimed as soon as
    // its entry exists, even if it held no skin.
    return rewardState(claims["box"].exists(), claims["tasks"].size() == stages()[stage]["tasks"].size());
}

bool isRunning(const Json& account) {
    if (account["sevenDays"]["ended"].flag() || loginDaysOf(account) > Economy::amount("sevenDays.days")) return false;
    // The event is also over once every box is claimed. A stage that isn't open yet has an
    // unclaimed box, so it keeps the event running.
    for (int stage = 0; stage < int(stages().size()); ++stage)
        if (boxState(account, stage) != claimed) return true;
    return false;
}
bool hasClaimable(const Json& account) {
    for (int stage = 0; isOpen(account, stage); ++stage) {
        if (boxState(account, stage) == claimable) return true;
        for (const Json& task : stages()[stage]["tasks"])
            if (statusOf(account, stage, task) == claimable) return true;
    }
    return false;
}

// --- Replies

Json stageOf(const Json& account, int stage) {
    const Json& row = stages()[stage];
    Json tasks = Json::list();
    for (const Json& task : row["tasks"]) {
        // The progress shown stops at this value: with 5 needed and 8 reached, the game gets 5.
        const int64_t need = task["need"].integer();
        // Hides the stage's `row` inside the loop; after the loop, `row` is the stage again.
        Json row = contentOf(goodsIn(task["goods"].text()));
        tasks.push(row.set("name", task["text"])
                       .set("key", task["counts"])
                       .set("need", need)
                       .set("complete", std::min(need, progressIn(account, task["counts"].text())))
                       .set("state", int(statusOf(account, stage, task))));
    }
    Json box = contentOf(goodsIn(row["box"].text()));
    box.set("state", int(boxState(account, stage))).set("draw_skin", int(row["skin"].flag()));
    if (box["state"] == int(claimed)) box.set("boxReward", claimsOf(account, stage)["box"]);
    // `is_lock` is 1 for an open stage and 0 for one that's still closed.
    return {{"is_lock", int(isOpen(account, stage))}, {"task", tasks}, {"box", box}};
}

Json index(Call& call) {
    Json list = Json::list(), skins = Json::list();
    for (int stage = 0; stage < int(stages().size()); ++stage) list.push(stageOf(call.account, stage));
    for (const Json& skin : Economy::at("sevenDays.skins")) skins.push({{"id", skin}});
    return ok({{"list", list}, {"skinIds", skins}});
}

Json claimTask(Call& call) {
    const int stage = call.number("stage", -1);
    if (!isRunning(call.account)) return refused(kOver, "活动已结束");
    if (!isOpen(call.account, stage)) return refused(kNotYet, "暂未解锁");
    for (const Json& task : stages()[stage]["tasks"]) {
        if (task["counts"] != call.params["key"]) continue;
        const RewardState status = statusOf(call.account, stage, task);
        if (status != claimable) return refused(kNotYet, status == claimed ? "奖励已领取" : "任务还没完成");
        // From here on `statusOf` reports the task as claimed. The last task of a stage to be
        // added also makes its box claimable.
        claimsOf(call, stage).ensure("tasks").push(task["counts"]);
        call.account.ensure("sevenDays").addTo("rewards", 1);
        return ok(reward(call, goodsIn(task["goods"].text())));
    }
    return refused(kNotYet, "没有这个任务");
}

// Draws a skin, if possible one that the player lacks. `draw`: counts the skins that are drawn in the same call.
int drawSkin(Call& call, int draw = 0) {
    std::vector<int> skins;
    // The first pass collects skins that the player lacks, and the second, reached if there are
    // none, those already owned. A player with four of six skins thus draws from the other two.
    for (bool owned : {false, true}) {
        for (const Json& skin : Economy::at("sevenDays.skins"))
            if (hasAlready(call.account, int(skin.integer())) == owned) skins.push_back(int(skin.integer()));
        if (!skins.empty()) break;
    }
    // The choice depends on the account and the time, which can be the same for two draws in one
    // call. Nothing has been granted between them either, so `draw` moves on from the first pick:
    // with three candidates and a first index of 2, the draws take 2 and then 0.
    const int first = Resident{}.pick(call.accid + std::to_string(call.server.now()), int(skins.size()));
    return skins[size_t(first + draw) % skins.size()];
}

Json claimBox(Call& call) {
    const int stage = call.number("stage", -1);
    if (!isRunning(call.account)) return refused(kOver, "活动已结束");
    if (!isOpen(call.account, stage)) return refused(kNotYet, "暂未解锁");
    const RewardState status = boxState(call.account, stage);
    if (status != claimable) return refused(kNotYet, status == claimed ? "奖励已领取" : "先领完今天的任务奖励吧");

    Goods goods = goodsIn(stages()[stage]["box"].text());
    // Made before the skin joins the goods, so the reply lists the skin under `lotterySkin` and
    // not among the ordinary rewards.
    Json content = contentOf(goods), won = Json::list();
    if (stages()[stage]["skin"].flag()) {
        const int skin = drawSkin(call);
        // The prop is either the skin or what replaces it for a player who has it. `changeId` is 0
        // when the skin itself is given.
        const Prop prop = skinOrPieces(call.account, skin);
        won.push({{"id", skin}, {"num", 1}, {"changeId", prop.id == skin ? 0 : prop.id}, {"changeNum", prop.num}});
        goods.props.push_back(prop);
    }
    // Stored even when `won` is empty, since this entry marks the box as claimed. The page later
    // shows it as `boxReward`.
    claimsOf(call, stage).set("box", {{"prop", won}});
    const Json reply = reward(call, goods);
    return ok(content.set("lotterySkin", won).set("dressInfo", reply["dressInfo"]));
}

// Ends the event, and sends unclaimed rewards by mail. They include the boxes of all stages whose tasks are finished.
void endDays(Call& call) {
    const Json& history = call.account["history"];
    // Adds the current day if the login history doesn't include it yet, so the result doesn't
    // depend on whether the history is updated first. With a limit of 14, a player with 14
    // recorded days who comes back on a new day has 15, and the event ends.
    const int64_t days = loginDaysOf(call.account) + (history["lastDay"].integer() != gameDay(call.server.now()));
    Json& event = call.account.ensure("sevenDays");
    if (days <= Economy::amount("sevenDays.days") || event["ended"].flag()) return;
    // Makes later calls return early, so the mail goes out once. The loop below can still run,
    // because `isOpen` doesn't look at this flag.
    event.set("ended", true);
    Goods unclaimed;
    int skins = 0;
    for (int stage = 0; isOpen(call.account, stage); ++stage) {
        // Starts as false for a claimed box, so that it isn't paid twice. Otherwise it stays true
        // while every task is claimed or claimable; unlike `boxState`, it doesn't require that the
        // player has claimed them.
        bool isFinished = boxState(call.account, stage) != claimed;
        for (const Json& task : stages()[stage]["tasks"]) {
            const RewardState status = statusOf(call.account, stage, task);
            if (status == claimable) unclaimed += goodsIn(task["goods"].text());
            isFinished &= status != unmet;
        }
        if (!isFinished) continue;
        unclaimed += goodsIn(stages()[stage]["box"].text());
        // No skin is granted during the loop, so `skins` counts the draws to make a second box
        // differ from the first where possible. The mail gets the skin itself, not the pieces that
        // `claimBox` may choose.
        if (stages()[stage]["skin"].flag()) unclaimed.props.push_back({drawSkin(call, skins++), 1});
    }
    sendUnclaimed(call, "七日狂欢", unclaimed);
}

// The poster pops up once a day in the first seven days of login.
Json entrance(Call& call) {
    const bool isOn = isRunning(call.account);
    Json& event = call.account.ensure("sevenDays");
    const int64_t today = gameDay(call.server.now());
    const bool isPosterDue = isOn && !call.account["veteran"].flag() &&
                             loginDaysOf(call.account) <= int64_t(stages().size()) &&
                             event["poster"].integer() != today;
    // Remembers the day, so that a second call on the same day doesn't show the poster again. In
    // the reply, `dailyPopup` is 0 when it's due and 1 when it isn't.
    if (isPosterDue) event.set("poster", today);
    return {{"switch", isOn}, {"tips", isOn && hasClaimable(call.account)}, {"dailyPopup", isPosterDue ? 0 : 1}};
}

Feature sevenDays("sevenDays", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("sevenDays", {{"rewards", 0}, {"stages", Json::object()}}); });
    on.link("novice_task", index);
    on.link("novice_task_reward", claimTask);
    on.link("novice_task_box", claimBox);
    on.periodEnd(endDays);
    on.hall("noviceRemain", entrance);
    // The poster changes with each day of login.
    on.userInfo("popupConfig", [](Call& call) {
        // An account without a counted login is treated as on its first day. The posters then
        // repeat: days 1, 2 and 3 show 1, 2 and 3, and day 4 shows 1 again.
        const int64_t days = std::max<int64_t>(1, loginDaysOf(call.account));
        return Json::list({{{"actId", kActivity}, {"popupId", 1 + (days - 1) % kPosters}}});
    });
});
}  // namespace
