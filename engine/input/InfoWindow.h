#pragma once
// A window that only shows information, such as what a prize does. The next tap closes it, wherever it is. That tap
// blocks clicks on other windows at its place for 0.4 s, but it doesn't block prices for a second (TapWindow.h). So the
// player can quickly look at one prize after another.

#include "engine/input/TapWindow.h"

class InfoWindow : public TapWindow {
public:
    bool isCostly(const Node&) const override { return false; }
};
