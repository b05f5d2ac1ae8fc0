// Recharge: the diamond packs, the booking of payments, the VIP level that they earn, and the ad-free time.

#include "server/Money.h"
#include "server/Products.h"
#include "server/Requests.h"

namespace {
constexpr int kRepeatedSubscription = -3, kNoSuchProduct = 404;
// The place in `kPacks` is added to these: the eight packs have the ids 1 to 8 for diamonds and
// 101 to 108 for colourful ones.
constexpr int kFirstPack = 1, kFirstColourful = 101;
constexpr int kColourful = 52, kColourfulGift = 53;  // items
constexpr size_t kOrdersKept = 100;

// `gift` comes on top of `diamonds`, and both are paid out together.
struct Pack {
    int price, diamonds, gift;
};
// The ids follow from the order, so a pack put in between would shift the ids of those after it.
// `bought` counts purchases by these ids.
constexpr Pack kPacks[]{{6, 60, 0},       {12, 120, 10},    {30, 300, 30},    {68, 680, 80},
                        {128, 1280, 180}, {198, 1980, 300}, {328, 3280, 560}, {648, 6480, 1300}};

// The recharge total in yuan that each VIP level takes, and what it brings: longer snakes, better scores.
constexpr int kLevels[] = {6, 30, 98, 198, 488, 998, 1998};

// Being static inside the function, the map is created at the first call. Features can thus call
// `sell` at any time during the start.
std::map<int, Product>& products() {
    static std::map<int, Product> all;
    return all;
}

// The ids must be formed as in `sellPacks`, because the game sends them back to `pay`.
ordered packs(Call& call, bool colourful) {
    ordered list = ordered::array();
    int index = 0;
    for (const Pack& pack : kPacks) {
        ordered row{{"id", (colourful ? kFirstColourful : kFirstPack) + index},
                    {"name", std::to_string(pack.diamonds) + (colourful ? "彩钻" : "钻石")},
                    {"price", std::to_string(pack.price)},
                    {"diamonds", pack.diamonds},
                    {"giveDiamonds", pack.gift},
                    {"index", index}};
        if (colourful)
            row["prop"] = {{{"id", kColourful}, {"num", pack.diamonds}}, {{"id", kColourfulGift}, {"num", pack.gift}}};
        list.push_back(row);
        ++index;
    }
    return ok({{"list", list}, {"colorfulDiamonds", numberOf(call.account["wallet"], "colorful")}});
}

void sellPacks() {
    int index = 0;
    for (const Pack& pack : kPacks) {
        // The pack for 30 yuan gives 300 + 30 = 330. The functions below keep a copy of this sum,
        // as they run long after the loop has ended.
        int64_t all = pack.diamonds + pack.gift;
        sell({.id = kFirstPack + index, .name = "钻石", .price = pack.price, .give = [all](Call& call) {
                  reward(call, {.diamonds = all});
              }});
        sell({.id = kFirstColourful + index, .name = "彩钻", .price = pack.price, .give = [all](Call& call) {
                  ordered& wallet = call.account["wallet"];
                  // Colourful diamonds have their own balance in the wallet, while the plain ones
                  // go through `reward`.
                  wallet["colorful"] = numberOf(wallet, "colorful") + all;
              }});
        ++index;
    }
}

// Adds 1 for each total that is reached: 100 yuan covers 6, 30 and 98, which makes level 3.
int vipLevel(int64_t paid) {
    int level = 0;
    for (int needed : kLevels) level += paid >= needed;
    return level;
}

// One order is one purchase, however often the phone has to tell it.
ordered pay(Call& call) {
    const Product* product = productById(int(numberOf(call.params, "productId")));
    if (!product) return refused(kNoSuchProduct, "商品不存在");
    ordered& recharge = call.account["recharge"];
    std::string order = textOf(call.params, "orderId");
    ordered& orders = recharge["orders"];
    // An order that is already booked gets the same answer as a new one, but nothing is added or
    // given again.
    if (!order.empty() && std::find(orders.begin(), orders.end(), order) != orders.end())
        return ok({{"orderId", order}});
    // Comes after the check for repeated orders. Otherwise a subscription that has just been
    // booked could be refused when the phone reports it again. Nothing has been written so far, so
    // a refusal leaves the account unchanged.
    if (std::string why = product->refuse ? product->refuse(call) : ""; !why.empty())
        return refused(kRepeatedSubscription, why);
    orders.push_back(order);
    // The newest orders are at the end, so the oldest one leaves when the 101st arrives.
    if (orders.size() > kOrdersKept) orders.erase(orders.begin());
    // The VIP level isn't stored. It follows from this total whenever it is asked for.
    recharge["total"] = numberOf(recharge, "total") + product->price;
    ordered& bought = recharge["bought"];
    std::string id = std::to_string(product->id);
    bought[id] = numberOf(bought, id.c_str()) + 1;
    // Comes after the booking, so the product's own function already finds the new total and the
    // new count.
    product->give(call);
    return ok({{"orderId", order}});
}

Feature wallet("wallet", [](Replies& on) {
    // `vipLevels` reads `recharge` without creating it, so new accounts need it from the start.
    on.newAccount([](ordered& account) {
        account["recharge"] = {{"total", 0}, {"bought", ordered::object()}, {"orders", ordered::array()}};
    });
    sellPacks();
    on.link("colorful_list", [](Call& call) { return packs(call, true); });
    on.link("shopList", [](Call& call) {
        // Without a `showId` the main shop is meant. Other shops get an empty list, not an error.
        bool main = numberOf(call.params, "showId", 1) == 1;
        return main ? packs(call, false) : ok({{"list", ordered::array()}});
    });
    on.link("pay", pay);
    on.link("vvipInfo", [](Call& call) { return ok(vipLevels(call.account)); });
    on.link("center_vip_info", [](Call& call) {
        return ok({{"vip_surplus_time", vipSeconds(call.account, call.server.now())}});
    });
    on.link("youyi_adAck", [](Call&) { return ok({{"ackResult", true}}); });
});
}  // namespace

// A product with an id that is already in use replaces the earlier one.
void sell(Product product) { products()[product.id] = std::move(product); }

// The pointer leads into the map and stays valid when more products are added. It is null for an
// unknown id.
const Product* productById(int id) {
    auto found = products().find(id);
    return found == products().end() ? nullptr : &found->second;
}

ordered vipLevels(const ordered& account) {
    ordered levels = ordered::array();
    // Levels count from 1 and `kLevels` from 0. Both bonuses grow by 200 a level, so level 3 has
    // 600.
    for (int level = 1; level <= int(std::size(kLevels)); ++level)
        levels.push_back(
            {{"lv", level},
             {"amount", kLevels[level - 1]},
             {"privilege", {{{"type", 1}, {"value", 200 * level}}, {{"type", 2}, {"value", 200 * level}}}}});
    const int64_t paid = numberOf(account.at("recharge"), "total");
    return {{"lv", vipLevel(paid)}, {"amount", paid}, {"config", levels}, {"redPackageNum", 0}, {"tips", false}};
}
