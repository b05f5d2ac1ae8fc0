// Teams of players: invitations, joining, leaving and kicking. Each member's account holds the team's id, its owner,
// and what the other members see of the member.

#include "server/features/Teams.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Locks.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/LocalServer.h"
#include "server/OnlineAfterMatch.h"
#include "server/Requests.h"
#include "server/Residents.h"

namespace {
enum OnlineStatus { offline, idle, matching, playing, inTeam, busy = 99, busyForLong, elsewhere };
enum TeamError {
    notIdle = 25,
    full = 28,
    refusedLately,
    invitedTooOften,
    shielded,
    notUnlocked = 1240,
    matchBegun = 1242
};
// The pause before a player can invite the same guest again, and its maximum after the guest has refused.
constexpr int64_t kInvitationPauseMillis = 15'000, kMaxShieldMillis = 300'000;
constexpr size_t kRankSeats = 5, kDevourSeats = 8;

const std::string kListPrefix = "team ";  // followed by a team's id: the list of its members

// Returns the members in the order in which they joined.
std::vector<std::string> membersOf(LocalServer& server, const std::string& team) {
    const Ranking& ranking = server.rankedList(kListPrefix + team);
    std::vector<std::string> members;
    for (int64_t i = ranking.size(); i > 0; --i) members.push_back(ranking[i - 1].accid);
    return members;
}

std::string teamOf(const Json& account) { return account.has("team") ? account["team"]["id"].text() : ""; }

void sendToAll(Call& call, const std::vector<std::string>& players, int message, const Json& body) {
    for (const std::string& accid : players) call.push(accid, message, body);
}

void sendError(Call& call, int code, int request, const std::string& info = "") {
    call.answer(Messages::SYSTEM_ERROR, {{"code", code}, {"info", info}, {"cmdIndex", request}});
}

size_t maxMembers(const std::string& mode) { return mode == "devour" ? kDevourSeats : kRankSeats; }

// A player can refuse all invitations, or those of players whom they don't follow.
bool refusesInvitation(const Call& call, const Json& guest) {
    const Json& shield = guest["shield"];
    const bool isStranger = !guest["follows"].contains(call.accid);
    return shield["all"].integer() == 1 || (isStranger && shield["no_friend"].integer() == 1);
}

// The game accepts no invitation, not even to the black hole, until the player has unlocked ranked teams.
bool isLocked(const Json& guest, const std::string& mode) {
    if (Resident::byId(guest["accid"].text())) return false;
    return lockStateOf(guest, FunctionId::rankedTeams) < LockState::introduced ||
           (mode == "devour" && lockStateOf(guest, FunctionId::blackHole) == LockState::locked);
}

// Returns true if the player should first play the guide match of the black hole.
bool needsGuide(const Json& guest, const std::string& mode) {
    return mode == "devour" && lockStateOf(guest, FunctionId::blackHole) != LockState::open;
}

std::string requestedMode(const Call& call) { return call.params["gameModel"].text() == "devour" ? "devour" : "rank"; }

// Returns what the other members of a team see of the caller.
Json memberInfo(Call& call, const std::string& mode) {
    const Json &user = call.account["user"], &skins = call.account["skins"];
    const Json tier = mode == "devour" ? blackHoleTierOf(call.server, call.accid) : tierOf(call.server, call.accid);
    return {{"accid", call.accid},
            {"nickname", user["nickname"]},
            {"headUrl", user["figure_url"]},
            {"skinId", skins["worn"]},
            {"killSkinId", skins["killSkin"]},
            {"rankId", tier["id"]},
            {"extraInfo", Json{{"picFrameId", user["picFrameId"]}}.dump()}};
}

void join(Call& call, const std::string& accid, const std::string& team, const std::string& owner, const Json& user) {
    const Ranking& members = call.server.rankedList(kListPrefix + team);
    const int64_t joined = members.size() > 0 ? members[0].value + 1 : 1;
    call.server.account(accid).set("team", {{"id", team}, {"owner", owner}, {"joined", joined}, {"user", user}});
}

// Returns the invitations of a guest by the inviter's id. If there are too many, removes the oldest one from a player
// whom the guest doesn't follow.
Json& invitationsOf(Json& guest) {
    constexpr size_t kMaxInvitations = 50;
    Json& invitations = guest.ensure("invitedBy");
    if (invitations.size() <= kMaxInvitations) return invitations;
    for (const auto& [accid, invitation] : invitations.members())
        if (!guest["follows"].contains(accid)) {
            invitations.erase(std::string(accid));
            break;
        }
    return invitations;
}

// Invites a player. The account of the inviter keeps the id of the new team (`founds`) for all invitations. The team
// exists once somebody has joined it.
void invite(Call& call) {
    const std::string guest = call.params["accid"].text(), mode = requestedMode(call);
    const int status = onlineStatusOf(call.server, guest);
    if ((status != idle && status != inTeam) || guest == call.accid)
        return sendError(call, notIdle, Messages::Invitation);
    if (refusesInvitation(call, call.server.readAccount(guest))) return sendError(call, shielded, Messages::Invitation);
    if (isLocked(call.server.readAccount(guest), mode))
        return sendError(call, notUnlocked, Messages::Invitation,
                         mode == "devour" ? "对方还没有解锁黑洞大战" : "对方还没有解锁组队排位");
    Json& invitation = invitationsOf(call.server.account(guest)).ensure(call.accid);
    const int64_t now = call.server.now();
    if (cooldownEnd(invitation["shield"].integer(), now, kMaxShieldMillis) > now)
        return sendError(call, refusedLately, Messages::Invitation);
    if (cooldownEnd(invitation["at"].integer() + kInvitationPauseMillis, now, kInvitationPauseMillis) > now)
        return sendError(call, invitedTooOften, Messages::Invitation);
    std::string team = teamOf(call.account);
    if (!team.empty() && membersOf(call.server, team).size() >= maxMembers(mode))
        return sendError(call, full, Messages::Invitation);
    if (team.empty()) team = call.account["founds"].text("t" + call.accid + "_" + std::to_string(now));
    call.account.set("founds", team);
    const Json inviter = memberInfo(call, mode);
    invitation = {{"at", now}, {"team", team}, {"user", inviter}};
    call.answer(Messages::Invitation, {{"teamId", team}, {"invitationUser", inviter}});
    call.push(guest, Messages::BeInvitation, {{"teamId", team}, {"gameModel", mode}, {"invitationUser", inviter}});
}

// Returns the id of the player who invited the caller to this team; "" if there is none.
std::string inviterOf(const Call& call, const std::string& team) {
    if (!call.account.has("invitedBy")) return "";
    for (auto& [accid, invitation] : call.account["invitedBy"].members()) {
        if (!team.empty() && invitation["team"].text() == team) return accid;
    }
    return "";
}

void answerInvitation(Call& call) {
    const std::string team = call.params["teamId"].text(), inviter = inviterOf(call, team);
    if (inviter.empty()) return;
    Json& invitation = call.account.ensure("invitedBy").ensure(inviter);
    const std::string mode = requestedMode(call);
    const Json self = memberInfo(call, mode);
    if (!call.params["isAgree"].flag()) {
        invitation = {{"at", invitation["at"]},  // the inviter can't ask again sooner than without the refusal
                      {"shield", call.server.now() + int64_t{1000} * call.number("seconds")}};
        if (teamOf(call.account) == team) return;  // has already joined through another member
        return call.push(inviter, Messages::InvitedOperation, {{"isAgree", false}, {"teamUsers", Json::list({self})}});
    }
    const Json inviterInfo = invitation["user"];
    call.account.ensure("invitedBy").erase(inviter);
    const std::string ownTeam = teamOf(call.account);
    // both players invited each other and accepted
    if (!ownTeam.empty() && ownTeam == teamOf(call.server.readAccount(inviter))) return;
    std::vector<std::string> members = membersOf(call.server, team);
    if (members.size() >= maxMembers(mode)) return sendError(call, full, Messages::InvitedOperation);
    if (members.empty() && call.server.readAccount(inviter)["founds"].text() != team)
        return sendError(call, notIdle, Messages::InvitedOperation);  // the inviter has joined or founded another team
    const std::vector<std::string> currentMembers = members.empty() ? std::vector{inviter} : members;
    if (std::ranges::any_of(currentMembers, [&](const std::string& member) { return isInMatch(call.server, member); }))
        return sendError(call, matchBegun, Messages::InvitedOperation, "对方已经开局了，等打完再一起玩吧");
    for (const std::string& accid : {call.accid, inviter})  // a search ends when the team changes
        if (isSearching(call.server, accid)) cancelSearch(call, accid);
    leaveMatch(call);
    leaveTeam(call);
    members = membersOf(call.server, team);
    if (members.empty()) {
        join(call, inviter, team, inviter, inviterInfo);
        members = {inviter};
    }
    const std::string owner = call.server.readAccount(members[0])["team"]["owner"].text();
    join(call, call.accid, team, owner, self);
    sendToAll(call, members, Messages::JoinTeam, {{"isAgree", true}, {"teamId", team}, {"beInvitiedUser", self}});
    Json users = Json::list();
    for (const std::string& member : members) users.push(call.server.readAccount(member)["team"]["user"]);
    users.push(self);
    call.answer(Messages::InvitedOperation,
                {{"isAgree", true}, {"gameModel", mode}, {"ownerId", owner}, {"teamId", team}, {"teamUsers", users}});
}

// Removes a player from their team, and informs its members. If the owner leaves, the team belongs to the member who
// joined first.
void remove(Call& call, const std::string& accid, int message, Json body) {
    const std::string team = teamOf(call.server.readAccount(accid));
    const std::vector<std::string> formerMembers = membersOf(call.server, team);
    call.server.account(accid).erase("team");
    call.server.account(accid).erase("founds");
    std::vector<std::string> members = membersOf(call.server, team);
    std::string owner = members.empty() ? "" : call.server.readAccount(members[0])["team"]["owner"].text();
    if (owner == accid) owner = members[0];
    for (const std::string& member : members) call.server.account(member).ensure("team").set("owner", owner);
    body.set("accid", accid);
    body.set("ownerId", owner);
    sendToAll(call, formerMembers, message, body);
}

void kick(Call& call) {
    const std::string target = call.params["accid"].text(), team = teamOf(call.account);
    const bool isOwner = !team.empty() && call.account["team"]["owner"].text() == call.accid;
    const std::vector<std::string> members = membersOf(call.server, team);
    if (isOwner && target != call.accid && std::find(members.begin(), members.end(), target) != members.end()) {
        if (isSearching(call.server, target)) cancelSearch(call, target);
        return remove(call, target, Messages::Kickout, {{"success", true}});
    }
    call.answer(Messages::Kickout, {{"success", false}, {"accid", target}});
}

// --- Residents. When they are invited, three of four accept. They never leave a team for another one.

void considerInvitation(Call& call) {
    constexpr int kShieldSeconds = 60;     // before the same player can invite the resident again after a refusal
    constexpr int kTalkAfterSeconds = 10;  // after this time, a resident who has joined says something
    const Resident resident = Resident::byId(call.accid);
    const std::string team = call.params["teamId"].text();
    const bool accepts =
        call.server.isOnline(call.accid) && teamOf(call.account).empty() && resident.pick("joins " + team, 4);
    call.server.scheduleResident(
        call.accid, 2 + resident.pick("reads " + team, 4), "#" + std::to_string(Messages::InvitedOperation),
        {{"teamId", team}, {"gameModel", call.params["gameModel"]}, {"isAgree", accepts}, {"seconds", kShieldSeconds}});
    if (accepts)
        sayAsResident(call.server, call.accid, kTalkAfterSeconds, kFriendsChannel, nextTalkLine(call.server, "team"),
                      call.params["invitationUser"]["accid"].text());
}

// A resident invites a friend who is idle. If the friend joins, the resident leads the team.
void inviteFriend(Call& call) {
    if (!teamOf(call.account).empty()) return;
    const std::string mode = Resident::byId(call.accid).pick(std::to_string(call.server.now()), 2) ? "rank" : "devour";
    for (const std::string& player : call.server.connectedPlayers()) {
        const Json& account = call.server.readAccount(player);
        const bool areFriends = call.account["follows"].contains(player) && account["follows"].contains(call.accid);
        if (!areFriends || onlineStatusOf(call.server, player) != idle || refusesInvitation(call, account) ||
            isLocked(account, mode) || needsGuide(account, mode))
            continue;
        call.account.set("leads", mode);
        call.params = {{"accid", player}, {"gameModel", mode}};
        return invite(call);
    }
}

// The resident who leads a team starts a search soon after a player has joined, or has returned from the results.
void startSearchSoon(Call& call) {
    constexpr double kDelaySeconds = 6;
    const std::string player = call.params["accid"].text(call.params["beInvitiedUser"]["accid"].text());
    if (Resident::byId(player) || partyOf(call.server, call.accid)[0] != call.accid) return;
    call.server.scheduleResident(call.accid, kDelaySeconds, "#" + std::to_string(Messages::Matching),
                                 {{"gameModel", call.account["leads"]}});
}

// Residents leave a team without players.
void leaveIfAlone(Call& call) {
    const std::string team = teamOf(call.account);
    const bool isAlone =
        !team.empty() && std::ranges::all_of(membersOf(call.server, team),
                                             [](const std::string& accid) { return bool(Resident::byId(accid)); });
    if (isAlone) leaveTeam(call);
}

// Returns what a resident without a team does at the moment. One in three is busy.
int pastimeOf(const Resident& resident, int64_t now) {
    constexpr int64_t kPastimeMillis = 240'000;
    constexpr int kStatuses[] = {playing, playing, playing, playing, matching, busy, busyForLong, elsewhere};
    const int picked =
        resident.pick("does " + std::to_string(now / kPastimeMillis + resident.number), 3 * int(std::size(kStatuses)));
    return picked < int(std::size(kStatuses)) ? kStatuses[picked] : idle;
}

Json onlineStatuses(Call& call) {
    Json list = Json::list();
    for (const std::string& accid : splitIds(call.params["userIds"])) {
        if (!call.server.hasPlayer(accid)) continue;
        list.push({{"accid", accid}, {"status", onlineStatusOf(call.server, accid)}});
    }
    return ok({{"list", list}});
}

Feature teams("teams", [](Handlers& on) {
    on.enterLists([](const Json& account, const EnterList& enter) {
        if (account.has("team")) enter(kListPrefix + account["team"]["id"].text(), account["team"]["joined"].integer());
    });
    on.link("get_online_status", onlineStatuses);
    on.link("match_set_match_shield", [](Call& call) {
        call.account.set("shield", {{"all", int(call.params["all"].integer() == 1)},
                                    {"no_friend", int(call.params["no_friend"].integer() == 1)}});
        return ok();
    });
    on.residentMessage(Messages::BeInvitation, considerInvitation);
    on.residentMessage(Messages::LeaveTeam, leaveIfAlone);
    on.residentMessage(Messages::JoinTeam, startSearchSoon);
    on.residentMessage(Messages::UpdateTeamUserState, startSearchSoon);
    on.residentHabit(120, inviteFriend);
    on.message(Messages::Invitation, invite);
    on.message(Messages::InvitedOperation, answerInvitation);
    on.message(Messages::Kickout, kick);
    on.disconnect(leaveTeam);
    on.message(Messages::LeaveTeam, [](Call& call) {
        if (isSearching(call.server, call.accid)) cancelSearch(call, call.accid);
        if (teamOf(call.account).empty()) call.answer(Messages::LeaveTeam, {{"accid", call.accid}, {"ownerId", ""}});
        leaveTeam(call);
    });
    on.message(Messages::UpdateTeamUserState, [](Call& call) {
        if (const std::string team = teamOf(call.account); !team.empty())
            sendToAll(call, membersOf(call.server, team), Messages::UpdateTeamUserState, {{"accid", call.accid}});
    });
});
}  // namespace

int onlineStatusOf(LocalServer& server, const std::string& accid) {
    if (!server.isOnline(accid)) return offline;
    if (hasLeftHall(server, accid)) return playing;
    if (isSearching(server, accid)) return matching;
    if (!teamOf(server.readAccount(accid)).empty()) return inTeam;
    const Resident resident = Resident::byId(accid);
    const bool isFree = !resident || server.runtimeState<OnlineAfterMatch>().has(accid, server.steadyNow());
    return isFree ? idle : pastimeOf(resident, server.now());
}

std::vector<std::string> partyOf(LocalServer& server, const std::string& accid) {
    const Json team = server.readAccount(accid)["team"];
    if (team["id"].text().empty()) return {accid};
    std::vector<std::string> members = membersOf(server, team["id"].text());
    const auto owner = std::ranges::find(members, team["owner"].text());
    if (owner != members.end()) std::rotate(members.begin(), owner, owner + 1);
    return members;
}

void returnResidentsToTeam(Call& call) {
    constexpr int kSoonest = 4, kLatest = 12;  // seconds, in which they look at the results
    for (const std::string& member : partyOf(call.server, call.accid))
        if (const Resident resident = Resident::byId(member))
            call.server.scheduleResident(member, kSoonest + resident.pick("returns", kLatest - kSoonest),
                                         "#" + std::to_string(Messages::UpdateTeamUserState));
}

void leaveTeam(Call& call) {
    call.account.erase("founds");
    if (!teamOf(call.account).empty()) remove(call, call.accid, Messages::LeaveTeam, Json::object());
}
