#pragma once
// Time that belongs to no node: an entry outlives the screen that made it, so whoever starts a repeating one keeps its
// handle and ends it, and a callback that touches a node wraps itself in `alive`. What belongs to a node runs on the
// node (Node::every, Node::after).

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

// Steps each `interval` seconds (0: once, at the end), at most once a frame, with the time since the last step and the
// time that remains; then it is over. Returns 0 when there is nothing to wait for. An end by its handle tells nobody.
struct CountdownPara {
    double totalTime = 0, interval = 0;
    std::function<void(double time, double remain, const std::string& key)> stepFun;
    std::function<void(const std::string& key)> stepOverFun;
    std::string key;
};
int newCountdown(CountdownPara para);
}  // namespace SchedulerUtils
