// The skins that a player owns, for good or for a time, and which is worn.

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kNotOwned = 403, kBaseSkin = 1;
enum SkinKind { snake = 1, kill };

// `until` holds the end of those that run out, in milliseconds.
int64_t secondsLeft(Call& call, int64_t skin) {
    const int64_t end = numberOf(call.account["skins"]["until"], std::to_string(skin).c_str());
    return end == 0 ? 0 : (end - call.server.now()) / 1000;
}

bool owns(Call& call, int64_t skin) {
    const ordered& owned = call.account["skins"]["owned"];
    return skin == kBaseSkin ||
           (std::find(owned.begin(), owned.end(), skin) != owned.end() && secondsLeft(call, skin) >= 0);
}

ordered ownedSkins(Call& call) {
    ordered list = ordered::array();
    for (const ordered& id : call.account["skins"]["owned"]) {
        const int64_t skin = id.is_number() ? id.get<int64_t>() : 0;
        if (owns(call, skin))
            list.push_back({{"id", skin}, {"expirationTime", secondsLeft(call, skin)}, {"limitId", 0}});
    }
    return ok({{"list", list}});
}

ordered wear(Call& call) {
    const int64_t skin = numberOf(call.params, "skinId");
    if (numberOf(call.params, "type", snake) == kill) {
        call.account["skins"]["killSkin"] = skin;
        return ok();
    }
    if (!owns(call, skin)) return refused(kNotOwned, "尚未拥有该皮肤");
    call.account["skins"]["worn"] = skin;
    return ok();
}

UserInfoPart timeLeft("expirationTime", [](Call& call) {
    return ordered(secondsLeft(call, numberOf(call.account["skins"], "worn", kBaseSkin)));
});

Feature skins("skins", [](Replies& on) {
    on.link("fight_list", ownedSkins);
    on.link("set_skin", wear);
});
}  // namespace
