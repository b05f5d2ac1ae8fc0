#pragma once
// "Spend so many diamonds?" before a revive. A player who does not want to be asked is not asked again that day.

#include <functional>

class Node;

namespace AM {
// The callback hears of no refusal. Returns the open question, or null when nobody has to be asked.
Node* showUseDiamondNotice(double amount, std::function<void()> callback);
}  // namespace AM
