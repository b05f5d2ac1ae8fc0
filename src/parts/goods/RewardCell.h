#pragma once
// One cell of the reward grid, filled by the kind of its row.

#include "src/parts/goods/RewardRow.h"

class Node;

// `cell` is a copy of a layout's "item". Gives the progress towards a whole skin, still hidden, where the row has one.
Node* fillRewardCell(Node* cell, const RewardRow& row);
