#pragma once
// What is sold for real money. A feature lists its products where it registers its links; the link "pay" counts and
// hands over.
//
//     sell({.id = 301, .name = "周卡", .price = 12, .give = [](Call& call) { reward(call, {.props = {{ItemId::vipWeek,
//     1}}}); }});

#include <functional>
#include <string>

#include "server/LocalServer.h"

struct Product {
    int id = 0;
    std::string name;
    int price = 0;  // yuan
    std::function<void(Call&)> give;
    std::function<std::string(Call&)> refuse;  // why this player may not buy it now; "" or none: may
};

void sell(Product product);
const Product* productById(int id);

// What all payments together have earned: the player's VIP level, and what each level brings.
Json vipLevels(const Json& account);
