#pragma once
// What several screens of the classic mode show.

#include <string>

#include "src/parts/widgets/ByName.h"
#include "src/screens/four/FourPlayer.h"

namespace Four {
// A centred row of goods on the node "reward" of `screen`, one copy of its "rewardTemp" each. A tap tells what it is.
struct RewardsPara {
    double gap = 120;
    bool claimed = false, showsDetails = true;
};
void showRewards(Node* screen, const std::string& goods, RewardsPara para = {});

std::string stageName(int64_t stage);
std::string rankText(int64_t rank, int64_t score);  // "n3 120", or the score alone
void trackClick(int page, int64_t material);        // a tap
}  // namespace Four
