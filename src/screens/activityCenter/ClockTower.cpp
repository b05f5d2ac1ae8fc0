#include "src/screens/activityCenter/ClockTower.h"

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/Snake.h"
#include "src/player/User.h"

namespace {
constexpr double kIcon = 0.8, kFlips = 0.7, kEffect = 1.3;
constexpr Color kDim{150, 150, 150};
}  // namespace

namespace ClockTower {
ListPara domes(Node* host, const char* layout) {
    return {.host = host, .layout = layout, .columns = 3, .widens = true, .last = 12, .silent = true};
}

void showWare(const ByName& cell, int64_t item, bool bought) {
    auto icon = cell.node<Image>("icon");
    const auto found = AM::getItemIcon(item);
    icon->setVisible(found.has_value());
    if (found) AM::showItemIcon(icon, *found, kIcon);
    icon->setTint(bought ? kDim : Color{});
    cell.setText("name", found ? AM::plainName(found->item->itemName) : "");
    cell.node("card")->setGrey(bought);
    cell.setVisible("taken", bought);
}

void flip(Node* glass, Node* button) {
    if (!glass) return;
    if (button) button->setTouchEnabled(false);
    glass->stopActions();
    glass->setRotation(0);
    glass->run(Act::sequence({Act::ease(Ease::inOut2, Act::rotateTo(kFlips, 360)), Act::call([glass, button] {
                                  glass->setRotation(0);
                                  if (button) button->setTouchEnabled(true);
                              })}));
}

void preview(Node* stage, int64_t item, double scale) {
    if (!stage) return;
    stage->removeChildren();
    const Item* row = GD::items[item];
    const int kind = row ? row->itemTpye : 0;
    if (kind == BD::SKIN_FIGHT || kind == BD::SKIN_IN) {
        AM::showSnake(
            {.parent = stage, .skinID = item, .pos = AM::headAside(item, scale), .scale = scale, .stop = true});
    } else if (kind == BD::PENDANT) {
        AM::showSnake({.parent = stage,
                       .skinID = PD::user.skinID,
                       .pos = AM::headAside(PD::user.skinID, scale),
                       .scale = scale,
                       .pendantID = item});
    } else if (const auto icon = AM::getItemIcon(item)) {
        auto* picture = stage->add<Image>();
        AM::showItemIcon(picture, *icon, kEffect);
    }
}

void dropPictures() {
    for (const char* large : {"clock/back", "clock/dial"}) Pictures::drop(large);
}
}  // namespace ClockTower
