/*
 * Draws a room's seats and invitation boxes from PD::teamInfo and PD::user, and turns taps on them
 * into requests. It keeps no state of its own: showSeats() draws the team as it is at the call, so
 * a change in the team shows after the next call. Kicking goes through Rooms::send(), the boxes
 * through a Machine request whose reply updates PD and redraws them.
 */
#include "src/screens/group/Seats.h"

#include "engine/input/Touch.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/Team.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr double kFaceSize = 126, kBellyScale = 1.05, kBellyGap = 44;

// Shows the head and the belly of a member's snake. The boat hides the rest.
void showCrewman(CheckedPtr<Node> seat, int64_t skinID) {
    AM::showFace(seat, skinID, kFaceSize);
    // Segments 2 and 3 go 44 and 88 below the head, with orders -1 and -2, so that each lies
    // behind the one before it.
    for (int i : {1, 2}) {
        Ref<Node> belly = AM::skinSegment(skinID, i + 1);
        belly->setPosition({0, -kBellyGap * i});
        belly->setRotation(-90);
        belly->setScale(kBellyScale);
        seat->addChild(belly, -i);
    }
}

void showShields(Node* screen) {
    const ByName room(screen);
    room.setVisible("btn_shield_all/tick", PD::user.unReceiveInvited);
    room.setVisible("btn_shield_strangers/tick", PD::user.unReceiveUnFriendInvited);
}

// Flips a copy of one flag and sends both. PD gets the new values only with a successful reply, so
// after a failure the ticks still match the stored flags.
void toggleShield(Node* screen, bool all) {
    bool refusesAll = PD::user.unReceiveInvited, refusesStrangers = PD::user.unReceiveUnFriendInvited;
    bool& toggled = all ? refusesAll : refusesStrangers;
    toggled = !toggled;
    const Json wanted{{"all", int(refusesAll)}, {"no_friend", int(refusesStrangers)}};
    auto onReply = [wanted, screen = Weak<Node>(screen)](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(LG::saijiInfoGetFailed);
        PD::updateInviteData(wanted);
        // The screen may have closed before the reply; the new values are stored even then.
        if (::isValid(screen)) showShields(screen.get());
    };
    Machine::requestMsg("match_set_match_shield", wanted, onReply);
}
}  // namespace

bool canStart() { return !PD::teamInfo.isInTeam || PD::teamInfo.teamOwner == PD::user.accid; }

bool checkTeamReady() {
    const auto& users = PD::teamInfo.users;
    // A player without a team has nobody to wait for and counts as ready.
    if (!PD::teamInfo.isInTeam || std::ranges::all_of(users, &TeamUser::ready)) return true;
    TipMg::showGroupTip({{"type", 1}, {"tip", LG::otherInSettle}});
    return false;
}

void showSeats(Node* screen, const Rooms::Model& model, int seats) {
    const auto& users = PD::teamInfo.users;
    // canStart() is also true without a team, so membership is checked separately before kick
    // buttons are offered.
    const bool owner = PD::teamInfo.isInTeam && canStart();
    const ByName room(screen);
    for (int i = 0; i < seats; ++i) {
        auto seat = room.node("seat_" + std::to_string(i + 1));
        const ByName in(seat);
        // Members fill the seats in the order of `users`: with two members and three seats, the
        // third is free. Members beyond `seats` aren't shown.
        const bool taken = i < int(users.size());
        in.setVisible("member", taken);
        in.setVisible("free", !taken);
        // Null in layouts without snakes; the crew steps below are then skipped.
        Node* crewman = room.maybe("crew_" + std::to_string(i + 1)).get();
        if (crewman) {
            ByName(crewman).setVisible("free", !taken);
            ByName(crewman).setVisible("skin", taken);
        }
        if (!taken) continue;
        const TeamUser& user = users[size_t(i)];
        AM::PlayerCard card;
        card.accid = user.accid;
        card.nickname = user.nickname;
        card.headUrl = user.headUrl;
        card.picFrameId = user.picFrameId;
        card.tier = Rooms::tier(model, user.rankId);
        AM::showPlayer(in, card);
        in.node("head")->setGrey(!user.ready);
        in.setText("tier", card.tier.name);
        if (crewman) {
            showCrewman(ByName(crewman).node("skin"), user.skinId);
            crewman->setGrey(!user.ready);
        }
        in.setVisible("btn_kick", owner && user.accid != PD::user.accid);
        // Keeps the member's accid rather than the seat's index or the reference, since the list
        // may have changed by the time of the tap.
        in.onTap("btn_kick", [accid = user.accid] {
            Input::blockCostlyClicks();  // the next member moves up
            Rooms::send(Messages::Kickout, {{"accid", accid}, {"teamId", PD::teamInfo.teamId}}, "踢出玩家");
        });
    }
}

// `leave` runs only if the player agrees. If the question can't be opened, nothing happens and the
// player stays in the team.
void confirmLeave(Node* room, std::function<void()> leave) {
    BaseGame* question = Panels::open("GroupExitPanel", {}, room);
    if (!question) return;
    question->whenDecided([leave = std::move(leave)](const Json& leaves) {
        if (leaves.flag()) leave();
    });
}

std::string cancelMessage(const Json& message) {
    const std::string accid = message["accid"].text();
    const auto& users = PD::teamInfo.users;
    const auto mate = std::ranges::find(users, accid, &TeamUser::accid);
    if (!PD::teamInfo.isInTeam) return LG::matchCanceledTip;
    if (accid == PD::user.accid) return LG::selfCancelMatchTip;
    // The sender may already be gone from the member list; the text then names nobody.
    return mate != users.end() ? mate->nickname + LG::somebodyCancelMatchTip : std::string(LG::otherCancelMatchTip);
}

void trackBlackHoleShield(bool all, bool wasOn) {
    constexpr int kPage = 1650012;
    // Only a tap on a box that was ticked is reported, with "1" for all invitations and "2" for
    // those from strangers.
    if (wasOn) Machine::trackPage(kPage, GPD::TYPE_CLICK, all ? "1" : "2");
}

void wireShields(Node* screen, void (*track)(bool all, bool wasOn)) {
    showShields(screen);
    for (const bool all : {true, false}) {
        ByName(screen).onTap(all ? "btn_shield_all" : "btn_shield_strangers", [screen, track, all] {
            // Comes before the request, so that `wasOn` is the state in which the player tapped
            // the box. `track` is called unchecked and must not be null.
            track(all, all ? PD::user.unReceiveInvited : PD::user.unReceiveUnFriendInvited);
            toggleShield(screen, all);
        });
    }
}
