// The skin night market: packs with a skin or several, for money.

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/Owned.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int kFirst = 511;
const CentreEvent event({.type = 25, .title = "皮肤夜市", .place = 65, .fromDay = 4});

const Json& packs() { return Economy::at("activities.skinBlack"); }

// What a pack of several holds: "14,1,100;213,1,100".
std::vector<int> contentsOf(int item) {
    std::vector<int> all;
    const std::vector<int64_t> in = numbersIn(table("items")[std::to_string(item)]["pram"].text());
    for (size_t i = 0; i < in.size(); i += 3) all.push_back(int(in[i]));  // id, num, chance
    return all;
}

Json page(Call& call) {
    const Json entry = event.entry(call);
    Json shop = Json::list();
    int id = kFirst;
    for (const Json& pack : packs()) {
        const int item = int(pack["item"].integer());
        const Goods goods = goodsIn(pack["goods"].text());
        Json several = Json::list();  // what is there already says what comes instead
        for (int skin : contentsOf(item)) several.push(itemsOf({.props = {skinOrPieces(call.account, skin)}})[0]);
        shop.push(
            {{"id", id++},
             {"name", itemName(item)},
             {"price", pack["price"]},
             {"gold", goods.gold},
             {"diamonds", goods.diamonds},
             {"skin", int(hasAlready(call.account, item))},
             {"contents", several},
             {"prop",
              Json::list({{{"id", item}, {"num", 1}, {"dressNum", dressValueOf(item)}, {"debris", kSkinPieces}}})}});
    }
    return ok({{"startTime", entry["startTime"]}, {"endTime", entry["endTime"]}, {"shop", shop}});
}

void give(Call& call, const Json& pack) {
    const int item = int(pack["item"].integer());
    const std::vector<int> several = contentsOf(item);
    if (several.empty()) return void(grantPurchase(call, goodsIn(pack["goods"].text()), item));
    reward(call, goodsIn(pack["goods"].text()));
    for (int skin : several) grantPurchase(call, {}, skin);
}

Feature feature("skinBlack", [](Handlers& on) {
    int id = kFirst;
    for (const Json& pack : packs())
        event.sell({.id = id++,
                    .name = itemName(int(pack["item"].integer())),
                    .price = int(pack["price"].integer()),
                    .give = [&pack](Call& call) { give(call, pack); },
                    .refusalReason = [item = int(pack["item"].integer())](
                                         Call& call) { return hasAlready(call.account, item) ? "已经拥有啦" : ""; }});
    event.link(on, "Skin_black_getActInfo", page);
});
}  // namespace
