// The time shop in the clock tower: skins, kill effects and pendants, whole or in pieces, for gold or diamonds. Each kind
// is an activity of its own; the gears beside the hourglass change between those that run.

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
enum Currency { gold, diamonds };
constexpr int kFirstPage = 1600411, kDetailPage = 1600415;  // of the first kind that may run, the packs; of the detail
constexpr int kKinds[] = {ActKind::timeSkins, ActKind::timeEffects, ActKind::timePendants};
constexpr double kGear = 110, kTurnDegrees = 60, kTurnSeconds = 0.5, kPreviewScale = 1.2, kGoldDrawDelay = 1;

struct Offer {
    explicit Offer(const Json& from)
        : gid(from["gid"]),
          id(from["id"].integer()),
          pieceId(from["debris"].integer()),
          own(from["debrisOwn"].integer()),
          need(from["unlockNeed"].integer()),
          price(from["price"].integer()),
          currency(int(from["type"].integer(-1))),
          dress(from["dressNum"].text("0")),
          soldInPieces(from["sellType"].integer(1) == 0),
          bought(from["status"].integer() == 1) {}
    int64_t shownItem() const { return soldInPieces ? pieceId : id; }
    bool complete() const { return soldInPieces && own >= need; }
    Json gid;
    int64_t id, pieceId, own, need, price;
    int currency;
    std::string dress;
    bool soldInPieces, bought;
};

// A price as everything here shows it: the currency and the number, or that it costs nothing.
void showPrice(const ByName& button, const Offer& ware, int64_t count) {
    button.setVisible("coin", ware.price && ware.currency == gold);
    button.setVisible("diamond", ware.price && ware.currency == diamonds);
    button.setText("price", ware.price ? std::to_string(ware.price * count) : LG::actCenter::free);
}

class Detail : public BaseGame {
public:
    struct Para {
        Offer offer;
        int kind;            // of kKinds
        bool afterPurchase;  // after a purchase: the same screen with what is left to buy
        std::function<void(Node* button, int64_t count)> buy;
    };
    explicit Detail(Para para) : para_(std::move(para)) { setName("TimeShopBuyDetailPanel"); }
    const Offer& offer() const { return para_.offer; }

    void onEnter() override {
        const Offer& ware = para_.offer;
        if (!para_.afterPurchase) Machine::trackPage(kDetailPage, GPD::TYPE_SHOW);
        load("actCenter/timeShopBuyDetail.csb");
        if (!para_.afterPurchase) AM::nodeAction(node("bg"));
        onTap("btn_close", [this] {
            if (!para_.afterPurchase) Machine::trackPage(kDetailPage, GPD::TYPE_CLOSE);
            close();
        });
        const auto icon = AM::getItemIcon(ware.shownItem());
        setText("bg/plate/title", icon ? AM::plainName(icon->item->itemName) : "");
        setText("dress", ware.dress);
        setVisible("pieces", ware.soldInPieces);
        if (!ware.soldInPieces)
            for (const char* part : {"stage", "btn_buy"}) node(part)->setX(node("bg")->width() / 2);
        ClockTower::showPreview(node("stage/snake"), ware.id, kPreviewScale);
        if (icon) AM::showItemIcon(node<Image>("pieces/icon"), *icon);
        setText("pieces/own", std::to_string(ware.own) + "/" + std::to_string(ware.need));
        setVisible("count", ware.soldInPieces);
        count_.build({.minusButton = node("count/less"),
                      .plusButton = node("count/more"),
                      .number = node("count/number"),
                      .changed = [this](int count) { showPrice(ByName(node("btn_buy")), para_.offer, count); }});
        count_.limit(1, ware.soldInPieces ? int(std::max<int64_t>(1, ware.need - ware.own)) : 1);
        count_.set(1);
        onTap("btn_buy", [this] { para_.buy(node("btn_buy"), count_.count()); });
    }

private:
    Para para_;
    CountStepper count_;
};

class TimeShopPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/timeShop.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("corner"), {1, 1});
        for (const Activity& activity : PD::activityData2)
            if (activity.onoff && std::ranges::count(kKinds, activity.actType))
                shops_.push_back(
                    {activity.actType, activity.activity_id, activity.startTime + " - " + activity.endTime});
        std::ranges::sort(shops_, {}, &Shop::type);
        for (int kind : kKinds) setVisible(nameOf(kind), false);
        const double top = node(nameOf(kKinds[0]))->y();
        for (size_t i = 0; i < shops_.size(); ++i) {
            const std::string tab = nameOf(shops_[i].type);
            setVisible(tab, true);
            node(tab)->setY(top - double(i) * kGear);
            onTap(tab, [this, i] { changeTab(i, true, false); });
        }
        offers_.build(ClockTower::domeList(extendToBottom("list"), "actCenter/dome.csb"),
                      [this](ListCell& cell, const Offer& ware) { fill(cell, ware); });
        for (const char* way : {"corner/coin", "corner/coin/btn_add"}) onTap(way, [this] { openGoldDraw(); });
        showDiamonds();
        listen(TM::UPDATE_COIN, [this] { showGold(); });
        listen(TM::UPDATE_ACTIVE_TIMESHOP_REFRESHLIST, [this] { request(false); });
        showGold();
        if (!shops_.empty()) changeTab(0, false, true);
    }
    void onExit() override { ClockTower::unloadPictures(); }
    bool isBlank() override { return !shops_.empty() && shops_[tab_].offers.empty(); }
    void reload() override { request(isBlank()); }

private:
    struct Shop {
        int type;
        int64_t activity;
        std::string time;
        std::vector<Offer> offers{};
    };
    static std::string nameOf(int kind) { return "tabItem_" + std::to_string(kind - ActKind::timePacks + 1); }
    int dots() const { return kFirstPage + shops_[tab_].type - ActKind::timePacks; }
    size_t kind() const { return size_t(shops_[tab_].type - kKinds[0]); }

    void showGold() { setText("corner/coin/count", PD::user.coin_str); }

    void changeTab(size_t tab, bool tapped, bool first) {
        tab_ = tab;
        const Shop& shop = shops_[tab];
        for (const Shop& each : shops_) {
            const ByName gear(node(nameOf(each.type)));
            gear.setPicture("gear", each.type == shop.type ? "clock/gear-on" : "clock/gear-off");
            gear.setVisible("on", each.type == shop.type);
            gear.setVisible("off", each.type != shop.type);
            if (tapped) gear.node("gear")->run(Act::ease(Ease::out2, Act::rotateBy(kTurnSeconds, kTurnDegrees)));
        }
        if (tapped) {
            Machine::trackPage(dots(), GPD::TYPE_CLICK);
            ClockTower::turnHourglass(node("glass"));
        }
        setText("time", LG::actCenter::time + shop.time);
        offers_.show(shop.offers, {.jumpTo = 0});
        showReloadButton(false);
        request(tapped || first);
    }

    // `looksOn`: the open detail stays as it is, with what was chosen there.
    void request(bool tells, bool looksOn = false) {
        if (shops_.empty()) return;
        auto answered = [this, tab = tab_, tells, looksOn](const Reply& reply) {
            if (!checkReply(reply)) return;
            std::vector<Offer>& wares = shops_[tab].offers;
            wares.clear();
            for (const Json& row : reply.data()["list"]) wares.emplace_back(row);
            if (tab != tab_) return;
            offers_.show(wares);
            if (tells) Machine::trackPage(dots(), GPD::TYPE_SHOW);
            if (!looksOn) refreshDetail();
        };
        Machine::requestMsg("activity_store_list", {{"actId", shops_[tab_].activity}}, ifValid(this, answered),
                            {.withAnimi = isBlank(), .forceCallBack = true});
    }

    // The open detail goes on with what is left to buy.
    void refreshDetail() {
        if (!isDetailOpen()) return;
        const auto& wares = offers_.records();
        const auto found = std::ranges::find(wares, detail_->offer().gid, &Offer::gid);
        if (found == wares.end()) return;
        detail_->remove();
        if (found->complete()) TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
        else open(*found, true);
    }

    void fill(ListCell& cell, const Offer& ware) {
        ClockTower::showOffer(cell, ware.shownItem(), ware.bought);
        cell.setVisible("buy", !ware.bought);
        showPrice(ByName(cell.node("buy")), ware, 1);
        cell.setVisible("buy/free", !ware.price);
        cell.onTap("touch", [this, ware] {
            if (ware.bought) return;
            if (ware.complete()) return TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
            open(ware, false);
        });
    }

    void open(const Offer& ware, bool again) {
        detail_ = popups()->add<Detail>(
            Detail::Para{ware, int(kind()), again,
                         ifValid(this, [this, ware](Node* button, int64_t count) { buy(ware, button, count); })});
    }

    void buy(const Offer& ware, Node* button, int64_t count) {
        Machine::trackPage(kDetailPage, GPD::TYPE_CLICK, std::to_string(100000 + ware.id));
        if (ware.complete()) return TipMg::showTip(LG::actCenter::enoughPieces[kind()]);
        const double price = double(ware.price * count);
        if (ware.currency == gold && AM::isTooExpensive(AM::Money::gold, price)) {
            TipMg::showTip(LG::coinbuzu);
            return void(detail_->after(kGoldDrawDelay, [detail = detail_.get()] {
                detail->remove();
                Events::dispatch(TM::UPDATE_ACTIVECENTER_GOTO_COINCHARGE);
            }));
        }
        if (ware.currency == diamonds && AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, price, detail_.get()))
            return;
        if (ware.currency != gold && ware.currency != diamonds) return;
        auto booked = [ware, price](const Json&) {
            Machine::trackPage(kDetailPage, GPD::TYPE_CLICK, std::to_string(200000 + ware.id));
            if (price) ware.currency == gold ? PD::setCoin(-price, true) : PD::setDiamond(-price, true);
        };
        auto goOn = ifValid(this, [this, ware] {
            if (!ware.soldInPieces && isDetailOpen()) detail_->remove();
            Events::dispatch(TM::UPDATE_ACTIVE_TIMESHOP_REFRESHLIST);
        });
        auto refused = [this](const Reply& reply) {
            if (!reply.unanswered()) request(false, true);
            return reply.unanswered();
        };
        claim(button, "activity_store_buy",
              {{"actId", shops_[tab_].activity}, {"id", ware.id}, {"gid", ware.gid}, {"num", count}},
              {.onGranted = booked, .onSuccess = [] {}, .reload = goOn, .onPopupClosed = goOn, .onRefused = refused});
    }

    bool isDetailOpen() const { return detail_ && detail_->isValid(); }  // at a ware, close up

    std::vector<Shop> shops_;
    size_t tab_ = 0;
    ListOf<Offer> offers_;
    Weak<Detail> detail_;
};

Panels::Entry entry("TimeShopPanel", [](const Json& para) { return make<TimeShopPanel>(para); });
}  // namespace
