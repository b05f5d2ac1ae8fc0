// The farm's board and the server: the state is handed back now and then, a new level is reported and celebrated, the
// day's tasks are counted, and gold comes for an absence.

#include "engine/scene/Action.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"

namespace {
constexpr int kLevelPage = 1520017;
enum Task { merge = 3, purchase = 4, watchedAd = 8 };
constexpr double kFlySeconds = 0.5;  // a new button, from the middle of the screen to its place

void report(Task task) { AM::sendUntilAnswered("set_daily_task", {{"id", int(task)}, {"num", 1}}); }

void reportOwed(Task task, int& owed) {
    if (owed <= 0) return;
    --owed;
    report(task);
}
}  // namespace

void PigPanel::syncDataToServer(bool force) {
    if (!force && syncDataIndex_ < syncDataMaxTime_) {
        ++syncDataIndex_;
        return;
    }
    syncDataIndex_ = 0;
    auto answered = [](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        if (PigData::pigInfoData.exists()) PigData::pigInfoData.set("daily_task_tips", reply.data()["daily_task_tips"]);
        Events::dispatch(TM::UPDATE_PIG_TASK_REDPOINT, "");
    };
    PigData::report(ifValid(this, answered));
}

void PigPanel::checkBuyFoodTask() { reportOwed(purchase, PigData::taskData.buyFoodLeftTimes); }
void PigPanel::checkHcFoodTask() { reportOwed(merge, PigData::taskData.hcFoodLeftTimes); }
void PigPanel::watchAdNotifyServer() { report(watchedAd); }

// --- A new level: reported, celebrated, paid in food value, and it may open a feature

void PigPanel::levelUp() {
    int announced = 0;
    std::vector<int> silent;
    for (auto& [number, feature] : PigData::featureUnlockData) {
        if (feature.state || feature.level > PigData::maxCurGrade) continue;
        feature.state = true;
        if (feature.showPop) announced = number;
        else silent.push_back(number);
    }
    showProgress();
    PigData::upGradeToServer(this, ifValid(this, [this, announced, silent](int64_t value) {
                                 updateFreeMark();
                                 auto celebrated = [=, this, held = PigData::holdFoodMoney(value)] {
                                     PigPopups::offerDoubleFoodValue(this, value, kLevelPage, "upgradeMultiple",
                                                                     PigLog::sendPigLog,
                                                                     [=, this] { unlock(announced, silent); });
                                 };
                                 PigPopups::showLevelUp(PigData::maxCurGrade - 1, ifValid(this, std::move(celebrated)));
                             }));
    updateBuyBtnShow();
}

void PigPanel::unlock(int feature, const std::vector<int>& silent) {
    if (!silent.empty()) updateBuyBtnShow();
    if (!feature) return updateBtnList();  // what an earlier level brought, whose answer was lost
    PigPopups::showFeatureUnlock(feature, ifValid(this, [this, feature] {
                                     updateBtnList();
                                     updateFreeFoodValue();
                                     auto button = node(feature == PigData::LunPan   ? "Button_zhuanpan"
                                                        : feature == PigData::Tujian ? "Button_map"
                                                                                     : "Button_freeFoodValue");
                                     const Vec2 place = button->position();
                                     button->setPosition(button->parent()->localPoint(worldPoint(view()->position())));
                                     button->run(Act::ease(Ease::out2, Act::moveTo(kFlySeconds, place)));
                                 }));
}
