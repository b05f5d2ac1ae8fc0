// Shows what a blind box may contain: the prizes in three tiers, and the chance of each tier.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/manghe/BlindBox.h"
#include "src/screens/manghe/Texts.h"

namespace {
constexpr double kRowHeight = 270;
constexpr int kCellsInView = 5;  // cells that fit into a row
constexpr double kBestSkinScale = 1.4, kBestItemScale = 2;

// onEnter() gives each entry of para_["data"] a row, in the order received, and showTier() fills
// that row with its picture, chance text and a sideways list of prizes. The first entry also
// supplies the prize for the stage. ManghePanel leaves out tiers without prizes, so there may be
// fewer than three rows.
class MangheJiangchiPanel : public BaseGame {
public:
    explicit MangheJiangchiPanel(Json para) : para_(std::move(para)) {}

    void onEnter() override {
        load("manghe/jiangchiPanel.csb");
        AM::nodeAction(node("Image_1"));
        onTap("ButtonClose", [this] { close(); });
        auto title = node<Image>("ImageTitle");
        title->setPicture(para_["titleImage"].text());
        title->useNaturalSize();

        const Json& groups = para_["data"];
        auto scroll = node<ScrollView>("ScrollView_1");
        // The inner area is at least as high as the view, so that few rows still start at the top
        // edge. Three rows need 810; in a view 900 high the area stays 900, and the first row's
        // centre lies at 900 - 135 = 765.
        const double height = std::max(scroll->height(), kRowHeight * double(groups.size()));
        scroll->setInnerSize({scroll->width(), height});
        scroll->setBounce(kRowHeight * double(groups.size()) > scroll->height());
        Ref<Node> sample = node("ImageBase")->detach();
        double top = height;
        for (const Json& group : groups) {
            Ref<Node> row = sample->clone();
            scroll->addChild(row);
            row->setPosition({scroll->width() / 2, top - kRowHeight / 2});
            top -= kRowHeight;
            showTier(row, group);
        }
        showBest(groups[0]["data"]);
    }

private:
    void showTier(Node* node, const Json& group) {
        const ByName row(node);
        // The tier comes from the entry's own "type", not from the row's position, because a tier
        // can be left out. The clamp to 1 to 3 keeps chances[tier - 1] within its array.
        const int tier = std::clamp(int(group["type"].integer()), 1, int(std::size(LG::mangheData::chances)));
        row.setPicture("Image_tier", "manghe/manghe_jiangli_" + std::to_string(tier) + ".png");
        row.setText("ruleText", LG::mangheData::chances[tier - 1]);
        std::vector<int64_t> items;
        for (const Json& item : group["data"]) items.push_back(item.integer());
        ListOf<int64_t> list;
        list.build({.host = row.node("ScrollView_2"), .layout = "manghe/prize.csb", .isVertical = false, .muted = true},
                   [this](ListCell& cell, int64_t id) { showPrize(cell, id); });
        // Has to be read before std::move(items) below gives the vector away.
        const bool fits = items.size() <= kCellsInView;
        list.show(std::move(items), {.isSwallowTouches = false});
        list.list()->table().setDraggable(!fits);
    }

    // Shows the rarest skin of the best tier on the stage. If the tier has no skin, shows its rarest item.
    void showBest(const Json& items) {
        const Item* best = nullptr;
        // Pairs compare by their first part, then by the second: a skin of quality 2 beats any
        // other item of quality 5. Among equals the earlier id wins, since only a higher rank
        // replaces `best`.
        auto rank = [](const Item* item) { return std::pair(item->itemTpye == BD::SKIN_FIGHT, item->quality); };
        for (const Json& id : items)
            if (const Item* item = GD::items[id.integer()]; item && (!best || rank(item) > rank(best))) best = item;
        // Reached with null if the tier is empty or the item table knows none of its ids.
        if (!best) return;
        setText("bestName", AM::plainName(best->itemName));
        if (best->itemTpye == BD::SKIN_FIGHT) showSnakeAt(node("best"), best->id, kBestSkinScale);
        else if (const auto icon = AM::getItemIcon(best->id))
            AM::showItemIcon(node<Image>("bestThing"), *icon, kBestItemScale);
    }

    void showPrize(ListCell& cell, int64_t id) {
        const auto icon = AM::getItemIcon(id);
        // Both parts are set for every prize. An id without an icon shows its bare number instead
        // of a frame, and the function returns before it uses the icon.
        cell.setVisible("unknown", !icon);
        cell.setVisible("frame", bool(icon));
        cell.setText("name", icon ? AM::plainName(icon->item->itemName) : "");
        if (!icon) return cell.setText("unknown", std::to_string(id));
        cell.setPicture("frame", icon->itemBg);
        AM::showItemIcon(cell.node<Image>("frame/icon"), *icon);
        cell.onTap("frame", [this, id] { AM::awardDetails(this, id); });
    }

    Json para_;
};

Panels::Entry entry("MangheJiangchiPanel", [](const Json& para) { return make<MangheJiangchiPanel>(para); });
}  // namespace
