#pragma once
// What the player buys for money, as PayManage.h sells it and lists of goods have it.

#include <string>

#include "engine/io/Json.h"

struct Purchase {
    enum PayType : int { blue = 1, weChat = 2, channel = 7 };
    int id = 0;  // of the product; 0: there is none
    std::string name;
    Json price;  // in yuan, as the server lists it
    PayType payType = channel;
    std::string prop_id;  // the item that the player chose, where there is a choice
    Json expandData;      // passed on as it is
    bool fromAdv = false;
    int priceType = 0;        // 2: a subscription by the channel's own rules
    int weChatProductId = 0;  // the product instead where WeChat pays, which knows no subscriptions; 0: the same

    static Purchase of(const Json& row) {  // of a list of goods
        return {.id = int(row["id"].integer()), .name = row["name"].text(), .price = row["price"]};
    }
};
