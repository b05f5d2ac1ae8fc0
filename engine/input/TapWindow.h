#pragma once
// A window that ignores taps that were meant for another one. When a window opens or closes, a quick second tap may hit
// something that the player hasn't seen yet. So, after a click, clicks at the same place are blocked:
// - for 0.4 s in all other windows;
// - for 1 s on anything that costs something in other windows. If the click was on a price, the player may then confirm
//   it in a window that asks about it;
// - for 1 s on anything that costs something in all windows, if the click handler has called
//   `Input::blockCostlyClicks()` because another row or price is now under the finger.
//
// A tap that stops a fast scrolling list never clicks anything that costs something. Only clicks are blocked, touches
// are not.

class Node;

class TapWindow {
public:
    virtual ~TapWindow() = default;
    // True if the widget shows a price or is final (Node::setFinal).
    virtual bool isCostly(const Node& widget) const = 0;
};
