#pragma once
// PMG: purchases. The player chooses how to pay, the phone takes the money, and the screen that sold
// the goods credits them.
//
//     PMG::buy(this, Purchase::of(row), [reward = row](OfferPanel* here) {
//         AM::showCommonAward(reward, {.hidden = !here});
//         if (here) here->showSoldOut();
//     });

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "src/base/texts/Languages.h"
#include "src/parts/requests/Purchase.h"

class Node;
class Reply;

namespace PMG {
void init();  // at each login: no purchase is left to repeat

enum class PayStep { choosing, closed, chosen, paid, failed };
struct BuyPara {
    double creditDelay = 0.3;     // from the phone's answer until the goods are credited
    bool isSubscription = false;  // who has subscribed already is told nothing
    // For screens that count it; only while they are there. Choosing and closing know no kind of payment yet.
    std::function<void(PayStep step, Purchase::PayType payType)> onStep;
    std::function<void(const std::string& id)> onOrdered = {};  // once paid, while the screen is there: the order's id
    // Asks what is bought by now: no answer came, and it may be paid all the same, or the server sells it no more.
    std::function<void()> onUncertain = {};
    const char* failure = LG::chargeFailed;  // what the player reads then
};
bool isBuying(Node* screen);  // a purchase is under way there
// From the tap on a price to the goods. One purchase at a time a screen: until its result is applied, others do
// nothing. `paid` credits what was sold, once. It gets the screen, or null when that has gone or is just leaving. A new
// login has the goods in its record: then nobody is called.
template <class Screen>
void buy(Screen* screen, Purchase goods, std::type_identity_t<std::function<void(Screen* here)>> paid,
         BuyPara para = {});

// --- The parts of it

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
void handleLatePayment();  // the phone has heard from the server after all

void buyFor(Node* screen, Purchase goods, std::function<void(bool here)> paid, BuyPara para);
template <class Screen>
void buy(Screen* screen, Purchase goods, std::type_identity_t<std::function<void(Screen* here)>> paid, BuyPara para) {
    buyFor(
        screen, std::move(goods), [screen, paid = std::move(paid)](bool here) { paid(here ? screen : nullptr); },
        std::move(para));
}
}  // namespace PMG
