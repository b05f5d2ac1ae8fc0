#pragma once
// The shops where the player pays with coins from the bag, mostly family coins. The game server sends their goods.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct Commodity {
    explicit Commodity(const Json& record);
    Json index, uniqueId;  // identify it in a purchase
    struct Amount {
        Amount() = default;
        explicit Amount(const Json& record);
        int64_t itemId = 0, itemNum = 0;
        int itemType = 0;  // BD::ITEM_TYPE
        double debrisNeed = 1;
    };
    Amount item, cost, discountCost;  // cost: the full price; discountCost: what the player pays
    int64_t discount = 100;           // percent of the full price
    enum : int { normal = 1, soldOut, owned };
    int status = normal;
    bool limited = false;
    int64_t left = 0;  // purchases left, if limited
};

struct ItemShopInfo {
    Json shopType;
    int64_t refreshTime = 0;  // in seconds
    std::vector<Commodity> commodities;
};

namespace ItemShopService {
inline const std::string GET_ITEM_SHOP_LIST = "GET_ITEM_SHOP_LIST";  // event: `shop` has changed
inline ItemShopInfo shop;                                            // the list that came last, of any shop
void c2sItemShopList(const Json& shopType);
void c2sItemShopBuy(const Commodity& commodity);
}  // namespace ItemShopService
