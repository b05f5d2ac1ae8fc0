#pragma once
// A player who leaves a match of the black hole early loses points. An ad can restore a part of them.

#include <functional>

class Node;

namespace EscapePenalty {
struct AdCount {
    int64_t seen = 0, limit = 0;  // today
};
// Asks the server for the penalty after an early exit, and tells the player in the lobby. `changed`: the points may be different
// now.
void settle(Node* lobby, AdCount ads, std::function<void()> changed);
// After an ad. `restored` is called if `screen` still exists.
void restore(Node* screen, std::function<void()> restored = {});
}  // namespace EscapePenalty
