#pragma once
// A player without a plan: taps, drags, types, loses connections, leaves the app, and meets late, broken and refused
// answers, all from a seed. Now and then it waits for calm and asks the game to check itself (House::game). What it
// does are lines of a play script, so that a run which ends badly can be played again.

#include <deque>
#include <functional>
#include <random>
#include <string>

#include "driver/Driver.h"

class Monkey {
public:
    Monkey(App& house, uint64_t seed) : app_(house), driver_(house), chance_(seed) {}

    std::function<void(const std::string& line)> beforeLine;  // hears each line before it is played

    // Plays so many seconds of the game, or until the game ends itself. Empty, or what went wrong.
    std::string play(double seconds);

private:
    int upTo(int most) { return int(chance_() % uint64_t(most + 1)); }
    template <class T>
    const T& oneOf(const T* items, size_t count) {
        return items[chance_() % count];
    }
    std::string anyLine();
    std::string anyPoint();
    std::string anyWidget();
    std::string anyAnswer();
    std::string anyKey();
    std::string anyLogin();
    void playLine(const std::string& what);
    std::string calmCheck();

    App& app_;
    Driver driver_;
    std::mt19937_64 chance_;
    std::deque<std::string> links_;  // what the game asked for lately
};
