#pragma once
// PD: the treasure hunt. The hall's refresh says whether there is one; its details are asked for once.

#include <functional>

#include "engine/io/Json.h"

namespace PD {
struct TreasureData {
    Json baseData;  // `activity_id`, `switch`, `startTime`, `endTime`, `treasureSurplus`, `reward`; absent: no hunt
    Json data;      // the details
};
inline TreasureData treasureData;
void setTreasureBaseData(const Json& list);
}  // namespace PD

namespace AM {
void getTreasureData(std::function<void()> callback = {});  // with one, a failure is told to the player
}
