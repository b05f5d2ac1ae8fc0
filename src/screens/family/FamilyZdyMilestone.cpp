// The milestones of the families' event. Each has a reward for the family, and one for players with enough own points.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
using FM::FamilyModel;
using Status = FM::Zdy_Milestone_Status;
// kSlots is how many item nodes a reward list holds, item1 to item3; rewards past the third are
// not drawn.
constexpr int kPage = 1630020, kGuidePage = 1630038, kGuideText = 10063, kSlots = 3;
// Sent with the level when a reward is claimed, so the numbers are part of the request.
enum RewardKind { ofFamily = 1, ofPlayer };
// Heights in the scroll view. The two insets make the track and its filled part shorter than the
// content, which is kBottomMargin plus one kRowHeight for each milestone.
constexpr double kRowHeight = 100, kBottomMargin = 55, kTrackInset = 70, kFilledInset = 73;

// Draws everything from FamilyModel.zdyMilestoneInfo and keeps no copy of it. A tap on a reward
// only sends a request; the rows change when ZDY_GET_MILESTONE_INFO arrives and show() runs again.
class FamilyZdyMilestone : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyMilestone.csb");
        AM::nodeAction(node("bg"));
        // The row in the layout serves as the template. It must be taken out before the first
        // show(), which clones it.
        row_ = node("row")->detach();
        trackVisit(kPage);
        onTap("BtnOneKey", [] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK);
            if (!FamilyModel.zdyMilestoneInfo.hasReward) return TipMg::showTip("无可领取的奖励");
            // -1 and 0 stand where a single claim passes its level and RewardKind; 0 matches
            // neither kind.
            FamilyService::c2sFamilyMilestoneRecv(-1, 0);
        });
        listen(FM::ZDY_GET_MILESTONE_INFO, [this] { show(); });
        show();
        const std::string key = "familyDzyGuide_" + PD::user.accid + "4";
        // Returns from onEnter when no guide is due, so set-up that must always happen belongs
        // above this line.
        if (!isFamilyGuideDue(key, true)) return;
        showFamilyGuide(this,
                        {.key = key,
                         .text = AM::setLanguage(kGuideText),
                         .voice = "mobilize_4",
                         .ended =
                             [this] {
                                 Machine::trackPage(kGuidePage, GPD::TYPE_CLICK, "4");
                                 close();
                             },
                         .wholeKey = true},
                        {.alphaBg = true});
    }
    // Sent on every exit, whether or not the guide was shown here.
    void onExit() override { Events::dispatch(FM::CHECK_FAMILY_ZDY_GUIDE); }

private:
    void show() {
        const FamilyZdyMilestoneInfoVO& milestoneInfo = FamilyModel.zdyMilestoneInfo;
        setText("FamilyScore", std::to_string(milestoneInfo.familyScore));
        setText("PersonalScore", std::to_string(milestoneInfo.personalScore));
        auto view = node<ScrollView>("ScrollView_1");
        const int count = int(milestoneInfo.milestones.size());
        const double contentHeight = kBottomMargin + kRowHeight * count;
        // Rows are rebuilt only when their number changes. Otherwise the same nodes are refilled,
        // and the player's scroll position stays as it was.
        if (count != int(rows_.size())) {
            for (Node* row : rows_) row->remove();
            rows_.clear();
            // The inner height never drops below the view's own, so a short list can still be
            // placed from the top.
            view->setInnerSize({view->width(), std::max(contentHeight, view->height())});
            for (int i = 0; i < count; ++i) {
                Ref<Node> row = row_->clone();
                view->addChild(row);
                rows_.push_back(row.get());
            }
            view->setPercent({0, 0});
        }
        // Height of the inner area. With a view of 400 and 2 milestones, contentHeight is 255 and
        // top is 400, so the rows sit at 300 and 200. With 5 milestones both are 555 and the first
        // row is at 455, again 100 below the top.
        const double top = std::max(contentHeight, view->height());
        int reached = 0;
        for (int i = 0; i < count; ++i) {  // the first milestone is at the top
            const FamilyZdyMilestoneVO& milestone = milestoneInfo.milestones[size_t(i)];
            // Adds 1 for each milestone whose family score is met. The bar matches the rows only
            // if the milestones come in rising order of familyScore, as nothing here sorts them.
            reached += milestone.familyScore <= milestoneInfo.familyScore;
            rows_[size_t(i)]->setPosition(
                {view->width() / 2, top - contentHeight + kBottomMargin + kRowHeight * (count - 1 - i)});
            showRow(ByName(rows_[size_t(i)]), milestone);
        }
        auto track = node("progress_bg"), filled = node("progress");
        // With no milestones contentHeight is 55, less than the inset, so the height is held at 0.
        track->setSize({track->width(), std::max(0.0, contentHeight - kTrackInset)});
        track->setY(top);
        // The bar grows in whole milestones, not with the score between them: 2 of 5 reached gives
        // (555 - 73) * 2 / 5 = 192.8. The test on count avoids a division by zero.
        filled->setSize({filled->width(), count > 0 ? (contentHeight - kFilledInset) * reached / count : 0});
        filled->setY(top - 6);
        filled->setVisible(reached > 0);
    }

    // The two rewards have separate statuses, so one can be locked while the other is ready or
    // already taken.
    static void showRow(const ByName& row, const FamilyZdyMilestoneVO& milestone) {
        row.setText("NeedFamilyScore", std::to_string(milestone.familyScore));
        row.setText("NeedPersonalScore", AM::formatText("需要%d点个人积分", {milestone.personalScore}));
        row.setVisible("ImageLock1", milestone.familyStatus == Status::CAN_NOT_RECV);
        row.setVisible("ImageLock2", milestone.personalStatus == Status::CAN_NOT_RECV);
        showRewards(ByName(row.node("list_family")), milestone.familyRewards, milestone.familyStatus, milestone.level,
                    ofFamily);
        showRewards(ByName(row.node("list_personal")), milestone.personalRewards, milestone.personalStatus,
                    milestone.level, ofPlayer);
    }

    static void showRewards(const ByName& list, const std::vector<ItemVO>& rewards, int status, int64_t level,
                            RewardKind kind) {
        for (int i = 0; i < kSlots; ++i) {
            const std::string slot = "item" + std::to_string(i + 1);
            const std::string count = "num" + std::to_string(i + 1);
            list.setVisible(slot, i < int(rewards.size()));
            list.setVisible(count, i < int(rewards.size()));
            if (i >= int(rewards.size())) continue;
            const ItemVO& item = rewards[size_t(i)];
            // One flag drives the light, the red point and the tap, so an item that looks ready is
            // also the one that sends a claim.
            const bool ready = status == Status::NOT_RECV;
            list.setText(count, "x" + std::to_string(item.itemNum));
            // The callback outlives this call and so captures by value. Each item of a reward
            // sends the same level and kind, so it doesn't matter which one is tapped.
            AM::updateCommonItem(list.node(slot), {.itemId = item.itemId,
                                                   .showLight = ready,
                                                   .showRedPoint = ready,
                                                   .showGou = status == Status::RECV,
                                                   .callback = [ready, level, kind] {
                                                       if (ready) FamilyService::c2sFamilyMilestoneRecv(level, kind);
                                                   }});
        }
    }

    Ref<Node> row_;
    // Not owned: the scroll view holds the rows as children. Index i belongs to milestone i, so
    // this list must be cleared whenever the rows are removed.
    std::vector<Node*> rows_;
};

Panels::Entry entry("FamilyZdyMilestone", [](const Json&) { return make<FamilyZdyMilestone>(); });
}  // namespace
