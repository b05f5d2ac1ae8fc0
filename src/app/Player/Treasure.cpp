/*
 * Keeps the first hunt of the list, requests its details and tells the listeners about its state.
 */
#include "src/app/Player/Treasure.h"

#include "engine/scene/Events.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Loading.h"
#include "src/app/Tools/TagMg.h"

namespace {
PD::Topic topic([] { PD::treasureData = {}; });
}

void PD::setTreasureBaseData(const Json& list) {
    if (list.size() == 0) return;
    // Has to be read before the next line fills `baseData`, or the details would not be requested.
    const bool first = !treasureData.baseData.exists();
    const Json base = treasureData.baseData = *list.begin();
    if (first) AM::getTreasureData();
    Events::dispatch(TM::UPDATE_XUNBAO_OPEN_STATE);
    // Either number is enough: `treasureSurplus` 0 with `reward` 2 still sends true.
    Events::dispatch(TM::UPDATE_XUNBAO_TIMES_STATE,
                     base["treasureSurplus"].number() > 0 || base["reward"].number() > 0);
}

void AM::getTreasureData(std::function<void()> callback) {
    const Json& base = PD::treasureData.baseData;
    if (!base.exists()) return;
    loadData(
        "treasure_index", {{"actId", base["activity_id"]}}, [](const Json& data) { PD::treasureData.data = data; },
        std::move(callback));
}
