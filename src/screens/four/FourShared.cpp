/*
 * Helpers shared by the screens of the classic mode: they lay out rewards, build texts for stages
 * and ranks, and report clicks. Only showRewards changes a screen, and it needs the nodes reward
 * and rewardTemp there.
 */
#include "src/screens/four/FourShared.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Rows.h"
#include "src/screens/four/Texts.h"

namespace Four {
void showRewards(CheckedPtr<Node> screen, const std::string& goods, RewardsPara para) {
    auto row = screen->find("reward");
    auto sample = screen->find("rewardTemp");
    if (!row || !sample) return;
    // Clears the cells of an earlier call, so the rewards can be shown again.
    row->removeChildren();
    // The text 44023,1;6,10000 gives two cells, goods_1 with item 44023 and goods_2 with item 6.
    const auto pairs = AM::splitStr(goods, ";");
    for (size_t i = 0; i < pairs.size(); ++i) {
        Ref<Node> cell = sample->clone();
        cell->setName("goods_" + std::to_string(i + 1));
        cell->setVisible(true);
        cell->setPosition(
            {row->width() / 2 + AM::getRatioByCount(int(pairs.size()), int(i) + 1) * para.gap, row->height() / 2});
        row->addChild(cell);
        const auto pair = AM::splitStrI(pairs[i]);
        if (pair.size() == 2) AM::showItem(cell, int64_t(pair[0].value_or(0)), pair[1].value_or(0), screen);
        // Without a known icon the number is hidden, as it would stand alone.
        if (pair.empty() || !AM::getItemIcon(int64_t(pair[0].value_or(0)))) ByName(cell).setVisible("num", false);
        if (!para.showsDetails) cell->setTouchEnabled(false);
        if (auto mark = cell->child("claimed")) mark->setVisible(para.claimed);
    }
}

std::string stageName(int64_t stage) { return LG::four::stage[0] + std::to_string(stage) + LG::four::stage[1]; }

// Rank 3 with score 500 gives "n3 500". A rank of 0 or below gives the score alone.
std::string rankText(int64_t rank, int64_t score) {
    return (rank > 0 ? "n" + std::to_string(rank) + " " : "") + std::to_string(score);
}

void trackClick(int page, int64_t material) { Machine::trackPage(page, GPD::TYPE_CLICK, std::to_string(material)); }
}  // namespace Four
