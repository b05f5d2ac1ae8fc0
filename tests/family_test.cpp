// Tests families on the server, and then in the game with the same server.
#include "src/features/family/Family.h"
#include "server/Goods.h"

#include <algorithm>
#include <set>

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Tables.h"
#include "src/base/hub/TagMg.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/bag/Bag.h"
#include "src/screens/hall/RedMgr.h"
#include "src/screens/itemShop/ItemShopService.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/test_client.h"

using namespace Messages;

namespace {
// In milliseconds, like `now`, so `now += 48 * kHour` moves the server's clock by two days. Times
// read as seconds, such as a season's `endTime`, are multiplied by 1000 before they are compared
// with it.
constexpr int64_t kHour = 3600'000;
constexpr const char *kLeaderId = "100001", *kGuestId = "100002";
// These numbers also serve as keys and values in the family record: `members` maps an account to
// its position, and `approves` maps a position to its right. The key "3" in `approves` below is
// the elder's.
constexpr int kDeputy = FM::Position::DEPUTY, kElder = FM::Position::ELDER, kMember = FM::Position::MEMBER;
// An unscoped enum, so that a dot converts to the int that `hasRedDot` takes.
enum Dot {
    familyDot = RedMgr::ID_100301,
    applicationsDot = RedMgr::ID_100303,
    shopDot = RedMgr::ID_100304,
    tasksDot = RedMgr::ID_100305
};

// Talks to a server in the same process, without the game. Requests go through `ask` or `refusal`
// on the game channel and through `link` for HTTP calls. Tests often write accounts and family
// records directly to reach a state quickly, and move time by changing `now`. A membership is
// stored twice, in the family's `members` and in the account's `familyId`, so a test that writes
// only one of them gets a member who exists on that side alone.
struct FamilyServer : testing::Test {
    // Declared before `server`, whose clock reads this field. Members are initialized in the order
    // of their declaration, so the server never sees an uninitialized time. The clock stands still
    // unless a test changes it.
    int64_t now = 1'766'400'000'000;
    // The clients below are built with this server and are destroyed before it, because members
    // are destroyed in reverse order.
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};
    // In most tests, `leader` has created a family, and `guest` joins it.
    TestClient leader{server, Channel::game}, guest{server, Channel::game};

    // Sets the leader's diamonds to a known amount that covers the price of a family. The guest
    // gets none here, so tests in which the guest founds a family must add them first.
    FamilyServer() {
        leader.logIn(kLeaderId);
        guest.logIn(kGuestId);
        server.account(kLeaderId).ensure("wallet").set("diamonds", 1000);
    }
    // Returns the last message of this kind that the player has received; null if there is none.
    static Json received(const TestClient& player, int message) {
        Json last;
        // Goes through all messages and keeps overwriting `last`, so that the newest one wins if
        // several of this kind have arrived.
        for (const auto& [id, body] : player.messages)
            if (id == message) last = body;
        return last;
    }
    // Returns the reply; null if the server refuses.
    static Json ask(TestClient& player, int message, const Json& body = Json::object()) {
        // Without this, an older reply of the same kind would look like the answer to this
        // request. It also drops earlier pushes, so a test must check `wasNotified` before the
        // same player asks for something else.
        player.messages.clear();
        player.send(message, body);
        // Reads the reply right after sending, so it relies on the server answering during `send`.
        return received(player, message);
    }
    // Returns the text of the refusal, or "".
    static std::string refusal(TestClient& player, int message, const Json& body = Json::object()) {
        ask(player, message, body);
        // A refusal arrives as SYSTEM_ERROR, and its `cmdIndex` names the refused message. Errors
        // about other messages are passed over, so "" means only that this message was not
        // refused.
        for (const auto& [id, answer] : player.messages)
            if (id == SYSTEM_ERROR && answer["cmdIndex"] == message) return answer["info"].text();
        return "";
    }
    // Returns one field of all rows, such as "1 3 3".
    static std::string column(const Json& rows, const char* field) {
        std::string text;
        // The space goes before each value except the first. Two rows with the values 1 and 3
        // become "1 3", and an empty list becomes "". Tests rely on this to compare a whole list
        // with one string.
        for (const Json& row : rows) text += (text.empty() ? "" : " ") + row.at(field).text();
        return text;
    }
    // Starts a match and settles it ten minutes later on the server's clock, whatever `length`
    // says. Three matches therefore move `now` by half an hour, which matters for tasks with a
    // time limit.
    void playMatch(const std::string& accid, int length, int kills) {
        link(accid, "fight_start");
        now += 10 * 60'000;
        link(accid, "settleWJ", {{"len", length}, {"addedLen", length}, {"kill", kills}, {"rank", 1}});
    }
    int64_t itemCount(int item) { return propCount(server.account(kLeaderId), item); }
    int64_t gold() { return server.account(kLeaderId)["wallet"]["gold"].integer(); }
    static bool wasNotified(const TestClient& player, int event) {
        // Looks at everything received since the list was last cleared. To prove that a certain
        // step caused the push, a test clears the player's messages just before that step.
        return std::ranges::any_of(player.messages, [event](const auto& message) {
            return message.first == GAME_FAMILY_EVENT_PUSH && message.second["event"] == event;
        });
    }
    std::string familyOf(const std::string& accid) { return server.account(accid)["familyId"].text(); }
    // Returns the new family's id, or "" if the server refuses, because fields of a null reply
    // read as empty text. With `needsApproval`, players who want to join wait for a decision.
    // Otherwise they become members at once.
    std::string createFamily(bool needsApproval) {
        return ask(leader, FAMILY_CREATE, {{"familyName", "星星灯塔"}, {"isAgree", int(needsApproval)}})["familyIndex"]
            .text();
    }
    // Sends an HTTP request on behalf of the account and returns the parsed answer. `params` is
    // taken by value because the identity is added to it.
    Json link(const std::string& accid, const std::string& name, Json params = Json::object()) {
        params.set("publicParams", identity(accid));
        Json reply;
        // The callback writes into the local `reply`, so the server has to answer before
        // `handleHttp` returns. Otherwise this would return null.
        server.handleHttp("POST", "/link/" + name, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // Reads the dot from the account on the server, where it is stored under its number as text,
    // and 1 means that it is shown. No message to the player is needed for this check.
    bool hasRedDot(const std::string& accid, int anchor) {
        return server.account(accid)["redDots"][std::to_string(anchor)] == 1;
    }
    int64_t diamonds() { return server.account(kLeaderId)["wallet"]["diamonds"].integer(); }
};

// The balance is compared after each attempt: a refused name costs nothing, the first family costs
// its price, and a second one is refused without a charge.
TEST_F(FamilyServer, ChargesOnlyForACreatedFamily) {
    const int64_t before = diamonds();
    EXPECT_FALSE(ask(leader, FAMILY_CREATE, {{"familyName", ""}}).exists());
    EXPECT_EQ(diamonds(), before);
    EXPECT_NE(createFamily(false), "");
    // Takes the price from the economy's data, so the test still holds if the price changes.
    const int64_t diamondsLeft = before - Economy::amount("family.found");
    EXPECT_EQ(diamonds(), diamondsLeft);
    // The leader already has a family, so this returns "".
    EXPECT_EQ(createFamily(false), "");
    EXPECT_EQ(diamonds(), diamondsLeft);
    EXPECT_FALSE(ask(guest, FAMILY_NAME_PRECHECK, {{"familyName", "星星灯塔"}})["validated"].flag());
    // If the reply to FAMILY_CREATE was lost, the game lists families again, and the server tells it about its own.
    ask(leader, FAMILY_LIST);
    EXPECT_TRUE(wasNotified(leader, FM::FamilyEvent::FAMILY_APPLY_AGREE));

    // Searches again at each call, because the result has to change from one family to none after
    // the dissolution.
    auto resultCount = [this] { return ask(guest, FAMILY_SEARCH, {{"keywords", "星星灯塔"}})["families"].size(); };
    EXPECT_EQ(resultCount(), 1u);
    // Works because the leader is the only member. With other members, the server refuses, as the
    // next test shows.
    EXPECT_TRUE(ask(leader, FAMILY_DISSOLVE).exists());
    EXPECT_EQ(resultCount(), 0u);
}

// Takes one application through refusal, a second attempt and acceptance, then checks who may
// dismiss whom, and ends with a family that has room for only one of two applicants.
TEST_F(FamilyServer, LetsOnlyPermittedMembersAcceptAndDismiss) {
    const std::string id = createFamily(true);
    EXPECT_EQ(ask(guest, FAMILY_JOIN, {{"familyIndex", id}})["status"], int(FM::JoinReplyStatus::IN_REVIEW));
    EXPECT_EQ(familyOf(kGuestId), "");
    // The guest sends this about themselves first, which must fail, and the leader sends the same
    // body later, which must work. Only the sender's right differs.
    const Json accept{{"allow", true}, {"targetAccid", kGuestId}};
    EXPECT_FALSE(ask(guest, FAMILY_JOIN_REPLY, accept).exists());
    EXPECT_EQ(familyOf(kGuestId), "");
    // Asks the server for the open applications each time, so it shows the state after the
    // preceding step. An empty list gives "".
    const auto applicants = [this] { return column(ask(leader, FAMILY_JOIN_LIST)["joinRequestInfos"], "accid"); };
    ask(leader, FAMILY_JOIN_REPLY, Json(accept).set("allow", false));
    // Both parts have to be empty: the guest has no family, and the refused application is gone.
    EXPECT_EQ(familyOf(kGuestId) + applicants(), "");
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});  // applies again
    EXPECT_EQ(applicants(), kGuestId);

    ask(leader, FAMILY_JOIN_REPLY, accept);
    EXPECT_EQ(familyOf(kGuestId), id);
    EXPECT_TRUE(wasNotified(guest, FM::FamilyEvent::FAMILY_APPLY_AGREE));

    // Puts another ordinary member into the record, so that the guest can try to dismiss both a
    // leader and an equal.
    server.shared("family " + id).ensure("members").set("100003", kMember);
    for (const char* other : {kLeaderId, "100003"})
        EXPECT_FALSE(ask(guest, FAMILY_KICK_OUT, {{"targetAccid", other}}).exists()) << other;
    // Removes the extra member again, so that the guest is the only reason why the dissolution
    // below is refused.
    server.shared("family " + id).ensure("members").erase("100003");
    EXPECT_FALSE(ask(guest, FAMILY_RENAME, {{"familyName", "我的家"}}).exists());
    EXPECT_FALSE(ask(leader, FAMILY_DISSOLVE).exists());  // has other members
    EXPECT_EQ(familyOf(kLeaderId), id);

    ask(leader, FAMILY_KICK_OUT, {{"targetAccid", kGuestId}});
    EXPECT_EQ(familyOf(kGuestId), "");
    EXPECT_TRUE(wasNotified(guest, FM::FamilyEvent::FAMILY_KICK_OUT));

    // Ten invented members and the leader make 11. With one more, the family is full at 12, so
    // only one of the two applicants below fits in.
    for (int accid = 1; accid <= 10; ++accid)
        server.shared("family " + id).ensure("members").set(std::to_string(accid), kMember);
    TestClient third{server, Channel::game};
    third.logIn("100003");
    // The order matters: `third` applies first and therefore gets the last place. The guest may
    // apply again right after being dismissed, while a player who quits has to wait.
    for (TestClient* applicant : {&third, &guest}) ask(*applicant, FAMILY_JOIN, {{"familyIndex", id}});
    // An empty `targetAccid` accepts all applicants, as far as there is room. `isFull` reports
    // that some were left, and their applications stay open.
    EXPECT_TRUE(ask(leader, FAMILY_JOIN_REPLY, {{"allow", true}, {"targetAccid", ""}})["isFull"].flag());
    EXPECT_EQ(familyOf("100003"), id);
    EXPECT_EQ(applicants(), kGuestId);  // the family is full

    // Must come before the dismissal, because the mail is for a member who isn't connected.
    server.handleDisconnect(third.number);
    ask(leader, FAMILY_KICK_OUT, {{"targetAccid", "100003"}});
    EXPECT_EQ(link("100003", "mail_index")["data"]["list"][0]["title"], "家族来信");  // the offline member gets a mail
}

// Only members who can decide about applications see their dot.
TEST_F(FamilyServer, ShowsADotForApplicationsToThoseWhoCanDecide) {
    const std::string id = createFamily(true);
    // `third` keeps an application open while the rights change, and `fourth` goes offline with an
    // application, to receive the answer at the next login.
    TestClient third{server, Channel::game}, fourth{server, Channel::game};
    third.logIn("100003");
    fourth.logIn("100004");
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    ask(leader, FAMILY_JOIN_REPLY, {{"allow", true}, {"targetAccid", kGuestId}});
    // This application stays open through the changes of position below. The dots therefore change
    // only because the right to decide changes hands.
    ask(third, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_TRUE(hasRedDot(kLeaderId, applicationsDot));
    EXPECT_FALSE(hasRedDot(kGuestId, applicationsDot));
    // The dot must follow the position at once, in both directions, without a new application.
    ask(leader, FAMILY_POSITION_SETTING, {{"targetAccid", kGuestId}, {"targetPos", kDeputy}});
    EXPECT_TRUE(hasRedDot(kGuestId, applicationsDot));
    ask(leader, FAMILY_POSITION_SETTING, {{"targetAccid", kGuestId}, {"targetPos", kMember}});
    EXPECT_FALSE(hasRedDot(kGuestId, applicationsDot));
    // The former leader loses the dot together with the right to decide, and the new leader gets
    // it.
    ask(leader, FAMILY_LEADER_ABDICATE, {{"targetAccid", kGuestId}});
    EXPECT_FALSE(hasRedDot(kLeaderId, applicationsDot));
    EXPECT_TRUE(hasRedDot(kGuestId, applicationsDot));

    ask(fourth, FAMILY_JOIN, {{"familyIndex", id}});
    // The acceptance below happens while this player is away, so the server has to keep the
    // message for them.
    server.handleDisconnect(fourth.number);
    // Everybody who has applied is accepted.
    ask(guest, FAMILY_PERMISSION_SETTING, {{"isAgree", 0}});
    // Nothing is left to decide, because turning off the approval has accepted everybody who was
    // waiting.
    EXPECT_FALSE(hasRedDot(kGuestId, applicationsDot));
    EXPECT_TRUE(wasNotified(third, FM::FamilyEvent::FAMILY_APPLY_AGREE));
    EXPECT_EQ(familyOf("100004"), id);

    TestClient returned{server, Channel::game};
    returned.logIn("100004");  // gets the message now, and only once
    EXPECT_TRUE(wasNotified(returned, FM::FamilyEvent::FAMILY_APPLY_AGREE));
    // Removes the message from the first login, so that a second one would be noticed.
    returned.messages.clear();
    returned.logIn("100004");
    EXPECT_FALSE(wasNotified(returned, FM::FamilyEvent::FAMILY_APPLY_AGREE));
}

// Grants an elder the rights to accept and to dismiss, and then takes them away. Each change must
// send its own event and take effect on the next request.
TEST_F(FamilyServer, NotifiesMembersOfChangedRights) {
    const std::string id = createFamily(true);
    // Two ordinary members are needed: the first is dismissed while the elder has the right, and
    // the second must still be there when the elder has lost it.
    server.shared("family " + id).ensure("members").set(kGuestId, kElder).set("100003", kMember).set("100004", kMember);
    // Elders start without the right to accept, so the first round below really changes something.
    // An event is expected for a change.
    server.shared("family " + id).ensure("approves").set("3", false);
    // The server has to find the family from the guest's account too, not only the guest in the
    // family's list.
    server.account(kGuestId).set("familyId", id);
    const Json member{{"targetAccid", "100003"}};
    EXPECT_EQ(refusal(guest, FAMILY_KICK_OUT, member), "没有请离的权限");
    // Granting comes first, because the right can be removed only after the elder has had it.
    for (const int granted : {1, 0}) {
        SCOPED_TRACE(granted);
        const Json elder{{"pos", kElder}, {"status", granted}},
            members = Json::list({{{"pos", kMember}, {"status", granted}}});
        // Drops the pushes of the previous round, so the checks below see only what this setting
        // has caused.
        guest.messages.clear();
        ask(leader, FAMILY_PERMISSION_SETTING,
            {{"isAgree", 1},
             {"joinPermission", Json::list({elder})},
             {"dismissPermission", Json::list({{{"pos", kElder}, {"dismissTargets", members}}})}});
        using Event = FM::FamilyEvent;
        EXPECT_TRUE(
            wasNotified(guest, granted ? Event::FAMILY_JOIN_PERMISSION_GRANT : Event::FAMILY_JOIN_PERMISSION_REMOVE));
        EXPECT_TRUE(
            wasNotified(guest, granted ? Event::FAMILY_KICK_PERMISSION_GRANT : Event::FAMILY_KICK_PERMISSION_REMOVE));
        // In the first round, "100003" is dismissed. The second round aims at "100004", who is
        // still a member, so the refusal is about the right and not about an unknown player.
        EXPECT_EQ(refusal(guest, FAMILY_KICK_OUT, {{"targetAccid", granted ? "100003" : "100004"}}),
                  granted ? "" : "没有请离的权限");
    }
}

// Each change by the leader must reach the other member as the same event, whether it concerns the
// name, the badge, the notice, the rights or a position.
TEST_F(FamilyServer, NotifiesMembersOfTheLeadersChanges) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json other{{"targetAccid", kGuestId}};
    // Only the first row names `std::pair`, and the others take their type from it. Giving up the
    // leadership has to be the last row, since the leader may not do the other things afterwards.
    for (const auto& [message, body] : {std::pair{FAMILY_RENAME, Json{{"familyName", "月亮灯塔"}}},
                                        {FAMILY_STYLE_SETTING, {{"styles", Json::list({{{"type", 0}, {"value", 3}}})}}},
                                        {FAMILY_NOTICE, {{"content", "早点睡"}}},
                                        {FAMILY_PERMISSION_SETTING, {{"isAgree", 1}}},
                                        {FAMILY_POSITION_SETTING, Json(other).set("targetPos", kElder)},
                                        {FAMILY_LEADER_ABDICATE, other}}) {
        guest.messages.clear();
        EXPECT_EQ(refusal(leader, message, body), "") << message;
        EXPECT_TRUE(wasNotified(guest, FM::FamilyEvent::FAMILY_POSITION_CHANGE)) << message;
    }
    // The changes must also be stored. The badge value 3 was sent for type 0, so it is found at
    // index 0 of `styles`.
    const Json& family = server.sharedRecord("family " + id);
    EXPECT_EQ(family["name"].text() + " " + family["notice"].text() + " " + family["styles"][0].text(),
              "月亮灯塔 早点睡 3");
    EXPECT_TRUE(family["isAgree"].flag());
}

// A member can't take the leadership, only receive it. Afterwards the rights are exchanged: the
// new leader can rename the family, and the old one can't, but may now quit.
TEST_F(FamilyServer, TransfersTheLeadership) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_FALSE(ask(guest, FAMILY_LEADER_ABDICATE, {{"targetAccid", kGuestId}}).exists());
    ask(leader, FAMILY_LEADER_ABDICATE, {{"targetAccid", kGuestId}});
    EXPECT_FALSE(ask(leader, FAMILY_RENAME, {{"familyName", "月亮灯塔"}}).exists());
    EXPECT_TRUE(ask(guest, FAMILY_RENAME, {{"familyName", "月亮灯塔"}}).exists());
    EXPECT_TRUE(ask(leader, FAMILY_QUIT).exists());
}

// Quitting has two effects of different length: the player can't join a family for some time, and
// loses the current family event even after joining again.
TEST_F(FamilyServer, MakesPlayersWaitBeforeTheNextFamily) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_EQ(familyOf(kGuestId), id);
    ask(guest, FAMILY_QUIT);
    EXPECT_FALSE(ask(guest, FAMILY_JOIN, {{"familyIndex", id}}).exists());
    // Two days are enough to join again, but the same event is still running, so the guest remains
    // excluded from it while the leader takes part.
    now += 48 * kHour;
    EXPECT_TRUE(ask(guest, FAMILY_JOIN, {{"familyIndex", id}}).exists());
    EXPECT_EQ(familyOf(kGuestId), id);
    EXPECT_TRUE(ask(leader, FAMILY_ACTIVITY_BASE_INFO)["hasQualification"].flag());
    const Json baseInfo = ask(guest, FAMILY_ACTIVITY_BASE_INFO);
    EXPECT_FALSE(baseInfo["hasQualification"].flag());  // can't take part in the event before next week
    EXPECT_EQ(baseInfo["denyMessage"], "本期中途离开过家族，下期再来吧");
    // The exclusion applies to claiming as well, not only to the information that the game shows.
    // Level -1 asks for all available rewards.
    EXPECT_FALSE(ask(guest, FAMILY_MILESTONE_RECV, {{"level", -1}}).exists());
}

// Covers both kinds of invitations: type 2 goes to chosen players and costs nothing, and type 1
// goes to everybody, costs diamonds and has a cooldown. The receiver sees them in the chat, so the
// guest is logged in there as well.
TEST_F(FamilyServer, SendsInvitationsThroughTheChat) {
    TestClient chat{server, Channel::chat};
    chat.logIn(kGuestId, {}, LoginInChat);
    // Clears the chat first, so that afterwards it contains only what this invitation has sent.
    // The inner request travels as JSON text inside the message, which is why `body` is dumped.
    auto invite = [&](TestClient& player, const char* accid) {
        chat.messages.clear();
        const Json body{{"type", 2}, {"userIds", Json::list({accid})}};
        return ask(player, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", body.dump()}}).exists();
    };
    const std::string id = createFamily(false);
    // Joins the title, the family's id and its name from the latest chat message. Without a
    // message, the parts are empty.
    const auto invitation = [&] {
        const Json content = chat.messages.empty() ? Json() : chat.messages.back().second["content"];
        return content[0].text() + " " + content[3].text() + " " + content[4].text();
    };
    // Founding a family is itself announced in the chat, before anybody is invited.
    EXPECT_EQ(invitation(), "新家开张 " + id + " 星星灯塔");
    Json& members = server.shared("family " + id).ensure("members");
    // Fills the family beyond its limit, so that the invitation is refused. The balance below
    // shows that the refusal comes before the payment.
    for (int accid = 1; accid <= 50; ++accid) members.set(std::to_string(accid), kMember);
    const Json toEverybody{{"type", 1}};
    const int64_t before = diamonds();
    // The family is full.
    EXPECT_FALSE(ask(leader, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", toEverybody.dump()}}).exists());
    EXPECT_EQ(diamonds(), before);
    // Makes room again. With a full family, the remaining invitations would be refused too.
    for (int accid = 1; accid <= 50; ++accid) members.erase(std::to_string(accid));
    // Loads the list of players who can be invited, and returns the first two accounts followed by
    // their statuses, for instance "100002 <resident> 0 0". The answer's body is JSON text and has
    // to be parsed a second time.
    const auto inviteList = [&] {
        const Json body = ask(leader, RAW_BIZ_REQ, {{"biz", "family_invite_list"}, {"body", "{}"}})["body"];
        Json users = Json::parse(body.text())["users"];
        while (users.size() > 2) users.erase(int(users.size()) - 1);
        EXPECT_EQ(users[0]["dressUpLv"], 31);
        return column(users, "accid") + " " + column(users, "inviteStatus");
    };
    // Has to be set before the first call of `inviteList`, which checks this level in the first
    // row.
    server.account(kGuestId).ensure("user").set("dress_lv", 31);
    // "100002 " has 7 characters, so the second account starts at position 7. It is 7 characters
    // long itself, and the next line would fail if it weren't.
    const std::string resident = inviteList().substr(7, 7);  // listed after the players who are online
    EXPECT_EQ(inviteList(), "100002 " + resident + " 0 0");
    EXPECT_TRUE(invite(leader, kGuestId));
    ASSERT_EQ(chat.messages.size(), 1);
    EXPECT_EQ(invitation(), "家族邀请 " + id + " 星星灯塔");
    // Only the status of the invited player changes to 1, and the resident's stays 0.
    EXPECT_EQ(inviteList(), "100002 " + resident + " 1 0");
    EXPECT_TRUE(invite(leader, kGuestId));
    EXPECT_TRUE(chat.messages.empty());  // each player gets one invitation a day
    EXPECT_FALSE(invite(leader, "nobody"));
    EXPECT_FALSE(invite(guest, kLeaderId));  // has no family

    std::vector<std::function<void()>> delayedCalls;
    // Keeps the server's delayed calls instead of waiting for them. The test runs them when it
    // wants the residents to react, and the delay itself is ignored.
    server.options().later = [&](double, std::function<void()> fn) { delayedCalls.push_back(std::move(fn)); };
    EXPECT_TRUE(ask(leader, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", toEverybody.dump()}}).exists());
    // Only the invitation to everybody has cost something. The ones to chosen players before it
    // have left the balance as it was.
    EXPECT_EQ(diamonds(), before - 20);
    EXPECT_EQ(refusal(leader, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", toEverybody.dump()}}), "功能冷却中");
    // Lets the residents react to what has been sent so far, and counts the members without the
    // leader.
    const auto joinedResidents = [&] {
        // `std::exchange` empties the vector before the calls run. A call may schedule another
        // one, which would otherwise change the vector during the loop.
        for (const auto& fn : std::exchange(delayedCalls, {})) fn();
        return server.sharedRecord("family " + id)["members"].size() - 1;
    };
    // Residents don't have to follow the first invitation, so the leader tries repeatedly. An hour
    // passes after each attempt because of the cooldown, and the loop stops as soon as somebody
    // has joined or after a fixed number of attempts.
    for (int invitations = 1; invitations < 20 && joinedResidents() == 0; ++invitations, now += kHour)
        ask(leader, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", toEverybody.dump()}});
    EXPECT_GT(joinedResidents(), 0u) << "no resident has followed the invitations";
}

// Residents who already have a family must not lose it if the new one turns them down, either for
// their dress level or because it is full.
TEST_F(FamilyServer, ResidentsStayInTheirFamilyIfAnotherRefusesThem) {
    const std::string id = createFamily(false);
    std::vector<std::function<void()>> delayedCalls;
    server.options().later = [&](double, std::function<void()> fn) { delayedCalls.push_back(std::move(fn)); };
    // Schedules an invited join for each resident, from number 1 up to and including `kResidents`,
    // and then runs all of them at once.
    const auto inviteAll = [&] {
        for (Resident who{1}; who.number <= kResidents; ++who.number)
            server.scheduleResident(who.accid(), 1, "#" + std::to_string(FAMILY_JOIN),
                                    {{"familyIndex", id}, {"invited", true}});
        for (const auto& fn : std::exchange(delayedCalls, {})) fn();
    };
    // Returns the family of each resident. Each family must list its members.
    const auto families = [&] {
        std::vector<std::string> ids;
        for (Resident who{1}; who.number <= kResidents; ++who.number) {
            ids.push_back(familyOf(who.accid()));
            EXPECT_TRUE(ids.back().empty() || readFamily(server, ids.back())["members"].has(who.accid()))
                << who.accid();
        }
        return ids;
    };
    const std::vector<std::string> before = families();
    // No resident has this level, so all are refused and the families must be the same as before.
    server.shared("family " + id).set("dressLv", 1'000'000);
    inviteAll();
    EXPECT_EQ(families(), before);

    // Now the level excludes nobody, and the only obstacle is the number of places. The residents
    // who come too late test the second reason for a refusal.
    server.shared("family " + id).set("dressLv", 0);
    inviteAll();  // more residents than the family has room for
    const std::vector<std::string> after = families();
    EXPECT_GT(std::ranges::count(after, id), 1);
    // A resident without a family is accepted only if they had none before. The others may have
    // moved or stayed.
    for (size_t i = 0; i < after.size(); ++i) EXPECT_TRUE(!after[i].empty() || before[i].empty()) << i + 1;
}

// A family with 100 open applications refuses a direct one. The fast application must go on to the
// next family instead of failing.
TEST_F(FamilyServer, FastApplicationSkipsAFamilyWithTooManyRequests) {
    server.options().later = [](double, const std::function<void()>&) {};  // no resident answers
    const std::string id = createFamily(true);
    // Puts the leader's family at the top by activity. If it were further down, the server could
    // succeed elsewhere without ever meeting the full list.
    addScore(server.account(kLeaderId), "activity", 1'000'000, now);  // the first family that the server tries
    Json& requests = server.shared("family " + id).ensure("requests");
    for (int i = 1; i <= 100; ++i) requests.push({{"id", i}, {"accid", "applicant" + std::to_string(i)}});
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "这个家族还有很多申请没看，晚点再来吧");
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
}

// A player can have 50 open applications. The fast application fills the list up to this number
// and then refuses.
TEST_F(FamilyServer, FastApplicationStopsAtTheLimitOfOpenApplications) {
    constexpr int kMaxApplications = 50;
    server.options().later = [](double, const std::function<void()>&) {};  // no resident answers
    Json& applied = server.account(kGuestId).ensure("family").ensure("applied");
    // Counts from 2 to 49, which makes 48 open applications. Two are left, so the next request
    // must add exactly two and not one for each suitable family.
    for (int i = 2; i < kMaxApplications; ++i) applied.push("open" + std::to_string(i));
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
    EXPECT_EQ(server.readAccount(kGuestId)["family"]["applied"].size(), kMaxApplications);

    // Waits for the cooldown to end, so that the refusal below comes from the limit.
    now += kHour;
    EXPECT_NE(refusal(guest, FAMILY_FAST_APPLY), "");
    for (const auto& [id, name] : familyNames(server)) {
        // Each application is stored in the family's `requests` and in the player's `applied`. The
        // two must agree, also after the refused attempt, which must not leave a request behind in
        // a family.
        const bool hasRequest = Json(readFamily(server, id)["requests"]).find("accid", kGuestId);
        EXPECT_EQ(hasRequest, server.readAccount(kGuestId)["family"]["applied"].contains(id)) << name;
    }
}

// An old application can still be open when its sender has found another family. Accepting it must
// not move the player.
TEST_F(FamilyServer, AcceptsNobodyWhoHasAnotherFamily) {
    const std::string id = createFamily(true);
    server.account(kGuestId).ensure("wallet").set("diamonds", 1000);
    const std::string other = ask(guest, FAMILY_CREATE, {{"familyName", "月亮"}})["familyIndex"].text();
    ASSERT_NE(other, "");
    // Writes the application directly, as if it had been sent before the guest founded a family.
    // The server would refuse to take it now.
    server.shared("family " + id).ensure("requests").push({{"id", 1}, {"accid", kGuestId}});
    // The leader's request is answered normally, although nobody joins. The outdated application
    // disappears, so it isn't offered again.
    EXPECT_TRUE(ask(leader, FAMILY_JOIN_REPLY, {{"allow", true}, {"targetAccid", kGuestId}}).exists());
    EXPECT_EQ(familyOf(kGuestId), other);
    EXPECT_EQ(readFamily(server, id)["members"].size(), 1);
    EXPECT_TRUE(readFamily(server, id)["requests"].empty());
}

// The accounts are all checked before the first invitation is sent. The known player comes first
// in the list and must still get nothing.
TEST_F(FamilyServer, InvitesNobodyIfOneOfThePlayersIsUnknown) {
    TestClient chat{server, Channel::chat};
    chat.logIn(kGuestId, {}, LoginInChat);
    createFamily(false);
    // Drops the announcement of the new family, which would make the last check fail.
    chat.messages.clear();
    const Json body{{"type", 2}, {"userIds", Json::list({kGuestId, "nobody"})}};
    EXPECT_EQ(refusal(leader, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", body.dump()}}), "该玩家不存在");
    EXPECT_TRUE(chat.messages.empty());
}

// Uses the largest and the smallest 64-bit numbers as the page. A calculation such as page times
// page size would overflow, yet the server has to answer.
TEST_F(FamilyServer, InviteListAcceptsAnyPage) {
    createFamily(false);
    for (const char* page : {"9223372036854775807", "-9223372036854775808"}) {
        const Json body{{"batchNo", page}};
        EXPECT_TRUE(ask(leader, RAW_BIZ_REQ, {{"biz", "family_invite_list"}, {"body", body.dump()}}).exists()) << page;
    }
}

// Sends the same text to the family's channel and to the public one. `groupRole` shows the
// position in the first and 0 in the second.
TEST_F(FamilyServer, ShowsPositionsOnlyInTheFamilysChat) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    for (const auto& [accid, position] : {std::pair{kLeaderId, int(FM::Position::LEADER)}, {kGuestId, kMember}}) {
        // Each account needs its own chat client, and the sender gets their own message back, so
        // no second player has to listen.
        TestClient chat{server, Channel::chat};
        chat.logIn(accid, {}, LoginInChat);
        for (const auto& [channel, shown] : {std::pair{"group_" + id, position}, {std::string("server_1_1"), 0}}) {
            chat.messages.clear();
            chat.send(SendChatMsg, {{"chatId", channel}, {"msgId", "1001"}, {"content", Json::list({"大家好"})}});
            ASSERT_FALSE(chat.messages.empty()) << channel;
            EXPECT_EQ(chat.messages.back().second["sendUser"]["groupRole"], shown) << accid << channel;
        }
    }
}

// Follows one common task through its life: refused outside the event or below the dress level,
// accepted by one member, given back, expired, and replaced. Then it checks the prices and limits
// of refreshes and attempts.
TEST_F(FamilyServer, LetsOneMemberAtATimeDoAnEventTask) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    // Keeps the times of the current event, from which the start of the next one is calculated
    // below.
    const Json phases = ask(leader, FAMILY_ACTIVITY_BASE_INFO)["activityInfo"];
    // Returns the first common task as a request body, or an empty object if there is none. It
    // asks again each time, because a refresh replaces the task and its id.
    auto commonTask = [&] {
        const Json info = ask(leader, FAMILY_ACTIVITY_INFO);
        for (const Json& task : info["tasks"])
            if (task["type"] == int(FM::Zdy_Task_Type::PUBLIC)) return Json{{"uniqueId", task["uniqueId"]}};
        return Json::object();
    };
    now = phases["endTime"].integer() + 1000;
    EXPECT_EQ(refusal(leader, FAMILY_TASK_ACCEPTED, commonTask()), "活动已结束");
    EXPECT_EQ(refusal(leader, FAMILY_TASK_INCR_ACCEPT_TIMES), "活动已结束");
    // Goes to one hour after the next event's start. `nextTime` is when it will be shown, and the
    // start follows after the same interval as in this event. If this one starts two hours after
    // it is shown, `now` becomes `nextTime` plus three hours.
    now = phases["nextTime"].integer() + phases["startTime"].integer() - phases["showTime"].integer() + kHour;

    const Json task = commonTask();
    ASSERT_TRUE(task.has("uniqueId"));
    EXPECT_EQ(refusal(guest, FAMILY_TASK_REFRESH, task), "族长、副族长和长老才能更新公共任务");
    server.account(kLeaderId).ensure("user").set("dress_lv", 0);
    EXPECT_EQ(refusal(leader, FAMILY_TASK_ACCEPTED, task), "装扮等级不足");
    // Raises both players, so that the guest's refusals below are about the task's owner and not
    // about the level.
    for (const char* accid : {kLeaderId, kGuestId}) server.account(accid).ensure("user").set("dress_lv", 500);
    EXPECT_TRUE(ask(leader, FAMILY_TASK_ACCEPTED, task).exists());
    // `recTask` describes the player's own accepted task, so the guest doesn't get the leader's.
    EXPECT_FALSE(ask(guest, FAMILY_ACTIVITY_INFO).has("recTask"));
    EXPECT_EQ(refusal(guest, FAMILY_TASK_ACCEPTED, task), "这个任务已经有人在做了");
    EXPECT_EQ(refusal(guest, FAMILY_TASK_ABANDON, task), "这不是你的任务");
    EXPECT_EQ(refusal(leader, FAMILY_TASK_REFRESH, task), "这个任务现在不能更新");
    EXPECT_EQ(refusal(leader, FAMILY_TASK_ABANDON, {{"uniqueId", "gone"}}), "这个任务已经不在了");
    // Other members see who has accepted the task, or that it is free.
    const auto acceptorSeenByGuest = [&] {
        if (guest.messages.empty() || guest.messages.back().first != GAME_PUSH_FAMILY_TASK_FAIL)
            return std::string("nothing");
        const std::string accid = guest.messages.back().second["acceptor"]["accid"].text();
        return accid.empty() ? "free" : accid;
    };
    // The leader has the task at this point, so the steps are valid only in this order. The last
    // one leaves it free for the test of the time limit.
    for (const int message : {FAMILY_TASK_ABANDON, FAMILY_TASK_ACCEPTED, FAMILY_TASK_ABANDON}) {
        guest.messages.clear();
        EXPECT_TRUE(ask(leader, message, task).exists());
        EXPECT_EQ(acceptorSeenByGuest(), message == FAMILY_TASK_ACCEPTED ? kLeaderId : "free");
    }

    std::vector<std::function<void()>> delayedCalls;
    // Set before the task is accepted, so that the call that ends the task lands in
    // `delayedCalls`.
    server.options().later = [&](double, std::function<void()> fn) { delayedCalls.push_back(std::move(fn)); };
    EXPECT_TRUE(ask(leader, FAMILY_TASK_ACCEPTED, task).exists());
    leader.messages.clear();
    // The clock must be past the end of the task before the calls run, because they are executed
    // here without their delay.
    now += 4 * kHour + 1000;
    for (const auto& fn : std::exchange(delayedCalls, {})) fn();
    // Compares only the first part of each pair, which is the kind of the message.
    const auto push = std::ranges::find(leader.messages, int(GAME_PUSH_FAMILY_TASK_FAIL), &std::pair<int, Json>::first);
    ASSERT_NE(push, leader.messages.end());  // sent without a request
    EXPECT_EQ(push->second["uniqueId"], task["uniqueId"]);
    // Without an `acceptor`, the task is free for everybody again.
    EXPECT_FALSE(push->second.has("acceptor"));

    const int64_t before = diamonds();
    // Four refreshes, six minutes apart. The first three cost nothing and the fourth costs 5
    // diamonds. Each needs a new `commonTask()`, since the previous id is gone.
    for (int i = 0; i < 4; ++i, now += kHour / 10) EXPECT_TRUE(ask(leader, FAMILY_TASK_REFRESH, commonTask()).exists());
    EXPECT_EQ(diamonds(), before - 5);  // three refreshes are free
    const Json prices = ask(leader, FAMILY_ACTIVITY_INFO);
    // After one paid refresh, the next common one costs 10. A personal one would still cost 5, and
    // none of its free refreshes is used.
    EXPECT_EQ(column(prices["refreshCosts"], "itemNum"), "10");
    EXPECT_EQ(column(prices["personalRefreshCosts"], "itemNum"), "5");  // counted separately
    EXPECT_EQ(prices["freeRefreshTimes"], 3);
    EXPECT_EQ(prices["personalFreeRefreshTimes"], 0);
    // Buys one more attempt, which raises the total to 4 and costs 10 diamonds on top of the 5 for
    // the refresh.
    EXPECT_EQ(ask(leader, FAMILY_TASK_INCR_ACCEPT_TIMES)["acceptTotalTimes"], 4);
    EXPECT_EQ(diamonds(), before - 5 - 10);
    // Uses up all 4 attempts in the record, without playing them.
    server.account(kLeaderId).ensure("familyEvent").set("accepted", 4);
    EXPECT_EQ(refusal(leader, FAMILY_TASK_ACCEPTED, commonTask()), "次数已用尽");
    EXPECT_EQ(received(leader, FAMILY_ACTIVITY_INFO)["acceptTimes"], 4);  // the game may have shown a lower number
    server.account(kLeaderId).ensure("familyEvent").set("accepted", 0);
    Json& renewed = server.account(kLeaderId).ensure("familyEvent").ensure("renewed");
    const std::string commonKind = std::to_string(int(FM::Zdy_Task_Type::PUBLIC));
    // Remembers the real count, because the limit of 7 is written over it. It is put back below,
    // since the later refresh would be refused otherwise.
    const Json refreshes = renewed[commonKind];
    renewed.set(commonKind, 7);
    EXPECT_EQ(refusal(leader, FAMILY_TASK_REFRESH, commonTask()), "刷新次数已用尽");
    server.account(kLeaderId).ensure("familyEvent").ensure("renewed").set(commonKind, refreshes);

    // The new task is created with a time that lies a day ahead. After the clock has returned, it
    // must be available at once and not only when that time comes.
    now += 24 * kHour;  // the clock is wrong for a moment
    const Json newTask = ask(leader, FAMILY_TASK_REFRESH, commonTask())["task"];
    now -= 24 * kHour;
    EXPECT_TRUE(ask(leader, FAMILY_TASK_ACCEPTED, {{"uniqueId", newTask["uniqueId"]}}).exists());
}

// Goes through all pages of the list and checks that no family is repeated or left out, that the
// ranks are continuous, and that activity never rises from one family to the next.
TEST_F(FamilyServer, ListsEachFamilyOnceTheMostActiveFirst) {
    const std::string id = createFamily(true);
    std::set<std::string> seen;
    // The largest number lets the first family pass the comparison, whatever its activity. `pages`
    // starts at 1 to load the first page, whose reply gives the real number.
    int64_t previousActivity = INT64_MAX, pages = 1;
    for (int64_t page = 1; page <= pages; ++page) {
        const Json reply = ask(guest, FAMILY_LIST, {{"pageNum", page}, {"pageSize", 7}});
        pages = reply["pageResp"]["pages"].integer();
        EXPECT_GT(reply["families"].size(), 0u);
        for (const Json& family : reply["families"]) {
            // The insertion fails for an id that has been seen before.
            EXPECT_TRUE(seen.insert(family["familyIndex"].text()).second);
            // Ranks continue across pages: with 7 families on a page, the second page starts with
            // rank 8.
            EXPECT_EQ(family["rankId"].integer(), int64_t(seen.size()));
            EXPECT_LE(family["activationWeekly"].integer(), previousActivity);
            previousActivity = family["activationWeekly"].integer();
        }
    }
    EXPECT_EQ(seen.size(), familyNames(server).size());
    EXPECT_TRUE(seen.contains(id));
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json own = ask(guest, FAMILY_SEARCH, {{"familyIndex", id}})["families"][0];
    // The search result depends on who asks. The guest has applied but isn't a member, so the
    // family still has one.
    EXPECT_EQ(own["status"], int(FamilyInfoVO::applied));
    EXPECT_EQ(own["memberNum"], 1);
    EXPECT_EQ(own["leaderAccid"], kLeaderId);

    // Without this, a resident could accept the guest, and the checks for open applications would
    // fail.
    server.options().later = [](double, const std::function<void()>&) {};  // residents don't answer yet
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
    EXPECT_GT(server.readAccount(kGuestId)["family"]["applied"].size(), 1u);
    EXPECT_EQ(familyOf(kGuestId), "");  // has only applied
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "一键申请冷却中");
    // Ten minutes, after which the fast application is available again.
    now += kHour / 6;
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
}

// Checks the text that the player reads for each reason. The first part uses a table of requests,
// and the rest needs changes to the guest or the family between the requests.
TEST_F(FamilyServer, ExplainsRefusals) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    server.shared("family " + id).ensure("members").set("100003", kMember);
    const Json self{{"targetAccid", kLeaderId}}, other{{"targetAccid", "100003"}}, nobody{{"targetAccid", "nobody"}};
    // Takes the body by value, so the shared `other` and `nobody` stay without a position.
    const auto withPosition = [](Json target, int position) { return target.set("targetPos", position); };
    // Together with the elder below, this occupies the only places for a deputy and an elder,
    // which the first two cases depend on.
    EXPECT_EQ(refusal(leader, FAMILY_POSITION_SETTING, withPosition(other, kDeputy)), "");
    server.shared("family " + id).ensure("members").set("100004", kElder);
    // Holds a reference to the client, whose messages `refusal` has to clear and read. All
    // requests in the table are refused, so none of them changes the family for the next.
    const struct {
        TestClient& player;
        int message;
        Json body;
        const char* reason;
    } cases[] = {
        {leader, FAMILY_POSITION_SETTING, withPosition({{"targetAccid", kGuestId}}, kDeputy), "副族长已经满员"},
        {leader, FAMILY_POSITION_SETTING, withPosition({{"targetAccid", kGuestId}}, kElder), "长老已经满员"},
        {leader, FAMILY_POSITION_SETTING, withPosition(nobody, kElder), "该玩家不在家族里"},
        {leader, FAMILY_POSITION_SETTING, withPosition(other, 1), "没有这个职位"},
        {guest, FAMILY_POSITION_SETTING, withPosition(other, kElder), "只有族长可以这样做"},
        {leader, FAMILY_LEADER_ABDICATE, self, "该玩家不在家族里"},
        {leader, FAMILY_KICK_OUT, nobody, "该玩家不在家族里"},
        {guest, FAMILY_KICK_OUT, other, "没有请离的权限"},
        {guest, FAMILY_JOIN_REPLY, {{"allow", true}}, "无权限审批"},
        {leader, FAMILY_QUIT, Json::object(), "族长要先转让家族才能离开"},
        {leader, FAMILY_DISSOLVE, Json::object(), "家族里还有成员，不能解散"},
        {leader, FAMILY_CREATE, {{"familyName", "月亮"}}, "你已经有家族了"},
        {guest, FAMILY_JOIN, {{"familyIndex", "1"}}, "你已经有家族了"},
        {leader, FAMILY_RENAME, {{"familyName", "一二三四五六七八"}}, "名字太长了"},
        {leader, FAMILY_NOTICE, {{"content", std::string(61, 'a')}}, "公告太长了"},
        {leader, FAMILY_ACT_BOX_RECV, {{"boxIdx", 1}}, "宝箱还不能领取"},
        {leader, TASK_RECEIVE_REWARDS, {{"taskId", 101}}, "任务还没完成"},
        {leader, TASK_RECEIVE_REWARDS, {{"taskId", 999}}, "没有这个任务"},
        {leader, FAMILY_RENAME, {{"familyName", " "}}, "先给家族起个名字吧"},
        {leader, ITEM_SHOP_LIST, {{"shopType", 9}}, "没有这个商店"},
        {leader, ITEM_SHOP_BUY, {{"shopType", 1}, {"index", 1}, {"uniqueId", "1_1x1"}}, "商品已经换了，再看看吧"}};
    for (const auto& refusedCase : cases)
        EXPECT_EQ(refusal(refusedCase.player, refusedCase.message, refusedCase.body), refusedCase.reason)
            << refusedCase.message;
    // Takes a word from the server's own list, so that the test needs no copy of it.
    const std::string unwanted = table("unwantedWords")[0].text();
    for (const auto& [message, text] : {std::pair{FAMILY_RENAME, "familyName"}, {FAMILY_NOTICE, "content"}})
        EXPECT_EQ(refusal(leader, message, {{text, unwanted}}), "内容里有不合适的词，换一个吧");
    EXPECT_EQ(refusal(guest, FAMILY_QUIT), "");
    EXPECT_EQ(refusal(guest, TASK_LIST), "你还没有家族");
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "刚离开家族，歇一会儿再加入吧");
    EXPECT_EQ(refusal(guest, FAMILY_CREATE, {{"familyName", "月亮"}}), "刚离开家族，歇一会儿再创建吧");
    // After two hours, the guest no longer gets the refusal about having just left, and other
    // reasons can be tested.
    now += 2 * kHour;
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", "999"}}), "这个家族已经解散了");
    server.shared("family " + id).set("dressLv", 60);
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "装扮等级不足");
    // The required dress level is still too high for the guest. The expected text shows that a
    // full family is reported before the level.
    for (int accid = 1; accid <= 12; ++accid)
        server.shared("family " + id).ensure("members").set(std::to_string(accid), kMember);
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "家族已经满员");
}

// The family's weekly activity opens the boxes, but only members who have contributed can claim
// them. The statuses are 0 for not reached, 1 for reached without a right to it, 2 for ready and 3
// for claimed.
TEST_F(FamilyServer, OpensRewardBoxesToContributors) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const auto boxes = [](TestClient& player) {
        return column(ask(player, FAMILY_ACT_BOX_STATUS)["activations"], "status");
    };
    EXPECT_EQ(boxes(leader), "0 0 0 0 0");
    // One match adds 20, so 1180 becomes 1200 after the match below. A day passes in between,
    // which separates the weekly number from the daily one.
    addScore(server.account(kLeaderId), "activity", 1180, now);
    now += 24 * kHour;
    playMatch(kLeaderId, 500, 1);
    EXPECT_EQ(ask(leader, FAMILY_ACT_BOX_STATUS)["activationWeekly"], 1200);
    EXPECT_EQ(boxes(leader), "2 2 0 0 0");
    EXPECT_EQ(boxes(guest), "1 1 0 0 0");
    const int64_t goldBefore = gold(), diamondsBefore = diamonds();
    // Boxes are numbered from 1 in messages and from 0 in the economy's data, so this is the
    // reward of box 2.
    const Goods box = Economy::goods("family.boxes.1");
    EXPECT_EQ(ask(leader, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}})["items"].size(), 2u);
    // A claimed box and a box of a member without a contribution are refused with the same text.
    EXPECT_EQ(refusal(leader, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "宝箱还不能领取");
    EXPECT_EQ(refusal(guest, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "宝箱还不能领取");
    EXPECT_EQ(gold(), goldBefore + box.gold);
    EXPECT_EQ(diamonds(), diamondsBefore + box.diamonds);
    EXPECT_EQ(boxes(leader), "2 3 0 0 0");

    const Json familyInfo = ask(leader, FAMILY_MY_FAMILY_INFO);
    // The accounts come first, and then the positions in the same order: 1 is the leader, and 4 an
    // ordinary member.
    EXPECT_EQ(column(familyInfo["members"], "accid") + " " + column(familyInfo["members"], "position"),
              "100001 100002 1 4");
    EXPECT_EQ(column(familyInfo["members"], "activationWeekly"), "1200 0");
    // Only today's match counts here, while the weekly number above includes the 1180 from the day
    // before.
    EXPECT_EQ(column(familyInfo["members"], "activationDaily"), Economy::at("family.work.match").text() + " 0");
    EXPECT_EQ(familyInfo["familyInfo"]["memberNum"], 2);
    // An empty list means that the change is free. This is so for the first one, and the next
    // costs 100 diamonds.
    EXPECT_EQ(column(familyInfo["renameCost"], "itemNum"), "");
    ask(leader, FAMILY_RENAME, {{"familyName", "月亮灯塔"}});
    EXPECT_EQ(column(ask(leader, FAMILY_MY_FAMILY_INFO)["renameCost"], "itemNum"), "100");
    const int64_t diamondsBeforeRenaming = diamonds();
    ask(leader, FAMILY_RENAME, {{"familyName", "太阳灯塔"}});
    EXPECT_EQ(diamonds(), diamondsBeforeRenaming - 100);

    // A new week closes the boxes. Box 1 was ready but unclaimed, so its content arrives by mail.
    now += 7 * 24 * kHour;
    EXPECT_EQ(boxes(leader), "0 0 0 0 0");
    EXPECT_THAT(column(link(kLeaderId, "mail_index")["data"]["list"], "title"), testing::HasSubstr("家族宝箱"));
}

// A dismissed member gets unclaimed rewards by mail, once. In another family, they continue in the event, and can open
// the boxes that they haven't opened this week.
TEST_F(FamilyServer, KeepsTheRewardsOfDismissedMembers) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    // The guest alone brings the family to 1200, as in the test above, so boxes 1 and 2 are ready
    // for them.
    addScore(server.account(kGuestId), "activity", 1180, now);
    playMatch(kGuestId, 500, 1);
    const auto boxes = [this](TestClient& player) { return ask(player, FAMILY_ACT_BOX_STATUS)["activations"]; };
    // Remembered now, because the content is compared with the mail after the dismissal.
    const Json boxItems = boxes(guest)[0]["items"];
    EXPECT_EQ(refusal(guest, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "");
    EXPECT_EQ(column(boxes(guest), "status"), "2 3 0 0 0");
    server.handleDisconnect(guest.number);
    ask(leader, FAMILY_KICK_OUT, {{"targetAccid", kGuestId}});
    // Returns the gold and the item counts of all mails with this title, with a comma after each
    // mail. A reward that was sent twice would therefore appear twice in the text.
    const auto rewardMails = [this](const std::string& accid, const char* title) {
        std::string rewards;
        const Json mails = link(accid, "mail_index")["data"]["list"];
        for (const Json& mail : mails)
            if (mail["title"] == title) rewards += mail["gold"].text() + " " + column(mail["prop"], "num") + ", ";
        return rewards;
    };
    const std::string boxReward = column(boxItems, "itemNum") + ", ";
    // Box 2 was claimed by hand, so only the content of box 1 is sent.
    EXPECT_EQ(rewardMails(kGuestId, "家族宝箱奖励"), boxReward);

    TestClient returned{server, Channel::game};
    returned.logIn(kGuestId);
    server.account(kGuestId).ensure("wallet").set("diamonds", 1000);
    const std::string newFamily = ask(returned, FAMILY_CREATE, {{"familyName", "月亮"}})["familyIndex"].text();
    // A dismissed player can go on with the event, unlike one who has quit.
    EXPECT_TRUE(ask(returned, FAMILY_ACTIVITY_BASE_INFO)["hasQualification"].flag());
    playMatch(kGuestId, 500, 1);
    // Both boxes count as claimed in the new family: one was opened, and the other came by mail.
    EXPECT_EQ(column(boxes(returned), "status"), "3 3 0 0 0");
    // The old family is gone from here on, and the guest's rewards must not depend on it.
    EXPECT_EQ(refusal(leader, FAMILY_DISSOLVE), "");
    server.account(kGuestId).ensure("user").set("dress_lv", 500);
    const Json task = ask(returned, FAMILY_ACTIVITY_INFO)["tasks"][0];
    ask(returned, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}});
    for (int match = 0; match < 3; ++match) playMatch(kGuestId, 7000, 15);
    EXPECT_GE(ask(returned, FAMILY_ACTIVITY_INFO)["myJf"].integer(), 100);
    // Raises only the family's score. The guest has earned their own part with the task, so they
    // qualify for the family's reward.
    writableFamily(server, newFamily).ensure("event").set("score", 5000);

    // A player who does nothing for this family gets no reward for its rank, whatever their score from another one.
    TestClient idle{server, Channel::game};
    idle.logIn("100003");
    ask(idle, FAMILY_ACTIVITY_BASE_INFO);
    // The score is tied to the old family, and the player then joins the new one. After the event,
    // it still earns a personal reward, but no share in the new family's.
    server.account("100003").ensure("familyEvent").set("family", id).set("score", 500);
    ask(idle, FAMILY_JOIN, {{"familyIndex", newFamily}});
    EXPECT_EQ(familyOf("100003"), newFamily);
    // Ends the event and the week together. The boxes must not be paid a second time, and the
    // event's rewards arrive as separate mails.
    now += 7 * 24 * kHour;
    EXPECT_EQ(rewardMails(kGuestId, "家族宝箱奖励"), boxReward);
    EXPECT_NE(rewardMails(kGuestId, "总动员里程碑奖励"), "");
    EXPECT_NE(rewardMails(kGuestId, "总动员家族奖励"), "");
    EXPECT_NE(rewardMails("100003", "总动员个人奖励"), "");
    EXPECT_EQ(rewardMails("100003", "总动员家族奖励"), "");
}

// One match must count for the tasks of a day, of a week and of the third kind. Claiming works
// once, and the next day resets only the daily ones.
TEST_F(FamilyServer, CountsMatchesForFamilyTasks) {
    createFamily(false);
    playMatch(kLeaderId, 2500, 3);
    // Returns the progress of all tasks of this type and then their statuses, where 1 is open, 2
    // is ready and 3 is claimed.
    const auto tasks = [this](int type) {
        const Json list = ask(leader, TASK_LIST, {{"taskType", type}})["tasks"];
        EXPECT_EQ(list[0]["taskType"], type);
        return column(list, "current") + ", " + column(list, "status");
    };
    // The match had a length of 2500, but a daily task stops counting at its goal of 2000. This
    // task is done, and the other two are still open. The weekly goal is higher, so the full 2500
    // appears below.
    EXPECT_EQ(tasks(1), "1 2000 3, 1 2 1");
    EXPECT_EQ(tasks(2), "1 2500 3, 1 1 1");
    EXPECT_EQ(tasks(3), "1 1 2500 3, 1 1 1 1");
    EXPECT_TRUE(hasRedDot(kLeaderId, tasksDot));
    const int64_t goldBefore = gold(), coinsBefore = itemCount(ItemId::familyCoin);
    // Task 102 is the second daily one, the only task that is ready. After it is claimed, the dot
    // goes out.
    EXPECT_EQ(refusal(leader, TASK_RECEIVE_REWARDS, {{"taskId", 102}}), "");
    EXPECT_EQ(refusal(leader, TASK_RECEIVE_REWARDS, {{"taskId", 102}}), "奖励已领取");
    const Goods reward = Economy::goods("family.task.day");
    EXPECT_EQ(gold(), goldBefore + reward.gold);
    EXPECT_EQ(itemCount(ItemId::familyCoin), coinsBefore + reward.props[0].num);
    EXPECT_FALSE(hasRedDot(kLeaderId, tasksDot));
    now += 24 * kHour;
    // The first daily task has status 1 again with no progress, and the weekly numbers are
    // unchanged.
    EXPECT_EQ(tasks(1), "0 0 0, 1 1 1");
    EXPECT_EQ(tasks(2), "1 2500 3, 1 1 1");
}

// Finishes two event tasks and checks that their points arrive in the player's score, the family's
// score and both rankings. Then it continues with milestones, and with the tiers and totems of the
// following weeks.
TEST_F(FamilyServer, CountsFinishedEventTasksForPlayerAndFamily) {
    const std::string id = createFamily(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json phases = ask(leader, FAMILY_ACTIVITY_BASE_INFO)["activityInfo"];
    // One hour into the next event, as in the test of the common task.
    now = phases["nextTime"].integer() + phases["startTime"].integer() - phases["showTime"].integer() + kHour;
    server.account(kLeaderId).ensure("user").set("dress_lv", 500);
    const auto info = [this] { return ask(leader, FAMILY_ACTIVITY_INFO); };
    int64_t score = 0;
    for (int finished = 0; finished < 2; ++finished) {
        // Starts as null, whose `scoreRatio` reads as 0, so the first available candidate replaces
        // it. The loop skips tasks that aren't available yet and keeps the one with the highest
        // ratio.
        Json task;
        const Json tasks = info()["tasks"];
        for (const Json& candidate : tasks)
            if (candidate["refreshCdTime"].integer() <= now &&
                candidate["scoreRatio"].integer() > task["scoreRatio"].integer())
                task = candidate;
        EXPECT_EQ(refusal(leader, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}}), "");
        EXPECT_EQ(info()["recTask"]["uniqueId"], task["uniqueId"]);
        EXPECT_EQ(refusal(leader, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}}), "已有进行中的任务");
        // Stops as soon as the task is finished, and gives up after three matches, in which case
        // the check below fails.
        for (int match = 0; match < 3 && info().has("recTask"); ++match) playMatch(kLeaderId, 7000 + match, 15);
        EXPECT_FALSE(info().has("recTask"));
        // The ratio is in ten-thousandths: a score of 160 with a ratio of 15000 gives 240 points.
        // The division drops fractions.
        score += task["score"].integer() * task["scoreRatio"].integer() / 10000;
    }
    const Json current = info();
    EXPECT_EQ(current["myJf"].integer(), score);
    EXPECT_EQ(current["familyJf"].integer(), score);
    EXPECT_EQ(current["acceptTimes"], 2);
    EXPECT_NE(current["gears"][0]["totem"], current["gears"][1]["totem"]);
    const Json rows = ask(leader, FAMILY_ACTIVITY_PERSONAL_RANK)["list"];
    const auto own = std::ranges::find_if(rows, [](const Json& row) { return row["baseInfo"]["roleId"] == kLeaderId; });
    ASSERT_NE(own, rows.end());
    EXPECT_EQ((*own)["score"].integer(), score);
    EXPECT_EQ((*own)["finishedCnt"], 2);
    // The rank in the event's information and the one in the list must be the same, as the game
    // shows both.
    EXPECT_EQ((*own)["rank"], current["personalJfRank"]);
    const Json families = ask(leader, FAMILY_ACTIVITY_PUBLIC_RANK, {{"season", 1}})["list"];
    // Ranks start at 1 and the list at 0, so rank 3 is found at index 2.
    EXPECT_EQ(families[int(current["familyJfRank"].integer()) - 1]["family"]["familyIndex"], id);

    // Writes scores directly to reach known milestones. They are independent: 1300 reaches two for
    // the family, and 119 reaches one for the player.
    writableFamily(server, id).ensure("event").set("score", 1300);
    EXPECT_EQ(info()["familyJf"], 1300);
    const auto milestoneStates = [this] {
        const Json list = ask(leader, FAMILY_MILESTONE)["milestones"];
        return column(list, "familyStatus") + ", " + column(list, "personalStatus");
    };
    server.account(kLeaderId).ensure("familyEvent").set("score", 119);
    EXPECT_EQ(milestoneStates(), "1 1 0 0 0, 1 0 0 0 0");
    const int64_t goldBefore = gold(), coinsBefore = itemCount(ItemId::familyCoin);
    // Type 1 claims the family's reward of this level and leaves the personal one alone. The first
    // list changes from 1 to 2 at the second place.
    EXPECT_EQ(refusal(leader, FAMILY_MILESTONE_RECV, {{"level", 2}, {"type", 1}}), "");
    EXPECT_EQ(milestoneStates(), "1 2 0 0 0, 1 0 0 0 0");
    // Level -1 claims whatever is left, here the family's first reward and the player's first one.
    EXPECT_EQ(refusal(leader, FAMILY_MILESTONE_RECV, {{"level", -1}}), "");
    EXPECT_EQ(milestoneStates(), "2 2 0 0 0, 2 0 0 0 0");
    EXPECT_EQ(refusal(leader, FAMILY_MILESTONE_RECV, {{"level", -1}}), "无可领取的奖励");
    // The sum of the three claimed rewards, each paid once.
    EXPECT_EQ(gold(), goldBefore + 300 + 500 + 200);
    EXPECT_EQ(itemCount(ItemId::familyCoin), coinsBefore + 20 + 30);

    const Json rankRewards = ask(leader, FAMILY_RANK_REWARD_CONF, {{"type", 1}})["list"];
    // `to` is the first place of a range and `from` the last, so the fourth range covers places 4
    // to 10 and the fifth 11 to 50. The season's list below uses `rankMax` and `rankMin` in the
    // same way.
    EXPECT_EQ(column(rankRewards, "to") + ", " + column(rankRewards, "from"), "1 2 3 4 11 51, 1 2 3 10 50 100");
    const Json seasonRewards = ask(leader, FAMILY_RANK_REWARDS)["families"];
    EXPECT_EQ(column(seasonRewards, "rankMax") + ", " + column(seasonRewards, "rankMin"),
              "1 2 3 4 11 21, 1 2 3 10 20 45");
    EXPECT_EQ(column(seasonRewards[1]["rewards"], "itemNum"), "100 800 5 5");

    // After a week in first place, the family rises to the next tier, and gets a totem of the tier after it for a week.
    // After an idle week, it stays in its tier.
    writableFamily(server, id).ensure("event").set("score", 5000);
    // Lists the statuses of each group of totems, with a comma after each group, and ends with the
    // family's tier.
    const auto totems = [&] {
        std::string owned;
        const Json list = ask(leader, FAMILY_TOTEM_LIST);
        for (const Json& group : list["totemGroups"]) owned += column(group["totems"], "status") + ", ";
        return owned + info()["familyInfo"]["rank"].text();
    };
    EXPECT_EQ(totems(), "1, 0 0, 0 0, 0 0, 0 0, 1");
    now += 7 * 24 * kHour;
    // The last number has risen from 1 to 2. A totem in the second group is now owned, and one in
    // the third group is the temporary one.
    EXPECT_EQ(totems(), "1, 1 0, 0 1, 0 0, 0 0, 2");
    // The bonuses of all three totems count.
    const Json bonuses = link(kLeaderId, "endlessSkinShiyong")["data"]["familyAdd"];
    EXPECT_EQ(column(bonuses, "id") + ", " + column(bonuses, "val"), "1 3 6, 5 250 2");
    const Json winner = ask(leader, FAMILY_ACTIVITY_PUBLIC_RANK, {{"season", 2}})["list"][0];
    EXPECT_EQ(winner["family"]["familyIndex"].text() + " " + winner["val"].text(), id + " 5000");
    now += 7 * 24 * kHour;
    // The temporary totem has ended, while the one of the reached tier remains.
    EXPECT_EQ(totems(), "1, 1 0, 0 0, 0 0, 0 0, 2");
}

// Buys one offer until it is sold out, and compares the items and the coins with what the list had
// promised.
TEST_F(FamilyServer, SellsLimitedShopItemsAtTheShownPrice) {
    Json& account = server.account(kLeaderId);
    reward(account, now, {.props = {{ItemId::familyCoin, 100'000}}});
    const int64_t coinsBefore = propCount(account, ItemId::familyCoin);
    const Json shop = ask(leader, ITEM_SHOP_LIST, {{"shopType", 1}});
    // The one with the largest discount.
    const Json offer = *std::ranges::min_element(shop["commodities"], {},
                                                 [](const Json& commodity) { return commodity["discount"].integer(); });
    // The `uniqueId` says which offer the player has seen. If the shop has changed since then, the
    // server refuses instead of selling something else at this index.
    const Json order{{"shopType", 1}, {"index", offer["index"]}, {"uniqueId", offer["uniqueId"]}};
    const int item = int(offer["items"][0]["itemId"].integer());
    const int64_t countBefore = itemCount(item);
    int64_t bought = 0;
    // Tries once more than the offer allows. With a total of 3, there are 4 attempts, and the last
    // must be refused, so `bought` ends at 3.
    for (int i = 0; i <= offer["total"].integer(); ++i) bought += ask(leader, ITEM_SHOP_BUY, order).exists();
    EXPECT_EQ(itemCount(item), countBefore + bought * offer["items"][0]["itemNum"].integer());
    EXPECT_EQ(bought, offer["total"].integer());
    // Each purchase costs the discounted price from the list, and the refused attempt costs
    // nothing.
    EXPECT_EQ(propCount(server.account(kLeaderId), ItemId::familyCoin),
              coinsBefore - bought * offer["discountCost"][0]["itemNum"].integer());
    EXPECT_FALSE(ask(leader, ITEM_SHOP_BUY, {{"shopType", 1}, {"index", 99}, {"uniqueId", "x"}}).exists());
}

// A `requestId` lets the game repeat a paid request whose reply was lost. The server must return
// the first reply and not charge again.
TEST_F(FamilyServer, ExecutesANumberedMessageOnce) {
    createFamily(false);
    ask(leader, FAMILY_RENAME, {{"familyName", "太阳"}});  // the first change is free
    const auto renameAs = [this](const std::string& requestId) {
        return ask(leader, FAMILY_RENAME, {{"familyName", "月亮"}, {"requestId", requestId}});
    };
    const auto setDiamonds = [this](int count) { server.account(kLeaderId).ensure("wallet").set("diamonds", count); };
    setDiamonds(0);
    // There are no diamonds, so the server refuses. The same number must work after the player has
    // received some.
    EXPECT_FALSE(renameAs("one").exists());  // a refusal is not repeated
    setDiamonds(9000);
    const Json reply = renameAs("one");
    const int64_t diamondsLeft = diamonds();
    EXPECT_LT(diamondsLeft, 9000);
    // Both the reply and the balance have to be the same as after the first request.
    EXPECT_EQ(renameAs("one"), reply);
    EXPECT_EQ(diamonds(), diamondsLeft);
    // Another message with this number is a new one. The game doesn't deduct its price, so the balance is also repeated.
    for (int i = 0; i < 2; ++i) {
        // The number "one" was already used for renaming, so it counts only together with the kind
        // of message. The first round buys an attempt, and the second gets the stored reply.
        EXPECT_TRUE(ask(leader, FAMILY_TASK_INCR_ACCEPT_TIMES, {{"requestId", "one"}}).has("acceptTotalTimes"));
        EXPECT_EQ(received(leader, GAME_PUSH_INVENTORY_CHG)["items"][0]["itemNum"], diamonds());
    }
    // Shows that the first of the two rounds was really executed.
    EXPECT_LT(diamonds(), diamondsLeft);
    // Older games send no number. A number that is too long is ignored.
    for (const std::string& ignored : {std::string(), std::string(65, '1')}) {
        for (int i = 0; i < 2; ++i) {
            const int64_t before = diamonds();
            EXPECT_TRUE(renameAs(ignored).exists());
            EXPECT_LT(diamonds(), before) << ignored;
        }
    }
}

// The reward for watching an ad can be claimed together with the task's reward or afterwards. Both
// ways must pay the same, and the family gets its experience only once for each task.
TEST_F(FamilyServer, PaysTheAdRewardBeforeAndAfterTheClaim) {
    const std::string id = createFamily(false);
    const auto familyExp = [&] { return server.sharedRecord("family " + id)["exp"].integer(); };
    // Clears the progress, and the next request lets the server set up the tasks again. Then the
    // number of matches is written directly, which completes task 101.
    server.account(kLeaderId).ensure("familyTasks") = Json::object();
    ask(leader, TASK_LIST, {{"taskType", 1}});
    server.account(kLeaderId).ensure("familyTasks").ensure("day").set("matches", 3);
    auto task = [this] { return ask(leader, TASK_LIST, {{"taskType", 1}})["tasks"][0]; };
    ASSERT_EQ(task()["status"], 2);
    // Counts only the first item of the reward, which is the family's coins.
    const auto coinsOf = [](const char* reward) { return Economy::goods(reward).props[0].num; };
    const int64_t both = coinsOf("family.task.day") + coinsOf("family.advert.day"),
                  taskExp = Economy::amount("family.work.task"), coinsBefore = itemCount(ItemId::familyCoin),
                  expBefore = familyExp();
    // `recvType` 1 includes the ad, so the coins for the task and for the ad arrive at once.
    // Nothing is left for the plain claim that is refused below.
    const Json reply = ask(leader, TASK_RECEIVE_REWARDS, {{"taskId", 101}, {"recvType", 1}})["tasks"];
    EXPECT_EQ(itemCount(ItemId::familyCoin), coinsBefore + both);
    EXPECT_EQ(familyExp(), expBefore + taskExp);
    EXPECT_EQ(reply["advertisementRewards"].size(), 3u);
    EXPECT_EQ(task()["status"], 3);
    EXPECT_FALSE(ask(leader, TASK_RECEIVE_REWARDS, {{"taskId", 101}, {"recvType", 0}}).exists());

    server.account(kLeaderId)
        .ensure("familyTasks")
        .ensure("day")
        .set("length", 2000);  // for another task, whose ad is watched after the claim
    // The other order for task 102: first the plain claim, then the ad. Each is accepted once, and
    // its repetition is refused.
    for (const int recvType : {0, 1}) {
        EXPECT_TRUE(ask(leader, TASK_RECEIVE_REWARDS, {{"taskId", 102}, {"recvType", recvType}}).exists());
        EXPECT_FALSE(ask(leader, TASK_RECEIVE_REWARDS, {{"taskId", 102}, {"recvType", recvType}}).exists());
    }
    EXPECT_EQ(itemCount(ItemId::familyCoin), coinsBefore + 2 * both);
    EXPECT_EQ(familyExp(), expBefore + 2 * taskExp);  // each task once
    // A match still adds its own amount, so the experience hasn't just stopped growing.
    playMatch(kLeaderId, 500, 1);
    EXPECT_EQ(familyExp(), expBefore + 2 * taskExp + Economy::amount("family.work.match"));
}

// Covers four players at the end of a season: the leader who played, a member who doesn't log in,
// a guest who joins too late, and the member who is then dismissed.
TEST_F(FamilyServer, RewardsTheBestFamiliesOfASeasonOnce) {
    const std::string id = createFamily(false);
    // Requests the user's data first, so that the server has loaded the account and settled the
    // old season before the mails are counted.
    auto seasonMails = [&](const std::string& accid) {
        link(accid, "userInfo");
        return std::ranges::count_if(server.account(accid)["mails"], [](const Json& mail) {
            return mail.dump().find("家族赛季奖励") != std::string::npos;
        });
    };
    int kills = 0;
    // Plays a short match and returns its gold. The number of kills rises each time, so no two
    // settlements are the same.
    auto goldOfMatch = [&] {
        link(kLeaderId, "fight_start");
        now += 60'000;
        const Json result = link(kLeaderId, "settleWJ", {{"len", 1000}, {"kill", ++kills}});
        return result["data"]["cur_reward"]["nggold"].integer();
    };
    const int64_t goldBefore = goldOfMatch();  // also counts for the season
    EXPECT_EQ(server.account(kLeaderId)["family"]["season"]["work"], 20);
    server.account(kLeaderId).ensure("family").ensure("season").set("work", 300);
    // Large enough to put the family in first place, so the reward is known.
    server.shared("family " + id).ensure("season").set("work", 10'000'000);
    EXPECT_EQ(ask(leader, FAMILY_MY_FAMILY_INFO)["familyInfo"]["rankId"], 1);
    EXPECT_EQ(seasonMails(kLeaderId), 0);

    server.shared("family " + id).ensure("members").set("100003", kMember);
    // This account has no client. It gets a copy of the leader's contribution, so it has earned
    // the same reward without having asked for it.
    server.account("100003")
        .set("familyId", id)
        .ensure("family")
        .set("season", server.account(kLeaderId)["family"]["season"]);
    // A contribution of the same size, but for another family. The guest gets it after joining and
    // must not be paid for it here.
    const Json otherFamilysSeason = Json(server.account(kLeaderId)["family"]["season"]).set("family", "1");
    // `endTime` is in seconds and the clock in milliseconds. The extra hour is in the next season.
    now = link(kLeaderId, "familySession")["data"]["endTime"].integer() * 1000 + kHour;
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});  // too late for the last season
    server.account(kGuestId).ensure("family").set("season", otherFamilysSeason);
    EXPECT_EQ(seasonMails(kLeaderId), 1);
    // A second load of the account must not add another mail.
    EXPECT_EQ(seasonMails(kLeaderId), 1);
    EXPECT_EQ(seasonMails(kGuestId), 0);
    // The dismissal has to settle the old season first. Otherwise the player would lose a reward
    // together with the family.
    ask(leader, FAMILY_KICK_OUT, {{"targetAccid", "100003"}});  // hasn't logged in since the season's end
    EXPECT_EQ(seasonMails("100003"), 1);
    const Json mails = link(kLeaderId, "mail_index")["data"]["list"];
    Json seasonMail;
    for (const Json& mail : mails)
        if (mail.dump().find("家族赛季奖励") != std::string::npos) seasonMail = mail;
    EXPECT_EQ(column(seasonMail["prop"], "id") + ", " + column(seasonMail["prop"], "num"), "64 45023 45011, 1000 6 6");
    // The bonus lasts through the new season, whose end the server now reports.
    EXPECT_EQ(ask(leader, FAMILY_MY_FAMILY_INFO)["familyInfo"]["seasonBuff"]["expireTime"],
              link(kLeaderId, "familySession")["data"]["endTime"].integer() * 1000);
    EXPECT_GT(goldOfMatch(), goldBefore);
    Json offer = link(kLeaderId, "endlessSkinShiyong");
    const Json* bonus = offer.ensure("data").ensure("familyAdd").find("id", 6);
    EXPECT_TRUE(bonus && (*bonus)["val"] == 6) << "5 % for the season and 1 % for a totem: " << offer.dump();
}

// Runs on two days, because new items bring the dot back after it has gone. Loading the family's
// data shows it, and looking at the shop's list removes it. The family's own dot is shown along
// with it.
TEST_F(FamilyServer, ShowsADotWhileTheShopHasNewItems) {
    createFamily(false);
    for (int day = 0; day < 2; ++day, now += 24 * kHour) {
        ask(leader, FAMILY_MY_FAMILY_INFO);
        EXPECT_TRUE(hasRedDot(kLeaderId, shopDot) && hasRedDot(kLeaderId, familyDot));
        ask(leader, ITEM_SHOP_LIST, {{"shopType", 1}});
        EXPECT_FALSE(hasRedDot(kLeaderId, shopDot));
    }
}

// The same badge can arrive as an object with the types as keys, or as a list of rows in any order
// with numbers or texts. In both cases the type gives the place in the result.
TEST(FamilyRecordsTest, ReadsAllFormsOfBadges) {
    const FM::StyleIds badge{11, 22, 33};
    EXPECT_EQ(FM::getFamilyStyleById(Json::parse(R"({"0":"11","1":"22","2":"33"})")), badge);
    EXPECT_EQ(
        FM::getFamilyStyleById(Json::parse(R"([{"type":2,"val":33},{"type":"1","val":"22"},{"type":0,"val":11}])")),
        badge);
    // Only types 0 to 2 have a place. Others must be ignored and not written outside the three
    // values, and null gives an empty badge as well.
    EXPECT_EQ(FM::getFamilyStyleById(Json::parse(R"([{"type":7,"val":33},{"type":-1,"val":1}])")), FM::StyleIds{});
    EXPECT_EQ(FM::getFamilyStyleById(Json()), FM::StyleIds{});
}

// The next milestone is the first one whose score is higher than the family's. Reaching it exactly
// counts, so 100 leads to 200, and after the last one at 300 the result is 0.
TEST(FamilyRecordsTest, FindsTheNextMilestone) {
    const Json milestones =
        Json::parse(R"([{"level":1,"familyScore":100},{"level":2,"familyScore":200,"personalStatus":1},
                                            {"level":3,"familyScore":300}])");
    const std::pair<int, int> cases[] = {{0, 100}, {99, 100}, {100, 200}, {250, 300}, {300, 0}};
    for (const auto& [score, next] : cases) {
        FamilyZdyMilestoneInfoVO info;
        info.decode({{"milestones", milestones}, {"familyScore", score}});
        EXPECT_EQ(info.nextNeedScore, next) << score;
        // True in all cases, because the second milestone has an unclaimed personal reward,
        // whatever the family's score is.
        EXPECT_TRUE(info.hasReward);
    }
}

// The game, connected to the server.
class FamilyInTheGame : public LoggedIn {
protected:
    // Gives the account enough diamonds, founds the family through the game's own service, and
    // waits for the reply. Afterwards the player is the leader of a family without approval.
    void createFamily() {
        playAll({"account wallet.diamonds 1000", "account family.joined true"});
        FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
        driver.wait(1);
    }
};

// Pressing return in an empty field must load the complete list again, and not search for an empty
// name.
TEST_F(FamilyInTheGame, ShowsAllFamiliesWhenTheSearchIsCleared) {
    playAll({"open ApplyFamilyPanel", "wait 2", "tap 110,240", "wait 1"});
    const size_t familyCount = FM::FamilyModel.getCheckFamilyDic().size();
    playAll({"type input 糖果小窝", "key return", "wait 1"});
    EXPECT_EQ(FM::FamilyModel.getCheckFamilyDic().size(), 1u);
    // Empties the field directly instead of typing. The cast to a reference throws if the node
    // isn't a text field, so a changed layout is noticed here.
    dynamic_cast<TextField&>(*driver.node("input")).setText("");
    playAll({"tap input", "key return", "wait 1"});
    EXPECT_EQ(FM::FamilyModel.getCheckFamilyDic().size(), familyCount);
    EXPECT_FALSE(driver.node("btn_search")->enabled());
}

// A page that the server refuses must not end the loading of the list. The same check runs for the
// list of families and for the list of players to invite.
TEST_F(FamilyInTheGame, LoadsARefusedPageAtTheNextPull) {
    const auto expectPageAfterRefusal = [this](const std::string& list, int message,
                                               const std::function<size_t()>& count) {
        SCOPED_TRACE(list);
        const std::string pull = "drag " + list + " 0 400 0.1";
        const size_t countBefore = count();
        // In the first round, the server refuses the pages, and in the second it answers again.
        // The count is checked at the start of each, so the second check proves that the refused
        // pulls added nothing.
        for (const std::string& line : {"fail #" + std::to_string(message), std::string("clear")}) {
            EXPECT_EQ(count(), countBefore);
            play(line);
            for (int i = 0; i < 8; ++i) {
                play(pull);
                driver.wait(1);
            }
        }
        EXPECT_GT(count(), countBefore);
    };
    playAll({"open ApplyFamilyPanel", "wait 2", "tap 110,240", "wait 1"});
    expectPageAfterRefusal("ApplyFamilyPanel/list", FAMILY_LIST,
                           [] { return FM::FamilyModel.getCheckFamilyDic().size(); });
    createFamily();
    playAll({"wait 1", "open FamilyInvitePanel", "wait 1"});
    expectPageAfterRefusal("FamilyInvitePanel/Panel_list", RAW_BIZ_REQ,
                           [] { return FM::FamilyModel.friendList.size(); });
}

// After the server has recovered, the first tap still shows that it was busy, and the next one
// opens the event. The refusal must not block the button for good.
TEST_F(FamilyInTheGame, LoadsTheEventAgainAfterARefusal) {
    createFamily();
    play("fail #" + std::to_string(FAMILY_ACTIVITY_INFO));
    FamilyService::c2sFamilyActivityInfo();
    playAll({"wait 4", "clear", "tap btn_family_zdy", "expect text TipPanel 服务器繁忙*", "wait 3",
             "tap btn_family_zdy", "wait for FamilyZdyMainPanel"});
}

// Only the push is sent. The game has to close the panel and forget the family in both places
// where it is kept, the player's data and the family's model.
TEST_F(FamilyInTheGame, ClosesWhenThePlayerIsDismissed) {
    createFamily();
    ASSERT_TRUE(PD::ownFamily());
    FM::tryOpenFamily();
    driver.wait(1);
    ASSERT_TRUE(driver.shown("FamilyMainPanel"));
    sendFromServer(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_KICK_OUT)}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FamilyMainPanel"));
    EXPECT_FALSE(PD::ownFamily());
    EXPECT_EQ(FM::FamilyModel.getMyFamilyVo(), nullptr);
}

// Goes through the leader's panels in one long session with three applicants who are connected
// directly to the server. Later steps depend on earlier ones, such as the rights, the order of the
// members and the occupied positions.
TEST_F(FamilyInTheGame, LetsTheLeaderManageBadgeRightsAndMembers) {
    // Pointers keep each client at its address while the vector grows.
    std::vector<std::unique_ptr<TestClient>> guests;
    app.runOnServer([&](LocalServer& server) {
        for (const char* accid : {"first", "second", "third"}) {
            guests.push_back(std::make_unique<TestClient>(server, Channel::game));
            guests.back()->logIn(accid);
        }
    });
    createFamily();
    const std::string id = PD::getOwnFamilyId();
    // Returns true if the application waits for a decision. This also proves that the approval
    // which was set in the panel has reached the server.
    auto apply = [&](int guest) {
        const Json reply = FamilyServer::ask(*guests[size_t(guest)], FAMILY_JOIN, {{"familyIndex", id}});
        return reply["status"] == int(FM::JoinReplyStatus::IN_REVIEW);
    };
    // Asks the server and not the game, so it shows the real result of a tap.
    auto isMember = [&](const char* accid) {
        bool result = false;
        app.runOnServer([&](LocalServer& server) { result = server.readAccount(accid)["familyId"].text() == id; });
        return result;
    };
    // The experience fills half of its bar, and last season's first place gives the bonus whose
    // remaining time the panel shows.
    app.runOnServer([&](LocalServer& server) {
        server.shared("family " + id).set("exp", 500).ensure("season").set("lastPlace", 1);
    });
    // Half of the 7000 that the last box needs, so this bar also stands at 50 percent.
    change([](Json& account) { addScore(account, "activity", 3500, Clock::millis()); });
    FM::tryOpenFamily();
    playAll({"expect text FamilyMainPanel *buff加成中 *后失效*", "wait 1"});
    for (const char* bar : {"expBar", "taskExpProgress"})
        EXPECT_NEAR(dynamic_cast<Bar&>(*driver.node(bar)).percent(), 50, 0.1) << bar;
    // A box shows its content while a finger is on it.
    EXPECT_TRUE(driver.touch("taskRBtn5", TouchPhase::began));
    EXPECT_EQ(play("expect text FamilyRewardShow 7000活跃 x900 x30 活跃达到7000*"), "");
    driver.touch("taskRBtn5", TouchPhase::ended);
    EXPECT_FALSE(driver.shown("FamilyRewardShow"));
    // Chooses one picture on each of the three pages. Cells count from 0 and pictures from 1, so
    // cell 2 is icon 3, cell 3 is frame 4, and cell 4 is color 5.
    playAll({"tap changeBtn", "tap Panel_changeIcon", "tap tabViewNode/cell_2", "tap pageIcon2",
             "tap tabViewNode/cell_3", "tap pageIcon3", "tap tabViewNode/cell_4", "tap ChangeFamilyIcon/btn_ok",
             "expect text TipPanel 家族图标修改成功", "tap ChangeFamilySetting/btn_close", "wait 1"});
    EXPECT_EQ(picturesIn(driver.node("FamilyMainPanel/familyIcon")),
              "family_color_5.png family_frame_4.png family_icon_3.png ");
    // Opens the panel again to see that it starts with the saved badge and marks the chosen cell,
    // and not with the first one.
    playAll({"open ChangeFamilyIcon", "wait 0.5"});
    EXPECT_EQ(picturesIn(driver.node("ChangeFamilyIcon/familyIcon")),
              "family_color_5.png family_frame_4.png family_icon_3.png ");
    EXPECT_TRUE(driver.shown("ChangeFamilyIcon/cell_2/chosen"));
    playAll({"tap ChangeFamilyIcon/btn_cancel", "wait 0.5"});
    // Lists the ticked boxes in a fixed order, so that one comparison also covers the boxes that
    // must not be ticked.
    const auto tickedBoxes = [this] {
        std::string ticked;
        for (const char* box : {"limit", "unLimit", "authority1", "authority2", "clanLeader", "member", "elder"})
            if (dynamic_cast<CheckBox&>(*driver.node(box)).ticked()) ticked += std::string(box) + " ";
        return ticked;
    };
    playAll({"tap settingBtn", "tap btn_rights"});
    EXPECT_EQ(tickedBoxes(), "unLimit ");
    playAll({"tap limit", "expect no FamilyTipsPanel"});
    // Turning on the approval ticks both deputies and elders, so that somebody besides the leader
    // can decide.
    EXPECT_EQ(tickedBoxes(), "limit authority1 authority2 ");
    playAll({"tap unLimit"});
    EXPECT_EQ(tickedBoxes(), "unLimit ");
    playAll({"expect text FamilyTipsPanel 当前*", "tap authority1"});
    EXPECT_EQ(tickedBoxes(), "unLimit ");  // without approval, nobody has to decide
    // Three steps up and one down must end at level 10, which is checked after saving. The second
    // tap on `limit` must not untick it.
    playAll({"tap Arrow_right", "tap Arrow_right", "tap Arrow_right", "tap Arrow_left", "tap limit", "tap limit",
             "tap authority2", "tap rightsTab2", "tap member"});
    EXPECT_EQ(tickedBoxes(), "limit authority1 member ");
    // Saves and opens the panel again, so the ticks come from the stored rights and not from the
    // taps.
    playAll({"tap FamilyAuthoritySetting/btn_ok", "expect text TipPanel 设置成功", "wait 1", "tap btn_rights"});
    EXPECT_EQ(tickedBoxes(), "limit authority1 member ");
    playAll({"expect text Text_dress_lv 10", "tap FamilyAuthoritySetting/btn_cancel", "wait 0.5",
             "tap FamilyPosSettting/btn_close"});

    EXPECT_TRUE(apply(0) && apply(1));
    playAll({"tap joinBtn", "tap ignoreBtn", "wait 1", "expect text FamilyApplyForList *忽略 同意 刷新*",
             "tap btn_ignore", "wait 1"});
    // Applies after the others were ignored, so the list has to be refreshed before this
    // application can be accepted.
    EXPECT_TRUE(apply(2));
    playAll({"tap btn_refresh", "tap btn_agree", "wait 1"});
    EXPECT_FALSE(isMember("first") || isMember("second"));
    EXPECT_TRUE(isMember("third"));
    // An ignored player may apply again. This one becomes the second member, whom the changes of
    // position below need.
    EXPECT_TRUE(apply(0));
    playAll({"tap btn_refresh", "tap btn_agree", "wait 1", "tap FamilyApplyForList/btn_close"});
    // The family can have one deputy and one elder.
    playAll({"tap settingBtn", "tap FamilyPosSettting/cell_0/rightBtn", "wait 3",
             "tap FamilyPosSettting/cell_1/rightBtn", "expect text TipPanel 长老已满员", "wait 3",
             "tap FamilyPosSettting/cell_1/leftBtn", "expect text TipPanel 职位修改成功",
             "expect text FamilyPosSettting *还可任命副族长0位，长老0位* 副族长 *降为长老 降为成员*", "wait 3"});
    // The deputy's place is taken, so the elder can't rise. After the deputy is moved down to an
    // ordinary member, that place is free again while the elder's stays occupied.
    playAll({"tap FamilyPosSettting/cell_0/leftBtn", "expect text TipPanel 副族长已满员", "wait 3",
             "tap FamilyPosSettting/cell_1/rightBtn", "expect text TipPanel *",
             "expect text FamilyPosSettting *还可任命副族长1位，长老0位*", "tap FamilyPosSettting/btn_close"});

    // Reads the family as another member receives it, which proves that the badge and the rights
    // are stored on the server and not only shown to the leader.
    const auto familyInfo = FamilyInfoVO::decode(FamilyServer::ask(*guests[2], FAMILY_MY_FAMILY_INFO)["familyInfo"]);
    ASSERT_TRUE(familyInfo);
    EXPECT_EQ(familyInfo->styles, (FM::StyleIds{3, 13, 23}));
    using Pos = FM::Position;
    // Corresponds to the ticks above: `authority1` lets deputies accept, elders were unticked, and
    // deputies may dismiss ordinary members.
    EXPECT_TRUE(familyInfo->getFamilyJoinPermission(Pos::DEPUTY));
    EXPECT_FALSE(familyInfo->getFamilyJoinPermission(Pos::ELDER));
    EXPECT_TRUE(familyInfo->getFamilyDismissPermissionByTarget(Pos::DEPUTY, Pos::MEMBER));

    // A leader can't quit, so the family is handed over first. Quitting then closes the main panel
    // and clears the family in the game.
    playAll({"tap abdicateBtn", "tap ChangeFamilyPos/quitBtn", "tap Button_confirm", "expect text TipPanel 家族已转让",
             "expect no ChangeFamilyPos", "wait 1", "tap FamilyMainPanel/quitBtn", "tap Button_confirm",
             "expect text TipPanel 已离开家族", "expect no FamilyMainPanel"});
    EXPECT_FALSE(PD::ownFamily());
}

// The push says only that a right has changed. The game has to end up with the new value from the
// server's record, without the player opening anything.
TEST_F(FamilyInTheGame, AppliesChangedRightsAtOnce) {
    createFamily();
    for (const bool granted : {false, true}) {
        app.runOnServer([&](LocalServer& server) {
            server.shared("family " + PD::getOwnFamilyId()).ensure("approves").set("3", granted);
        });
        using Event = FM::FamilyEvent;
        sendFromServer(
            GAME_FAMILY_EVENT_PUSH,
            {{"event", int(granted ? Event::FAMILY_JOIN_PERMISSION_GRANT : Event::FAMILY_JOIN_PERMISSION_REMOVE)}});
        driver.wait(0.5);
        EXPECT_EQ(play("expect text TipPanel 权限发生变更"), "");
        EXPECT_EQ(FM::FamilyModel.getMyFamilyVo()->family.getFamilyJoinPermission(FM::Position::ELDER), granted);
    }
}

// The same button has three results for an elder: no approval is needed, the elder may not decide,
// or the list opens.
TEST_F(FamilyInTheGame, ShowsApplicationsToEldersWhoCanDecide) {
    createFamily();
    const struct {
        bool needsApproval, hasRight;
        const char* expectation;
    } cases[] = {{false, true, "expect text TipPanel 无需审批"},
                 {true, false, "expect text TipPanel 无权限审批"},
                 {true, true, "wait for FamilyApplyForList"}};
    for (const auto& [needsApproval, hasRight, expectation] : cases) {
        // The names from the structured binding are captured as new variables, because earlier
        // standards don't allow a lambda to capture them directly.
        app.runOnServer([&, needsApproval = needsApproval, hasRight = hasRight](LocalServer& server) {
            Json& family = server.shared("family " + PD::getOwnFamilyId());
            family.set("isAgree", needsApproval).ensure("approves").set("3", hasRight);
            // Makes the player an elder. The family's settings belong to the leader, so
            // `changeBtn` must not be shown in any of the cases.
            family.ensure("members").set(PD::user.accid, int(FM::Position::ELDER));
        });
        playAll({"open FamilyMainPanel", "wait 3", "tap joinBtn", expectation, "expect no changeBtn"});
        // Leaves the list open after the last case, because the lines below take the right away
        // while the elder is looking at it.
        if (needsApproval && hasRight) continue;
        playAll({"expect no FamilyApplyForList", "tap FamilyMainPanel/btn_close", "wait 3"});
    }
    app.runOnServer([](LocalServer& server) {
        server.shared("family " + PD::getOwnFamilyId()).ensure("approves").set("3", false);
    });
    sendFromServer(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_JOIN_PERMISSION_REMOVE)}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FamilyApplyForList"));
}

// The two rewards of a milestone have separate locks. The family has reached this one and the
// player hasn't, so only the second lock is shown.
TEST_F(FamilyInTheGame, UnlocksFamilyRewardsWithoutPersonalPoints) {
    sendFromServer(FAMILY_MILESTONE,
                   {{"milestones",
                     Json::list({{{"level", 1}, {"familyScore", 500}, {"familyStatus", 1}, {"personalStatus", 0}}})}});
    Panels::open("FamilyZdyMilestone");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("ImageLock1"));
    EXPECT_TRUE(driver.shown("ImageLock2"));
}

// The bag is loaded while the reply about the new family is still delayed. Its balance may already
// be without the price, and the late reply must not deduct it again.
TEST_F(FamilyInTheGame, ChargesOnceIfTheBagIsLoadedMeanwhile) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    play("delay #" + std::to_string(FAMILY_CREATE) + " 3");
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    BD::rquestBackPackData();
    // Long enough for both answers to arrive, whichever comes first.
    driver.wait(6);
    EXPECT_TRUE(PD::ownFamily());
    EXPECT_EQ(play("expect sums"), "");
}

// Runs three kinds of payments through a lost reply and a refusal. Repeating the payment must
// complete the first one for free, and only the next one is a new purchase.
TEST_F(FamilyInTheGame, ChargesOnceForARepeatedPayment) {
    createFamily();
    FamilyService::c2sFamilyRename("太阳");  // the first change is free
    playAll({"account bag.64 5000", "open ItemShopPanel", "wait 1"});
    const auto buyTicket = [] {
        const auto isTicket = [](const auto& commodity) { return commodity.item.itemId == TM::ID_TICKET; };
        ItemShopService::c2sItemShopBuy(*std::ranges::find_if(ItemShopService::shop.commodities, isTicket));
    };
    // Adds both currencies, because the shop takes coins and the other two take diamonds.
    // Whichever is used, a payment lowers this number.
    const auto money = [this] {
        const Json record = account();
        return record["wallet"]["diamonds"].integer() + propCount(record, ItemId::familyCoin);
    };
    for (const auto& [message, pay] : std::initializer_list<std::pair<int, std::function<void()>>>{
             {FAMILY_RENAME, [] { FamilyService::c2sFamilyRename("月亮"); }},
             {FAMILY_TASK_INCR_ACCEPT_TIMES, FamilyService::c2sFamilyIncrTaskAcceptTimes},
             {ITEM_SHOP_BUY, buyTicket}}) {
        SCOPED_TRACE(message);
        const int64_t before = money();
        pay();
        // Waits until the server has charged the player, and the connection is cut right after
        // that. Cutting it earlier could stop the request itself.
        EXPECT_TRUE(driver.waitUntil([&] { return money() < before; }, 1));
        SocketClient::disConnect();  // the reply is still on its way
        SocketClient::connect();
        driver.wait(2);
        const int64_t moneyLeft = money();
        // The first repetition is refused and the second gets through. The game must still treat
        // both as the same payment, so the money stays at `moneyLeft`.
        play("fail #" + std::to_string(message));
        pay();
        playAll({"wait 1", "clear"});
        pay();
        playAll({"wait 3", "expect sums"});
        EXPECT_EQ(money(), moneyLeft);
        // The earlier payment has now been answered, so this is a new one and has to cost
        // something.
        pay();
        playAll({"wait 3", "expect sums"});
        EXPECT_LT(money(), moneyLeft);
    }
}

// The balance changes on the server after the game has connected and loaded its data again. The
// game must notice this by itself within a few seconds.
TEST_F(FamilyInTheGame, ShowsAPaymentThatIsExecutedAfterTheBagWasLoaded) {
    createFamily();
    FamilyService::c2sFamilyRename("太阳");
    SocketClient::disConnect();
    SocketClient::connect();
    driver.wait(0.5);
    playAll({"account wallet.diamonds 600", "wait 3", "expect sums"});  // as if the server had executed it only now
}

// The welcome waits while another panel is open. It must still appear after a new connection, once
// that panel is closed.
TEST_F(FamilyInTheGame, ShowsAPendingWelcomeAfterALostConnection) {
    playAll({"open ApplyFamilyPanel", "wait 1", "type input 慢吞吞", "key return", "wait 1"});
    const std::string familyId = FM::FamilyModel.getCheckFamilyDic().at(0).familyIndex;
    playAll({"tap ApplyFamilyPanel/btn_close", "open MailPanel", "wait 1"});
    // Joins through the service while the mail panel is open, which holds the welcome back.
    FamilyService::c2sJoinFamily(familyId);
    driver.wait(1);
    ASSERT_TRUE(PD::ownFamily());
    disconnect(Channel::game);
    driver.wait(5);
    // The connection is back by now, but the panel is still open, so the welcome must neither be
    // shown nor lost.
    EXPECT_FALSE(driver.shown("ApplyFamilySuccess"));
    tap("MailPanel/btn_close");
    driver.wait(3);
    EXPECT_TRUE(driver.shown("ApplyFamilySuccess"));
}

// The game remembers a family id that the server no longer has for this player. Loading the
// family's data at the start has to clear it.
TEST_F(FamilyInTheGame, ForgetsAFamilyThatWasDissolvedMeanwhile) {
    change([](Json& account) { account.ensure("family").set("joined", true); });
    PD::setOwnFamilyId("1");  // on the server, the player has no family
    FM::init();
    driver.wait(1);
    EXPECT_FALSE(PD::ownFamily());
}

// When an accepted task is replaced by another one, the panel shows the old task's points for a
// moment.
TEST_F(FamilyInTheGame, ShowsTheScoreOfAFinishedTask) {
    // Sends a list with a single task and returns the panel's text right away, before the
    // animation of the points can end. An empty `acceptor` means that the task is free.
    const auto showTask = [this](const char* id, int score, const char* acceptor) {
        sendFromServer(FAMILY_ACTIVITY_INFO, {{"tasks", Json::list({{{"uniqueId", id},
                                                                     {"score", score},
                                                                     {"taskIcon", "familyevent_apple"},
                                                                     {"acceptor", {{"accid", acceptor}}}}})}});
        return driver.text("FamilyZdyMainPanel");
    };
    Panels::open("FamilyZdyMainPanel", {}, MainScene::root());
    driver.wait(0.5);
    showTask("t1", 160, "friend");
    // "+70" belongs to the new task, and "+160" is what the finished one has earned. Three seconds
    // later the second must be gone.
    EXPECT_THAT(showTask("t2", 70, ""), testing::AllOf(testing::HasSubstr("+160"), testing::HasSubstr("+70")));
    driver.wait(3);
    EXPECT_THAT(driver.text("FamilyZdyMainPanel"), testing::Not(testing::HasSubstr("+160")));
}

// The event's button explains each obstacle: a player who is excluded gets the server's text, and
// one who is too early gets a countdown. Otherwise the event opens.
TEST_F(FamilyInTheGame, ExplainsWhyTheEventCantBeEntered) {
    createFamily();
    playAll({"open FamilyMainPanel", "wait 1"});
    // The game's clock gives seconds, and the times in the message are in milliseconds.
    const int64_t now = PD::getServerTime_Sec() * 1000, hour = 3600'000;
    const struct {
        bool isQualified;
        int64_t starts;
        const char* expectation;
    } cases[] = {{false, now - hour, "expect text TipPanel 下周再来"},
                 {true, now + hour, "expect text TipPanel 活动倒计时:*"},
                 {true, now - hour, "wait for FamilyZdyMainPanel"}};
    for (const auto& [isQualified, starts, expectation] : cases) {
        // Only the start differs between the cases. The event is always shown already and ends in
        // two hours, so nothing else can block it.
        sendFromServer(FAMILY_ACTIVITY_BASE_INFO, {{"hasQualification", isQualified},
                                                   {"denyMessage", "下周再来"},
                                                   {"activityInfo",
                                                    {{"showTime", now - 2 * hour},
                                                     {"startTime", starts},
                                                     {"endTime", now + 2 * hour},
                                                     {"closeTime", now + 3 * hour}}}});
        // Lets the message of the previous case disappear, and shows that the event's panel
        // doesn't open without a tap.
        driver.wait(3);
        EXPECT_FALSE(driver.shown("FamilyZdyMainPanel"));
        // The title depends only on whether the event has started. An excluded player sees the
        // same as everybody else.
        EXPECT_EQ(driver.text("Text_title"), starts > now ? "开启倒计时：" : "活动时间：");
        playAll({"tap zdyBtn", expectation});
    }
}

// The game asks for the event's data at the moment when a phase starts. Planning again must not
// lead to two requests, and a phase that starts in the background must not be missed.
TEST_F(FamilyInTheGame, RequestsTheEventWhenAPhaseBegins) {
    FamilyZdyActivityInfoVO event;
    // In seconds here, unlike the times in the server's messages. The start is 5 seconds away and
    // the end 10.
    event.startTime = PD::getServerTime_Sec() + 5;
    event.endTime = event.startTime + 5;
    planZdyRequest(event);
    planZdyRequest(event);  // replaces the first request
    // Each call starts a new count, so this one drops what was sent while logging in.
    countSent();
    driver.wait(3);
    const std::string request = "game " + std::to_string(FAMILY_ACTIVITY_BASE_INFO);
    EXPECT_EQ(countSent()[request], 0);
    // 7.5 seconds have passed in total, which is after the start at 5 and before the end at 10.
    // Exactly one request is due.
    driver.wait(4.5);
    EXPECT_EQ(countSent()[request], 1);

    event.startTime = PD::getServerTime_Sec() + 20;
    event.endTime = event.startTime + 3600;
    planZdyRequest(event);
    // The start is 20 seconds away and the game is away for 30. The request is sent once after the
    // return, and the end of the phase is still an hour off.
    driver.background(30);
    driver.wait(0.5);
    EXPECT_EQ(countSent()[request], 1);  // the phase has begun in the background
}
}  // namespace
