#pragma once
// Decides how many ticks to run for each displayed frame. On average, the ticks follow the clock exactly. Frames that
// come a little early or late get the usual number, so motion stays smooth. After a stall, only a few ticks are caught
// up, unless the display itself is slow.

#include <algorithm>

class Pace {
public:
    static constexpr int kMaxTicks = 4;            // in one frame
    static constexpr int kMaxTicksWhenSlow = 120;  // while the display is slow

    // Returns how many ticks to run now. `ticksPassed` is the time since the last call.
    int ticksDue(double ticksPassed) {
        owed_ += ticksPassed;
        if (owed_ < kTolerance) return 0;
        int due = std::max(1, int(owed_ + kTolerance));
        owed_ -= due;
        return std::min(due, slow_ > 1 ? kMaxTicksWhenSlow : kMaxTicks);
    }
    // Call this after each displayed frame, with the time that the display took. Some desktops show a covered window
    // only once a second.
    void frameShown(double ticks) { slow_ = ticks > kMaxTicks ? slow_ + 1 : 0; }
    double ticksUntilNext() const { return 1 - owed_; }  // counted from the last call of `ticksDue`

private:
    // A tick may run as soon as this part of it has passed, or with the previous one if only this part is missing.
    static constexpr double kTolerance = 0.1;
    // Ticks that have passed but were not run. Negative after an early tick.
    double owed_ = 0;
    int slow_ = 0;  // slow frames in a row
};
