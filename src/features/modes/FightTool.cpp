/*
 * Picks the skin for the next match and answers questions about players by searching lists that
 * are already loaded.
 */
#include "src/features/modes/FightTool.h"

#include "src/features/friends/Friends.h"
#include "src/features/modes/NextMatch.h"
#include "src/player/User.h"

namespace FightTool {
int64_t getSkinID() { return PD::user.newPlayer ? 1 : PD::gameTryOutSkinId.value_or(PD::user.skinID); }

std::pair<Json, int> getOwnSettle(const Json& data) {
    int place = 0;
    for (const Json& team : data["matchList"]) {
        ++place;
        for (const Json& player : team) {
            if (player["accid"].text() == PD::user.accid) return {player, place};
        }
    }
    // A player who is in no team gets place 0, which no real place has.
    return {};
}

int getUserDressLv(int index) {
    for (const Json& player : PD::userList) {
        if (player["index"].integer() == index) return int(player["dressLv"].integer(1));
    }
    return 1;
}

bool userIsAttention(const std::string& accid) {
    // Relies on the list that AM::getAttentionAllList fills; while it is empty, the answer is
    // false.
    for (const Json& followed : PD::friendsAttentionList) {
        if (followed["accid"].text() == accid) return true;
    }
    return false;
}
}  // namespace FightTool
