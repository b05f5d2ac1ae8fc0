#pragma once
// Gives each test an empty scene. The test touches it in game time.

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
    void TearDown() override {  // resets before the test's members are destroyed, because nodes may still call the test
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
    void tap(Vec2 point) {
        down(point);
        up(point);
    }

    Ref<Node> root = make<Node>();
};
