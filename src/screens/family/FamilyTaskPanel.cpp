// The family's tasks: daily, weekly and one-time ones. Most have a second reward for watching an ad.

#include <set>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/features/modes/Routing.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/hall/RedMgr.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
constexpr int kPage = 1630014, kTabs = 3, kRewardSlots = 4, kGuideText = 10054, kGuideStep = 5;
// One text per tab. choose() reads kTips[tab - 1], so a change of kTabs needs a matching change
// here.
constexpr int kTips[] = {10007, 10008, 10009};
constexpr double kGuideDelay = 0.3;
constexpr const char* kGuideKey = "familyGuide_5_";
// The tabs report their own numbers, 1 to 3, under the same page. The other clicks therefore start
// at 4 and become 4, 5 and 6.
enum ClickCode { goTapped = 4, claimTapped, watchTapped };

void trackClick(int clickCode) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(clickCode)); }

// Data takes one path: requestTasks() asks for the chosen tab, TASK_LIST_TYPE_UPDATE runs show(),
// and the list calls showTask() for its cells. A claim doesn't change the cells itself. The
// TASK_RECEIVE_REWARDS message requests the list again, and the new statuses then switch the
// buttons.
class FamilyTaskPanel : public BaseGame {
public:
    void onEnter() override {
        load("family/familyTask.csb");
        AM::playMusicWhileOpen(this, "shop");
        AM::setPos(node("btn_close"), {1, 1});
        AM::nodeAction(node("board"));
        tabs_.build({.host = *this, .count = kTabs}, [this](int tab) {
            trackClick(tab);
            choose(tab);
        });
        // The red dots have consecutive ids, so tab 1 uses ID_100308 and tab 3 the id two above
        // it. The tabs must be built before, since their nodes are looked up here.
        for (int tab = 1; tab <= kTabs; ++tab) RedMgr::Register(RedMgr::ID_100308 + tab - 1, tabs_[tab].node("dot"));
        rows_.build({.host = node("list"),
                     .layout = "family/familyTaskTemplate.csb",
                     .gap = {0, 8},
                     .muted = true,
                     .emptyHint = node("nullText"),
                     .filler = node("rest")},
                    [this](ListCell& cell, const FamilyTaskVO& task) { showTask(cell, task); });
        trackVisit(kPage);
        AM::preloadAd(TM::AD_VIDLJJL);
        listen(FM::TASK_LIST_TYPE_UPDATE, [this] { show(); });
        for (const std::string& event : {TM::getID(Messages::TASK_RECEIVE_REWARDS), FM::CONNECTED})
            listen(event, [this] { requestTasks(); });
        onOutdated([this] { requestTasks(); });
        // shows the current tasks after a refused claim
        listen(TM::getID(Messages::SYSTEM_ERROR), [this](const Event& event) {
            // SYSTEM_ERROR also reports failures of other commands. cmdIndex tells which one
            // failed, and only a failed claim loads the list again.
            if (Json::parse(event.value.text())["cmdIndex"].integer() == Messages::TASK_RECEIVE_REWARDS) requestTasks();
        });
        every(1, [this](double) { updateSeasonTime(); });
        // Sets the season's labels at once instead of leaving the layout's contents until the
        // timer's first tick.
        updateSeasonTime();
        choose(1);
        // No list has arrived yet, which is not the same as an empty one, so the hint stays hidden
        // for now.
        setVisible("nullText", false);
    }
    void onExit() override { Events::dispatch(FM::CHECK_FAMILY_GUIDE); }

private:
    void updateSeasonTime() {
        const int64_t left = PD::user.season_endTime - PD::getServerTime_Sec();
        // The season still counts as running in its last second: with left at 0 the time is shown,
        // with -1 the other label.
        const bool runs = PD::user.seasonSwitch && left >= 0;
        setVisible("season", runs);
        setVisible("noSeason", !runs);
        if (runs) setText("seasonTime", AM::seasonTimeLeft(left));
    }

    void choose(int tab) {
        // Must be set before the answer arrives, because show() reads it there. A tap on the tab
        // that is already chosen also takes the list back to its top.
        tabChanged_ = true;
        tabs_.choose(tab);
        setText("tip", AM::setLanguage(kTips[tab - 1]));
        requestTasks();
    }
    // Asks for the chosen tab again, so a refresh after a claim or a new connection doesn't move
    // the player elsewhere. The lambda holds the tab's number by value, and the key contains it
    // too, such as "list#2", so each tab has a key of its own.
    void requestTasks() {
        const int tab = tabs_.chosen();
        loadWithRetry(
            this, [tab] { c2sFamilyTaskList(tab); }, "list#" + std::to_string(tab));
    }

    void show() {
        UpdatePara para;
        // Only the first list after a choice of tab jumps to the top. The flag is cleared at once,
        // so a refresh after a claim doesn't ask for the jump.
        if (tabChanged_) para.jumpTo = 0;
        tabChanged_ = false;
        // The status REWARD means that the ad's reward has been given, so the id has done its
        // work. Until then it stays and lets the player claim again without another ad.
        for (const FamilyTaskVO& task : FamilyModel.tasks)
            if (task.advancedRecvStatus == FM::Task_Advanced_Status::REWARD) watchedAds_.erase(task.taskId);
        rows_.show(FamilyModel.tasks, para);
        after(kGuideDelay, [this] { guide(); });
    }

    void showTask(ListCell& cell, const FamilyTaskVO& task) {
        using Status = FM::Task_Status;
        using AdStatus = FM::Task_Advanced_Status;
        const bool isAchievement = task.taskType == FM::Task_SubType::ACHIEVEMENT,
                   hasAdReward = task.advancedRecvStatus == AdStatus::FINISH;
        cell.setPicture("paper", isAchievement ? "family/paper-gold" : "family/paper-plain");
        // The progress needs a target above 0. A task at 3 of 5 ends in （3/5）, while one without a
        // target shows its description alone.
        const bool showsProgress = task.status == Status::UNFINISH && task.target > 0;
        cell.setText("desc",
                     showsProgress ? AM::formatText("%s（%s/%s）", {task.desc, task.current, task.target}) : task.desc);
        showRewards(cell, "reward_", task.rewards);
        showRewards(cell, "advert_", task.advertisementRewards);
        cell.setVisible("more", !task.advertisementRewards.empty());
        // The two rewards are tracked apart. With both statuses at FINISH, btn_get and btn_ad
        // appear together. After the plain claim the status is REWARD, and btn_ad remains alone.
        // When the ad's reward is taken as well, both make way for "done".
        const bool isFinished = task.status == Status::FINISH, isRewarded = task.status == Status::REWARD;
        const bool allTaken = task.advancedRecvStatus == AdStatus::REWARD;
        cell.setVisible("btn_go", task.status == Status::UNFINISH);
        cell.setVisible("btn_get", isFinished && !allTaken);
        cell.setVisible("btn_ad", (isFinished || isRewarded) && hasAdReward);
        cell.setVisible("done", (isFinished || isRewarded) && allTaken);
        cell.setVisible("ended", task.status == Status::END);
        AM::checkAdState(cell.node("btn_ad/icon"));
        cell.onTap("btn_go", [this, target = task.linkType] {
            trackClick(goTapped);
            AM::jumpPanel(target);
            close();
        });
        cell.onTap("btn_get", [id = task.taskId] {
            trackClick(claimTapped);
            c2sFamilyReveiveRewards(id, FM::Task_RecvType::NORMAL);
        });
        cell.onTap("btn_ad", [this, id = task.taskId] {
            trackClick(watchTapped);
            // The ad was already watched, but its reward hasn't arrived, for example because the
            // connection was down. The tap goes straight to the claim.
            if (watchedAds_.contains(id)) return claimForAd(id);
            Machine::watchAd(this, TM::AD_VIDLJJL, [this, id](bool seen) {
                if (!seen) return;
                // Recorded before the claim, because claimForAd() may send nothing. The next tap
                // then needs no second ad.
                watchedAds_.insert(id);
                claimForAd(id);
            });
        });
    }

    // Without a connection the player gets a tip and nothing is sent. The id remains in
    // watchedAds_, so a later tap can try again.
    static void claimForAd(int64_t id) {
        if (SocketClient::checkSocket()) c2sFamilyReveiveRewards(id, FM::Task_RecvType::DOUBLE);
        else TipMg::showTip(LG::loginTip::fwqycLJFM);
    }

    // The nodes are numbered from 1, the rewards from 0. Two rewards fill slots 1 and 2 and hide 3
    // and 4, which might still show those of another task. Rewards beyond the fourth are not
    // shown.
    void showRewards(ListCell& cell, const std::string& slot, const std::vector<ItemVO>& rewards) {
        for (int i = 0; i < kRewardSlots; ++i) {
            const std::string name = slot + std::to_string(i + 1);
            const bool has = i < int(rewards.size());
            cell.setVisible(name, has);
            if (has) AM::showItem(cell.node(name), rewards[size_t(i)].itemId, rewards[size_t(i)].itemNum, this);
        }
    }

    // When the player closes the guide, this screen closes, too. The guide then continues in the family's main screen.
    void guide() {
        // Runs after each list that arrives, so it checks by itself whether the step is still due.
        if (!FM::Model::hasFirstJoinRewards() || !isFamilyGuideDue(kGuideKey)) return;
        showFamilyGuide(this,
                        {.key = kGuideKey,
                         .text = AM::setLanguage(kGuideText),
                         .voice = "family_join_guide5",
                         .ended =
                             [this] {
                                 // Ends the step before close(), so that the CHECK_FAMILY_GUIDE
                                 // event from onExit() comes after it.
                                 finishGuide(kGuideStep);
                                 close();
                             }},
                        {.alphaBgNum = 50, .noTargetTipPos = Vec2{1040, 300}, .noTargetTipScale = 0.75});
    }

    ListOf<FamilyTaskVO> rows_;
    TabRow tabs_;
    std::set<int64_t> watchedAds_;  // ids of the tasks for which an ad was watched, until its reward arrives
    bool tabChanged_ = false;       // the next list belongs to another tab and is shown from its top
};

Panels::Entry entry("FamilyTaskPanel", [](const Json&) { return make<FamilyTaskPanel>(); });
}  // namespace
