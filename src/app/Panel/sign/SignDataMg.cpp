/*
 * Fetches the day's sign-in and spreads it: the answer is kept whole, its main points go into PD,
 * and UPDATE_SIGN tells the listeners.
 */
#include "src/app/Panel/sign/SignDataMg.h"

#include "engine/scene/Events.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/HallState.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/SchedulerUtils.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kOn = 1, kToday = 1, kVideo = 1;
// Compared with today_status, so the order counts: 0, 1, 2.
enum Claimed { nothing, once, all };
}  // namespace

namespace SignDataMg {
void requestData() {
    Machine::requestMsg("sign_index", {}, [](const Reply& reply) {
        reply.ok() ? initSignData(reply.data()) : TipMg::showTip(reply.message());
    });
}

void initSignData(const Json& data) {
    signData = data;
    PD::switches.sign = data["status"].integer() == kOn;
    PD::state.sign_status = int(data["today_status"].integer());
    for (const Json& day : data["sign"]) {
        // Only today's row decides, and a second claim by video also needs advertisements to be
        // on.
        if (day["today"].integer() == kToday) PD::state.sign_double = day["video"].integer() == kVideo && PM.advOpen;
    }
    SchedulerUtils::runWithNextFrame([] { Events::dispatch(TM::UPDATE_SIGN); });
}

// After one claim, status 1, it stays open only if the double is on offer.
bool open() { return PD::state.sign_status == nothing || (PD::state.sign_double && PD::state.sign_status != all); }
}  // namespace SignDataMg
