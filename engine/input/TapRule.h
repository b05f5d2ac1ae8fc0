#pragma once
// Blocks clicks that the player meant for something else. TapWindow.h describes the rule.

#include <vector>

#include "engine/scene/Node.h"

class TapRule {
public:
    // The clicks of one finger when it is lifted.
    struct Tap {
        bool stoppedGlide = false;        // it has stopped a fast scrolling list
        std::vector<Weak<Node>> windows;  // in which it has clicked something
        bool costly = false;              // it has clicked something that costs something
        bool infoOnly = true;             // it has clicked only info windows
    };
    void begin() { costlyBlocked_ = false; }                  // a finger is lifted
    bool tryClick(Tap& tap, const Node& widget, Vec2 point);  // false if the click is blocked
    // The current click puts something else under the finger.
    void blockCostly() { costlyBlocked_ = true; }
    void end(Tap tap, Vec2 point);  // after the finger's last click

    // True if the player probably meant something else.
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
