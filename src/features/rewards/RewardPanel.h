#pragma once
// The reward popups. They only show: whoever calls has credited the player already. For a reply's reward there is
// AM::showCommonAward, which does both.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "src/parts/goods/RewardRow.h"

class Node;

namespace RewardMg {
enum Frame : int {
    stage = 1,  // one skin after the other, then coins and diamonds
    grid = 3,   // all in cells: what nearly every reward takes. With nothing to show it calls nobody
};
}

struct RewardPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    int frame = RewardMg::stage;
    std::function<void()> callback;
    std::string tipStr;
    Json settleData;  // of a single endless match: the family that the player could join
    struct Button {
        std::string text;
        std::function<void()> callback;
    };
    std::optional<Button> addBtnData;
    bool hasChest = false;
    bool chestsByMail = false;  // they are opened there, not here
    bool gotoFaimily = false;   // when the player leaves it, the family's screens open
};

namespace RewardMg {
bool showReward(std::vector<RewardRow> rows, RewardPara para = {});  // false: there was nothing to show
// One new skin on a stage, to be used at once if the player likes, and the rest of the reward in a grid below it.
// `okCb` runs when the player has confirmed, or with the outcome when the server has answered to "use".
void showNewSkin(std::vector<RewardRow> rows, std::function<void(std::optional<bool> used)> okCb = {});
}  // namespace RewardMg
