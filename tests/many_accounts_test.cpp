// Tests that players with many accounts, or with programs that send requests faster than a game, don't harm others.
#include <gmock/gmock.h>

#include <ctime>

#include "native/Messages.h"
#include "server/features/Locks.h"
#include "server/features/RateLimits.h"
#include "server/Requests.h"
#include "server/Residents.h"
#include "tests/server_fixture.h"
#include "tests/test_client.h"

namespace {
// Makes crowds of accounts for the tests below, which go beyond a limit and check both what is cut
// off and what still works, in several cases again after moving the clock with now.
struct ManyAccounts : ServerFixture {
    // Adding 1000 gives names of equal length up to number 8999: 0 becomes "name1000" and 699
    // becomes "name1699".
    static std::string accidOf(int number) { return "name" + std::to_string(1000 + number); }
    // Creates players who follow each other and can pay.
    void createFriends(int count) {
        for (int i = 0; i < count; ++i) {
            ask("userInfo", {}, accidOf(i));
            account(accidOf(i)).ensure("wallet").set("diamonds", 1'000'000).set("gold", 1'000'000);
            Json others = Json::list();
            // With 3 players, name1000 follows name1001 and name1002, and so on, which makes the
            // follows mutual.
            for (int other = 0; other < count; ++other)
                if (other != i) others.push(accidOf(other));
            account(accidOf(i)).set("follows", others);
        }
    }
    static Json residents(int count) {
        Json ids = Json::list();
        for (int i = 1; i <= count; ++i) ids.push(Resident{i}.accid());
        return ids;
    }
    // The body travels as JSON text inside JSON, so whoever reads such a message has to parse its
    // body once more.
    static Json business(const char* kind, const Json& body) { return {{"biz", kind}, {"body", body.dump()}}; }
};

// Logs in at once and forgets the messages that come with the login, so that a test sees just what
// follows. Tests that look at messages kept for an absent player use TestClient itself.
struct Client : TestClient {
    Client(LocalServer& server, const std::string& accid, Channel channel = Channel::game)
        : TestClient(server, channel) {
        logIn(accid, accid, channel == Channel::chat ? Messages::LoginInChat : Messages::LoginIn);
        messages.clear();
    }
    Json lastMessage() const { return messages.empty() ? Json() : messages.back().second; }
};
}  // namespace

TEST_F(ManyAccounts, OpenRelationRequestsAreLimited) {
    createFriends(14);
    int accepted = 0;
    for (int i = 1; i < 14; ++i)
        accepted +=
            ask("apply_establish_relation", {{"otherAccid", accidOf(i)}, {"friendType", 0}}, accidOf(0))["code"] == 0;
    EXPECT_EQ(accepted, 10);
    EXPECT_EQ(ask("relation_request_list", {{"type", 1}}, accidOf(1))["data"]["list"].size(), 1u);
    // Answering one of the ten open requests makes room for another: player 13, who was beyond the
    // limit, can be asked now.
    ASSERT_EQ(ask("handle_establish_apply", {{"otherAccid", accidOf(0)}, {"type", 2}}, accidOf(1))["code"], 0);
    EXPECT_EQ(ask("apply_establish_relation", {{"otherAccid", accidOf(13)}, {"friendType", 0}}, accidOf(0))["code"], 0);
}

// Earlier servers kept all relations and requests in one shared record.
TEST_F(ManyAccounts, RelationsOfEarlierServersAreConverted) {
    createFriends(3);
    // Both lists have the old form, without a key for a pair. The answers below must be right from
    // both sides: player 0 sees player 1, and player 1 sees player 0.
    server.shared("relations") = {
        {"pairs", Json::list({{{"one", accidOf(0)}, {"other", accidOf(1)}, {"kind", 2}, {"leaving", ""}}})},
        {"requests",
         Json::list({{{"from", accidOf(2)}, {"to", accidOf(0)}, {"kind", 1}, {"item", 44201}, {"num", 1}}})}};
    for (int player : {0, 1}) {
        const Json relations = ask("my_relationship", {}, accidOf(player))["data"]["list"];
        ASSERT_EQ(relations.size(), 1u) << player;
        EXPECT_EQ(relations[0]["accid"], accidOf(1 - player));
        EXPECT_EQ(relations[0]["friendType"], 2);
    }
    EXPECT_EQ(ask("relation_request_list", {{"type", 1}}, accidOf(0))["data"]["list"][0]["accid"], accidOf(2));
}

TEST_F(ManyAccounts, OnlyPlayersWithMatchesCanFoundAFamily) {
    Client game(server, "new");
    account("new").set("locks", {{std::to_string(FunctionId::family), int(LockState::locked)}});
    // With the diamonds in place, the first refusal can't be due to a lack of money.
    account("new").ensure("wallet").set("diamonds", 10'000);
    const Json family{{"familyName", "新家"}, {"styles", Json::object()}};
    game.send(Messages::FAMILY_CREATE, family);
    EXPECT_EQ(account("new")["familyId"].text(), "");
    // The history and the clock both change before the second attempt, which then has to succeed.
    account("new").ensure("history").set("matches", 100);
    now += 5 * kDay;
    game.send(Messages::FAMILY_CREATE, family);
    EXPECT_NE(account("new")["familyId"].text(), "");
}

TEST_F(ManyAccounts, OneRequestCanNameALimitedNumberOfPlayers) {
    constexpr int kRequested = 1000;
    std::string ids;
    for (const Json& id : residents(kRequested)) ids += id.text() + ",";
    for (const char* link : {"get_online_status", "get_user_info"}) {
        const Json data = ask(link, {{"userIds", ids}})["data"];
        // The two links name their lists differently. A missing list has size 0, so max() picks
        // the one that came.
        EXPECT_EQ(std::max(data["list"].size(), data["userList"].size()), kMaxIds) << link;
    }
    Client game(server, "100001"), chat(server, "100001", Channel::chat);
    game.send(Messages::RAW_BIZ_REQ, business("common_query_user", {{"userIds", residents(kRequested)}}));
    EXPECT_EQ(Json::parse(game.lastMessage()["body"].text())["userInfos"].size(), kMaxIds);
    chat.send(Messages::OnlineStatus, residents(kRequested));
    EXPECT_EQ(chat.lastMessage().size(), kMaxIds);
    const Json envelopes{{"verifyList", residents(kRequested).dump()}};
    EXPECT_EQ(ask("chat_red_envelopes_status", envelopes)["data"]["list"].size(), kMaxIds);

    // The player needs a family before inviting others, and diamonds to found it.
    account().ensure("wallet").set("diamonds", 10'000);
    game.send(Messages::FAMILY_CREATE, {{"familyName", "大家庭"}, {"styles", Json::object()}});
    game.send(Messages::RAW_BIZ_REQ, business("family_invite", {{"type", 2}, {"userIds", residents(kRequested)}}));
    EXPECT_EQ(account()["family"]["invited"]["who"].size(), 30u);
}

TEST_F(ManyAccounts, EnvelopesHaveTheSameLimitAsPublicMessages) {
    int sent = 0;
    // The order numbers differ, so these are 50 purchases and not repeats of one. Four are
    // accepted, and the clock moves on by 10,000 before another one fits.
    const auto buy = [&](const std::string& order) {
        const Json options{{"chatId", "server_1_1"}, {"bagSplitNum", 3}, {"bagCustomText", "好运"}};
        sent += ask("pay", {{"productId", 1501}, {"orderId", order}, {"expandData", options}})["code"] == 0;
    };
    for (int i = 0; i < 50; ++i) buy("order " + std::to_string(i));
    EXPECT_EQ(sent, 4);
    EXPECT_EQ(account()["recharge"]["bought"]["1501"], 4);  // the others were not paid for
    now += 10'000;
    buy("later");
    EXPECT_EQ(sent, 5);
}

TEST_F(ManyAccounts, RateLimitsStayFastWithManyActions) {
    const auto clockTicksFor = [&](const std::string& prefix) {
        // clock() counts processor time, so waiting for other programs hardly changes the result.
        const std::clock_t start = std::clock();
        for (int i = 0; i < 10'000; ++i) EXPECT_TRUE(withinRateLimit(server, prefix + std::to_string(i), 1, 60'000));
        return std::clock() - start;
    };
    const auto first = clockTicksFor("first ");
    // The second batch meets 10,000 stored actions. If a check had to search through them, this
    // batch would be far slower; the factor 10 leaves room for noise.
    EXPECT_LT(clockTicksFor("later "), 10 * first);
    // Its one permitted use was in the first batch, which must still be remembered after the
    // second.
    EXPECT_FALSE(withinRateLimit(server, "first 7", 1, 60'000));
}

// Residents take shares of a limited number of envelopes, however many players send some. Players can take shares of
// all of them.
TEST_F(ManyAccounts, ResidentsNoticeALimitedNumberOfEnvelopes) {
    // The difference of this counter before and after some steps shows how many plans were made in
    // between.
    const auto planCount = [&] { return server.shared("last plan")["number"].integer(); };
    // The time is part of the order number, so that the second round does not repeat orders of the
    // first.
    const auto send = [&](int players) {
        const int64_t before = planCount();
        for (int i = 0; i < players; ++i)
            ask("pay",
                {{"productId", 1501},
                 {"orderId", "order " + std::to_string(i) + " " + std::to_string(now)},
                 {"expandData", {{"chatId", "server_1_1"}, {"bagSplitNum", 20}}}},
                accidOf(i));
        return planCount() - before;
    };
    const int64_t plansForTen = send(10);
    EXPECT_GT(plansForTen, 0);
    now += 60'000;
    // Twenty times as many senders may cause at most four times as many plans. The last envelope
    // can still be opened by a player.
    EXPECT_LE(send(200), 4 * plansForTen);
    EXPECT_EQ(ask("chat_extract", {{"orderId", "order 199 " + std::to_string(now)}})["code"], 0);
}

TEST_F(ManyAccounts, ResidentsAnswerALimitedNumberOfMessages) {
    const auto answersTo = [&](int messages) {
        const int64_t before = server.shared("last plan")["number"].integer();
        for (int i = 0; i < messages; ++i)
            Client(server, accidOf(i), Channel::chat)
                .send(Messages::SendChatMsg,
                      {{"chatId", "server_1_1"}, {"msgId", "1001"}, {"content", Json::list({"大家好"})}});
        return server.shared("last plan")["number"].integer() - before;
    };
    // Few messages are all answered, while 500 get at most 80 answers. After a pause of 60,000 a
    // single message is answered again, so the limit is not a lasting block.
    EXPECT_GE(answersTo(20), 20);
    EXPECT_LE(answersTo(500), 80);
    now += 60'000;
    EXPECT_GE(answersTo(1), 1);
}

TEST_F(ManyAccounts, AResidentAnswersARepeatedMessageOnce) {
    Client giver(server, "100001", Channel::chat);
    const auto planCount = [&] { return server.shared("last plan")["number"].integer(); };
    const int64_t before = planCount();
    for (const char* line : {"送你1朵玫瑰", "送你1朵玫瑰", "送你1朵玫瑰", "晚安"})
        giver.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                           {"msgId", "1001"},
                                           {"content", Json::list({line})},
                                           {"receiveUser", {{"accid", Resident{6}.accid()}}}});
    // The three equal lines count once and the different one counts once, which makes 2.
    EXPECT_EQ(planCount() - before, 2);
}

TEST_F(ManyAccounts, StrangersDontReplaceAResidentsFriends) {
    const std::string resident = Resident{6}.accid();
    ask("userInfo", {}, "friend");
    // One match sets the friend apart from name1000, who has none and must be the one to go.
    account("friend").ensure("history").set("matches", 1);
    // The list starts with 2 entries and is filled up to 1000 with gone2 to gone999, so a new
    // follow needs the place of another.
    Json follows = Json::list({accidOf(0), "friend"});
    while (follows.size() < 1000) follows.push("gone" + std::to_string(follows.size()));
    account(resident).set("follows", follows).ensure("followedAt").set(accidOf(0), 1);
    server.options().veterans = false;
    for (int i = 1; i < 40; ++i) ask("attentionTarget", {{"oid", resident}}, accidOf(i));
    const Json after = account(resident)["follows"];
    EXPECT_EQ(after.size(), 1000u);
    EXPECT_FALSE(after.contains(accidOf(0)));
    EXPECT_FALSE(account(resident)["followedAt"].has(accidOf(0)));
    EXPECT_TRUE(after.contains("friend"));
}

TEST_F(ManyAccounts, NewAccountsDontUseUpGiftCodes) {
    const Json code{{"exchangeCode", "早睡早起"}};
    const int64_t stock = ask("gift_bag_preview", code)["data"]["remain"].integer();
    server.options().veterans = false;
    // There are as many newcomers as gifts in stock, so if they counted, nothing would be left.
    // The last request comes from the default account and does lower the stock by one.
    for (int i = 0; i < stock; ++i) ASSERT_EQ(ask("wx_gift_bag", code, accidOf(i))["code"], 0);
    EXPECT_EQ(ask("gift_bag_preview", code)["data"]["remain"], stock);
    EXPECT_EQ(ask("wx_gift_bag", code)["code"], 0);
    EXPECT_EQ(ask("gift_bag_preview", code)["data"]["remain"], stock - 1);
}

TEST_F(ManyAccounts, StrangersDontPushOutAFriendsMessage) {
    ask("userInfo", {}, "away");
    account("away").set("follows", Json::list({"friend"}));
    const auto write = [&](const std::string& from, const char* text) {
        Client(server, from, Channel::chat)
            .send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                          {"msgId", "1001"},
                                          {"content", Json::list({text})},
                                          {"receiveUser", {{"accid", "away"}}}});
    };
    write("friend", "明天见");
    // The 70 messages come from different accounts, and 50 of them are kept. The friend's message
    // is the oldest and stays in addition.
    for (int i = 0; i < 70; ++i) write(accidOf(i), "加好友吗");
    // Client would throw away the messages delivered at login, which are the ones that count here.
    TestClient away(server, Channel::chat);
    away.logIn("away", "away", Messages::LoginInChat);
    std::map<std::string, int> received;
    for (const auto& [id, body] : away.messages)
        if (id == Messages::GetChatMsg) ++received[body["content"][0].text()];
    EXPECT_EQ(received, (std::map<std::string, int>{{"明天见", 1}, {"加好友吗", 50}}));
}

TEST_F(ManyAccounts, AFriendsComboDoesntPushOutAnothersMessage) {
    ask("userInfo", {}, "away");
    account("away").set("follows", Json::list({"friend", "giver"}));
    Client other(server, "friend", Channel::chat), giver(server, "giver", Channel::chat);
    const auto write = [](Client& from, const std::string& text) {
        from.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                          {"msgId", "1001"},
                                          {"content", Json::list({text})},
                                          {"receiveUser", {{"accid", "away"}}}});
    };
    write(other, "明天见");
    for (int i = 1; i <= 60; ++i) write(giver, "第" + std::to_string(i) + "朵玫瑰");
    TestClient away(server, Channel::chat);
    away.logIn("away", "away", Messages::LoginInChat);
    std::vector<std::string> received;
    for (const auto& [id, body] : away.messages)
        if (id == Messages::GetChatMsg) received.push_back(body["content"][0].text());
    ASSERT_EQ(received.size(), 50u);
    EXPECT_EQ(received.front(), "明天见");
    // One of the 50 places belongs to the other friend, which leaves 49 for the giver: numbers 12
    // to 60.
    EXPECT_EQ(received[1], "第12朵玫瑰");
    EXPECT_EQ(received.back(), "第60朵玫瑰");
}

TEST_F(ManyAccounts, AccountsStaySmall) {
    ask("userInfo");
    account().set("follows", Json::list({"friend"}));
    // The friend comes before the 700 others, so she would be among the first to go if age alone
    // decided.
    ask("spot_guard", {{"_accid", "100001"}}, "friend");
    for (int i = 0; i < 700; ++i) ask("spot_guard", {{"_accid", "100001"}}, accidOf(i));
    EXPECT_LT(account()["guards"].size(), 350u);
    EXPECT_TRUE(account()["guards"].has("friend"));
    EXPECT_TRUE(account()["guards"].has(accidOf(699)));

    Client game(server, "100001");
    const size_t before = account()["redDots"].size();
    // None of these numbers may add an entry, so the record can't grow with made-up ones.
    for (int anchor : {-1, 0, 7, 100300, 100311, 2'000'000'000}) game.send(Messages::RED_DOT_OP, {{"anchor", anchor}});
    EXPECT_EQ(account()["redDots"].size(), before);

    for (int i = 0; i < 1100; ++i) {
        account(accidOf(i));
        ask("attentionTarget", {{"oid", accidOf(i)}});
    }
    EXPECT_EQ(account()["follows"].size(), 1000u);
}

// Two accounts that cooperate can produce any number of mails. The goods in them are never lost.
TEST_F(ManyAccounts, AFullMailboxKeepsAllGoods) {
    createFriends(2);
    ask("apply_establish_relation", {{"otherAccid", accidOf(1)}, {"friendType", 0}}, accidOf(0));
    ask("handle_establish_apply", {{"otherAccid", accidOf(0)}, {"type", 2}}, accidOf(1));
    // The goods from the first round are the measure for the sum at the end, which is why the loop
    // below starts at 1.
    const Json first = account(accidOf(0))["mails"][0]["prop"];
    ASSERT_EQ(first.size(), 1u);
    constexpr int kTimes = 250;
    for (int i = 1; i < kTimes; ++i) {
        ask("apply_establish_relation", {{"otherAccid", accidOf(1)}, {"friendType", 0}}, accidOf(0));
        ask("handle_establish_apply", {{"otherAccid", accidOf(0)}, {"type", 2}}, accidOf(1));
    }
    const Json mails = ask("mail_index", {}, accidOf(0))["data"]["list"];
    EXPECT_EQ(mails.size(), 200u);
    int64_t tokens = 0;
    for (const Json& mail : mails)
        for (const Json& prop : mail["prop"])
            if (prop["id"] == first[0]["id"]) tokens += prop["num"].integer();
    // The mailbox holds 200 mails after 250 rounds, yet the sum must be 250 times the goods of the
    // first round. So the goods of dropped mails have to move into others.
    EXPECT_EQ(tokens, kTimes * first[0]["num"].integer());
}

// A revival is paid for once, however often the game requests it, and the server stores little about it.
TEST_F(ManyAccounts, ManyRevivalsOfAMatchLeaveASmallRecord) {
    account().ensure("wallet").set("diamonds", 1'000'000'000);
    const size_t before = account().dump().size();
    // Returns the price that was paid, so 0 means that the server recognised a repeat.
    const auto revive = [&](const std::string& number) {
        const int64_t diamonds = wallet("diamonds");
        EXPECT_EQ(ask("survive_resurrection", {{"type", 1}, {"number", number}})["code"], 0);
        return diamonds - wallet("diamonds");
    };
    for (int i = 0; i < 100; ++i) {
        EXPECT_GT(revive(std::to_string(i)), 0);
        EXPECT_EQ(revive(std::to_string(i)), 0) << "the answer was lost";
        // The 100 long numbers have more than 500,000 characters together, while the account may
        // grow by less than 3000.
        revive(std::to_string(i) + std::string(5000, 'x'));
    }
    EXPECT_LT(account().dump().size(), before + 3000);
}

TEST_F(ManyAccounts, NoticesToOnePlayerAreLimited) {
    Client receiver(server, "100001");
    const auto noticesReceived = [&](const Json& notice) {
        receiver.messages.clear();
        for (int i = 0; i < 60; ++i) Client(server, accidOf(i)).send(Messages::SendSysMsg, notice);
        return receiver.messages.size();
    };
    // The senders are 60 different accounts, so the limit of 40 has to be counted for the
    // receiver.
    EXPECT_EQ(noticesReceived({{"type", 1}, {"msg", "{}"}}), 40u);
    Json often = Json::list();
    // One notice names the same player 200 times. With 60 senders, 60 messages arrive, so a notice
    // reaches the player once however often it names them.
    for (int i = 0; i < 200; ++i) often.push("100001");
    EXPECT_EQ(noticesReceived({{"type", 2}, {"accid", often}, {"msg", "{}"}}), 60u);
}

// The server must not confuse a number that a game never sends with another one.
TEST_F(ManyAccounts, HugeNumbersDontBypassALimit) {
    const auto isRunning = [&] { return ask("activityzx_exchange2")["code"] == 0; };
    // The exchange is not open at all times, so the clock moves on week by week until it is, for
    // 60 weeks at most.
    for (int week = 0; week < 60 && !isRunning(); ++week) now += 7 * kDay;
    ASSERT_TRUE(isRunning());
    account().ensure("wallet").set("coin", 1'000'000);
    const auto exchange = [&](int64_t id) {
        return ask("activityzx_exchange_get2", {{"exchangeId", id}})["code"] == 0;
    };
    // Uses up the exchanges of number 1. The bound of 1000 ends the loop even if the server sets
    // no limit.
    int exchanged = 0;
    while (exchanged < 1000 && exchange(1)) ++exchanged;
    EXPECT_GT(exchanged, 0);
    // Cut to 32 bits, (1 << 32) + 1 becomes 1, the number that was just used up, INT64_MIN becomes
    // 0 and INT64_MAX becomes -1. The server has to refuse the full numbers.
    for (const int64_t huge : {INT64_MIN, int64_t{INT32_MIN}, (int64_t{1} << 32) + 1, INT64_MAX})
        EXPECT_FALSE(exchange(huge));
}
