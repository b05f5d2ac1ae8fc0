// The gold draw: the player's snake shakes an apple tree, and golden apples fall. A draw costs diamonds or an ad; one a
// day is free.

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/EdenPark.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
using namespace EdenPark;
constexpr int kPage = 1600403;
constexpr double kOneShakeSeconds = 1.1, kTenShakesSeconds = 2;
constexpr const char* kTree = "edenPark/tree.csb";
// Indexed by Kind in pay(), so the order must be that of the enum: freeDraw, once, tenTimes,
// forAd.
constexpr const char* kButtons[] = {"btn_free", "btn_one", "btn_ten", "btn_adv"};
// Sent as text with each click. The values count on from the given ones: moreDiamonds is 3,
// adTapped 4 and adSkipped 42.
enum ClickCode { oneDraw = 1, tenDraws, moreDiamonds, adTapped, adWatched = 41, adSkipped };

// A default object stands for "nothing loaded". `loaded` depends on whether the reply has
// `drawOne`, not on its value, so a price of 0 still counts as loaded.
struct Prices {
    Prices() = default;
    explicit Prices(const Json& data)
        : loaded(data.has("drawOne")),
          free(data["freeDraw"].flag()),
          singlePrice(data["drawOne"].integer()),
          tenPrice(data["drawTen"].integer()),
          adDraws(data["advTimes"].integer()) {}
    bool loaded = false, free = false;
    int64_t singlePrice = 0, tenPrice = 0, adDraws = 0;
};

// A draw goes through drawLots(), which checks that the prices are current, then pay(), which
// sends the claim, then shake(), which plays the animation and opens the results. The results
// panel can call drawLots() again. New prices come in through request(), the cache and the
// listener for UPDATE_EDENPARK_MAIN.
class EdenParkPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("actCenter/edenPark.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("corner"), {1, 1});
        AM::preloadAd(TM::AD_VIDYLY);
        decorateAdButton(*this, "btn_adv");
        playIdleAnimation();
        onTap("btn_free", [this] { drawLots(freeDraw); });
        onTap("btn_one", [this] {
            trackClick(oneDraw);
            drawLots(once);
        });
        onTap("btn_ten", [this] {
            trackClick(tenDraws);
            drawLots(tenTimes);
        });
        onTap("btn_adv", [this] {
            trackClick(adTapped);
            drawLots(forAd);
        });
        onTap(
            "btn_rules", [this] { showRules(popups(), LG::actCenter::goldDraw, LG::actCenter::edenRules); }, 0.5);
        showDiamonds("diamond", [] { trackClick(moreDiamonds); });
        listen(TM::UPDATE_EDENPARK_MAIN, [this] { applyPrices(cachedData()); });
        listen(TM::UPDATE_COIN, [this] { showGold(); });
        showGold();
        showButtons();
        // Prices from an earlier visit are shown at once, because the cache stays until the centre
        // closes.
        if (cachedData().isObject() && !cachedData().empty()) applyPrices(cachedData());
        else after(0, [this] { request(); });
    }
    void onExit() override { Pictures::unload("eden/back"); }
    bool isBlank() override { return !prices_.loaded; }
    void reload() override { request(); }

private:
    static void trackClick(int clickCode) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(clickCode)); }
    void playIdleAnimation() { AM::playAction(node("tree"), kTree, {.loop = true}); }

    // The reply is cached before the event, because the listener reads the cache. `onLoaded` comes
    // last, since it looks at the `prices_` that the listener sets. It isn't called after a
    // failure.
    void request(std::function<void()> onLoaded = {}) {
        requestData("edenParkMain", {}, [this, onLoaded = std::move(onLoaded)](const Json& data) {
            cachedData() = data;
            Events::dispatch(TM::UPDATE_EDENPARK_MAIN, "");
            if (onLoaded) onLoaded();
        });
    }
    // Free draws and draws for an ad cost 0.
    int64_t priceOf(Kind kind) const {
        if (kind == once) return prices_.singlePrice;
        return kind == tenTimes ? prices_.tenPrice : 0;
    }
    void applyPrices(const Json& data) {
        prices_ = Prices(data);
        day_ = AM::today();
        showButtons();
        // The red dot stands for the free draw alone; ad draws that are left don't light it.
        showDot(prices_.free);
    }

    // Doesn't count the gold of a draw before its apples have fallen.
    void showGold() {
        if (!shaking_) setText("coin/count", PD::user.coin_str);
    }

    // With ads switched off, the server's number is ignored, which hides the ad button and makes
    // drawLots() refuse such a draw.
    int64_t adDrawsLeft() const { return PM.advOpen ? prices_.adDraws : 0; }
    // The free button takes the place of the one for a single draw, so the two are never visible
    // together. The button for ten stays beside either.
    void showButtons() {
        setVisible("btn_free", prices_.loaded && prices_.free);
        setVisible("btn_one", prices_.loaded && !prices_.free);
        setVisible("btn_ten", prices_.loaded);
        setVisible("btn_adv", adDrawsLeft() > 0);
        setText("btn_one/count", std::to_string(prices_.singlePrice));
        setText("btn_ten/count", std::to_string(prices_.tenPrice));
    }

    void drawLots(Kind kind) {
        // After a draw for an ad, the player may tap "draw again" although today's free draw is still left.
        if (kind == once && prices_.free) kind = freeDraw;
        if (kind == forAd && adDrawsLeft() <= 0) return TipMg::showTip(LG::actCenter::noAdsLeft);
        if (!AM::getButtonState()) return;
        if (prices_.loaded && day_ == AM::today()) return pay(kind);
        // The prices aren't loaded, or are from yesterday. The player must not pay more than the button showed.
        request([this, kind, shownPrice = priceOf(kind)] {
            const Kind newKind = kind == once && prices_.free ? freeDraw : kind;
            if (prices_.loaded && priceOf(newKind) <= shownPrice && (newKind != freeDraw || prices_.free)) pay(newKind);
        });
    }

    void pay(Kind kind) {
        const int64_t price = priceOf(kind);
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, double(price), this)) return;
        // Books the result for the player even if the page is gone, hence the weak pointer; only
        // `shaking_` needs the page. It is set before the coins, so that showGold() leaves the old
        // number in place when UPDATE_COIN arrives.
        auto apply = [this, price, page = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            if (::isValid(page)) shaking_ = true;
            if (price) PD::setDiamond(-double(price), true);
            // `totalGold` replaces the player's coins, whereas the diamonds are changed by the
            // price.
            PD::setCoin(reply.data()["totalGold"].number(), true);
        };
        auto show = [this, kind](const Reply& reply) {
            // Cleared at once, without waiting for the next reply. Otherwise "draw again" would be
            // turned into another free draw.
            if (kind == freeDraw && reply.ok()) prices_.free = false;
            if (reply.ok()) return shake(kind, Result(reply.data()));
            TipMg::showTip(reply.message());
            // The refusal may mean that the prices or the free draw have changed, so they are
            // loaded again.
            request();
        };
        // The server is told `type` 2 for ten draws and 1 for the rest. A free draw and one for an
        // ad both have price 0 and differ in `isVideo`.
        Machine::claim(node(kButtons[kind]), "edenParkSeek",
                       {{"type", kind == tenTimes ? 2 : 1}, {"isVideo", int(kind == forAd)}, {"price", price}},
                       {.apply = apply,
                        .show = show,
                        .alsoDisabled = node("buttons"),
                        .adPlacement = kind == forAd ? TM::AD_VIDYLY : "",
                        .onAdWatched = [] { trackClick(PD::user.isVip ? adSkipped : adWatched); }});
    }

    // Touches stay blocked for the 1.1 or 2 seconds of the animation, so no second draw can be
    // tapped meanwhile.
    void shake(Kind kind, const Result& result) {
        const bool ten = kind == tenTimes;
        blockTouches(true);
        AM::playSound("sound/edenPark.mp3");
        AM::playAction(node("tree"), kTree,
                       {.actionName = ten ? "animation_10ci" : "animation_1ci", .autoRemove = false});
        after(ten ? kTenShakesSeconds : kOneShakeSeconds, [this, kind, result] {
            blockTouches(false);
            // Must come before showGold(), which does nothing while `shaking_` is set.
            shaking_ = false;
            showGold();
            request();
            playIdleAnimation();
            // After an ad draw with 1 left, 1 > 1 is false and no further ad is offered. After a
            // paid draw with 1 left, 1 > 0 is true. The request above doesn't disturb this, as its
            // reply comes later.
            const bool moreAds = adDrawsLeft() > (kind == forAd ? 1 : 0);  // the number from before this draw
            popups()->add<AwardPanel>(result, kind, moreAds,
                                      ifValid(this, [this](Kind nextKind) { drawLots(nextKind); }));
        });
    }

    Prices prices_;
    std::string day_;  // the day for which the prices hold
    bool shaking_ = false;
};

Panels::Entry entry("EdenParkPanel", [](const Json& para) { return make<EdenParkPanel>(para); });
}  // namespace
