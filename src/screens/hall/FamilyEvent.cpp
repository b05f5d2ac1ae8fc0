/*
 * Keeps the event's button, its task strip and its guide in step with FamilyModel. The events of
 * the model lead to show(), which updates the button and the strip. The guide is then checked
 * through onEntrancesSorted, either called directly or left to the sorting of the hall, because it
 * must point at the button's final place.
 */
#include "src/screens/hall/FamilyEvent.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/TextUtils.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/hall/HallPanel.h"

namespace {
using FM::FamilyModel;
constexpr const char *kButton = "btn_family_zdy", *kTaskStrip = "Image_zdy_task", *kOverlay = "FirstInGuidePanel";
constexpr int kGuidePage = 1630038, kGuideTextId = 10060;
constexpr double kGuideDelaySeconds = 0.1, kTaskPadding = 70, kTaskHeight = 49, kTipLeft = 10;
}  // namespace

void FamilyEventEntrance::build() {
    for (const std::string& event : {FM::ZDY_GET_ACTIVITY_BASE_INFO, FM::ZDY_GET_ACTIVITY_INFO})
        Events::listen(&hall_, event, [this](const Event&) { show(); });
    // Shows what the model already holds. The request for fresh data goes out last, when the
    // listeners for its result are in place.
    show();
    FamilyModel.showTaskFinished();
    FamilyModel.showApplySuccess();
    FamilyService::c2sFamilyActivityInfo();
}

void FamilyEventEntrance::show() {
    const bool open = FamilyModel.zdyActivityInfo.showEnter();
    // Must be read before setVisible, which would make both values equal. Sorting is needed only
    // if the button appears or disappears; otherwise the guide is checked directly.
    const bool changed = hall_.bg.node(kButton)->visible() != open;
    hall_.bg.setVisible(kButton, open);
    if (changed) hall_.sortBtns();
    else onEntrancesSorted();
    const auto& info = FamilyModel.zdyActivityInfo.data;
    const bool hasTask = info && info->recTask;
    hall_.bg.setVisible(kTaskStrip, hasTask);
    if (hasTask) {
        const ByName strip(hall_.bg.node(kTaskStrip));
        strip.setPicture("taskIcon", info->recTask->taskIcon + ".png");
        auto text = strip.node<Text>("Text_task_prog");
        text->setText(TextUtils::getAmountText(double(info->recTask->current)) + "/" +
                      TextUtils::getAmountText(double(info->recTask->target)));
        // The strip grows with its text: a text 60 wide gives a strip of 130, with the text at 65
        // + 17.5 = 82.5, a little right of the middle. The size must be set first, because the
        // position is derived from it.
        hall_.bg.node(kTaskStrip)->setSize({text->width() + kTaskPadding, kTaskHeight});
        text->setX(hall_.bg.node(kTaskStrip)->width() / 2 + kTaskPadding / 4);
    }
}

void FamilyEventEntrance::onEntrancesSorted() {
    hall_.after(kGuideDelaySeconds, [this] { checkGuide(); });
}

// The guide opens again each time the entrances are arranged, because the button may have moved. Its voice speaks only
// the first time.
void FamilyEventEntrance::checkGuide() {
    // The player's `accid` is part of the key, so accounts that share a device have separate
    // guides.
    const std::string key = "familyDzyGuide_" + PD::user.accid + "1";
    if (!FamilyModel.zdyActivityInfo.showEnter_guide() || !isFamilyGuideDue(key, true)) return;
    if (PD::getFuncState(PD::funcEnums::FAMILY) < PD::funcLockStateEnums::FirstIn)
        return;  // the family is still locked
    auto button = hall_.bg.node(kButton);
    if (!button->visibleInTree()) return;
    const bool isAlreadyOpen = hall_.child(kOverlay).get();
    // A new guide waits until the hall's locks are idle and tries again later. The earlier timer
    // is cancelled first, so that repeated calls don't pile up retries. A guide that is already
    // open skips the wait, since it only has to move.
    if (!isAlreadyOpen && !hall_.locks.isIdle()) {
        hall_.cancel(guideTimer_);
        guideTimer_ = hall_.after(Panels::kIdleCheckSeconds, [this] { checkGuide(); });
        return;
    }
    GuidePara para = pointingAt(button, false, {-kTipLeft, 0});
    para.alphaBgNum = 0;
    showFamilyGuide(&hall_,
                    {.key = key,
                     .text = AM::setLanguage(kGuideTextId),
                     .voice = isAlreadyOpen ? "" : "mobilize_1",
                     .ended = [] { Machine::trackPage(kGuidePage, GPD::TYPE_CLICK, "1"); },
                     .wholeKey = true},
                    std::move(para));
}

// Static, so that it fits the plain pointer `Entrance::open`. Only a qualified player with a
// family goes straight to the event; everyone else gets the window.
void FamilyEventEntrance::enter(HallPanel&) {
    if (PD::ownFamily() && FamilyModel.zdyActivityInfo.hasQualification) FM::enterZdy();
    else Panels::open("FamilyZdyEnterPanel");
}
