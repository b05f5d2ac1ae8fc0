#pragma once
// The whole game in one process, in game time: started as the program starts it, played as a player does.

#include <gtest/gtest.h>

#include <sstream>

#include "driver/Driver.h"
#include "src/Game.h"

struct PlayedGame {
    House house;
    Driver driver{house};
    std::ostringstream out;

    explicit PlayedGame(HouseOptions options = {}) : house(headless(std::move(options))) {}
    void start() { startGame(house); }
    // Through the login, into the hall or wherever it leads.
    bool reach(const std::string& state, double seconds = 30) {
        return driver.waitUntil([&] { return house.state() == state; }, seconds);
    }
    std::string play(const std::string& line) { return driver.play(line, out); }
    // Lines of a play script; the first that fails ends it.
    void playAll(std::initializer_list<const char*> lines) {
        for (const char* line : lines) ASSERT_EQ(play(line), "") << line;
    }

private:
    static HouseOptions headless(HouseOptions options) {
        options.engine.headless = true;
        return options;
    }
};
