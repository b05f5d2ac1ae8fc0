/*
 * Compares a price with the player's diamonds or coins and leads a player who has too little to a
 * panel where more can be had. `moneyNoEnoughTip` asks `tooDear` first, shows the notice at once
 * and opens the panel after a delay.
 */
#include "src/features/shop/TooDear.h"

#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Booking.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr double kShopWait = 0.5;  // the notice is read before the shop covers it
}

namespace AM {
// A price equal to the balance is affordable: with 100 diamonds, 100 passes and 101 is too dear.
// While `Booking::unsure()` holds, no price counts as too dear.
bool tooDear(Money type, double num) {
    return num > (type == Money::diamonds ? PD::user.diamond : PD::user.coin) && !Booking::unsure();
}

bool moneyNoEnoughTip(Node* parent, Money type, double num, Node* asker) {
    if (!tooDear(type, num)) return false;
    const bool diamonds = type == Money::diamonds;
    if (!parent) parent = Panels::layer();
    TipMg::showTip(diamonds ? LG::diamondbuzu : LG::coinbuzu);
    // There is nowhere to put the panel, yet the answer stays true because the price is still too
    // high.
    if (!parent) return true;
    (asker ? asker : parent)->after(kShopWait, alive(parent, [parent, diamonds] {
                                        Ref<BaseGame> shop = diamonds
                                                                 ? Panels::create("ShopPanel")
                                                                 : Panels::create("ActCenterPanel", {{"selType", -1}});
                                        if (shop) parent->addChild(shop);
                                    }));
    return true;
}
}  // namespace AM
