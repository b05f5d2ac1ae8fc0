/*
 * Reads the server's reply into a WishPool once, in the constructor, and draws single prizes into
 * bubbles that the caller hands over. Drawing needs only an id, so it also works without a
 * WishPool.
 */
#include "src/screens/limitedSkinLottery/WishPool.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/ByName.h"
#include "src/screens/luckyXunbao/Texts.h"

WishPool::WishPool(const Json& data)
    : endTime(data["ends"].integer()), cost(data["cost"].number()), wishes(int(data["num"].integer())) {
    for (const Json& text : data["text"]) texts.push_back(text.text());
    // Only site 1 becomes `skins`. Every other value, be it 5 or 3, becomes `special`.
    for (const Json& prize : data["special_reward_setting"])
        milestones.push_back(
            {prize["id"].integer(), int(prize["times"].integer()), prize["site"].integer() == skins ? skins : special});
    for (const Json& prop : data["rewards"]["props"]) props.push_back(prop["id"].integer());
}

void showWishPrize(Node* bubble, int64_t id, double scale) {
    const ByName cell(bubble);
    const auto icon = AM::getItemIcon(id);
    cell.setVisible("Image_icon", id != 0);
    cell.setVisible("Text_name", id != 0);
    // A nonzero id without an icon still gets a name, the text for an unknown item, while its
    // picture stays as it was.
    cell.setText("Text_name", icon ? AM::plainName(icon->item->itemName) : LG::limitedSkinLotteryData::unknowItem);
    if (icon) AM::showItemIcon(cell.node<Image>("Image_icon"), *icon, scale);
}
