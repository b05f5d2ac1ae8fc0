#include "engine/input/TapRule.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/input/InfoWindow.h"
#include "engine/input/Touch.h"
#include "engine/scene/NodeRuntime.h"

namespace {
constexpr double kBlockSeconds = 0.4, kCostlyBlockSeconds = 1;  // seconds after a click

// The scene for what stands in none.
Node* windowAround(const Node& node) {
    auto* at = const_cast<Node*>(&node);
    while (at->parent() && !dynamic_cast<TapWindow*>(at)) at = at->parent();
    return at;
}
bool isCostly(const Node& node) {
    const auto* window = dynamic_cast<const TapWindow*>(windowAround(node));
    return window && window->isCostly(node);
}
bool within(double seconds, uint64_t tick) {
    return double(Loop::tickNumber() - tick) < seconds * Clock::kTicksPerSecond;
}
}  // namespace

bool TapRule::click(Tap& tap, const Node& widget, Vec2 point) {
    if (isBlocked(widget, point) || (tap.stoppedGlide && isCostly(widget))) return false;
    Node* window = windowAround(widget);
    tap.windows.emplace_back(window);
    tap.costly |= isCostly(widget);
    tap.infoOnly &= dynamic_cast<const InfoWindow*>(window) != nullptr;
    return true;
}

void TapRule::end(Tap tap, Vec2 point) {
    std::erase_if(clicks_, [](const Click& last) { return !within(kCostlyBlockSeconds, last.tick); });
    if (!tap.windows.empty()) clicks_.push_back({std::move(tap), point, Loop::tickNumber(), costlyBlocked_});
}

bool TapRule::isBlocked(const Node& widget, Vec2 point) const {
    const Node* window = windowAround(widget);
    return std::ranges::any_of(clicks_, [&](const Click& last) {
        if ((last.point - point).length() >= kFingerSize || !within(kCostlyBlockSeconds, last.tick)) return false;
        if (last.costlyBlocked && isCostly(widget)) return true;
        const auto& windows = last.tap.windows;
        if (std::ranges::any_of(windows, [&](const auto& had) { return had.get() == window; })) return false;
        if (within(kBlockSeconds, last.tick)) return true;
        if (last.tap.infoOnly) return false;
        const bool asked =
            last.tap.costly && std::ranges::all_of(windows, [](const auto& had) { return ::isValid(had); });
        return !asked && isCostly(widget);
    });
}
