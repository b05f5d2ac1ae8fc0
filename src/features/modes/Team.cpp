/*
 * Keeps the list of team members and tells the screens when it changes. Members are found by
 * `accid`, and an account is meant to be in the list once. Changes to who is in the team dispatch
 * UPDATE_TEAM_INFO after the data is written, so that listeners read the new state; changes to the
 * ready marks and to the team's id or owner dispatch nothing.
 */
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

// Returns users.end() for an unknown account. Adding or erasing members makes the iterator
// invalid, so look it up again afterwards.
std::vector<TeamUser>::iterator member(const std::string& accid) {
    return std::ranges::find(PD::teamInfo.users, accid, &TeamUser::accid);
}
}  // namespace

// `extraInfo` is JSON inside a text, and the frame is read from it. This works because TeamUser
// declares `extraInfo` before `picFrameId`, and members are initialized in that order. Without a
// frame in it, the default is taken.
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

// With members A, B and C, adding B again gives A, C, B and an event. With `donnotReplace` the
// order stays A, B, C. In both cases B counts as ready.
void addTeamUser(TeamUser user, bool donnotReplace) {
    user.ready = true;
    auto known = member(user.accid);
    if (known != teamInfo.users.end()) {
        if (donnotReplace) {
            // Must be saved into the new record first, because the next step overwrites the old
            // one.
            user.extraInfo = known->extraInfo;
            *known = std::move(user);
            return;
        }
        teamInfo.users.erase(known);
    }
    teamInfo.users.push_back(std::move(user));
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

void removeTeamUser(const std::string& accid) {
    // If the player is the one removed, the whole team is dropped and not just one entry.
    if (accid == user.accid) return leaveTeam();
    auto gone = member(accid);
    if (gone != teamInfo.users.end()) teamInfo.users.erase(gone);
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

void updateTeamUserReadyState(const std::string& accid, bool state) {
    auto found = member(accid);
    if (teamInfo.isInTeam && found != teamInfo.users.end()) found->ready = state;
}

void clearTeamReadyState() {
    if (!teamInfo.isInTeam) return;
    for (TeamUser& one : teamInfo.users) {
        if (one.accid != user.accid) one.ready = false;
    }
}

bool tryGetHeroIsExistTeam(const std::string& accid) { return member(accid) != teamInfo.users.end(); }

std::string getSelfExtraInfo() {
    Json info = {{"picFrameId", user.picFrameId}, {"totalMatchTimes", user.teamTotalMatchTimes}};
    // A pendant id of 0 means none, and the field is then left out.
    if (user.pendantID) info.set("pendant_id", user.pendantID);
    return info.dump();
}
}  // namespace PD

void TipMg::showGroupTip(const Json& record) {
    Ref<BaseGame> tip = Panels::create("GroupTipPanel", record);
    if (tip && MainScene::root()) MainScene::root()->addChild(tip, TM::tier::tip);
}
