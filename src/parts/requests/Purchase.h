#pragma once
// A product that the player buys for money. PayManage.h sells it.

#include <string>

#include "engine/io/Json.h"

struct Purchase {
    enum PayType : int { blue = 1, weChat = 2, channel = 7 };
    int id = 0;  // of the product; 0 if there is none
    std::string name;
    Json price;  // in yuan, as the server lists it
    PayType payType = channel;
    std::string prop_id;  // the item that the player chose, if there is a choice
    Json expandData;      // passed on unchanged
    bool fromAdv = false;
    int priceType = 0;        // 2 for a subscription under the channel's own rules
    int weChatProductId = 0;  // the product to sell through WeChat, which has no subscriptions; 0 for the same one

    static Purchase of(const Json& row) {  // from a row of the server's product list
        return {.id = int(row["id"].integer()), .name = row["name"].text(), .price = row["price"]};
    }
};
