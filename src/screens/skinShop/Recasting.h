#pragma once
// Recasting: each slot of a skin holds an attribute. The player rolls another attribute for the slot, and then saves it
// or rolls again. EvolvePage shows all that.

#include <cstdint>
#include <functional>
#include <vector>

#include "src/base/tables/GameData.h"
#include "src/screens/skinShop/SkinHouse.h"

namespace GD {
inline Table<PlainRow> skinRecasting("skinRecasting");  // the attributes that a slot may hold
}

namespace Recast {
struct Quality {
    const char* name;
    Color color;
};
const Quality& quality(const PlainRow& attribute);
std::string value(const PlainRow& attribute, const Json& amount);  // for example "+2.5%"

// `entry` has the attribute in the slot (`id`) and its amount (`picture`). After a roll, it also has the new attribute
// (`upgradeId`) and its amount (`upgradePicture`).
struct Slot {
    int number = 0;           // from 1
    int64_t unlockLevel = 0;  // the skin's level at which the slot opens
    Json entry;               // as the server sends it; absent while the slot is closed
    bool open() const { return entry.isObject(); }
};
std::vector<Slot> slotsOf(int64_t skin, const Json& entries);
}  // namespace Recast
