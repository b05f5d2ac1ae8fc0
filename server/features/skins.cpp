// The skins that a player owns, for good or for a time, and which is worn.

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kNotOwned = 403, kBaseSkin = 1;
enum SkinKind { snake = 1, kill };

// `until` holds the end of those that run out, in milliseconds.
int64_t secondsLeft(Call& call, int64_t skin) {
    const int64_t end = call.account["skins"]["until"][std::to_string(skin)].integer();
    return end == 0 ? 0 : (end - call.server.now()) / 1000;
}

bool owns(Call& call, int64_t skin) {
    const Json& owned = call.account["skins"]["owned"];
    return skin == kBaseSkin ||
           (owned.holds(skin) && secondsLeft(call, skin) >= 0);
}

Json ownedSkins(Call& call) {
    Json list = Json::list();
    for (const Json& id : call.account["skins"]["owned"]) {
        const int64_t skin = id.isNumber() ? id.integer() : 0;
        if (owns(call, skin))
            list.push({{"id", skin}, {"expirationTime", secondsLeft(call, skin)}, {"limitId", 0}});
    }
    return ok({{"list", list}});
}

Json wear(Call& call) {
    const int64_t skin = call.params["skinId"].integer();
    if (call.params["type"].integer(snake) == kill) {
        call.account.put("skins").set("killSkin", skin);
        return ok();
    }
    if (!owns(call, skin)) return refused(kNotOwned, "尚未拥有该皮肤");
    call.account.put("skins").set("worn", skin);
    return ok();
}

UserInfoPart timeLeft("expirationTime", [](Call& call) {
    return Json(secondsLeft(call, call.account["skins"]["worn"].integer(kBaseSkin)));
});

Feature skins("skins", [](Replies& on) {
    on.link("fight_list", ownedSkins);
    on.link("set_skin", wear);
});
}  // namespace
