#pragma once
// Credits and shows the rewards of the first seven days: for tasks, and from the boxes. A reward is credited as soon as
// the server has granted it, and shown after the screen's animation.

#include <functional>
#include <vector>

#include "src/features/rewards/RewardPanel.h"

namespace Day7 {
struct Reward {
    std::vector<RewardRow> rows;
    bool hasTickets = false;               // afterwards, the blind boxes open, where tickets are used
    std::function<void()> showDressValue;  // shows how the dress value has changed
};
// These credit the reward in a reply's `data`. Call them only once for each reply.
Reward creditTask(const Json& data);
Reward creditBox(const Json& data);
// Shows the reward. Then, if it has tickets, opens the blind boxes, unless `canOpenBlindBoxes` returns false.
void show(const Reward& reward, std::function<bool()> canOpenBlindBoxes = {});
}  // namespace Day7
