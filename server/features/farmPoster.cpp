// Shows the farm's poster in the hall, once, to players who have unlocked the farm and never opened it. New players
// don't see it in their first week, because the farm's button introduces itself then.

#include "server/features/Farm.h"
#include "server/features/Posters.h"

namespace {
enum PopupState { due, notDue };

Json popupState(Call& call) {
    Json& farm = farmOf(call);
    if (!isUnlocked(call.account, FunctionId::farm) || !Poster::areShownTo(call.account) || farm.has("seen") ||
        farm["invited"].flag())
        return Json(notDue);
    farm.set("invited", true);
    return Json(due);
}

Feature farmPoster("farmPoster", [](Handlers& on) { on.hall("fineFoodPopup", popupState); });
}  // namespace
