#pragma once
// Stores the player's VIP level and its privileges. Payments raise the level. The server's record of both is
// `VIPConfigInfo` (User.h). The time without ads is independent of the level: see `setVipTime`.

#include <optional>

class Node;

namespace PD {
struct VipPrivilege {
    enum : int { endlessLength = 1, survivalScore = 2, redPackets = 4 };
};

int getVIPLevel();                // 0: no VIP
double getVIPScoreAdd(int type);  // bonus on a length or score, by VipPrivilege; 0.05 is 5%

// Red envelopes that the player may send for free. All fields are 0 without this privilege.
struct FreeRedPackets {
    int redPackageNum = 0;  // already sent today
    int num = 0;            // allowed each day
    double diamonds = 0;    // in each envelope
    int minSplitNum = 0;    // smallest number of shares
};
FreeRedPackets getVIPRedPacketConfig();
void setVIPRedPacketConfig(int redPackageNum);

// Shows the medal of a VIP level on an image or a button. Levels above the highest medal show that one.
void setVIPIcon(Node* node, std::optional<int> lev);
}  // namespace PD
