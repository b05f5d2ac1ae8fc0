#pragma once
// What a chest of the treasure hunt holds, beside it. A tap anywhere closes it, and goes on to what lies below.

#include "src/parts/windows/BaseGame.h"
#include "src/screens/xunbao/Hunt.h"

class XunbaoItemTipPanel : public BaseGame {
public:
    XunbaoItemTipPanel(HuntChest chest, Vec2 top) : chest_(std::move(chest)), top_(top) {}
    void onEnter() override;

private:
    HuntChest chest_;
    Vec2 top_;  // the middle of the chest's upper edge, on the screen
};
