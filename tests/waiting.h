#pragma once
// Runs the main loop until something has happened, or until the time is up. Tests use it to wait for other threads.

#include <chrono>
#include <functional>
#include <thread>

#include "engine/scene/Loop.h"

inline bool waitUntil(const std::function<bool()>& happened, double seconds = 60) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    while (!happened()) {
        if (std::chrono::steady_clock::now() > end) return false;
        Loop::tick();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
