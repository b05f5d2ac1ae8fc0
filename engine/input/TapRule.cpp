/*
 * Accepts or refuses a click by comparing it with earlier clicks near the same place. When a
 * finger is lifted, TouchDispatcher calls `begin`, then `tryClick` for each possible target, then
 * `end`. Clicks enter the history only in `end`, so those of one finger never block each other.
 */
#include "engine/input/TapRule.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/input/InfoWindow.h"
#include "engine/input/Touch.h"
#include "engine/scene/NodeRuntime.h"

namespace {
constexpr double kBlockSeconds = 0.4, kCostlyBlockSeconds = 1;  // seconds after a click

// Returns the window that contains the node. Returns the root of the tree if there is none.
Node* windowOf(const Node& node) {
    auto* ancestor = const_cast<Node*>(&node);
    while (ancestor->parent() && !dynamic_cast<TapWindow*>(ancestor)) ancestor = ancestor->parent();
    return ancestor;
}
bool isCostly(const Node& node) {
    const auto* window = dynamic_cast<const TapWindow*>(windowOf(node));
    return window && window->isCostly(node);
}
// The limit itself is outside: with 60 ticks per second, 0.4 s would cover differences of 0 to 23
// ticks.
bool isWithin(double seconds, uint64_t tick) {
    return double(Loop::tickNumber() - tick) < seconds * Clock::kTicksPerSecond;
}
}  // namespace

bool TapRule::tryClick(Tap& tap, const Node& widget, Vec2 point) {
    if (isBlocked(widget, point) || (tap.stoppedGlide && isCostly(widget))) return false;
    Node* window = windowOf(widget);
    tap.windows.emplace_back(window);
    tap.costly |= isCostly(widget);
    tap.infoOnly &= dynamic_cast<const InfoWindow*>(window) != nullptr;
    return true;
}

void TapRule::end(Tap tap, Vec2 point) {
    // A tap that clicked nothing is not stored, so it blocks nothing later.
    std::erase_if(clicks_, [](const Click& earlier) { return !isWithin(kCostlyBlockSeconds, earlier.tick); });
    if (!tap.windows.empty()) clicks_.push_back({std::move(tap), point, Loop::tickNumber(), costlyBlocked_});
}

bool TapRule::isBlocked(const Node& widget, Vec2 point) const {
    const Node* window = windowOf(widget);
    return std::ranges::any_of(clicks_, [&](const Click& earlier) {
        if ((earlier.point - point).length() >= kFingerSize || !isWithin(kCostlyBlockSeconds, earlier.tick))
            return false;
        // Must come before the window check, since this block also applies within the clicked
        // window.
        if (earlier.costlyBlocked && isCostly(widget)) return true;
        const auto& windows = earlier.tap.windows;
        if (std::ranges::any_of(windows, [&](const auto& clicked) { return clicked.get() == window; })) return false;
        if (isWithin(kBlockSeconds, earlier.tick)) return true;
        if (earlier.tap.infoOnly) return false;
        // After a click on a price, a price in another window is refused at 0.3 s but accepted at
        // 0.6 s, provided that all clicked windows still exist. Otherwise it stays blocked for the
        // full second.
        const bool confirmsPrice =
            earlier.tap.costly && std::ranges::all_of(windows, [](const auto& clicked) { return ::isValid(clicked); });
        return !confirmsPrice && isCostly(widget);
    });
}
