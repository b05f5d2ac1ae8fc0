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
    if (const int64_t day = gameDay(now); today["day"].integer() != day) today = {{"day", day}};
    return today;
}

void refundExpiredCoins(Call& call, const std::vector<ExpiredCoin>& coins, const std::string& title,
                        const std::string& content) {
    Goods left;
    for (const ExpiredCoin& coin : coins)
        if (const int64_t num = propCount(call.account, coin.item); num > 0) left.props.push_back({coin.item, num});
    if (!left.props.empty() && charge(call.account, left).empty())
        addToMail(call, title, content, withCoinsAsGold(left, coins));
}

Goods withCoinsAsGold(const Goods& goods, const std::vector<ExpiredCoin>& coins) {
    Goods left = goods;
    for (const Prop& prop : std::exchange(left.props, {})) {
        const auto coin = std::ranges::find(coins, prop.id, &ExpiredCoin::item);
        left += coin == coins.end() ? Goods{.props = {prop}} : Goods{.gold = prop.num * coin->gold};
    }
    return left;
}

std::string itemName(int64_t item) {
    const std::string name = table("items")[std::to_string(item)]["itemName"].text();
    return name.substr(0, name.find('('));
}

std::vector<Prop> rewardIn(std::string_view text) {
    std::vector<Prop> all;
    for (const Prize& one : prizesIn(text)) all.push_back(one.item);
    return all;
}

void sellPacks(const CentreEvent& event, const Json& packs, int firstProduct, void (*count)(Call&, const std::string&),
               std::string (*refuse)(Call&, const std::string&)) {
    for (const Json& pack : packs) {
        const std::string product = std::to_string(firstProduct);
        event.sell({.id = firstProduct++,
                    .name = pack["name"].text(),
                    .price = int(pack["price"].integer()),
                    .give =
                        [goods = goodsIn(pack["goods"].text()), count, product](Call& call) {
                            if (count) count(call, product);
                            reward(call.account, call.server.now(), goods);
                        },
                    .refusalReason = [refuse, product](Call& call) { return refuse ? refuse(call, product) : ""; }});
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

bool isValidLine(const Json& text, size_t most) {
    const std::string line = text.text();
    return line.size() <= most && std::ranges::any_of(line, [](unsigned char c) { return c > ' '; }) &&
           std::ranges::none_of(line, [](unsigned char c) { return c < ' ' || c == 127; });
}
