// The revive offer of screen domination and the pipe.

#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/fight/ChosenPayment.h"
#include "src/screens/fight/Texts.h"

namespace {
// Shares the cost data and the free-time values with kPipe, so a change to them in one mode also
// shows in the other. Only the ad and the analytics page differ.
const ReviveRow kDomination{.cost = PD::bapingFuhuoData,
                            .ad = TM::AD_vidbpfh,
                            .payLink = "more_model_resurrection",
                            .page = 1609003,
                            .freeAtFirst = true,
                            .seeAdFreeTime = PD::user.seeAdFreeTime_baping,
                            .lastSeeAdFreeTime = PD::user.lastSeeAdFreeTime_baping,
                            .refusalToastX = {}};
const ReviveRow kPipe{.cost = PD::bapingFuhuoData,
                      .ad = TM::AD_vidgdfh,
                      .payLink = "more_model_resurrection",
                      .page = 1610002,
                      .freeAtFirst = true,
                      .seeAdFreeTime = PD::user.seeAdFreeTime_baping,
                      .lastSeeAdFreeTime = PD::user.lastSeeAdFreeTime_baping,
                      .refusalToastX = {}};

class FuhuoPanel8 : public ChosenPayment {
public:
    // The row is chosen once, on construction. Every mode other than domination gets the row of
    // the pipe.
    explicit FuhuoPanel8(const Json& offer)
        : ChosenPayment(PM.baping_mode == BapingMode::domination ? kDomination : kPipe, offer) {}

private:
    Json paymentParams() override {
        // The mode serves as an index into the text table here and in showTip, so a new mode needs
        // an entry in both tables.
        return ChosenPayment::paymentParams()
            .set("model", LG::baping::mode[PM.baping_mode])
            .set("roomId", PD::bapingData["roomId"]);
    }
    // Ignores the argument and counts PD::packet.reviveCard alone.
    int usableCards(int) const override { return int(PD::packet.reviveCard); }  // cards that don't expire
    void showTip() override {
        constexpr double kHalf = 50;
        const double area = offer_["area"].number();
        // Above half, the tip names the share still missing: an area of 70 shows 30. Exactly 50
        // still gets the general tip of the mode.
        if (area > kHalf) showTipLine(LG::baping::revive_2, 100 - area);
        else showTipLine(LG::baping::revive_1[PM.baping_mode]);
    }
};

Panels::Entry entry("FuhuoPanel8", [](const Json& offer) { return make<FuhuoPanel8>(offer); });
}  // namespace
