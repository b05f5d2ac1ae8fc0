#pragma once
// Recasting a skin: its slots, each with an attribute, and the candidate that a roll has brought. The right side of the
// evolve tab while the player is at it.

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
std::string value(const PlainRow& attribute, const Json& amount);  // "+2.5%"

struct Slot {
    int number = 0;           // from 1
    int64_t unlockLevel = 0;  // the skin's level
    Json entry;               // `id`, `picture`, `upgradeId`, `upgradePicture`; absent while it is closed
    bool open() const { return entry.isObject(); }
};
std::vector<Slot> slotsOf(int64_t skin, const Json& entries);
}  // namespace Recast
