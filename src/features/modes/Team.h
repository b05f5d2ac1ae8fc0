#pragma once
// PD: the team that the player is in. The app-wide hub keeps it up to date whatever screen is open; team rooms draw it
// anew on UPDATE_TEAM_INFO.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct TeamUser {
    TeamUser() = default;
    explicit TeamUser(const Json& record);  // as team messages carry it
    std::string accid, nickname, headUrl, extraInfo;
    int64_t skinId = 0, killSkinId = 0;
    int rankId = 0, picFrameId = 0;
    bool ready = true;  // back in the team room after a match
};

struct TeamInfo {
    bool isInTeam = false;
    std::string teamOwner;        // empty: none
    Json teamId = 0;              // as the server wrote it; 0: none
    std::vector<TeamUser> users;  // in the order of joining
};

namespace PD {
inline TeamInfo teamInfo;

// The room that a team message is about, in its `gameModel`; absent means `rank`.
namespace form_team_model {
inline const std::string rank = "rank", devour = "devour";
}

// Marks the player as in a team; what is not given stays.
void setTeamInfo(const std::string& ownerId = {}, const Json& teamId = {});
void leaveTeam();
// A member who is there already goes to the end with the new record; with `donnotReplace` it keeps its place, and no
// event tells.
void addTeamUser(TeamUser user, bool donnotReplace = false);
void removeTeamUser(const std::string& accid);
void updateTeamUserReadyState(const std::string& accid, bool state);
void clearTeamReadyState();  // a match begins: all but the player must report back
bool tryGetHeroIsExistTeam(const std::string& accid);

std::string getSelfExtraInfo();  // what other members are told of the player's looks, as JSON text
}  // namespace PD

namespace TipMg {
void showGroupTip(const Json& record);  // the tips of team rooms
}  // namespace TipMg
