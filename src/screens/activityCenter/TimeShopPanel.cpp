// The time shop, one of the two shops in the clock tower. It sells skins, kill effects and pendants, whole or in
// pieces, for gold or diamonds. Each of these kinds is a separate activity. The player chooses one of the running
// activities with the gears beside the hourglass.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ClockTower.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// The values match the number in a row's "type". A row without one reads as -1, which is neither
// currency, so it gets no coin or diamond icon and cannot be bought.
enum Currency { gold, diamonds };
// Numbers in GPD. kFirstPage is that of timePacks, and those of the next kinds follow.
constexpr int kFirstPage = 1600411, kDetailPage = 1600415;
// kind() turns a type into an index by subtracting the first entry, so the first must be the
// smallest and the types must be consecutive. The texts in enoughPieces follow the same order.
constexpr int kKinds[] = {ActKind::timeSkins, ActKind::timeEffects, ActKind::timePendants};
constexpr double kGearStep = 110, kTurnDegrees = 60, kTurnSeconds = 0.5, kPreviewScale = 1.2, kGoldDrawDelay = 1;

// One row of the server's list, sold whole or in pieces. A row without "sellType" counts as sold
// whole, because the default 1 differs from 0.
struct Offer {
    explicit Offer(const Json& from)
        : gid(from["gid"]),
          id(from["id"].integer()),
          pieceId(from["debris"].integer()),
          owned(from["debrisOwn"].integer()),
          needed(from["unlockNeed"].integer()),
          price(from["price"].integer()),
          currency(int(from["type"].integer(-1))),
          dressValue(from["dressNum"].text("0")),
          soldInPieces(from["sellType"].integer(1) == 0),
          bought(from["status"].integer() == 1) {}
    // The list cell and the title of the details show the piece where pieces are sold, while the
    // preview still uses `id`, the item that they make up.
    int64_t shownItem() const { return soldInPieces ? pieceId : id; }
    // With 50 needed, 50 or more owned is complete and 49 is not. An offer sold whole is never
    // complete in this sense; `bought` marks it instead.
    bool isComplete() const { return soldInPieces && owned >= needed; }
    // Kept as the JSON value it came in, so that buy() sends it back unchanged. refreshDetail()
    // also uses it to find the same offer in a newly loaded list.
    Json gid;
    int64_t id, pieceId, owned, needed, price;
    int currency;
    std::string dressValue;
    bool soldInPieces, bought;
};

// Shows the price of `count` pieces, or that the offer is free.
void showPrice(const ByName& button, const Offer& offer, int64_t count) {
    // A price of zero hides both currency icons and leaves only the word for free.
    button.setVisible("coin", offer.price && offer.currency == gold);
    button.setVisible("diamond", offer.price && offer.currency == diamonds);
    // At 30 each, 5 pieces show 150. List cells pass a count of 1 and so show the price of a
    // single piece.
    button.setText("price", offer.price ? std::to_string(offer.price * count) : LG::actCenter::free);
}

// The details of an offer before the purchase: a preview, the price and, for pieces, how many to buy.
class Detail : public BaseGame {
public:
    // The offer is a copy, so the details stay usable when a reply replaces the records of the
    // list behind them.
    struct Para {
        Offer offer;
        int kind;            // index in kKinds
        bool afterPurchase;  // shows what is left to buy, in place of the details before the purchase
        std::function<void(Node* button, int64_t count)> buy;
    };
    explicit Detail(Para para) : para_(std::move(para)) { setName("TimeShopBuyDetailPanel"); }
    const Offer& offer() const { return para_.offer; }

    // After a purchase this popup replaces one that the player was already looking at, so neither
    // its opening nor its closing is reported as another page view.
    void onEnter() override {
        const Offer& offer = para_.offer;
        if (!para_.afterPurchase) Machine::trackPage(kDetailPage, GPD::TYPE_SHOW);
        load("actCenter/timeShopBuyDetail.csb");
        if (!para_.afterPurchase) AM::nodeAction(node("bg"));
        onTap("btn_close", [this] {
            if (!para_.afterPurchase) Machine::trackPage(kDetailPage, GPD::TYPE_CLOSE);
            close();
        });
        const auto icon = AM::getItemIcon(offer.shownItem());
        setText("bg/plate/title", icon ? AM::plainName(icon->item->itemName) : "");
        setText("dress", offer.dressValue);
        setVisible("pieces", offer.soldInPieces);
        // Without the pieces column the preview and the button would stand off centre, so both
        // move to the middle of the background.
        if (!offer.soldInPieces)
            for (const char* part : {"stage", "btn_buy"}) node(part)->setX(node("bg")->width() / 2);
        ClockTower::showPreview(node("stage/snake"), offer.id, kPreviewScale);
        if (icon) AM::showItemIcon(node<Image>("pieces/icon"), *icon);
        setText("pieces/own", std::to_string(offer.owned) + "/" + std::to_string(offer.needed));
        setVisible("count", offer.soldInPieces);
        count_.build({.minusButton = node("count/less"),
                      .plusButton = node("count/more"),
                      .number = node("count/number"),
                      .changed = [this](int count) { showPrice(ByName(node("btn_buy")), para_.offer, count); }});
        // With 47 of 50 pieces owned, the stepper allows 1 to 3. The inner maximum keeps the range
        // valid when nothing is missing, and an offer sold whole is fixed at 1.
        count_.limit(1, offer.soldInPieces ? int(std::max<int64_t>(1, offer.needed - offer.owned)) : 1);
        count_.set(1);
        // The count is read at the moment of the tap, so the purchase uses what the stepper holds
        // then. The button is passed along for the claim request.
        onTap("btn_buy", [this] { para_.buy(node("btn_buy"), count_.count()); });
    }

private:
    Para para_;
    CountStepper count_;
};

// Each running activity is a Shop with its own cached offers, and `tab_` selects one of them.
// changeTab() shows the cache at once and calls request(), whose reply replaces it. A purchase
// ends in an event that leads back to request(), so the list and the open details are rebuilt from
// the server's numbers.
class TimeShopPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/timeShop.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("corner"), {1, 1});
        // Only activities that are switched on and of one of the three kinds get a gear. If there
        // are none, the page stays without a list and sends no requests.
        for (const Activity& activity : PD::activityData2)
            if (activity.onoff && std::ranges::count(kKinds, activity.actType))
                shops_.push_back(
                    {activity.actType, activity.activity_id, activity.startTime + " - " + activity.endTime});
        // Sorting by type gives the gears a fixed order, whatever the order of the activity data.
        // It must come before the loop below, whose tap handlers keep indices into shops_.
        std::ranges::sort(shops_, {}, &Shop::type);
        for (int kind : kKinds) setVisible(tabName(kind), false);
        // Read before any gear moves, since the loop changes these positions. Running kinds close
        // the gaps: if only the second and third run, they stand at `top` and at `top` - 110.
        const double top = node(tabName(kKinds[0]))->y();
        for (size_t i = 0; i < shops_.size(); ++i) {
            const std::string tab = tabName(shops_[i].type);
            setVisible(tab, true);
            node(tab)->setY(top - double(i) * kGearStep);
            onTap(tab, [this, i] { changeTab(i, true, false); });
        }
        // Must be built before changeTab() at the end, which already shows records in it.
        offers_.build(ClockTower::domeList(extendToBottom("list"), "actCenter/dome.csb"),
                      [this](ListCell& cell, const Offer& offer) { fill(cell, offer); });
        for (const char* button : {"corner/coin", "corner/coin/btn_add"}) onTap(button, [this] { openGoldDraw(); });
        showDiamonds();
        listen(TM::UPDATE_COIN, [this] { showGold(); });
        // Sent by buy() when a purchase is finished. The page was open already, so the new request
        // reports no visit.
        listen(TM::UPDATE_ACTIVE_TIMESHOP_REFRESHLIST, [this] { request(false); });
        showGold();
        // Opens the first gear without the turning animation or a click report, but the visit is
        // still reported once the list arrives.
        if (!shops_.empty()) changeTab(0, false, true);
    }
    void onExit() override { ClockTower::unloadPictures(); }
    // The check for empty shops_ comes first because shops_[tab_] would otherwise read past the
    // end. A page without shops does not count as blank.
    bool isBlank() override { return !shops_.empty() && shops_[tab_].offers.empty(); }
    // A visit is reported only after a good reply, so a reload of a still blank tab reports the
    // one that a failed request left out.
    void reload() override { request(isBlank()); }

private:
    struct Shop {
        int type;
        int64_t activity;
        std::string time;
        std::vector<Offer> offers{};
    };
    // The layout numbers its gears from timePacks, which would be tabItem_1. A type one higher
    // gives tabItem_2.
    static std::string tabName(int kind) { return "tabItem_" + std::to_string(kind - ActKind::timePacks + 1); }
    // A type two above timePacks reports page 1600413, that is 1600411 + 2.
    int analyticsPage() const { return kFirstPage + shops_[tab_].type - ActKind::timePacks; }
    size_t kind() const { return size_t(shops_[tab_].type - kKinds[0]); }

    void showGold() { setText("corner/coin/count", PD::user.coin_str); }

    // `tab_` is set first because analyticsPage(), isBlank() and request() all read it. The offers
    // kept from an earlier visit to the tab appear until the reply comes.
    void changeTab(size_t tab, bool tapped, bool first) {
        tab_ = tab;
        const Shop& shop = shops_[tab];
        for (const Shop& other : shops_) {
            const ByName gear(node(tabName(other.type)));
            gear.setPicture("gear", other.type == shop.type ? "clock/gear-on" : "clock/gear-off");
            gear.setVisible("on", other.type == shop.type);
            gear.setVisible("off", other.type != shop.type);
            // All the gears turn together on a tap, not only the chosen one, as if they were
            // meshed.
            if (tapped) gear.node("gear")->run(Act::ease(Ease::out2, Act::rotateBy(kTurnSeconds, kTurnDegrees)));
        }
        if (tapped) {
            Machine::trackPage(analyticsPage(), GPD::TYPE_CLICK);
            ClockTower::turnHourglass(node("glass"));
        }
        setText("time", LG::actCenter::time + shop.time);
        offers_.show(shop.offers, {.jumpTo = 0});
        showReloadButton(false);
        request(tapped || first);
    }

    // `keepDetail`: the open details keep the number of pieces that the player has chosen.
    void request(bool reportVisit, bool keepDetail = false) {
        if (shops_.empty()) return;
        // `tab` is fixed when the request is sent, since the player may change gears before the
        // reply. A late reply then fills the cache of its own shop but leaves the visible list,
        // the analytics and the details alone.
        auto onReply = [this, tab = tab_, reportVisit, keepDetail](const Reply& reply) {
            if (!checkReply(reply)) return;
            std::vector<Offer>& offers = shops_[tab].offers;
            offers.clear();
            for (const Json& row : reply.data()["list"]) offers.emplace_back(row);
            if (tab != tab_) return;
            offers_.show(offers);
            if (reportVisit) Machine::trackPage(analyticsPage(), GPD::TYPE_SHOW);
            if (!keepDetail) refreshDetail();
        };
        // The loading animation is asked for only while the tab has nothing to show; otherwise the
        // old offers stay visible during the request.
        Machine::requestMsg("activity_store_list", {{"actId", shops_[tab_].activity}}, ifValid(this, onReply),
                            {.withAnimi = isBlank(), .forceCallBack = true});
    }

    // Shows in the open details what is left to buy. If nothing is left, closes them and says so.
    void refreshDetail() {
        if (!isDetailOpen()) return;
        const auto& offers = offers_.records();
        const auto found = std::ranges::find(offers, detail_->offer().gid, &Offer::gid);
        // The offer is no longer in the list, so there are no newer numbers to show and the
        // details stay as they are.
        if (found == offers.end()) return;
        // The old details go before open() points `detail_` at the new ones. `found` lies in the
        // records of the list, so it outlives them.
        detail_->remove();
        if (found->isComplete()) TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
        else open(*found, true);
    }

    void fill(ListCell& cell, const Offer& offer) {
        ClockTower::showOffer(cell, offer.shownItem(), offer.bought);
        cell.setVisible("buy", !offer.bought);
        showPrice(ByName(cell.node("buy")), offer, 1);
        cell.setVisible("buy/free", !offer.price);
        // The handler keeps its own copy of the offer, because the next reply replaces the records
        // that `offer` refers to.
        cell.onTap("touch", [this, offer] {
            if (offer.bought) return;
            if (offer.isComplete()) return TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
            open(offer, false);
        });
    }

    // The details know nothing of the panel; they only get a callback into buy(). It is wrapped in
    // ifValid because the popup lives outside this panel and could call it later.
    void open(const Offer& offer, bool afterPurchase) {
        detail_ = popups()->add<Detail>(
            Detail::Para{offer, int(kind()), afterPurchase,
                         ifValid(this, [this, offer](Node* button, int64_t count) { buy(offer, button, count); })});
    }

    // Checks run from the cheapest to the request: complete, enough gold, enough diamonds, known
    // currency. Analytics tell attempt from success by an offset: offer 37 is reported as 100037
    // on the tap and as 200037 once granted.
    void buy(const Offer& offer, Node* button, int64_t count) {
        Machine::trackPage(kDetailPage, GPD::TYPE_CLICK, std::to_string(100000 + offer.id));
        if (offer.isComplete()) return TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
        const double price = double(offer.price * count);
        if (offer.currency == gold && AM::isTooExpensive(AM::Money::gold, price)) {
            TipMg::showTip(LG::coinbuzu);
            // The delay of one second lets the player read the tip before the details close and
            // the centre is told to go to the gold purchase.
            detail_->after(kGoldDrawDelay, [detail = detail_.get()] {
                detail->remove();
                Events::dispatch(TM::UPDATE_ACTIVECENTER_GOTO_COINCHARGE);
            });
            return;
        }
        if (offer.currency == diamonds && AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, price, detail_.get()))
            return;
        if (offer.currency != gold && offer.currency != diamonds) return;
        // Captures only values and not the panel, so the balance can be updated without it. A free
        // offer is reported but changes no balance.
        auto onGranted = [offer, price](const Json&) {
            Machine::trackPage(kDetailPage, GPD::TYPE_CLICK, std::to_string(200000 + offer.id));
            if (!price) return;
            if (offer.currency == gold) PD::setCoin(-price, true);
            else PD::setDiamond(-price, true);
        };
        // An offer sold whole is finished after one purchase, so its details close here. Those of
        // pieces stay open for refreshDetail(), which decides from the new list whether more can
        // be bought.
        auto refresh = ifValid(this, [this, offer] {
            if (!offer.soldInPieces && isDetailOpen()) detail_->remove();
            Events::dispatch(TM::UPDATE_ACTIVE_TIMESHOP_REFRESHLIST);
        });
        // If the server answers with a refusal, the list may be out of date and is loaded again,
        // while the details keep the chosen count. Without an answer nothing is loaded here.
        auto onRefused = [this](const Reply& reply) {
            if (!reply.unanswered()) request(false, true);
            return reply.unanswered();
        };
        claim(button, "activity_store_buy",
              {{"actId", shops_[tab_].activity}, {"id", offer.id}, {"gid", offer.gid}, {"num", count}},
              {.onGranted = onGranted,
               .onSuccess = [] {},
               .reload = refresh,
               .onPopupClosed = refresh,
               .onRefused = onRefused});
    }

    // The popup can be closed by the player at any time, so `detail_` must pass this test before
    // it is used.
    bool isDetailOpen() const { return detail_ && detail_->isValid(); }

    // Filled once in onEnter() and not resized afterwards; `tab_`, the tap handlers and pending
    // replies rely on its indices.
    std::vector<Shop> shops_;
    size_t tab_ = 0;
    ListOf<Offer> offers_;
    Weak<Detail> detail_;
};

Panels::Entry entry("TimeShopPanel", [](const Json& para) { return make<TimeShopPanel>(para); });
}  // namespace
