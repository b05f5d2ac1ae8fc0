#pragma once
// In-app purchases: what is sold for real money. A feature lists its products where it registers its links; the link "pay"
// counts and hands over.
//
//     sell({.id = 301, .name = "周卡", .price = 12, .give = [](Call& call) { reward(call, {.props = {{ItemId::vipWeek,
//     1}}}); }});

#include <functional>
#include <string>
#include <vector>

#include "server/Money.h"

struct Product {
    int id = 0;
    std::string name;
    int price = 0;  // yuan
    std::function<void(Call&)> give;
    std::function<std::string(Call&)> refusalReason;  // why this player may not buy it now; "" or none: may
};

void sell(Product product);
const Product* productById(int id);
void recordPayment(Call& call, const Product& product, int yuan);  // the link "pay" does so, and what renews itself
// Runs at each payment, after it was counted.
struct OnPayment {
    OnPayment(void (*fn)(Call& call));
};
// A list of its own in the shop, by the number that the game asks for.
void listGoods(int showId, std::function<Json(Call&)> rows);
int64_t timesBought(const Json& account, int product);

// Goods as the game lists them: {gold, diamonds, prop}, or all of them as items.
Json contentOf(const Goods& goods);
Json itemsOf(const Goods& goods);
// What was bought, and a skin for good; who has it already gets so many of its pieces. What that adds to the dress
// value is still to be told (Dress.h): no reply goes with a payment.
constexpr int kSkinPieces = 30;
constexpr int kPresentSkinStyle =
    2;  // the `style` of a reward whose new skin has a stage of its own, to be worn at once
Json grantPurchase(Call& call, Goods goods, int skin = 0);
Prop skinOrPieces(const Json& account, int skin);  // what of these this player would get
