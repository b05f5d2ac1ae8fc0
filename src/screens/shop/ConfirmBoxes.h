#pragma once
// What asks before diamonds or gold are spent on something that a screen needs. Who cannot pay is sent to where there
// is more.

#include <functional>

#include "src/features/shop/TooExpensive.h"
#include "src/parts/windows/BaseGame.h"

struct MissingItems {
    int64_t propId = 0;
    AM::Money payType = AM::Money::gold;
    double payNum = 0, propNum = 0;   // the price, and how many are missing
    std::function<void()> callBack;   // the player agrees and can pay: its opener buys, and takes the box away
    std::function<void()> callBack2;  // the player has closed the box
};

class PropUnEnouthPanel : public BaseGame {
public:
    explicit PropUnEnouthPanel(MissingItems missing) : missing_(std::move(missing)) { setName("PropUnEnouthPanel"); }
    void onEnter() override;

private:
    MissingItems missing_;
};
