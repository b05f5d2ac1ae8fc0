#pragma once
// In-app purchases. A feature lists its products where it registers its links. The link "pay" records each payment and
// calls `give`.
//
//     addProduct({.id = 301, .name = "周卡", .price = 12, .give = [](Call& call) {
//         reward(call.account, call.server.now(), {.props = {{ItemId::vipWeek, 1}}});
//     }});

#include <functional>
#include <string>
#include <vector>

#include "server/Money.h"

struct Product {
    int id = 0;
    std::string name;
    int price = 0;  // yuan
    // The price of the same goods as a subscription, or 0. If the phone can't sell subscriptions, it sells this product
    // for that price.
    int subscriptionPrice = 0;
    std::function<void(Call&)> give;
    // Returns why this player can't buy the product now, or "". May be empty.
    std::function<std::string(Call&)> refusalReason;
};

void addProduct(Product product);
const Product* productById(int id);
// Records a payment. The link "pay" calls this, and so does a subscription that renews itself.
void recordPayment(Call& call, const Product& product, int yuan);
// Registers one of the shop's lists, by the number with which the game asks for it.
void addShopList(int showId, std::function<Json(Call&)> rows);
int64_t timesBought(const Json& account, int product);

// Return goods in the form of replies: {gold, diamonds, prop}, or all of them as a list of items.
Json contentOf(const Goods& goods);
Json itemsOf(const Goods& goods);
constexpr int kSkinPieces = 30;       // how many pieces replace a skin that the player already has
constexpr int kPresentSkinStyle = 2;  // the `style` of a reward whose new skin the game presents on a stage
// Rewards the player for a payment, with a skin for good if `skin` is given. A player who already has the skin gets
// pieces of it. A payment has no reply with `dressInfo`, so the next reward reports the new dress value (Dress.h).
Json grantPurchase(Call& call, Goods goods, int skin = 0);
Prop skinOrPieces(const Json& account, int skin);  // the skin, or the pieces that this player gets instead
