#pragma once
// Plays the game with random input: taps, drags, typed texts, lost connections, time in the background, and replies
// that are late, wrong or missing. The same seed gives the same input. From time to time, the monkey waits until no
// request is pending, and lets the game check itself (`App::game`). All input consists of lines of a play script, so a
// run that has failed can be repeated.

#include <deque>
#include <functional>
#include <random>
#include <string>

#include "driver/Driver.h"

class Monkey {
public:
    Monkey(App& app, uint64_t seed) : app_(app), driver_(app), random_(seed) {}

    std::function<void(const std::string& line)> beforeLine;  // called before each line is played

    // Plays for `seconds` of game time, or until the game ends. Returns "" or what went wrong.
    std::string play(double seconds);

private:
    int upTo(int most) { return int(random_() % uint64_t(most + 1)); }  // random, from 0 to `most`
    template <class T>
    const T& oneOf(const T* items, size_t count) {
        return items[random_() % count];
    }
    // These return a random line of a play script, or a part of one.
    std::string anyLine();
    std::string anyPoint();
    std::string anyWidget();
    std::string brokenReply(const std::string& link);
    std::string anyAnswer();
    std::string anyKey();
    std::string anyLogin();
    void playLine(const std::string& line);
    // Waits until no request is pending, and lets the game check itself. Returns "" or what is wrong.
    std::string checkWhenIdle();

    App& app_;
    Driver driver_;
    std::mt19937_64 random_;
    std::deque<std::string> recentLinks_;  // requested by the game
};
