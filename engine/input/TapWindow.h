#pragma once
// A window that opens and closes under the finger: a second tap that comes at once was meant for it, not for what lies
// there now. So for 0.4 s after a click only the window that had it can be clicked at that spot, and for a second nothing
// that costs in another one; but whoever tapped a price may answer the question about it. After `Input::swapped()` nothing
// that costs in any window: the next row has moved up, or what was free has a price now. And a finger that stops a list in
// full glide clicks nothing that costs: it hasn't chosen what lies there. Only clicks are held back, never touches.

class Node;

class TapWindow {
public:
    virtual ~TapWindow() = default;
    virtual bool isCostly(const Node& widget) const = 0;  // it shows a price, or is final (Node::setFinal)
};
