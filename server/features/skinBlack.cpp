// The skin night market. It sells packs for money, each with one or several skins.

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/Owned.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
// Turns each row of the pack table into a product of one centre event. Product ids aren't stored
// in the table: the page and the registration both count up from this number in table order, so
// they must walk the same rows in the same way, or a player would buy another pack than the one
// shown. After a purchase, `give` hands out the pack's goods and its skins.
constexpr int kFirstProduct = 511;
const CentreEvent event({.type = 25, .title = "皮肤夜市", .place = 65, .fromDay = 4});

const Json& packs() { return Economy::at("activities.skinBlack"); }

// Returns the skins in a pack. The table has id, count and chance of each: "14,1,100;213,1,100". Empty if the item
// itself is a skin.
std::vector<int> contentsOf(int item) {
    std::vector<int> skins;
    const std::vector<int64_t> numbers = numbersIn(table("items")[std::to_string(item)]["pram"].text());
    // Steps from id to id, past count and chance: the example above gives the numbers at 0 and 3,
    // so 14 and 213.
    for (size_t i = 0; i < numbers.size(); i += 3) skins.push_back(int(numbers[i]));
    return skins;
}

Json page(Call& call) {
    const Json entry = event.entry(call);
    Json shop = Json::list();
    int id = kFirstProduct;
    for (const Json& pack : packs()) {
        const int item = int(pack["item"].integer());
        const Goods goods = goodsIn(pack["goods"].text());
        Json contents = Json::list();  // with the pieces that replace a skin that the player has
        for (int skin : contentsOf(item)) contents.push(itemsOf({.props = {skinOrPieces(call.account, skin)}})[0]);
        shop.push(
            {{"id", id++},
             {"name", itemName(item)},
             {"price", pack["price"]},
             {"gold", goods.gold},
             {"diamonds", goods.diamonds},
             {"skin", int(hasAlready(call.account, item))},
             {"contents", contents},
             {"prop",
              Json::list({{{"id", item}, {"num", 1}, {"dressNum", dressValueOf(item)}, {"debris", kSkinPieces}}})}});
    }
    return ok({{"startTime", entry["startTime"]}, {"endTime", entry["endTime"]}, {"shop", shop}});
}

void give(Call& call, const Json& pack) {
    const int item = int(pack["item"].integer());
    const std::vector<int> skins = contentsOf(item);
    // The item is itself the skin, so it's granted together with the goods in one purchase.
    if (skins.empty()) {
        grantPurchase(call, goodsIn(pack["goods"].text()), item);
        return;
    }
    // The goods are paid once here, and the skins follow with empty goods; otherwise a pack of
    // three skins would pay them three times.
    reward(call.account, call.server.now(), goodsIn(pack["goods"].text()));
    for (int skin : skins) grantPurchase(call, {}, skin);
}

Feature feature("skinBlack", [](Handlers& on) {
    int id = kFirstProduct;
    // `give` keeps a reference to the row in the economy table, not to a copy, so the table must
    // stay in place as long as the product can be bought.
    for (const Json& pack : packs())
        event.addProduct(
            {.id = id++,
             .name = itemName(int(pack["item"].integer())),
             .price = int(pack["price"].integer()),
             .give = [&pack](Call& call) { give(call, pack); },
             .refusalReason = [item = int(pack["item"].integer())](
                                  Call& call) { return hasAlready(call.account, item) ? "已经拥有啦" : ""; }});
    event.link(on, "Skin_black_getActInfo", page);
});
}  // namespace
