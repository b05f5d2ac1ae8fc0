// How one gets into a family: looking for one, knocking, founding one's own, being invited.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/FamilyMembers.h"
#include "server/features/Locks.h"
#include "server/features/UserInfo.h"
#include "server/Pages.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
using namespace FamilyPosition;
enum JoinStatus { inReview, access };
constexpr int64_t kMinuteMillis = 60'000, kBetweenFastApplies = 10 * kMinuteMillis,
                  kBetweenInvitations = 30 * kMinuteMillis;
constexpr int kFastApplies = 5, kGuests = 10, kGuestPages = 3, kRestless = 6;
constexpr int kFamilyFunction = 26;  // of the functions
constexpr size_t kMostFound = 50,
                 kMostLooked = 300;  // families that a search shows, and that are asked whether they read
constexpr size_t kMostRequests = 100, kMostApplied = 50;  // open ones of a family, and of a player
constexpr size_t kMostInvited = 30;                       // in one message

// Until when the player, or the family, has to wait before the next one.
int64_t nextJoin(const Call& call) {
    return cooldownEnd(call.account["family"]["nextJoin"].integer(), call.server.now(),
                       kHoursBetweenFamilies * 60 * kMinuteMillis);
}
int64_t nextFastApply(const Call& call) {
    return cooldownEnd(call.account["family"]["nextFastApply"].integer(), call.server.now(), kBetweenFastApplies);
}
int64_t nextInviteAll(Call& call) {
    return cooldownEnd(ownFamily(call)["nextInviteAll"].integer(), call.server.now(), kBetweenInvitations);
}

constexpr const char *kInvitation = "1010", *kFounded = "1011";

// A card in the chat that leads to the caller's family.
void sendFamilyCard(Call& call, const std::string& channel, const std::string& kind, const std::string& to = {}) {
    const std::string id = familyIdOf(call.account);
    const Json& family = ownFamily(call);
    Json styles = Json::object();
    for (int i = 0; i < 3; ++i) styles.set(std::to_string(i), family["styles"][i].text());
    const bool founded = kind == kFounded;
    const std::string text =
        "<font color='#0E8F6A'>“" + family["name"].text() + "”</font>" + (founded ? "开张啦，快来！" : "喊你做家人！");
    sendChatMessage(call.server, channel, call.accid, kind,
                    Json::list({founded ? "新家开张" : "家族邀请", text, styles.dump(), id, family["name"]}), to);
}

// --- Finding one

Json firstJoinGoods(Call& call) {
    const bool newcomer = !call.account["family"]["joined"].flag();
    return newcomer ? messageItems(Economy::goods("family.firstJoin")) : Json::list();
}

// An application to many goes to families that ask before they let anybody in, so that the player can still choose.
bool acceptsFastApply(Call& call, const std::string& id) {
    const Json& family = readFamily(call.server, id);
    return family["isAgree"].flag() && !isFull(family) &&
           family["dressLv"].integer() <= call.account["user"]["dress_lv"].integer() &&
           !call.account["family"]["applied"].contains(id);
}

Json list(Call& call) {
    if (!familyIdOf(call.account).empty()) {  // the answer was lost, and the game looks on
        sendFamilyJoined(call, call.accid, Json::list());
        sendDiamondBalance(call);
    }
    const int64_t size = std::clamp<int64_t>(call.params["pageSize"].integer(20), 1, 50);
    const int64_t page = std::max<int64_t>(1, call.params["pageNum"].integer(1));
    const std::vector<FamilyScore> all = familiesByActivity(call.server);
    Json rows = Json::list();
    const RowsOfPage here(page, size, int64_t(all.size()));
    for (int64_t i = here.first; i < here.end; ++i) rows.push(familyInfo(call, all[size_t(i)], i + 1));
    Json reply{{"pageResp", {{"pageNum", page}, {"pages", (int64_t(all.size()) + size - 1) / size}}},
               {"families", std::move(rows)},
               {"nextFamilyJoinEnableTime", nextJoin(call)}};
    if (page > 1) return reply;
    const bool some = std::any_of(all.begin(), all.begin() + int(std::min(all.size(), kMostLooked)),
                                  [&](const FamilyScore& one) { return acceptsFastApply(call, one.id); });
    reply.set("fastApply", {{"fastApplyStatus", some ? 1 : 2},
                            {"nextAvailableTs", nextFastApply(call)},
                            {"fastJoinText", "第一次加入家族，送你见面礼！"},
                            {"firstTimeRewards", firstJoinGoods(call)}});
    return reply;
}

Json search(Call& call) {
    const std::string words = call.params["keywords"].text(), id = call.params["familyIndex"].text();
    const std::vector<FamilyScore> all = familiesByActivity(call.server);
    const std::map<std::string, std::string>& names = familyNames(call.server);
    Json found = Json::list();
    for (size_t i = 0; i < all.size() && found.size() < kMostFound; ++i) {
        const bool meant =
            id.empty() ? all[i].id == words || names.at(all[i].id).find(words) != words.npos : all[i].id == id;
        if (meant) found.push(familyInfo(call, all[i], int64_t(i) + 1));
    }
    return {{"families", found}};
}

int apply(Call& call, const std::string& id) {
    if (!isFamily(call.server, id)) throw Refusal{"这个家族已经解散了"};
    Json& family = writableFamily(call.server, id);
    if (!familyIdOf(call.account).empty()) throw Refusal{"你已经有家族了"};
    if (nextJoin(call) > call.server.now()) throw Refusal{"刚离开家族，歇一会儿再加入吧"};
    if (isFull(family)) throw Refusal{"家族已经满员"};
    if (family["dressLv"].integer() > call.account["user"]["dress_lv"].integer()) throw Refusal{"装扮等级不足"};
    if (!family["isAgree"].flag()) {
        enterFamily(call, call.accid, id, false);
        return access;
    }
    if (!family.ensure("requests").find("accid", call.accid)) {
        if (family["requests"].size() >= kMostRequests) throw Refusal{"这个家族还有很多申请没看，晚点再来吧"};
        if (call.account["family"]["applied"].size() >= kMostApplied) throw Refusal{"先等等其他家族的回信吧"};
        const int64_t number = call.server.shared("families").addTo("requests", 1)["requests"].integer();
        family.ensure("requests").push({{"id", number}, {"accid", call.accid}});
        call.account.ensure("family").ensure("applied").push(id);
        updateRequestsDot(call, family);
        askResidentLeader(call, id, call.accid);
    }
    return inReview;
}

// Some leave theirs for another one.
bool wouldJoin(Call& call, const Resident& who) {
    const std::string id = familyIdOf(call.server.readAccount(who.accid()));
    return id.empty() ||
           (who.pick("restless", kRestless) == 0 && positionOf(readFamily(call.server, id), who.accid()) == member);
}

// A resident who was invited comes from wherever they are.
void leaveForAnother(Call& call) {
    const Resident who = Resident::byId(call.accid);
    if (!who || familyIdOf(call.account).empty() || !wouldJoin(call, who)) return;
    leaveFamily(call, call.accid, false);
    call.account.ensure("family").set("nextJoin", 0);
}

Json join(Call& call) {
    const std::string id = call.params["familyIndex"].text();
    if (call.params["invited"].flag()) leaveForAnother(call);
    return {{"status", apply(call, id)}, {"familyIndex", id}};
}

Json fastApply(Call& call) {
    if (nextFastApply(call) > call.server.now()) throw Refusal{"一键申请冷却中"};
    int sent = 0;
    std::vector<FamilyScore> all = familiesByActivity(call.server);
    if (all.size() > kMostLooked) all.resize(kMostLooked);
    for (const FamilyScore& one : all) {
        if (sent >= kFastApplies) break;
        if (acceptsFastApply(call, one.id)) apply(call, one.id), ++sent;
    }
    const int64_t next = call.server.now() + kBetweenFastApplies;
    call.account.ensure("family").set("nextFastApply", next);
    return {{"nextAvailableTs", next}};
}

// --- Founding one

Json precheck(Call& call) {
    const std::string why = familyNameProblem(call, familyNameIn(call));
    return {{"validated", why.empty()}, {"reason", why}};
}

Json create(Call& call) {
    const std::string name = familyNameIn(call);
    if (!familyIdOf(call.account).empty()) throw Refusal{"你已经有家族了"};
    if (nextJoin(call) > call.server.now()) throw Refusal{"刚离开家族，歇一会儿再创建吧"};
    if (std::string why = unlockHint(call.account, kFamilyFunction); !why.empty() && !call.account["veteran"].flag())
        throw Refusal{why};
    if (std::string why = familyNameProblem(call, name); !why.empty()) throw Refusal{why};
    const Goods price{.diamonds = Economy::amount("family.found")};
    if (std::string why = charge(call.account, price); !why.empty()) throw Refusal{why};
    Json& all = call.server.shared("families");
    const int64_t number = std::max<int64_t>(all["last"].integer(), int64_t(table("residents")["families"].size())) + 1;
    all.set("last", number);
    const std::string id = std::to_string(number);
    Json& family = writableFamily(call.server, id);
    family = newFamily(name, "新家开张，进来坐坐！", chosenStyles(call.params["styles"]));
    setRights(call, family);
    enterFamily(call, call.accid, id, false);
    makeLeader(call, call.accid);
    sendFamilyCard(call, kServerChannel, kFounded);
    return {{"familyIndex", id}, {"createCost", messageItems(price)}};
}

// --- Invitations

// Whom the caller has invited today.
Json& invitedBy(Call& call) {
    Json& invited = call.account.ensure("family").ensure("invited");
    const int64_t today = gameDay(call.server.now());
    if (invited["day"].integer() != today) invited = {{"day", today}, {"who", Json::list()}};
    return invited.ensure("who");
}

// Three pages; who stands last on one opens the next, as happens while people come and go. Who is there comes first.
Json guests(Call& call, const Json& asked) {
    const int64_t page = asked["batchNo"].text().empty() ? 0 : asked["batchNo"].integer();
    std::vector<std::string> free;
    for (const std::string& accid : call.server.connectedPlayers())
        if (accid != call.accid && familyIdOf(call.server.readAccount(accid)).empty()) free.push_back(accid);
    for (const bool there : {true, false})
        for (Resident who{1}; who.number <= kResidents && int(free.size()) < kGuests * kGuestPages; ++who.number)
            if (who.isOnline(call.server.now()) == there && wouldJoin(call, who) &&
                familyIdOf(call.server.readAccount(who.accid())) != familyIdOf(call.account))
                free.push_back(who.accid());
    const Json invited = invitedBy(call);
    Json users = Json::list();
    const size_t from = size_t(std::clamp<int64_t>(page, 0, kGuestPages)) * kGuests;
    for (size_t i = from ? from - 1 : 0; i < std::min(free.size(), from + kGuests); ++i) {
        const Json card = cardOf(call.server, free[i]);
        users.push({{"accid", free[i]},
                    {"nickname", card["nickname"]},
                    {"figureUrl", card["figure_url"]},
                    {"pic", card["picFrameId"]},
                    {"dressUpLv", card["dress_lv"]},
                    {"inviteStatus", invited.contains(free[i]) ? "1" : "0"},
                    {"onlineStatus", call.server.isOnline(free[i]) ? "1" : "0"}});
    }
    if (users.size() == 1 && from) users = Json::list();
    return {{"users", users},
            {"batchNo", std::to_string(page + 1)},
            {"familyInviteAllTs", nextInviteAll(call)},
            {"serverInviteCosts", messageItems({.diamonds = Economy::amount("family.inviteAll")})}};
}

// Residents make up their mind, and knock.
void inviteOne(Call& call, const std::string& accid) {
    if (!call.server.knows(accid)) throw Refusal{"该玩家不存在"};
    const std::string id = familyIdOf(call.account);
    if (const Resident who = Resident::byId(accid)) {
        if (who.pick("comes to " + id, 3))
            call.server.scheduleResident(accid, 5 + who.pick("packs for " + id, 20),
                                         "#" + std::to_string(Messages::FAMILY_JOIN),
                                         {{"familyIndex", id}, {"invited", true}});
        return;
    }
    sendFamilyCard(call, kFriendsChannel, kInvitation, accid);
}

Json invite(Call& call, const Json& asked) {
    enum Kind { everybody = 1, some };
    Json& family = ownFamily(call);
    if (isFull(family)) throw Refusal{"家族已经满员"};
    if (asked["type"].integer() == some) {
        size_t left = kMostInvited;
        for (const Json& one : asked["userIds"]) {
            if (left-- == 0) break;
            if (invitedBy(call).contains(one.text())) continue;
            inviteOne(call, one.text());
            invitedBy(call).push(one.text());
        }
        return Json::object();
    }
    if (nextInviteAll(call) > call.server.now()) throw Refusal{"功能冷却中"};
    if (std::string why = charge(call.account, {.diamonds = Economy::amount("family.inviteAll")}); !why.empty())
        throw Refusal{why};
    const int64_t next = call.server.now() + kBetweenInvitations;
    family.set("nextInviteAll", next);
    sendFamilyCard(call, kServerChannel, kInvitation);
    constexpr int kCurious = 4;
    int called = 0;
    for (Resident who{1}; who.number <= kResidents && called < kCurious; ++who.number)
        if (!initialFamilyOf(who) && who.isOnline(call.server.now()) && wouldJoin(call, who))
            inviteOne(call, who.accid()), ++called;
    return {{"inviteAllNextTs", next}};
}

BusinessPart parts[] = {{"family_invite_list", guests}, {"family_invite", invite}};

// --- What residents do

// A player's family that has room: one that is there now.
std::string playersFamily(Call& call) {
    for (const std::string& accid : call.server.connectedPlayers()) {
        const std::string id = familyIdOf(call.server.readAccount(accid));
        if (!id.empty() && !isFull(readFamily(call.server, id))) return id;
    }
    return {};
}

// Players without a family read now and then of one that has room.
void invitePlayer(Call& call) {
    constexpr int kSeldom = 8;
    const std::string player = pickOnlinePlayer(call);
    if (player.empty() || !familyIdOf(call.server.readAccount(player)).empty() || familyIdOf(call.account).empty())
        return;
    if (isFull(ownFamily(call)) ||
        Resident::byId(call.accid).pick("calls " + std::to_string(call.server.now()), kSeldom))
        return;
    sendFamilyCard(call, kServerChannel, kInvitation);
}

void joinAsResident(Call& call) {
    const std::string id = playersFamily(call);
    if (id.empty()) return invitePlayer(call);
    if (familyIdOf(call.account) == id) return;
    leaveForAnother(call);
    try {
        apply(call, id);
    } catch (const Refusal&) {  // another time
    }
}

void leaveAsResident(Call& call) {
    if (familyIdOf(call.account).empty() || positionOf(ownFamily(call), call.accid) != member) return;
    if (Resident::byId(call.accid).pick("stays " + std::to_string(gameDay(call.server.now())), 5)) return;
    leaveFamily(call, call.accid, false);
}

void playForFamily(Call& call) {
    if (!familyIdOf(call.account).empty()) ownFamily(call).addTo("exp", Economy::amount("family.work.match"));
}

Feature joining("familyJoining", [](Handlers& on) {
    on.residentHabit(45, joinAsResident);
    on.residentHabit(1200, leaveAsResident);
    on.residentHabit(20, playForFamily);
    using namespace Messages;
    const std::pair<int, Json (*)(Call&)> replies[] = {{FAMILY_LIST, list},
                                                       {FAMILY_SEARCH, search},
                                                       {FAMILY_JOIN, join},
                                                       {FAMILY_FAST_APPLY, fastApply},
                                                       {FAMILY_NAME_PRECHECK, precheck},
                                                       {FAMILY_CREATE, create}};
    for (const auto& [message, reply] : replies) on.message(message, answering(reply));
});
}  // namespace
