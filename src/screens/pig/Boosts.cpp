// The pop-ups of the farm's boosts (faster income, automatic merging), and of the gold that was earned while the player
// was away.

#include "engine/widgets/Widgets.h"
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
// Builds three pop-ups: one sells a speed-up for food value or an ad, one grants automatic merging
// for an ad, and one shows the gold of an absence and offers more for an ad. The speed-up panel
// checks what the player can pay and leaves the order to its caller, while the other two send
// their own claim and apply the reply. The PigPopups functions at the end add the panels to
// layer(); the entries open the same panels by name. The counts and times that the panels show or
// change are shared through PigData.
constexpr int kSpeedPage = 1520003, kMergePage = 1520002, kOfflinePage = 1520015;
constexpr const char* kButtonEffect = "spine/pig/heceng_anniu";

// The prices and durations that the buttons show. The server's replies have the amounts that count.
struct SpeedAndMatch : TableBase {
    using TableBase::TableBase;
    void fill(const Json& record) override {
        speedNeedFoodValue = record["speedNeedFoodValue"].integer();
        speedTimsUseFoodValue = record["speedTimsUseFoodValue"].integer();
        speedTimsWatchVideo = record["speedTimsWatchVideo"].integer();
        autoComplexTimes = record["autoComplexTimes"].integer();
    }
    // These stay 0 until fill() has read the record.
    int64_t speedNeedFoodValue = 0;                                                    // price of a speed-up
    int64_t speedTimsUseFoodValue = 0, speedTimsWatchVideo = 0, autoComplexTimes = 0;  // durations in seconds
};
SpeedAndMatch speedAndMatch("speedAndMatch");

// Offers a speed-up for food value or for an ad. The panel changes neither the counts nor the
// balance itself: it passes the kind of payment to order_, together with a callback that closes
// the panel.
class PigSpeedUpPanel : public PigPopup {
public:
    explicit PigSpeedUpPanel(PigPopups::Order order) : order_(std::move(order)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDJS);
        build("pig/pigSpeedUp.csb", kSpeedPage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_ad"), kButtonEffect);
        updateAdMark("btn_ad/icon");
        setText("btn_food/time", LG::pig::speedUp + std::to_string(speedAndMatch.speedTimsUseFoodValue) + "s");
        setText("btn_food/price", std::to_string(speedAndMatch.speedNeedFoodValue));
        setText("btn_ad/text", LG::pig::speedUp + std::to_string(speedAndMatch.speedTimsWatchVideo) + "s");
        countDown();
        onTrackedClick("btn_food", 1, [this] { buy(false); });
        onTrackedClick("btn_ad", 2, [this] { buy(true); });
    }

private:
    void countDown() {
        // A reference, so that each tick reads the current value. The timer may use it after this
        // method has returned, because it refers to the data in PigData and not to a local
        // variable.
        const int64_t& left = PigData::speedUpData.leftTime;
        const auto show = [&left, this] { setText("left/time", LG::pig::leftTimes + std::to_string(left) + "s"); };
        // Decided once, on opening. The timer below changes the text alone.
        setVisible("left", left > 0);
        show();
        // The timer gets its own copy of show, since the local one ends with this call. It only
        // redraws the text and does not count the time down.
        every(PigData::SpeedUpData::unitTime, [show](double) { show(); });
    }

    // Each payment has its own count of turns, and the balance matters for food value alone. An
    // order is placed only when these checks pass.
    void buy(bool ad) {
        if ((ad ? PigData::speedUpData.adLeftTimes : PigData::speedUpData.foodLeftTimes) <= 0)
            return TipMg::showTip(LG::pig::haveNoSpeedUpTimes);
        if (!ad && PigData::foodMoney < speedAndMatch.speedNeedFoodValue)
            return TipMg::showTip(LG::pig::foodValueNotEnough);
        // The payment is settled here, before an ad plays. The close is wrapped in ifValid because
        // the caller may run it later, when the player has already left the panel.
        const auto order = [this, payment = ad ? PigPopups::Pay::ad : PigPopups::Pay::foodValue] {
            order_(payment, ifValid(this, [this] { close(); }));
        };
        // If isAdWatched already reports an ad for "speedTime", the order goes out without another
        // one.
        if (ad && !isAdWatched("speedTime")) watchAd(node("btn_ad"), TM::AD_VIDJS, order);
        else order();
    }

    PigPopups::Order order_;
};

// Grants automatic merging for an ad. The button shows the duration from the table, but the caller
// receives the merge_time of the reply.
class PigAutoHcPanel : public PigPopup {
public:
    using Granted = std::function<void(int64_t seconds)>;
    explicit PigAutoHcPanel(Granted onGranted) : onGranted_(std::move(onGranted)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDYJHC);
        build("pig/pigAutoHC.csb", kMergePage);
        if (auto sparks = Particles::create("spine/pig/sparkle")) node("icon")->addChild(sparks);
        AM::addSpine(node("btn_get"), kButtonEffect);
        updateAdMark("btn_get/icon");
        setText("count", "+" + std::to_string(speedAndMatch.autoComplexTimes) + "s");
        onTrackedClick("btn_get", 1, [this] {
            claim(node("btn_get"), {.link = "autoMerge",
                                    .apply =
                                        [onGranted = onGranted_](const Json& data) {
                                            // The turn is taken off when the reply is applied, not
                                            // at the tap.
                                            --PigData::autoHcData.leftTimes;
                                            onGranted(data["merge_time"].integer());
                                        },
                                    .onSuccess = [this] { close(); },
                                    .ad = TM::AD_VIDYJHC});
        });
    }

private:
    Granted onGranted_;
};

// Shows gold that has already been credited. The player may double it for an ad.
class PigOfflineGetPanel : public PigPopup {
public:
    explicit PigOfflineGetPanel(int64_t gold) : gold_(gold) {}
    // Returns whether this pop-up stays open when another absence has earned `gold`. It does if it shows at least as
    // much, or while its ad plays.
    bool hasPriorityOver(int64_t gold) const { return gold_ >= gold || !node("btn_get")->touchEnabled(); }

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDLXSY);
        build("pig/pigOfflineGet.csb", kOfflinePage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_get"), kButtonEffect);
        updateAdMark("btn_get/icon");
        setText("count", "+" + PigTool::getRPScoreShow(gold_));
        // This is the fixed maximum in hours, not the length of this absence.
        setText("time", std::to_string(PigData::OfflineData::maxTime) + LG::hour);
        onTrackedClick("btn_get", 1, [this] {
            claim(node("btn_get"), {.link = "offlineGoldMulti",
                                    .params = {{"gold", gold_}},
                                    .apply =
                                        [](const Json& data) {
                                            // The lambda captures nothing of the panel, so the
                                            // gold can be applied after the panel has gone.
                                            PigData::setMoney(data["golds"].integer(), true);
                                            PigTool::playMoneyAnimi();
                                        },
                                    .onSuccess = [this] { close(); },
                                    .ad = TM::AD_VIDLXSY});
        });
    }

private:
    int64_t gold_;
};

// Opened by name, the panel has an order that does nothing, so a tap that passes the checks
// neither pays nor closes it.
Panels::Entry speedUp("PigSpeedUpPanel",
                      [](const Json&) { return make<PigSpeedUpPanel>([](PigPopups::Pay, PigPopups::Callback) {}); });
Panels::Entry autoMerge("PigAutoHcPanel", [](const Json&) { return make<PigAutoHcPanel>([](int64_t) {}); });
Panels::Entry offline("PigOfflineGetPanel",
                      [](const Json& para) { return make<PigOfflineGetPanel>(para["gold"].integer()); });
}  // namespace

void PigPopups::showSpeedUp(Order order) { layer()->addChild(make<PigSpeedUpPanel>(std::move(order))); }
void PigPopups::showAutoMerge(std::function<void(int64_t)> onGranted) {
    layer()->addChild(make<PigAutoHcPanel>(std::move(onGranted)));
}
void PigPopups::showOfflineGold(int64_t gold) {
    // Only the largest amount can be doubled, so only its pop-up is shown.
    static Weak<PigOfflineGetPanel> openPanel;
    // The weak pointer does not keep an old panel alive, and isValid() rules out one that still
    // exists but is no longer in use.
    if (openPanel && openPanel->isValid()) {
        // A panel that shows 500 stays when 300 arrives. When 800 arrives it makes way for a new
        // one, unless its button is disabled because the ad is playing.
        if (openPanel->hasPriorityOver(gold)) return;
        openPanel->close();
    }
    // The Ref owns the new panel until layer() has taken it as a child; openPanel alone would not
    // keep it.
    Ref<PigOfflineGetPanel> window = make<PigOfflineGetPanel>(gold);
    openPanel = window.get();
    layer()->addChild(window);
}
