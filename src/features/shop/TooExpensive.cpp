/*
 * Checks a price against the player's stock of diamonds or coins, and reacts if it falls short.
 * `moneyNoEnoughTip` returns the verdict of `isTooExpensive` to its caller, with a notice and a
 * delayed panel as side effects.
 */
#include "src/features/shop/TooExpensive.h"

#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr double kShopWait = 0.5;  // the notice is read before the shop covers it
}

namespace AM {
// Any other type than diamonds is compared with the coins. A request without an answer may still
// change the balance, so until then the price isn't refused here.
bool isTooExpensive(Money type, double num) {
    return num > (type == Money::diamonds ? PD::user.diamond : PD::user.coin) && !IdempotentRequest::hasUnanswered();
}

bool moneyNoEnoughTip(Node* parent, Money type, double num, Node* asker) {
    if (!isTooExpensive(type, num)) return false;
    const bool diamonds = type == Money::diamonds;
    if (!parent) parent = Panels::layer();
    TipMg::showTip(diamonds ? LG::diamondbuzu : LG::coinbuzu);
    if (!parent) return true;
    (asker ? asker : parent)->after(kShopWait, ifValid(parent, [parent, diamonds] {
                                        // Diamonds lead to the shop, coins to the activity centre.
                                        // The panel may be null, hence the check before it is
                                        // added.
                                        Ref<BaseGame> shop = diamonds
                                                                 ? Panels::create("ShopPanel")
                                                                 : Panels::create("ActCenterPanel", {{"selType", -1}});
                                        if (shop) parent->addChild(shop);
                                    }));
    return true;
}
}  // namespace AM
