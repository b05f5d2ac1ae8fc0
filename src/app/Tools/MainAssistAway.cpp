// Time spent in the background, where no countdown runs.

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "src/app/Player/State.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/MainAssistHandlers.h"
#include "src/app/views/MainScene.h"

namespace {
int64_t wentAway = 0;  // 0: not away

// Takes the time away off what the countdowns hold: after 90 seconds a gift with 3600 left has
// 3510, one with 60 has 0, which stepGifts then removes.
void cameBack() {
    // Cleared at once, so a second return without a new departure takes nothing off. A clock set
    // back counts as no time.
    const int64_t left = std::exchange(wentAway, 0);
    const int64_t away = left ? std::max<int64_t>(0, Clock::seconds() - left) : 0;
    for (Json& gift : PD::bagGiftData) {
        const double time = gift["surplus_time"].number();
        if (time > 0) gift.set("surplus_time", std::max(0.0, time - double(away)));
    }
    if (PD::user.vipTime > 0) PD::user.vipTime = std::max<int64_t>(0, PD::user.vipTime - away);
}
}  // namespace

void hearTimeAway() {
    wentAway = 0;
    Events::listen(MainScene::root(), "APP_ENTER_BACKGROUND_EVENT", [](const Event&) { wentAway = Clock::seconds(); });
    Events::listen(MainScene::root(), "APP_ENTER_FOREGROUND_EVENT", [](const Event&) { cameBack(); });
}
