/*
 * Turns the server's JSON about the families' event into typed values and answers questions about
 * its phases, tasks and rewards. A base reply goes through decodeBase, which sets the phase times;
 * a detailed one goes through decode, which replaces the tasks and the optional data together.
 * Smaller replies then patch single tasks or counters in that state, finding a task by its
 * uniqueId. The phase checks compare the server's clock in seconds with the stored times, where 0
 * means unknown. Milestones are held separately and work out their summary while they are decoded.
 */
#include "src/features/family/FamilyEvent.h"

#include <algorithm>

#include "src/base/texts/Text.h"
#include "src/player/User.h"

namespace {
constexpr int64_t kUsualScoreRatio = 10000;  // 100 %

DiamondPrice priceOf(const Json& costs) {
    // An empty list means that nothing can be bought, which is not the same as a price of 0.
    // Otherwise only the first entry counts.
    if (costs.size() == 0) return {};
    return costs[0]["itemNum"].integer();
}
// Rounds to the nearest second: 1499 gives 1 and 1500 gives 2. A time of 0 stays 0, so it still
// reads as unknown.
int64_t seconds(const Json& millis) { return (millis.integer() + 500) / 1000; }
}  // namespace

// Returns a task for whatever record it gets, with defaults for absent fields. updateTask and
// replaceTask depend on this, since they dereference the result without a check.
std::optional<FamilyZdyTaskVO> FamilyZdyTaskVO::decode(const Json& record) {
    FamilyZdyTaskVO task;
    task.uniqueId = record["uniqueId"];
    task.taskId = record["taskId"].integer();
    task.score = record["score"].integer();
    task.current = record["current"].integer();
    task.target = record["target"].integer();
    task.type = int(record["type"].integer());
    task.status = int(record["status"].integer());
    task.taskQuality = int(record["taskQuality"].integer());
    task.clothingGrade = int(record["clothingGrade"].integer());
    task.scoreRatio = record["scoreRatio"].integer();
    task.taskTime = record["taskTime"].integer();
    task.refreshCd = record["refreshCd"].integer();
    task.refreshCdTime = record["refreshCdTime"].integer();
    task.taskIcon = record["taskIcon"].text();
    task.desc = record["desc"].text();
    task.linkAddress = record["linkAddress"];
    // Without an accid the acceptor stays empty, so an empty object from the server doesn't count
    // as an acceptance.
    if (const Json& acceptor = record["acceptor"]; !acceptor["accid"].text().empty()) {
        task.acceptor = Acceptor{acceptor["accid"].text(), acceptor["portrait"].text(),
                                 acceptor["avatarFrame"].integer(), acceptor["acceptTime"].integer()};
    }
    return task;
}
bool FamilyZdyTaskVO::isAcceptedByPlayer() const { return acceptor && acceptor->accid == PD::user.accid; }
// The milliseconds are cut to whole seconds before comparing: 5999 becomes 5, so the wait is over
// as soon as the clock shows 5.
bool FamilyZdyTaskVO::isRefreshing() const { return refreshCdTime / 1000 > PD::getServerTime_Sec(); }
std::string FamilyZdyTaskVO::getScoreRatioStr() const {
    // Dividing as double keeps fractions of a percent. A ratio of 15000 gives 150 and so "150%",
    // while 10000 or less gives no text.
    return scoreRatio > kUsualScoreRatio ? Json(double(scoreRatio) / 100).text() + "%" : "";
}
// A target of 0 yields 0 instead of a division by it.
double FamilyZdyTaskVO::percent() const { return target > 0 ? AM::percent(double(current), double(target)) : 0; }

FamilyZdyInfo::FamilyZdyInfo(const Json& reply) {
    auto number = [&reply](const char* key) { return reply[key].integer(); };
    // A reply without a rank puts the family in tier 1.
    rank = int(reply["familyInfo"]["rank"].integer(1));
    familyJf = number("familyJf");
    familyJfRank = number("familyJfRank");
    myJf = number("myJf");
    personalJfRank = number("personalJfRank");
    acceptTimes = number("acceptTimes");
    acceptTotalTimes = number("acceptTotalTimes");
    acceptCost = priceOf(reply["buyAcceptTimesCosts"]);
    // The order is used, total, cost, as in Refreshes. refreshesOf later picks this set or the
    // personal one by the task's type.
    common = {number("freeRefreshTimes"), number("freeRefreshTotalTimes"), priceOf(reply["refreshCosts"])};
    personal = {number("personalFreeRefreshTimes"), number("personalFreeRefreshTotalTimes"),
                priceOf(reply["personalRefreshCosts"])};
    pubRefreshEnabled = reply["pubRefreshEnabled"].flag();
    for (const Json& gear : reply["gears"]) {
        // A tier counts as open unless the reply says otherwise, although the field's own default
        // is false.
        gears.push_back({int(gear["rank"].integer()), gear["rankName"].text(), gear["riseCondition"].integer(),
                         gear["isOpen"].flag(true), decodeAll<BuffAttrbuteVO>(gear["totem"]["attributes"])});
    }
    // An empty object means that no task is accepted, so recTask stays empty instead of holding
    // zeros.
    if (const Json& task = reply["recTask"]; task.isObject() && task.size() > 0)
        recTask = RecTask{task["taskIcon"].text(), task["current"].integer(), task["target"].integer()};
}

// The qualification, totems and family index are stored even if the result is false. In that case
// the phase times keep their earlier values.
bool FamilyZdyActivityInfoVO::decodeBase(const Json& reply) {
    hasQualification = reply["hasQualification"].flag();
    denyMessage = reply["denyMessage"].text();
    activeTotems_ = int(reply["activateTotems"].size());
    const Json& family = reply["familyInfo"];
    familyIndex_ = family.isObject() ? family["familyIndex"].text() : "";
    const Json& times = reply["activityInfo"];
    if (!times.isSet() || times.size() == 0) return false;
    showTime = seconds(times["showTime"]);
    startTime = seconds(times["startTime"]);
    endTime = seconds(times["endTime"]);
    closeTime = seconds(times["closeTime"]);
    nextTime = seconds(times["nextTime"]);
    return true;
}

void FamilyZdyActivityInfoVO::decode(const Json& reply) {
    tasks = decodeAll<FamilyZdyTaskVO>(reply["tasks"]);
    // Builds the info anew, so pointers and references into the old data are no longer valid.
    data.emplace(reply);
}

// Also true while data is empty, so before decode and after resetZdyData. With a start of 100 and
// an end of 200, the event is on at both 100 and 200, and over at 99 and 201.
bool FamilyZdyActivityInfoVO::isOver() const {
    const int64_t now = PD::getServerTime_Sec();
    return !data || !startTime || now < startTime || now > endTime;
}
bool FamilyZdyActivityInfoVO::showEnter() const {
    const int64_t now = PD::getServerTime_Sec();
    return showTime && showTime < now && now < closeTime;
}
// Needs only the times from decodeBase, not data, so it can be true together with isOver. Both
// limits are excluded, unlike there.
bool FamilyZdyActivityInfoVO::showEnter_guide() const {
    const int64_t now = PD::getServerTime_Sec();
    return startTime && startTime < now && now < endTime;
}

// The pointer leads into the vector, so it lasts only until tasks is decoded again or replaceTask
// runs.
FamilyZdyTaskVO* FamilyZdyActivityInfoVO::find(const Json& uniqueId) {
    auto found = std::ranges::find(tasks, uniqueId, &FamilyZdyTaskVO::uniqueId);
    return found == tasks.end() ? nullptr : &*found;
}
const FamilyZdyTaskVO* FamilyZdyActivityInfoVO::getTaskByIndex(const Json& uniqueId) const {
    // Casting const away lets both lookups share one search; find changes nothing, and the result
    // is const again.
    return const_cast<FamilyZdyActivityInfoVO*>(this)->find(uniqueId);
}
bool FamilyZdyActivityInfoVO::alreadyRecv() const {
    return std::ranges::any_of(tasks, &FamilyZdyTaskVO::isAcceptedByPlayer);
}
void FamilyZdyActivityInfoVO::updateTask(const Json& task) {
    // Overwrites the whole task, so fields absent from the record fall back to defaults. An
    // unknown id is ignored.
    if (FamilyZdyTaskVO* stored = find(task["uniqueId"])) *stored = *FamilyZdyTaskVO::decode(task);
}
void FamilyZdyActivityInfoVO::updateTaskProgress(const Json& task) {
    // Touches only the progress, so a record with just uniqueId and current is enough.
    if (FamilyZdyTaskVO* stored = find(task["uniqueId"])) stored->current = task["current"].integer();
}
void FamilyZdyActivityInfoVO::replaceTask(const Json& oldUniqueId, const Json& task) {
    std::erase_if(tasks, [&](const FamilyZdyTaskVO& stored) { return stored.uniqueId == oldUniqueId; });
    // The new task goes to the end of the list, even if the old one wasn't found.
    tasks.push_back(*FamilyZdyTaskVO::decode(task));
}
void FamilyZdyActivityInfoVO::updateAcceptTimes(const Json& reply) {
    if (!data) return;
    data->acceptTimes = reply["acceptTimes"].integer();
    data->acceptTotalTimes = reply["acceptTotalTimes"].integer();
    data->acceptCost = priceOf(reply["buyAcceptTimesCosts"]);
}

std::optional<FamilyZdyMilestoneVO> FamilyZdyMilestoneVO::decode(const Json& record) {
    return FamilyZdyMilestoneVO{.level = record["level"].integer(),
                                .familyScore = record["familyScore"].integer(),
                                .personalScore = record["personalScore"].integer(),
                                .familyStatus = int(record["familyStatus"].integer()),
                                .personalStatus = int(record["personalStatus"].integer()),
                                .familyRewards = ItemVO::decodeList(record["familyRewards"]),
                                .personalRewards = ItemVO::decodeList(record["personalRewards"])};
}

void FamilyZdyMilestoneInfoVO::decode(const Json& reply) {
    constexpr int kReady = FM::Zdy_Milestone_Status::NOT_RECV;
    milestones = decodeAll<FamilyZdyMilestoneVO>(reply["milestones"]);
    familyScore = reply["familyScore"].integer();
    personalScore = reply["personalScore"].integer();
    myLevel = 0;
    // Zero rather than empty marks the milestones as loaded, and it lets the loop dereference the
    // value.
    nextNeedScore = 0;
    hasReward = false;
    for (const FamilyZdyMilestoneVO& milestone : milestones) {
        // Keeps the first unreached score in list order: with 250 points and steps at 100, 200,
        // 300 and 400 it is 300. The server's level is taken over only if at least one step is
        // reached. The loop goes on after that, because later steps may still hold a personal
        // reward.
        if (familyScore >= milestone.familyScore) myLevel = reply["myLevel"].integer();
        else if (*nextNeedScore == 0) nextNeedScore = milestone.familyScore;
        hasReward |= milestone.familyStatus == kReady || milestone.personalStatus == kReady;
    }
}
