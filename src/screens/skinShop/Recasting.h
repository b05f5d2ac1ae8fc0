#pragma once
// Recasting: each slot of a skin holds an attribute. The player rolls another one, and saves it or rolls again.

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
std::string valueText(const PlainRow& attribute, const Json& amount);  // for example "+2.5%"

// `entry` has the slot's attribute (`id`) and its amount (`picture`), and after a roll the new ones (`upgradeId`,
// `upgradePicture`).
struct Slot {
    int number = 0;           // from 1
    int64_t unlockLevel = 0;  // the skin's level that opens the slot
    Json entry;               // absent while the slot is closed
    bool isOpen() const { return entry.isObject(); }
};
std::vector<Slot> slotsOf(int64_t skin, const Json& entries);
}  // namespace Recast
