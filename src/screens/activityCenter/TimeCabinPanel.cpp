// The time cabin, the clock tower's other shop: wares are dealt afresh each day and at each refresh, for diamonds or time
// coins, which are bought in packs.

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
// Runs a shop whose wares the server deals and redeals, and sells packs of the time coins that
// some wares cost. The cabin panel holds the state: the coins, the price of the next refresh and
// the id of the current deal. A tap on a ware opens a detail popup, which asks for the player's
// stock and hands its buy button back to the cabin; the purchase itself is checked, sent and
// booked there. The pack popup likewise only reports how many coins came. Replies from the server
// overwrite the local counts, so in doubt the cabin simply requests the shop again.
enum Money { diamonds = 1, timeCoins };
// The codes run on from 1602700, so the detail is 1602701 and the diamond counter 1602704. A new
// name in the middle would shift the ones after it in the tracking.
enum PageCode { page = 1602700, detail, packs, coinCounter, diamondCounter };
constexpr int kAlwaysOpen = -1;
// The second scale is for items that can't be worn. The next two are the popup's width, and the
// place of the dress value, when the part about the pieces is missing.
constexpr double kPreviewScale = 1.6, kItemScale = 1.8, kAlone = 620, kDressAlone = 96, kTextSize = 20;
constexpr Color kTextColor{90, 95, 128};

void track(int page, const std::string& what, const std::string& material = {}) {
    Machine::trackPage(page, what, material);
}

// One ware of the current deal. The id and the slot stay as the server sent them, because they go
// back in the requests for stock and purchase.
struct Offer {
    explicit Offer(const Json& from)
        : id(from["id"]),
          slot(from["slotId"]),
          item(from["item_id"].integer()),
          num(from["item_num"].integer()),
          price(from["price"].integer()),
          before(from["price_display"].integer()),
          money(int(from["money_type"].integer())),
          pricePercent(from["discount_display"].number()),
          dress(from["dressNum"].integer()),
          tag(from["type_display"].text()),
          bought(from["status"].integer() == 1) {}
    Json id, slot;
    // The earlier price is for display only; 0 means that there is none to cross out.
    int64_t item, num, price, before;
    int money;
    double pricePercent;  // what is left of the price, in hundredths
    int64_t dress;
    std::string tag;
    bool bought;
};

// Serves both the buy button in the list and the one in the detail. It sets each currency icon, so
// a cell filled again keeps no icon from its last ware.
void showPrice(const ByName& button, const Offer& ware) {
    button.setVisible("coin", false);
    button.setVisible("diamond", ware.money == diamonds);
    button.setVisible("time", ware.money == timeCoins);
    button.setText("price", std::to_string(ware.price));
}

// What time coins cost. `bought` hears how many came; 0: nobody knows.
class Packs : public BaseGame {
public:
    // The callback is the popup's only link to the cabin, which decides what to do with the coins.
    explicit Packs(std::function<void(int64_t coins)> bought) : bought_(std::move(bought)) {
        setName("TimeIconBuyPanel");
    }
    void onEnter() override {
        load("actCenter/timeIconBuy.csb");
        AM::nodeAction(node("bg"));
        trackVisit(packs);
        // Hides the slots of the layout until packs arrive. The count stops at the first missing
        // name, so the slots must be numbered from 1 without a gap.
        for (int slot = 1; node("bg")->find("item" + std::to_string(slot)); ++slot)
            setVisible("item" + std::to_string(slot), false);
        auto answered = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            int slot = 0;
            for (const Json& pack : reply.data()["list"]) show("item" + std::to_string(++slot), pack);
        };
        loadWithRetry(this, [this, answered] { Machine::requestMsg("time_coins", {}, ifValid(this, answered)); });
    }

private:
    void show(const std::string& slot, const Json& pack) {
        // The server may send more packs than the layout has slots; the extra ones are skipped.
        if (!node("bg")->find(slot)) return;
        setVisible(slot, true);
        setText(slot + "/name", pack["name"].text());
        setText(slot + "/buyBtn/num", "￥" + pack["price"].text());
        // The pack is copied into the handler, as the reply that it came from is gone when the
        // player taps.
        onTap(slot + "/buyBtn", [this, pack] {
            const int64_t price = pack["price"].integer();
            // Taps and purchases are told apart by their offset: a pack for 30 reports 1030 when
            // tapped and 2030 when paid.
            track(packs, GPD::TYPE_CLICK, std::to_string(1000 + price));
            // The callback to the cabin is copied too, so the coins are reported even if the popup
            // was closed during the payment. Only the tracking and the reward window depend on the
            // popup being there.
            PMG::buy(this, Purchase::of(pack),
                     [price, prop = pack["prop"][0], bought = bought_](Packs* here) {
                         bought(prop["num"].integer());
                         if (!here) return;
                         track(packs, GPD::TYPE_CLICK, std::to_string(2000 + price));
                         RewardMg::showReward({Json::list({TM::TIME_ACTCOIN, prop["id"], prop["num"]})},
                                              {.frame = RewardMg::grid});
                     },
                     {.onUncertain = [this] { bought_(0); }});
        });
    }
    std::function<void(int64_t)> bought_;
};

// A ware close up: what its pieces make, how many the player has, and the price.
class Detail : public BaseGame {
public:
    // The parameters are the same ones that the purchase will send, so the stock shown and the
    // ware bought belong to the same deal.
    Detail(Offer ware, Json asked, std::function<void(Node* button)> buy)
        : offer_(std::move(ware)), requestParams_(std::move(asked)), buy_(std::move(buy)) {
        setName("TimeCabinBuyDetailPanel");
    }
    void onEnter() override {
        load("actCenter/timeCabinBuyDetail.csb");
        AM::nodeAction(node("bg"));
        trackVisit(detail);
        const auto icon = AM::getItemIcon(offer_.item);
        // An item with an icon for pieces is a piece of something bigger. That decides which half
        // of the popup is used and which method shows the stock.
        const bool piece = icon && !icon->suipianIcon.empty();
        setText("bg/plate/title", icon ? AM::plainName(icon->item->itemName) : "");
        setVisible("dress", offer_.dress > 0);
        setText("dress/num", std::to_string(offer_.dress));
        setVisible("pieces", piece);
        // The window shrinks to 620 and the stage moves to its middle at 310. The positions are
        // set after the layout is refreshed, so that they have the last word.
        if (!piece) {  // the stage is alone
            auto window = node("bg");
            window->setSize({kAlone, window->height()});
            Layouts::refresh(*window);
            for (const char* middle : {"stage", "state"}) node(middle)->setX(kAlone / 2);
            node("dress")->setX(kDressAlone);
        }
        setVisible("stage/caption", piece);
        // Whether the player already has the item is known only from the stock reply, so this
        // stays hidden until then.
        setVisible("state", false);
        setVisible("pieces/progress", false);
        showPrice(ByName(node("btn_buy")), offer_);
        // The button goes along because the cabin makes the claim with it.
        onTap("btn_buy", [this] { buy_(node("btn_buy")); });
        auto answered = [this, piece](const Reply& reply) {
            // Without the stock there is no preview to show, so the stage and the pieces are
            // hidden and a tip gives the reason.
            setVisible("stage", reply.ok());
            setVisible("pieces", piece && reply.ok());
            if (!reply.ok()) return TipMg::showTip(reply.message());
            piece ? showPiece(reply.data()) : showWhole(reply.data());
        };
        loadWithRetry(this, [this, answered] {
            Machine::requestMsg("time_shop_stock", requestParams_, ifValid(this, answered), {.forceCallBack = true});
        });
    }

private:
    void showPiece(const Json& stock) {
        const Item* item = GD::items[offer_.item];
        // Previews the skin that the pieces make, not the piece itself.
        ClockTower::showPreview(node("stage/snake"), item->skin, kPreviewScale);
        if (const auto icon = AM::getItemIcon(offer_.item)) AM::showItemIcon(node<Image>("pieces/icon"), *icon, 0.8);
        setText("pieces/count", "x" + std::to_string(offer_.num));
        auto text = node<ScrollView>("pieces/about");
        text->removeChildren();
        RichText* about = AM::addRichTextWithXml(text, item->itemDes, {.size = kTextSize, .color = kTextColor}, {},
                                                 {.width = text->width()});
        if (about) {
            // The inner area is never smaller than the view, and the text hangs from its top edge.
            // In a view 120 high, a text of 90 starts at 120, and one of 200 stretches the area to
            // 200 and scrolls.
            text->setInnerSize({text->width(), std::max(text->height(), about->height())});
            about->setPosition({0, text->innerSize().height});
        }
        // With 15 of 40 pieces the bar is shown with "15/40". It disappears once there are enough
        // pieces or the player has the whole item, which the state label then tells.
        const double own = stock["subStock"].number(), need = stock["debrisNum"].number();
        const bool has = stock["mainStock"].integer() >= 1;
        setVisible("pieces/progress", own < need && !has);
        node<Bar>("pieces/progress/bar")->setPercent(AM::percent(own, need));
        setText("pieces/progress/text", stock["subStock"].text("0") + "/" + stock["debrisNum"].text("0"));
        setVisible("state", has);
    }
    void showWhole(const Json& stock) {
        ClockTower::showPreview(node("stage/snake"), offer_.item, kPreviewScale);
        const Item* item = GD::items[offer_.item];
        // Skins and pendants are previewed as worn and have no count. Anything else, including an
        // item that the table lacks, is an object with its own scale and a count such as "x5".
        const bool worn = item && (item->itemTpye == BD::SKIN_FIGHT || item->itemTpye == BD::SKIN_IN ||
                                   item->itemTpye == BD::PENDANT);
        // Comes after the preview, which was given the scale for worn items.
        if (!worn) node("stage/snake")->setScale(kItemScale);
        setText("stage/count", worn ? "" : "x" + std::to_string(offer_.num));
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
        // The list must exist before the first request, whose reply fills it.
        offers_.build(ClockTower::domeList(extendToBottom("list"), "actCenter/dome.csb"),
                      [this](ListCell& cell, const Offer& ware) { fill(cell, ware); });
        // The counter and its plus button do the same, so a tap on either opens the packs.
        for (const char* way : {"corner/coin", "corner/coin/btn_add"})
            onTap(way, [this] {
                track(coinCounter, GPD::TYPE_CLICK);
                openPacks();
            });
        showDiamonds("corner/diamond", [] { track(diamondCounter, GPD::TYPE_CLICK); });
        onTap("refresh", [this] { refresh(); });
        onTap("btn_rules", [this] { showRules(popups(), "时光小屋", LG::actCenter::cabinRules); });
        setText("time", LG::actCenter::time + period(" - "));
        setVisible("timePanel", false);
        // Looks each second whether the time of the next deal has come. The deadline is cleared
        // before the request, so one deadline causes one request and not one each second until the
        // reply.
        every(1, [this](double) {
            if (next_ > 0 && !PD::secondsUntil(next_)) next_ = 0, request();
        });
        request();
    }
    void onExit() override { ClockTower::unloadPictures(); }
    // The id of the deal comes with the first good reply, so an unset one means that nothing has
    // been shown yet.
    bool isBlank() override { return !refreshId_.isSet(); }
    void reload() override { request(); }

private:
    // Adds the activity's id to the parameters of a request, or makes an object with nothing else
    // in it.
    Json withActivityId(Json more = Json::object()) const { return more.set("actId", activityId()); }

    void request() {
        Machine::requestMsg("time_shop_index", withActivityId(),
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (!checkReply(reply)) return;
                                        const Json& data = reply.data();
                                        coins_ = data["timeCoins"].integer();
                                        // If the server sends no number of days, the cabin counts
                                        // as always open and the label stays hidden.
                                        const int64_t days = data["surplusDays"].integer(kAlwaysOpen);
                                        setVisible("timePanel", days != kAlwaysOpen);
                                        setText("timePanel/text", "还剩" + std::to_string(days) + "天");
                                        show(data);
                                        // A missing field counts as 1, so the countdown starts
                                        // only if the server sends an explicit 0 along with the
                                        // seconds left.
                                        if (data["autoRefreshed"].integer(1) == 0)
                                            next_ = PD::deadlineIn(data["autoRefreshSurplys"].integer());
                                    }),
                            {.withAnimi = isBlank(), .forceCallBack = true});
    }

    // Also after a refresh, which says nothing of the coins.
    void show(const Json& data) {
        // Names the deal that these wares belong to. open() sends it along, so the server can tell
        // which deal the player was looking at.
        refreshId_ = data["refreshId"];
        refreshesUsed_ = data["refreshNum"].integer();
        price_ = data["refreshNextPrice"].integer();
        // With 5 refreshes allowed and 2 used, 3 are left.
        setText("remaining/text", "剩余" + std::to_string(data["refreshMax"].integer() - refreshesUsed_) + "次");
        setVisible("refresh/free", price_ == 0);
        setVisible("refresh/paid", price_ > 0);
        setText("refresh/paid/price", std::to_string(price_));
        showCoins();
        std::vector<Offer> wares;
        for (const Json& row : data["list"]) wares.emplace_back(row);
        offers_.show(std::move(wares));
    }
    void showCoins() { setText("corner/coin/count", std::to_string(coins_)); }

    void refresh() {
        if (isBlank()) return request();  // it has no price yet
        // Reports which refresh this is, counted from 1: after two used ones, the tap sends "3".
        track(page, GPD::TYPE_CLICK, std::to_string(refreshesUsed_ + 1));
        // Checked before the request, so a player who is short of diamonds lands in the shop
        // without a refusal from the server.
        if (AM::isTooExpensive(AM::Money::diamonds, double(price_))) {
            Panels::open("ShopPanel", {}, popups());
            return TipMg::showTip(LG::diamondbuzu);
        }
        // Keeps the price of this refresh by value, because show() replaces price_ with the next
        // one. It doesn't use the panel, and it charges nothing for a free refresh or a reply
        // without data.
        auto book = [price = double(price_)](const Reply& reply) {
            if (reply.ok() && !reply.data().empty() && price > 0) PD::setDiamond(-price, true);
        };
        auto show = [this](const Reply& reply) {
            if (!reply.ok()) TipMg::showTip(reply.message());
            // With no answer it is unknown whether the refresh took place, so the shop is loaded
            // again to find out.
            if (reply.unanswered()) request();
            if (!reply.ok() || reply.data().empty()) return;
            ClockTower::turnHourglass(node("glass"), node("refresh"));
            // The local function hides the method of the same name, hence the explicit call
            // through this.
            this->show(reply.data());
        };
        // The price that the player saw goes along with the request.
        Machine::claim(node("refresh"), "refresh_goods", withActivityId({{"price", price_}}),
                       {.apply = book, .show = show});
    }

    void fill(ListCell& cell, const Offer& ware) {
        ClockTower::showOffer(cell, ware.item, ware.bought);
        cell.setText("num", "x" + std::to_string(ware.num));
        cell.setVisible("buy", !ware.bought);
        showPrice(ByName(cell.node("buy")), ware);
        // The old price and the discount need an earlier price, and a sold ware drops both.
        const bool cheaper = ware.before > 0 && !ware.bought;
        cell.setVisible("buy/before", cheaper);
        cell.setText("buy/before", std::to_string(ware.before));
        cell.setVisible("discount", cheaper);
        char text[16];
        // The label counts in tenths of the price: 75 becomes "7.5折" and 80 becomes "8折", as %g
        // leaves out the trailing zero.
        std::snprintf(text, sizeof text, "%g", ware.pricePercent / 10);
        cell.setText("discount/off", text + std::string("折"));
        cell.setVisible("tag", !ware.tag.empty() && !ware.bought);
        cell.setText("tag/type", ware.tag);
        // Keeps a copy of the ware, since the list may be dealt anew before the tap. A sold one
        // doesn't open.
        cell.onTap("touch", [this, ware] {
            if (!ware.bought) open(ware);
        });
    }

    void open(const Offer& ware) {
        // Fixed when the detail opens, so the stock request and the purchase name the same deal
        // even if refreshId_ changes in the meantime.
        const Json asked = withActivityId({{"id", ware.id}, {"slotId", ware.slot}, {"refreshId", refreshId_}});
        detail_ = popups()->add<Detail>(ware, asked,
                                        ifValid(this, [this, ware, asked](Node* button) { buy(ware, asked, button); }));
    }

    void buy(const Offer& ware, const Json& asked, Node* button) {
        // Either shortage ends the purchase before a request is sent: missing time coins lead to
        // the packs, missing diamonds to the shop.
        if (ware.money == timeCoins && ware.price > coins_) return openPacks();
        if (ware.money == diamonds && AM::isTooExpensive(AM::Money::diamonds, double(ware.price)))
            return void(Panels::open("ShopPanel", {}, popups()));
        // Diamonds belong to the player's data and are booked in any case. The time coins are
        // counted in this panel, so they are taken off only if it still exists; otherwise the next
        // visit loads them anyway.
        auto booked = [ware, page = Weak<TimeCabinPanel>(this)](const Json&) {
            // Purchases are reported as 200000 plus the ware's id, so ware 45 gives 200045.
            track(detail, GPD::TYPE_CLICK, std::to_string(200000 + ware.id.integer()));
            if (ware.money == diamonds) PD::setDiamond(-double(ware.price), true);
            else if (page && page->isValid()) page->addCoins(-ware.price);
        };
        // Loads the wares again and closes the detail. It is passed on for two events of the
        // claim, and the player may have closed the popup too, so it first checks that the detail
        // is still there.
        auto goOn = ifValid(this, [this] {
            request();
            if (!detail_ || !detail_->isValid()) return;
            track(detail, GPD::TYPE_CLOSE);
            detail_->remove();
        });
        auto refused = [this](const Reply& reply) {  // then the detail stays
            // A refusal that the server did send may mean that the ware or the deal has changed,
            // so the shop is loaded again. The result tells the claim whether the request went
            // unanswered.
            if (!reply.unanswered()) request();
            return reply.unanswered();
        };
        claim(button, "time_shop_buy", asked,
              {.onGranted = booked, .onSuccess = [] {}, .reload = goOn, .onPopupClosed = goOn, .onRefused = refused});
    }

    void openPacks() {
        // A number of coins is added at once. 0 stands for an uncertain payment, where the server
        // has to be asked for the balance.
        popups()->add<Packs>(ifValid(this, [this](int64_t coins) { coins ? addCoins(coins) : request(); }));
    }
    // A local correction, also used with negative amounts for purchases. The next full reply
    // replaces it with the server's count.
    void addCoins(int64_t coins) {
        coins_ += coins;
        showCoins();
    }

    Json refreshId_;
    // The price is that of the next refresh, and 0 makes it free. Until the first reply it is 0 as
    // well, which is why refresh() tests isBlank() first.
    int64_t coins_ = 0, refreshesUsed_ = 0, price_ = 0;
    int64_t next_ = 0;  // when the server deals new wares by itself; 0: it doesn't
    ListOf<Offer> offers_;
    // A weak reference, as the popup layer holds the detail and the player can close it at any
    // time.
    Weak<Detail> detail_;
};

Panels::Entry entry("TimeCabinPanel", [](const Json& para) { return make<TimeCabinPanel>(para); });
}  // namespace
