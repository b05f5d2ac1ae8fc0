/*
 * Keeps the current treasure hunt and its details up to date, and tells listeners about the hunt's
 * state. A refresh passes through `setTreasureBaseData`, which requests the details only if the
 * hunt's id has changed.
 */
#include "src/features/shop/Treasure.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/requests/Loading.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] { PD::treasureData = {}; });
}

void PD::setTreasureBaseData(const Json& list) {
    if (list.size() == 0) return;
    // Must be read before the next line replaces the base data, or a new hunt would never be
    // noticed. Id 7 after 7 loads nothing, 8 after 7 loads the details.
    const Json oldId = treasureData.baseData["activity_id"];
    treasureData.baseData = *list.begin();
    const Json base = treasureData.baseData;
    if (oldId != base["activity_id"]) AM::getTreasureData();
    Events::dispatch(TM::UPDATE_XUNBAO_OPEN_STATE);
    Events::dispatch(TM::UPDATE_XUNBAO_TIMES_STATE,
                     base["treasureSurplus"].number() > 0 || base["reward"].number() > 0);
}

void AM::getTreasureData(std::function<void()> callback) {
    const Json& base = PD::treasureData.baseData;
    if (!base.exists()) return;
    loadData(
        "treasure_index", {{"actId", base["activity_id"]}},
        [huntId = base["activity_id"]](const Json& data) {
            // The reply replaces everything, so the id is added afterwards. It is the id of the
            // request, even if another hunt has begun meanwhile.
            PD::treasureData.data = data;
            PD::treasureData.data.set("activity_id", huntId);
        },
        std::move(callback));
}
