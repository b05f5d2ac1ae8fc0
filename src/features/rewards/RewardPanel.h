#pragma once
// The reward popups. They only show a reward, which the caller has already credited. For the reward in a reply, use
// AM::showCommonAward, which does both.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "src/parts/goods/RewardRow.h"

class Node;

namespace RewardMg {
enum Frame : int {
    stage = 1,  // skins one after the other on a stage, then gold and diamonds
    grid = 3,   // everything in a grid, as for nearly every reward
};
}

struct RewardPara {
    Node* node = nullptr;  // parent; if null, the root view
    std::optional<int> order;
    int frame = RewardMg::stage;
    std::function<void()> callback;
    std::string tipStr;
    Json settleData;  // result of a solo endless match, with the reward for members of a family
    struct Button {
        std::string text;
        std::function<void()> callback;
    };
    std::optional<Button> addBtnData;
    bool hasChest = false;
    bool chestsByMail = false;  // the player opens the chests in the mail, not here
    bool gotoFaimily = false;   // opens the family's screens when the player closes the popup
};

namespace RewardMg {
// Returns false if there was nothing to show. Then `stage` has called the callback, but `grid` never calls it.
bool showReward(std::vector<RewardRow> rows, RewardPara para = {});
// Shows a new skin on a stage, with a button to wear it, and the rest of the reward in a grid below. If the player only
// confirms, `onClosed` is called without a value. If the player wears the skin, it is called after the reply, with true
// if the server has agreed.
void showNewSkin(std::vector<RewardRow> rows, std::function<void(std::optional<bool> used)> onClosed = {});
}  // namespace RewardMg
