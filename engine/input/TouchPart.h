#pragma once
// What a node keeps for touches and keys; most nodes have none. Handlers are held by count, so that one may remove its
// own node, or replace itself, and go on.

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "engine/base/Guard.h"
#include "engine/input/Touch.h"

template <class F>
class Handler {
public:
    void set(std::function<F> fn) { fn_ = fn ? std::make_shared<std::function<F>>(std::move(fn)) : nullptr; }
    void copy(const Handler& from) { set(from.fn_ ? *from.fn_ : std::function<F>()); }
    explicit operator bool() const { return fn_ != nullptr; }
    template <class... Args>
    void call(const char* where, Args&&... args) const {
        if (auto held = fn_) guarded(where, [&] { (*held)(std::forward<Args>(args)...); });
    }

private:
    std::shared_ptr<std::function<F>> fn_;
};

struct TouchPart {
    std::optional<bool> touchable;  // none: as soon as there is a handler
    bool enabled = true;
    bool swallows = true;
    Handler<void()> click;
    Handler<void(TouchPhase, const Touch&)> phases;
    Handler<void(int, bool)> key;

    struct Listener {
        int id = 0;
        bool live = true;
        TouchListener hooks;
    };
    std::vector<std::shared_ptr<Listener>> listeners;

    // For a cloned node: the switches always, click and touch handlers only where asked; listeners and keys never.
    void copyFrom(const TouchPart& from, bool handlers);
};

// A node has been removed for good; called for each node of the subtree. Ends its listeners and any touch it had
// claimed, without disturbing others that hear the same touch.
void touchGone(Node& node);
