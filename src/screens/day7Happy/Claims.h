#pragma once
// What the tasks and boxes of the first seven days bring. It is the player's as soon as the server has granted it; it is
// shown when its screen has played its part.

#include <functional>
#include <vector>

#include "src/features/rewards/RewardPanel.h"

namespace Day7 {
struct Reward {
    std::vector<RewardRow> rows;
    bool tickets = false;             // they invite to the blind boxes
    std::function<void()> celebrate;  // shows what it did to the dress value
};
// Each credits what a reply's data tells of, once.
Reward creditTask(const Json& data);
Reward creditBox(const Json& data);
void show(const Reward& won, std::function<bool()> mayGoOn = {});  // to the blind boxes
}  // namespace Day7
