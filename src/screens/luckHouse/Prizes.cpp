/*
 * Fills prize cells from the id and number of each prize: showPrizes clones a centred row of them
 * and showPrize fills a single one.
 */
#include "src/screens/luckHouse/Prizes.h"

#include "src/base/tables/GameData.h"

namespace {
constexpr double kPrizeStep = 150;
}

void showPrize(const ByName& cell, const Json& prize, const char* name, const char* count, const char* times) {
    const Item* item = GD::items[prize["id"].integer()];
    const std::string num = item ? times + prize["num"].text("0") : "";
    cell.setVisible("Image_icon", item);
    if (item) cell.setPicture("Image_icon", "prop_" + std::to_string(item->id) + ".png");
    cell.setText(name, (item ? item->itemName : "") + (count ? "" : num));
    // Three prizes are offset by -150, 0 and 150, two by -75 and 75; here, though, only the number
    // is written.
    if (count) cell.setText(count, num);
}

void showPrizes(const ByName& view, const Json& prizes) {
    auto sample = view.node("Image_item");
    sample->setVisible(false);
    const int count = int(prizes.size());
    for (int i = 0; i < count; ++i) {
        Ref<Node> cell = sample->clone();
        cell->setVisible(true);
        cell->setName("prize_" + std::to_string(i + 1));
        cell->setX(sample->x() + kPrizeStep * (i - (count - 1) / 2.0));
        sample->parent()->addChild(cell);
        showPrize(ByName(cell), prizes[i], "Text_name", "BitmapFontLabel_1");
    }
}
