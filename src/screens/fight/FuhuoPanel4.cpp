// The revive offer of the survival mode, where the player can revive any number of times. The server chooses whether
// cards or diamonds pay.

#include "engine/base/Clock.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/ReviveCostRequests.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/RevivePanel.h"
#include "src/screens/fight/Texts.h"

namespace {
constexpr int kUnlimited = 1'000'000;
constexpr double kNoFreeTime = 0;
// Empty when the program starts. It stands outside the class, so it isn't reset when a new panel
// opens.
std::optional<int64_t> lastAdTime;
// Outlives each panel. Every new offer overwrites its data in withUnlimitedRevivals, so nothing
// that must last may be kept here. The lasting price is PD::user.surviveReviveDiamond.
PD::ReviveCost cost;

const ReviveRow kSurvival{.cost = cost,
                          .ad = TM::AD_VIDSCFH,
                          .payLink = "survive_resurrection",
                          .page = 1150002,
                          .freeAtFirst = false,
                          .seeAdFreeTime = kNoFreeTime,
                          .lastSeeAdFreeTime = lastAdTime,
                          .countdownSteps = 3,
                          .countdownClip = "slow",
                          .task = 2};

// Sets the revivals of the offer and of its costs to a number that no match reaches.
Json withUnlimitedRevivals(Json offer) {
    // While the price is still unknown, spend is an empty text instead of a number. ensurePrice
    // fills it in later.
    const std::optional<double> price = PD::user.surviveReviveDiamond;
    cost.data = {{"times", kUnlimited}, {"video_times", kUnlimited}, {"spend", price ? Json(*price) : Json("")}};
    return offer.set("reviveCount", kUnlimited);
}

class FuhuoPanel4 : public RevivePanel {
public:
    // The argument is evaluated before the base constructor runs, so the costs are already filled
    // when RevivePanel gets its row.
    explicit FuhuoPanel4(const Json& offer) : RevivePanel(kSurvival, withUnlimitedRevivals(offer)) {}

    void onEnter() override {
        RevivePanel::onEnter();
        setVisible("text_count", false);
        // A missing share counts as 100 percent, which leaves out the second sentence. With kept
        // at 80, the text gets the willKeep sentence with 80 in it.
        const int64_t keptPercent = offer_["kept"].integer(100);
        setText("text_add", LG::fuhuoData::willAdd[0] + offer_["hitTime"].text() + LG::fuhuoData::willAdd[1] +
                                (keptPercent < 100 ? AM::formatText(LG::fuhuoData::willKeep, {keptPercent}) : ""));
        ensurePrice();
    }

private:
    // Returns true only if the price is known already. Otherwise it requests the price and returns
    // false at once, without waiting. The reply then updates both the cost and the label on the
    // open panel. onEnter calls it early, so that the price can arrive before the player taps.
    bool ensurePrice() override {
        if (PD::user.surviveReviveDiamond) return true;
        AM::requestSurviveResurrCousume(true, ifValid(this, [this] {
                                            // A reply may leave the price unset, and dereferencing
                                            // the empty optional would be undefined.
                                            if (!PD::user.surviveReviveDiamond) return;
                                            cost.data.set("spend", *PD::user.surviveReviveDiamond);
                                            setText("text_diamond", cost.data["spend"].text());
                                        }));
        return false;
    }
    Json paymentParams() override { return {{"matchId", PD::gamemMatchId}}; }
    // Stores the next price in PD::user and not in the cost, because withUnlimitedRevivals copies
    // it from there for the next offer. A payment by card leaves the price alone.
    ReviveType applyPayment(const Json& data) override {
        const ReviveType paid = applyChosenPayment(data);
        if (paid == byDiamonds) PD::user.surviveReviveDiamond = data["nextSpend"].number();
        return paid;
    }
    // Stays the same for the whole life of the panel, since the opening time is read once, on
    // construction.
    int64_t number() const override { return openedAt_; }

    void showTip() override { showDistance(offer_["score"].number(), PD::user.topScoreInSC); }

    void trackClick(ClickCode click) const override {
        // Cards and diamonds share code 2. A click code without an entry here makes at() throw, so
        // a new one must be added to the map too.
        const std::map<ClickCode, int> codes{{freeTapped, 1},    {payTapped, 2},      {cardTapped, 2},
                                             {revivedByAd, 101}, {revivedAsVip, 102}, {skipped, 999}};
        Machine::trackPage(row_.page, GPD::TYPE_CLICK, std::to_string(codes.at(click)));
    }

    const int64_t openedAt_ = Clock::seconds();
};

Panels::Entry entry("FuhuoPanel4", [](const Json& offer) { return make<FuhuoPanel4>(offer); });
}  // namespace
