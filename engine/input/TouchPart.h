#pragma once
// The touch and key handlers of a node, and its switches for them. Most nodes have none. A handler may remove its own
// node or replace itself.

#include <memory>
#include <optional>
#include <vector>

#include "engine/base/Handler.h"
#include "engine/input/Touch.h"

struct TouchPart {
    std::optional<bool> touchable;  // if not set, true if the node has a handler or scrolls
    bool enabled = true;
    bool swallows = true;
    bool final = false;  // see Node::setFinal
    Handler<void()> click;
    Handler<void(TouchPhase, const Touch&)> phases;
    Handler<void(int, bool)> key;

    struct Listener {
        bool active = true;
        TouchListener hooks;
    };
    std::vector<std::shared_ptr<Listener>> listeners;

    // For a cloned node. Copies the switches, and with `handlers` also the click and touch handlers. Never copies
    // listeners and key handlers.
    void copyFrom(const TouchPart& from, bool handlers);
};

// Called for each node of a subtree that has been removed for good. The node gets no more touches and keys. Other nodes
// keep the touches that they share with it.
void endTouches(Node& node);
