#pragma once
// What runs on a node, seen from inside the scene core. Game code uses the functions of Node.

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/Action.h"

class Node;

struct ActionRun : RefCounted {
    Node* node = nullptr;
    Ref<Action> action;
    uint64_t startTick = 0;  // the tick
    bool begun = false, ended = false;
};

struct Timer : RefCounted {
    int handle = 0;
    Node* node = nullptr;  // null: outlives every screen
    double interval = 0, elapsed = 0;
    bool once = false, ended = false;
    uint64_t startTick = 0;
    std::function<void(double)> fn;
};

struct NodeRuntime {
    std::vector<ActionRun*> actions;
    std::vector<Timer*> timers;
    std::vector<int> eventListeners;
    int tickTimer = 0;
    std::vector<std::function<void()>> enterHooks, exitHooks;
};

namespace Actions {
void add(Node& node, Ref<Action> action);
void stop(Node& node, const Action* action);
void stopAll(Node& node);
bool currentStopped();  // the action that steps right now was stopped from inside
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
uint64_t tickNumber();  // the tick that runs now, or ran last; a page's count, too
void requestLayout(Node& node);
}  // namespace Loop
