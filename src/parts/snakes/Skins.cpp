/*
 * Looks up a skin's pieces and pictures in the game's tables and fills the badge that shows an
 * item's quality.
 */
#include "src/parts/snakes/Skins.h"

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr int kFirstGlowingQuality = 4, kLastGlowingQuality = 8;
}

namespace AM {
const Item* getDebrisDataBySkinId(int64_t skinId) {
    for (const Item& item : GD::items.rows()) {
        // An id of 0 never matches, so items without a skin aren't returned for it. The first
        // matching row wins.
        if (skinId && item.skin == skinId) return &item;
    }
    return nullptr;
}

std::string killSkinPicture(int64_t killSkinId) {
    // Only the first entry of the list counts: "12,13" gives fight_food_2_12. The added comma lets
    // a single entry be split in the same way.
    const PlainRow* row = GD::deathEnergy[killSkinId];
    return row ? "fight_food_2_" + splitStr((*row)["icon"].text() + ",").front() : "";
}

void setQuality(Image* skinTag, Image* tagName, Text* name, int64_t id) {
    const Item* item = GD::items[id];
    if (!item || !skinTag || !tagName || !name) return;
    const int quality = item->quality;
    skinTag->setPicture("basebg" + std::to_string(quality) + ".png");
    tagName->setPicture("basewz" + std::to_string(quality) + ".png");
    name->setText(plainName(item->itemName));
    name->setColor(getQualityColor(quality));
    // Removes the glow of an earlier call before the return below, because a badge may be filled
    // again with a quality that has none. Quality 4 gets its own clip, 5 to 8 share the other.
    skinTag->removeChildren();
    if (quality < kFirstGlowingQuality || quality > kLastGlowingQuality) return;
    addSpine(skinTag, "spine/skinShop/deji_icon_guang",
             {.playName = quality == kFirstGlowingQuality ? "animation_chu" : "animation_gao"});
}
}  // namespace AM
