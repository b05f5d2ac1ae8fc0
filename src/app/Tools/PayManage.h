#pragma once
// PMG: purchases. The player chooses how to pay, the phone takes the money, and the screen that sold the goods credits
// them.

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Node;
class Reply;

struct Purchase {
    enum PayType : int { blue = 1, weChat = 2, channel = 7 };
    int id = 0;  // of the product; 0: there is none
    std::string name, price;
    PayType payType = channel;
    std::string prop_id;  // the item that the player chose, where there is a choice
    Json expandData;      // passed on as it is
    bool fromAdv = false;
    int priceType = 0;  // 2: a subscription by the channel's own rules
};

namespace PMG {
void init();  // at each login: no purchase is left to repeat

// Only the Android base package has a choice; elsewhere `channel` is called at once. `closed`: the player buys nothing.
struct PayTypes {
    std::function<void()> channel, closed, weChat, blue;
};
void openPayTypeCsb(Node* parent, Vec2 pos, PayTypes types);

// `callBack` gets every answer of the login it was asked in, also when the screen has gone: it credits the player's
// data, and touches no screen without asking whether it is still there. `result` 0 is paid; -2: the player binds an
// account first, and the same purchase follows. `button` is dead meanwhile.
using Paid = std::function<void(const Reply&)>;
void pay(const Purchase& data, Paid callBack, Node* button = nullptr);
void doLastPay();
}  // namespace PMG
