// The hall shows the farm's poster once, to a player who has not been there although the farm has long been open: in the
// first week its button introduces itself.

#include "server/features/Farm.h"
#include "server/features/History.h"
#include "server/features/UserInfo.h"

namespace {
constexpr const char* kFarmFunction = "4";  // of the functions
enum PopupState { due, notDue };

HallPart poster("fineFoodPopup", [](Call& call) {
    Json& farm = farmOf(call);
    const bool opened = call.account["locks"].has(kFarmFunction) && call.account["locks"][kFarmFunction].integer() > 0;
    if (!opened || isFirstWeek(call.account) || farm.has("seen") || farm["invited"].flag()) return Json(notDue);
    farm.set("invited", true);
    return Json(due);
});
}  // namespace
