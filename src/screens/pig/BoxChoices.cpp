// Two pop-ups: how to open a high box on a plate, and how to pay for a super food box, which contains several small
// boxes.

#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
// Asks the player how to open a box and reports the answer through a callback. The first panel
// offers a plain opening or, after an ad, several small boxes, and its close button counts as the
// plain choice. The second checks the turns and the balance in PigData, takes a turn off and
// passes the payment to its caller, along with a callback that closes the panel. Neither panel
// opens a box itself.
constexpr int kHighPage = 1520012, kSuperPage = 1520013;
constexpr const char* kButtonEffect = "spine/pig/heceng_anniu";

class PigOpenHightLevelPanel : public PigPopup {
public:
    using HighBox = PigPopups::HighBox;
    explicit PigOpenHightLevelPanel(std::function<void(HighBox)> onChosen) : onChosen_(std::move(onChosen)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDSHLB);
        build("pig/pigOpenHighLevel.csb", kHighPage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_ad"), kButtonEffect);
        updateAdMark("btn_ad/icon");
        setText("tip", AM::formatText(LG::pig::highBox, {PigData::levelRules().higherBoxOpenjuniorBox}));
        // Closing is an answer too. Without it, the caller would never learn what to do with the
        // box.
        onCloseClick([this] { choose(HighBox::plain); });
        onTrackedClick("btn_get", 1, [this] { choose(HighBox::plain); });
        onTrackedClick("btn_ad", 2,
                       [this] { watchAd(node("btn_ad"), TM::AD_VIDSHLB, [this] { choose(HighBox::juniorBoxes); }); });
    }

private:
    void choose(HighBox choice) {
        // The callback is read through the panel, so the panel must still exist when closeAfter
        // runs this.
        closeAfter([this, choice] { onChosen_(choice); });
    }
    std::function<void(HighBox)> onChosen_;
};

class PigOpenSuperLevelPanel : public PigPopup {
public:
    explicit PigOpenSuperLevelPanel(PigPopups::Order order) : order_(std::move(order)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDCJSH);
        build("pig/pigOpenSuperLevel.csb", kSuperPage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_ad"), kButtonEffect);
        updateAdMark("btn_ad/icon");
        setText("btn_food/price", std::to_string(PigData::boxData.superBoxOpenCost));
        // With no turns left for food value, the ad is the only offer and its button moves to the
        // middle: on a background 600 wide, to x = 300. buy() relies on this, as it does not check
        // these turns itself.
        if (PigData::boxData.superBoxOpenByFoodLeftTimes <= 0) {
            setVisible("btn_food", false);
            node("btn_ad")->setX(node("bg")->width() / 2);
        }
        onTrackedClick("btn_food", 1, [this] { buy(false); });
        onTrackedClick("btn_ad", 2, [this] { buy(true); });
    }

private:
    void buy(bool ad) {
        if (ad && PigData::boxData.superBoxOpenByAdLeftTimes <= 0)
            return TipMg::showTip(LG::pig::openSuperBoxMaxTimeWithAd);
        if (!ad && PigData::foodMoney < PigData::boxData.superBoxOpenCost)
            return TipMg::showTip(LG::pig::foodValueNotEnough);
        const auto order = [this, ad] {  // if the request fails, the next reload of the farm corrects the counts
            // The conditional yields the counter itself, not a copy, so the decrement lowers
            // whichever of the two counts belongs to the payment. This happens before the order is
            // placed.
            --(ad ? PigData::boxData.superBoxOpenByAdLeftTimes : PigData::boxData.superBoxOpenByFoodLeftTimes);
            order_(ad ? PigPopups::Pay::ad : PigPopups::Pay::foodValue, ifValid(this, [this] { close(); }));
        };
        // For an ad that isAdWatched already reports, the order runs at once. Otherwise it waits
        // for the callback of watchAd, and so does the decrement.
        if (ad && !isAdWatched("superBox")) watchAd(node("btn_ad"), TM::AD_VIDCJSH, order);
        else order();
    }

    PigPopups::Order order_;
};

Panels::Entry highBox("PigOpenHightLevelPanel",
                      [](const Json&) { return make<PigOpenHightLevelPanel>([](PigPopups::HighBox) {}); });
Panels::Entry superBox("PigOpenSuperLevelPanel", [](const Json&) {
    return make<PigOpenSuperLevelPanel>([](PigPopups::Pay, PigPopups::Callback) {});
});
}  // namespace

void PigPopups::showSuperBox(Order order) { layer()->addChild(make<PigOpenSuperLevelPanel>(std::move(order))); }
void PigPopups::askHighBox(std::function<void(HighBox)> onChosen) {
    layer()->addChild(make<PigOpenHightLevelPanel>(std::move(onChosen)));
}
