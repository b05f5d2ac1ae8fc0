// Handles the team messages of the game server. Keeps the list of members up to date on every screen, and opens the
// team's room after an invitation.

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
enum TipType { refusal = 2, expelled = 3 };  // as GroupTipPanel numbers them

// Falls back to the ranked mode if the message names none, so callers can compare the result
// directly.
std::string modelOf(const Json& message) { return message["gameModel"].text(PD::form_team_model::rank); }

void onInvitationSent(const Json&) { TipMg::showTip(LG::inviteSuccess); }

// The server doesn't send invitations into a locked mode, but an older server may.
void onInvited(const Json& message) {
    const bool toBlackHole = modelOf(message) == PD::form_team_model::devour;
    // The two conditions differ. The team mode must have reached `FirstIn`, even for an invitation
    // to the black hole, while the black hole itself only must not be `Locked`; its state `Guide`
    // is enough.
    if (PD::getFuncState(PD::funcEnums::GameTeam) < PD::funcLockStateEnums::FirstIn ||
        (toBlackHole && PD::getFuncState(PD::funcEnums::DEVOUR) == PD::funcLockStateEnums::Locked))
        return AM::printLog("由于组队模式没有开启，忽略此消息");
    // True if the player has already accepted the invitation of another member.
    const bool hasJoined = PD::teamInfo.isInTeam && PD::teamInfo.teamId == message["teamId"];
    // An invitation that arrives outside of the hall is dropped, not kept for later. One to a
    // different team is still shown to a player who is in a team.
    if (MainScene::status != MainScene::hall || hasJoined) return;
    Json inviter = message["invitationUser"];
    inviter.set("picFrameId", TeamUser(inviter).picFrameId);
    Ref<BaseGame> question =
        Panels::create("GroupInvitePanel",
                       {{"invitationUser", inviter}, {"teamId", message["teamId"]}, {"gameModel", modelOf(message)}});
    // Added to the root at the pop-up tier instead of being opened as a normal window. `create`
    // may give null, hence the check.
    if (question) MainScene::root()->addChild(question, TM::tier::popup);
}

void storeTeam(const Json& message) {
    PD::teamInfo.users.clear();  // drops the members of an earlier team
    PD::setTeamInfo(message["ownerId"].text(), message["teamId"]);
    for (const Json& member : message["teamUsers"]) PD::addTeamUser(TeamUser(member));
}

// The player has accepted an invitation. Closes whatever covers the hall, and opens the team's room.
void onAccepted(const Json& message) {
    const std::string model = modelOf(message);
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO, model);
    // Must come before the room is opened, because `openDevourPanel` and `openGroupPanel` return
    // at once without a hall.
    if (MainScene::status != MainScene::hall) MainScene::gotoScene(MainScene::hall);
    Events::dispatch(TM::UPDATE_CHAT_CLOSE_CHAT);
    // The team is stored before its room opens. If the ranked room can't be opened, `Hall` reads
    // `teamInfo.isInTeam` to decide whether to tell the server that the player leaves.
    storeTeam(message);
    if (model == PD::form_team_model::devour) Hall::openDevourPanel({.backTeam = 1});
    else Hall::openGroupPanel();
}

void onInvitationAnswered(const Json& message) {
    if (message["isAgree"].flag()) return onAccepted(message);
    // A refusal names the player in the first entry of `teamUsers`. If the nickname is empty, a
    // general wording takes its place.
    const std::string nickname = message.at("teamUsers.0.nickname").text();
    TipMg::showGroupTip({{"type", refusal}, {"nickName", nickname.empty() ? LG::otherSide : nickname}});
}

void onJoined(const Json& message) {
    if (!message["isAgree"].flag()) return;
    // When the first guest joins, the player may not have a team yet. The player then becomes its
    // owner, with the id from the message.
    if (!PD::teamInfo.isInTeam) PD::setTeamInfo(PD::user.accid, message["teamId"]);
    PD::addTeamUser(TeamUser(message["beInvitiedUser"]));
}

void onLeft(const Json& message) {
    const std::string accid = message["accid"].text();
    // Skips the player's own departure if the team is already gone here. The departure of anyone
    // else is still processed.
    if (accid.empty() || (!PD::teamInfo.isInTeam && accid == PD::user.accid)) return;
    // The owner is taken from the message again, since the one who left may have been the owner.
    PD::setTeamInfo(message["ownerId"].text());
    PD::removeTeamUser(accid);
}

void onKickedOut(const Json& message) {
    if (!message["success"].flag()) return;
    const std::string accid = message["accid"].text();
    // For another member, only the list shrinks. The rest is for the player's own removal, which
    // ends the whole team here.
    if (accid != PD::user.accid) return PD::removeTeamUser(accid);
    TipMg::showGroupTip({{"type", expelled}});
    PD::leaveTeam();
    Events::dispatch(TM::UPDATE_TEAM_KICKOUT);
}

void onReady(const Json& message) {
    // Readiness is only ever switched on by this handler.
    PD::updateTeamUserReadyState(message["accid"].text(), true);
    Events::dispatch(TM::UPDATE_TEAM_INFO);
}

// Nothing calls the handlers by name. This object ties them to their message keys, so a new team
// message needs an entry here.
MainAssist::Service service("MainAssistTeam", [] {
    registerHandlers({{Messages::Invitation, onInvitationSent},
                      {Messages::BeInvitation, onInvited},
                      {Messages::InvitedOperation, onInvitationAnswered, "team -->>> InvitedOperation = 1023 -->>>>"},
                      {Messages::JoinTeam, onJoined, "team -->>> JoinTeam = 1020 -->>>>"},
                      {Messages::LeaveTeam, onLeft, "收到离开队伍的信息"},
                      {Messages::Kickout, onKickedOut},
                      {Messages::UpdateTeamUserState, onReady}});
});
}  // namespace
