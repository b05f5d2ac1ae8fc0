#pragma once
// Asks before a revival whether to spend diamonds. The player can switch the question off for the rest of the day.

#include <functional>

class Node;

namespace AM {
// Calls `callback` if the player agrees, or at once if the question is switched off. Returns the open question, or
// null.
Node* showUseDiamondNotice(double amount, std::function<void()> callback);
}  // namespace AM
