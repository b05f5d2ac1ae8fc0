/*
 * Fills a prize display in one of two ways. A single item of kind `SKIN_FIGHT` becomes a snake,
 * while other lists give an animated chest with up to three floating icons. The number of icons
 * shown selects both their scale and their row of positions in `ShowcaseLook`.
 */
#include "src/screens/luckyXunbao/Showcase.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ByName.h"

namespace {
// `kScales` is indexed by the number of prizes less one, so fewer prizes are drawn larger: two get
// 0.8 * 1.5 = 1.2.
constexpr double kScales[] = {1.8, 1.5, 1.3}, kIconScale = 0.8, kSnakeOffset = 75;

void floatUpAndDown(CheckedPtr<Node> node) {
    // Ends an earlier loop, which would otherwise go on moving the node together with the new one.
    // The moves of 10, -20 and 10 add up to zero, so the node doesn't drift.
    node->stopActions();
    node->run(
        Act::forever(Act::sequence({Act::moveBy(0.5, {0, 10}), Act::moveBy(1, {0, -20}), Act::moveBy(0.5, {0, 10})})));
}
}  // namespace

void showSkinIn(CheckedPtr<Node> icon, int64_t skin, double size) {
    icon->removeChildren();
    auto* place = icon->add<Node>();
    place->setPosition({icon->width() / 2, -kSnakeOffset});
    showSnakeAt(place, skin, size);
}

void showShowcase(Node* root, const std::vector<int64_t>& items, const ShowcaseLook& look) {
    const ByName view(root);
    const Item* only = items.size() == 1 ? GD::items[items.front()] : nullptr;
    const bool isSkin = only && only->itemTpye == BD::SKIN_FIGHT;
    view.setVisible("box_Image_icon", isSkin);
    view.setVisible("Image_box", !isSkin);
    if (isSkin) return showSkinIn(view.node("box_Image_icon"), only->id, look.snakeScale);
    auto chest = view.node("Image_box_spine");
    // Clears what an earlier call added, so that chests don't pile up.
    chest->removeChildren();
    AM::addSpine(chest, "spine/luckyXunbao/tankuang_xingyunduobao", {.playName = "animation_baoxiang"});
    const size_t count = std::min(items.size(), std::size(kScales));
    for (size_t i = 0; i < std::size(kScales); ++i) {
        auto image = view.node<Image>("Image_icon_" + std::to_string(i + 1));
        image->setVisible(i < count);
        // Also keeps `count - 1` below from wrapping around when the list is empty.
        if (i >= count) continue;
        if (const auto icon = AM::getItemIcon(items[i]))
            AM::showItemIcon(image, *icon, kIconScale * kScales[count - 1]);
        // The position must be set before the floating starts, because those moves are relative to
        // it.
        image->setPosition(look.places[count - 1][i]);
        floatUpAndDown(image);
    }
}
