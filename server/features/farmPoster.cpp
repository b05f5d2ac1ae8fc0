// Shows the farm's poster in the hall, once, to players who have unlocked the farm and never opened it. New players
// don't see it in their first week, because the farm's button introduces itself then.

#include "server/features/Farm.h"
#include "server/features/History.h"

namespace {
constexpr const char* kFarmFunction = "4";  // key in `account.locks`
enum PopupState { due, notDue };

Json popupState(Call& call) {
    Json& farm = farmOf(call);
    const bool isUnlocked =
        call.account["locks"].has(kFarmFunction) && call.account["locks"][kFarmFunction].integer() > 0;
    if (!isUnlocked || isFirstWeek(call.account) || farm.has("seen") || farm["invited"].flag()) return Json(notDue);
    farm.set("invited", true);
    return Json(due);
}

Feature farmPoster("farmPoster", [](Handlers& on) { on.hall("fineFoodPopup", popupState); });
}  // namespace
