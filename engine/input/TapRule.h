#pragma once
// Keeps the rule of TapWindow.h: knows the clicks of the last second, and holds back what they were not meant for.

#include <vector>

#include "engine/scene/Node.h"

class TapRule {
public:
    // What one finger clicks as it is lifted.
    struct Tap {
        bool stoppedGlide = false;        // a list in full glide
        std::vector<Weak<Node>> windows;  // that had a click
        bool costly = false;              // something that costs was clicked
        bool infoOnly = true;             // nothing but windows that only tell something
    };
    void begin() { costlyBlocked_ = false; }               // a finger is lifted
    bool click(Tap& tap, const Node& widget, Vec2 point);  // false: it is held back
    void blockCostly() { costlyBlocked_ = true; }          // something else will lie there after this click
    void end(Tap tap, Vec2 point);                         // all have heard of it

    bool isBlocked(const Node& widget, Vec2 point) const;  // a click on it belongs to a window that was there before it
    void reset() { clicks_.clear(); }

private:
    struct Click {
        Tap tap;
        Vec2 point;
        uint64_t tick = 0;
        bool costlyBlocked = false;
    };
    std::vector<Click> clicks_;  // of the last second
    bool costlyBlocked_ = false;
};
