#pragma once
// Keeps the rule of TapWindow.h: knows the clicks of the last second, and holds back what they were not meant for.

#include <vector>

#include "engine/scene/Node.h"

class TapRule {
public:
    // What one finger clicks as it is lifted.
    struct Tap {
        bool stopped = false;             // a list in full glide
        std::vector<Weak<Node>> windows;  // that had a click
        bool dear = false;                // something that costs was clicked
        bool told = true;                 // nothing but windows that only tell something
    };
    void begin() { swapped_ = false; }                     // a finger is lifted
    bool click(Tap& tap, const Node& widget, Vec2 point);  // false: it is held back
    void swapped() { swapped_ = true; }                    // something else will lie there after this click
    void end(Tap tap, Vec2 point);                         // all have heard of it

    bool tooSoon(const Node& widget, Vec2 point) const;  // a click on it belongs to a window that was there before it
    void reset() { clicks_.clear(); }

private:
    struct Click {
        Tap tap;
        Vec2 point;
        uint64_t tick = 0;
        bool swapped = false;
    };
    std::vector<Click> clicks_;  // of the last second
    bool swapped_ = false;
};
