// The time cabin, one of the two shops in the clock tower. It sells a selection of items, which changes each day and at
// each refresh, for diamonds or time coins. Time coins are sold for money.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ClockTower.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
enum Money { diamonds = 1, timeCoins };
enum PageCode { page = 1602700, detail, packs, coinCounter, diamondCounter };
constexpr int kAlwaysOpen = -1;
constexpr double kPreviewScale = 1.6, kItemScale = 1.8, kNarrowWidth = 620, kNarrowDressX = 96, kTextSize = 20;
constexpr Color kTextColor{90, 95, 128};

void track(int page, const std::string& type, const std::string& material = {}) {
    Machine::trackPage(page, type, material);
}

struct Offer {
    explicit Offer(const Json& from)
        : id(from["id"]),
          slot(from["slotId"]),
          item(from["item_id"].integer()),
          num(from["item_num"].integer()),
          price(from["price"].integer()),
          oldPrice(from["price_display"].integer()),
          money(int(from["money_type"].integer())),
          pricePercent(from["discount_display"].number()),
          dressValue(from["dressNum"].integer()),
          tag(from["type_display"].text()),
          bought(from["status"].integer() == 1) {}
    Json id, slot;
    int64_t item, num, price, oldPrice;
    int money;
    double pricePercent;  // of the old price: 80 is a discount of 20 %
    int64_t dressValue;
    std::string tag;
    bool bought;
};

void showPrice(const ByName& button, const Offer& offer) {
    button.setVisible("coin", false);
    button.setVisible("diamond", offer.money == diamonds);
    button.setVisible("time", offer.money == timeCoins);
    button.setText("price", std::to_string(offer.price));
}

// Sells time coins for money. `onBought` gets the number of coins, or 0 if it is unknown whether the player has paid.
class Packs : public BaseGame {
public:
    explicit Packs(std::function<void(int64_t coins)> onBought) : onBought_(std::move(onBought)) {
        setName("TimeIconBuyPanel");
    }
    void onEnter() override {
        load("actCenter/timeIconBuy.csb");
        AM::nodeAction(node("bg"));
        trackVisit(packs);
        for (int slot = 1; node("bg")->find("item" + std::to_string(slot)); ++slot)
            setVisible("item" + std::to_string(slot), false);
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            int slot = 0;
            for (const Json& pack : reply.data()["list"]) show("item" + std::to_string(++slot), pack);
        };
        loadWithRetry(this, [this, onReply] { Machine::requestMsg("time_coins", {}, ifValid(this, onReply)); });
    }

private:
    void show(const std::string& slot, const Json& pack) {
        if (!node("bg")->find(slot)) return;
        setVisible(slot, true);
        setText(slot + "/name", pack["name"].text());
        setText(slot + "/buyBtn/num", "￥" + pack["price"].text());
        onTap(slot + "/buyBtn", [this, pack] { buy(pack); });
    }

    void buy(const Json& pack) {
        const int64_t price = pack["price"].integer();
        track(packs, GPD::TYPE_CLICK, std::to_string(1000 + price));
        PMG::buy(this, Purchase::of(pack),
                 [price, prop = pack["prop"][0], onBought = onBought_](Packs* screen) {
                     onBought(prop["num"].integer());
                     if (!screen) return;
                     track(packs, GPD::TYPE_CLICK, std::to_string(2000 + price));
                     RewardMg::showReward({Json::list({TM::TIME_ACTCOIN, prop["id"], prop["num"]})},
                                          {.frame = RewardMg::grid});
                 },
                 {.onUncertain = [this] { onBought_(0); }});
    }

    std::function<void(int64_t)> onBought_;
};

// The details of an offer before the purchase: a preview and the price. For pieces, also how many the player has.
class Detail : public BaseGame {
public:
    Detail(Offer offer, Json requestParams, std::function<void(Node* button)> buy)
        : offer_(std::move(offer)), requestParams_(std::move(requestParams)), buy_(std::move(buy)) {
        setName("TimeCabinBuyDetailPanel");
    }
    void onEnter() override {
        load("actCenter/timeCabinBuyDetail.csb");
        AM::nodeAction(node("bg"));
        trackVisit(detail);
        const auto icon = AM::getItemIcon(offer_.item);
        const bool isPiece = icon && !icon->suipianIcon.empty();
        setText("bg/plate/title", icon ? AM::plainName(icon->item->itemName) : "");
        setVisible("dress", offer_.dressValue > 0);
        setText("dress/num", std::to_string(offer_.dressValue));
        setVisible("pieces", isPiece);
        if (!isPiece) {  // then the window shows only the preview
            auto window = node("bg");
            window->setSize({kNarrowWidth, window->height()});
            Layouts::refresh(*window);
            for (const char* middle : {"stage", "state"}) node(middle)->setX(kNarrowWidth / 2);
            node("dress")->setX(kNarrowDressX);
        }
        setVisible("stage/caption", isPiece);
        setVisible("state", false);
        setVisible("pieces/progress", false);
        showPrice(ByName(node("btn_buy")), offer_);
        onTap("btn_buy", [this] { buy_(node("btn_buy")); });
        auto onReply = [this, isPiece](const Reply& reply) {
            setVisible("stage", reply.ok());
            setVisible("pieces", isPiece && reply.ok());
            if (!reply.ok()) return TipMg::showTip(reply.message());
            if (isPiece) showPiece(reply.data());
            else showWhole(reply.data());
        };
        loadWithRetry(this, [this, onReply] {
            Machine::requestMsg("time_shop_stock", requestParams_, ifValid(this, onReply), {.forceCallBack = true});
        });
    }

private:
    void showPiece(const Json& stock) {
        const Item* item = GD::items[offer_.item];
        ClockTower::showPreview(node("stage/snake"), item->skin, kPreviewScale);
        if (const auto icon = AM::getItemIcon(offer_.item)) AM::showItemIcon(node<Image>("pieces/icon"), *icon, 0.8);
        setText("pieces/count", "x" + std::to_string(offer_.num));
        auto scroll = node<ScrollView>("pieces/about");
        scroll->removeChildren();
        RichText* about = AM::addRichTextWithXml(scroll, item->itemDes, {.size = kTextSize, .color = kTextColor}, {},
                                                 {.width = scroll->width()});
        if (about) {
            scroll->setInnerSize({scroll->width(), std::max(scroll->height(), about->height())});
            about->setPosition({0, scroll->innerSize().height});
        }
        const double owned = stock["subStock"].number(), needed = stock["debrisNum"].number();
        const bool hasItem = stock["mainStock"].integer() >= 1;
        setVisible("pieces/progress", owned < needed && !hasItem);
        node<Bar>("pieces/progress/bar")->setPercent(AM::percent(owned, needed));
        setText("pieces/progress/text", stock["subStock"].text("0") + "/" + stock["debrisNum"].text("0"));
        setVisible("state", hasItem);
    }
    void showWhole(const Json& stock) {
        ClockTower::showPreview(node("stage/snake"), offer_.item, kPreviewScale);
        const Item* item = GD::items[offer_.item];
        const bool isWearable = item && (item->itemTpye == BD::SKIN_FIGHT || item->itemTpye == BD::SKIN_IN ||
                                         item->itemTpye == BD::PENDANT);
        if (!isWearable) node("stage/snake")->setScale(kItemScale);
        setText("stage/count", isWearable ? "" : "x" + std::to_string(offer_.num));
        setVisible("state", stock["mainStock"].integer() > 0);
    }

    Offer offer_;
    Json requestParams_;
    std::function<void(Node*)> buy_;
};

class TimeCabinPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        track(page, GPD::TYPE_SHOW);
        load("actCenter/timeCabin.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("corner"), {1, 1});
        offers_.build(ClockTower::domeList(extendToBottom("list"), "actCenter/dome.csb"),
                      [this](ListCell& cell, const Offer& offer) { fill(cell, offer); });
        for (const char* button : {"corner/coin", "corner/coin/btn_add"})
            onTap(button, [this] {
                track(coinCounter, GPD::TYPE_CLICK);
                openPacks();
            });
        showDiamonds("corner/diamond", [] { track(diamondCounter, GPD::TYPE_CLICK); });
        onTap("refresh", [this] { refresh(); });
        onTap("btn_rules", [this] { showRules(popups(), "时光小屋", LG::actCenter::cabinRules); });
        setText("time", LG::actCenter::time + period(" - "));
        setVisible("timePanel", false);
        every(1, [this](double) {
            if (nextRefresh_ <= 0 || PD::secondsUntil(nextRefresh_)) return;
            nextRefresh_ = 0;
            request();
        });
        request();
    }
    void onExit() override { ClockTower::unloadPictures(); }
    bool isBlank() override { return !refreshId_.isSet(); }
    void reload() override { request(); }

private:
    Json withActivityId(Json params = Json::object()) const { return params.set("actId", activityId()); }

    void request() {
        Machine::requestMsg("time_shop_index", withActivityId(),
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (!checkReply(reply)) return;
                                        const Json& data = reply.data();
                                        coins_ = data["timeCoins"].integer();
                                        const int64_t days = data["surplusDays"].integer(kAlwaysOpen);
                                        setVisible("timePanel", days != kAlwaysOpen);
                                        setText("timePanel/text", "还剩" + std::to_string(days) + "天");
                                        show(data);
                                        if (data["autoRefreshed"].integer(1) == 0)
                                            nextRefresh_ = PD::deadlineIn(data["autoRefreshSurplys"].integer());
                                    }),
                            {.withAnimi = isBlank(), .forceCallBack = true});
    }

    // Shows the offers. The reply to a refresh has them, too, but not the coins.
    void show(const Json& data) {
        refreshId_ = data["refreshId"];
        refreshesUsed_ = data["refreshNum"].integer();
        price_ = data["refreshNextPrice"].integer();
        setText("remaining/text", "剩余" + std::to_string(data["refreshMax"].integer() - refreshesUsed_) + "次");
        setVisible("refresh/free", price_ == 0);
        setVisible("refresh/paid", price_ > 0);
        setText("refresh/paid/price", std::to_string(price_));
        showCoins();
        std::vector<Offer> offers;
        for (const Json& row : data["list"]) offers.emplace_back(row);
        offers_.show(std::move(offers));
    }
    void showCoins() { setText("corner/coin/count", std::to_string(coins_)); }

    void refresh() {
        if (isBlank()) return request();  // the price isn't loaded yet
        track(page, GPD::TYPE_CLICK, std::to_string(refreshesUsed_ + 1));
        if (AM::isTooExpensive(AM::Money::diamonds, double(price_))) {
            Panels::open("ShopPanel", {}, popups());
            return TipMg::showTip(LG::diamondbuzu);
        }
        auto apply = [price = double(price_)](const Reply& reply) {
            if (reply.ok() && !reply.data().empty() && price > 0) PD::setDiamond(-price, true);
        };
        auto show = [this](const Reply& reply) {
            if (!reply.ok()) TipMg::showTip(reply.message());
            if (reply.unanswered()) request();
            if (!reply.ok() || reply.data().empty()) return;
            ClockTower::turnHourglass(node("glass"), node("refresh"));
            this->show(reply.data());
        };
        Machine::claim(node("refresh"), "refresh_goods", withActivityId({{"price", price_}}),
                       {.apply = apply, .show = show});
    }

    void fill(ListCell& cell, const Offer& offer) {
        ClockTower::showOffer(cell, offer.item, offer.bought);
        cell.setText("num", "x" + std::to_string(offer.num));
        cell.setVisible("buy", !offer.bought);
        showPrice(ByName(cell.node("buy")), offer);
        const bool isDiscounted = offer.oldPrice > 0 && !offer.bought;
        cell.setVisible("buy/before", isDiscounted);
        cell.setText("buy/before", std::to_string(offer.oldPrice));
        cell.setVisible("discount", isDiscounted);
        char text[16];
        std::snprintf(text, sizeof text, "%g", offer.pricePercent / 10);
        cell.setText("discount/off", text + std::string("折"));
        cell.setVisible("tag", !offer.tag.empty() && !offer.bought);
        cell.setText("tag/type", offer.tag);
        cell.onTap("touch", [this, offer] {
            if (!offer.bought) open(offer);
        });
    }

    void open(const Offer& offer) {
        const Json requestParams =
            withActivityId({{"id", offer.id}, {"slotId", offer.slot}, {"refreshId", refreshId_}});
        detail_ = popups()->add<Detail>(offer, requestParams, ifValid(this, [this, offer, requestParams](Node* button) {
                                            buy(offer, requestParams, button);
                                        }));
    }

    void buy(const Offer& offer, const Json& requestParams, Node* button) {
        if (offer.money == timeCoins && offer.price > coins_) return openPacks();
        if (offer.money == diamonds && AM::isTooExpensive(AM::Money::diamonds, double(offer.price))) {
            Panels::open("ShopPanel", {}, popups());
            return;
        }
        auto onGranted = [offer, page = Weak<TimeCabinPanel>(this)](const Json&) {
            track(detail, GPD::TYPE_CLICK, std::to_string(200000 + offer.id.integer()));
            if (offer.money == diamonds) PD::setDiamond(-double(offer.price), true);
            else if (page && page->isValid()) page->addCoins(-offer.price);
        };
        auto closeDetail = ifValid(this, [this] {
            request();
            if (!detail_ || !detail_->isValid()) return;
            track(detail, GPD::TYPE_CLOSE);
            detail_->remove();
        });
        auto onRefused = [this](const Reply& reply) {  // the detail stays open
            if (!reply.unanswered()) request();
            return reply.unanswered();
        };
        claim(button, "time_shop_buy", requestParams,
              {.onGranted = onGranted,
               .onSuccess = [] {},
               .reload = closeDetail,
               .onPopupClosed = closeDetail,
               .onRefused = onRefused});
    }

    void openPacks() {
        popups()->add<Packs>(ifValid(this, [this](int64_t coins) {
            if (coins) addCoins(coins);
            else request();
        }));
    }
    void addCoins(int64_t coins) {
        coins_ += coins;
        showCoins();
    }

    Json refreshId_;
    int64_t coins_ = 0, refreshesUsed_ = 0, price_ = 0;
    int64_t nextRefresh_ = 0;  // server time of the next change of the offers; 0: none
    ListOf<Offer> offers_;
    Weak<Detail> detail_;
};

Panels::Entry entry("TimeCabinPanel", [](const Json& para) { return make<TimeCabinPanel>(para); });
}  // namespace
