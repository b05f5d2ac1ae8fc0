#pragma once
// A window that only tells something, such as what a prize does: one tap opens it, the next one anywhere closes it. That
// tap chose nothing below, so it holds back what lies there for 0.4 s, prices too, but nothing for a second (TapWindow.h):
// who goes from prize to prize isn't held up.

#include "engine/input/TapWindow.h"

class InfoWindow : public TapWindow {
public:
    bool isCostly(const Node&) const override { return false; }
};
