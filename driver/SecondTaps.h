#pragma once
// Finds out what a second tap by mistake would cost. At each tap of a play script, two copies of the program continue
// from that moment: one taps once, the other taps the same spot again. If the second copy then has less money or fewer
// items, the difference is printed.

#include "driver/Driver.h"

class SecondTaps {
public:
    SecondTaps(App& app, Driver& driver, double after);  // `after`: seconds between the two taps
    int found() const { return found_; }                 // number of taps after which a second one cost something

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
