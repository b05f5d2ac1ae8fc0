/*
 * Gives events their common tools: a record for each day, gold for leftover coins, packs for sale,
 * and a check of typed text. `refundExpiredCoins` takes the coins and mails what `withCoinsAsGold`
 * makes of them. `addPacks` and `packRows` number a list alike, so both need the same
 * `firstProduct`.
 */
#include "server/features/EventHelpers.h"

#include <algorithm>
#include <utility>

#include "server/Bag.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/Products.h"
#include "server/Tables.h"

Json& todaysRecord(Json& record, int64_t now) {
    Json& today = record.ensure("today");
    // Replacing the whole record clears the old day's counters at once; `day` stays to show when
    // the next day begins.
    if (const int64_t day = gameDay(now); today["day"].integer() != day) today = {{"day", day}};
    return today;
}

void refundExpiredCoins(Call& call, const std::vector<ExpiredCoin>& coins, const std::string& title,
                        const std::string& content) {
    Goods expired;
    for (const ExpiredCoin& coin : coins)
        if (const int64_t num = propCount(call.account, coin.item); num > 0) expired.props.push_back({coin.item, num});
    // The mail depends on the charge, so that no gold is sent for coins that stay with the player.
    if (!expired.props.empty() && charge(call.account, expired).empty())
        addToMail(call, title, content, withCoinsAsGold(expired, coins));
}

Goods withCoinsAsGold(const Goods& goods, const std::vector<ExpiredCoin>& coins) {
    Goods result = goods;
    // Only the items are taken out; the gold and diamonds stay. Each item then returns as it is or
    // as gold: 30 coins worth 100 each add 3000 gold.
    for (const Prop& prop : std::exchange(result.props, {})) {
        const auto coin = std::ranges::find(coins, prop.id, &ExpiredCoin::item);
        result += coin == coins.end() ? Goods{.props = {prop}} : Goods{.gold = prop.num * coin->gold};
    }
    return result;
}

std::string itemName(int64_t item) {
    const std::string name = table("items")[std::to_string(item)]["itemName"].text();
    // Without a bracket, `find` returns `npos`, and the whole name stays.
    return name.substr(0, name.find('('));
}

std::vector<Prop> rewardIn(std::string_view text) {
    std::vector<Prop> items;
    for (const Prize& prize : prizesIn(text)) items.push_back(prize.item);
    return items;
}

void addPacks(const CentreEvent& event, const Json& packs, int firstProduct, void (*onSold)(Call&, const std::string&),
              std::string (*refusalReason)(Call&, const std::string&)) {
    for (const Json& pack : packs) {
        const std::string product = std::to_string(firstProduct);
        event.addProduct(
            {.id = firstProduct++,
             .name = pack["name"].text(),
             .price = int(pack["price"].integer()),
             .give =
                 [goods = goodsIn(pack["goods"].text()), onSold, product](Call& call) {
                     if (onSold) onSold(call, product);
                     reward(call.account, call.server.now(), goods);
                 },
             .refusalReason = [refusalReason,
                               product](Call& call) { return refusalReason ? refusalReason(call, product) : ""; }});
    }
}

Json packRows(const Json& packs, int firstProduct) {
    Json rows = Json::list();
    for (const Json& pack : packs)
        rows.push({{"id", firstProduct + int(rows.size())},
                   {"index", rows.size()},
                   {"name", pack["name"]},
                   {"price", pack["price"]},
                   {"prop", itemsOf(goodsIn(pack["goods"].text()))}});
    return rows;
}

bool isValidLine(const Json& text, size_t maxBytes) {
    const std::string line = text.text();
    // The bytes are compared as unsigned: in UTF-8, those of Chinese characters are above 127, and
    // as negative numbers they would count as control characters.
    return line.size() <= maxBytes && std::ranges::any_of(line, [](unsigned char c) { return c > ' '; }) &&
           std::ranges::none_of(line, [](unsigned char c) { return c < ' ' || c == 127; });
}
