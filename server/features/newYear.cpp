// The New Year event. Players pay for draws with green gems. They win goods and four-leaf clovers, and exchange the
// clovers for goods in the event's shop.

#include "engine/base/Whole.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Posters.h"
#include "server/Products.h"

namespace {
// Green gems and clovers are items in the player's bag, so payments go through `charge` and
// winnings through grantPrizes. The event record holds just the day's counters, all in one object:
// `free`, the pack ids, and the shop's items with the prefix "swap". Each limit is checked against
// these counters before anything is paid, and the count is raised before the goods are granted.
// `info` reads the same counters for display.
constexpr int kRefused = 301, kTooFew = 402, kFirstPack = 554, kGem = 56, kClover = 57;

const Json& rules() { return Economy::at("newYear"); }
// Returns the day's counters: `free`, the purchases of each pack, and the exchanges for each item.
Json& todayOf(Call& call);
// Declared early to break a circle: the poster needs isRunning, isRunning needs the event, and the
// event's extra fields need the poster.
bool isRunning(Call& call);

const Poster poster("newYear", FunctionId::activityCentre, isRunning);

// The event record isn't needed, since the coins to refund are in the bag. Gems and clovers each
// have their own rate.
void settle(Call& call, const Json&) {
    refundExpiredCoins(call, {{kGem, rules()["goldForGem"].integer()}, {kClover, rules()["goldForClover"].integer()}},
                       "宝石换金币", "新春烟花会已结束，剩下的绿宝石和四叶草已换成金币。");
}

// The dot shows until the player has claimed the day's free gems.
CentreEvent event({.type = 24,
                   .title = "新春烟花会",
                   .place = 24,
                   .fromDay = 2,
                   .extraFields =
                       [](Call& call) {
                           return Json{{"popup_num", int(poster.isDueToday(call))}};
                       },
                   .dots = [](Call& call) { return Json::list({!todayOf(call)["free"].flag()}); },
                   .settle = settle});
bool isRunning(Call& call) { return event.isRunning(call); }

// Returns a reference, so that what countToday adds stays in the player's record.
Json& todayOf(Call& call) { return todaysRecord(event.playerRecord(call), call.server.now()); }
int64_t timesToday(Call& call, const std::string& counter) { return todayOf(call)[counter].integer(); }
void countToday(Call& call, const std::string& counter) { todayOf(call).addTo(counter, 1); }

// Returns how many times the player has exchanged clovers for an item today. An item that is of no use to the player
// counts as sold out.
int64_t timesExchanged(Call& call, const Json& row) {
    // Returning the limit serves both callers: `info` shows the item as used up, and `exchange`
    // refuses it by its usual check, such as 5 >= 5.
    if (!isOfUse(call.account, int(row["item"].integer()))) return row["limit"].integer();
    // The prefix keeps items apart from packs in the shared object: item 554 counts under
    // "swap554", pack 554 under "554".
    return timesToday(call, "swap" + row["item"].text());
}

Json info(Call& call) {
    // The first id must be the one given to addPacks below, because purchases are counted under
    // the pack's id.
    const Json shop = packRows(rules()["packs"], kFirstPack);
    Json bought = Json::object(), rows = Json::list();
    for (const Json& pack : shop) bought.set(pack["id"].text(), timesToday(call, pack["id"].text()));
    for (const Json& row : rules()["shop"])
        rows.push({{"id", row["item"]},
                   {"num", row["num"]},
                   {"cost", row["clovers"]},
                   {"limit", row["limit"]},
                   {"exchangeNum", timesExchanged(call, row)}});
    const Json entry = event.entry(call), &show = rules()["showcase"];
    return ok({{"startTime", entry["startTime"]},
               {"endTime", entry["endTime"]},
               {"dailyFree", int(todayOf(call)["free"].flag())},
               {"greenGem", propCount(call.account, kGem)},
               {"fourLeafClover", propCount(call.account, kClover)},
               {"dressNum", dressValueOf(int(show["skin"].integer()))},
               {"shop", shop},
               {"buyNum", bought},
               {"limitNum", rules()["packsADay"]},
               {"exchangeId", kGem},
               {"actConf",
                {{"actParam",
                  {{"posterCenterId", show["skin"]},
                   {"bubble", show["items"]},
                   {"poster", show["items"]},
                   {"posterName", show["names"]},
                   {"cost", rules()["one"]},
                   {"cost10", rules()["ten"]},
                   {"freeId", kGem},
                   {"freeNum", rules()["free"]},
                   {"diamond", rules()["gem"]["diamonds"]},
                   {"token", rules()["gem"]["num"]}}},
                 {"exchangeShopConf", rows}}}});
}

Json draw(Call& call) {
    const int64_t num = call.params["num"].integer();
    if (num != 1 && num != 10) return refused(kRefused, "数量不正确");
    // Ten draws have a price of their own, which needn't be ten times that of one.
    const int64_t price = rules()[num == 1 ? "one" : "ten"].integer();
    if (!charge(call.account, {.props = {{kGem, price}}}).empty()) return refused(kTooFew, "绿宝石不足");
    const std::vector<Prize> inside = prizesIn(rules()["inside"].text());
    std::vector<Prop> won;
    // Each prize is drawn separately from the same list, and all are granted together afterwards.
    for (int64_t i = 0; i < num; ++i) won.push_back(drawPrize(call, inside));
    return ok(grantPrizes(call, won));
}

Json claimFree(Call& call) {
    if (timesToday(call, "free")) return refused(kRefused, "今天已经领过啦");
    // `free` is a counter like the others. The dot and `info` read it as a flag, so 1 means
    // claimed.
    countToday(call, "free");
    return ok(grantPrizes(call, {{kGem, rules()["free"].integer()}}));
}

Json buyGems(Call& call) {
    const int64_t num = call.params["num"].integer();
    // Zero or a negative number must stop here, as it would make the price zero or negative.
    if (num < 1) return refused(kRefused, "数量不正确");
    // Each gem costs at least one diamond.
    if (num > call.account["wallet"]["diamonds"].integer()) return refused(kTooFew, "钻石不足");
    // `num` counts units, not gems. If a unit costs 20 diamonds and holds 2 gems, a `num` of 3
    // takes 60 diamonds and brings 6 gems.
    if (std::string reason =
            charge(call.account, {.diamonds = Whole::clampedProduct(num, rules()["gem"]["diamonds"].integer())});
        !reason.empty())
        return refused(kTooFew, reason);
    return ok(grantPrizes(call, {{kGem, Whole::clampedProduct(num, rules()["gem"]["num"].integer())}}));
}

Json exchange(Call& call) {
    for (const Json& row : rules()["shop"]) {
        // The first row with the item decides, as each path after this line returns. The refusal
        // below the loop is thus for unknown items only.
        if (row["item"].integer() != call.params["id"].integer()) continue;
        if (timesExchanged(call, row) >= row["limit"].integer()) return refused(kRefused, "今日次数已用完");
        if (!charge(call.account, {.props = {{kClover, row["clovers"].integer()}}}).empty())
            return refused(kTooFew, "四叶草不足");
        // Counted only once the clovers are paid, so a failed payment doesn't use up one of the
        // day's exchanges.
        countToday(call, "swap" + row["item"].text());
        return ok(grantPrizes(call, {{int(row["item"].integer()), row["num"].integer()}}));
    }
    return refused(kRefused, "商品不存在");
}

// An empty text lets the purchase go on. The limit holds for each pack by itself: with packsADay
// at 2, a player can buy two of each.
std::string refusePack(Call& call, const std::string& pack) {
    return timesToday(call, pack) >= rules()["packsADay"].integer() ? "今日次数已用完" : "";
}

Feature feature("newYear", [](Handlers& on) {
    // countToday and refusePack both use the pack's id as the counter, which is what makes the
    // limit work.
    addPacks(event, rules()["packs"], kFirstPack, countToday, refusePack);
    event.link(on, "newYearInfo", info);
    event.link(on, "newYear_lottery", draw);
    event.link(on, "newYear_dailyFree", claimFree);
    // Mind the names: this request buys gems for diamonds, and the next one exchanges clovers.
    event.link(on, "newYear_exchange", buyGems);
    event.link(on, "newYear_exchangeReward", exchange);
});
}  // namespace
