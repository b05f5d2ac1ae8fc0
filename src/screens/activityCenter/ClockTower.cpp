/*
 * Draws what several activity pages have in common: the settings for a three-column list of goods,
 * the domes in its cells, a turning hourglass and a preview stage. The functions keep no state of
 * their own. Each works on the nodes it is given, and an item's look comes from its id through the
 * goods tables and AM::getItemIcon.
 */
#include "src/screens/activityCenter/ClockTower.h"

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/Snake.h"
#include "src/player/User.h"

namespace {
constexpr double kIconScale = 0.8, kTurnSeconds = 0.7, kPictureScale = 1.3;
constexpr Color kDim{150, 150, 150};
}  // namespace

namespace ClockTower {
ListPara domeList(Node* host, const char* layout) {
    return {.host = host, .layout = layout, .columns = 3, .fillsWideScreen = true, .endPadding = 12, .muted = true};
}

// Sets tint, grey and mark in both cases, so that a cell that showed a bought item can be filled
// again. An item without an icon gets no picture and an empty name.
void showOffer(const ByName& cell, int64_t item, bool bought) {
    auto icon = cell.node<Image>("icon");
    const auto itemIcon = AM::getItemIcon(item);
    icon->setVisible(itemIcon.has_value());
    if (itemIcon) AM::showItemIcon(icon, *itemIcon, kIconScale);
    icon->setTint(bought ? kDim : Color{});
    cell.setText("name", itemIcon ? AM::plainName(itemIcon->item->itemName) : "");
    cell.node("card")->setGrey(bought);
    cell.setVisible("taken", bought);
}

void turnHourglass(Node* glass, Node* button) {
    if (!glass) return;
    if (button) button->setTouchEnabled(false);
    glass->stopActions();
    glass->setRotation(0);
    // The turn ends at 360 degrees, so the angle goes back to 0 before the next one.
    glass->run(Act::sequence({Act::ease(Ease::inOut2, Act::rotateTo(kTurnSeconds, 360)), Act::call([glass, button] {
                                  glass->setRotation(0);
                                  if (button) button->setTouchEnabled(true);
                              })}));
}

void showPreview(Node* stage, int64_t item, double scale) {
    if (!stage) return;
    stage->removeChildren();
    const Item* row = GD::items[item];
    // An id that is missing from the table counts as kind 0.
    const int kind = row ? row->itemTpye : 0;
    if (kind == BD::SKIN_FIGHT || kind == BD::SKIN_IN) {
        AM::showSnake(
            {.parent = stage, .skinID = item, .pos = AM::centredHeadOffset(item, scale), .scale = scale, .stop = true});
    } else if (kind == BD::PENDANT) {
        // A pendant needs a wearer: the snake has the player's own skin.
        AM::showSnake({.parent = stage,
                       .skinID = PD::user.skinID,
                       .pos = AM::centredHeadOffset(PD::user.skinID, scale),
                       .scale = scale,
                       .pendantID = item});
    } else if (const auto icon = AM::getItemIcon(item)) {
        auto* picture = stage->add<Image>();
        AM::showItemIcon(picture, *icon, kPictureScale);
    }
}

void unloadPictures() {
    for (const char* large : {"clock/back", "clock/dial"}) Pictures::unload(large);
}
}  // namespace ClockTower
