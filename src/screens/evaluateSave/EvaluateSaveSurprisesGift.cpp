// Offers a reward for rating the game in the store, after a streamer's gift code. A second pop-up shows it again when
// the game returns to the foreground.

#include "src/base/tables/GamePointData.h"
#include "src/features/storeRating/Evaluate.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/SilentVisit.h"

namespace {
// Shows two pop-ups that share their behaviour through RatingPopup. open() loads the layout, sets
// up the tracking and connects the confirm button, which records the tap and then calls
// decide(true). The subclasses add their prizes afterwards, and take them from PD::evaluateData,
// which must be filled by then.
constexpr int kOfferPage = 1601301, kTipsPage = 1601302;

class RatingPopup : public BaseGame {
protected:
    void open(const char* layoutFile, int page) {
        load(layoutFile);
        trackSilentVisit(this, node("Button_cancel"), page);
        AM::nodeAction(node("bg"));
        onTap("Button_confirm", [this, page] {
            Machine::trackPage(page, GPD::TYPE_CLICK);
            decide(true);
        });
    }
    // Needs the node from the loaded layout, so open() must run first. The prize is shown with a
    // count of 1.
    void showPrize(const char* nodeName, int64_t itemId) { AM::showItem(node(nodeName), itemId, 1, this); }
};

class EvaluateSaveSurprisesGift : public RatingPopup {
public:
    // The flag is set on construction, before onEnter(). The second pop-up resets it in the same
    // way, so the one created last decides its value.
    EvaluateSaveSurprisesGift() { PD::evaluate_from_code = true; }
    void onEnter() override {
        open("evaluateSave/evaluateSaveSurprisesGift.csb", kOfferPage);
        showPrize("item1", PD::evaluateData.comment_reward);
        showPrize("item2", PD::evaluateData.five_star_gift);
    }
};

class EvaluateSaveSurprisesGiftTips : public RatingPopup {
public:
    EvaluateSaveSurprisesGiftTips() { PD::evaluate_from_code = false; }
    void onEnter() override {
        open("evaluateSave/evaluateSaveSurprisesGiftTips.csb", kTipsPage);
        showPrize("item", PD::evaluateData.five_star_gift);
    }
};

Panels::Entry entries[] = {
    {"EvaluateSaveSurprisesGift", [](const Json&) { return make<EvaluateSaveSurprisesGift>(); }},
    {"EvaluateSaveSurprisesGiftTips", [](const Json&) { return make<EvaluateSaveSurprisesGiftTips>(); }}};
}  // namespace
