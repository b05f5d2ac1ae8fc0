#pragma once
// The reward popups. A reward row is a kind (TM::HEART_COIN ... TM::FAMILY_COIN) and what belongs to it.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Node;

using RewardRow = Json;  // a list: the kind, then ids and counts

struct RewardPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    int frame = 1;  // 3: the grid
    std::function<void()> callback;
    std::string tipStr;
    Json settleData;
    struct Button {
        std::string text;
        std::function<void()> callback;
    };
    std::optional<Button> addBtnData;
    bool hasChest = false, gotoFaimily = false;
};

namespace RewardMg {
void showReward(std::vector<RewardRow> rows, RewardPara para = {});
void clear();
}  // namespace RewardMg
