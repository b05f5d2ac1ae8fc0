// The farm's exchange with the server. The game calculates what the table earns; everything else is granted by the
// server. Replies may get lost, but each grant must count exactly once:
//
//   1. The last report (`report`) is repeated until the server answers, even after the board has closed
//      (`resendScheduled`).
//   2. Each report has the totals of all grants that the game knows (`heard`), without prizes that the wheel hasn't
//      shown yet (`unshownGrants`). The server adds the missing ones.
//   3. After each absence, the game asks for its gold until the server answers (`absences`). No report is sent before.
//   4. After a request without an answer, the game loads the farm's record again. The load that was requested last
//      counts (`lastRequestedLoad`, `lastAppliedLoad`).
//   5. That load leaves out food value that the player hasn't collected yet (`heldFoodMoney`), even if it arrives
//      before the reply that grants the reward of a level (`paidLevel`).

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
#include "src/player/Given.h"
#include "src/player/PerPlayer.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigTool.h"

namespace PigData {
namespace {
constexpr double kRetrySeconds = 2, kResendSeconds = 5;

int remaining(const Json& counts, const char* limitField, const char* usedField) {
    return int(counts[limitField].integer() - counts[usedField].integer());
}

// Fills the counters of purchases, free food value and boxes, which a new level may change.
void fillCounters(const Json& data) {
    const Json &store = data["store"], &free = data["video_food_value"], &drop = data["food_value_drop"],
               &super = data["super_box"];
    const Json& byAd = store["video_food"];  // {grade, unused, times a day}; empty if there is none
    allBuyData.buyMaxLevel = int(store["max_lv"].integer());
    allBuyData.buyByFoodMoneyLeftTimes = remaining(store, "fv_max", "fv_buy_num");
    allBuyData.buyByAdLevel = int(byAd[0].integer());
    allBuyData.buyByAdLeftTimes = byAd.empty() ? 0 : int(byAd[2].integer() - store["video_buy_num"].integer());
    allBuyData.buyByAdCDTime = PD::deadlineIn(store["video_buy_cd"].integer());
    allBuyData.buyByAdEnable = allBuyData.buyByAdCDTime == 0;
    allBuyData.freeGetFoodMoneyLeftTimes = remaining(free, "dailyMax", "received");
    allBuyData.freeGetFoodMoneyCDTime = PD::deadlineIn(free["cd"].integer());
    allBuyData.freeGetFoodMoneyEnable = allBuyData.freeGetFoodMoneyCDTime == 0;
    allBuyData.freeGetFoodMoneyValue = int(free["reward"].integer());
    boxData.boxFoodDropLeftTimes = int(drop["surplus_times"].integer());
    boxData.boxFoodDropEveryTime = int(drop["cd"].integer());
    boxData.superBoxOpenByFoodLeftTimes = remaining(super, "foodvalue_max", "foodvalue_num");
    boxData.superBoxOpenByAdLeftTimes = remaining(super, "video_max", "video_num");
    boxData.superBoxOpenCost = int(super["foodvalue_cost"].integer());
}

// Fills the counters that start again each day.
void fillDay(const Json& data) {
    speedUpData.adLeftTimes = remaining(data["speed_time"], "video_max", "video");
    speedUpData.foodLeftTimes = remaining(data["speed_time"], "food_value_max", "food_value");
    autoHcData.leftTimes = remaining(data["auto_merge"], "max", "times");
    taskData.buyFoodLeftTimes = int(data["daily_task"]["sur_buy_food"].integer());
    taskData.hcFoodLeftTimes = int(data["daily_task"]["sur_compose_food"].integer());
}

// Data that the server may not have yet: the last report, and the absences whose gold the game doesn't know yet. The
// game asks for the first absence. No report is sent meanwhile, because the server would take it for the end of the
// absence.
struct Unreported {
    Json report;
    std::deque<Json> absences;
    bool resendScheduled = false;
};
PerPlayer<Unreported> unreported;

int lastRequestedLoad = 0, lastAppliedLoad = 0;  // numbers of the requests for the farm's record
int64_t paidLevel = 0;                           // the loaded food value includes the rewards up to this level

// Applies a reloaded record: food value, counters, and all grants whose replies got lost.
void applyReloadedFarm(const Json& data) {
    paidLevel = data["level"].integer();
    std::map<std::string, int64_t> lost;
    for (const auto& [key, total] : data["granted"].members()) {
        int64_t& known = knownGrants[key];
        lost[key] = std::max<int64_t>(0, total.integer() - known);
        known += lost[key];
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

// Reports a new level, and repeats the report until the server answers. If the player reaches another level meanwhile,
// that level has its own report.
void reportLevel(int level, const Weak<Node>& panel, bool withPanel, const std::function<void(int64_t)>& onResult) {
    auto failed = [=] {
        if (!withPanel) onResult(0);
    };
    auto retry = [=] { panel->after(kRetrySeconds, [=] { reportLevel(level, panel, withPanel, onResult); }); };
    const bool mustWait = isAwaitingGold() || PigTool::isDoublePending("upgradeMultiple");
    if (mustWait && isValid(panel)) return retry();
    Json payload = getCommonData();
    if (!payload.exists()) return failed();
    payload.set("level", level).set("duration", levelTime);
    auto onReply = [=](const Reply& reply) {
        const bool isOpen = isValid(panel);
        if (reply.ok()) {
            fillCounters(reply.data());
            pigInfoData.set("handbook", reply.data()["handbook"]);
            Events::dispatch(TM::UPDATE_PIG_TASK_REDPOINT, "");
            Events::dispatch(TM::UPDATE_PIG_TJ_REDPOINT, "");
            const int64_t value = reply.data()["food_value"].integer();
            if (level <= paidLevel) setFoodMoney(-value, true);  // the player collects this reward now
            return onResult(value);
        }
        if (!isOpen) return failed();
        if (reply.unanswered()) retry();
        else TipMg::showTip(reply.message());
    };
    Machine::requestMsg("upgrade", payload, onReply, {.changesAccount = true});
}

void sendReport(const Json& state, std::function<void(const Reply&)> onReply);

// Repeats the last report after the board has closed. An open board sends new ones regularly.
void scheduleResend() {
    if (unreported().resendScheduled) return;
    unreported().resendScheduled = true;
    const auto resend = [] {
        unreported().resendScheduled = false;
        if (homePanel || !unreported().report.exists()) return;
        if (PD::isLoggingIn() || isAwaitingGold()) scheduleResend();
        else sendReport(unreported().report, [](const Reply&) {});
    };
    SchedulerUtils::scheduleOnce(resend, kResendSeconds);
}

void sendReport(const Json& state, std::function<void(const Reply&)> onReply) {
    scheduleResend();
    const auto finish = [state, onReply = std::move(onReply)](const Reply& reply) {
        if (!reply.unanswered() && unreported().report == state) unreported().report = {};
        onReply(reply);
    };
    Machine::requestMsg("setInfo", state, finish, {.withAnimi = false, .forceCallBack = true});
}

// Adds the gold of an absence, wherever the player is now. Also adds it to the reports that have been made since then.
void creditAbsenceGold(int64_t gold) {
    for (Json& absence : unreported().absences)
        if (absence.has("gold")) absence.addTo("gold", gold);
    if (unreported().report.exists()) unreported().report.addTo("gold", gold);
    if (!homePanel || gold <= 0) return;
    setMoney(gold, true);
    PigTool::playMoneyAnimi();
    Events::dispatch(TM::UPDATE_PIG_OFFLINE_GET, gold);
}

void requestAbsenceGold() {
    const auto credit = [](const Reply& reply) {
        if (!reply.ok() && homePanel) PigTool::checkActiveOver(reply);
        if (reply.ok() && reply.data()["offline_remind"].integer() == 1)
            creditAbsenceGold(reply.data()["gold_offline"].integer());
    };
    const auto continueWithNext = [] {
        if (!isAwaitingGold()) return;
        unreported().absences.pop_front();
        if (isAwaitingGold()) return requestAbsenceGold();
        if (!unreported().report.exists()) return;
        if (inHome) homePanel->syncDataToServer(true);
        else sendReport(unreported().report, [](const Reply&) {});
    };
    AM::sendUntilAnswered("offlineGold", unreported().absences.front(), credit, true, continueWithNext);
}
}  // namespace

void fill(const Json& data) {
    lastAppliedLoad = ++lastRequestedLoad;
    pigInfoData = PD::given::object(data);
    knownGrants.clear();
    for (const auto& [key, total] : data["granted"].members()) knownGrants[key] = total.integer();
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
    if (cell.grade == boxNormal) return levelRules().juniorBoxOpenFood;
    return cell.grade == boxShowNormal ? cell.realGrade : cell.grade;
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
    for (const auto& [key, count] : knownGrants) known.set(key, count - unshownGrants[key]);
    auto toText = [](const Json& list) { return list.empty() ? std::string("[]") : list.dump(); };
    return {{"at", goldCountedUntil},
            {"gold", money},
            {"v", outputPerSecond},
            {"site", toText(site)},
            {"buy_times", toText(times)},
            {"auto_merge_surplus", autoHcData.leftTime},
            {"speed_time_surplus", speedUpData.leftTime},
            {"junior_box", toText(boxes)},
            {"heard", known.dump()},
            {"free_upgrade_buy", homeBuyData.curInRangeBuyTimes},
            {"free_upgrade_merge", hcData.curInRangeHcTimes}};
}

void report(std::function<void(const Reply&)> onReply) {
    const Json state = getCommonData();
    if (!state.exists()) return;
    unreported().report = state;
    if (!isAwaitingGold()) sendReport(state, std::move(onReply));
}

void finishReport(std::function<void(bool)> then) {
    if (!unreported().report.exists()) return then(true);
    sendReport(unreported().report, [then = std::move(then)](const Reply& reply) { then(!reply.unanswered()); });
}

bool isAwaitingGold() { return !unreported().absences.empty(); }

void handleReturn() {
    // the table as the player left it, if that report has no answer yet
    Json absence = std::exchange(unreported().report, {});
    if (!absence.exists()) absence = Json::object();
    checkTick();  // restarts the timer
    unreported().absences.push_back(absence.set("until", goldCountedUntil));
    if (unreported().absences.size() == 1) requestAbsenceGold();
}

void reloadFarm() {
    if (!homePanel) return;
    const auto onReply = [loadNumber = ++lastRequestedLoad](const Reply& reply) {
        if (loadNumber <= lastAppliedLoad) return;  // a newer load has been applied
        if (!reply.ok()) {
            homePanel->after(kRetrySeconds, reloadFarm);
            return;
        }
        lastAppliedLoad = loadNumber;
        applyReloadedFarm(reply.data());
    };
    Machine::requestMsg("pig_getInfo", {{"atTable", 1}}, ifValid(homePanel, onReply), {.withAnimi = false});
}

GrantRequest::GrantRequest() : loadsBefore_(lastRequestedLoad) {}
bool GrantRequest::isNewGrant(const Reply& reply) const {
    if (!reply["repeated"].flag() && lastAppliedLoad <= loadsBefore_) return true;
    reloadFarm();
    return false;
}

void upGradeToServer(Node* panel, std::function<void(int64_t)> onResult) {
    reportLevel(maxCurGrade, Weak<Node>(panel), panel != nullptr, onResult);
}
}  // namespace PigData
