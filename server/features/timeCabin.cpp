// The time cabin. It offers nine random items a day, and nine others after each refresh, for diamonds or for its own
// coins. Coins that are left at the end of a round become gold.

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
// Keeps a daily set of offers in the player's event record and sells from it. The page, refresh,
// stock and purchase handlers get that record through todayOf, which draws a new set at the first
// request of a game day. The record holds the drawn indices, the slots already bought and two
// counters, while prices and goods are looked up in the configuration each time. Each draw raises
// refreshId, and stock and purchase compare it with the request, so that a page from before the
// draw can't buy from the new set.
constexpr int kRefused = 1, kTimeCoin = 51, kSlots = 9, kPerCent = 100, kFirstPack = 501;
// Sent to the game as money_type: 1 for diamonds, 2 for time coins. The purchase reads the same
// value back from the offer.
enum Currency { diamonds = 1, timeCoins };

const Json& rules(const char* field) { return Economy::at("activities.timeCabin")[field]; }

void settle(Call& call, const Json&) {
    refundExpiredCoins(call, {{kTimeCoin, rules("goldForCoin").integer()}}, "时光币换金币",
                       "活动已结束，剩下的时光币已换成金币。");
}
const CentreEvent event({.type = 21, .title = "时光小屋", .place = 55, .fromDay = 2, .settle = settle});

// Draws without repeats: each chosen index leaves the candidates, so one set holds nine different
// wares. The configuration must therefore list at least kSlots of them.
void drawOffers(Call& call, Json& record) {
    std::vector<int64_t> candidates(rules("wares").size());
    for (size_t i = 0; i < candidates.size(); ++i) candidates[i] = int64_t(i);
    Json slots = Json::list();
    for (int slot = 0; slot < kSlots; ++slot) {
        const int64_t index = nextRandom(call, int64_t(candidates.size()));
        slots.push(candidates[size_t(index)]);
        candidates.erase(candidates.begin() + index);
    }
    // The purchases are cleared with every draw because they are slot numbers, which now stand for
    // other goods.
    record.addTo("refreshId", 1).set("slots", slots).set("bought", Json::list());
}

// A new day puts the refreshes back to 0, so the price starts from the first entry again. The
// refreshId isn't reset and goes on counting across days.
Json& todayOf(Call& call) {
    Json& record = event.playerRecord(call);
    const int64_t day = gameDay(call.server.now());
    if (record["day"].integer() != day) drawOffers(call, record.set("day", day).set("refreshed", 0));
    return record;
}

// The price depends on the refreshes already made. With three prices, 0 refreshes give the first
// and 2 give the last. After 3, the index stays at 2, so the page still has a price to show.
Json nextPrice(const Json& record) {
    const Json& prices = rules("refresh");
    return prices[int(std::min<int64_t>(record["refreshed"].integer(), int64_t(prices.size()) - 1))];
}

// Lists the offers. `slotId` is the offer's place on the page, and `id` its place in economy.json. An item that is of
// no use to the player is shown as sold.
Json offersOf(const Json& account, const Json& record) {
    Json list = Json::list();
    int64_t slot = 0;
    for (const Json& index : record["slots"]) {
        // Slots count from 1, and the list of purchases holds these numbers.
        ++slot;
        const Json& row = rules("wares")[int(index.integer())];
        const Goods goods = goodsIn(row["goods"].text());
        // An offer is one kind of item: the first prop, or gold if the goods have no props. The
        // purchase hands out exactly this item and number.
        const Prop prop = goods.props.empty() ? Prop{ItemId::gold, goods.gold} : goods.props[0];
        const bool forCoins = row.has("coins");
        // The discount is the share of the old price that is left: 30 instead of 50 gives 60.
        // Without an old price it is 0, which also avoids a division by zero.
        const int64_t price = row[forCoins ? "coins" : "diamonds"].integer(), oldPrice = row["before"].integer();
        list.push({{"id", index.integer() + 1},
                   {"slotId", slot},
                   {"item_id", prop.id},
                   {"item_num", prop.num},
                   {"money_type", int(forCoins ? timeCoins : diamonds)},
                   {"price", price},
                   {"price_display", oldPrice},
                   {"discount_display", oldPrice ? price * kPerCent / oldPrice : 0},
                   {"type_display", row["tag"].text()},
                   {"status", int(record["bought"].contains(slot) || !isOfUse(account, prop.id))},
                   {"dressNum", prop.num == 1 ? dressValueOf(prop.id) : 0}});
    }
    return list;
}

Json state(const Json& account, const Json& record) {
    return {{"list", offersOf(account, record)},
            {"refreshId", record["refreshId"]},
            {"refreshNum", record["refreshed"]},
            {"refreshMax", int64_t(rules("refresh").size())},
            {"refreshNextPrice", nextPrice(record)}};
}

Json page(Call& call) {
    const int64_t now = call.server.now();
    const Json& record = todayOf(call);
    Json data = state(call.account, record);
    // One millisecond before the end still belongs to the round, so an end at midnight gives 0
    // days on the last day. The seconds until the next draw are rounded down and then raised by 1,
    // so that the countdown never ends before the new day: 1500 ms give 2.
    data.set("timeCoins", propCount(call.account, kTimeCoin))
        .set("surplusDays", gameDay(event.end(now) - 1) - gameDay(now))
        .set("autoRefreshed", 0)
        .set("autoRefreshSurplys", (dayStart(gameDay(now) + 1) - now) / 1000 + 1);
    return ok(data);
}

Json refresh(Call& call) {
    Json& record = todayOf(call);
    if (record["refreshed"].integer() >= int64_t(rules("refresh").size())) return refused(kRefused, "今日次数已用完");
    // This comes before the charge, so a reply that the page is out of date costs nothing.
    if (!call.isUpToDate("price", nextPrice(record))) return outOfDate();
    if (std::string reason = charge(call.account, {.diamonds = nextPrice(record).integer()}); !reason.empty())
        return refused(kRefused, reason);
    // The counter goes up only after the payment, because nextPrice reads it: the first refresh
    // costs the first price, the second one the next.
    drawOffers(call, todayOf(call).addTo("refreshed", 1));
    return ok(state(call.account, todayOf(call)));
}

// Returns the offer that the request names. Returns absent if the page has been refreshed since.
Json requestedOffer(Call& call) {
    const Json& record = todayOf(call);
    // Slot numbers repeat in every set. Only the refreshId tells whether slot 3 still means what
    // the player saw.
    if (call.params["refreshId"].integer() != record["refreshId"].integer()) return {};
    for (const Json& offer : offersOf(call.account, record))
        if (offer["slotId"].integer() == call.params["slotId"].integer() &&
            offer["id"].integer() == call.params["id"].integer())
            return offer;
    return {};
}

Json stock(Call& call) {
    const Json offer = requestedOffer(call);
    if (!offer.exists()) return refused(kRefused, "商品已经更新啦");
    const int item = int(offer["item_id"].integer());
    // Set if the item is a piece of a skin. Ownership is then checked for the whole skin, and the
    // stock counts the pieces.
    const int64_t wholeItem = table("items")[std::to_string(item)]["skin"].integer();
    return ok({{"subStock", propCount(call.account, item)},
               {"debrisNum", wholeItem ? Skins::piecesNeeded(int(wholeItem)) : 0},
               {"mainStock", int(hasAlready(call.account, wholeItem ? int(wholeItem) : item))}});
}

Json buy(Call& call) {
    const Json offer = requestedOffer(call);
    if (!offer.exists()) return refused(kRefused, "商品已经更新啦");
    // The status is worked out again for each request, so it also stops a second purchase of the
    // same slot.
    if (offer["status"].integer() == 1) return refused(kRefused, "已达上限");
    const int64_t price = offer["price"].integer();
    const bool forCoins = offer["money_type"].integer() == timeCoins;
    if (std::string reason =
            charge(call.account, forCoins ? Goods{.props = {{kTimeCoin, price}}} : Goods{.diamonds = price});
        !reason.empty())
        return refused(kRefused, forCoins ? "时光币不足" : reason);
    // The slot is marked only after the payment, so a refused charge leaves it for sale.
    todayOf(call).ensure("bought").push(offer["slotId"]);
    return ok(Skins::presentNewSkin(
        reward(call, {.props = {{int(offer["item_id"].integer()), offer["item_num"].integer()}}})));
}

Feature feature("timeCabin", [](Handlers& on) {
    // The packs and their first number must be the same here and in time_coins below, which lists
    // them.
    addPacks(event, rules("packs"), kFirstPack);
    event.link(on, "time_shop_index", page);
    event.link(on, "refresh_goods", refresh);
    event.link(on, "time_shop_stock", stock);
    event.link(on, "time_shop_buy", buy);
    on.link("time_coins", [](Call&) { return ok({{"list", packRows(rules("packs"), kFirstPack)}}); });
});
}  // namespace
