#include "src/features/modes/Team.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] { PD::teamInfo = {}; });

std::vector<TeamUser>::iterator findMember(const std::string& accid) {
    return std::ranges::find(PD::teamInfo.users, accid, &TeamUser::accid);
}
}  // namespace

TeamUser::TeamUser(const Json& record)
    : accid(record["accid"].text()),
      nickname(record["nickname"].text()),
      headUrl(record["headUrl"].text()),
      extraInfo(record["extraInfo"].text()),
      skinId(record["skinId"].integer()),
      killSkinId(record["killSkinId"].integer()),
      rankId(int(record["rankId"].integer())),
      picFrameId(int(Json::parse(extraInfo)["picFrameId"].integer(PM.defaultPicFrameId))) {}

namespace PD {
void setTeamInfo(const std::string& ownerId, const Json& teamId) {
    teamInfo.isInTeam = true;
    if (!ownerId.empty()) teamInfo.teamOwner = ownerId;
    if (teamId.isSet()) teamInfo.teamId = teamId;
}

void leaveTeam() {
    teamInfo = {};
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

void addTeamUser(TeamUser user, bool donnotReplace) {
    user.ready = true;
    auto member = findMember(user.accid);
    if (member != teamInfo.users.end()) {
        if (donnotReplace) {
            user.extraInfo = member->extraInfo;
            *member = std::move(user);
            return;
        }
        teamInfo.users.erase(member);
    }
    teamInfo.users.push_back(std::move(user));
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

void removeTeamUser(const std::string& accid) {
    if (accid == user.accid) return leaveTeam();
    auto member = findMember(accid);
    if (member != teamInfo.users.end()) teamInfo.users.erase(member);
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

void updateTeamUserReadyState(const std::string& accid, bool state) {
    auto member = findMember(accid);
    if (teamInfo.isInTeam && member != teamInfo.users.end()) member->ready = state;
}

void clearTeamReadyState() {
    if (!teamInfo.isInTeam) return;
    for (TeamUser& member : teamInfo.users) {
        if (member.accid != user.accid) member.ready = false;
    }
}

bool tryGetHeroIsExistTeam(const std::string& accid) { return findMember(accid) != teamInfo.users.end(); }

std::string getSelfExtraInfo() {
    Json info = {{"picFrameId", user.picFrameId}, {"totalMatchTimes", user.teamTotalMatchTimes}};
    if (user.pendantID) info.set("pendant_id", user.pendantID);
    return info.dump();
}
}  // namespace PD

void TipMg::showGroupTip(const Json& record) {
    Ref<BaseGame> tip = Panels::create("GroupTipPanel", record);
    if (tip && MainScene::root()) MainScene::root()->addChild(tip, TM::tier::tip);
}
