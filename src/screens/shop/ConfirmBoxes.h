#pragma once
// Asks before diamonds or gold are spent on items that the player lacks. If the player can't pay, a screen opens that
// sells the currency.

#include <functional>

#include "src/features/shop/TooExpensive.h"
#include "src/parts/windows/BaseGame.h"

struct MissingItems {
    int64_t propId = 0;
    AM::Money payType = AM::Money::gold;
    double payNum = 0, propNum = 0;  // the price, and how many items are missing
    // Called when the player agrees and can pay. It buys the items and closes the box.
    std::function<void()> callBack;
    std::function<void()> callBack2;  // called when the player closes the box
};

class PropUnEnouthPanel : public BaseGame {
public:
    explicit PropUnEnouthPanel(MissingItems missing) : missing_(std::move(missing)) { setName("PropUnEnouthPanel"); }
    void onEnter() override;

private:
    MissingItems missing_;
};
