#pragma once
// The rows of a reward as a grid of cells that appear one by one, the newest in view. A skin among them then gets its
// own showcase.

#include <cstdint>
#include <vector>

#include "src/parts/goods/RewardRow.h"

class BaseGame;

// What the rows hold besides things to show.
struct RewardScan {
    int64_t skin = 0, skinDebris = 0;   // the last skin, and what it became when the player owned it already
    bool hasSkinGoods = false;          // skins or their debris: the skin shop must look again
    int64_t chest = 0, chestCount = 0;  // the last chest
};
RewardScan scanReward(const std::vector<RewardRow>& rows);

// Into the layout's "itemPanel", from copies of its "item". Ends with the panel.
struct RevealPace {
    double pitch = 200;  // from cell to cell
    double every = 0.2;  // seconds
};
void revealReward(BaseGame* panel, std::vector<RewardRow> rows, const RewardScan& scan, RevealPace pace = {});
