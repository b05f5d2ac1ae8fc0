/*
 * Keeps the player's VIP level and VIP time in step with the server. reqvvipInfo passes a usable
 * reply to storeVipInfo, which either keeps it or has the request repeated. askVipTime compares
 * the server's remaining seconds with the local end time and corrects that through setVipTime,
 * which in turn calls askVipTime when its own figure may be inexact. Other parts hear of changes
 * through events and a message to Machine.
 */
#include "src/parts/requests/VipInfo.h"

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/MainAssistCountdowns.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Given.h"
#include "src/player/User.h"

namespace {
constexpr int64_t kForEver = -1;
constexpr double kRecheckSeconds = 2, kRetrySeconds = 5;
int retryTimer = 0;

// These values belong to one player. The timer's number becomes 0 as it is read, so a later
// askVipTime can't cancel a number that is no longer its own.
PD::ResetAtLogin resetState([] {
    SchedulerUtils::unschedule(std::exchange(retryTimer, 0));
    PD::VIPConfigInfo = {};
    PD::reqVIPConfigCount = 5;
});

void storeVipInfo(const Json& info) {
    const Json& known = PD::VIPConfigInfo;
    if (!known.exists() || info["amount"].number() > known["amount"].number()) {
        PD::VIPConfigInfo = PD::given::object(info);
        return Events::dispatch(TM::UPDATE_VIP_PRIVILEGE, "pay");
    }
    // With the count at 5, five replies without a higher amount each lead to another request, and
    // the sixth ends the series.
    if (PD::reqVIPConfigCount-- > 0 && MainScene::root()) MainScene::root()->after(kRecheckSeconds, AM::reqvvipInfo);
}
}  // namespace

void AM::askVipTime() {
    SchedulerUtils::unschedule(retryTimer);
    // setVipTime may run while the request is under way. The reply may then be older than that
    // change, so it is dropped and the time is asked for again, instead of overwriting the new end
    // time.
    auto onReply = [previousEnd = PD::user.vipEndTime](const Reply& reply) {
        const Json& left = reply.data()["vip_surplus_time"];
        const bool isOutdated = PD::user.vipEndTime != previousEnd;  // the VIP time has changed since the request
        if (!reply.ok() || !left.exists() || isOutdated)
            retryTimer = SchedulerUtils::scheduleOnce(AM::askVipTime, kRetrySeconds);
        else if (left.integer() != PD::secondsUntil(PD::user.vipEndTime)) PD::setVipTime(left.integer());
    };
    Machine::requestMsg("center_vip_info", {}, onReply, {.withAnimi = false, .forceCallBack = true});
}

void AM::reqvvipInfo() {
    Machine::requestMsg("vvipInfo", {},
                        [](const Reply& reply) {
                            if (!reply.ok()) TipMg::showTip(reply.message());
                            else if (reply.data().isObject()) storeVipInfo(reply.data());
                        },
                        {.withAnimi = false});
}

void PD::setVipTime(int64_t time, bool add) {
    const int64_t left = secondsUntil(user.vipEndTime);
    if (!add || time == kForEver) user.vipEndTime = deadlineIn(time);
    else if (left != kForEver) user.vipEndTime = left > 0 ? Whole::clampedSum(user.vipEndTime, time) : deadlineIn(time);
    user.isVip = user.vipEndTime != 0;
    if (time > 0) MainAssist::checkVipLeftTime();
    // Time that was bought or won runs from the moment when the server granted it, and the reply may have waited while
    // the app slept. So ask for the exact time.
    if (time > 0 && user.vipEndTime != kForEver && (add || replyDelaySeconds() > kRequestTimeoutSeconds))
        AM::askVipTime();
    Events::dispatch(TM::UPDATE_VIP_TIME_OVER);
    Machine::requestMsg(
        "changeVipState",
        {{"isVip", user.isVip}, {"vipTime", secondsUntil(user.vipEndTime)}, {"showVipEntrance", showVipEntrance}}, {},
        {.withAnimi = false});
}
