// Reports from the farm's board to the server: the state every few minutes, each new level, and progress in the day's
// tasks.

#include "engine/scene/Action.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"

namespace {
// Sends the board's reports and reacts to the replies. The regular report is limited by a counter
// of calls, and the reports on tasks by the number still needed. A new level starts a chain in
// which each step waits for the previous one: the report, the level pop-up, the offer to double
// the food value, the pop-up for an unlocked feature, and finally its button flying into place.
// The steps are wrapped in `ifValid`, because the board may be gone before a reply or a pop-up
// ends.
constexpr int kLevelPage = 1520017;
// The numbers of the day's tasks.
enum Task { merge = 3, purchase = 4, watchedAd = 8 };
constexpr double kFlySeconds = 0.5;  // the button of an unlocked feature flies to its place

void reportTask(Task task) { AM::sendUntilAnswered("set_daily_task", {{"id", int(task)}, {"num", 1}}); }

// `needed` is lowered before sending. With 3 left, three actions are reported and later ones send
// nothing.
void reportIfNeeded(Task task, int& needed) {
    if (needed <= 0) return;
    --needed;
    reportTask(task);
}
}  // namespace

void PigPanel::syncDataToServer(bool force) {
    // With a maximum of 5, five calls only count and the sixth reports. A forced report also
    // starts the count again.
    if (!force && syncDataIndex_ < syncDataMaxTime_) {
        ++syncDataIndex_;
        return;
    }
    syncDataIndex_ = 0;
    auto onReply = [](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        // Only updates information already loaded, so that no incomplete record with just this
        // field is created.
        if (PigData::pigInfoData.exists()) PigData::pigInfoData.set("daily_task_tips", reply.data()["daily_task_tips"]);
        Events::dispatch(TM::UPDATE_PIG_TASK_REDPOINT, "");
    };
    PigData::report(ifValid(this, onReply));
}

void PigPanel::checkBuyFoodTask() { reportIfNeeded(purchase, PigData::taskData.buyFoodLeftTimes); }
void PigPanel::checkHcFoodTask() { reportIfNeeded(merge, PigData::taskData.hcFoodLeftTimes); }
// Unlike the other two, this has no countdown: each watched ad is reported.
void PigPanel::watchAdNotifyServer() { reportTask(watchedAd); }

// --- A new level is reported and celebrated. It pays food value and may unlock a feature.

void PigPanel::levelUp() {
    int announced = 0;
    std::vector<int> silent;
    for (auto& [number, feature] : PigData::featureUnlockData) {
        if (feature.state || feature.level > PigData::maxCurGrade) continue;
        // Set before the reply, so that another level gained in the meantime doesn't unlock the
        // feature again.
        feature.state = true;
        if (feature.showPop) announced = number;
        else silent.push_back(number);
    }
    showProgress();
    PigData::upGradeToServer(this, ifValid(this, [this, announced, silent](int64_t foodValue) {
                                 updateFreeMark();
                                 celebrateLevel(foodValue, announced, silent);
                             }));
    updateBuyBtnShow();
}

void PigPanel::celebrateLevel(int64_t foodValue, int announced, const std::vector<int>& silent) {
    // `hold` is taken now, not when the callback runs, and lives as long as the callback, so it
    // spans the level pop-up.
    auto offerReward = [=, this, hold = PigData::holdFoodMoney(foodValue)] {
        PigPopups::offerDoubleFoodValue(this, foodValue, kLevelPage, "upgradeMultiple", PigLog::sendPigLog,
                                        [=, this] { unlock(announced, silent); });
    };
    PigPopups::showLevelUp(PigData::maxCurGrade - 1, ifValid(this, std::move(offerReward)));
}

void PigPanel::unlock(int feature, const std::vector<int>& silent) {
    if (!silent.empty()) updateBuyBtnShow();
    if (!feature) return updateBtnList();  // shows features of earlier levels whose replies got lost
    PigPopups::showFeatureUnlock(feature, ifValid(this, [this, feature] { showUnlockedButton(feature); }));
}

void PigPanel::showUnlockedButton(int feature) {
    updateBtnList();
    updateFreeFoodValue();
    const char* name = "Button_freeFoodValue";
    if (feature == PigData::LunPan) name = "Button_zhuanpan";
    if (feature == PigData::Tujian) name = "Button_map";
    auto button = node(name);
    // The place must be read after `updateBtnList` and before the button is moved, because it is
    // the end of the flight.
    const Vec2 target = button->position();
    // The view and the button have different parents, so the starting point is converted through
    // world coordinates.
    button->setPosition(button->parent()->localPoint(worldPoint(view()->position())));
    button->run(Act::ease(Ease::out2, Act::moveTo(kFlySeconds, target)));
}
