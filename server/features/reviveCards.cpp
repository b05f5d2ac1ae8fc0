// The shop of revive cards, and of stones for recasting: some for an advert each day, with an hour between them, others for diamonds or money.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/Products.h"

namespace {
constexpr int kNotNow = 1, kTooPoor = 402, kProduct = 291;
constexpr int64_t kHourSeconds = 3600;

struct Offer {
    int id;
    enum { advert = 1, diamonds, money } type;
    int64_t limit;  // a day; -1: none
    int64_t price;
    Prop goods;
};
const std::vector<Offer> kOffers = [] {
    std::vector<Offer> offers;
    for (const Json& row : Economy::at("reviveCards"))
        offers.push_back({int(offers.size()) + 1,
                          row.has("yuan")       ? Offer::money
                          : row.has("diamonds") ? Offer::diamonds
                                                : Offer::advert,
                          row["aDay"].integer(-1), row["diamonds"].integer(row["yuan"].integer()),
                          goodsIn(row["goods"].text()).props.front()});
    return offers;
}();

Json& takenToday(Call& call) {
    Json& taken = call.account.ensure("reviveCards");
    const int64_t today = gameDay(call.server.now());
    if (taken["day"].integer() != today) taken = {{"day", today}, {"last", 0}};
    return taken;
}
int64_t countOf(const Json& taken, const Offer& offer) { return taken[std::to_string(offer.id)].integer(); }

int64_t secondsLeft(Call& call, const Offer& offer) {
    if (offer.type != Offer::advert) return 0;
    const int64_t now = call.server.now() / 1000;
    return std::max<int64_t>(0,
                             cooldownEnd(takenToday(call)["last"].integer() + kHourSeconds, now, kHourSeconds) - now);
}

Json offers(Call& call) {
    Json list = Json::list();
    for (const Offer& offer : kOffers) {
        Json row{{"id", offer.id},
                 {"type", int(offer.type)},
                 {"isOpen", "1"},
                 {"limit", std::to_string(offer.limit)},
                 {"exchangeNum", countOf(takenToday(call), offer)},
                 {"exchangeTime", secondsLeft(call, offer)},
                 {"cd", std::to_string(kHourSeconds)},
                 {"cost", offer.price},
                 {"reward", std::to_string(offer.goods.id) + "," + std::to_string(offer.goods.num)}};
        if (offer.type == Offer::money)
            row.set("shop", Json::list({{{"id", kProduct},
                                         {"index", 0},
                                         {"name", "复活卡"},
                                         {"price", offer.price},
                                         {"prop", Json::list({{{"id", offer.goods.id}, {"num", offer.goods.num}}})}}}));
        list.push(row);
    }
    return ok(list);
}

// `type`: what the link hands out.
Json take(Call& call, int type) {
    for (const Offer& offer : kOffers) {
        if (offer.id != call.params["id"].integer() || offer.type != type) continue;
        Json& taken = takenToday(call);
        if ((offer.limit >= 0 && countOf(taken, offer) >= offer.limit) || secondsLeft(call, offer) > 0)
            return refused(kNotNow, "今日次数已用完");
        const int64_t diamonds = type == Offer::diamonds ? offer.price : 0;
        if (std::string why = charge(call.account, {.diamonds = diamonds}); !why.empty()) return refused(kTooPoor, why);
        if (diamonds > 0) sendDiamondBalance(call);
        taken.addTo(std::to_string(offer.id), 1);
        if (type == Offer::advert) taken.set("last", call.server.now() / 1000);
        return ok(reward(call, {.props = {offer.goods}}));
    }
    return refused(kNotNow, "活动已结束");
}

Feature reviveCards("reviveCards", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("reviveCards", Json::object()); });
    const Offer& sold = *std::ranges::find(kOffers, Offer::money, &Offer::type);
    sell({.id = kProduct, .name = "复活卡", .price = int(sold.price), .give = [&sold](Call& call) {
              reward(call, {.props = {sold.goods}});
          }});
    on.link("getConf", offers);
    on.link("seeAdGetReward", [](Call& call) { return take(call, Offer::advert); });
    on.link("exchange", [](Call& call) { return take(call, Offer::diamonds); });
});
}  // namespace
