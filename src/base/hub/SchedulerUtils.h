#pragma once
// Timers that belong to no node, so they outlive the screen that starts them. If a timer repeats, keep its handle and
// cancel it with `unschedule`. Wrap callbacks that use a node in `ifValid`. For timers that end with a node, use
// Node::every and Node::after.

#include <functional>
#include <string>

#include "engine/scene/Schedule.h"

namespace SchedulerUtils {
inline int schedule(std::function<void(double dt)> callback, double interval) {
    return Schedule::every(interval, std::move(callback));
}
inline int scheduleOnce(std::function<void()> callback, double delay) {
    return Schedule::after(delay, std::move(callback));
}
inline void runWithNextFrame(std::function<void()> callback) { scheduleOnce(std::move(callback), 0); }
inline void unschedule(int handle) { Schedule::cancel(handle); }

// Counts down from `totalTime`. Calls `stepFun` after each `interval` (0: never) with the time since the last step and
// the remaining time, and `stepOverFun` at the end. All times are in seconds. `unschedule` cancels it without a call.
struct CountdownPara {
    double totalTime = 0, interval = 0;
    std::function<void(double time, double remain, const std::string& key)> stepFun;
    std::function<void(const std::string& key)> stepOverFun;
    std::string key;
};
int newCountdown(CountdownPara para);  // the timer's handle; 0 if `totalTime` was 0 and the countdown is over already
}  // namespace SchedulerUtils
