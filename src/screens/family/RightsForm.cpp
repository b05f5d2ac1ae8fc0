/*
 * Turns a FamilyRights record into ticked boxes and a dress level picker, and reads them back into
 * a new record. build has to run first, because the other methods use the screen that it stores.
 * The boxes themselves hold the choices until rights() collects them; the level is kept as an
 * index into the configured list.
 */
#include "src/screens/family/RightsForm.h"

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr int kNoApprovalText = 10018;
void showNoApprovalTip() { FM::showTips(AM::setLanguage(kNoApprovalText)); }
}  // namespace

// The handlers capture `this`, so the form must stay at the same address while the screen can be
// tapped.
void RightsForm::build(const ByName& screen, const FamilyRights& rights, std::function<void(int)> onTabOpened) {
    screen_ = screen;
    onTabOpened_ = std::move(onTabOpened);
    for (int tab : {1, 2}) screen.onTap("rightsTab" + std::to_string(tab), [this, tab] { open(tab); });

    // The stored state is set before the handlers are attached, so filling in the boxes causes no
    // sound or tip.
    auto tick = [&screen](const char* box, bool on) { screen.node<CheckBox>(box)->setTicked(on); };
    tick("unLimit", !rights.isAgree);
    tick("limit", rights.isAgree);
    tick("authority1", rights.deputyApproves);
    tick("authority2", rights.elderApproves);
    tick("clanLeader", rights.deputyDismissesElders);
    tick("member", rights.deputyDismissesMembers);
    tick("elder", rights.elderDismissesMembers);
    for (const char* box : {"clanLeader", "member", "elder"})
        screen.node<CheckBox>(box)->onChange([](bool) { AM::playSound(TM::CLICK_BUT); });
    // One of these two boxes is always ticked.
    for (const char* mode : {"unLimit", "limit"}) {
        screen.node<CheckBox>(mode)->onChange([this, mode](bool on) {
            AM::playSound(TM::CLICK_BUT);
            // Ticking a mode lets setMode clear the other one. Unticking the current mode is
            // undone below.
            if (on) return setMode(mode == std::string("limit"));
            screen_->node<CheckBox>(mode)->setTicked(true);
        });
    }
    for (const char* box : {"authority1", "authority2"}) {
        screen.node<CheckBox>(box)->onChange([this, box](bool) {
            AM::playSound(TM::CLICK_BUT);
            if (ticked("limit")) return;
            screen_->node<CheckBox>(box)->setTicked(false);
            showNoApprovalTip();
        });
    }

    // A setting of "1|5|10" gives the levels 1, 5 and 10. They are appended, so build needs a
    // fresh form.
    for (const auto& level :
         AM::splitStrI(SystemService::model.getValue("family_join_clothing_level").value_or(""), "|"))
        if (level) levels_.push_back(int64_t(*level));
    // With levels 1, 5 and 10, a stored 5 selects index 1; a stored 7 is not in the list and
    // selects index 0.
    const auto stored = std::ranges::find(levels_, rights.dressLv);
    levelIndex_ = stored == levels_.end() ? 0 : int(stored - levels_.begin());
    for (const auto& [arrow, step] : {std::pair{"Arrow_left", -1}, {"Arrow_right", 1}}) {
        screen.onTap(arrow, [this, step = step] {
            // No range check is made here: showLevel disables the arrow that would leave the list.
            levelIndex_ += step;
            showLevel();
        });
    }
    showLevel();
    open(1);
}

void RightsForm::open(int tab) {
    for (int i : {1, 2}) screen_->setVisible("rightsTab" + std::to_string(i) + "/Select", i == tab);
    screen_->setVisible("spNode", tab == 1);
    screen_->setVisible("qlNode", tab == 2);
    if (onTabOpened_) onTabOpened_(tab);
}

// Requiring approval ticks both approver boxes, and free joining clears both, so the player
// adjusts them after choosing the mode.
void RightsForm::setMode(bool needsApproval) {
    screen_->node<CheckBox>("limit")->setTicked(needsApproval);
    screen_->node<CheckBox>("unLimit")->setTicked(!needsApproval);
    for (const char* box : {"authority1", "authority2"}) screen_->node<CheckBox>(box)->setTicked(needsApproval);
    if (!needsApproval) showNoApprovalTip();
}

void RightsForm::showLevel() {
    // An empty list shows 0 and disables both arrows; rights() returns 0 in that case too.
    screen_->setText("Text_dress_lv", std::to_string(levels_.empty() ? 0 : levels_[size_t(levelIndex_)]));
    screen_->node("Arrow_left")->setEnabled(levelIndex_ > 0);
    screen_->node("Arrow_right")->setEnabled(levelIndex_ + 1 < int(levels_.size()));
}

bool RightsForm::ticked(const char* box) const { return screen_->node<CheckBox>(box)->ticked(); }

FamilyRights RightsForm::rights() const {
    return {.isAgree = ticked("limit"),
            .deputyApproves = ticked("authority1"),
            .elderApproves = ticked("authority2"),
            .deputyDismissesElders = ticked("clanLeader"),
            .deputyDismissesMembers = ticked("member"),
            .elderDismissesMembers = ticked("elder"),
            .dressLv = levels_.empty() ? 0 : levels_[size_t(levelIndex_)]};
}
