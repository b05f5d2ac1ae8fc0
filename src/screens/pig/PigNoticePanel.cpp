// The pop-up in the hall that invites the player to the farm. It opens once for each invitation from the server.

#include "src/base/hub/MainScene.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/pig/PigPopup.h"

namespace {
constexpr int kPage = 1520000;

class PigNoticePanel : public PigPopup {
public:
    void onEnter() override {
        setName("PigNoticePanel");
        build("pig/pigNoticePanel.csb", kPage);
        AM::keepNoticesAbove(this);
        // Saved per account on opening, not on closing, so the invitation counts as shown even if
        // the app is closed while it is open.
        AM::saveLocalData("fineFoodPopup_" + PD::user.accid, "1");
        AM::addSpine(node("cook"), "spine/pig/chef");
        AM::addSpine(node("btn_go"), "spine/pig/heceng_anniu");
        // Closing lets the next waiting pop-up appear. `btn_go` does not call it, as
        // `PigPanel::onExit` does so when the player leaves the farm.
        onCloseClick([this] {
            close();
            AM::showNextPop();
        });
        onTrackedClick("btn_go", 0, [this] {
            // Enters the farm only while the panel of the hall exists, but closes either way.
            if (MainScene::panel(MainScene::hall)) Hall::enterFoodActivity();
            close();
        });
    }
};

Panels::Entry entry("PigNoticePanel", [](const Json&) { return make<PigNoticePanel>(); });
}  // namespace
