// Recharge: the diamond packs, the catalogue of all products, and the payments.

#include <algorithm>

#include "server/Economy.h"
#include "server/Players.h"
#include "server/ProductCatalog.h"
#include "server/Products.h"

namespace {
// Keeps one catalogue of products and shop lists for the whole process, which features fill
// through `addProduct` and `addShopList`. A payment looks up its product there, passes the checks
// for repeated orders and refusals, is recorded in the account, and only then hands out the goods.
// The diamond packs are ordinary products in that catalogue, built from the same price list as the
// rows shown in the shop.
constexpr int kRepeatedSubscription = -3, kNoSuchProduct = 404;  // error codes
// `kMainShop`: number of the shop's list with the diamond packs; the others: ids of the first products
constexpr int kMainShop = 1, kFirstPack = 1, kFirstColorful = 101;
constexpr int kColorful = 52, kColorfulGift = 53;                          // items
constexpr size_t kOrdersKept = 100, kDaysKept = 100, kLongestOrder = 200;  // limits for an account's record of payments

const int64_t kDiamondsAYuan = Economy::amount("diamondsAYuan");
constexpr int64_t kPointsAYuan = 10;  // on the recharge board

struct Pack {
    int price;
    int64_t diamonds, gift;  // `gift`: added for free
};
// Each key is a price in yuan and each value the total of diamonds, so the gift is what exceeds
// the plain rate. At 10 diamonds a yuan, a pack of 6 yuan with a total of 80 has 60 paid and 20
// free.
std::vector<Pack> packList() {
    std::vector<Pack> packs;
    for (const auto& [price, total] : Economy::at("packs").members()) {
        const int yuan = std::atoi(price.c_str());
        const int64_t diamonds = yuan * kDiamondsAYuan;
        packs.push_back({yuan, diamonds, total.integer() - diamonds});
    }
    return packs;
}

struct ProductCatalogue {
    std::map<int, Product> products;
    std::map<int, std::function<Json(Call&)>> lists;
    std::vector<std::string> duplicates;
};
// The static is built on the first call, so products can be added no matter in which order the
// files' globals are initialised.
ProductCatalogue& catalogue() {
    static ProductCatalogue all;
    return all;
}

Json packs(Call& call, bool colorful) {
    Json list = Json::list();
    int index = 0;
    for (const Pack& pack : packList()) {
        // The id comes from the position in `packList`, and `sellPacks` must count the same way,
        // or the player pays for another pack than the one shown. The third pack is 3 for diamonds
        // and 103 for colorful ones. More than 100 packs would make the two ranges overlap.
        Json row{{"id", (colorful ? kFirstColorful : kFirstPack) + index},
                 {"name", std::to_string(pack.diamonds) + (colorful ? "彩钻" : "钻石")},
                 {"price", std::to_string(pack.price)},
                 {"diamonds", pack.diamonds},
                 {"giveDiamonds", pack.gift},
                 {"index", index}};
        if (colorful)
            row.set("prop", Json::list({{{"id", kColorful}, {"num", pack.diamonds}},
                                        {{"id", kColorfulGift}, {"num", pack.gift}}}));
        list.push(std::move(row));
        ++index;
    }
    return ok({{"list", std::move(list)}, {"colorfulDiamonds", call.account["wallet"]["colorful"].integer()}});
}

void sellPacks() {
    int index = 0;
    for (const Pack& pack : packList()) {
        // The handlers run long after this loop, so they capture the total by value.
        int64_t total = pack.diamonds + pack.gift;
        addProduct({.id = kFirstPack + index, .name = "钻石", .price = pack.price, .give = [total](Call& call) {
                        reward(call.account, call.server.now(), {.diamonds = total});
                    }});
        addProduct({.id = kFirstColorful + index, .name = "彩钻", .price = pack.price, .give = [total](Call& call) {
                        // This is the number that `packs` reports as `colorfulDiamonds`.
                        Json& wallet = call.account.ensure("wallet");
                        wallet.addTo("colorful", total);
                    }});
        ++index;
    }
}

// Returns what an order cost. The price in the order only tells which of the product's prices the player has paid.
int priceOf(const Json& order, const Product& product) {
    // A `subscriptionPrice` of 0 means there is none. If a product costs 30, or 18 by
    // subscription, an order with 18 counts as 18, and one with any other number as 30.
    const bool paidAsSubscription = product.subscriptionPrice && order["price"].integer() == product.subscriptionPrice;
    return paidAsSubscription ? product.subscriptionPrice : product.price;
}

// Records a payment and hands out the product. The phone may report an order several times, but it counts only once.
Json pay(Call& call) {
    const Product* product = productById(call.number("productId"));
    if (!product) return refused(kNoSuchProduct, "商品不存在");
    Json& recharge = call.account.ensure("recharge");
    std::string order = call.params["orderId"].text();
    if (order.size() > kLongestOrder) return refused(kNoSuchProduct, "订单不存在");
    Json& orders = recharge.ensure("orders");
    // This must come before the refusal check. A repeated report of a king pass order would
    // otherwise be refused because the first one already made the player king.
    if (!order.empty() && orders.contains(order)) return ok({{"orderId", order}}).set("repeated", true);
    if (std::string why = product->refusalReason ? product->refusalReason(call) : ""; !why.empty())
        return refused(kRepeatedSubscription, why);
    orders.push(order);
    // The 101st order pushes out the first in the list, so a repeat is recognised only among the
    // last 100 orders.
    if (orders.size() > kOrdersKept) orders.erase(0);
    // The payment handlers run in here, so they see the account before it has the product.
    recordPayment(call, *product, priceOf(call.params, *product));
    product->give(call);
    return ok({{"orderId", order}});
}

Feature wallet("wallet", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("recharge", {{"total", 0}, {"bought", Json::object()}, {"orders", Json::list()}});
    });
    sellPacks();
    on.link("colorful_list", [](Call& call) { return packs(call, true); });
    on.link("shopList", [](Call& call) {
        // A request without `showId` gets the diamond packs, and an unknown number gets an empty
        // list instead of an error.
        const int showId = call.number("showId", kMainShop);
        if (showId == kMainShop) return packs(call, false);
        auto rows = catalogue().lists.find(showId);
        return ok({{"list", rows == catalogue().lists.end() ? Json::list() : rows->second(call)}});
    });
    on.link("pay", pay);
    on.link("youyi_adAck", [](Call&) { return ok({{"ackResult", true}}); });
});
}  // namespace

void addShopList(int showId, std::function<Json(Call&)> rows) {
    // `emplace` keeps the first entry for a number. A second one is dropped, and its name is noted
    // in `duplicates`.
    if (!catalogue().lists.emplace(showId, std::move(rows)).second)
        catalogue().duplicates.push_back("list " + std::to_string(showId));
}
void addProduct(Product product) {
    // The id is copied first, because `product` is moved from before the message about a duplicate
    // needs it.
    const int id = product.id;
    if (!catalogue().products.emplace(id, std::move(product)).second)
        catalogue().duplicates.push_back("product " + std::to_string(id));
}
// Also empties the lists and the duplicates. Pointers from `productById` dangle afterwards.
void clearProductCatalogue() { catalogue() = {}; }
const std::vector<std::string>& catalogueDuplicates() { return catalogue().duplicates; }

void recordPayment(Call& call, const Product& product, int yuan) {
    Json& recharge = call.account.ensure("recharge");
    recharge.addTo("total", yuan);
    addScore(call.account, "recharge", yuan * kPointsAYuan, call.server.now());
    recharge.ensure("bought").addTo(std::to_string(product.id), 1);
    Json& today = recharge.ensure("days").ensure(std::to_string(gameDay(call.server.now())));
    // `all` is the day's sum and `most` its largest single payment: after 6 and 30 yuan they are
    // 36 and 30.
    today.addTo("all", yuan).set("most", std::max<int64_t>(today["most"].integer(), yuan));
    if (recharge["days"].size() > kDaysKept) recharge.ensure("days").erase(recharge["days"].members()[0].first);
    // Comes last, so that the handlers find this payment already counted in the totals.
    for (const auto& [handler] : call.server.handlers().payment) handler(call);
}

// Returns null for an unknown id. The pointer leads into the catalogue's map, where adding further
// products doesn't move it.
const Product* productById(int id) {
    auto found = catalogue().products.find(id);
    return found == catalogue().products.end() ? nullptr : &found->second;
}
