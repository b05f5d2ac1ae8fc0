// The gold draw: the snake shakes the tree for diamonds, for an advert, once a day for nothing, and golden apples fall.

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/TooDear.h"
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
constexpr double kOneShake = 1.1, kTenShakes = 2;
constexpr const char* kTree = "edenPark/tree.csb";
constexpr const char* kButtons[] = {"btn_free", "btn_one", "btn_ten", "btn_adv"};
enum Tapped { oneDraw = 1, tenDraws, moreDiamonds, advert, watched = 41, spared };

struct Prices {
    Prices() = default;
    explicit Prices(const Json& data)
        : known(data.has("drawOne")),
          free(data["freeDraw"].flag()),
          one(data["drawOne"].integer()),
          ten(data["drawTen"].integer()),
          adverts(data["advTimes"].integer()) {}
    bool known = false, free = false;
    int64_t one = 0, ten = 0, adverts = 0;
};

class EdenParkPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
        load("actCenter/edenPark.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("corner"), {1, 1});
        AM::preloadAd(TM::AD_VIDYLY);
        dressAdvert(*this, "btn_adv");
        rest();
        onTap("btn_free", [this] { drawLots(freeDraw); });
        onTap("btn_one", [this] { tapped(oneDraw), drawLots(once); });
        onTap("btn_ten", [this] { tapped(tenDraws), drawLots(tenTimes); });
        onTap("btn_adv", [this] { tapped(advert), drawLots(forAdvert); });
        onTap(
            "btn_rules", [this] { showRules(popups(), LG::actCenter::goldDraw, LG::actCenter::edenRules); }, 0.5);
        showDiamonds("diamond", [] { tapped(moreDiamonds); });
        listen(TM::UPDATE_EDENPARK_MAIN, [this] { take(kept()); });
        listen(TM::UPDATE_COIN, [this] { showGold(); });
        showGold();
        showButtons();
        if (kept().isObject() && !kept().empty()) take(kept());
        else after(0, [this] { request(); });
    }
    void onExit() override { Pictures::drop("eden/back"); }
    bool blank() override { return !prices_.known; }
    void reload() override { request(); }

private:
    static void tapped(int what) { Machine::pageDot(kPage, GPD::TYPE_CLICK, std::to_string(what)); }
    void rest() { AM::playAction(node("tree"), kTree, {.loop = true}); }

    void request(std::function<void()> then = {}) {
        ask("edenParkMain", {}, [this, then = std::move(then)](const Json& data) {
            kept() = data;
            Events::dispatch(TM::UPDATE_EDENPARK_MAIN, "");
            if (then) then();
        });
    }
    int64_t priceOf(Kind kind) const { return kind == once ? prices_.one : kind == tenTimes ? prices_.ten : 0; }
    void take(const Json& data) {
        prices_ = Prices(data);
        day_ = AM::today();
        showButtons();
        showDot(prices_.free);
    }

    // While the apples fall, the gold that they bring is not counted yet.
    void showGold() {
        if (!shaking_) setText("coin/count", PD::user.coin_str);
    }

    int64_t adverts() const { return PM.advOpen ? prices_.adverts : 0; }
    void showButtons() {
        setVisible("btn_free", prices_.known && prices_.free);
        setVisible("btn_one", prices_.known && !prices_.free);
        setVisible("btn_ten", prices_.known);
        setVisible("btn_adv", adverts() > 0);
        setText("btn_one/count", std::to_string(prices_.one));
        setText("btn_ten/count", std::to_string(prices_.ten));
    }

    void drawLots(Kind kind) {
        if (kind == once && prices_.free) kind = freeDraw;  // after an advert; the server takes nothing for it
        if (kind == forAdvert && adverts() <= 0) return TipMg::showTip(LG::actCenter::noAdvertsLeft);
        if (!AM::getButtonState()) return;
        if (prices_.known && day_ == AM::today()) return pay(kind);
        request([this, kind, agreed = priceOf(kind)] {  // a new day's draw is free
            const Kind now = kind == once && prices_.free ? freeDraw : kind;
            if (prices_.known && priceOf(now) <= agreed && (now != freeDraw || prices_.free)) pay(now);
        });
    }

    void pay(Kind kind) {
        const int64_t price = priceOf(kind);
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, double(price), this)) return;
        auto book = [this, price, here = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            if (::there(here)) shaking_ = true;
            if (price) PD::setDiamond(-double(price), true);
            PD::setCoin(reply.data()["totalGold"].number(), true);
        };
        auto show = [this, kind](const Reply& reply) {
            if (kind == freeDraw && reply.ok()) prices_.free = false;
            if (reply.ok()) return shake(kind, Result(reply.data()));
            TipMg::showTip(reply.message());
            request();
        };
        Machine::claim(node(kButtons[kind]), "edenParkSeek",
                       {{"type", kind == tenTimes ? 2 : 1}, {"isVideo", int(kind == forAdvert)}, {"price", price}},
                       {.book = book,
                        .show = show,
                        .others = node("buttons"),
                        .ad = kind == forAdvert ? TM::AD_VIDYLY : "",
                        .watched = [] { tapped(PD::user.isVip ? spared : watched); }});
    }

    void shake(Kind kind, const Result& result) {
        const bool ten = kind == tenTimes;
        block(true);
        AM::playSound("sound/edenPark.mp3");
        AM::playAction(node("tree"), kTree,
                       {.actionName = ten ? "animation_10ci" : "animation_1ci", .autoRemove = false});
        after(ten ? kTenShakes : kOneShake, [this, kind, result] {
            block(false);
            shaking_ = false;
            showGold();
            request();
            rest();
            const bool more =
                adverts() > (kind == forAdvert ? 1 : 0);  // the page's count is that from before this draw
            popups()->add<AwardPanel>(result, kind, more, alive(this, [this](Kind next) { drawLots(next); }));
        });
    }

    Prices prices_;
    std::string day_;  // of the prices
    bool shaking_ = false;
};

Panels::Entry entry("EdenParkPanel", [](const Json& para) { return make<EdenParkPanel>(para); });
}  // namespace
