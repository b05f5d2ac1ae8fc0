// A name costs nothing. What many of them do, or one without the game's patience, costs the others nothing either.
#include <gmock/gmock.h>

#include <ctime>

#include "native/Messages.h"
#include "server/features/RateLimits.h"
#include "server/Requests.h"
#include "server/Residents.h"
#include "tests/asked_server.h"
#include "tests/visitor.h"

namespace {
struct Crowd : AskedServer {
    static std::string name(int number) { return "name" + std::to_string(1000 + number); }
    // Who follow each other, and can pay.
    void befriend(int names) {
        for (int i = 0; i < names; ++i) {
            ask("userInfo", {}, name(i));
            account(name(i)).ensure("wallet").set("diamonds", 1'000'000).set("gold", 1'000'000);
            Json others = Json::list();
            for (int other = 0; other < names; ++other)
                if (other != i) others.push(name(other));
            account(name(i)).set("follows", others);
        }
    }
    static Json residents(int count) {
        Json ids = Json::list();
        for (int i = 1; i <= count; ++i) ids.push(Resident{i}.accid());
        return ids;
    }
    static Json business(const char* kind, const Json& body) { return {{"biz", kind}, {"body", body.dump()}}; }
};

struct Line : Visitor {
    Line(LocalServer& server, const std::string& accid, Channel channel = Channel::game) : Visitor(server, channel) {
        logIn(accid, accid, channel == Channel::chat ? Messages::LoginInChat : Messages::LoginIn);
        heard.clear();
    }
    Json last() const { return heard.empty() ? Json() : heard.back().second; }
};
}  // namespace

TEST_F(Crowd, WhoAsksEverybodyForARelationWaitsForAnswers) {
    befriend(14);
    int open = 0;
    for (int i = 1; i < 14; ++i)
        open += ask("apply_establish_relation", {{"otherAccid", name(i)}, {"friendType", 0}}, name(0))["code"] == 0;
    EXPECT_EQ(open, 10);
    EXPECT_EQ(ask("relation_request_list", {{"type", 1}}, name(1))["data"]["list"].size(), 1u);
    ASSERT_EQ(ask("handle_establish_apply", {{"otherAccid", name(0)}, {"type", 2}}, name(1))["code"], 0);
    EXPECT_EQ(ask("apply_establish_relation", {{"otherAccid", name(13)}, {"friendType", 0}}, name(0))["code"], 0);
}

// Pairs and questions that an earlier server has kept, all in one record.
TEST_F(Crowd, RelationsOfEarlierVersionsStay) {
    befriend(3);
    server.shared("relations") = {
        {"pairs", Json::list({{{"one", name(0)}, {"other", name(1)}, {"kind", 2}, {"leaving", ""}}})},
        {"requests", Json::list({{{"from", name(2)}, {"to", name(0)}, {"kind", 1}, {"item", 44201}, {"num", 1}}})}};
    for (int one : {0, 1}) {
        const Json mine = ask("my_relationship", {}, name(one))["data"]["list"];
        ASSERT_EQ(mine.size(), 1u) << one;
        EXPECT_EQ(mine[0]["accid"], name(1 - one));
        EXPECT_EQ(mine[0]["friendType"], 2);
    }
    EXPECT_EQ(ask("relation_request_list", {{"type", 1}}, name(0))["data"]["list"][0]["accid"], name(2));
}

TEST_F(Crowd, AFamilyIsFoundedByWhoHasPlayed) {
    Line game(server, "new");
    account("new").set("veteran", false).ensure("wallet").set("diamonds", 10'000);
    const Json family{{"familyName", "新家"}, {"styles", Json::object()}};
    game.send(Messages::FAMILY_CREATE, family);
    EXPECT_EQ(account("new")["familyId"].text(), "");
    account("new").ensure("history").set("matches", 100);
    now += 5 * kDay;
    game.send(Messages::FAMILY_CREATE, family);
    EXPECT_NE(account("new")["familyId"].text(), "");
}

TEST_F(Crowd, OneMessageAsksForSoManyPlayers) {
    constexpr int kAsked = 1000;
    std::string ids;
    for (const Json& id : residents(kAsked)) ids += id.text() + ",";
    for (const char* link : {"get_online_status", "get_user_info"}) {
        const Json data = ask(link, {{"userIds", ids}})["data"];
        EXPECT_EQ(std::max(data["list"].size(), data["userList"].size()), kMaxIds) << link;
    }
    Line game(server, "100001"), chat(server, "100001", Channel::chat);
    game.send(Messages::RAW_BIZ_REQ, business("common_query_user", {{"userIds", residents(kAsked)}}));
    EXPECT_EQ(Json::parse(game.last()["body"].text())["userInfos"].size(), kMaxIds);
    chat.send(Messages::OnlineStatus, residents(kAsked));
    EXPECT_EQ(chat.last().size(), kMaxIds);
    const Json envelopes{{"verifyList", residents(kAsked).dump()}};
    EXPECT_EQ(ask("chat_red_envelopes_status", envelopes)["data"]["list"].size(), kMaxIds);

    account().ensure("wallet").set("diamonds", 10'000);
    game.send(Messages::FAMILY_CREATE, {{"familyName", "大家庭"}, {"styles", Json::object()}});
    game.send(Messages::RAW_BIZ_REQ, business("family_invite", {{"type", 2}, {"userIds", residents(kAsked)}}));
    EXPECT_EQ(account()["family"]["invited"]["who"].size(), 30u);
}

TEST_F(Crowd, EnvelopesComeInThePaceOfTheChat) {
    int sent = 0;
    const auto buy = [&](const std::string& order) {
        const Json wanted{{"chatId", "server_1_1"}, {"bagSplitNum", 3}, {"bagCustomText", "好运"}};
        sent += ask("pay", {{"productId", 1501}, {"orderId", order}, {"expandData", wanted}})["code"] == 0;
    };
    for (int i = 0; i < 50; ++i) buy("order " + std::to_string(i));
    EXPECT_EQ(sent, 4);
    EXPECT_EQ(account()["recharge"]["bought"]["1501"], 4);  // the others were not paid
    now += 10'000;
    buy("later");
    EXPECT_EQ(sent, 5);
}

TEST_F(Crowd, VeryManyNamesCostWhoComesNextNoTime) {
    const auto took = [&](const std::string& word) {
        const std::clock_t start = std::clock();
        for (int i = 0; i < 10'000; ++i) EXPECT_TRUE(withinRateLimit(server, word + std::to_string(i), 1, 60'000));
        return std::clock() - start;
    };
    const auto first = took("first ");
    EXPECT_LT(took("later "), 10 * first);
    EXPECT_FALSE(withinRateLimit(server, "first 7", 1, 60'000));
}

// Residents go for some of very many, however many names send them. Players can take all.
TEST_F(Crowd, EnvelopesOfVeryManyNamesKeepResidentsNoBusier) {
    const auto plans = [&] { return server.shared("last plan")["number"].integer(); };
    const auto send = [&](int names) {
        const int64_t before = plans();
        for (int i = 0; i < names; ++i)
            ask("pay",
                {{"productId", 1501},
                 {"orderId", "order " + std::to_string(i) + " " + std::to_string(now)},
                 {"expandData", {{"chatId", "server_1_1"}, {"bagSplitNum", 20}}}},
                name(i));
        return plans() - before;
    };
    const int64_t ofTen = send(10);
    EXPECT_GT(ofTen, 0);
    now += 60'000;
    EXPECT_LE(send(200), 4 * ofTen);
    EXPECT_EQ(ask("chat_extract", {{"orderId", "order 199 " + std::to_string(now)}})["code"], 0);
}

TEST_F(Crowd, ResidentsDoNotAnswerEachOfVeryManyLines) {
    const auto answers = [&](int lines) {
        const int64_t before = server.shared("last plan")["number"].integer();
        for (int i = 0; i < lines; ++i)
            Line(server, name(i), Channel::chat)
                .send(Messages::SendChatMsg,
                      {{"chatId", "server_1_1"}, {"msgId", "1001"}, {"content", Json::list({"大家好"})}});
        return server.shared("last plan")["number"].integer() - before;
    };
    EXPECT_GE(answers(20), 20);
    EXPECT_LE(answers(500), 80);
    now += 60'000;
    EXPECT_GE(answers(1), 1);
}

TEST_F(Crowd, AResidentThanksForAComboOnce) {
    Line giver(server, "100001", Channel::chat);
    const auto plans = [&] { return server.shared("last plan")["number"].integer(); };
    const int64_t before = plans();
    for (const char* line : {"送你1朵玫瑰", "送你1朵玫瑰", "送你1朵玫瑰", "晚安"})
        giver.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                           {"msgId", "1001"},
                                           {"content", Json::list({line})},
                                           {"receiveUser", {{"accid", Resident{6}.accid()}}}});
    EXPECT_EQ(plans() - before, 2);
}

TEST_F(Crowd, StrangersTakeNobodysFriendAmongTheResidents) {
    const std::string resident = Resident{6}.accid();
    ask("userInfo", {}, "friend");
    account("friend").ensure("history").set("matches", 1);
    Json follows = Json::list({name(0), "friend"});
    while (follows.size() < 1000) follows.push("gone" + std::to_string(follows.size()));
    account(resident).set("follows", follows).ensure("followedAt").set(name(0), 1);
    server.options().veterans = false;
    for (int i = 1; i < 40; ++i) ask("attentionTarget", {{"oid", resident}}, name(i));
    const Json after = account(resident)["follows"];
    EXPECT_EQ(after.size(), 1000u);
    EXPECT_FALSE(after.contains(name(0)));
    EXPECT_FALSE(account(resident)["followedAt"].has(name(0)));
    EXPECT_TRUE(after.contains("friend"));
}

TEST_F(Crowd, NamesThatHaveJustComeTakeNobodysGiftCode) {
    const Json code{{"exchangeCode", "早睡早起"}};
    const int64_t stock = ask("gift_bag_preview", code)["data"]["remain"].integer();
    server.options().veterans = false;
    for (int i = 0; i < stock; ++i) ASSERT_EQ(ask("wx_gift_bag", code, name(i))["code"], 0);
    EXPECT_EQ(ask("gift_bag_preview", code)["data"]["remain"], stock);
    EXPECT_EQ(ask("wx_gift_bag", code)["code"], 0);
    EXPECT_EQ(ask("gift_bag_preview", code)["data"]["remain"], stock - 1);
}

TEST_F(Crowd, StrangersPushOutNoWordOfAFriend) {
    ask("userInfo", {}, "away");
    account("away").set("follows", Json::list({"friend"}));
    const auto write = [&](const std::string& from, const char* text) {
        Line(server, from, Channel::chat)
            .send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                          {"msgId", "1001"},
                                          {"content", Json::list({text})},
                                          {"receiveUser", {{"accid", "away"}}}});
    };
    write("friend", "明天见");
    for (int i = 0; i < 70; ++i) write(name(i), "加好友吗");
    Visitor away(server, Channel::chat);
    away.logIn("away", "away", Messages::LoginInChat);
    std::map<std::string, int> heard;
    for (const auto& [id, body] : away.heard)
        if (id == Messages::GetChatMsg) ++heard[body["content"][0].text()];
    EXPECT_EQ(heard, (std::map<std::string, int>{{"明天见", 1}, {"加好友吗", 50}}));
}

TEST_F(Crowd, AFriendsComboPushesOutNoWordOfAnother) {
    ask("userInfo", {}, "away");
    account("away").set("follows", Json::list({"friend", "giver"}));
    Line other(server, "friend", Channel::chat), giver(server, "giver", Channel::chat);
    const auto write = [](Line& from, const std::string& text) {
        from.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                          {"msgId", "1001"},
                                          {"content", Json::list({text})},
                                          {"receiveUser", {{"accid", "away"}}}});
    };
    write(other, "明天见");
    for (int i = 1; i <= 60; ++i) write(giver, "第" + std::to_string(i) + "朵玫瑰");
    Visitor away(server, Channel::chat);
    away.logIn("away", "away", Messages::LoginInChat);
    std::vector<std::string> heard;
    for (const auto& [id, body] : away.heard)
        if (id == Messages::GetChatMsg) heard.push_back(body["content"][0].text());
    ASSERT_EQ(heard.size(), 50u);
    EXPECT_EQ(heard.front(), "明天见");
    EXPECT_EQ(heard[1], "第12朵玫瑰");
    EXPECT_EQ(heard.back(), "第60朵玫瑰");
}

TEST_F(Crowd, WhatIsReadAtEachCallStaysSmall) {
    ask("userInfo");
    account().set("follows", Json::list({"friend"}));
    ask("spot_guard", {{"_accid", "100001"}}, "friend");
    for (int i = 0; i < 700; ++i) ask("spot_guard", {{"_accid", "100001"}}, name(i));
    EXPECT_LT(account()["guards"].size(), 350u);
    EXPECT_TRUE(account()["guards"].has("friend"));
    EXPECT_TRUE(account()["guards"].has(name(699)));

    Line game(server, "100001");
    const size_t before = account()["redDots"].size();
    for (int anchor : {-1, 0, 7, 100300, 100311, 2'000'000'000}) game.send(Messages::RED_DOT_OP, {{"anchor", anchor}});
    EXPECT_EQ(account()["redDots"].size(), before);

    for (int i = 0; i < 1100; ++i) {
        account(name(i));
        ask("attentionTarget", {{"oid", name(i)}});
    }
    EXPECT_EQ(account()["follows"].size(), 1000u);
}

// Two names that work together write letters for ever. What is in them stays.
TEST_F(Crowd, ALetterBoxIsNeverLargerThanSoMany) {
    befriend(2);
    ask("apply_establish_relation", {{"otherAccid", name(1)}, {"friendType", 0}}, name(0));
    ask("handle_establish_apply", {{"otherAccid", name(0)}, {"type", 2}}, name(1));
    const Json first = account(name(0))["mails"][0]["prop"];
    ASSERT_EQ(first.size(), 1u);
    constexpr int kTimes = 250;
    for (int i = 1; i < kTimes; ++i) {
        ask("apply_establish_relation", {{"otherAccid", name(1)}, {"friendType", 0}}, name(0));
        ask("handle_establish_apply", {{"otherAccid", name(0)}, {"type", 2}}, name(1));
    }
    const Json letters = ask("mail_index", {}, name(0))["data"]["list"];
    EXPECT_EQ(letters.size(), 200u);
    int64_t tokens = 0;
    for (const Json& one : letters)
        for (const Json& prop : one["prop"])
            if (prop["id"] == first[0]["id"]) tokens += prop["num"].integer();
    EXPECT_EQ(tokens, kTimes * first[0]["num"].integer());
}

// Each revival is paid once however often it is asked for, and leaves next to nothing behind.
TEST_F(Crowd, ManyRevivalsOfAMatchLeaveASmallRecord) {
    account().ensure("wallet").set("diamonds", 1'000'000'000);
    const size_t before = account().dump().size();
    const auto revive = [&](const std::string& number) {
        const int64_t had = wallet("diamonds");
        EXPECT_EQ(ask("survive_resurrection", {{"type", 1}, {"number", number}})["code"], 0);
        return had - wallet("diamonds");
    };
    for (int i = 0; i < 100; ++i) {
        EXPECT_GT(revive(std::to_string(i)), 0);
        EXPECT_EQ(revive(std::to_string(i)), 0) << "the answer was lost";
        revive(std::to_string(i) + std::string(5000, 'x'));
    }
    EXPECT_LT(account().dump().size(), before + 3000);
}

TEST_F(Crowd, NoticesOfVeryManyNamesFillNobodysConnection) {
    Line victim(server, "100001");
    const auto hears = [&](const Json& notice) {
        victim.heard.clear();
        for (int i = 0; i < 60; ++i) Line(server, name(i)).send(Messages::SendSysMsg, notice);
        return victim.heard.size();
    };
    EXPECT_EQ(hears({{"type", 1}, {"msg", "{}"}}), 40u);
    Json often = Json::list();
    for (int i = 0; i < 200; ++i) often.push("100001");
    EXPECT_EQ(hears({{"type", 2}, {"accid", often}, {"msg", "{}"}}), 60u);
}

// A number that a game never sends must not stand for another one.
TEST_F(Crowd, ALimitHoldsHoweverItsNumberIsWritten) {
    const auto isOn = [&] { return ask("activityzx_exchange2")["code"] == 0; };
    for (int week = 0; week < 60 && !isOn(); ++week) now += 7 * kDay;
    ASSERT_TRUE(isOn());
    account().ensure("wallet").set("coin", 1'000'000);
    const auto swap = [&](int64_t id) { return ask("activityzx_exchange_get2", {{"exchangeId", id}})["code"] == 0; };
    int swapped = 0;
    while (swapped < 1000 && swap(1)) ++swapped;
    EXPECT_GT(swapped, 0);
    for (const int64_t far : {INT64_MIN, int64_t{INT32_MIN}, (int64_t{1} << 32) + 1, INT64_MAX})
        EXPECT_FALSE(swap(far));
}
