// The two shops for family coins. The daily shop changes some of its goods each day. The season's shop always sells the
// same goods, and its purchase limits start again each month.

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/Owned.h"
#include "server/Tables.h"

namespace {
// Lists the goods of two shops and sells them for family coins. Both handlers find the shop with
// `shopOf`, build its goods with `goodsOf` and price them with `priceOf`, so the price shown is
// the one charged. The phone sends back the index and unique id from the list, and `buy` refuses
// if they no longer fit together. Purchases are counted in the account by shop and period. Listing
// the daily shop also stores the day, which clears the red dot.
enum State { onSale = 1, soldOut, alreadyOwned };
constexpr int kDaily = 1, kDot = 100304;  // shop and red dot, as the game numbers them

Period periodOf(int64_t shop) { return shop == kDaily ? Period::day : Period::month; }

// Returns how often the player has bought each of the shop's goods in the current period.
Json& purchasesIn(Call& call, int64_t shop) {
    // A new period replaces the whole record, which drops the old counts; a missing count is read
    // as 0. Keys from `keyOf` contain an "x", so they can't clash with `period`.
    Json& purchases = call.account.ensure("itemShop").ensure(std::to_string(shop));
    const int64_t period = periodAt(periodOf(shop), call.server.now());
    if (purchases["period"].integer() != period) purchases = {{"period", period}};
    return purchases;
}

const Json& shopOf(Call& call) {
    for (const Json& shop : table("families")["shops"])
        if (shop["type"] == call.params["shopType"].integer()) return shop;
    throw Refusal{"没有这个商店"};
}

// Returns today's goods: those that the shop always has, and some that change each day.
Json goodsOf(const Json& shop, int64_t now) {
    Json goods = shop["goods"];
    const int64_t perDay = shop["aDay"].integer(), count = int64_t(shop["inTurn"].size());
    // Moves on by `perDay` places each day and wraps at the end. With 2 a day out of 5, day 10
    // takes places 0 and 1, day 11 takes 2 and 3, and day 12 takes 4 and 0. A shop with `aDay`
    // needs a filled `inTurn`, because its size is the divisor.
    for (int64_t i = 0; i < perDay; ++i) goods.push(shop["inTurn"][int((gameDay(now) * perDay + i) % count)]);
    return goods;
}
// Returns the key under which purchases of these goods are counted.
std::string keyOf(const Json& goods) { return goods["id"].text() + "x" + goods["num"].text("1"); }

Goods contentOf(const Json& goods) { return {.props = {{int(goods["id"].integer()), goods["num"].integer(1)}}}; }
int64_t fullPriceOf(const Json& goods) { return worthOf(contentOf(goods)) * Economy::amount("family.shop"); }
// `discount` is the percentage still to be paid. The result is rounded down: a full price of 125
// at 70 gives 8750 / 100 = 87.
int64_t priceOf(const Json& goods) { return fullPriceOf(goods) * goods["discount"].integer(100) / 100; }
int64_t piecesNeeded(int64_t item) {
    const int64_t skin = table("items")[std::to_string(item)]["skin"].integer();
    return skin ? Skins::piecesNeeded(int(skin)) : 1;
}
bool isOwned(Call& call, const Json& goods) { return !isOfUse(call.account, int(goods["id"].integer())); }

Json list(Call& call) {
    const Json& shop = shopOf(call);
    const int64_t type = shop["type"].integer();
    Json commodities = Json::list();
    for (const Json& goods : goodsOf(shop, call.server.now())) {
        const Json item{{"itemId", goods["id"]},
                        {"itemType", Skins::kindOf(int(goods["id"].integer()))},
                        {"itemNum", goods["num"].integer(1)},
                        {"debrisNeed", piecesNeeded(goods["id"].integer())}};
        auto coins = [](int64_t num) {
            return Json::list({{{"itemId", ItemId::familyCoin}, {"itemType", "FAMILY_ITEM"}, {"itemNum", num}}});
        };
        // `index` starts at 1, and `buy` subtracts 1 again, so both rely on the order that
        // `goodsOf` returns.
        commodities.push({{"index", commodities.size() + 1},
                          {"uniqueId", std::to_string(type) + "_" + keyOf(goods)},
                          {"items", Json::list({item})},
                          {"itemDetails", Json::list({item})},
                          {"cost", coins(fullPriceOf(goods))},
                          {"discountCost", coins(priceOf(goods))},
                          {"discount", goods["discount"].integer(100)},
                          {"status", int(isOwned(call, goods) ? alreadyOwned : onSale)},
                          {"limitType", goods.has("limit") ? 1 : 0},
                          {"total", goods["limit"].integer()},
                          {"frequency", purchasesIn(call, type)[keyOf(goods)].integer()}});
    }
    if (type == kDaily) {
        // Must be stored before the dot is updated, because the dot compares this day with today.
        call.account.ensure("itemShop").set("seen", gameDay(call.server.now()));
        updateFamilyShopDot(call);
    }
    return {{"shopType", type},
            {"refreshTime", periodEnd(periodOf(type), call.server.now())},
            {"commodities", commodities}};
}

Json buy(Call& call) {
    const Json& shop = shopOf(call);
    const Json goods = goodsOf(shop, call.server.now())[call.number("index") - 1];
    // The goods may have changed since the phone got its list, so the index alone isn't enough.
    // Two pieces of item 500 in shop 1 have the id "1_500x2".
    if (!goods.exists() || call.params["uniqueId"].text() != shop["type"].text() + "_" + keyOf(goods))
        throw Refusal{"商品已经换了，再看看吧"};
    Json& purchases = purchasesIn(call, shop["type"].integer());
    const std::string key = keyOf(goods);
    if (isOwned(call, goods) || (goods.has("limit") && purchases[key].integer() >= goods["limit"].integer()))
        throw Refusal{"已达上限"};
    // An empty text means that the coins were taken. Charging comes before the count and the
    // reward, so a refusal leaves both untouched.
    if (std::string why = charge(call.account, {.props = {{ItemId::familyCoin, priceOf(goods)}}}); !why.empty())
        throw Refusal{why};
    purchases.addTo(key, 1);
    const Goods won = contentOf(goods);
    reward(call.account, call.server.now(), won);
    return {{"universalRewards", {{"items", messageItems(won)}}}};
}

Feature shop("itemShop", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("itemShop", Json::object()); });
    on.message(Messages::ITEM_SHOP_LIST, replyWith(list));
    on.message(Messages::ITEM_SHOP_BUY, replyWith(buy));
});
}  // namespace

void updateFamilyShopDot(Call& call) {
    // The dot comes back on a new day, since the stored day then differs from today.
    showDot(call, call.accid, kDot, call.account["itemShop"]["seen"].integer() != gameDay(call.server.now()));
}
