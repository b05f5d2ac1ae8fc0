#include "engine/scene/Schedule.h"

#include <algorithm>
#include <unordered_map>

#include "engine/base/Guard.h"
#include "engine/scene/Node.h"
#include "engine/scene/NodeRuntime.h"

namespace {
constexpr int kMaxCallsPerTick = 10;
constexpr double kTolerance = 1e-6;  // seconds; the sum of 180 ticks may be a little less than 3 s

std::vector<Ref<Timer>> timers;  // in order of starting
std::unordered_map<int, Timer*> byHandle;
int lastHandle = 0;

void endTimer(Timer& timer) {
    if (timer.ended) return;
    timer.ended = true;
    byHandle.erase(timer.handle);
    if (timer.node) std::erase(timer.node->runtime()->timers, &timer);
}

void fire(Timer& timer, double seconds) {
    if (timer.once) {
        auto fn = std::move(timer.fn);
        endTimer(timer);
        guarded("schedule", [&] { fn(seconds); });
    } else {
        guarded("schedule", [&] { timer.fn(seconds); });
    }
}

void step(Timer& timer, double seconds) {
    if (timer.interval <= 0) return fire(timer, seconds);
    timer.elapsed += seconds;
    for (int calls = 0; !timer.ended && timer.elapsed + kTolerance >= timer.interval; ++calls) {
        if (calls == kMaxCallsPerTick) {
            timer.elapsed = 0;
            return;
        }
        timer.elapsed -= timer.interval;
        fire(timer, timer.interval);
    }
}
}  // namespace

namespace Timers {
int add(Node* node, double interval, bool once, std::function<void(double)> fn) {
    auto timer = make<Timer>();
    timer->handle = ++lastHandle;
    timer->node = node;
    timer->interval = interval;
    timer->once = once;
    timer->startTick = Loop::tickNumber();
    timer->fn = std::move(fn);
    byHandle[timer->handle] = timer;
    if (node) node->runtime()->timers.push_back(timer);
    timers.push_back(timer);
    return timer->handle;
}

void cancel(int handle) {
    auto found = byHandle.find(handle);
    if (found != byHandle.end()) endTimer(*found->second);
}

void cancelAll(Node& node) {
    while (!node.runtime()->timers.empty()) endTimer(*node.runtime()->timers.back());
    node.runtime()->tickTimer = 0;
}

void tick(double seconds) {
    for (size_t i = 0, count = timers.size(); i < count; ++i) {
        Ref<Timer> timer = timers[i];
        if (timer->ended || timer->startTick == Loop::tickNumber()) continue;
        if (timer->node && !timer->node->isInScene()) continue;
        Ref<Node> keepAlive(timer->node);
        step(*timer, seconds);
    }
    std::erase_if(timers, [](const Ref<Timer>& timer) { return timer->ended; });
}

void reset() {
    for (const Ref<Timer>& timer : std::vector(timers)) endTimer(*timer);
    timers.clear();
}
}  // namespace Timers

namespace Schedule {
int every(double seconds, std::function<void(double)> fn) {
    return Timers::add(nullptr, seconds, false, std::move(fn));
}
int after(double seconds, std::function<void()> fn) {
    return Timers::add(nullptr, seconds, true, [fn = std::move(fn)](double) { fn(); });
}
void cancel(int handle) { Timers::cancel(handle); }
}  // namespace Schedule
