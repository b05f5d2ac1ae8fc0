#pragma once
// How many ticks a displayed frame runs. Over time they keep to the clock exactly; frames that come a little early or
// late still get the same number each, so motion stays even. After a stall a few are caught up and the rest is dropped;
// only where it is the display that takes its time with each picture, all are run.

#include <algorithm>

class Pace {
public:
    static constexpr int kMaxTicks = 4;            // in one frame
    static constexpr int kMaxTicksWhenSlow = 120;  // ... where it waits for the display

    int due(double ticksPassed) {
        owed_ += ticksPassed;
        if (owed_ < kEarly) return 0;
        int due = std::max(1, int(owed_ + kEarly));
        owed_ -= due;
        return std::min(due, slow_ > 1 ? kMaxTicksWhenSlow : kMaxTicks);
    }
    // The display took so many ticks for a picture. Some desktops take one a second from a covered window.
    void frameShown(double ticks) { slow_ = ticks > kMaxTicks ? slow_ + 1 : 0; }
    double ticksUntilNext() const { return 1 - owed_; }  // in ticks, from the last call of `due` until the next one is

private:
    static constexpr double kEarly = 0.1;  // a tick may run ahead of its time by the rest of it
    double owed_ = 0;
    int slow_ = 0;  // pictures in a row
};
