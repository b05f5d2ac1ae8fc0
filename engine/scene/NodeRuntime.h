#pragma once
// The actions, timers and listeners that belong to a node. Only for the engine's own code: the game uses the functions
// of Node.

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/Action.h"

class Node;

struct ActionRun : RefCounted {
    Node* node = nullptr;
    Ref<Action> action;
    // The tick in which the action was started, or in which its node entered the scene. It runs from the next tick on.
    uint64_t startTick = 0;
    bool begun = false, ended = false;  // begun: `start` was called
};

struct Timer : RefCounted {
    int handle = 0;
    Node* node = nullptr;  // null: a timer of Schedule.h
    double interval = 0, elapsed = 0;
    bool once = false, ended = false;
    uint64_t startTick = 0;
    std::function<void(double)> fn;
};

struct NodeRuntime {
    std::vector<ActionRun*> actions;
    std::vector<Timer*> timers;
    std::vector<int> eventListeners;  // handles
    int tickTimer = 0;                // timer of `Node::onTick`; 0: none
    std::vector<std::function<void()>> enterHooks, exitHooks;
};

namespace Actions {
void add(Node& node, Ref<Action> action);
void stop(Node& node, const Action* action);
void stopAll(Node& node);
bool currentStopped();  // whether the running action was stopped by its own callback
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
// Unlike Clock::ticks(), it also counts while a page of the phone is open.
uint64_t tickNumber();
void requestLayout(Node& node);
}  // namespace Loop
