#pragma once
// A player who leaves a match of the black hole early loses points. An ad can restore a part of them.

#include <functional>

class Node;

namespace EscapePenalty {
struct AdCount {
    int64_t seen = 0, limit = 0;  // today
};
// Asks the server for the penalty after an early exit, and shows it in the lobby. Calls `changed` after the reply, and
// again when an ad has restored points.
void settle(Node* lobby, AdCount ads, std::function<void()> changed);
// Call this after an ad. Calls `restored` if the server agrees and `screen` still exists.
void restore(Node* screen, std::function<void()> restored = {});
}  // namespace EscapePenalty
