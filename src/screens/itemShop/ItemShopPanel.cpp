// The shop on the ground floor of the family's house. One tap buys an item.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TextUtils.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabButtonsHelper.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/itemShop/ItemShopService.h"

namespace {
using namespace ItemShopService;
constexpr int kPage = 1630026, kColumns = 4, kGuideText = 10056, kGuideStep = 3;
constexpr double kGuideDelay = 0.5, kRetrySeconds = 30, kCoinScale = 0.34;
constexpr Vec2 kProgressPosition{46, 118};
constexpr int64_t kRefreshDelay = 3;  // seconds after the announced time, when the new goods are surely available
constexpr Color kTextColor{107, 58, 34}, kLamplight{255, 199, 154};
constexpr const char *kGuide = "familyGuide_3_", *kFrame = "item_frame";  // kFrame: a node of AM::updateCommonItem

// Goods take a round trip: a chosen tab sets shopType_ and asks the server, ItemShopService puts
// the reply into the shared `shop` and dispatches GET_ITEM_SHOP_LIST, and show() draws from
// `shop`.
class ItemShopPanel : public BaseGame {
public:
    void onEnter() override {
        // A second shop leaves before it sets either flag, so its onExit() does nothing and the
        // flag of the first shop stays true.
        if (PM.isOpenItemShopPanel) return remove();
        PM.isOpenItemShopPanel = open_ = true;
        load("itemShop/ItemShopPanel.csb");
        AM::playMusicWhileOpen(this, "shop");
        AM::setPos(node("btn_close"), {1, 1});
        trackVisit(kPage);
        AM::setSize(node("list"), 3, {0, 1});  // down to the lower edge
        AM::setPos(node("list"), {0, -0.5});
        goods_.build({.host = node("list"),
                      .layout = "itemShop/ItemShopCell.csb",
                      .columns = kColumns,
                      .fillsWideScreen = true,
                      .gap = {8, 14},
                      .startPadding = 12,
                      .endPadding = 20,
                      .muted = true},
                     [](ListCell& cell, const Commodity& commodity) { showCommodity(cell, commodity); });
        listen(GET_ITEM_SHOP_LIST, [this] { show(); });
        // What the player can afford is worked out while a cell is drawn, so a change in the bag
        // needs a full redraw.
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { show(); });
        // Before the first tab is chosen, shopType_ is empty and there is no shop to ask for.
        listen(FM::CONNECTED, [this] {
            if (shopType_.exists()) requestItems();
        });
        onOutdated([this] { requestItems(); });
        showCoins();
        TabPara tabs{.rootPanel = node("tabs"),
                     .tabCellCsb = "itemShop/ItemShopTab.csb",
                     .cellSize = {196, 74},
                     .scrollEnable = false,
                     .select = {.textColor = kTextColor},
                     .normal = {.textColor = kLamplight}};
        for (const ItemShopTab& tab : SystemService::model.getTabList())
            tabs.cellDataList.push_back({.title = tab.tagName});
        // The index follows cellDataList, which was filled from getTabList() above, so both must
        // keep the same order. shopType_ gets its value through this callback and in no other way.
        tabs.onChangeTab = [this](int index, bool) { choose(SystemService::model.getTabList()[size_t(index)]); };
        if (!tabs.cellDataList.empty()) tabs_ = TabButtonsHelper::createTabButtons(std::move(tabs));
        after(kGuideDelay, [this] { guide(); });
    }
    void onExit() override {
        if (!open_) return;
        PM.isOpenItemShopPanel = false;
        Events::dispatch(FM::CHECK_FAMILY_GUIDE);
    }

private:
    void choose(const ItemShopTab& tab) {
        shopType_ = tab.shopType;
        // A tab without coin types keeps the coin of the tab before it, or the family coin at the
        // start. If a tab has several, the first is the one whose count is shown.
        if (!tab.coinTypes.empty()) coin_ = tab.coinTypes.front();
        requestItems();
    }
    // The shop type is copied into the request, so a later change of tab doesn't alter it. It is
    // also part of the request's name, which thus differs from shop to shop.
    void requestItems() {
        loadWithRetry(
            this, [shop = shopType_] { c2sItemShopList(shop); }, "list#" + shopType_.text());
    }

    void show() {
        goods_.show(shop.commodities, {.withAnimation = true, .jumpTo = 0});
        showCoins();
        auto time = node<Text>("time");
        // The countdown of the former list aims at an old time and would ask for goods at the
        // wrong moment.
        stopCountDown(time);
        // 0 means that the goods have no refresh time: neither a countdown nor a retry is started.
        if (!shop.refreshTime) return;
        // A refreshTime of 1000 counts down to 1003.
        const int64_t refreshAt = shop.refreshTime + kRefreshDelay;
        // show() also runs when the bag changes. Without this, each run after the announced time
        // would add one more retry timer.
        cancel(retryTimer_);
        if (refreshAt > PD::getServerTime_Sec())
            return startCountDown(time, refreshAt, {.callback = [this] { refreshItems(); }});
        time->setText("00:00");
        // The announced time is over, but the list still carries it. Each reply comes back to
        // show(), which sets the next timer, so the shop is asked again about every 30 seconds
        // until a later time arrives.
        retryTimer_ = after(kRetrySeconds, [this] { refreshItems(); });
    }
    void refreshItems() {
        requestItems();
        auto snake = node("snake");  // the shopkeeper looks at the new goods
        snake->run(Act::sequence({Act::moveBy(0.15, {0, 14}), Act::moveBy(0.15, {0, -14})}));
    }

    // Uses coin_, the coin of the chosen tab, and not the cost of a single commodity. A coin
    // without an icon hides the whole group.
    void showCoins() {
        const auto icon = AM::getItemIcon(coin_);
        setVisible("coins", icon.has_value());
        if (!icon) return;
        AM::showItemIcon(node<Image>("coinIcon"), *icon, 0.6);
        setText("coinName", AM::plainName(icon->item->itemName));
        setText("coinCount", std::to_string(BD::GetBackpackCountByItemId(coin_)));
    }

    static void showCommodity(ListCell& cell, const Commodity& commodity) {
        const Commodity::Amount& item = commodity.item;
        // A single item gets an empty number; from 2 on the amount is passed.
        AM::updateCommonItem(cell.node("item"),
                             {.itemId = item.itemId,
                              .num = item.itemNum > 1 ? Json(item.itemNum) : Json(),
                              .afterNum = double(BD::GetBackpackCountByItemId(item.itemId)),
                              .comDebrisNeed = item.debrisNeed,
                              .callback = [id = item.itemId] { AM::awardDetails(MainScene::root(), id); }});
        const auto icon = AM::getItemIcon(item.itemId);
        if (!icon) return;
        // The plate of the niche replaces the item's frame. A fragment's progress is shown inside the niche.
        if (Node* frame = cell.node("item")->find(kFrame)) frame->setVisible(false);
        if (Node* progress = cell.node("item")->find("progressBg")) progress->setPosition(kProgressPosition);
        cell.setText("name", AM::plainName(icon->item->itemName));
        const bool isSkin = item.itemType == BD::SKIN_FIGHT || item.itemType == BD::SKIN_KILL;
        cell.setVisible("kind", isSkin);
        cell.setText("kindText", item.itemType == BD::SKIN_FIGHT ? "皮肤" : "击杀");
        // `left` counts only for limited goods: with total 5 and frequency 5 it is 0 and the
        // commodity is used up, while an unlimited one stays on sale whatever `left` says. The
        // status can end the sale as well.
        const bool usedUp = commodity.limited && commodity.left <= 0,
                   isUnavailable = commodity.status != Commodity::normal || usedUp;
        cell.setVisible("limit", commodity.limited && !isUnavailable);
        cell.setText("limit", "可购" + std::to_string(commodity.left) + "次");
        cell.setText("gotText", isSkin || usedUp ? "售罄" : "已获得");
        cell.setVisible("got", isUnavailable);
        cell.setPicture("niche", isUnavailable ? "familyshop/niche-off" : "familyshop/niche");
        cell.node<Text>("name")->setColor(isUnavailable ? Color{255, 255, 255} : kTextColor);

        const bool isReduced = commodity.discount < 100;
        cell.setVisible("discount", isReduced);
        // discount is in percent, the label in tenths, as is usual in Chinese shops: 70 becomes
        // 7折, which means paying 70% of the price.
        cell.setText("discountText", std::to_string(commodity.discount / 10) + "折");
        cell.setVisible("btn_buy", !isUnavailable);
        cell.node<Button>("btn_buy")->setPicture(isReduced ? "familyshop/price-best" : "familyshop/price");
        cell.setVisible("full", isReduced);
        const auto coin = AM::getItemIcon(commodity.cost.itemId);
        cell.setVisible("coin", coin.has_value());
        if (coin) AM::showItemIcon(cell.node<Image>("coin"), *coin, kCoinScale);
        cell.setText("paid", coin ? TextUtils::getAmountText(double(commodity.discountCost.itemNum)) : "");
        cell.setText("full", TextUtils::getAmountText(double(commodity.cost.itemNum)));
        // The handler keeps its own copy of the commodity, because the next list replaces
        // shop.commodities. The check uses the reduced price and the bag at the time of drawing.
        // If the coin has no icon it passes, and the request is left to the server.
        cell.onTap("btn_buy", [commodity, affordable = !coin || BD::GetBackpackCountByItemId(commodity.cost.itemId) >=
                                                                    commodity.discountCost.itemNum] {
            if (!affordable) return TipMg::showTip("道具不足");
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "100000_" + commodity.index.text());
            c2sItemShopBuy(commodity);
        });
    }

    void guide() {
        if (!FM::Model::hasFirstJoinRewards() || !isFamilyGuideDue(kGuide)) return;
        showFamilyGuide(this,
                        {.key = kGuide,
                         .text = AM::setLanguage(kGuideText),
                         .voice = "family_join_guide3",
                         .ended = [] { FamilyService::finishGuide(kGuideStep); }},
                        {.alphaBg = true});
    }

    ListOf<Commodity> goods_;
    // Stays empty if there are no tabs to show.
    Ref<TabButtons> tabs_;
    // The tab chosen last. Until its list arrives, shop.shopType can still name another shop.
    Json shopType_;
    int64_t coin_ = TM::ID_FAMILY_COIN;
    int retryTimer_ = 0;
    bool open_ = false;  // false: this panel closes at once, because another shop is already open
};

Panels::Entry entry("ItemShopPanel", [](const Json&) { return make<ItemShopPanel>(); });
}  // namespace
