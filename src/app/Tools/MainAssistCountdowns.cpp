// The hub's countdowns: each runs once a second on the root view, and is started afresh by whoever sets a new time.

#include "src/app/Player/State.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/AM/VipInfo.h"
#include "src/app/Tools/MainAssist.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/Setting.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

namespace {
// Runs one step function each second. Starting cancels the timer before it, so a countdown never
// ticks twice as fast; without a root view nothing starts.
class Countdown {
public:
    // `step` answers whether it goes on.
    void start(bool (*step)()) {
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
// Frame and avatar compare a fixed moment with the server's time at every tick, while gifts and
// vip count a number down and so need correcting after time in the background.
Countdown frame, avatar, gifts, vip;

// The moment is in seconds, the server's time in milliseconds; the very moment itself counts as
// passed.
bool passed(int64_t moment) { return double(moment) - double(PD::getServerTime()) / 1000 <= 0; }

bool giftsLast() {
    for (const Json& gift : PD::bagGiftData) {
        if (gift["surplus_time"].number() > 0) return true;
    }
    return false;
}

bool stepGifts() {
    size_t before = PD::bagGiftData.size();
    for (Json& gift : PD::bagGiftData) {
        // A gift without a surplus_time reads as -1: it is neither counted down nor removed, and
        // does not keep the countdown going.
        double left = gift["surplus_time"].number(-1);
        if (left > 0) gift.set("surplus_time", std::max(0.0, left - 1));
    }
    // A gift with 1 second left drops to 0 above and goes in the same step. The exact comparison
    // holds because the time is clamped to 0.
    std::erase_if(PD::bagGiftData, [](const Json& gift) { return gift["surplus_time"].number(-1) == 0; });
    if (PD::bagGiftData.size() != before) Events::dispatch(TM::UPDATE_BAG_GIFT_LIST);
    return giftsLast();
}

// With 2 seconds left, two ticks bring the time to 0 and the third handles the end. A negative
// time just stops the countdown.
bool stepVip() {
    if (PD::user.vipTime > 0) return --PD::user.vipTime, true;
    if (PD::user.vipTime == 0) {
        PD::setVipTime(0);
        Events::dispatch(TM::UPDATE_VIP_GET_AWARD, false);
        // Asked after setVipTime, because askVipTime notes vipEnds when it sends and drops the
        // answer if that has changed since.
        AM::askVipTime();  // a subscription renews itself
    }
    return false;
}
}  // namespace

namespace MainAssist {
void checkHeadBoxLeftTime() {
    // Stopped before the check, so a moment that has already passed leaves no old countdown
    // behind.
    frame.stop();
    if (passed(PD::user.headBoxTime)) return;
    frame.start([] {
        if (!passed(PD::user.headBoxTime)) return true;
        PD::setHeadBox(PM.defaultPicFrameId, -1);
        return false;
    });
}

void checkHeadTime() {
    avatar.stop();
    if (passed(PD::user.headUrl_time)) return;
    avatar.start([] {
        if (!passed(PD::user.headUrl_time)) return true;
        PD::setHeadUrl(SET::host + PM.defaultHeadId, -1);
        return false;
    });
}

void checkBagGiftLeftTime() {
    gifts.stop();
    if (giftsLast()) gifts.start(stepGifts);
}

void checkVipLeftTime() {
    vip.stop();
    if (PD::user.vipTime > 0) vip.start(stepVip);
}
}  // namespace MainAssist
