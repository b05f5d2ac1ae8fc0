#pragma once
// A player who leaves a match of the black hole early loses points. An ad can restore a part of them.

#include <functional>

class Node;

namespace EscapePenalty {
struct AdCount {
    int64_t seen = 0, limit = 0;  // today
};
// Asks the server for the penalty after an early exit, and tells the player about it in the lobby. `changed` is called
// when the points may have changed.
void settle(Node* lobby, AdCount ads, std::function<void()> changed);
// Restores the points after an ad. `restored` is called when they are back, if `screen` still exists.
void restore(Node* screen, std::function<void()> restored = {});
}  // namespace EscapePenalty
