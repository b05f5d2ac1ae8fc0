/*
 * Moves players and residents into, within and out of families, and builds the reply that
 * describes a family. Membership is kept twice, as `familyId` in the account and as an entry in
 * the family's `members`, and enterFamily and leaveFamily change both sides. Requests to join are
 * likewise noted in the family's `requests` and in the account's `applied` list until enterFamily
 * clears them. Positions are numbers, and the rights of deputies and elders are looked up by that
 * number as text, while a leader passes without a lookup. Pushes and red dots follow the stored
 * changes.
 */
#include "server/features/FamilyMembers.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/Mail.h"
#include "server/Names.h"
#include "server/Players.h"
#include "server/Tables.h"

using namespace FamilyPosition;

namespace {
// The values count up from the first, so tasksDot is 100305. Inserting or reordering names changes
// the numbers that are sent.
enum Dot { settingsDot = 100302, requestsDot, shopDot, tasksDot };  // anchors of red dots
constexpr int64_t kHourMillis = 3600'000;

std::string nameOf(LocalServer& server, const std::string& accid) {
    const Resident who = Resident::byId(accid);
    return who ? who.nickname() : server.readAccount(accid)["user"]["nickname"].text();
}

void announceNewMember(Call& call, const std::string& accid, const std::string& id) {
    constexpr const char* kNewMemberMessage = "1008";
    std::string name = nameOf(call.server, accid);
    std::erase_if(name, [](char c) { return c == '<' || c == '>' || c == '&'; });  // the name becomes part of markup
    sendChatMessage(call.server, familyChannel(id), accid, kNewMemberMessage,
                    Json::list({"<font color='#C2571A'>" + name + "</font>加入了家族！"}));
}

// Turns an object like {"2": true} into [{pos: 2, status: 1}]. Keys must be numbers, as std::stoi
// throws on other text.
Json rightsOf(const Json& rights) {
    Json list = Json::list();
    for (const auto& [position, on] : rights.members())
        list.push({{"pos", std::stoi(position)}, {"status", int(on.flag())}});
    return list;
}
}  // namespace

// --- Members

int positionOf(const Json& family, const std::string& accid) { return int(family["members"][accid].integer()); }
// Returns "" if nobody leads, for example after the family's record was replaced by {gone: true}.
// It stops at the first leader, so it relies on there being one at most, which makeLeader
// maintains.
std::string leaderOf(const Json& family) {
    for (const auto& [accid, position] : family["members"].members())
        if (position == leader) return accid;
    return {};
}
int64_t countOf(const Json& family, int position) { return std::ranges::count(family["members"], Json(position)); }
bool isFull(const Json& family) { return int64_t(family["members"].size()) >= limitOf(family, "members"); }

// A player who isn't a member has position 0 and so looks up the key "0", which setRights never
// writes.
bool canApprove(const Json& family, const std::string& accid) {
    const int position = positionOf(family, accid);
    return position == leader || family["approves"][std::to_string(position)].flag();
}
// Rights are nested: the position of the one who dismisses, then the position of the target. For a
// leader the target isn't looked at, so true doesn't prove that the target is a member.
bool canDismiss(const Json& family, const std::string& accid, const std::string& target) {
    const int position = positionOf(family, accid);
    return position == leader ||
           family["dismisses"][std::to_string(position)][std::to_string(positionOf(family, target))].flag();
}
void requireLeader(Call& call) {
    if (positionOf(ownFamily(call), call.accid) != leader) throw Refusal{"只有族长可以这样做"};
}

// The position is read from the family as it is now. After leaveFamily has erased the member, the
// others receive position 0.
void sendFamilyChange(Call& call, const Json& family, const std::string& about) {
    sendToFamily(call, family, Messages::GAME_FAMILY_EVENT_PUSH,
                 {{"event", int(FamilyNews::positionChanged)},
                  {"memberInfo", {{"accid", about}, {"position", positionOf(family, about)}}}});
}

// Sets the dot for each member both ways, so it also clears dots once the last request is gone or
// a right is withdrawn. Call it after changing requests, rights or positions.
void updateRequestsDot(Call& call, const Json& family) {
    for (const auto& [accid, position] : family["members"].members())
        showDot(call, accid, requestsDot, canApprove(family, accid) && family["requests"].size() > 0);
}

// If a player leads the family, the request waits for an answer from a member.
void askResidentLeader(Call& call, const std::string& id, const std::string& accid) {
    // The answer isn't given here: it is scheduled as a FAMILY_JOIN_REPLY from the resident, and
    // allows the player unless the second pick yields 0.
    const Resident head = Resident::byId(leaderOf(readFamily(call.server, id)));
    if (head)
        call.server.scheduleResident(head.accid(), 4 + head.pick("reads " + accid, 8),
                                     "#" + std::to_string(Messages::FAMILY_JOIN_REPLY),
                                     {{"allow", head.pick("likes " + accid, 8) > 0}, {"targetAccid", accid}});
}

void removeRequest(Json& family, const std::string& accid) {
    Json& requests = family.ensure("requests");
    if (Json* request = requests.find("accid", accid)) requests.erase(request);
}

// Takes the family from the stored account, so `familyId` must be set before this call.
bool sendFamilyJoined(Call& call, const std::string& accid, const Json& firstJoinRewards) {
    return call.server.sendMessage(Channel::game, accid, Messages::GAME_FAMILY_EVENT_PUSH,
                                   {{"event", int(FamilyNews::admitted)},
                                    {"familyInfo", {{"familyIndex", familyIdOf(call.server.readAccount(accid))}}},
                                    {"firstJoinRewards", firstJoinRewards}});
}

void sendMissedFamilyNews(Call& call) {
    // This must be a copy, because the entry is erased before the rewards are sent. An empty list
    // still exists, so a player who was admitted without a gift gets the news too.
    const Json rewards = call.account["family"]["untold"];
    if (!rewards.exists()) return;
    call.account.ensure("family").erase("untold");
    sendFamilyJoined(call, call.accid, rewards);
}

void enterFamily(Call& call, const std::string& accid, const std::string& id, bool admittedByOthers) {
    Json& account = call.server.account(accid);
    if (!familyIdOf(account).empty()) {  // earlier servers could leave a request behind
        removeRequest(writableFamily(call.server, id), accid);
        return;
    }
    // Withdraws the player's requests to all families in the list and refreshes the dots there,
    // since a family's list of requests may now be empty.
    for (const Json& other : Json(account["family"]["applied"])) {
        Json& family = writableFamily(call.server, other.text());
        removeRequest(family, accid);
        updateRequestsDot(call, family);
    }
    account.set("familyId", id);
    account.ensure("family").set("from", account["family"]["activity"].integer()).set("applied", Json::list());
    Json& family = writableFamily(call.server, id);
    removeRequest(family, accid);
    family.ensure("members").set(accid, int(member));
    call.server.sendMessage(Channel::chat, accid, Messages::JoinChatChannel,
                            {{"chatId", "group_" + id}, {"accid", accid}});

    // Read this before `joined` is set below, or no one would ever get the gift. Only players in
    // their first family receive it, not residents.
    const bool isFirstFamily = !account["family"]["joined"].flag();
    const Goods gift = isFirstFamily && !Resident::byId(accid) ? Economy::goods("family.firstJoin") : Goods{};
    const bool isTold = admittedByOthers || !gift.props.empty();  // if true, the game greets the player itself
    account.ensure("family").set("joined", true).set("greeted", isTold);
    // The message is tried first, and only a player whom it didn't reach gets `untold`. That entry
    // just holds what to show later: the goods themselves are granted below in either case.
    if (isTold && !sendFamilyJoined(call, accid, messageItems(gift)) && !Resident::byId(accid))
        account.ensure("family").set("untold", messageItems(gift));  // sent when the game connects again
    grant(call, accid, gift);
    showDot(call, accid, tasksDot);
    sendFamilyChange(call, family, accid);
    if (family["members"].size() > 1) announceNewMember(call, accid, id);
}

void makeLeader(Call& call, const std::string& accid) {
    Json& members = ownFamily(call).ensure("members");
    // The loop writes to `members`, so it walks over a copy.
    const Json before = members;
    for (const auto& [other, position] : before.members())
        if (position == leader) {
            members.set(other, int(member));
            showDot(call, other, settingsDot, false);
        }
    // Promote after the loop has demoted the old leader. If `accid` already leads, the loop makes
    // them a member and this line restores them; in the reverse order the family would end up
    // without a leader.
    members.set(accid, int(leader));
    showDot(call, accid, settingsDot);
    updateRequestsDot(call, ownFamily(call));
    // Requests that waited for the old leader are passed on, since a resident who now leads has
    // not been asked yet.
    for (const Json& request : ownFamily(call)["requests"])
        askResidentLeader(call, familyIdOf(call.account), request["accid"].text());
}

// Appoints no successor. If a leader goes while others stay, makeLeader has to run first, or
// leaderOf finds nobody.
void leaveFamily(Call& call, const std::string& accid, bool wasDismissed) {
    Json& account = call.server.account(accid);
    const std::string id = familyIdOf(account);
    Json& family = writableFamily(call.server, id);
    family.ensure("members").erase(accid);
    account.set("familyId", "");
    // Otherwise the news of an admission to this family could still be sent after the player has
    // left it.
    account.ensure("family").erase("untold");
    if (!wasDismissed) {
        // Only those who leave by themselves have to wait: 2 hours * 3,600,000 = 7,200,000 ms from
        // now. Dismissed players can join elsewhere without this delay.
        account.ensure("family").set("nextJoin", call.server.now() + kHoursBetweenFamilies * kHourMillis);
        account.ensure("familyEvent").set("left", periodAt(Period::week, call.server.now()));
    }
    for (Dot dot : {settingsDot, requestsDot, shopDot, tasksDot}) showDot(call, accid, dot, false);
    if (wasDismissed && !Resident::byId(accid) && !call.server.isOnline(accid)) {
        Call dismissedCall = callOnBehalfOf(call.server, accid);
        sendMail(dismissedCall, "家族来信", "你已经离开了“" + family["name"].text() + "”，去看看别的家族吧！", {});
    }
    // When the last member goes, the whole record is replaced, so name, requests and rights are
    // lost, but the id keeps an entry.
    if (family["members"].empty()) writableFamily(call.server, id) = {{"gone", true}};
    else sendFamilyChange(call, family, accid);
}

// --- Replies

Json familyInfo(Call& call, const FamilyScore& familyScore, int64_t rank) {
    const Json& family = readFamily(call.server, familyScore.id);
    const int level = familyLevel(family);
    // Levels start at 1 and the table at 0, so [level - 1] is where the current level begins and
    // [level] where the next one does. If these were 100 and 300, 150 experience would give
    // currExp 50 and maxExp 200. On the last level maxExp is 0.
    const int64_t exp = family["exp"].integer(), from = familyLevels()[level - 1]["needs"].integer();
    const std::string head = leaderOf(family);
    enum Membership { none, applied, joined };
    Membership membership = call.account["family"]["applied"].contains(familyScore.id) ? applied : none;
    if (familyIdOf(call.account) == familyScore.id) membership = joined;
    Json dismiss = Json::list();
    for (const auto& [position, rights] : family["dismisses"].members())
        dismiss.push({{"pos", std::stoi(position)}, {"permission", rightsOf(rights)}});
    return {{"rankId", rank},
            {"familyIndex", familyScore.id},
            {"familyName", family["name"]},
            {"familyGrade", level},
            {"styles", familyStyles(family, {"0", "1", "2"})},
            {"memberNum", family["members"].size()},
            {"maxMemberNum", limitOf(family, "members")},
            {"isAgree", family["isAgree"]},
            {"leaderAccid", head},
            {"leaderNickname", nameOf(call.server, head)},
            {"activationWeekly", familyScore.score},
            {"status", int(membership)},
            {"totalExp", exp},
            {"currExp", exp - from},
            {"maxExp", level < int(familyLevels().size()) ? familyLevels()[level]["needs"].integer() - from : 0},
            {"joinPermission", rightsOf(family["approves"])},
            {"dismissPermission", std::move(dismiss)},
            {"dissolution", false},
            {"deputyNum", countOf(family, deputy)},
            {"maxDeputyNum", limitOf(family, "deputies")},
            {"elderNum", countOf(family, elder)},
            {"maxElderNum", limitOf(family, "elders")},
            {"notice", family["notice"]},
            {"dressUpRequired", family["dressLv"]},
            {"seasonGroupId", family["members"].size() > 0 ? 1 : 0}};
}

// --- Requests

size_t characterCount(const std::string& text) {
    // Counts the bytes that begin a UTF-8 character by skipping continuation bytes (binary
    // 10xxxxxx). "家族" has six bytes and counts as 2.
    return size_t(std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; }));
}
// Finds a word inside longer words too, and distinguishes case. An empty entry in the table would
// match every text.
bool hasUnwantedWord(const std::string& text) {
    return std::ranges::any_of(table("unwantedWords"),
                               [&](const Json& word) { return text.find(word.text()) != text.npos; });
}

std::string requestedFamilyName(Call& call) {
    return sanitizeName(call.params["familyName"].text(), 2 * (kFamilyNameLength + 1));
}
// Reports the first problem only. The caller's own family is left out of the comparison, so it can
// keep its name.
std::string familyNameProblem(Call& call, const std::string& name) {
    if (name.empty()) return "先给家族起个名字吧";
    if (characterCount(name) > kFamilyNameLength) return "名字太长了";
    if (hasUnwantedWord(name)) return "内容里有不合适的词，换一个吧";
    for (const auto& [id, taken] : familyNames(call.server))
        if (taken == name && id != familyIdOf(call.account)) return "这个名字已经有家族在用了";
    return {};
}

// Puts each value in the slot of its type: type 1 with value 5 gives [0, 5, 0]. Missing or unknown
// types are ignored, and the last of several entries for a type wins.
Json chosenStyles(const Json& styles) {
    Json ids = Json::list({0, 0, 0});
    for (const Json& style : styles)
        if (const int64_t type = style["type"].integer(-1); type >= 0 && type < 3)
            ids.item(int(type)) = style["value"].integer();
    return ids;
}

// Tells players who gain or lose a right. If the family no longer reviews requests, admits all players who wait for an
// answer.
void setRights(Call& call, Json& family) {
    // The old state is needed below to find out whose rights have changed.
    const Json before = family;
    const Json& request = call.params;
    family.set("isAgree", request["isAgree"].integer() == 1)
        .set("dressLv", std::max<int64_t>(0, request["dressLv"].integer()));
    for (const Json& right : request["joinPermission"])
        if (const int64_t pos = right["pos"].integer(); pos == deputy || pos == elder)
            family.ensure("approves").set(std::to_string(pos), right["status"].integer() == 1);
    for (const Json& rights : request["dismissPermission"]) {
        const int64_t pos = rights["pos"].integer();
        if (pos != deputy && pos != elder) continue;
        // A position can only get rights over lower ones: deputies (2) over elders (3) and members
        // (4), elders over members.
        for (const Json& right : rights["dismissTargets"])
            if (const int64_t target = right["pos"].integer(); target > pos && target <= member)
                family.ensure("dismisses")
                    .ensure(std::to_string(pos))
                    .set(std::to_string(target), right["status"].integer() == 1);
    }
    for (const auto& [accid, position] : family["members"].members()) {
        const std::string pos = position.text();
        if (accid == call.accid || position == leader || Resident::byId(accid)) continue;
        auto tell = [&, to = accid](int event) { call.push(to, Messages::GAME_FAMILY_EVENT_PUSH, {{"event", event}}); };
        using namespace FamilyNews;
        if (!(before["approves"][pos] == family["approves"][pos]))
            tell(family["approves"][pos].flag() ? mayApprove : mayNotApprove);
        if (!(before["dismisses"][pos] == family["dismisses"][pos])) {
            const Json& now = family["dismisses"][pos];
            // One event covers all targets of a position, so the number of granted ones decides:
            // from one to two is mayDismiss, from two to one mayNotDismiss.
            tell(std::ranges::count(now, Json(true)) > std::ranges::count(before["dismisses"][pos], Json(true))
                     ? mayDismiss
                     : mayNotDismiss);
        }
    }
    // A copy, because enterFamily removes requests from the family during the loop. Space is
    // checked before each admission, so whoever no longer fits keeps waiting.
    const Json waiting = family["requests"];
    for (const Json& request : waiting)
        if (!family["isAgree"].flag() && !isFull(family))
            enterFamily(call, request["accid"].text(), familyIdOf(call.account), true);
    updateRequestsDot(call, family);
}
