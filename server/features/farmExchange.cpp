// What food value buys: diamonds, so many a day, and each of the skins that look like something to eat, to who lacks it.

#include <algorithm>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/Money.h"
#include "server/Owned.h"

namespace {
constexpr int kNotDue = 2;

struct Offer {
    int id, item;
    int64_t num, price, most, bought;  // most: how often; of diamonds a day
};

std::vector<Offer> offers(Call& call) {
    const Json& farm = farmOf(call);
    const int64_t perWorth = Economy::amount("farm.exchange.perWorth"),
                  perSkinWorth = Economy::amount("farm.exchange.perSkinWorth");
    std::vector<Offer> all;
    for (const Json& pack : Economy::at("farm.exchange.diamonds")) {
        const int64_t num = pack["num"].integer();
        const int id = int(all.size()) + 1;
        all.push_back({id, ItemId::diamonds, num, num * perWorth, pack["aDay"].integer(),
                       farm["today"]["exchanged"][std::to_string(id)].integer()});
    }
    for (const Json& skin : Economy::at("farm.exchange.skins")) {
        const int item = int(skin.integer());
        all.push_back({item, item, 1, Economy::ofQuality("price.skin", qualityOf(item)) * perSkinWorth, 1,
                       farm["exchanged"].contains(item) || hasAlready(call.account, item)});
    }
    return all;
}

Json list(Call& call) {
    Json rows = Json::list();
    for (const Offer& offer : offers(call))
        rows.push({{"id", offer.id},
                   {"itemId", offer.item},
                   {"num", offer.num},
                   {"price", offer.price},
                   {"buyNum", offer.most},
                   {"bought", offer.bought}});
    return ok({{"list", rows}});
}

Json exchange(Call& call) {
    const std::vector<Offer> all = offers(call);
    const auto offer = std::ranges::find(all, call.params["id"].integer(), &Offer::id);
    if (offer == all.end()) return refused(kNotDue, "没有这样好物");
    if (offer->bought >= offer->most) return refused(kNotDue, "已达上限");
    if (!payFoodValue(call, offer->price)) return refused(kNotDue, "美食值不足");
    Json data{{"propId", offer->item}, {"propNum", offer->num}, {"owned", 0}, {"costFoodValue", offer->price}};
    if (offer->item == ItemId::diamonds) {
        farmOf(call).ensure("today").ensure("exchanged").addTo(std::to_string(offer->id), 1);
        reward(call, {.diamonds = offer->num});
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
