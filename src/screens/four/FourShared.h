#pragma once
// Functions that several screens of the classic mode share.

#include <string>

#include "src/parts/widgets/ByName.h"
#include "src/screens/four/FourPlayer.h"

namespace Four {
struct RewardsPara {
    double gap = 120;
    bool claimed = false, showsDetails = true;
};
// Shows goods such as "6,500;4,20" in a centred row on the node "reward" of `screen`, as copies of its "rewardTemp".
void showRewards(CheckedPtr<Node> screen, const std::string& goods, RewardsPara para = {});

std::string stageName(int64_t stage);
// Returns a text such as "n3 120", where the font draws n as "No.". Without a rank, returns only the score.
std::string rankText(int64_t rank, int64_t score);
void trackClick(int page, int64_t material);  // reports a tap to the analytics
}  // namespace Four
