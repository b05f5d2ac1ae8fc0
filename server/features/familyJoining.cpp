// How players and residents find, join and found families, and invite others.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/FamilyMembers.h"
#include "server/features/Locks.h"
#include "server/Pages.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
using namespace FamilyPosition;
// `join` sends these values to the game as "status", so their order matters: 0 means that the
// request waits for the family, 1 that the player is already a member.
enum JoinStatus { inReview, access };
constexpr int64_t kMinuteMillis = 60'000, kFastApplyMillis = 10 * kMinuteMillis, kInviteAllMillis = 30 * kMinuteMillis;
constexpr int kFastApplies = 5;  // families that one fast application goes to
constexpr int kGuestsPerPage = 10, kGuestPages = 3;
constexpr int kRestlessOneIn = 6;  // of this many residents, one would change families
constexpr size_t kMaxFound = 50;
// `list` and `fastApply` must stop at the same place. Otherwise the game could offer a fast
// application that finds no family.
constexpr size_t kMaxCandidates = 300;                       // families to look at for a fast application
constexpr size_t kMaxRequests = 100, kMaxApplications = 50;  // open requests to a family, and of a player
constexpr size_t kMaxInvited = 30;                           // players whom one request can invite

// These functions return the time from which the caller can join a family, apply to several at once, or invite
// everybody again.
int64_t nextJoin(const Call& call) {
    // The account stores the time at which the wait ends, not the time at which it began. Callers
    // compare the result with the current time, and a later time means that the player still has
    // to wait.
    return cooldownEnd(call.account["family"]["nextJoin"].integer(), call.server.now(),
                       kHoursBetweenFamilies * 60 * kMinuteMillis);
}
int64_t nextFastApply(const Call& call) {
    return cooldownEnd(call.account["family"]["nextFastApply"].integer(), call.server.now(), kFastApplyMillis);
}
int64_t nextInviteAll(Call& call) {
    // This time is in the family's record, while the other two are in the account. All members of
    // a family therefore share one wait.
    return cooldownEnd(ownFamily(call)["nextInviteAll"].integer(), call.server.now(), kInviteAllMillis);
}

// Kinds of chat messages, which show a card of the family.
constexpr const char *kInvitation = "1010", *kFounded = "1011";

// A tap on the card opens the family.
void sendFamilyCard(Call& call, const std::string& channel, const std::string& kind, const std::string& to = {}) {
    // The caller must already be in a family, because the id, name and styles on the card come
    // from it. That is why `create` sends its card only after `enterFamily`.
    const std::string id = familyIdOf(call.account);
    const Json& family = ownFamily(call);
    Json styles = Json::object();
    for (int i = 0; i < 3; ++i) styles.set(std::to_string(i), family["styles"][i].text());
    const bool isNew = kind == kFounded;
    const std::string text =
        "<font color='#0E8F6A'>“" + family["name"].text() + "”</font>" + (isNew ? "开张啦，快来！" : "喊你做家人！");
    sendChatMessage(call.server, channel, call.accid, kind,
                    Json::list({isNew ? "新家开张" : "家族邀请", text, styles.dump(), id, family["name"]}), to);
}

// --- Finding a family

Json firstJoinGoods(Call& call) {
    const bool newcomer = !call.account["family"]["joined"].flag();
    return newcomer ? messageItems(Economy::goods("family.firstJoin")) : Json::list();
}

// Returns whether a fast application goes to this family. The family must review requests, so that the player can still
// choose.
bool acceptsFastApply(Call& call, const std::string& id) {
    // These conditions repeat the refusals of `apply` that depend on the family, so that
    // `fastApply` can skip a family instead of failing on it. If `apply` gets a new condition of
    // this kind, it belongs here too.
    const Json& family = readFamily(call.server, id);
    return family["isAgree"].flag() && !isFull(family) && family["requests"].size() < kMaxRequests &&
           family["dressLv"].integer() <= call.account["user"]["dress_lv"].integer() &&
           !call.account["family"]["applied"].contains(id);
}

Json list(Call& call) {
    // A caller who already has a family gets the news of joining and the diamonds once more,
    // without goods. The normal reply still follows.
    if (!familyIdOf(call.account).empty()) {  // the reply to joining was lost
        sendFamilyJoined(call, call.accid, Json::list());
        sendDiamondBalance(call);
    }
    // The lower bound of 1 also keeps the division for "pages" below from dividing by zero.
    const int64_t size = std::clamp<int64_t>(call.params["pageSize"].integer(20), 1, 50);
    const int64_t page = std::max<int64_t>(1, call.params["pageNum"].integer(1));
    const std::vector<FamilyScore> families = familiesByActivity(call.server);
    Json rows = Json::list();
    const RowsOfPage pageRows(page, size, int64_t(families.size()));
    // The number passed with a row is its place among all families, not on the page. With 20 rows
    // per page, the first row of page 2 has i = 20 and gets place 21.
    for (int64_t i = pageRows.first; i < pageRows.end; ++i) rows.push(familyInfo(call, families[size_t(i)], i + 1));
    // The count of pages is rounded up: 41 families at 20 per page give (41 + 19) / 20 = 3 pages.
    // Without families it is 0.
    Json reply{{"pageResp", {{"pageNum", page}, {"pages", (int64_t(families.size()) + size - 1) / size}}},
               {"families", std::move(rows)},
               {"nextFamilyJoinEnableTime", nextJoin(call)}};
    // Only the first page tells about fast applications, so that further pages don't have to check
    // hundreds of families again.
    if (page > 1) return reply;
    const bool canFastApply =
        std::any_of(families.begin(), families.begin() + int(std::min(families.size(), kMaxCandidates)),
                    [&](const FamilyScore& one) { return acceptsFastApply(call, one.id); });
    // The status only tells whether some family would accept a fast application. A running wait
    // doesn't change it, because the game gets that time separately.
    reply.set("fastApply", {{"fastApplyStatus", canFastApply ? 1 : 2},
                            {"nextAvailableTs", nextFastApply(call)},
                            {"fastJoinText", "第一次加入家族，送你见面礼！"},
                            {"firstTimeRewards", firstJoinGoods(call)}});
    return reply;
}

Json search(Call& call) {
    // If the request has an id, the words are ignored and only that family can match.
    const std::string words = call.params["keywords"].text(), id = call.params["familyIndex"].text();
    const std::vector<FamilyScore> families = familiesByActivity(call.server);
    const std::map<std::string, std::string>& names = familyNames(call.server);
    Json found = Json::list();
    // The place shown for a match is its place among all families, not among the matches. The
    // search ends as soon as there are enough rows.
    for (size_t i = 0; i < families.size() && found.size() < kMaxFound; ++i) {
        // Words match a whole id or any part of a name. Empty words are found in every name, so
        // they list the first families. `names.at` throws if a listed family has no entry, so both
        // lists must cover the same families.
        const bool matches = id.empty() ? families[i].id == words || names.at(families[i].id).find(words) != words.npos
                                        : families[i].id == id;
        if (matches) found.push(familyInfo(call, families[i], int64_t(i) + 1));
    }
    return {{"families", found}};
}

// Applies to a family. Joins at once if the family doesn't review requests.
int apply(Call& call, const std::string& id) {
    // This check comes before `writableFamily`, because `create` uses that function for ids that
    // don't exist yet. The refusals up to here and below come before any change to the family or
    // the account.
    if (!isFamily(call.server, id)) throw Refusal{"这个家族已经解散了"};
    Json& family = writableFamily(call.server, id);
    if (!familyIdOf(call.account).empty()) throw Refusal{"你已经有家族了"};
    if (nextJoin(call) > call.server.now()) throw Refusal{"刚离开家族，歇一会儿再加入吧"};
    if (isFull(family)) throw Refusal{"家族已经满员"};
    if (family["dressLv"].integer() > call.account["user"]["dress_lv"].integer()) throw Refusal{"装扮等级不足"};
    // A family that doesn't review takes the player at once. No request is stored, so the limits
    // for open requests don't matter on this path.
    if (!family["isAgree"].flag()) {
        enterFamily(call, call.accid, id, false);
        return access;
    }
    // Applying twice to the same family adds nothing and skips both limits, but still replies that
    // the request is in review.
    if (!family.ensure("requests").find("accid", call.accid)) {
        if (family["requests"].size() >= kMaxRequests) throw Refusal{"这个家族还有很多申请没看，晚点再来吧"};
        if (call.account["family"]["applied"].size() >= kMaxApplications) throw Refusal{"先等等其他家族的回信吧"};
        // One counter serves all families, so a request's id is unique among all of them, not just
        // within one family.
        const int64_t number = call.server.shared("families").addTo("requests", 1)["requests"].integer();
        family.ensure("requests").push({{"id", number}, {"accid", call.accid}});
        // The application is stored on both sides: the family needs the request, and the account's
        // list serves the player's limit and `acceptsFastApply`. Code that removes one of them has
        // to remove the other.
        call.account.ensure("family").ensure("applied").push(id);
        updateRequestsDot(call, family);
        askResidentLeader(call, id, call.accid);
    }
    return inReview;
}

// Few residents would leave a family for another one, and only ordinary members.
bool wouldJoin(Call& call, const Resident& who) {
    // A resident without a family would always join. For the others, the pick must be 0 and the
    // position must be that of an ordinary member, so a leader stays whatever the pick gives.
    const std::string id = familyIdOf(call.server.readAccount(who.accid()));
    return id.empty() || (who.pick("restless", kRestlessOneIn) == 0 &&
                          positionOf(readFamily(call.server, id), who.accid()) == member);
}

// Lets an invited resident leave the old family. If the new one refuses the application, this is undone.
void leaveForAnother(Call& call, const std::string& newFamily) {
    // For a player's account this does nothing, because only residents are found by this id.
    // `wouldJoin` is asked again here, since time passes between an invitation and the resident's
    // answer and the position may have changed.
    const Resident who = Resident::byId(call.accid);
    if (!who || familyIdOf(call.account).empty() || !wouldJoin(call, who)) return;
    if (familyIdOf(call.account) == newFamily) return;
    leaveFamily(call, call.accid, false);
    // This must follow `leaveFamily`. A wait that is still stored would make `apply` refuse the
    // resident who has just left.
    call.account.ensure("family").set("nextJoin", 0);
}

Json join(Call& call) {
    const std::string id = call.params["familyIndex"].text();
    // Leaving has to come first, because `apply` refuses anybody who still has a family.
    if (call.params["invited"].flag()) leaveForAnother(call, id);
    return {{"status", apply(call, id)}, {"familyIndex", id}};
}

Json fastApply(Call& call) {
    if (nextFastApply(call) > call.server.now()) throw Refusal{"一键申请冷却中"};
    int sent = 0;
    std::vector<FamilyScore> families = familiesByActivity(call.server);
    if (families.size() > kMaxCandidates) families.resize(kMaxCandidates);
    for (const FamilyScore& family : families) {
        // `apply` would refuse the next application. That would undo those before it.
        const bool reachedLimit = sent > 0 && call.account["family"]["applied"].size() >= kMaxApplications;
        if (sent >= kFastApplies || reachedLimit) break;
        // Families that don't review requests are skipped here, so `apply` can't put the player
        // into a family in the middle of the loop.
        if (!acceptsFastApply(call, family.id)) continue;
        apply(call, family.id);
        ++sent;
    }
    // The wait starts after every call that gets here, whether 5 applications were sent or fewer.
    const int64_t next = call.server.now() + kFastApplyMillis;
    call.account.ensure("family").set("nextFastApply", next);
    return {{"nextAvailableTs", next}};
}

// --- Founding a family

Json precheck(Call& call) {
    // This uses the same two functions as `create`, so both judge a name alike. It doesn't reserve
    // the name, so `create` has to check it again.
    const std::string why = familyNameProblem(call, requestedFamilyName(call));
    return {{"validated", why.empty()}, {"reason", why}};
}

Json create(Call& call) {
    const std::string name = requestedFamilyName(call);
    if (!familyIdOf(call.account).empty()) throw Refusal{"你已经有家族了"};
    if (nextJoin(call) > call.server.now()) throw Refusal{"刚离开家族，歇一会儿再创建吧"};
    if (!isUnlocked(call.account, FunctionId::family)) throw Refusal{unlockHint(call.account, FunctionId::family)};
    if (std::string why = familyNameProblem(call, name); !why.empty()) throw Refusal{why};
    const Goods price{.diamonds = Economy::amount("family.found")};
    // The payment comes after all other checks, so nobody is charged for a family that can't be
    // founded. `charge` returns the reason for a refusal, or an empty text if it took the price.
    if (std::string why = charge(call.account, price); !why.empty()) throw Refusal{why};
    Json& all = call.server.shared("families");
    // New numbers begin after the families of the table. With 30 of them and nothing stored, the
    // first new family gets 31 and the next one 32. The stored number isn't derived from the
    // existing families, so a family that disappears doesn't free its number.
    const int64_t number = std::max<int64_t>(all["last"].integer(), int64_t(table("residents")["families"].size())) + 1;
    all.set("last", number);
    const std::string id = std::to_string(number);
    Json& family = writableFamily(call.server, id);
    // The record must be filled before `enterFamily` adds the founder, and the founder must be a
    // member before becoming the leader.
    family = newFamily(name, "新家开张，进来坐坐！", chosenStyles(call.params["styles"]));
    setRights(call, family);
    enterFamily(call, call.accid, id, false);
    makeLeader(call, call.accid);
    sendFamilyCard(call, kServerChannel, kFounded);
    return {{"familyIndex", id}, {"createCost", messageItems(price)}};
}

// --- Invitations

Json& invitedToday(Call& call) {
    // Returns the stored list itself, so pushing to it records an invitation. Only one day is
    // kept: the first call on a new day replaces the old list with an empty one.
    Json& invited = call.account.ensure("family").ensure("invited");
    const int64_t today = gameDay(call.server.now());
    if (invited["day"].integer() != today) invited = {{"day", today}, {"who", Json::list()}};
    return invited.ensure("who");
}

// Lists players and residents whom the caller can invite, those who are online first. Each page begins with the last
// row of the one before, so that nobody is skipped if a player goes offline in the meantime. The game drops the
// duplicate.
Json guests(Call& call, const Json& request) {
    // Batches 0 to 2 can hold up to 30 guests. Batch 3 is allowed so that the game can ask once
    // more and learn that there are no others.
    const int64_t page = std::clamp<int64_t>(request["batchNo"].integer(), 0, kGuestPages);
    std::vector<std::string> candidates;
    for (const std::string& accid : call.server.connectedPlayers())
        if (accid != call.accid && familyIdOf(call.server.readAccount(accid)).empty()) candidates.push_back(accid);
    // Residents only fill the list up to 30 candidates, after the players without a family. The
    // first pass takes those who are online, the second the others. Members of the caller's own
    // family are left out.
    for (const bool online : {true, false})
        for (Resident who{1}; who.number <= kResidents && int(candidates.size()) < kGuestsPerPage * kGuestPages;
             ++who.number)
            if (who.isOnline(call.server.now()) == online && wouldJoin(call, who) &&
                familyIdOf(call.server.readAccount(who.accid())) != familyIdOf(call.account))
                candidates.push_back(who.accid());
    const Json invited = invitedToday(call);
    Json users = Json::list();
    const size_t from = size_t(page) * kGuestsPerPage;
    // Batch 0 shows the candidates 0 to 9, and batch 1 begins one earlier than its own first row
    // and shows 9 to 19.
    for (size_t i = from ? from - 1 : 0; i < std::min(candidates.size(), from + kGuestsPerPage); ++i) {
        const Json card = publicDataOf(call.server, candidates[i]);
        users.push({{"accid", candidates[i]},
                    {"nickname", card["nickname"]},
                    {"figureUrl", card["figure_url"]},
                    {"pic", card["picFrameId"]},
                    {"dressUpLv", card["dress_lv"]},
                    {"inviteStatus", invited.contains(candidates[i]) ? "1" : "0"},
                    {"onlineStatus", call.server.isOnline(candidates[i]) ? "1" : "0"}});
    }
    // After the first batch, a single row is just the repeated one, so there is nothing new. On
    // the first batch a single row is a real guest and stays.
    if (users.size() == 1 && from) users = Json::list();
    // The number returned is that of the batch to ask for next.
    return {{"users", users},
            {"batchNo", std::to_string(page + 1)},
            {"familyInviteAllTs", nextInviteAll(call)},
            {"serverInviteCosts", messageItems({.diamonds = Economy::amount("family.inviteAll")})}};
}

// Residents may ask to join. Players get a card in the chat.
void inviteOne(Call& call, const std::string& accid) {
    const std::string id = familyIdOf(call.account);
    if (const Resident who = Resident::byId(accid)) {
        // Any pick but 0 makes the resident come. The answer is a delayed join message in the
        // resident's name, and its "invited" flag lets `join` take the resident out of an old
        // family first.
        if (who.pick("comes to " + id, 3))
            call.server.scheduleResident(accid, 5 + who.pick("packs for " + id, 20),
                                         "#" + std::to_string(Messages::FAMILY_JOIN),
                                         {{"familyIndex", id}, {"invited", true}});
        return;
    }
    sendFamilyCard(call, kFriendsChannel, kInvitation, accid);
}

Json invite(Call& call, const Json& request) {
    // Only type 2 invites selected guests. Any other value leads to the paid invitation of
    // everybody.
    enum Kind { all = 1, selected };
    Json& family = ownFamily(call);
    if (isFull(family)) throw Refusal{"家族已经满员"};
    if (request["type"].integer() == selected) {
        size_t count = 0;
        for (const Json& guest : request["userIds"]) {
            const std::string accid = guest.text();
            // Each id counts, even one that is skipped below. Those after the 30th are ignored
            // without an error.
            if (++count > kMaxInvited) break;
            if (!call.server.hasPlayer(accid)) throw Refusal{"该玩家不存在"};
            if (invitedToday(call).contains(accid)) continue;
            inviteOne(call, accid);
            // Recording each guest at once also catches an id that occurs twice in the same
            // request.
            invitedToday(call).push(accid);
        }
        return Json::object();
    }
    // The wait is checked before the payment, so a call that comes too early costs nothing.
    if (nextInviteAll(call) > call.server.now()) throw Refusal{"功能冷却中"};
    if (std::string why = charge(call.account, {.diamonds = Economy::amount("family.inviteAll")}); !why.empty())
        throw Refusal{why};
    const int64_t next = call.server.now() + kInviteAllMillis;
    family.set("nextInviteAll", next);
    sendFamilyCard(call, kServerChannel, kInvitation);
    constexpr int kMaxResidents = 4;  // residents who react to the card
    int invitedResidents = 0;
    for (Resident who{1}; who.number <= kResidents && invitedResidents < kMaxResidents; ++who.number) {
        // Only online residents without an initial family react to the card. `inviteOne` may still
        // decide that one of them doesn't come, so 4 is the most that can follow, not a promise.
        if (initialFamilyOf(who) || !who.isOnline(call.server.now()) || !wouldJoin(call, who)) continue;
        inviteOne(call, who.accid());
        ++invitedResidents;
    }
    return {{"inviteAllNextTs", next}};
}

// --- What residents do

// Returns the family of an online player that still has room, or "".
std::string playersFamily(Call& call) {
    // The first suitable family in the order of the connected players wins, so residents gather in
    // one family until it is full.
    for (const std::string& accid : call.server.connectedPlayers()) {
        const std::string id = familyIdOf(call.server.readAccount(accid));
        if (!id.empty() && !isFull(readFamily(call.server, id))) return id;
    }
    return {};
}

// Sometimes sends a card to the server's channel, if a random online player has no family.
void invitePlayer(Call& call) {
    constexpr int kInvitesOneIn = 8;
    const std::string player = pickOnlinePlayer(call);
    if (player.empty() || !familyIdOf(call.server.readAccount(player)).empty() || familyIdOf(call.account).empty())
        return;
    // Only a pick of 0 sends the card. The caller must be a resident, which holds because this
    // runs as part of a resident's habit.
    if (isFull(ownFamily(call)) ||
        Resident::byId(call.accid).pick("calls " + std::to_string(call.server.now()), kInvitesOneIn))
        return;
    sendFamilyCard(call, kServerChannel, kInvitation);
}

// Lets a resident join the family of an online player. If there is none with room, the resident may invite a player
// instead.
void joinAsResident(Call& call) {
    const std::string id = playersFamily(call);
    if (id.empty()) return invitePlayer(call);
    if (familyIdOf(call.account) == id) return;
    try {
        // Leaving and applying succeed or fail together, so a refusal gives the resident the old
        // family back. A resident who doesn't want to change stays in the family, and `apply` then
        // refuses. That is a normal outcome here, not an error.
        call.server.undoIfThrows([&] {
            leaveForAnother(call, id);
            apply(call, id);
        });
    } catch (const Refusal&) {  // the resident tries again later
    }
}

void leaveAsResident(Call& call) {
    if (familyIdOf(call.account).empty() || positionOf(ownFamily(call), call.accid) != member) return;
    // Only a pick of 0 out of 5 lets the resident go. The key has the game day in it, not the
    // exact time.
    if (Resident::byId(call.accid).pick("stays " + std::to_string(gameDay(call.server.now())), 5)) return;
    leaveFamily(call, call.accid, false);
}

void playForFamily(Call& call) {
    // This raises the family's experience directly and adds nothing to its work for the season.
    if (!familyIdOf(call.account).empty()) ownFamily(call).addTo("exp", Economy::amount("family.work.match"));
}

Feature joining("familyJoining", [](Handlers& on) {
    on.residentHabit(45, joinAsResident);
    on.residentHabit(1200, leaveAsResident);
    on.residentHabit(20, playForFamily);
    using namespace Messages;
    // These handlers need only the call, so they share one signature and one loop. The two below
    // also take the request as an argument and are registered separately.
    const std::pair<int, Json (*)(Call&)> replies[] = {{FAMILY_LIST, list},
                                                       {FAMILY_SEARCH, search},
                                                       {FAMILY_JOIN, join},
                                                       {FAMILY_FAST_APPLY, fastApply},
                                                       {FAMILY_NAME_PRECHECK, precheck},
                                                       {FAMILY_CREATE, create}};
    for (const auto& [message, reply] : replies) on.message(message, replyWith(reply));
    on.business("family_invite_list", guests);
    on.business("family_invite", invite);
});
}  // namespace
