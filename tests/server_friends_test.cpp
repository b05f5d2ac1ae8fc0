// Tests lists of friends and fans, and messages between players, as the server keeps them.

#include <algorithm>

#include "server/features/Chat.h"
#include "tests/timed_server.h"

namespace {
// Checks the order of friends and fans and who gets which message, with several players on one
// server. The lists are read page by page, each request passing on the type and offset of the last
// reply, while follows, logins and the clock change in between. The pages together must still show
// the order at the time of the first request. The chat tests use clients that keep what they
// receive, and compare this with what was sent.
struct FriendLists : TimedServer {};
struct ServerChat : TimedServer {};
}  // namespace

// Residents and players come and go, and the player follows and unfollows some of them between two pages.
TEST_F(FriendLists, OnlineFriendsComeFirstAndNobodyTwice) {
    for (const char* link : {"friendAttentionList", "teamFriendsList"}) {
        // Declared inside the loop, so the clients of the first link are gone before the second
        // link is tested.
        std::map<std::string, std::unique_ptr<TestClient>> players;
        const auto logIn = [&](const std::string& accid) {
            (players[accid] = std::make_unique<TestClient>(*server, Channel::game))->logIn(accid);
        };
        Json follows = Json::list();
        for (int i = 1; i <= 50; ++i) {
            follows.push(Resident{i}.accid());
            if (i % 5 != 0) continue;
            const std::string player = "mate" + std::to_string(i);
            logIn(player);
            // Dropping the client logs the player out. Of the ten mates, those with 10, 20, 30, 40
            // and 50 stay online, and the five with odd numbers go.
            if (i % 2 != 0) players.erase(player);
            follows.push(player);
        }
        server->account("me").set("follows", follows);
        std::vector<std::string> expected, offline, received;
        // Goes from the end of the list, so the latest follow comes first, both among those online
        // and among those offline.
        for (int i = int(follows.size()) - 1; i >= 0; --i)
            (server->isOnline(follows[i].text()) ? expected : offline).push_back(follows[i].text());
        EXPECT_GT(expected.size(), 4u);
        expected.insert(expected.end(), offline.begin(), offline.end());

        Json page = ask(link, {{"page", 1}, {"fans_type", 0}, {"offset", 0}});
        const std::string last = expected.back();
        // The last one is unfollowed before its page is requested, so it must be missing from the
        // result.
        expected.pop_back();
        while (page["list"].size() > 0) {
            for (const Json& row : page["list"]) received.push_back(row["accid"].text());
            now += 2 * kHour;
            logIn("mate5");
            players.erase("mate50");
            // The first one was received with the first page and stays expected. If the server
            // built the list anew, its removal would move the others up, and the next offset would
            // skip one.
            ask("cancelAttentionTarget", {{"oid", expected.front()}});
            ask("cancelAttentionTarget", {{"oid", last}});
            // A follow made after the first page must not show up in the later ones.
            ask("attentionTarget", {{"oid", Resident{60}.accid()}});
            ask(link, {{"fans_type", 1}, {"offset", 20}});  // a late request for an earlier page
            page = ask(link, {{"fans_type", page["type"]}, {"offset", page["offset"]}});
        }
        EXPECT_EQ(received, expected) << link;
    }
}

TEST_F(FriendLists, LatestFansComeFirst) {
    const auto fan = [](int number) { return "fan" + std::to_string(number); };
    ask("userInfo");
    for (int i = 10; i < 40; ++i) {
        ask("userInfo", {}, fan(i));
        // old servers kept no time for followers
        if (i < 30) server->account(fan(i)).set("follows", Json::list({"me"}));
    }
    const auto follow = [&](int number, const char* link = "attentionTarget") {
        ask(link, {{"oid", "me"}}, fan(number));
    };
    for (int i : {35, 32, 31, 33, 34}) {
        follow(i);
        // The clock stands still after 32, so 32 and 31 share one time, and 31 is expected first.
        if (i != 32) now += kMinute;  // two follow at the same time
    }
    // Fan 35 was the earliest, but following again makes it the latest. Fan 33 leaves for good.
    follow(35, "cancelAttentionTarget");
    follow(35);
    follow(33, "cancelAttentionTarget");
    std::vector<std::string> received, expected{fan(35), fan(34), fan(31), fan(32)};
    for (int i = 10; i < 30; ++i) expected.push_back(fan(i));
    Json page = ask("friendFansList", {{"fans_type", 0}, {"offset", 0}});
    for (int newFan = 36; page["list"].size() > 0; ++newFan) {
        for (const Json& row : page["list"]) received.push_back(row["accid"].text());
        now += kMinute;
        // Each new fan would be first in a new list and push the others back by one, so a row
        // would repeat on the next page. The new ones must stay out of the pages already begun.
        follow(newFan);
        page = ask("friendFansList", {{"fans_type", page["type"]}, {"offset", page["offset"]}});
    }
    EXPECT_EQ(received, expected);
    // A request without an offset starts a new list. The 24 fans fill two pages, so 36 and 37 have
    // joined by then, and 37 is the latest.
    EXPECT_EQ(ask("friendFansList")["list"][0]["accid"], fan(37));
}

TEST_F(FriendLists, ProfileCountsAllFans) {
    const std::string popular = Resident{7}.accid();
    const Json fansCount = ask("centIndex", {{"_accid", popular}})["fansCount"];
    int64_t followers = 0;
    // Counts the followers from the other side, by searching the follows of each resident, so it
    // doesn't depend on the number the profile shows.
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        followers += server->readAccount(resident.accid())["follows"].contains(popular);
    // Keeps the comparison from passing with a count of zero on both sides.
    EXPECT_GT(followers, 3);
    EXPECT_EQ(fansCount, followers);
}

TEST_F(ServerChat, NoticesReachTheirReceivers) {
    std::map<std::string, std::unique_ptr<TestClient>> clients;
    for (const char* accid : {"me", "friend", "other"})
        (clients[accid] = std::make_unique<TestClient>(*server, Channel::game))->logIn(accid);
    const auto receiversOf = [&](int type) {
        // Forgets what came with the logins and the last call, so just the answer to this notice
        // is counted. The map is sorted, which puts the names in the order friend, me, other.
        for (auto& [accid, client] : clients) client->messages.clear();
        clients["me"]->send(Messages::SendSysMsg, {{"type", type}, {"accid", Json::list({"friend"})}, {"msg", "{}"}});
        std::string receivers;
        for (auto& [accid, client] : clients)
            if (std::ranges::count(client->messageIds(), int(Messages::SendSysMsg))) receivers += accid + " ";
        return receivers;
    };
    // Type 1 reaches everyone, even the sender, although the notice lists one receiver. Type 2
    // reaches just those listed.
    EXPECT_EQ(receiversOf(1), "friend me other ");
    EXPECT_EQ(receiversOf(2), "friend ");
}

TEST_F(ServerChat, LatecomersGetTheLatestMessages) {
    const auto readMessages = [&](const std::string& reader, const std::string& channel) {
        // A new client for each call, which joins after the messages were sent. What it gets must
        // therefore have been kept by the server.
        TestClient chat(*server, Channel::chat);
        chat.logIn(reader, {}, Messages::LoginInChat);
        chat.send(Messages::JoinChatChannel, {{"chatId", channel}});
        std::string lines;
        for (const auto& [id, body] : chat.messages)
            if (id == Messages::GetChatMsg && body["sendUser"]["accid"] == "me")
                lines += body["content"][0].text() + body["bizId"].text() + " ";
        return lines;
    };
    const std::string family = familyChannel("1");
    ask("userInfo");
    // Makes both members of the same family. The stranger isn't one, and so gets nothing from its
    // channel.
    for (const char* accid : {"me", "mate"}) server->account(accid).set("familyId", "1");
    TestClient me(*server, Channel::chat);
    me.logIn("me", {}, Messages::LoginInChat);
    for (const std::string& channel : {std::string(kServerChannel), family})
        for (const char* line : {"one", "two"})
            me.send(Messages::SendChatMsg, {{"chatId", channel}, {"msgId", "1001"}, {"content", Json::list({line})}});
    EXPECT_EQ(readMessages("mate", kServerChannel), "one3 two3 ");
    EXPECT_EQ(readMessages("mate", family), "one3 two3 ");
    EXPECT_EQ(readMessages("stranger", family), "");
}
