/*
 * Asks the server for the VIP time left and for the paid total behind the VIP privileges. The
 * total may lag behind a purchase, so reqvvipInfo and take() call each other through a timer until
 * the amount rises or the tries run out.
 */
#include "src/app/Tools/AM/VipInfo.h"

#include "engine/scene/Events.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/GameDay.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

namespace {
constexpr double kAskAgain = 2;

PD::Topic topic([] {
    PD::VIPConfigInfo = {};
    PD::reqVIPConfigCount = 5;
});

// The first answer is taken as it is, later ones only with a higher amount.
void take(const Json& info) {
    const Json& known = PD::VIPConfigInfo;
    if (!known.exists() || info["amount"].number() > known["amount"].number()) {
        PD::VIPConfigInfo = info;
        return Events::dispatch(TM::UPDATE_VIP_PRIVILEGE, "pay");
    }
    // With 5 tries left, an unchanged amount leads to five more requests, two seconds apart.
    // Whoever expects a rise sets the count again first, as PMG::pay does.
    if (PD::reqVIPConfigCount-- > 0 && MainScene::root()) MainScene::root()->after(kAskAgain, AM::reqvvipInfo);
}
}  // namespace

void AM::askVipTime() {
    Machine::requestMsg("center_vip_info", {},
                        [was = PD::user.vipEnds](const Reply& reply) {
                            if (!reply.ok() || PD::user.vipEnds != was) return;  // time that came since is newer
                            if (!reply.data()["vip_surplus_time"].exists()) return;
                            const int64_t left = reply.data()["vip_surplus_time"].integer();
                            // Time that already agrees is not set again.
                            if (left != PD::secondsTo(PD::user.vipEnds)) PD::setVipTime(left);
                        },
                        {.withAnimi = false});
}

void AM::reqvvipInfo() {
    Machine::requestMsg("vvipInfo", {},
                        [](const Reply& reply) {
                            if (!reply.ok()) TipMg::showTip(reply.message());
                            else if (reply.data().isObject()) take(reply.data());
                        },
                        {.withAnimi = false});
}
