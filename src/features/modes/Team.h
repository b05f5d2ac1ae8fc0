#pragma once
// Stores the player's team. `MainAssistTeam` keeps it up to date on every screen. Team rooms redraw it at the event
// UPDATE_TEAM_INFO.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct TeamUser {
    TeamUser() = default;
    explicit TeamUser(const Json& record);  // from a team message
    std::string accid, nickname, headUrl, extraInfo;
    int64_t skinId = 0, killSkinId = 0;
    int rankId = 0, picFrameId = 0;
    bool ready = true;  // has returned to the team's room after a match
};

struct TeamInfo {
    bool isInTeam = false;
    std::string teamOwner;        // empty without a team
    Json teamId = 0;              // as the server sent it; 0 without a team
    std::vector<TeamUser> users;  // in the order of joining
};

namespace PD {
inline TeamInfo teamInfo;
// The account of the player who has ended the search for a match, or left the room; empty: nobody. The next search
// clears it. Logins keep it, because the connection may have been lost before the server heard of it.
inline std::string endedSearchOf;

// The modes of a team, as `gameModel` names them in team messages. If it is missing, the mode is `rank`.
namespace form_team_model {
inline const std::string rank = "rank", devour = "devour";
}

// Marks the player as a member of a team. Arguments that are left out change nothing.
void setTeamInfo(const std::string& ownerId = {}, const Json& teamId = {});
void leaveTeam();
// Adds a member at the end. If the player is already a member, the new record replaces the old one. With
// `donnotReplace`, a known member keeps the place in the list and `extraInfo`, and no event is dispatched.
void addTeamUser(TeamUser user, bool donnotReplace = false);
void removeTeamUser(const std::string& accid);
void updateTeamUserReadyState(const std::string& accid, bool state);
void clearTeamReadyState();                            // when a match begins: everybody but the player
bool tryGetHeroIsExistTeam(const std::string& accid);  // whether `accid` is in the player's team

std::string getSelfExtraInfo();  // the player's frame, pendant and match count for other members, as JSON text
}  // namespace PD

namespace TipMg {
void showGroupTip(const Json& record);  // shows a GroupTipPanel; see there for `record`
}  // namespace TipMg
