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

// Without it the hall has no way to the sign-in: it is asked for until it comes, beside the play.
int next = 0;
void requestSign(std::function<void()> failed, bool again = false) {
    constexpr double kAsksAgain = 3;
    auto answered = [failed = std::move(failed), again](const Reply& reply) {
        if (reply.ok()) return SignDataMg::initSignData(reply.data());
        if (!again) TipMg::showTip(reply.message());
        if (failed) return failed();
        SchedulerUtils::unschedule(next);
        next = SchedulerUtils::scheduleOnce([] { requestSign({}, true); }, kAsksAgain);
    };
    Machine::requestMsg("sign_index", {}, answered, {.withAnimi = !again});
}
}  // namespace

namespace SignDataMg {
void requestData(std::function<void()> failed) { requestSign(std::move(failed)); }

void initSignData(const Json& data) {
    signData = data;
    PD::switches.sign = data["status"].integer() == kOn;
    PD::state.sign_status = int(data["today_status"].integer());
    SchedulerUtils::runWithNextFrame([] { Events::dispatch(TM::UPDATE_SIGN); });
}

bool open() { return PD::state.sign_status == nothing; }
bool hasRedDot() {
    auto doubles = [](const Json& day) { return isToday(day) && hasAdBonus(day); };
    return open() || (PD::state.sign_status == once && std::ranges::any_of(signData["sign"], doubles));
}

bool isToday(const Json& day) { return day["today"].integer() == kToday; }
bool hasAdBonus(const Json& day) { return PM.advOpen && day["video"].integer() == kVideo; }
bool isClaimed(const Json& day) { return day["status"].integer() != nothing; }
}  // namespace SignDataMg
