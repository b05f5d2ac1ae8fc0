/*
 * Scans the item table for the first row with the given skin; id 0 finds nothing.
 */
#include "src/app/Tools/AM/Skins.h"

#include "src/app/Tools/GameData.h"

namespace AM {
const Item* getDebrisDataBySkinId(int64_t skinId) {
    for (const Item& item : GD::items.rows()) {
        if (skinId && item.skin == skinId) return &item;
    }
    return nullptr;
}
}  // namespace AM
