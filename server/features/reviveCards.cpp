// The shop for revive cards and recasting stones. Some are free for an ad, a few times a day and with a pause of an
// hour. Others cost diamonds or money.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/Products.h"

namespace {
constexpr int kNotNow = 1, kTooFewDiamonds = 402;  // error codes
constexpr int kProduct = 291;
constexpr int64_t kHourSeconds = 3600;

struct Offer {
    int id;
    // The numbers go to the client as "type" in the offers list, so keep their order.
    enum { ad = 1, diamonds, money } type;
    int64_t limit = -1;  // per day; -1: no limit
    int64_t price = 0;
    Prop goods = {};
};
// An offer's id is its position in the table, counted from 1. The day's counts are stored under
// this id, so moving a row makes counts already taken today apply to another offer. A row with
// neither "diamonds" nor "yuan" is an ad offer.
const std::vector<Offer> kOffers = [] {
    std::vector<Offer> offers;
    for (const Json& row : Economy::at("reviveCards")) {
        Offer offer{.id = int(offers.size()) + 1, .type = Offer::ad};
        if (row.has("diamonds")) offer.type = Offer::diamonds;
        if (row.has("yuan")) offer.type = Offer::money;
        offer.limit = row["aDay"].integer(-1);
        offer.price = row["diamonds"].integer(row["yuan"].integer());
        // Only the first prop of a row is used, and each row must name at least one.
        offer.goods = goodsIn(row["goods"].text()).props.front();
        offers.push_back(offer);
    }
    return offers;
}();

// Returns how often the player has taken each offer today, and the time of the last ad.
Json& todaysRecord(Call& call) {
    Json& record = call.account.ensure("reviveCards");
    const int64_t today = gameDay(call.server.now());
    // A new game day drops the counts and the time of the last ad together, so the hour's pause
    // doesn't reach into the next day.
    if (record["day"].integer() != today) record = {{"day", today}, {"last", 0}};
    return record;
}
int64_t countOf(const Json& record, const Offer& offer) { return record[std::to_string(offer.id)].integer(); }

// All ad offers share one "last", so an ad watched for one of them also starts the pause for the
// others.
int64_t secondsLeft(Call& call, const Offer& offer) {
    if (offer.type != Offer::ad) return 0;
    const int64_t now = call.server.now() / 1000;
    return std::max<int64_t>(0,
                             cooldownEnd(todaysRecord(call)["last"].integer() + kHourSeconds, now, kHourSeconds) - now);
}

Json offers(Call& call) {
    Json list = Json::list();
    for (const Offer& offer : kOffers) {
        Json row{{"id", offer.id},
                 {"type", int(offer.type)},
                 {"isOpen", "1"},
                 {"limit", std::to_string(offer.limit)},
                 {"exchangeNum", countOf(todaysRecord(call), offer)},
                 {"exchangeTime", secondsLeft(call, offer)},
                 {"cd", std::to_string(kHourSeconds)},
                 {"cost", offer.price},
                 {"reward", std::to_string(offer.goods.id) + "," + std::to_string(offer.goods.num)}};
        // The product registered below gives the goods of the first money offer, so this entry
        // matches it only while the table has a single money row.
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

// Gives an offer's goods. `type`: the kind of offer that the link handles.
Json claimOffer(Call& call, int type) {
    for (const Offer& offer : kOffers) {
        // The type must match too, so the ad link can't give out an offer that costs diamonds.
        // Money offers match neither link.
        if (offer.id != call.params["id"].integer() || offer.type != type) continue;
        Json& record = todaysRecord(call);
        // With a limit of 2, counts 0 and 1 pass and 2 is refused. A limit of -1 skips the count.
        if ((offer.limit >= 0 && countOf(record, offer) >= offer.limit) || secondsLeft(call, offer) > 0)
            return refused(kNotNow, "今日次数已用完");
        const int64_t diamonds = type == Offer::diamonds ? offer.price : 0;
        // Payment comes before counting, so a refused charge doesn't use up one of the day's
        // turns.
        if (std::string reason = charge(call.account, {.diamonds = diamonds}); !reason.empty())
            return refused(kTooFewDiamonds, reason);
        if (diamonds > 0) sendDiamondBalance(call);
        record.addTo(std::to_string(offer.id), 1);
        // Stored in seconds, as secondsLeft reckons.
        if (type == Offer::ad) record.set("last", call.server.now() / 1000);
        return ok(reward(call, {.props = {offer.goods}}));
    }
    return refused(kNotNow, "活动已结束");
}

Feature reviveCards("reviveCards", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("reviveCards", Json::object()); });
    // Needs at least one money row in the table. The reference outlives this function because
    // kOffers is never changed or destroyed while the server runs.
    const Offer& sold = *std::ranges::find(kOffers, Offer::money, &Offer::type);
    addProduct({.id = kProduct, .name = "复活卡", .price = int(sold.price), .give = [&sold](Call& call) {
                    reward(call.account, call.server.now(), {.props = {sold.goods}});
                }});
    on.link("getConf", offers);
    on.link("seeAdGetReward", [](Call& call) { return claimOffer(call, Offer::ad); });
    on.link("exchange", [](Call& call) { return claimOffer(call, Offer::diamonds); });
});
}  // namespace
