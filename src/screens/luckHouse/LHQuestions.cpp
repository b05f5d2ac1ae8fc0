// The two questions during a run: whether to watch an ad to get rid of the imp, and whether to leave with the prizes.

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/luckHouse/Prizes.h"

namespace {
constexpr int kDemonPage = 1530003;
constexpr int kMedals[] = {TM::ID_STAR_MEDAL, TM::ID_MOON_MEDAL, TM::ID_SUN_MEDAL};

// Shown when the imp comes. The decision is true if the player has watched an ad, so that the run continues. Otherwise,
// the run is over.
class LHDemonPanel : public BaseGame {
public:
    explicit LHDemonPanel(const Json& para) : prizes_(para["list"]) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDZBHDL);
        load("luckyHouse/lhDemon.csb");
        Machine::trackPage(kDemonPage, GPD::TYPE_SHOW);
        node("Button_close")->setTag(KeyNavigation::clickOnlyButton);
        onTap("Button_close", [this] {
            Machine::trackPage(kDemonPage, GPD::TYPE_CLOSE);
            decide();
        });
        AM::nodeAction(node("Image_1"));
        showPrizes(*this, prizes_);
        AM::checkAdState(node("Button_goon/Image_3"),
                         [this](Node*) { AM::sortChildren(node("Button_goon"), {.gap = 8}); });
        onTap("Button_goon", [this] {
            Machine::trackPage(kDemonPage, GPD::TYPE_CLICK, "1");
            Machine::watchAd(this, TM::AD_VIDZBHDL, [this](bool seen) {
                if (!seen) return;
                Machine::trackPage(kDemonPage, GPD::TYPE_CLICK, PD::user.isVip ? "12" : "11");
                decide(true);
            });
        });
    }

private:
    Json prizes_;
};

// Asks whether to leave. The decision is true if the player leaves.
class LHExitAlertPanel : public BaseGame {
public:
    explicit LHExitAlertPanel(const Json& para) : prizes_(para["list"]) {
        if (prizes_.size() > 0) return;
        prizes_ = Json::list();
        for (int id : kMedals) prizes_.push({{"id", id}, {"num", 0}});
    }

    void onEnter() override {
        load("luckyHouse/lhExitAlert.csb");
        AM::nodeAction(node("Image_1"));
        showPrizes(*this, prizes_);
        onTap("Button_close", [this] { decide(true); });
        onTap("Button_goon", [this] { close(); });
    }

private:
    Json prizes_;
};

Panels::Entry entries[] = {{"LHDemonPanel", [](const Json& para) { return make<LHDemonPanel>(para); }},
                           {"LHExitAlertPanel", [](const Json& para) { return make<LHExitAlertPanel>(para); }}};
}  // namespace
