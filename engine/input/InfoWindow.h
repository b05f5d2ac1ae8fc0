#pragma once
// A window that only shows information, such as what a prize does. A tap anywhere closes it. For 0.4 s, that tap blocks
// clicks on other windows at the same place. Unlike other taps, it doesn't block prices for a whole second
// (TapWindow.h). So the player can quickly look at one prize after another.

#include "engine/input/TapWindow.h"

class InfoWindow : public TapWindow {
public:
    bool isCostly(const Node&) const override { return false; }
};
