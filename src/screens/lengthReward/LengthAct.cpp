/*
 * Turns the event's JSON record into a flat list of rewards and writes a changed reward back into
 * it. rewards() makes copies, so a caller that alters one has to pass it to storeReward(), which
 * finds it again by its id. The two methods of LengthReward make a caption and a picture from such
 * a copy by looking up its propId in the item table.
 */
#include "src/screens/lengthReward/LengthAct.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/SnakeLine.h"

namespace {
constexpr double kIconScale = 1.3;
}

std::string LengthReward::title() const {
    const Item* item = GD::items[propId];
    // An unknown item gives no name, so only the count is left: num 3 yields "*3", and num 1 an
    // empty title.
    return (item ? AM::removePattern(item->itemName, LG::skinSplitStr) : "") + (num > 1 ? "*" + Json(num).text() : "");
}

void LengthReward::show(CheckedPtr<Node> icon, CheckedPtr<Node> skin, double size, bool moving) const {
    const Item* item = GD::items[propId];
    const bool snake = item && item->itemTpye == BD::SKIN_FIGHT;
    const auto itemIcon = AM::getItemIcon(propId);
    icon->setVisible(!snake && itemIcon);
    skin->setVisible(snake);
    if (snake) showSnakeAt(skin, propId, size, !moving);
    else if (itemIcon) AM::showItemIcon(dynamic_cast<Image*>(icon.get()), *itemIcon, kIconScale);
}

namespace LengthAct {
std::vector<LengthReward> rewards(const Json& act) {
    std::vector<LengthReward> all;
    int wave = 0;
    for (const Json& day : act["rewards"]) {
        // The wave is the day's position in the array, not its `day` field, and a day with an
        // empty list still uses up a number.
        ++wave;
        for (const Json& row : day["list"])
            all.push_back({.id = row["id"],
                           .wave = wave,
                           .propId = row["propId"].integer(),
                           .num = row["num"].number(),
                           .length = row["length"].number(),
                           .dressNum = row["dressNum"].number(),
                           .status = int(row["status"].integer()),
                           .adNeed = int(row["adNeed"].integer()),
                           .adNum = int(row["adNum"].integer())});
    }
    return all;
}

void storeReward(Json& act, const LengthReward& reward) {
    if (act["rewards"].size() == 0) return;
    Json& days = act.ensure("rewards");
    for (int day = 0; day < int(days.size()); ++day) {
        if (days[day]["list"].empty()) continue;
        Json& list = days.item(day).ensure("list");
        for (int i = 0; i < int(list.size()); ++i) {
            // The loop goes on after a match, so each entry with this id is updated.
            if (list[i]["id"] == reward.id) list.item(i).set("status", reward.status).set("adNum", reward.adNum);
        }
    }
}
}  // namespace LengthAct
