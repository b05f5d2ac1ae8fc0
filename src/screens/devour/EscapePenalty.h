#pragma once
// Who leaves a match of the black hole early loses points, and may get a part of them back for an advert.

#include <functional>

class Node;

namespace EscapePenalty {
struct AdCount {
    int64_t seen = 0, limit = 0;  // of a day
};
// After an escape, over the lobby. `changed`: the points are others now.
void settle(Node* lobby, AdCount adverts, std::function<void()> changed);
// After an advert. `restored` runs when the points are back, and `asker` is still there.
void restore(Node* asker, std::function<void()> restored = {});
}  // namespace EscapePenalty
