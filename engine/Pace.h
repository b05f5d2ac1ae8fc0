#pragma once
// How many ticks a displayed frame runs. Over time they keep to the clock exactly; frames that come a little early or
// late still get the same number each, so motion stays even. After a stall a few are caught up and the rest is dropped.

#include <algorithm>

class Pace {
public:
    static constexpr int kMost = 4;  // in one frame

    int due(double ticksPassed) {
        owed_ += ticksPassed;
        if (owed_ < kEarly) return 0;
        int due = std::max(1, int(owed_ + kEarly));
        owed_ -= due;
        return std::min(due, kMost);
    }
    double rest() const { return 1 - owed_; }  // in ticks, from the last call of `due` until the next one is

private:
    static constexpr double kEarly = 0.1;  // a tick may run ahead of its time by the rest of it
    double owed_ = 0;
};
