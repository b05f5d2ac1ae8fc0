/*
 * Keeps the goods of the last shop the server sent and carries out purchases, one at a time. The
 * replies come to handlers, which fill the shared `shop` and then dispatch an event for the
 * screen. A purchase, granted or refused, leads to a new list request, and the arrival of a list
 * allows the next purchase.
 */
#include "src/screens/itemShop/ItemShopService.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/ItemType.h"
#include "src/features/rewards/Award.h"
#include "src/parts/connection/SocketClient.h"

namespace {
using namespace ItemShopService;
constexpr int kAnyOrder = 100;  // order of OnGameConnected; any will do

// Whether a purchase is running. It ends when a list arrives, also after a refusal, or when the game reconnects.
bool buying = false;

void onList(const Json& reply) {
    buying = false;
    // Turns milliseconds into the nearest second: 1499 gives 1, 1500 gives 2, and 0 stays 0, which
    // the panel takes as no refresh.
    shop = {reply["shopType"], (reply["refreshTime"].integer() + 500) / 1000, {}};
    for (const Json& record : reply["commodities"]) shop.commodities.emplace_back(record);
    // Comes last, because the listeners read `shop` and need it complete.
    Events::dispatch(GET_ITEM_SHOP_LIST);
}

void onBought(const Json& reply) {
    AM::showCommonAward2(reply["universalRewards"]["items"]);
    c2sItemShopList(shop.shopType);
}

void onSystemError(const Json& message) {
    if (message["cmdIndex"].integer() == Messages::ITEM_SHOP_BUY) c2sItemShopList(shop.shopType);
}

MainAssist::Service service("ItemShopService", [] {
    shop = {};
    buying = false;
    registerHandlers({{Messages::ITEM_SHOP_LIST, onList},
                      {Messages::ITEM_SHOP_BUY, onBought},
                      {Messages::SYSTEM_ERROR, onSystemError}});
});
MainAssist::OnGameConnected connected(kAnyOrder, [] { buying = false; });
}  // namespace

Commodity::Amount::Amount(const Json& record)
    : itemId(record["itemId"].integer()),
      itemNum(record["itemNum"].integer()),
      debrisNeed(record["debrisNeed"].number(1)) {
    const Json& kind = record["itemType"];
    // The type may come as a number or as a name, which is looked up.
    itemType = kind.isNumber() ? int(kind.integer()) : BD::getItemTypeByString(kind.text());
}

Commodity::Commodity(const Json& record)
    : index(record["index"]),
      uniqueId(record["uniqueId"]),
      discount(record["discount"].integer(100)),
      status(int(record["status"].integer())),
      limited(record["limitType"].integer() > 0),
      left(record["total"].integer() - record["frequency"].integer()) {
    const Json& details = record["itemDetails"];
    // The first entry of itemDetails is preferred; that of items is used when the details are
    // empty.
    item = Amount(details.size() > 0 ? details[0] : record["items"][0]);
    cost = Amount(record["cost"][0]);
    discountCost = Amount(record["discountCost"][0]);
}

namespace ItemShopService {
void c2sItemShopList(const Json& shopType) {
    SocketClient::sendData(
        {.key = Messages::ITEM_SHOP_LIST, .value = {{"shopType", shopType}}, .tip = "获得itemShopList"});
}
void c2sItemShopBuy(const Commodity& commodity) {
    if (buying) return;
    buying = true;
    // The shop type is that of the list received last, not of the tab chosen last, since index and
    // uniqueId come from such a list.
    SocketClient::sendData(
        {.key = Messages::ITEM_SHOP_BUY,
         .value = {{"shopType", shop.shopType}, {"index", commodity.index}, {"uniqueId", commodity.uniqueId}},
         .tip = "购买itemShop",
         .isPayment = true});
}
}  // namespace ItemShopService
