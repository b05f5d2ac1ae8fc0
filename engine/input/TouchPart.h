#pragma once
// What a node keeps for touches and keys; most nodes have none. Handlers are held by count, so that one may remove its
// own node, or replace itself, and go on.

#include <memory>
#include <optional>
#include <vector>

#include "engine/base/Handler.h"
#include "engine/input/Touch.h"

struct TouchPart {
    std::optional<bool> touchable;  // none: as soon as there is a handler
    bool enabled = true;
    bool swallows = true;
    bool final = false;
    Handler<void()> click;
    Handler<void(TouchPhase, const Touch&)> phases;
    Handler<void(int, bool)> key;

    struct Listener {
        bool active = true;
        TouchListener hooks;
    };
    std::vector<std::shared_ptr<Listener>> listeners;

    // For a cloned node: the switches always, click and touch handlers only where asked; listeners and keys never.
    void copyFrom(const TouchPart& from, bool handlers);
};

// A node has been removed for good; called for each node of the subtree. Ends its listeners and any touch it had
// claimed, without disturbing others that hear the same touch.
void endTouches(Node& node);
