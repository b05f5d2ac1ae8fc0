// The revive offer of the endless mode. The server chooses whether cards or diamonds pay.

#include "src/base/hub/TagMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/RevivePanel.h"

namespace {
// The free-time values come from PD::user, and PD::endlessFuhuoData holds the price that
// applyPayment updates after a payment.
const ReviveRow kEndless{.cost = PD::endlessFuhuoData,
                         .ad = TM::AD_VIDFH,
                         .payLink = "fight_resurrection",
                         .page = 1110004,
                         .freeAtFirst = true,
                         .seeAdFreeTime = PD::user.seeAdFreeTime,
                         .lastSeeAdFreeTime = PD::user.lastSeeAdFreeTime};

class FuhuoPanel3 : public RevivePanel {
public:
    explicit FuhuoPanel3(const Json& offer) : RevivePanel(kEndless, offer) {}

private:
    Json paymentParams() override { return {{"matchId", PD::gamemMatchId}}; }

    // Takes the kind of payment from applyChosenPayment. Only a payment by diamonds moves the
    // price on to the reply's nextSpend. After a payment by card, the stored price stays as it
    // was, so the next diamond revival costs what this one would have.
    ReviveType applyPayment(const Json& data) override {
        const ReviveType paid = applyChosenPayment(data);
        if (paid == byDiamonds) row_.cost.data.set("spend", data["nextSpend"]);
        return paid;
    }
};

Panels::Entry entry("FuhuoPanel3", [](const Json& offer) { return make<FuhuoPanel3>(offer); });
}  // namespace
