#pragma once
// Fills a cell of the reward grid, depending on the kind of the reward.

#include "src/parts/goods/RewardRow.h"

class Node;

// `cell` is a copy of a layout's node "item". Returns the bar with the player's fragments of a skin, which is still
// hidden, or null if the reward has none.
Node* fillRewardCell(Node* cell, const RewardRow& row);
