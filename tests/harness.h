#pragma once
// Runs the whole game inside a test, in game time. Tests play it with the commands of play scripts.

#include <gtest/gtest.h>

#include <sstream>

#include "driver/Driver.h"
#include "engine/base/Clock.h"
#include "src/base/hub/MainScene.h"
#include "src/Game.h"

struct PlayedGame {
    App app;
    Driver driver{app};
    std::ostringstream out;

    explicit PlayedGame(AppOptions options = {}) : app(headless(std::move(options))) {}
    void start() { startGame(app); }
    // Waits until the game is in this state, such as "hall". Returns false if that takes too long.
    bool reach(const std::string& state, double seconds = 30) {
        return driver.waitUntil([&] { return app.state() == state; }, seconds);
    }
    // Returns the player's account on the server.
    Json account() {
        Json copy;
        change([&](Json& record) { copy = record; });
        return copy;
    }
    void change(const std::function<void(Json&)>& edit) {
        app.runOnServer([&](LocalServer& server) { edit(server.account(app.phone().accid())); });
    }
    std::string play(const std::string& line) { return driver.play(line, out); }
    // Plays lines of a play script. Stops at the first that fails.
    void playAll(std::initializer_list<const char*> lines) {
        for (const char* line : lines) ASSERT_EQ(play(line), "") << line;
    }

private:
    static AppOptions headless(AppOptions options) {
        options.engine.headless = true;
        return options;
    }
};

// For tests of single screens. The game runs, but its root view is empty until the test opens a screen.
class ScreenTest : public testing::Test, protected PlayedGame {
protected:
    ScreenTest() {
        start();
        root = MainScene::root();
        root->removeChildren();
        root->stopActions();
        MainScene::status = MainScene::hall;
        app.sent();
    }

    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << driver.why(); }
    void ticks(int count) { driver.wait(double(count) / Clock::kTicksPerSecond); }
    bool hasNode(const std::string& name) { return root->find(name) != nullptr; }

    Node* root = nullptr;
};
