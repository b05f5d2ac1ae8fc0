#pragma once
// A small scene of its own for each test, played by finger in game time.

#include <gtest/gtest.h>

#include "engine/base/Clock.h"
#include "engine/input/Touch.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"

class OnStage : public testing::Test {
protected:
    OnStage() {
        Clock::useTicks(0);
        Stage::run(root);
        Loop::tick();
    }
    void TearDown() override {  // while the test's own fields are there: nodes may tell them of their end
        Input::reset();
        Loop::reset();
    }

    void ticks(int count) {
        for (int i = 0; i < count; ++i) Loop::tick();
    }
    void touch(TouchPhase phase, Vec2 point, int finger = 0) {
        Input::touch(finger, phase, point);
        Loop::tick();
    }
    void down(Vec2 point, int finger = 0) { touch(TouchPhase::began, point, finger); }
    void move(Vec2 point, int finger = 0) { touch(TouchPhase::moved, point, finger); }
    void up(Vec2 point, int finger = 0) { touch(TouchPhase::ended, point, finger); }
    void tap(Vec2 point) { down(point), up(point); }

    Ref<Node> root = make<Node>();
};
