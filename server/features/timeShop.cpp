// The time shop: three events that sell skins, kill effects and pendants, whole or in pieces. Each round offers others.

#include <algorithm>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Prizes.h"
#include "server/features/Skins.h"

namespace {
constexpr int kRefused = 1, kPercent = 100;
constexpr int kOffers = 9;           // in each shop
constexpr int kMovesARound = 4;      // places by which the selection moves in each round
constexpr int kGoldUpToQuality = 3;  // better items always cost diamonds
constexpr int kLowestQuality = 1;
enum Currency { gold, diamonds };
// The first prize of the weekly payments ranking. It is sold nowhere.
const int kFirstPrize = rewardIn(Economy::at("activities.rankCloud")[0]["goods"].text())[0].id;

struct Shop {
    CentreEvent event;
    Skins::Kind kind;
};
const Shop kShops[] = {
    {CentreEvent({.type = 13, .title = "时光商店·皮肤", .place = 50}), Skins::snake},
    {CentreEvent({.type = 14, .title = "时光商店·击杀", .place = 51}), Skins::killEffect},
    {CentreEvent({.type = 15, .title = "时光商店·挂件", .place = 52}), Skins::pendant},
};

struct Offer {
    int item;
    bool pieces;  // whether it is sold in pieces
    Currency currency;
    int64_t price;  // for one piece or the whole item
};

// Lists what a shop offers at the moment. Every second item is sold in pieces, if it has any. Two of three items of
// lower quality cost gold. One whole item of the lowest quality is free.
std::vector<Offer> offersOf(const Shop& shop, int64_t now) {
    const int64_t round = shop.event.id(now);
    std::vector<int> items = Skins::all(shop.kind);
    std::erase_if(items, [start = shop.event.start(now)](int item) {
        return item == Skins::kBase || item == Skins::kBaseEffect || item == kFirstPrize || isWishPoolOnly(item, start);
    });
    std::vector<Offer> offers;
    for (int64_t i = 0; i < std::min<int64_t>(kOffers, int64_t(items.size())); ++i) {
        const int item = items[size_t(round * kMovesARound + i) % items.size()], quality = qualityOf(item);
        const bool pieces = i % 2 == 1 && Skins::isMadeOfPieces(item);
        const Currency currency = quality <= kGoldUpToQuality && i % 3 != 0 ? gold : diamonds;
        const int64_t wholePrice = worthOf({.props = {{item, 1}}}) *
                                   (currency == gold ? Economy::amount("goldPerDiamond") : 1) *
                                   Economy::amount("activities.timeShop.percent") / kPercent,
                      pieceCount = pieces ? Skins::piecesNeeded(item) : 1;
        offers.push_back({item, pieces, currency, std::max<int64_t>(1, wholePrice / pieceCount)});
    }
    const auto gift = std::ranges::find_if(
        offers, [](const Offer& offer) { return !offer.pieces && qualityOf(offer.item) == kLowestQuality; });
    if (gift != offers.end()) gift->price = 0;
    return offers;
}

const Shop* requestedShop(Call& call) {
    const auto* shop = std::ranges::find_if(kShops, [&](const Shop& candidate) {
        return candidate.event.id(call.server.now()) == call.params["actId"].integer() &&
               candidate.event.isRunning(call);
    });
    return shop == std::end(kShops) ? nullptr : shop;
}

Json page(Call& call) {
    const Shop* shop = requestedShop(call);
    if (!shop) return CentreEvent::endedReply();
    Json list = Json::list();
    int gid = 0;
    for (const Offer& offer : offersOf(*shop, call.server.now())) {
        const int piece = Skins::pieceItemOf(offer.item);
        list.push({{"gid", ++gid},
                   {"id", offer.item},
                   {"sellType", int(!offer.pieces)},
                   {"debris", piece},
                   {"debrisOwn", propCount(call.account, piece)},
                   {"unlockNeed", Skins::piecesNeeded(offer.item)},
                   {"status", int(hasAlready(call.account, offer.item))},
                   {"type", int(offer.currency)},
                   {"price", offer.price},
                   {"dressNum", dressValueOf(offer.item)}});
    }
    return ok({{"list", list}});
}

Json buy(Call& call) {
    const Shop* shop = requestedShop(call);
    if (!shop) return CentreEvent::endedReply();
    const std::vector<Offer> offers = offersOf(*shop, call.server.now());
    const int64_t gid = call.params["gid"].integer(), count = call.params["num"].integer(1);
    if (gid < 1 || gid > int64_t(offers.size()) || offers[size_t(gid - 1)].item != call.params["id"].integer())
        return refused(kRefused, "商品不存在");
    const Offer& offer = offers[size_t(gid - 1)];
    if (hasAlready(call.account, offer.item)) return refused(kRefused, "已经拥有啦");
    const int piece = Skins::pieceItemOf(offer.item);
    const int64_t missing = Skins::piecesNeeded(offer.item) - propCount(call.account, piece);
    if (count < 1 || count > (offer.pieces ? missing : 1)) return refused(kRefused, "已达上限");
    const int64_t price = offer.price * count;
    if (std::string reason =
            charge(call.account, offer.currency == gold ? Goods{.gold = price} : Goods{.diamonds = price});
        !reason.empty())
        return refused(kRefused, reason);
    return ok(reward(call, {.props = {offer.pieces ? Prop{piece, count} : Prop{offer.item, 1}}}));
}

Feature feature("timeShop", [](Handlers& on) {
    on.link("activity_store_list", page);
    on.link("activity_store_buy", buy);
});
}  // namespace
