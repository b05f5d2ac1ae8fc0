/*
 * Ends timed goods of the player when their time is over: VIP, avatar, avatar frame and gifts. A
 * check function stops its own Countdown and starts it again only if a time in PD still lies
 * ahead; if none does, no step runs. From then on a step looks at PD once a second, and at expiry
 * it changes the player's state and answers false, which ends the timer.
 */
#include "src/parts/requests/MainAssistCountdowns.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/State.h"
#include "src/player/User.h"

namespace {
class Countdown {
public:
    // `step` answers whether it goes on.
    void start(bool (*step)()) {
        // There is room for one handle. Without this stop, an earlier timer would run on and could
        // no longer be cancelled.
        stop();
        if (!MainScene::root()) return;
        handle_ = MainScene::root()->every(1, [this, step](double) {
            int running = handle_;
            if (!step() && handle_ == running) stop();  // a step may have started it afresh
        });
    }
    void stop() {
        if (MainScene::root()) MainScene::root()->cancel(handle_);
        handle_ = 0;
    }

private:
    int handle_ = 0;
};
Countdown frame, avatar, gifts, vip;

bool isRunning(int64_t moment) { return PD::secondsUntil(moment) > 0; }
bool isExpiring(const Json& gift) { return isRunning(gift["endTime"].integer(-1)); }

// More than 0 seconds left keeps the countdown going, exactly 0 removes the gift, and a value
// below 0 does neither. The list is read again after the event, so the answer also covers what a
// listener has changed.
bool stepGifts() {
    const size_t gone = std::erase_if(
        PD::bagGiftData, [](const Json& gift) { return PD::secondsUntil(gift["endTime"].integer(-1)) == 0; });
    if (gone) Events::dispatch(TM::UPDATE_BAG_GIFT_LIST);
    return std::ranges::any_of(PD::bagGiftData, isExpiring);
}

// A negative end time ends the countdown without any expiry. Otherwise the time is set to 0 before
// the event, so that listeners already find the VIP ended.
bool stepVip() {
    if (isRunning(PD::user.vipEndTime)) return true;
    if (PD::user.vipEndTime < 0) return false;
    PD::setVipTime(0);
    Events::dispatch(TM::UPDATE_VIP_GET_AWARD, false);
    AM::askVipTime();  // a subscription renews itself
    return false;
}

MainAssist::Service service("MainAssistCountdowns", [] {
    Events::listen(MainScene::root(), TM::UPDATE_HEAD, [](const Event&) { MainAssist::checkHeadTime(); });
    Events::listen(MainScene::root(), TM::UPDATE_HEAD_BOX, [](const Event&) { MainAssist::checkHeadBoxLeftTime(); });
});
}  // namespace

namespace MainAssist {
void checkHeadBoxLeftTime() {
    frame.stop();
    if (!isRunning(PD::user.headBoxTime)) return;
    frame.start([] {
        if (isRunning(PD::user.headBoxTime)) return true;
        PD::setHeadBox(PM.defaultPicFrameId, -1);
        return false;
    });
}

void checkHeadTime() {
    avatar.stop();
    if (!isRunning(PD::user.headUrl_time)) return;
    avatar.start([] {
        if (isRunning(PD::user.headUrl_time)) return true;
        PD::setHeadUrl(SET::host + PM.defaultHeadId, -1);
        return false;
    });
}

void checkBagGiftLeftTime() {
    gifts.stop();
    if (std::ranges::any_of(PD::bagGiftData, isExpiring)) gifts.start(stepGifts);
}

void checkVipLeftTime() {
    vip.stop();
    if (isRunning(PD::user.vipEndTime)) vip.start(stepVip);
}
}  // namespace MainAssist
