#pragma once
// Blocks clicks that the player meant for something else. TapWindow.h describes the rule.

#include <vector>

#include "engine/scene/Node.h"

class TapRule {
public:
    // All clicks of one finger when it is lifted.
    struct Tap {
        bool stoppedGlide = false;        // the touch has stopped a fast scrolling list
        std::vector<Weak<Node>> windows;  // the windows in which something was clicked
        bool costly = false;              // something that costs something was clicked
        bool infoOnly = true;             // only info windows were clicked
    };
    void begin() { costlyBlocked_ = false; }                  // call this when a finger is lifted
    bool tryClick(Tap& tap, const Node& widget, Vec2 point);  // false if the click is blocked
    // Call this in a click handler that puts something else under the finger.
    void blockCostly() { costlyBlocked_ = true; }
    void end(Tap tap, Vec2 point);  // call this after the finger's last click

    // Returns true if the player probably meant something else.
    bool isBlocked(const Node& widget, Vec2 point) const;
    void reset() { clicks_.clear(); }

private:
    struct Click {
        Tap tap;
        Vec2 point;
        uint64_t tick = 0;
        bool costlyBlocked = false;
    };
    std::vector<Click> clicks_;  // during the last second
    bool costlyBlocked_ = false;
};
