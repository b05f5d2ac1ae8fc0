#pragma once
// Shows the contents of a treasure hunt's chest, above the chest. A tap anywhere closes it, and also reaches what is
// below.

#include "src/parts/windows/BaseGame.h"
#include "src/screens/xunbao/Hunt.h"

class XunbaoItemTipPanel : public BaseGame {
public:
    XunbaoItemTipPanel(HuntChest chest, Vec2 top) : chest_(std::move(chest)), top_(top) {}
    void onEnter() override;

private:
    HuntChest chest_;
    Vec2 top_;  // the middle of the chest's upper edge, in world coordinates
};
