/*
 * Picks the art for each segment of a skin, and answers questions about the player's skin, result,
 * level and followed players by searching the data in PD. Lookups that find nothing give a default
 * instead of failing.
 */
#include "src/app/Tools/FightTool.h"

#include "src/app/Player/Friends.h"
#include "src/app/Player/NextMatch.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/GameData.h"

namespace {
const SkinClient* rowOf(int64_t id) {
    const SkinClient* row = GD::skinClient[id];
    return row ? row : GD::skinClient[1];
}
}  // namespace

namespace FightTool {
int getSkinBody(int64_t id, int index, bool bEnd) {
    const SkinClient* skin = rowOf(id);
    if (!skin || index < skin->bodyStart) return index;
    // A tail picture of its own is the one numbered `count`, beyond the repeating range.
    if (bEnd && skin->count > skin->bodyEnd) return skin->count;
    if (skin->bodyEnd <= skin->bodyStart) return skin->bodyStart;
    // With bodyStart 2 and bodyEnd 4, segments 2 to 7 show 2, 3, 4, 2, 3, 4. The check above keeps
    // the divisor from being 0.
    return (index - skin->bodyStart) % (skin->bodyEnd - skin->bodyStart + 1) + skin->bodyStart;
}

std::string getSkinImg(int64_t id, int index, bool bEnd) {
    const SkinClient* skin = rowOf(id);
    if (!skin) return {};
    const std::string part = std::to_string(skin->skinID) + "_" + std::to_string(getSkinBody(id, index, bEnd));
    if (index == 1 ? skin->spineHead : skin->spineBody) return "spine/fight/snake/skin_" + part;
    return "fight_skin_" + part + ".png";
}

// A new player's skin 1 goes before a skin on trial, and that before the player's own.
int64_t getSkinID() { return PD::user.newPlayer ? 1 : PD::gameTryOutSkinId.value_or(PD::user.skinID); }

// Teams count from 1 in list order; place 0 with an empty record means the player is in none.
std::pair<Json, int> getOwnSettle(const Json& data) {
    int place = 0;
    for (const Json& team : data["matchList"]) {
        ++place;
        for (const Json& player : team) {
            if (player["accid"].text() == PD::user.accid) return {player, place};
        }
    }
    return {};
}

int getUserDressLv(int index) {
    for (const Json& player : PD::userList) {
        if (player["index"].integer() == index) return int(player["dressLv"].integer(1));
    }
    return 1;
}

bool userIsAttention(const std::string& accid) {
    for (const Json& followed : PD::friendsAttentionList) {
        if (followed["accid"].text() == accid) return true;
    }
    return false;
}
}  // namespace FightTool
