#include "engine/input/TapRule.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/input/TellingWindow.h"
#include "engine/input/Touch.h"
#include "engine/scene/Running.h"

namespace {
constexpr double kSecondTap = 0.4, kDearTap = 1;  // seconds after a click

// The scene for what stands in none.
Node* windowAround(const Node& node) {
    auto* at = const_cast<Node*>(&node);
    while (at->parent() && !dynamic_cast<TapWindow*>(at)) at = at->parent();
    return at;
}
bool costs(const Node& node) {
    const auto* window = dynamic_cast<const TapWindow*>(windowAround(node));
    return window && window->costs(node);
}
bool within(double seconds, uint64_t tick) { return double(Loop::serial() - tick) < seconds * Clock::kTicksPerSecond; }
}  // namespace

bool TapRule::click(Tap& tap, const Node& widget, Vec2 point) {
    if (tooSoon(widget, point) || (tap.stopped && costs(widget))) return false;
    Node* window = windowAround(widget);
    tap.windows.emplace_back(window);
    tap.dear |= costs(widget);
    tap.told &= dynamic_cast<const TellingWindow*>(window) != nullptr;
    return true;
}

void TapRule::end(Tap tap, Vec2 point) {
    std::erase_if(clicks_, [](const Click& last) { return !within(kDearTap, last.tick); });
    if (!tap.windows.empty()) clicks_.push_back({std::move(tap), point, Loop::serial(), swapped_});
}

bool TapRule::tooSoon(const Node& widget, Vec2 point) const {
    const Node* window = windowAround(widget);
    return std::ranges::any_of(clicks_, [&](const Click& last) {
        if ((last.point - point).length() >= kFinger || !within(kDearTap, last.tick)) return false;
        if (last.swapped && costs(widget)) return true;
        const auto& windows = last.tap.windows;
        if (std::ranges::any_of(windows, [&](const auto& had) { return had.get() == window; })) return false;
        if (within(kSecondTap, last.tick)) return true;
        if (last.tap.told) return false;
        const bool asked = last.tap.dear && std::ranges::all_of(windows, [](const auto& had) { return ::there(had); });
        return !asked && costs(widget);
    });
}
