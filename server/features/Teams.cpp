// Teams of players: invitations, joining, leaving, kicking, and who is back in the team's room. Each member's record
// holds the team's id, its owner, and what the others see of the member.

#include "server/features/Teams.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/LocalServer.h"
#include "server/OnlineAfterMatch.h"
#include "server/Requests.h"
#include "server/Residents.h"

namespace {
enum OnlineStatus { offline, idle, matching, playing, inTeam, busy = 99, busyForLong, elsewhere };
enum TeamError { notIdle = 25, full = 28, refusedLately, tooMany, shielded, notUnlocked = 1240, begun = 1242 };
constexpr int64_t kBetweenInvitations = 15'000, kLongestShield = 300'000;  // milliseconds
constexpr size_t kRankSeats = 5, kDevourSeats = 8;

const std::string kList = "team ";  // and its id: who is in it

// In the order of joining.
std::vector<std::string> membersOf(LocalServer& server, const std::string& team) {
    const Ranking& all = server.rankedList(kList + team);
    std::vector<std::string> members;
    for (int64_t i = all.size(); i > 0; --i) members.push_back(all[i - 1].accid);
    return members;
}

std::string teamOf(const Json& account) { return account.has("team") ? account["team"]["id"].text() : ""; }

void sendToAll(Call& call, const std::vector<std::string>& members, int message, const Json& body) {
    for (const std::string& one : members) call.push(one, message, body);
}

void sendError(Call& call, int code, int about, const std::string& info = "") {
    call.answer(Messages::SYSTEM_ERROR, {{"code", code}, {"info", info}, {"cmdIndex", about}});
}

size_t seatsOf(const std::string& model) { return model == "devour" ? kDevourSeats : kRankSeats; }

// Everybody's invitations may be unwelcome, or those of players whom the guest doesn't follow.
bool refusesInvitation(const Call& call, const Json& guest) {
    const Json& shield = guest["shield"];
    const bool stranger = !guest["follows"].contains(call.accid);
    return shield["all"].integer() == 1 || (stranger && shield["no_friend"].integer() == 1);
}

// Teams come before the black hole: the game takes no invitation until the player has been led to them.
bool isLocked(const Json& guest, const std::string& model) {
    enum State { locked, toGuide, open };
    if (Resident::byId(guest["accid"].text())) return false;
    const Json& locks = guest["locks"];
    return locks["2"].integer(open) < open || (model == "devour" && locks["27"].integer(open) == locked);
}

// The black hole's practice says more than a first match among others.
bool needsGuide(const Json& guest, const std::string& model) {
    constexpr int kOver = 4;
    return model == "devour" && guest["locks"]["27"].integer(kOver) < kOver;
}

std::string modelIn(const Call& call) { return call.params["gameModel"].text() == "devour" ? "devour" : "rank"; }

// The caller as the others of a team see them.
Json asMember(Call& call, const std::string& model) {
    const Json &user = call.account["user"], &skins = call.account["skins"];
    const Json tier = model == "devour" ? blackHoleTierOf(call.server, call.accid) : tierOf(call.server, call.accid);
    return {{"accid", call.accid},
            {"nickname", user["nickname"]},
            {"headUrl", user["figure_url"]},
            {"skinId", skins["worn"]},
            {"killSkinId", skins["killSkin"]},
            {"rankId", tier["id"]},
            {"extraInfo", Json{{"picFrameId", user["picFrameId"]}}.dump()}};
}

void join(Call& call, const std::string& accid, const std::string& team, const std::string& owner, const Json& user) {
    const Ranking& others = call.server.rankedList(kList + team);
    const int64_t joined = others.size() > 0 ? others[0].value + 1 : 1;
    call.server.account(accid).set("team", {{"id", team}, {"owner", owner}, {"joined", joined}, {"user", user}});
}

// By who invited the guest. Of many the first stranger's goes.
Json& invitationsOf(Json& guest) {
    constexpr size_t kMost = 50;
    Json& all = guest.ensure("invitedBy");
    if (all.size() <= kMost) return all;
    for (const auto& [accid, invitation] : all.members())
        if (!guest["follows"].contains(accid)) {
            all.erase(std::string(accid));
            break;
        }
    return all;
}

// The inviter founds the team, which all who are invited meanwhile join. It is real once somebody has.
void invite(Call& call) {
    const std::string guest = call.params["accid"].text(), model = modelIn(call);
    const int there = onlineStatusOf(call.server, guest);
    if ((there != idle && there != inTeam) || guest == call.accid)
        return sendError(call, notIdle, Messages::Invitation);
    if (refusesInvitation(call, call.server.readAccount(guest))) return sendError(call, shielded, Messages::Invitation);
    if (isLocked(call.server.readAccount(guest), model))
        return sendError(call, notUnlocked, Messages::Invitation,
                         model == "devour" ? "对方还没有解锁黑洞大战" : "对方还没有解锁组队排位");
    Json& guests = invitationsOf(call.server.account(guest)).ensure(call.accid);
    const int64_t now = call.server.now();
    if (cooldownEnd(guests["shield"].integer(), now, kLongestShield) > now)
        return sendError(call, refusedLately, Messages::Invitation);
    if (cooldownEnd(guests["at"].integer() + kBetweenInvitations, now, kBetweenInvitations) > now)
        return sendError(call, tooMany, Messages::Invitation);
    std::string team = teamOf(call.account);
    if (!team.empty() && membersOf(call.server, team).size() >= seatsOf(model))
        return sendError(call, full, Messages::Invitation);
    if (team.empty()) team = call.account["founds"].text("t" + call.accid + "_" + std::to_string(now));
    call.account.set("founds", team);
    const Json inviter = asMember(call, model);
    guests = {{"at", now}, {"team", team}, {"user", inviter}};
    call.answer(Messages::Invitation, {{"teamId", team}, {"invitationUser", inviter}});
    call.push(guest, Messages::BeInvitation, {{"teamId", team}, {"gameModel", model}, {"invitationUser", inviter}});
}

// Who invited the caller to this team; "" when nobody did.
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
    const std::string model = modelIn(call);
    const Json self = asMember(call, model);
    if (!call.params["isAgree"].flag()) {
        invitation = {{"at", invitation["at"]},  // after a no the inviter waits as long as ever
                      {"shield", call.server.now() + int64_t{1000} * call.number("seconds")}};
        if (teamOf(call.account) == team) return;  // came aboard by a mate's invitation meanwhile
        return call.push(inviter, Messages::InvitedOperation, {{"isAgree", false}, {"teamUsers", Json::list({self})}});
    }
    const Json host = invitation["user"];
    call.account.ensure("invitedBy").erase(inviter);
    const std::string own = teamOf(call.account);
    if (!own.empty() && own == teamOf(call.server.readAccount(inviter))) return;  // both asked, and both said yes
    std::vector<std::string> members = membersOf(call.server, team);
    if (members.size() >= seatsOf(model))
        return sendError(call, full, Messages::InvitedOperation);  // others were faster
    if (members.empty() && call.server.readAccount(inviter)["founds"].text() != team)
        return sendError(call, notIdle, Messages::InvitedOperation);  // the inviter has gone elsewhere
    const std::vector<std::string> crew = members.empty() ? std::vector{inviter} : members;
    if (std::ranges::any_of(crew, [&](const std::string& one) { return isInMatch(call.server, one); }))
        return sendError(call, begun, Messages::InvitedOperation, "对方已经开局了，等打完再一起玩吧");
    for (const std::string& one : {call.accid, inviter})  // the team plays in its new shape, or not at all
        if (isSearching(call.server, one)) cancelSearch(call, one);
    leaveMatch(call);
    leaveTeam(call);
    members = membersOf(call.server, team);
    if (members.empty()) {
        join(call, inviter, team, inviter, host);
        members = {inviter};
    }
    const std::string owner = call.server.readAccount(members[0])["team"]["owner"].text();
    join(call, call.accid, team, owner, self);
    sendToAll(call, members, Messages::JoinTeam, {{"isAgree", true}, {"teamId", team}, {"beInvitiedUser", self}});
    Json users = Json::list();
    for (const std::string& one : members) users.push(call.server.readAccount(one)["team"]["user"]);
    users.push(self);
    call.answer(Messages::InvitedOperation,
                {{"isAgree", true}, {"gameModel", model}, {"ownerId", owner}, {"teamId", team}, {"teamUsers", users}});
}

// When the owner goes, the longest member follows.
void remove(Call& call, const std::string& accid, int message, Json told) {
    const std::string team = teamOf(call.server.readAccount(accid));
    const std::vector<std::string> all = membersOf(call.server, team);
    call.server.account(accid).erase("team");
    call.server.account(accid).erase("founds");
    std::vector<std::string> left = membersOf(call.server, team);
    std::string owner = left.empty() ? "" : call.server.readAccount(left[0])["team"]["owner"].text();
    if (owner == accid) owner = left[0];
    for (const std::string& one : left) call.server.account(one).ensure("team").set("owner", owner);
    told.set("accid", accid);
    told.set("ownerId", owner);
    sendToAll(call, all, message, told);
}

void kick(Call& call) {
    const std::string who = call.params["accid"].text(), team = teamOf(call.account);
    const bool owner = !team.empty() && call.account["team"]["owner"].text() == call.accid;
    const std::vector<std::string> members = membersOf(call.server, team);
    if (owner && who != call.accid && std::find(members.begin(), members.end(), who) != members.end()) {
        if (isSearching(call.server, who)) cancelSearch(call, who);
        return remove(call, who, Messages::Kickout, {{"success", true}});
    }
    call.answer(Messages::Kickout, {{"success", false}, {"accid", who}});
}

// --- What residents do when they are invited. Most like to come; nobody leaves a team for another.

void considerInvitation(Call& call) {
    constexpr int kShield = 60;   // seconds, after a refusal
    constexpr int kSettles = 10;  // seconds until one who comes has a word to say
    const Resident who = Resident::byId(call.accid);
    const std::string team = call.params["teamId"].text();
    const bool comes = call.server.isOnline(call.accid) && teamOf(call.account).empty() && who.pick("joins " + team, 4);
    call.server.scheduleResident(
        call.accid, 2 + who.pick("reads " + team, 4), "#" + std::to_string(Messages::InvitedOperation),
        {{"teamId", team}, {"gameModel", call.params["gameModel"]}, {"isAgree", comes}, {"seconds", kShield}});
    if (comes)
        sayAsResident(call.server, call.accid, kSettles, kFriendsChannel, nextTalkLine(call.server, "team"),
                      call.params["invitationUser"]["accid"].text());
}

// Friends among them ask a player who has nothing else to do, and lead the team then.
void inviteFriend(Call& call) {
    if (!teamOf(call.account).empty()) return;
    const std::string model = Resident::byId(call.accid).pick(std::to_string(call.server.now()), 2) ? "rank" : "devour";
    for (const std::string& friendly : call.server.connectedPlayers()) {
        const Json& account = call.server.readAccount(friendly);
        const bool friends = call.account["follows"].contains(friendly) && account["follows"].contains(call.accid);
        if (!friends || onlineStatusOf(call.server, friendly) != idle || refusesInvitation(call, account) ||
            isLocked(account, model) || needsGuide(account, model))
            continue;
        call.account.set("leads", model);
        call.params = {{"accid", friendly}, {"gameModel", model}};
        return invite(call);
    }
}

// Once a player has joined, or is back from the results, it goes on.
void startSearchSoon(Call& call) {
    constexpr double kSoon = 6;
    const std::string player = call.params["accid"].text(call.params["beInvitiedUser"]["accid"].text());
    if (Resident::byId(player) || partyOf(call.server, call.accid)[0] != call.accid) return;
    call.server.scheduleResident(call.accid, kSoon, "#" + std::to_string(Messages::Matching),
                                 {{"gameModel", call.account["leads"]}});
}

// They came for the company of players.
void leaveIfAlone(Call& call) {
    const std::string team = teamOf(call.account);
    const bool alone = !team.empty() && std::ranges::all_of(membersOf(call.server, team), [](const std::string& accid) {
        return bool(Resident::byId(accid));
    });
    if (alone) leaveTeam(call);
}

// One in three has something else to do just now.
int pastimeOf(const Resident& who, int64_t now) {
    constexpr int64_t kLasts = 240'000;
    constexpr int kPastimes[] = {playing, playing, playing, playing, matching, busy, busyForLong, elsewhere};
    const int picked = who.pick("does " + std::to_string(now / kLasts + who.number), 3 * int(std::size(kPastimes)));
    return picked < int(std::size(kPastimes)) ? kPastimes[picked] : idle;
}

Json onlineStatuses(Call& call) {
    Json list = Json::list();
    for (const std::string& accid : splitIds(call.params["userIds"])) {
        if (!call.server.knows(accid)) continue;
        list.push({{"accid", accid}, {"status", onlineStatusOf(call.server, accid)}});
    }
    return ok({{"list", list}});
}

Feature teams("teams", [](Handlers& on) {
    on.enterLists([](const Json& account, const EnterList& enter) {
        if (account.has("team")) enter(kList + account["team"]["id"].text(), account["team"]["joined"].integer());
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
    const Resident who = Resident::byId(accid);
    const bool isFree = !who || server.runtimeState<OnlineAfterMatch>().has(accid, server.steadyNow());
    return isFree ? idle : pastimeOf(who, server.now());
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
    constexpr int kSoonest = 4, kLatest = 12;  // seconds: they look at the results, too
    for (const std::string& mate : partyOf(call.server, call.accid))
        if (const Resident who = Resident::byId(mate))
            call.server.scheduleResident(mate, kSoonest + who.pick("returns", kLatest - kSoonest),
                                         "#" + std::to_string(Messages::UpdateTeamUserState));
}

void leaveTeam(Call& call) {
    call.account.erase("founds");
    if (!teamOf(call.account).empty()) remove(call, call.accid, Messages::LeaveTeam, Json::object());
}
