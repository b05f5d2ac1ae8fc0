#pragma once
// The shops that take coins from the bag, family coins above all: their goods as the game server tells them.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct Commodity {
    explicit Commodity(const Json& record);
    Json index, uniqueId;  // sent back to buy it
    struct Amount {
        Amount() = default;
        explicit Amount(const Json& record);
        int64_t itemId = 0, itemNum = 0;
        int itemType = 0;  // BD::ITEM_TYPE
        double debrisNeed = 1;
    };
    Amount item, cost, discountCost;  // what one gets, the full price and what is paid
    int64_t discount = 100;           // percent of the full price
    enum : int { normal = 1, soldOut, owned };
    int status = normal;
    bool limited = false;
    int64_t left = 0;  // purchases, when it is limited
};

struct ItemShopInfo {
    Json shopType;
    int64_t refreshTime = 0;  // in seconds
    std::vector<Commodity> commodities;
};

namespace ItemShopService {
inline const std::string GET_ITEM_SHOP_LIST = "GET_ITEM_SHOP_LIST";  // another list is there
inline ItemShopInfo shop;                                            // the last one that came, of whichever shop
void c2sItemShopList(const Json& shopType);
void c2sItemShopBuy(const Commodity& commodity);
}  // namespace ItemShopService
