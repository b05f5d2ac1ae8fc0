// The loading screen of the farm: loads the table of dishes, the player's farm and some animations, and then opens the
// board.

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "engine/widgets/Animation.h"
#include "engine/widgets/Widgets.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/SceneTransition.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/Texts.h"

namespace {
// Runs two things side by side and counts their steps in `doneSteps_`: a timer that prepares one
// animation per tick, and a chain of requests that fetches the farm. The chain goes from `fetch`
// through `requestFarm` and `applyFarm` to `reportMissedLevels`. The timer's `step` shows the
// progress and is the only place that opens the board, once all steps are done and the reply had
// gold. If the gold is missing, `step` starts the chain again until the tries run out.
constexpr const char* kTable = "config/foodSundry.json";
constexpr const char* kAnimations[] = {"spine/pig/hechengandjiasu",        "spine/pig/gxhd_jiangli_shang",
                                       "spine/pig/heceng_putong_shandian", "spine/pig/heceng_anniu",
                                       "spine/pig/heceng_hezi_fuhezi",     "spine/pig/heceng_hezi_lvhezi"};
// The nine steps are the six animations, the table, the farm's reply and the missed levels. Change
// `kSteps` with them: `step` compares for equality, so a wrong number would keep the board from
// opening.
constexpr int kSteps = 9, kMaxTries = 10;
constexpr double kStepSeconds = 0.2, kCloseDelay = 1, kOpenDelay = 0.1, kGoldRetrySeconds = 2;

class PigSkipPanel : public BaseGame {
public:
    void onEnter() override {
        SceneTransition::start();
        load("pig/pigLoading.csb");
        AM::fitBg(node("terraces"));
        AM::saveLocalData("fineFoodPopup_" + PD::user.accid, "1");  // a player who enters the farm needs no invitation
        showProgress(0, false);
        timer_ = every(kStepSeconds, [this](double) { step(); });
        // Only ever raises the state, so a later one isn't set back.
        if (PD::getFuncState(PD::funcEnums::ActFood) < PD::funcLockStateEnums::End)
            PD::setFuncState(PD::funcEnums::ActFood, PD::funcLockStateEnums::End);
        // Must come before `fetch`, because the farm's income and ranges are computed from this
        // table.
        GD::foodSundry.fill(Files::readJson(kTable));
        ++doneSteps_;
        fetch();
    }
    void onExit() override {
        // `applyFarm` has started the income timer. It goes on if the board has taken over, and
        // stops if the player leaves during loading.
        if (!PigData::homePanel) PigData::stopTick();
    }

private:
    void showProgress(int percent, bool animated) {
        if (animated) node<Bar>("bar")->animateTo(percent, kStepSeconds);
        else node<Bar>("bar")->setPercent(percent);
        setText("progressText", percent >= 100 ? std::string(LG::pig::resourcesLoadOver)
                                               : LG::resourceIsLoading + std::to_string(percent) + "%");
    }

    // The step timer keeps running until the panel closes, but it can't open the board, because
    // the steps of the reply are still missing.
    void giveUp(const std::string& reason) {
        TipMg::showTip(reason);
        after(kCloseDelay, [this] { close(); });
    }

    void fetch() {
        PigData::init();
        isLoaded_ = false;
        // Waiting for gold uses up tries as well: ten calls go through, and the eleventh gives up.
        if (triesLeft_-- <= 0) return giveUp(LG::serverDataLoadFailed);
        if (PigData::isAwaitingGold()) {
            after(kGoldRetrySeconds, [this] { fetch(); });
            return;
        }
        // The farm is requested only after the earlier report is settled. If its outcome stays
        // unknown, loading ends here.
        PigData::finishReport(ifValid(this, [this](bool known) {
            if (known) requestFarm();
            else giveUp(LG::serverDataLoadFailed);
        }));
    }

    void requestFarm() {
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return giveUp(reply.message());
            ++doneSteps_;
            applyFarm(reply.data());
        };
        Machine::requestMsg("pig_getInfo", {}, ifValid(this, onReply), {.withAnimi = false});
    }

    void applyFarm(const Json& data) {
        PigData::curGuideStep = PigGuideManager::resumeStepFor(int(data["cur_guide_step"].integer()));
        PigData::guideIsOver = PigData::curGuideStep >= PigData::maxGuideStep;
        PigData::fill(data);
        bestGrade_ = 0;
        // The best grade is taken from the server's dishes, before the guide places its own.
        for (const PigData::Cell& cell : PigData::pigDatas) bestGrade_ = std::max(bestGrade_, cell.grade);
        if (!PigData::guideIsOver) PigGuideManager::placeDishes(PigData::curGuideStep);
        // The order matters: `initData` computes the income from the dishes placed above and fills
        // the range from which `offerRandomDish` then chooses.
        PigData::initData();
        PigData::offerRandomDish();
        isLoaded_ = data["gold"].exists();
        reportMissedLevels();
    }

    // Reports levels whose reports got lost.
    void reportMissedLevels() {
        if (PigData::maxCurGrade >= bestGrade_) {
            ++doneSteps_;
            return;
        }
        ++PigData::maxCurGrade;
        PigData::upGradeToServer(nullptr, ifValid(this, [this](int64_t foodValue) {
                                     if (foodValue <= 0) {
                                         ++doneSteps_;
                                         return;
                                     }
                                     PigData::setFoodMoney(foodValue, true, true);
                                     reportMissedLevels();
                                 }));
    }

    void step() {
        // One animation per tick spreads the work over time. An animation that isn't found still
        // counts as done.
        if (nextAnimation_ < std::size(kAnimations)) {
            if (auto found = Animation::find(kAnimations[nextAnimation_++])) found->partPictures();
            ++doneSteps_;
        }
        if (doneSteps_ == kSteps && isLoaded_) {
            // Without this, the next tick would open a second board during the delay.
            cancel(timer_);
            showProgress(100, false);
            after(kOpenDelay, [this] {
                SceneTransition::start();
                Panels::open("PigPanel", {}, parent());
                close();
            });
            return;
        }
        if (doneSteps_ == kSteps) {
            doneSteps_ -= 2;  // the reply had no gold: repeats the last two steps
            fetch();
        }
        // Whole percent, rounded down: 8 of 9 steps show 88.
        showProgress(doneSteps_ * 100 / kSteps, true);
    }

    int doneSteps_ = 0, triesLeft_ = kMaxTries, timer_ = 0, bestGrade_ = 0;
    size_t nextAnimation_ = 0;
    bool isLoaded_ = false;
};
Panels::Entry entry("PigSkipPanel", [](const Json&) { return make<PigSkipPanel>(); });
}  // namespace
