#pragma once
// "Spend so many diamonds?" before a revive. A player who does not want to be asked is not asked again that day.

#include <functional>

namespace AM {
void showUseDiamondNotice(double amount, std::function<void()> callback);  // hears of no refusal
}
