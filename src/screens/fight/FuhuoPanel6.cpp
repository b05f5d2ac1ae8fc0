// The revive offer of the melee mode.

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/fight/ChosenPayment.h"

namespace {
// This mode has its own free-time values, apart from those of the endless mode, so the two don't
// affect each other.
const ReviveRow kMelee{.cost = PD::bigFightFuhuoData,
                       .ad = TM::AD_VIDDLDFH,
                       .payLink = "big_fight_resurrection",
                       .page = 1608006,
                       .freeAtFirst = false,
                       .seeAdFreeTime = PD::user.seeAdFreeTime_big,
                       .lastSeeAdFreeTime = PD::user.lastSeeAdFreeTime_big,
                       .refusalToastX = {}};
class FuhuoPanel6 : public ChosenPayment {
public:
    explicit FuhuoPanel6(const Json& offer) : ChosenPayment(kMelee, offer) {}

private:
    // Extends the base's parameters instead of replacing them. The room and the difficulty are
    // read when the payment is made, not when the panel opens.
    Json paymentParams() override {
        return ChosenPayment::paymentParams()
            .set("roomId", PD::dldChangedData["roomId"])
            .set("gear", PD::dldChangedData["difficulty"]);
    }
    // Reports the difficulty together with the button. In the first difficulty, the codes are 10001 for cards and 10002
    // for diamonds.
    void trackClick(ClickCode click) const override {
        // Other clicks aren't reported here, because the code below can express only cards and
        // diamonds.
        if (click != cardTapped && click != payTapped) return;
        const int64_t gear = PD::dldChangedData["difficulty"].integer();
        // The difficulty counts from 0, so 1 is added to keep the leading digit above zero.
        // Difficulty 2 paid by diamonds gives (2 + 1) * 10000 + 2 = 30002.
        Machine::trackPage(row_.page, GPD::TYPE_CLICK,
                           std::to_string((gear + 1) * 10000 + (click == payTapped ? 2 : 1)));
    }
};

Panels::Entry entry("FuhuoPanel6", [](const Json& offer) { return make<FuhuoPanel6>(offer); });
}  // namespace
