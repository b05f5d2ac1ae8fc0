#pragma once
// Tries what an impatient finger would pay. At each tap of a play script two copies of the program go on from there: one
// taps once, the other a second time at the same spot. What the second one has less of is told.

#include "driver/Driver.h"

class SecondTaps {
public:
    SecondTaps(App& house, Driver& driver, double after);  // so many seconds after the first
    int found() const { return found_; }

private:
    using Balances = std::map<std::string, double>;
    void tryAt(Vec2 point);
    Balances balancesAfter(Vec2 point, bool again);
    Balances balances();

    App& app_;
    Driver& driver_;
    const double after_;
    int found_ = 0;
};
