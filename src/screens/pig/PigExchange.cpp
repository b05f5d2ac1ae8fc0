// What the farm tells the server, and what the server tells of it. The game reckons what the table earns, the server
// alone grants, and whatever gets lost on the way, each thing counts once:
//
//   1. The last report of the table (`report`) goes again (`resendScheduled`) until it is answered, also without the board.
//   2. It tells how much of all that was ever granted has been heard of (`heard`), without what the wheel has yet to
//      show (`unshownGrants`); the server adds the rest.
//   3. Each absence is asked about until its gold is heard of (`absences`). No report goes before.
//   4. After a silence the whole account is loaded afresh; the load asked for last counts (`lastRequestedLoad`, `loadShown`).
//   5. Food value that the player has yet to take is left out of that load (`heldFoodMoney`), also where the load comes
//      before the level's own answer (`paidLevel`).

#include <algorithm>
#include <deque>
#include <utility>

#include "engine/scene/Events.h"
#include "engine/scene/Node.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/io/Log.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/player/clock/GameDay.h"
#include "src/player/PerPlayer.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigTool.h"

namespace PigData {
namespace {
constexpr int kRetryCode = -1;
constexpr double kRetrySeconds = 2, kResendSeconds = 5;

int left(const Json& of, const char* most, const char* used) { return int(of[most].integer() - of[used].integer()); }

// Purchases, free food value and boxes: what a new level may change.
void fillCounters(const Json& data) {
    const Json &store = data["store"], &free = data["video_food_value"], &drop = data["food_value_drop"],
               &super = data["super_box"];
    const Json& byAd = store["video_food"];  // {grade, ..., times a day}; empty: none
    allBuyData.buyMaxLevel = int(store["max_lv"].integer());
    allBuyData.buyByFoodMoneyLeftTimes = left(store, "fv_max", "fv_buy_num");
    allBuyData.buyByAdLevel = int(byAd[0].integer());
    allBuyData.buyByAdLeftTimes = byAd.empty() ? 0 : int(byAd[2].integer() - store["video_buy_num"].integer());
    allBuyData.buyByAdCDTime = PD::deadlineIn(store["video_buy_cd"].integer());
    allBuyData.buyByAdEnable = allBuyData.buyByAdCDTime == 0;
    allBuyData.freeGetFoodMoneyLeftTimes = left(free, "dailyMax", "received");
    allBuyData.freeGetFoodMoneyCDTime = PD::deadlineIn(free["cd"].integer());
    allBuyData.freeGetFoodMoneyEnable = allBuyData.freeGetFoodMoneyCDTime == 0;
    allBuyData.freeGetFoodMoneyValue = int(free["reward"].integer());
    boxData.boxFoodDropLeftTimes = int(drop["surplus_times"].integer());
    boxData.boxFoodDropEveryTime = int(drop["cd"].integer());
    boxData.superBoxOpenByFoodLeftTimes = left(super, "foodvalue_max", "foodvalue_num");
    boxData.superBoxOpenByAdLeftTimes = left(super, "video_max", "video_num");
    boxData.superBoxOpenCost = int(super["foodvalue_cost"].integer());
}

// What begins anew each day.
void fillDay(const Json& data) {
    speedUpData.adLeftTimes = left(data["speed_time"], "video_max", "video");
    speedUpData.foodLeftTimes = left(data["speed_time"], "food_value_max", "food_value");
    autoHcData.leftTimes = left(data["auto_merge"], "max", "times");
    taskData.buyFoodLeftTimes = int(data["daily_task"]["sur_buy_food"].integer());
    taskData.hcFoodLeftTimes = int(data["daily_task"]["sur_compose_food"].integer());
}

// What the server may not have yet: the last report, and the absences whose gold hasn't been heard of, the first of which is
// being asked about. Until then no report goes: it would put an end to them.
struct Unreported {
    Json report;
    std::deque<Json> absences;
    bool resendScheduled = false;
};
PerPlayer<Unreported> unreported;

int lastRequestedLoad = 0, lastAppliedLoad = 0;  // of the server's whole account
int64_t paidLevel = 0;  // of the last food value told: the rewards of the levels up to it are in there

// What stands at the server and the game has not heard of.
void applyLostGrants(const Json& data) {
    paidLevel = data["level"].integer();
    std::map<std::string, int64_t> lost;
    for (const auto& [what, total] : data["granted"].members()) {
        int64_t& known = knownGrants[what];
        lost[what] = std::max<int64_t>(0, total.integer() - known);
        known += lost[what];
    }
    for (int grade = 1; grade <= maxGrade; ++grade)
        if (const int64_t count = lost[std::to_string(grade)]; count > 0) addDropBox(grade, int(count));
    fillCounters(data);
    fillDay(data);
    setFoodMoney(data["food_value"].integer() - heldFoodMoney);
    pigInfoData.set("handbook", data["handbook"]);
    Events::dispatch(TM::UPDATE_PIG_TJ_REDPOINT, "");
    Events::dispatch(TM::UPDATE_PIG_BUY_BTN_STATE);
    Events::dispatch(TM::UPDATE_PIG_FREE_GET_FOODMONEY);
    if (lost[kSpeedUp] > 0) setSpeedUp(true, lost[kSpeedUp], true);
    if (lost[kAutoHc] > 0) setAutoHc(true, lost[kAutoHc], true);
    if (lost[kGold] > 0) setMoney(lost[kGold], true);
}

// Until it is taken, a further level may have been reached: that has a report of its own.
void report(int level, const Weak<Node>& panel, bool withPanel, const std::function<void(int64_t)>& result) {
    auto failed = [=] {
        if (!withPanel) result(0);
    };
    auto later = [=] { panel->after(kRetrySeconds, [=] { report(level, panel, withPanel, result); }); };
    if (isAwaitingGold() && isValid(panel)) return later();
    Json payload = getCommonData();
    if (!payload.exists()) return failed();
    payload.set("level", level).set("duration", levelTime);
    auto answered = [=](const Reply& reply) {
        const bool open = isValid(panel);
        if (reply.ok()) {
            fillCounters(reply.data());
            pigInfoData.set("handbook", reply.data()["handbook"]);
            Events::dispatch(TM::UPDATE_PIG_TASK_REDPOINT, "");
            Events::dispatch(TM::UPDATE_PIG_TJ_REDPOINT, "");
            const int64_t value = reply.data()["food_value"].integer();
            if (level <= paidLevel) setFoodMoney(-value, true);  // it comes again, as a reward to be taken
            return result(value);
        }
        if (!open) return failed();
        reply["code"].integer() == kRetryCode ? later() : TipMg::showTip(reply.message());
    };
    Machine::requestMsg("upgrade", payload, answered, {.changesAccount = true});
}

void sendReport(const Json& state, std::function<void(const Reply&)> answered);

// The open board reports by itself. Who has left may not come back to it for long.
void scheduleResend() {
    if (std::exchange(unreported().resendScheduled, true)) return;
    const auto go = [] {
        unreported().resendScheduled = false;
        if (homePanel || !unreported().report.exists()) return;
        PD::isLoggingIn() || isAwaitingGold() ? scheduleResend() : sendReport(unreported().report, [](const Reply&) {});
    };
    SchedulerUtils::scheduleOnce(go, kResendSeconds);
}

void sendReport(const Json& state, std::function<void(const Reply&)> answered) {
    scheduleResend();
    const auto told = [state, answered = std::move(answered)](const Reply& reply) {
        if (!reply.unanswered() && unreported().report == state) unreported().report = {};
        answered(reply);
    };
    Machine::requestMsg("setInfo", state, told, {.withAnimi = false, .forceCallBack = true});
}

// Wherever the player is by then. What has been reckoned since doesn't know of it.
void creditAbsenceGold(int64_t gold) {
    for (Json& later : unreported().absences)
        if (later.has("gold")) later.addTo("gold", gold);
    if (unreported().report.exists()) unreported().report.addTo("gold", gold);
    if (!homePanel || gold <= 0) return;
    setMoney(gold, true);
    PigTool::playMoneyAnimi();
    Events::dispatch(TM::UPDATE_PIG_OFFLINE_GET, gold);
}

void requestAbsenceGold() {
    const auto heard = [](const Reply& reply) {
        if (!reply.ok() && homePanel) PigTool::checkActiveOver(reply);
        if (reply.ok() && reply.data()["offline_remind"].integer() == 1)
            creditAbsenceGold(reply.data()["gold_offline"].integer());
    };
    const auto ended = [] {
        if (!isAwaitingGold()) return;
        unreported().absences.pop_front();
        if (isAwaitingGold()) return requestAbsenceGold();
        if (!unreported().report.exists()) return;
        inHome ? homePanel->syncDataToServer(true) : sendReport(unreported().report, [](const Reply&) {});
    };
    AM::sendUntilAnswered("offlineGold", unreported().absences.front(), heard, true, ended);
}
}  // namespace

void fill(const Json& data) {
    lastAppliedLoad = ++lastRequestedLoad;
    pigInfoData = data;
    knownGrants.clear();
    for (const auto& [what, total] : data["granted"].members()) knownGrants[what] = total.integer();
    paidLevel = data["level"].integer();
    maxCurGrade = std::clamp(int(data["level"].integer()), 1, std::max(1, maxGrade));
    money = data["gold"].integer();
    foodMoney = data["food_value"].integer();
    dataSyncMaxTime = int(data["sync_second"].integer(dataSyncMaxTime));
    for (int index = 1; index <= maxCount; ++index)
        pigDatas[size_t(index)] = {.grade = std::min(int(data["site"][index - 1].integer()), maxGrade)};
    for (auto& [number, feature] : featureUnlockData) feature.state = feature.level <= maxCurGrade;

    const Json &free = data["free_upgrade"], &speed = data["speed_time"], &merge = data["auto_merge"],
               &offline = data["offline"];
    hcData.curInRangeHcTimes = int(free["merge"].integer());
    hcData.curFreeLevelUpTimes = int(free["merge_daily"].integer());
    homeBuyData.curInRangeBuyTimes = int(free["buy"].integer());
    homeBuyData.handDropBoxData.clear();
    for (const Json& box : data["junior_box"]) addDropBox(int(box[0].integer()), int(box[1].integer()));
    allBuyData.buyTimes.assign(size_t(maxGrade) + 1, 0);
    for (int grade = 1; grade <= maxGrade; ++grade)
        allBuyData.buyTimes[size_t(grade)] = data["buy_times"][grade - 1].integer();
    allBuyData.buyByFoodLvels = data["fv_foods"];
    fillCounters(data);
    fillDay(data);
    speedUpData.leftTime = speed["surplus"].integer();
    speedUpData.isInSpeedUp = speedUpData.leftTime > 0;
    autoHcData.leftTime = merge["surplus"].integer();
    autoHcData.isInAutoHc = autoHcData.leftTime > 0;
    offlineData.haveAward = offline["offline_remind"].integer() == 1;
    offlineData.totalAward = offline["gold_offline"].integer();
    boxData.waitDropList.clear();
}

int savedGrade(int index) {
    const Cell& cell = pigDatas[size_t(index)];
    return cell.grade == boxNormal       ? levelRules().juniorBoxOpenFood
           : cell.grade == boxShowNormal ? cell.realGrade
                                         : cell.grade;
}

Json getCommonData() {
    Json site = Json::list(), times = Json::list(), boxes = Json::list();
    bool empty = true;
    for (int index = 1; index <= maxCount; ++index) {
        site.push(savedGrade(index));
        empty &= savedGrade(index) == 0;
    }
    if (empty && maxCurGrade > 1) {
        AM::pelkLog({"the farm has a level and no dish: nothing is sent"});
        return {};
    }
    for (int grade = 1; grade <= maxGrade; ++grade)
        times.push(size_t(grade) < allBuyData.buyTimes.size() ? allBuyData.buyTimes[size_t(grade)] : 0);
    for (const auto& [grade, count] : homeBuyData.handDropBoxData) boxes.push(Json::list({grade, count}));
    Json known = Json::object();
    for (const auto& [what, count] : knownGrants) known.set(what, count - unshownGrants[what]);
    auto written = [](const Json& list) { return list.empty() ? std::string("[]") : list.dump(); };
    return {{"at", goldCountedUntil},
            {"gold", money},
            {"v", outputPerSecond},
            {"site", written(site)},
            {"buy_times", written(times)},
            {"auto_merge_surplus", autoHcData.leftTime},
            {"speed_time_surplus", speedUpData.leftTime},
            {"junior_box", written(boxes)},
            {"heard", known.dump()},
            {"free_upgrade_buy", homeBuyData.curInRangeBuyTimes},
            {"free_upgrade_merge", hcData.curInRangeHcTimes}};
}

void report(std::function<void(const Reply&)> answered) {
    const Json state = getCommonData();
    if (!state.exists()) return;
    unreported().report = state;
    if (!isAwaitingGold()) sendReport(state, std::move(answered));
}

void finishReport(std::function<void(bool)> then) {
    if (!unreported().report.exists()) return then(true);
    sendReport(unreported().report, [then = std::move(then)](const Reply& reply) { then(!reply.unanswered()); });
}

bool isAwaitingGold() { return !unreported().absences.empty(); }

void handleReturn() {
    Json absence = std::exchange(unreported().report, {});  // as the player left, where that got lost
    if (!absence.exists()) absence = Json::object();
    checkTick();  // its next second begins now
    unreported().absences.push_back(absence.set("until", goldCountedUntil));
    if (unreported().absences.size() == 1) requestAbsenceGold();
}

void reloadFarm() {
    if (!homePanel) return;
    const auto answered = [number = ++lastRequestedLoad](const Reply& reply) {
        if (number <= lastAppliedLoad) return;  // a later one has told of more
        if (!reply.ok()) return void(homePanel->after(kRetrySeconds, reloadFarm));
        lastAppliedLoad = number;
        applyLostGrants(reply.data());
    };
    Machine::requestMsg("pig_getInfo", {{"atTable", 1}}, ifValid(homePanel, answered), {.withAnimi = false});
}

GrantRequest::GrantRequest() : loadsBefore_(lastRequestedLoad) {}
bool GrantRequest::isNewGrant(const Reply& reply) const {
    if (!reply["repeated"].flag() && lastAppliedLoad <= loadsBefore_) return true;
    reloadFarm();
    return false;
}

void upGradeToServer(Node* panel, std::function<void(int64_t)> result) {
    report(maxCurGrade, Weak<Node>(panel), panel != nullptr, result);
}
}  // namespace PigData
