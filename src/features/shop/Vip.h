#pragma once
// PD: the VIP level, which recharging raises, and its privileges. `VIPConfigInfo` (User.h) is the server's record of
// it; this is what it means. The ad-free time is another thing: setVipTime.

#include <optional>

class Node;

namespace PD {
struct VipPrivilege {
    enum : int { endlessLength = 1, survivalScore = 2, redPackets = 4 };
};

int getVIPLevel();                // 0: none
double getVIPScoreAdd(int type);  // the share by which a length or a score grows: 0.05

struct FreeRedPackets {     // all 0 without the privilege
    int redPackageNum = 0;  // sent today
    int num = 0;            // of so many
    double diamonds = 0;    // in each
    int minSplitNum = 0;    // shares at least
};
FreeRedPackets getVIPRedPacketConfig();
void setVIPRedPacketConfig(int redPackageNum);

// Shows a level's medal on an image or a button; the highest medal that there is, for a level beyond.
void setVIPIcon(Node* node, std::optional<int> lev);
}  // namespace PD
