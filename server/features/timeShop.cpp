// The time shop: three activities that sell what can be worn, whole or in pieces. Each round has other wares.

#include <algorithm>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Prizes.h"
#include "server/features/Skins.h"

namespace {
constexpr int kRefused = 1, kWares = 9, kMoves = 4, kGoldUpTo = 3, kSimplest = 1, kPercent = 100;
enum Currency { gold, diamonds };
// Of those who pay most in a week, and to be had nowhere else.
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

struct Ware {
    int item;
    bool pieces;
    Currency currency;
    int64_t price;  // of one
};

// Every other one is in pieces, if it is made of them; what costs gold is of the lower qualities. One of the simplest is a
// present.
std::vector<Ware> waresOf(const Shop& shop, int64_t now) {
    const int64_t round = shop.event.id(now);
    std::vector<int> items = Skins::all(shop.kind);
    std::erase_if(items, [begun = shop.event.start(now)](int item) {
        return item == Skins::kBase || item == Skins::kBaseEffect || item == kFirstPrize || isWishPoolOnly(item, begun);
    });
    std::vector<Ware> wares;
    for (int64_t i = 0; i < std::min<int64_t>(kWares, int64_t(items.size())); ++i) {
        const int item = items[size_t(round * kMoves + i) % items.size()], quality = qualityOf(item);
        const bool pieces = i % 2 == 1 && Skins::isMadeOfPieces(item);
        const Currency currency = quality <= kGoldUpTo && i % 3 != 0 ? gold : diamonds;
        const int64_t whole = worthOf({.props = {{item, 1}}}) *
                              (currency == gold ? Economy::amount("goldPerDiamond") : 1) *
                              Economy::amount("activities.timeShop.percent") / kPercent,
                      parts = pieces ? Skins::piecesNeeded(item) : 1;
        wares.push_back({item, pieces, currency, std::max<int64_t>(1, whole / parts)});
    }
    const auto gift =
        std::ranges::find_if(wares, [](const Ware& ware) { return !ware.pieces && qualityOf(ware.item) == kSimplest; });
    if (gift != wares.end()) gift->price = 0;
    return wares;
}

const Shop* requestedShop(Call& call) {
    const auto* shop = std::ranges::find_if(kShops, [&](const Shop& each) {
        return each.event.id(call.server.now()) == call.params["actId"].integer() && each.event.isRunning(call);
    });
    return shop == std::end(kShops) ? nullptr : shop;
}

Json page(Call& call) {
    const Shop* shop = requestedShop(call);
    if (!shop) return CentreEvent::endedReply();
    Json list = Json::list();
    int gid = 0;
    for (const Ware& ware : waresOf(*shop, call.server.now())) {
        const int piece = Skins::pieceItemOf(ware.item);
        list.push({{"gid", ++gid},
                   {"id", ware.item},
                   {"sellType", int(!ware.pieces)},
                   {"debris", piece},
                   {"debrisOwn", propCount(call.account, piece)},
                   {"unlockNeed", Skins::piecesNeeded(ware.item)},
                   {"status", int(hasAlready(call.account, ware.item))},
                   {"type", int(ware.currency)},
                   {"price", ware.price},
                   {"dressNum", dressValueOf(ware.item)}});
    }
    return ok({{"list", list}});
}

Json buy(Call& call) {
    const Shop* shop = requestedShop(call);
    if (!shop) return CentreEvent::endedReply();
    const std::vector<Ware> wares = waresOf(*shop, call.server.now());
    const int64_t gid = call.params["gid"].integer(), count = call.params["num"].integer(1);
    if (gid < 1 || gid > int64_t(wares.size()) || wares[size_t(gid - 1)].item != call.params["id"].integer())
        return refused(kRefused, "商品不存在");
    const Ware& ware = wares[size_t(gid - 1)];
    if (hasAlready(call.account, ware.item)) return refused(kRefused, "已经拥有啦");
    const int piece = Skins::pieceItemOf(ware.item);
    const int64_t missing = Skins::piecesNeeded(ware.item) - propCount(call.account, piece);
    if (count < 1 || count > (ware.pieces ? missing : 1)) return refused(kRefused, "已达上限");
    const int64_t price = ware.price * count;
    if (std::string why = charge(call.account, ware.currency == gold ? Goods{.gold = price} : Goods{.diamonds = price});
        !why.empty())
        return refused(kRefused, why);
    return ok(reward(call, {.props = {ware.pieces ? Prop{piece, count} : Prop{ware.item, 1}}}));
}

Feature feature("timeShop", [](Handlers& on) {
    on.link("activity_store_list", page);
    on.link("activity_store_buy", buy);
});
}  // namespace
