#pragma once
// What runs on a node, and the functions with which the loop runs it. Only for the scene core: game code uses the
// functions of Node.

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/Action.h"

class Node;

struct ActionRun : RefCounted {
    Node* node = nullptr;
    Ref<Action> action;
    // The tick in which it was started, or in which its node last entered the scene. It doesn't run in that tick.
    uint64_t startTick = 0;
    bool begun = false, ended = false;  // begun: `start` was called
};

struct Timer : RefCounted {
    int handle = 0;
    Node* node = nullptr;  // null for the timers of Schedule.h, which outlive every screen
    double interval = 0, elapsed = 0;
    bool once = false, ended = false;
    uint64_t startTick = 0;  // as in ActionRun
    std::function<void(double)> fn;
};

struct NodeRuntime {
    std::vector<ActionRun*> actions;
    std::vector<Timer*> timers;
    std::vector<int> eventListeners;
    int tickTimer = 0;  // the timer of `Node::onTick`, 0 if there is none
    std::vector<std::function<void()>> enterHooks, exitHooks;
};

namespace Actions {
void add(Node& node, Ref<Action> action);
void stop(Node& node, const Action* action);
void stopAll(Node& node);
bool currentStopped();  // whether the action that is running right now was stopped by its own callback
void tick(double seconds);
void reset();
}  // namespace Actions

namespace Timers {
int add(Node* node, double interval, bool once, std::function<void(double)> fn);
void cancel(int handle);
void cancelAll(Node& node);
void tick(double seconds);
void reset();
}  // namespace Timers

namespace Events {
void removeListeners(Node& node);
void reset();
}  // namespace Events

namespace Loop {
// The number of the current or last tick. Unlike Clock::ticks(), it also counts while a page of the phone is open.
uint64_t tickNumber();
void requestLayout(Node& node);
}  // namespace Loop
