/*
 * Loads the daily sign-in data, keeps them in `signData` and answers questions about them. A good
 * reply goes through `initSignData`, which also copies the switch and today's status into the
 * shared player state and then announces the change. The red dot depends on both that copied
 * status and the days in `signData`, so the two must be updated together.
 */
#include "src/screens/sign/SignDataMg.h"

#include "engine/scene/Events.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/HallState.h"
#include "src/player/User.h"

namespace {
constexpr int kOn = 1, kToday = 1, kVideo = 1;

PD::ResetAtLogin resetState([] { SignDataMg::signData = {}; });

// The hall shows its button only when the data have been loaded. So a failed request is repeated in the background,
// unless the caller handles failures.
int retryTimer = 0;
void requestSign(std::function<void()> onFailed, bool isRetry = false) {
    constexpr double kRetrySeconds = 3;
    auto onReply = [onFailed = std::move(onFailed), isRetry](const Reply& reply) {
        if (reply.ok()) return SignDataMg::initSignData(reply.data());
        if (!isRetry) TipMg::showTip(reply.message());
        if (onFailed) return onFailed();
        // Several requests may fail in turn. Cancelling the earlier timer leaves one repetition
        // pending instead of one for each. Repetitions show neither a tip nor the loading
        // animation.
        SchedulerUtils::unschedule(retryTimer);
        retryTimer = SchedulerUtils::scheduleOnce([] { requestSign({}, true); }, kRetrySeconds);
    };
    Machine::requestMsg("sign_index", {}, onReply, {.withAnimi = !isRetry});
}
}  // namespace

namespace SignDataMg {
void requestData(std::function<void()> onFailed) { requestSign(std::move(onFailed)); }

void initSignData(const Json& data) {
    signData = data;
    PD::switches.sign = data["status"].integer() == kOn;
    PD::state.sign_status = int(data["today_status"].integer());
    // Listeners run in the next frame, after the caller has finished.
    SchedulerUtils::runWithNextFrame([] { Events::dispatch(TM::UPDATE_SIGN); });
}

bool isTodayUnclaimed() { return PD::state.sign_status == unclaimed; }
bool hasRedDot() {
    auto hasBonusToday = [](const Json& day) { return isToday(day) && hasAdBonus(day); };
    return isTodayUnclaimed() ||
           (PD::state.sign_status == claimedOnce && std::ranges::any_of(signData["sign"], hasBonusToday));
}

bool isToday(const Json& day) { return day["today"].integer() == kToday; }
bool hasAdBonus(const Json& day) { return PM.advOpen && day["video"].integer() == kVideo; }
bool isClaimed(const Json& day) { return day["status"].integer() != unclaimed; }
}  // namespace SignDataMg
