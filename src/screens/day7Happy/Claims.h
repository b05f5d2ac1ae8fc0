#pragma once
// Credits the rewards of the first seven days as soon as the server has granted them. The screens show them later.

#include <functional>
#include <vector>

#include "src/features/rewards/RewardPanel.h"

namespace Day7 {
struct Reward {
    std::vector<RewardRow> rows;
    bool hasTickets = false;  // for the blind boxes
    std::function<void()> showDressValue;
};
// Credit the reward in a reply's `data`. Call them once for each reply.
Reward creditTask(const Json& data);
Reward creditBox(const Json& data);
// With tickets, the blind boxes open afterwards, unless `canOpenBlindBoxes` returns false.
void show(const Reward& reward, std::function<bool()> canOpenBlindBoxes = {});
}  // namespace Day7
