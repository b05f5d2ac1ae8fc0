#pragma once
// PD: the treasure hunt. The hall's refresh says whether there is one; the details of each are asked for once.

#include <functional>

#include "engine/io/Json.h"

namespace PD {
struct TreasureData {
    Json baseData;  // `activity_id`, `switch`, `startTime`, `endTime`, `treasureSurplus`, `reward`; absent: no hunt
    Json data;      // the details, with the `activity_id` of their hunt
};
inline TreasureData treasureData;
void setTreasureBaseData(const Json& list);
}  // namespace PD

namespace AM {
void getTreasureData(std::function<void()> callback = {});  // with one, a failure is told to the player
}
