// Team messages of the game server: they keep the roster current whatever screen is open, and open what an invitation
// leads to.

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Team.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
enum Banner { refusal = 2, expelled = 3 };

std::string modelOf(const Json& message) { return message["gameModel"].text(PD::form_team_model::rank); }

void invitationSent(const Json&) { TipMg::showTip(LG::inviteSuccess); }

// The server doesn't pass on what would lead into a locked mode; an older one may.
void invited(const Json& message) {
    const bool toBlackHole = modelOf(message) == PD::form_team_model::devour;
    if (PD::getFuncState(PD::funcEnums::GameTeam) < PD::funcLockStateEnums::FirstIn ||
        (toBlackHole && PD::getFuncState(PD::funcEnums::DEVOUR) == PD::funcLockStateEnums::Locked))
        return AM::printLog("由于组队模式没有开启，忽略此消息");
    const bool aboard = PD::teamInfo.isInTeam && PD::teamInfo.teamId == message["teamId"];  // another mate was faster
    if (MainScene::status != MainScene::hall || aboard) return;
    Json inviter = message["invitationUser"];
    inviter.set("picFrameId", TeamUser(inviter).picFrameId);
    Ref<BaseGame> question =
        Panels::create("GroupInvitePanel",
                       {{"invitationUser", inviter}, {"teamId", message["teamId"]}, {"gameModel", modelOf(message)}});
    if (question) MainScene::root()->addChild(question, TM::tier::popup);
}

void takeTeam(const Json& message) {
    PD::teamInfo.users.clear();  // who sat in another team before is no mate here
    PD::setTeamInfo(message["ownerId"].text(), message["teamId"]);
    for (const Json& one : message["teamUsers"]) PD::addTeamUser(TeamUser(one));
}

// This player has accepted: all that covers the hall goes, and the team's room opens.
void accepted(const Json& message) {
    const std::string model = modelOf(message);
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO, model);
    if (MainScene::status != MainScene::hall) MainScene::gotoScene(MainScene::hall);
    Events::dispatch(TM::UPDATE_CHAT_CLOSE_CHAT);
    takeTeam(message);
    model == PD::form_team_model::devour ? Hall::openDevourPanel({.backTeam = 1}) : Hall::openGroupPanel();
}

void invitationAnswered(const Json& message) {
    if (message["isAgree"].flag()) return accepted(message);
    const std::string who = message.at("teamUsers.0.nickname").text();
    TipMg::showGroupTip({{"type", refusal}, {"nickName", who.empty() ? LG::otherSide : who}});
}

void joined(const Json& message) {
    if (!message["isAgree"].flag()) return;
    if (!PD::teamInfo.isInTeam) PD::setTeamInfo(PD::user.accid, message["teamId"]);
    PD::addTeamUser(TeamUser(message["beInvitiedUser"]));
}

void left(const Json& message) {
    const std::string who = message["accid"].text();
    if (who.empty() || (!PD::teamInfo.isInTeam && who == PD::user.accid)) return;
    PD::setTeamInfo(message["ownerId"].text());
    PD::removeTeamUser(who);
}

void kickedOut(const Json& message) {
    if (!message["success"].flag()) return;
    const std::string who = message["accid"].text();
    if (who != PD::user.accid) return PD::removeTeamUser(who);
    TipMg::showGroupTip({{"type", expelled}});
    PD::leaveTeam();
    Events::dispatch(TM::UPDATE_TEAM_KICKOUT);
}

void onReady(const Json& message) {
    PD::updateTeamUserReadyState(message["accid"].text(), true);
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

MainAssist::Service service("MainAssistTeam", [] {
    registerHandlers({{Messages::Invitation, invitationSent},
                      {Messages::BeInvitation, invited},
                      {Messages::InvitedOperation, invitationAnswered, "team -->>> InvitedOperation = 1023 -->>>>"},
                      {Messages::JoinTeam, joined, "team -->>> JoinTeam = 1020 -->>>>"},
                      {Messages::LeaveTeam, left, "收到离开队伍的信息"},
                      {Messages::Kickout, kickedOut},
                      {Messages::UpdateTeamUserState, onReady}});
});
}  // namespace
