#pragma once
// Shows the rows of a reward as a grid, whose cells appear one after the other. If the reward contains a skin, the skin
// then gets its own panel.

#include <cstdint>
#include <vector>

#include "src/parts/goods/RewardRow.h"

class BaseGame;

// A summary of a reward, made by `scanReward`.
struct RewardScan {
    // The last skin, and the number of pieces into which it was converted if the player already had it.
    int64_t skin = 0, skinDebris = 0;
    bool hasSkinGoods = false;          // there are skins or pieces of them: the skin shop must reload
    int64_t chest = 0, chestCount = 0;  // the last chest
};
RewardScan scanReward(const std::vector<RewardRow>& rows);

struct RevealPace {
    double spacing = 200;         // points from one cell to the next
    double secondsPerCell = 0.2;  // seconds between two cells
};
// Fills the layout's `itemPanel` with copies of its `item`. Stops if `panel` is removed.
void revealReward(BaseGame* panel, std::vector<RewardRow> rows, const RewardScan& scan, RevealPace pace = {});
