// What the event's milestones bring: one reward for the whole family, and one for who has done their part.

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
constexpr int kPage = 1630020, kGuidePage = 1630038, kGuideText = 10063, kSlots = 3;
enum Kind { ofFamily = 1, ofPlayer };
constexpr double kRow = 100, kFirst = 55, kBarShort = 70, kFilledShort = 73;

class FamilyZdyMilestone : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyMilestone.csb");
        AM::nodeAction(node("bg"));
        row_ = node("row")->detach();
        trackVisit(kPage);
        onTap("BtnOneKey", [] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK);
            if (!FamilyModel.zdyMilestoneInfo.hasReward) return TipMg::showTip("无可领取的奖励");
            FamilyService::c2sFamilyMilestoneRecv(-1, 0);
        });
        listen(FM::ZDY_GET_MILESTONE_INFO, [this] { show(); });
        show();
        const std::string key = "familyDzyGuide_" + PD::user.accid + "4";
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
    void onExit() override { Events::dispatch(FM::CHECK_FAMILY_ZDY_GUIDE); }

private:
    void show() {
        const FamilyZdyMilestoneInfoVO& all = FamilyModel.zdyMilestoneInfo;
        setText("FamilyScore", std::to_string(all.familyScore));
        setText("PersonalScore", std::to_string(all.personalScore));
        auto view = node<ScrollView>("ScrollView_1");
        const int count = int(all.milestones.size());
        const double high = kFirst + kRow * count;
        if (count != int(rows_.size())) {
            for (Node* row : rows_) row->remove();
            rows_.clear();
            view->setInnerSize({view->width(), std::max(high, view->height())});
            for (int i = 0; i < count; ++i) {
                Ref<Node> row = row_->clone();
                view->addChild(row);
                rows_.push_back(row.get());
            }
            view->setPercent({0, 0});
        }
        const double top = std::max(high, view->height());
        int reached = 0;
        for (int i = 0; i < count; ++i) {  // the first stands at the top
            const FamilyZdyMilestoneVO& one = all.milestones[size_t(i)];
            reached += one.familyScore <= all.familyScore;
            rows_[size_t(i)]->setPosition({view->width() / 2, top - high + kFirst + kRow * (count - 1 - i)});
            showRow(ByName(rows_[size_t(i)]), one);
        }
        auto track = node("progress_bg"), filled = node("progress");
        track->setSize({track->width(), std::max(0.0, high - kBarShort)});
        track->setY(top);
        filled->setSize({filled->width(), count > 0 ? (high - kFilledShort) * reached / count : 0});
        filled->setY(top - 6);
        filled->setVisible(reached > 0);
    }

    static void showRow(const ByName& row, const FamilyZdyMilestoneVO& one) {
        row.setText("NeedFamilyScore", std::to_string(one.familyScore));
        row.setText("NeedPersonalScore", AM::formatText("需要%d点个人积分", {one.personalScore}));
        row.setVisible("ImageLock1", one.familyStatus == Status::CAN_NOT_RECV);
        row.setVisible("ImageLock2", one.personalStatus == Status::CAN_NOT_RECV);
        showRewards(ByName(row.node("list_family")), one.familyRewards, one.familyStatus, one.level, ofFamily);
        showRewards(ByName(row.node("list_personal")), one.personalRewards, one.personalStatus, one.level, ofPlayer);
    }

    static void showRewards(const ByName& list, const std::vector<ItemVO>& rewards, int status, int64_t level,
                            Kind kind) {
        for (int i = 0; i < kSlots; ++i) {
            const std::string slot = "item" + std::to_string(i + 1);
            const std::string count = "num" + std::to_string(i + 1);
            list.setVisible(slot, i < int(rewards.size()));
            list.setVisible(count, i < int(rewards.size()));
            if (i >= int(rewards.size())) continue;
            const ItemVO& item = rewards[size_t(i)];
            const bool ready = status == Status::NOT_RECV;
            list.setText(count, "x" + std::to_string(item.itemNum));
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
    std::vector<Node*> rows_;
};

Panels::Entry entry("FamilyZdyMilestone", [](const Json&) { return make<FamilyZdyMilestone>(); });
}  // namespace
