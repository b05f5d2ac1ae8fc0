// Welcomes the player in a new family, and shows the gift for a first family.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/rewards/Award.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
constexpr int kPage = 1630029;

class ApplyFamilySuccess : public BaseGame {
public:
    void onEnter() override {
        load("family/applyFamilySuccess.csb");
        AM::nodeAction(node("bg"));
        AM::playSound("sound/family_join_success.mp3");
        AM::addSpine(node("welcome"), "spine/family/Eff_welcome");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        if (const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo()) {
            setText("familyName", own->family.familyName);
            showFamilyIcon(node("familyIcon"), FM::getFamilyStyle(own->family.styles));
        }
        setVisible("reward", rewards_.size() > 0);
        node<Button>("btn_ok")->setTitle(rewards_.size() > 0 ? "进去看看" : "太好了");
        if (rewards_.size() > 0) {
            const int64_t id = rewards_[0]["itemId"].integer();
            AM::updateCommonItem(node("item"), {.itemId = id, .num = rewards_[0]["itemNum"]});
            if (const auto icon = AM::getItemIcon(id)) setText("rewardName", AM::plainName(icon->item->itemName));
        }
        for (const char* button : {"btn_ok", "btn_close", "touch"}) onTap(button, [this] { leave(); });
    }

private:
    void leave() {
        close();
        AM::showCommonAward2(rewards_, {}, true);
        BD::scheduleReload();  // the bag may already contain the gift, if it was loaded since then
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
    }

    // a copy, because the model is reset when the connection breaks
    const Json rewards_ = FM::FamilyModel.getFirstJoinRewards();
};

Panels::Entry entry("ApplyFamilySuccess", [](const Json&) { return make<ApplyFamilySuccess>(); });

// A short text in the middle of the screen.
class FamilyTipsPanel : public BaseGame {
public:
    explicit FamilyTipsPanel(std::string text) : text_(std::move(text)) {}
    bool survivesStateChange() const override { return true; }
    void onEnter() override {
        constexpr double kShownSeconds = 1;
        load("family/familyMiddleTips.csb");
        AM::nodeAction(node("bg"));
        setText("txtTips", text_);
        after(kShownSeconds, [this] { remove(); });
    }

private:
    std::string text_;
};
Panels::Entry tips("FamilyTipsPanel", [](const Json& para) { return make<FamilyTipsPanel>(para["text"].text()); });
}  // namespace
