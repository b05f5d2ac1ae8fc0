// The time cabin: nine wares a day, dealt afresh at each refresh, for diamonds or the cabin's own coins. What is left of
// the coins when a round ends becomes gold.

#include <algorithm>

#include "server/Bag.h"
#include "server/Calendar.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Skins.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int kRefused = 1, kTimeCoin = 51, kSlots = 9, kPerCent = 100, kFirstPack = 501;
enum Money { diamonds = 1, timeCoins };

const Json& figures(const char* what) { return Economy::at("activities.timeCabin")[what]; }

void toGold(Call& call, const Json&) {
    refundExpiredCoins(call, {{kTimeCoin, figures("goldForCoin").integer()}}, "时光币换金币",
                       "活动已结束，剩下的时光币已换成金币。");
}
const CentreEvent event({.type = 21, .title = "时光小屋", .place = 55, .fromDay = 2, .settle = toGold});

void deal(Call& call, Json& mine) {
    std::vector<int64_t> wares(figures("wares").size());
    for (size_t i = 0; i < wares.size(); ++i) wares[i] = int64_t(i);
    Json slots = Json::list();
    for (int slot = 0; slot < kSlots; ++slot) {
        const int64_t taken = nextRandom(call, int64_t(wares.size()));
        slots.push(wares[size_t(taken)]);
        wares.erase(wares.begin() + taken);
    }
    mine.addTo("refreshId", 1).set("slots", slots).set("bought", Json::list());
}

Json& todayOf(Call& call) {
    Json& mine = event.playerRecord(call);
    const int64_t day = gameDay(call.server.now());
    if (mine["day"].integer() != day) deal(call, mine.set("day", day).set("refreshed", 0));
    return mine;
}

Json nextPrice(const Json& mine) {
    const Json& prices = figures("refresh");
    return prices[int(std::min<int64_t>(mine["refreshed"].integer(), int64_t(prices.size()) - 1))];
}

// Each slot is called by its place; a ware by its place in the table. What the player has no use for has no price.
Json waresOf(const Json& account, const Json& mine) {
    Json list = Json::list();
    int64_t slot = 0;
    for (const Json& number : mine["slots"]) {
        ++slot;
        const Json& ware = figures("wares")[int(number.integer())];
        const Goods goods = goodsIn(ware["goods"].text());
        const Prop prop = goods.props.empty() ? Prop{ItemId::gold, goods.gold} : goods.props[0];
        const bool forCoins = ware.has("coins");
        const int64_t price = ware[forCoins ? "coins" : "diamonds"].integer(), before = ware["before"].integer();
        list.push({{"id", number.integer() + 1},
                   {"slotId", slot},
                   {"item_id", prop.id},
                   {"item_num", prop.num},
                   {"money_type", int(forCoins ? timeCoins : diamonds)},
                   {"price", price},
                   {"price_display", before},
                   {"discount_display", before ? price * kPerCent / before : 0},
                   {"type_display", ware["tag"].text()},
                   {"status", int(mine["bought"].contains(slot) || !isOfUse(account, prop.id))},
                   {"dressNum", prop.num == 1 ? dressValueOf(prop.id) : 0}});
    }
    return list;
}

Json state(const Json& account, const Json& mine) {
    return {{"list", waresOf(account, mine)},
            {"refreshId", mine["refreshId"]},
            {"refreshNum", mine["refreshed"]},
            {"refreshMax", int64_t(figures("refresh").size())},
            {"refreshNextPrice", nextPrice(mine)}};
}

Json page(Call& call) {
    const int64_t now = call.server.now();
    const Json& mine = todayOf(call);
    Json data = state(call.account, mine);
    data.set("timeCoins", propCount(call.account, kTimeCoin))
        .set("surplusDays", gameDay(event.end(now) - 1) - gameDay(now))
        .set("autoRefreshed", 0)
        .set("autoRefreshSurplys", (dayStart(gameDay(now) + 1) - now) / 1000 + 1);
    return ok(data);
}

Json refresh(Call& call) {
    Json& mine = todayOf(call);
    if (mine["refreshed"].integer() >= int64_t(figures("refresh").size())) return refused(kRefused, "今日次数已用完");
    if (!call.isUpToDate("price", nextPrice(mine))) return outOfDate();
    if (std::string why = charge(call.account, {.diamonds = nextPrice(mine).integer()}); !why.empty())
        return refused(kRefused, why);
    deal(call, todayOf(call).addTo("refreshed", 1));
    return ok(state(call.account, todayOf(call)));
}

// The ware that the call means, from the goods that lie there now; absent for older ones.
Json requestedWare(Call& call) {
    const Json& mine = todayOf(call);
    if (call.params["refreshId"].integer() != mine["refreshId"].integer()) return {};
    for (const Json& ware : waresOf(call.account, mine))
        if (ware["slotId"].integer() == call.params["slotId"].integer() &&
            ware["id"].integer() == call.params["id"].integer())
            return ware;
    return {};
}

Json stock(Call& call) {
    const Json ware = requestedWare(call);
    if (!ware.exists()) return refused(kRefused, "商品已经更新啦");
    const int item = int(ware["item_id"].integer());
    const int64_t whole = table("items")[std::to_string(item)]["skin"].integer();
    return ok({{"subStock", propCount(call.account, item)},
               {"debrisNum", whole ? Skins::piecesNeeded(int(whole)) : 0},
               {"mainStock", int(hasAlready(call.account, whole ? int(whole) : item))}});
}

Json buy(Call& call) {
    const Json ware = requestedWare(call);
    if (!ware.exists()) return refused(kRefused, "商品已经更新啦");
    if (ware["status"].integer() == 1) return refused(kRefused, "已达上限");
    const int64_t price = ware["price"].integer();
    const bool forCoins = ware["money_type"].integer() == timeCoins;
    if (std::string why =
            charge(call.account, forCoins ? Goods{.props = {{kTimeCoin, price}}} : Goods{.diamonds = price});
        !why.empty())
        return refused(kRefused, forCoins ? "时光币不足" : why);
    todayOf(call).ensure("bought").push(ware["slotId"]);
    return ok(
        Skins::presentNewSkin(reward(call, {.props = {{int(ware["item_id"].integer()), ware["item_num"].integer()}}})));
}

Feature feature("timeCabin", [](Handlers& on) {
    sellPacks(event, figures("packs"), kFirstPack);
    event.link(on, "time_shop_index", page);
    event.link(on, "refresh_goods", refresh);
    event.link(on, "time_shop_stock", stock);
    event.link(on, "time_shop_buy", buy);
    on.link("time_coins", [](Call&) { return ok({{"list", packRows(figures("packs"), kFirstPack)}}); });
});
}  // namespace
