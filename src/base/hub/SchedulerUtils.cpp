/*
 * Runs a countdown as a repeating timer that keeps its times in its own callback and cancels
 * itself at the end.
 */
#include "src/base/hub/SchedulerUtils.h"

#include <stdexcept>

namespace {
constexpr double kTolerance = 1e-6;  // seconds, much less than a tick

std::string wholeSeconds(double value) { return std::to_string(int64_t(value)); }
}  // namespace

int SchedulerUtils::newCountdown(CountdownPara para) {
    if (para.totalTime < 0 || para.interval < 0 || para.totalTime < para.interval) {
        throw std::invalid_argument("Invalid totalTime(" + wholeSeconds(para.totalTime) + "), interval(" +
                                    wholeSeconds(para.interval) + ")");
    }
    if (para.totalTime == 0) {
        para.stepOverFun(para.key);
        return 0;
    }
    if (para.interval == 0) para.interval = para.totalTime;
    // The callback needs the handle that `schedule` returns only after taking the callback, so
    // both share this number.
    auto handle = std::make_shared<int>(0);
    *handle = schedule(
        [para = std::move(para), handle, time = 0.0, remain = para.totalTime](double dt) mutable {
            time += dt;
            remain -= dt;
            if (time > para.interval + kTolerance) {
                para.stepFun(time, remain, para.key);
                // Keeps the excess for the next step. With an interval of 1, a step at 1.02 goes
                // on from 0.02, so the steps do not drift.
                time -= para.interval;
            }
            if (remain > kTolerance) return;
            unschedule(*handle);
            para.stepOverFun(para.key);
        },
        0);
    return *handle;
}
