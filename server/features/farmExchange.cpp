// The farm's exchange, where players buy diamonds and some skins for food value. Diamonds have a daily limit, and each
// skin is sold once.

#include <algorithm>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/Money.h"
#include "server/Owned.h"

namespace {
// Rebuilds the offers for each request from the economy tables and the player's farm record. The
// listing and the purchase read the same offers, so the price and limit that a player sees are the
// ones applied. A purchase looks up its offer by id, checks the limit, takes the payment, records
// the purchase and then grants the goods.
constexpr int kRefused = 2;

struct Offer {
    int id, item;
    int64_t num, price;
    int64_t maxPurchases, bought;  // today for diamonds, ever for skins
};

std::vector<Offer> offers(Call& call) {
    const Json& farm = farmOf(call);
    // The price of a skin is based on what it costs in diamonds elsewhere.
    const int64_t foodValuePerDiamond = Economy::amount("farm.exchange.perWorth"),
                  foodValuePerSkinDiamond = Economy::amount("farm.exchange.perSkinWorth");
    std::vector<Offer> list;
    for (const Json& pack : Economy::at("farm.exchange.diamonds")) {
        const int64_t num = pack["num"].integer();
        // The id is the pack's position, counted from 1, and the day's purchases are stored under
        // it. Reordering the packs in the table would therefore move today's counts to other
        // packs.
        const int id = int(list.size()) + 1;
        list.push_back({id, ItemId::diamonds, num, num * foodValuePerDiamond, pack["aDay"].integer(),
                        farm["today"]["exchanged"][std::to_string(id)].integer()});
    }
    for (const Json& skin : Economy::at("farm.exchange.skins")) {
        const int item = int(skin.integer());
        // A skin uses its item as id, which must not equal a pack's position, because the lookup
        // takes the first match. Owning the skin from elsewhere also makes `bought` 1, which
        // reaches the limit of 1.
        list.push_back({item, item, 1, Economy::ofQuality("price.skin", qualityOf(item)) * foodValuePerSkinDiamond, 1,
                        farm["exchanged"].contains(item) || hasAlready(call.account, item)});
    }
    return list;
}

Json list(Call& call) {
    Json rows = Json::list();
    for (const Offer& offer : offers(call))
        rows.push({{"id", offer.id},
                   {"itemId", offer.item},
                   {"num", offer.num},
                   {"price", offer.price},
                   {"buyNum", offer.maxPurchases},
                   {"bought", offer.bought}});
    return ok({{"list", rows}});
}

Json exchange(Call& call) {
    const std::vector<Offer> list = offers(call);
    const auto offer = std::ranges::find(list, call.params["id"].integer(), &Offer::id);
    if (offer == list.end()) return refused(kRefused, "没有这样好物");
    if (offer->bought >= offer->maxPurchases) return refused(kRefused, "已达上限");
    // Payment is the last check, so no refusal can follow once the food value is taken.
    if (!payFoodValue(call, offer->price)) return refused(kRefused, "美食值不足");
    Json data{{"propId", offer->item}, {"propNum", offer->num}, {"owned", 0}, {"costFoodValue", offer->price}};
    if (offer->item == ItemId::diamonds) {
        // Must write to the same place that `offers` reads, or the daily limit would not apply.
        farmOf(call).ensure("today").ensure("exchanged").addTo(std::to_string(offer->id), 1);
        reward(call.account, call.server.now(), {.diamonds = offer->num});
    } else {
        farmOf(call).ensure("exchanged").push(offer->item);
        giveSkin(call.account, offer->item);
    }
    return ok(data.set("dressInfo", takeDressGain(call)));
}

Feature shop("farmExchange", [](Handlers& on) {
    farmLink(on, "pig_exchange_page", list);
    farmLink(on, "pig_exchange", exchange);
});
}  // namespace
