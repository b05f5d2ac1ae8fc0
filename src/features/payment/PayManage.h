#pragma once
// PMG: purchases for money. The player chooses how to pay, the phone takes the money, and the screen that sold the
// goods credits them.
//
//     PMG::buy(this, Purchase::of(row), [reward = row](OfferPanel* screen) {
//         AM::showCommonAward(reward, {.hidden = !screen});
//         if (screen) screen->showSoldOut();
//     });

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "src/base/texts/Languages.h"
#include "src/parts/requests/Purchase.h"

class Node;
class Reply;

namespace PMG {
void init();  // called at each login; forgets the last purchase

enum class PayStep { choosing, closed, chosen, paid, failed };
struct BuyPara {
    double creditDelay = 0.3;     // seconds from the phone's answer until the goods are credited
    bool isSubscription = false;  // a refusal shows no toast: the player has subscribed already
    // For analytics, while the screen is open. `payType` is unknown in the steps `choosing` and `closed`.
    std::function<void(PayStep step, Purchase::PayType payType)> onStep;
    // Called with the order's id after the payment, while the screen is open.
    std::function<void(const std::string& id)> onOrdered = {};
    // Called if the payment got no answer or was refused. The player may still have bought the goods, so load the
    // offers again.
    std::function<void()> onUncertain = {};
    const char* failure = LG::chargeFailed;  // toast after a failure
};
bool isBuying(Node* screen);  // whether a purchase is in progress on the screen
// Lets the player choose how to pay, and sells `goods`. A screen makes one purchase at a time; until its result has
// been applied, further calls do nothing. `onPaid` credits the goods, once. It gets the screen, or null if it has
// closed. After a new login it isn't called, because the player's data contains the goods.
template <class Screen>
void buy(Screen* screen, Purchase goods, std::type_identity_t<std::function<void(Screen* openScreen)>> onPaid,
         BuyPara para = {});

// --- Steps of a purchase

// Only the Android base package offers a choice; elsewhere, `channel` is called at once. `closed`: the player buys
// nothing.
struct PayTypes {
    std::function<void()> channel, closed, weChat, blue;
};
void openPayTypeCsb(Node* parent, Vec2 pos, PayTypes types);

// `callBack` gets each answer that arrives before the next login, even if the screen has closed, so check that a screen
// still exists. `result` is 0 if the purchase is paid, and -2 if the player must bind an account before it is repeated.
// `button` is disabled meanwhile.
using PaymentCallback = std::function<void(const Reply&)>;
void pay(const Purchase& data, PaymentCallback callBack, Node* button = nullptr);
void doLastPay();          // repeats a purchase after the player has bound an account
void handleLatePayment();  // called when an order that got no answer turns out to be paid

void buyFor(Node* screen, Purchase goods, std::function<void(bool isOpen)> onPaid, BuyPara para);
template <class Screen>
void buy(Screen* screen, Purchase goods, std::type_identity_t<std::function<void(Screen* openScreen)>> onPaid,
         BuyPara para) {
    buyFor(
        screen, std::move(goods),
        [screen, onPaid = std::move(onPaid)](bool isOpen) { onPaid(isOpen ? screen : nullptr); }, std::move(para));
}
}  // namespace PMG
