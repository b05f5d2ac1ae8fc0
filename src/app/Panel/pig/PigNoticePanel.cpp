// The poster by which the hall invites to the farm: once for each time that the server asks for it.

#include "src/app/Panel/pig/PigPopup.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Hall.h"
#include "src/app/Tools/Panels.h"
#include "src/app/views/MainScene.h"

namespace {
constexpr int kPage = 1520000;

class PigNoticePanel : public PigPopup {
public:
    void onEnter() override {
        setName("PigNoticePanel");
        build("pig/pigNoticePanel.csb", kPage);
        AM::saveLocalData("fineFoodPopup_" + PD::user.accid, "1");
        AM::addSpine(node("cook"), "spine/pig/chef");
        AM::addSpine(node("btn_go"), "spine/pig/heceng_anniu");
        whenClosed([this] {
            close();
            AM::showNextPop();
        });
        whenTapped("btn_go", 0, [this] {
            if (MainScene::panel(MainScene::hall)) Hall::enterFoodActivity();
            close();
        });
    }
};

Panels::Entry entry("PigNoticePanel", [](const Json&) { return make<PigNoticePanel>(); });
}  // namespace
