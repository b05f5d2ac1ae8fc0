// Before a survival match, offers a skin on trial, helmets and skill packs.

#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/TrialSkin.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/shiyong/Texts.h"
#include "src/screens/shiyong/TrialOffer.h"

namespace {
constexpr int kPage = 1150005;

class SurviveSkinSYPanel : public TrialOffer {
public:
    explicit SurviveSkinSYPanel(const Json& offer) : TrialOffer(offer, TM::AD_VIDSCPF, kPage) {}

    void onEnter() override {
        TrialOffer::onEnter();
        // The layout is shared with EndlessSkinSYPanel, where this button pays for another offer.
        // Here the offer stays as it came, so the button is hidden.
        setVisible("btn_change", false);
        show(left, {.name = LG::svSkinSyText[0],
                    .text = LG::svSkinSyText[1],
                    .icon = "shiyong_helmetIcon.png",
                    .count = offer_["helmetNum"].integer()});
        show(middle, skin(offer_["trialSkinId"].integer()));
        showBody(offer_["trialSkinId"].integer());
        show(right, {.name = LG::svSkinSyText[2],
                     .text = LG::svSkinSyText[3],
                     .icon = "shiyong_skilBagIcon.png",
                     .count = offer_["skillPackNum"].integer()});
    }

private:
    void show(Place place, const Content& content) {
        Ref<Node> contentCell = cell(content);
        // Centres the cell in its place: in one that is 200 wide and 300 high, it goes to (100,
        // 150).
        contentCell->setPosition({nodeAt(place)->width() / 2, nodeAt(place)->height() / 2});
        nodeAt(place)->addChild(contentCell);
    }

    // Also closes while an ad is loading, because the ad may never start.
    void onCloseTapped() override {
        // Once begin() has run, the window can't be declined until the second callback there
        // resets the flag. Otherwise one offer could be both declined and accepted.
        if (starting_) return;
        track(GPD::TYPE_CLICK, "2");
        decide();
    }

    void onUseTapped() override {
        if (watchingAd_ || starting_) return;
        track(GPD::TYPE_CLICK, "1");
        // With ads switched off, or with a trial already saved for this mode, the match starts
        // without an ad, and nothing is saved again.
        if (!PM.advOpen || TrialSkin::savedTrial(PD::model_before::survival).exists()) return begin();
        watchingAd_ = true;
        Machine::watchAd(this, ad(), [this](bool seen) {
            watchingAd_ = false;
            // Without a full view the window stays open, and both buttons work again.
            if (!seen) return;
            track(GPD::TYPE_CLICK, PD::user.isVip ? "102" : "101");
            // Saved before the start is attempted, so that a tap after a failed start can use the
            // saved trial instead of asking for a second ad.
            TrialSkin::saveTrial(PD::model_before::survival, offer_);
            begin();
        });
    }

    void begin() {
        starting_ = true;
        // The first callback closes the matter with the offer, the second unlocks the buttons for
        // another attempt. Both touch members, hence ifValid in case the window is gone by then.
        AM::surviveUseSYSkin(true, ifValid(this, [this] { decide(offer_); }),
                             ifValid(this, [this] { starting_ = false; }));
    }

    // The first flag blocks only the use button, the second blocks the close button too.
    bool watchingAd_ = false, starting_ = false;
};

Panels::Entry entry("SurviveSkinSYPanel", [](const Json& offer) { return make<SurviveSkinSYPanel>(offer); });
}  // namespace
