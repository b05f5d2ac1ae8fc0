#pragma once
// Stores the data of the treasure hunt. The hall's regular refresh says whether one is running. The game then loads its
// details once.

#include <functional>

#include "engine/io/Json.h"

namespace PD {
struct TreasureData {
    // absent without a hunt: `activity_id`, `switch`, `startTime`, `endTime`, `treasureSurplus`, `reward`
    Json baseData;
    Json data;  // the details, and the `activity_id` to which they belong
};
inline TreasureData treasureData;
void setTreasureBaseData(const Json& list);
}  // namespace PD

namespace AM {
void getTreasureData(std::function<void()> callback = {});  // with a callback, a toast reports a failure
}
