/*
 * Reads chest contents from the design table, fills the named parts of item cells and compares
 * items for sorting. The comparisons share one key of quality, type and id, so that entries with
 * equal limits still get a fixed order.
 */
#include "src/parts/bag/ItemTools.h"

#include <tuple>

#include "engine/widgets/Widgets.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/ByName.h"

namespace {
// The time limit takes precedence over the kind of chest. An empty name means no mark.
std::string markPicture(int kind, bool limited) {
    if (limited) return "time_limit.png";
    if (kind == BD::OPTIONAL_BOX) return "random.png";
    return kind == BD::SELF_SELECTED_BOX ? "self_select.png" : "";
}

std::tuple<int, int, int64_t> sortKey(int64_t id) {
    const Item* item = GD::items[id];
    // Tuples compare from left to right, so type matters only at equal quality, and id only at
    // equal type. An unknown item counts as quality 0.
    return {item ? item->quality : 0, item ? item->itemTpye : 0, id};
}
}  // namespace

namespace ItemTools {
std::vector<ChestContent> splitPram(const Item& chest) {
    std::vector<ChestContent> contents;
    int index = 0;
    for (const std::string& group : AM::splitStr(chest.pram, ";")) {
        // Counted before the check for empty groups, so that positions stay those of the table: if
        // only the first and third groups are filled, they get 1 and 3.
        ++index;
        if (group.empty()) continue;
        const std::vector<std::string> parts = AM::splitStr(group);
        // Values missing at the end of a group read as 0.
        auto part = [&](size_t at) { return at < parts.size() ? Json(parts[at]).integer() : 0; };
        contents.push_back({part(0), part(1), index, part(2)});
    }
    return contents;
}

void setItemData(Node* cell, int64_t itemId, int64_t num, Node* detailParent) {
    const auto look = AM::getItemIcon(itemId);
    if (!look) return AM::printLog(itemId, "setItemData 道具id配置不存在，id = ");
    const ByName view(cell);
    auto frame = view.maybe<Image>("item");
    if (!frame) frame = dynamic_cast<Image*>(cell);
    if (frame) frame->setPicture(look->itemBg);
    AM::showItemIcon(view.node<Image>("icon"), *look);
    view.setText("name", AM::plainName(look->item->itemName));
    if (view.maybe("num")) view.setText("num", "x" + std::to_string(num));
    if (detailParent) view.onTap("Panel_touch", [detailParent, itemId] { AM::awardDetails(detailParent, itemId); });
}

void setItemMark(Node* cell, int kind, bool limited) {
    const std::string mark = markPicture(kind, limited);
    const ByName view(cell);
    view.setVisible("mark", !mark.empty());
    if (!mark.empty()) view.setPicture("mark", mark);
}

bool sortQuality(int64_t a, int64_t b) { return sortKey(a) > sortKey(b); }

bool sortByLimit(const BD::BagItem& a, const BD::BagItem& b) {
    return a.limit != b.limit ? a.limit > b.limit : sortQuality(a.id, b.id);
}

bool sortForBag(const BD::BagItem& a, const BD::BagItem& b) {
    // Limits of 0 and -1 both count as permanent here. Limits 200, -1 and 100 are sorted as 100,
    // 200, -1.
    const bool aExpires = a.limit > 0, bExpires = b.limit > 0;
    if (aExpires != bExpires) return aExpires;
    return aExpires && a.limit != b.limit ? a.limit < b.limit : sortQuality(a.id, b.id);
}
}  // namespace ItemTools
