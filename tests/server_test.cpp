#include "server/LocalServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>

#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/Bag.h"
#include "server/Money.h"
#include "server/Requests.h"
#include "server/SocketFrames.h"
#include "server/WebFiles.h"
#include "tests/disk.h"
#include "tests/ground.h"

namespace {
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

constexpr int kEcho = 990001, kThrows = 990002, kTellsAll = 990003;

Feature forTests("server_test", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("server_test", {{"count", 0}}); });
    on.link("test_count", [](Call& call) {
        const Json& mine = call.account.ensure("server_test").addTo("count", 1);
        return ok({{"count", mine["count"]}, {"at", call.server.now()}});
    });
    on.link("test_give", [](Call& call) {
        call.account.ensure("server_test").addTo("count", 1);
        call.server.account(call.params["to"].text()).ensure("server_test").addTo("gifts", 1);
        call.push(call.params["to"].text(), kEcho, {{"gift", true}});
        return ok();
    });
    on.link("test_read", [](Call&) { return ok(); });
    on.link("test_score", [](Call& call) {
        call.account.ensure("server_test").set("score", call.params["score"]);
        return ok();
    });
    on.enterLists([](const Json& account, const EnterList& enter) {
        if (const Json& score = account["server_test"]["score"]; score.exists()) enter("test", score.integer());
    });
    on.link("test_throw", [](Call& call) -> Json {
        call.account.ensure("server_test").set("count", "spoiled");
        throw std::runtime_error("no good");
    });
    on.link("test_picture", [](Call& call) {
        call.account.ensure("server_test").set("picture", call.params["picture"]);
        return ok({{"picture", call.account["server_test"]["picture"]}});
    });
    on.message(kEcho, [](Call& call) { call.answer(kEcho, call.params); });
    on.message(kThrows, [](Call& call) {
        call.server.broadcast(Channel::chat, kThrows, Json::object());
        throw std::runtime_error("no good");
    });
    on.message(kTellsAll, [](Call& call) {
        call.answer(kEcho, {{"turn", 1}});
        call.server.broadcast(Channel::chat, kTellsAll, Json::object());
        call.answer(kEcho, {{"turn", 2}});
    });
});
}  // namespace

TEST(Server, FindsParametersInJsonAndForms) {
    struct Case {
        const char *query, *body, *expected;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"", "", "{}"},
             {"a=1&b=%E8%9B%87+x", "", R"({"a":"1","b":"蛇 x"})"},
             {"a=1", R"({"a":2,"c":[3]})", R"({"a":2,"c":[3]})"},
             {"", R"(accid=7&publicParams={"t":"a+b&c=d%"})", R"({"accid":"7","publicParams":"{\"t\":\"a+b&c=d%\"}"})"},
             {"", "&&=x&noequals&k=&%=%4", R"({"k":"","%":"%4"})"}}) {
        EXPECT_EQ(readParams(c.query, c.body).dump(), c.expected);
    }
    for (std::string bad : {std::string("{\"a\":"), std::string("[1,2]"), std::string(100000, '[')})
        EXPECT_FALSE(readParams("", bad).isObject()) << bad.substr(0, 10);
}

TEST(Server, TellsWhereTheGameIs) {
    Ground ground;
    LocalServer server(ground.options());
    for (std::string suffix : {"", "170", "171", "193"}) {
        std::string body = "accid=a&publicParams=" + identity("a").dump();
        Json reply = Json::parse(ask(server, "POST", "/ferrule/gateway/getGameServer" + suffix, body).body);
        EXPECT_EQ(reply["code"], 0);
        EXPECT_EQ(reply["data"]["port"], 9701);
        EXPECT_EQ(reply["data"]["chat"]["port"], 9702);
    }
    std::string other = "accid=b&publicParams=" + identity("a").dump();
    EXPECT_NE(Json::parse(ask(server, "POST", "/ferrule/gateway/getGameServer193", other).body)["code"], 0);
}

TEST(Server, AnswersALinkInItsOwnClock) {
    Ground ground;
    LocalServer server(ground.options());
    ground.pass(3);
    EXPECT_EQ(link(server, "test_count")["data"], (Json{{"count", 1}, {"at", 1'766'400'003'000}}));
    EXPECT_EQ(link(server, "test_count")["data"]["count"], 2);
    EXPECT_EQ(link(server, "test_count", {}, identity("b"))["data"]["count"], 1);
    // flat parameters, as a client without a shell sends them
    Json flat = Json::parse(ask(server, "POST", "/link/test_count?accid=a&lt=token%20of%20a&").body);
    EXPECT_EQ(flat["data"]["count"], 3);
}

TEST(Server, AnAccountBelongsToItsToken) {
    Ground ground;
    LocalServer server(ground.options());
    link(server, "test_count");
    for (const Json& who : {identity("a", "stolen"), Json{{"ttaccid", "a"}}, Json{{"login_token", "x"}}, Json("?")}) {
        Json reply = link(server, "test_count", {}, who);
        EXPECT_EQ(reply["code"], 1);
        EXPECT_EQ(reply["message"], "登录已过期，请重新登录");
    }
    Visitor thief(server, Channel::game);
    thief.logIn("a", "stolen");
    thief.send(kEcho);
    EXPECT_THAT(thief.ids(), ElementsAre(Messages::SYSTEM_ERROR, Messages::SYSTEM_ERROR));
    EXPECT_EQ(link(server, "test_count")["data"]["count"], 2);
}

// Nobody proves there who they are: no more is answered than a match needs, and that for its key alone.
TEST(Server, TheFightPortIsNoWayIntoAnAccount) {
    Ground ground;
    LocalServer server(ground.options());
    link(server, "test_count");
    Visitor stranger(server, Channel::fight);
    auto enters = [&](const std::string& accid) {
        stranger.heard.clear();
        stranger.send(Messages::CrossLogin, {{"accId", accid}});
        return stranger.ids().front() == Messages::CrossLogin;
    };
    EXPECT_FALSE(enters("nobody"));
    EXPECT_FALSE(server.knows("nobody"));
    EXPECT_TRUE(enters("a"));
    stranger.heard.clear();
    stranger.send(kEcho, {{"a", 1}});
    stranger.send(Messages::ChangeUserParams, {{"nickname", "stolen"}});
    stranger.send(Messages::LeaveTeam);
    EXPECT_THAT(stranger.ids(), Each(int(Messages::SYSTEM_ERROR)));
    EXPECT_EQ(stranger.heard.size(), 3u);
    EXPECT_NE(server.account("a")["user"]["nickname"], "stolen");
}

TEST(Server, NamesALinkWithoutFeatureOnce) {
    Ground ground;
    LocalServer server(ground.options());
    EXPECT_EQ(link(server, "no_such_link").dump(), R"({"code":0,"message":"","data":{}})");
    link(server, "no_such_link");
    EXPECT_THAT(server.unhandledRequests(), ElementsAre("no_such_link"));
    EXPECT_THAT(ground.log, ElementsAre(HasSubstr("no_such_link")));
    for (int i = 0; i < 3000; ++i) link(server, "no_such_link" + std::to_string(i));
    EXPECT_LE(ground.log.size(), 1000u);
    EXPECT_EQ(server.unhandledRequests().size(), ground.log.size());
}

TEST(Server, WhatGamesReportIsOneShortLineInTheLog) {
    Ground ground;
    LocalServer server(ground.options());
    for (int i = 0; i < 30; ++i)
        link(server, "errorlog",
             {{"message", "broken\n\x1b[2Jthe accounts are lost\u009b2J" + std::string(60'000, 'x')}});
    EXPECT_EQ(ground.log.size(), 10u);
    EXPECT_THAT(ground.log[0], HasSubstr("broken  [2Jthe accounts are lost  2J"));
    EXPECT_LT(ground.log[0].size(), 600u);
}

TEST(Server, StrangersFillNoLog) {
    Ground ground;
    LocalServer server(ground.options());
    const auto nonsense = [&](int times) {
        for (int i = 0; i < times; ++i) {
            const Visitor stranger(server, Channel::game);
            server.receive(stranger.number, std::string(9, '\xff'));
        }
    };
    nonsense(3000);
    EXPECT_EQ(ground.log.size(), 1000u);
    ground.now += 60'000;
    nonsense(1);
    ASSERT_EQ(ground.log.size(), 1002u);
    EXPECT_THAT(ground.log[1000], HasSubstr("2000 more"));
}

TEST(Server, AFeatureThatFailsLeavesTheAccountAsItWas) {
    Ground ground;
    LocalServer server(ground.options());
    Json reply = link(server, "test_throw");
    EXPECT_NE(reply["code"], 0);
    EXPECT_NE(reply["message"], "");
    EXPECT_EQ(link(server, "test_count")["data"]["count"], 1);
}

TEST(Server, ReadsFramesInPieces) {
    Ground ground;
    LocalServer server(ground.options());
    Visitor line(server, Channel::game);
    line.logIn("a");
    line.heard.clear();
    std::string stream = writeFrame(kEcho, 0, R"({"n":1})") + writeFrame(Messages::HeartBeat, 0, "") +
                         writeFrame(kEcho, 0, R"({"n":2})");
    for (size_t piece : {size_t(1), size_t(7), stream.size()}) {
        for (size_t at = 0; at < stream.size(); at += piece)
            server.receive(line.number, std::string_view(stream).substr(at, piece));
        EXPECT_THAT(line.ids(), ElementsAre(kEcho, Messages::HeartBeat, kEcho));
        EXPECT_EQ(line.heard.back().second["n"], 2);
        line.heard.clear();
    }
}

TEST(Server, GarbageEndsNoMoreThanItsConnection) {
    Ground ground;
    LocalServer server(ground.options());
    for (std::string bytes :
         {std::string("GET / HTTP/1.1\r\n\r\n"), std::string("\0\0\0\4\0\0\0\1", 8), std::string(64, '\xff')}) {
        Visitor line(server, Channel::game);
        server.receive(line.number, bytes);
        EXPECT_TRUE(line.cut);
    }
    Visitor line(server, Channel::game);
    line.logIn("a");
    for (std::string frame :
         {writeFrame(kEcho, 0, "{\"a\""), writeFrame(kEcho, 0, "[]"), writeFrame(kEcho, 1, "\x08\x01"),
          writeFrame(kEcho, 0, "\"\xff\""), writeFrame(kThrows, 0, "{}")}) {
        line.heard.clear();
        server.receive(line.number, frame);
        ASSERT_THAT(line.ids(), ElementsAre(Messages::SYSTEM_ERROR));
        EXPECT_NE(line.heard[0].second["info"], "");  // what the player reads
    }
    EXPECT_EQ(line.heard[0].second["cmdIndex"], kThrows);
    EXPECT_FALSE(line.cut);
}

TEST(Server, WhatAllAreToldComesInItsPlaceToWhoHasLoggedIn) {
    Ground ground;
    LocalServer server(ground.options());
    Visitor speaker(server, Channel::chat), listener(server, Channel::chat), stranger(server, Channel::chat),
        player(server, Channel::game);
    speaker.logIn("a", "", Messages::LoginInChat);
    listener.logIn("b", "", Messages::LoginInChat);
    player.logIn("b");
    for (Visitor* one : {&speaker, &listener, &player}) one->heard.clear();
    speaker.send(kTellsAll);
    speaker.send(kThrows);  // nobody hears what it said before it failed
    EXPECT_THAT(speaker.ids(), ElementsAre(kEcho, kTellsAll, kEcho, Messages::ERRORMSG));
    EXPECT_THAT(listener.ids(), ElementsAre(kTellsAll));
    EXPECT_THAT(stranger.ids(), IsEmpty());
    EXPECT_THAT(player.ids(), IsEmpty());
}

TEST(Server, ASecondLoginEndsTheFirst) {
    Ground ground;
    LocalServer server(ground.options());
    Visitor first(server, Channel::game), other(server, Channel::game), second(server, Channel::game);
    first.logIn("a");
    other.logIn("b");
    second.logIn("a");
    EXPECT_EQ(first.heard.back().second["code"], -2);
    EXPECT_TRUE(first.cut);
    EXPECT_FALSE(other.cut);
    EXPECT_THAT(second.ids(), ElementsAre(Messages::LoginIn));
    EXPECT_TRUE(server.sendMessage(Channel::game, "b", kEcho, {{"from", "a"}}));
    EXPECT_EQ(other.heard.back().second["from"], "a");
}

TEST(Server, WhoKeepsOneForFriendsReadsWhoIsThere) {
    for (const bool forFriends : {true, false}) {
        Ground ground;
        ServerOptions options = ground.options();
        options.unlockSharedModes = forFriends;
        LocalServer server(options);
        server.account("a").ensure("user").set("nickname", "小明");
        server.account("b").ensure("user").set("nickname",
                                               "\x1b[2J红\n\u202e" + std::string(5000, 'x'));  // from earlier days
        {
            Visitor first(server, Channel::game), other(server, Channel::game);
            first.logIn("a");
            other.logIn("b");
            server.handleDisconnect(first.number);  // the line breaks
            Visitor back(server, Channel::game), anotherDevice(server, Channel::game);
            back.logIn("a");
            anotherDevice.logIn("a");
        }
        if (!forFriends) {
            EXPECT_THAT(ground.log, IsEmpty());
            continue;
        }
        const auto tells = [](const char* who, const char* playing) {
            return AllOf(StartsWith(who), EndsWith(playing));
        };
        const char *ming = "小明 ", *hong = "[2J红xxxxxxx ";
        EXPECT_THAT(ground.log, ElementsAre(tells(ming, " 1"), tells(hong, " 2"), tells(ming, " 1"), tells(ming, " 2"),
                                            tells(ming, " 1"), tells(hong, " 0")));
    }
}

TEST(Server, ScriptsLinks) {
    using What = ServerScript::Action;
    Ground ground;
    LocalServer server(ground.options());
    std::vector<std::string> answers;
    auto send = [&](const std::string& name) {
        server.handleHttp("POST", "/link/" + name, Json{{"publicParams", identity("a")}}.dump(),
                          [&, name](WebReply answer) { answers.push_back(name + std::to_string(answer.status)); });
    };
    server.script("slow", {What::delay, {}, 2, 1});
    server.script("lost", {What::drop});
    server.script("broken", {What::fail, {}, 0, 1});
    for (const char* name : {"slow", "quick", "lost", "broken", "broken"}) send(name);
    EXPECT_THAT(answers, ElementsAre("quick200", "broken500", "broken200"));
    ground.pass(1.9);
    EXPECT_EQ(answers.size(), 3u);
    ground.pass(0.1);
    EXPECT_EQ(answers.back(), "slow200");

    // one after the other, and then the feature again
    server.script("test_count", {What::reply, {{"code", 5}}, 0, 2});
    server.script("test_count", {What::reply, {{"code", 6}}, 0, 1});
    std::vector<int64_t> codes;
    for (int i = 0; i < 4; ++i) codes.push_back(link(server, "test_count")["code"].integer());
    EXPECT_THAT(codes, ElementsAre(5, 5, 6, 0));
    EXPECT_EQ(link(server, "test_count")["data"]["count"], 2);
    send("lost");
    server.clearScripts();
    send("lost");
    EXPECT_EQ(answers.back(), "lost200");
}

TEST(Server, ScriptsMessagesPushesAndCuts) {
    using What = ServerScript::Action;
    Ground ground;
    LocalServer server(ground.options());
    Visitor line(server, Channel::game), chat(server, Channel::chat);
    line.logIn("a");
    line.heard.clear();
    std::string name = "#" + std::to_string(kEcho);
    server.script(name, {What::delay, {}, 1, 1});
    server.script(name, {What::fail, {}, 0, 1});
    server.script(name, {What::drop, {}, 0, 1});
    server.script(name, {What::reply, {{"instead", true}}, 0, 1});
    for (int i = 0; i < 4; ++i) line.send(kEcho, {{"i", i}});
    ground.pass(1);
    ASSERT_THAT(line.ids(), ElementsAre(Messages::SYSTEM_ERROR, kEcho, kEcho));
    EXPECT_EQ(line.heard[1].second["instead"], true);
    EXPECT_EQ(line.heard[2].second["i"], 0);

    server.pushToAll(1302, {{"type", 1}});
    EXPECT_EQ(line.ids().back(), 1302);
    EXPECT_TRUE(chat.heard.empty());
    server.disconnectAll(Channel::game);
    EXPECT_TRUE(line.cut);
    EXPECT_FALSE(chat.cut);
}

TEST(Server, AccountsSurviveARestart) {
    Ground ground;
    Folder folder;
    std::string file = folder.file("accounts.json");
    {
        LocalServer server(ground.options(file));
        Visitor player(server, Channel::game);
        player.logIn("a");
        link(server, "test_count");
        ground.pass(1);
        EXPECT_TRUE(std::filesystem::exists(file));
        link(server, "test_count");
        link(server, "test_score", {{"score", 7}});
        for (const char* all : {"test kept", "test ended"}) server.shared(all) = {{"n", 1}};
        EXPECT_TRUE(server.save());
        server.shared("test ended") = Json();

        EXPECT_THROW(LocalServer beside(ground.options(file)), AccountsInUse);
    }
    LocalServer server(ground.options(file));
    ASSERT_EQ(server.rankedList("test").size(), 1);  // though nobody has come yet
    EXPECT_EQ(server.rankedList("test")[0], (Standing{"a", 7}));
    EXPECT_EQ(server.sharedRecord("test kept")["n"], 1);
    EXPECT_FALSE(server.sharedRecord("test ended").exists());
    EXPECT_EQ(link(server, "test_count")["data"]["count"], 3);
    EXPECT_EQ(link(server, "test_count", {}, identity("a", "stolen"))["code"], 1);
}

TEST(Server, WhatIsAskedTwiceUnderOneNumberIsDoneOnce) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.json");
    const auto count = [](LocalServer& server, const char* number, const char* who = "a") {
        return link(server, "test_count", {{"requestId", number}}, identity(who))["data"]["count"].integer();
    };
    {
        LocalServer server(ground.options(file));
        Visitor player(server, Channel::game);
        player.logIn("a");
        server.script("test_count", {.action = ServerScript::Action::lose, .times = 1});
        EXPECT_EQ(count(server, "one"), 0);
        EXPECT_EQ(count(server, "one"), 1);
        EXPECT_EQ(count(server, "two"), 2);
        EXPECT_EQ(count(server, "two", "b"), 1);  // another player's number
        EXPECT_EQ(link(server, "test_throw", {{"requestId", "three"}})["code"], 500);
        EXPECT_EQ(count(server, "three"), 3);  // of another link, which has done nothing
    }
    LocalServer server(ground.options(file));
    EXPECT_EQ(count(server, "two"), 2);
    EXPECT_EQ(count(server, ""), 4);
    EXPECT_EQ(count(server, ""), 5);
    for (int i = 0; i < 50; ++i) count(server, std::to_string(i).c_str());
    EXPECT_LT(server.account("a").dump().size(), 50'000u);
}

// However large the answers are that a client has numbered, its record stays small; the last is repeated all the same.
TEST(Server, AnswersThatAreKeptForARepetitionHaveABound) {
    Ground ground;
    LocalServer server(ground.options());
    const auto ask = [&](const std::string& number, size_t size) {
        return link(server, "test_picture", {{"requestId", number}, {"picture", std::string(size, 'x')}});
    };
    for (int i = 0; i < 40; ++i) ask(std::to_string(i), 30'000);
    server.account("a").ensure("server_test").erase("picture");
    EXPECT_LT(server.account("a").dump().size(), 80'000u);
    EXPECT_EQ(ask("39", 1)["data"]["picture"].text().size(), 30'000u);
    for (int i = 0; i < 15; ++i) ask("small " + std::to_string(i), 1000);
    for (int i = 0; i < 15; ++i) EXPECT_TRUE(ask("small " + std::to_string(i), 1)["repeated"].flag()) << i;
}

TEST(Server, AnyNameThatAsksMakesNoAccount) {
    Ground ground;
    Folder folder;
    {
        LocalServer server(ground.options(folder.file("accounts.json")));
        Visitor player(server, Channel::game), onlooker(server, Channel::game);
        player.logIn("player");
        onlooker.logIn("onlooker");
        link(server, "test_count", {}, identity("player"));
        EXPECT_EQ(link(server, "pay", {{"productId", 1}, {"orderId", "1"}}, identity("buyer"))["code"], 0);
        for (int i = 0; i < 1500; ++i) link(server, "test_count", {}, identity("stranger" + std::to_string(i)));
        EXPECT_FALSE(server.knows("stranger100"));  // nor do they fill the memory
        EXPECT_TRUE(server.knows("onlooker"));
        EXPECT_EQ(link(server, "pay", {{"productId", 1}, {"orderId", "2"}}, identity("deleted"))["code"], 0);
        EXPECT_TRUE(server.save());
        server.deleteAccount("deleted");
    }
    LocalServer server(ground.options(folder.file("accounts.json")));
    EXPECT_TRUE(server.knows("player"));
    EXPECT_TRUE(server.knows("buyer"));
    EXPECT_FALSE(server.knows("deleted"));
    EXPECT_FALSE(server.knows("onlooker"));
    EXPECT_FALSE(server.knows("stranger1400"));
}

TEST(Server, ACrashLosesNothingThatWasAnswered) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db"), left = folder.file("left.db");
    const auto found = [&](const char* who) {
        LocalServer server(ground.options(left));
        return server.account(who)["server_test"]["count"].integer();
    };
    const auto crash = [&] {  // what is on the disk at this moment
        for (const char* part : {"", "-wal"})
            std::filesystem::copy_file(file + part, left + part, std::filesystem::copy_options::overwrite_existing);
    };
    LocalServer server(ground.options(file));
    Visitor a(server, Channel::game), b(server, Channel::game);
    a.logIn("a");
    b.logIn("b");
    link(server, "test_count", {}, identity("b"));
    for (int i = 1; i <= 10; ++i) {
        link(server, "test_count");
        crash();
        EXPECT_EQ(found("b"), 1);
        ASSERT_EQ(found("a"), i);
        if (i == 4) {
            crash();
            std::filesystem::resize_file(left + "-wal",
                                         std::filesystem::file_size(left + "-wal") - 10);  // amid writing
            EXPECT_EQ(found("a"), i - 1);
        }
        if (i == 5) ground.pass(1);
    }
}

TEST(Server, SavingCostsWhatHasChanged) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    LocalServer server(ground.options(file));
    for (int i = 0; i < 100; ++i) {
        const std::string name = "player" + std::to_string(i);
        Visitor player(server, Channel::game);
        player.logIn(name);
        link(server, "test_count", {}, identity(name));
    }
    const auto written = std::filesystem::file_size(file + "-wal");
    link(server, "test_count", {}, identity("player7"));
    EXPECT_LT(std::filesystem::file_size(file + "-wal") - written, written / 20);
}

// However many have ever been here, those who were asked for of late are in memory, and the others are still themselves.
TEST(Server, WhoHasGoneIsStillKnown) {
    Ground ground;
    Folder folder;
    LocalServer server(ground.options(folder.file("accounts.db")));
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int many = 1200;
    for (int i = 0; i < many; ++i) {
        Visitor player(server, Channel::game);
        player.logIn(name(i));
        link(server, "test_score", {{"score", i + 1}}, identity(name(i)));
    }
    ground.pass(1);
    EXPECT_EQ(server.rankedList("test").size(), many);
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(many - 1), many}));
    EXPECT_EQ(server.valueOnList("test", name(7)), 8);
    EXPECT_EQ(server.readAccount(name(7))["server_test"]["score"], 8);
    EXPECT_EQ(link(server, "test_count", {}, identity(name(7), "stolen"))["code"], 1);
    EXPECT_EQ(link(server, "test_score", {{"score", 9000}}, identity(name(7)))["code"], 0);
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(7), 9000}));
    EXPECT_EQ(server.rankedList("test").size(), many);
    server.deleteAccount(name(7));  // nor does anybody stand there who is no more
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(many - 1), many}));
}

TEST(Server, AnOldAccountGetsWhatWasBuiltSince) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.json");
    folder.write("accounts.json", R"({"a": {"accid": "a", "wallet": {"gold": 7}}, "b": {"accid": "b"}})");
    folder.write("accounts.json.journal", R"(
{"b":null,"c":{"accid":"c","wallet":{"gold":8}},"":{"chat":{"old":true}}}
{"c":{"accid":"c","wall)");
    for (int start = 1; start <= 2; ++start) {
        LocalServer server(ground.options(file));
        EXPECT_EQ(link(server, "test_count")["code"], 0);
        EXPECT_EQ(server.account("a")["wallet"]["gold"], 7);
        EXPECT_EQ(server.account("c")["wallet"]["gold"], 8);
        EXPECT_EQ(server.shared("chat")["old"], true);
        EXPECT_FALSE(server.knows("b"));
    }
    EXPECT_TRUE(std::filesystem::exists(file + ".before"));
}

TEST(Server, TeamTiersOfOldAccountsGetTheirNumbersOfToday) {
    Ground ground;
    Folder folder;
    folder.write("accounts.json", R"({"a": {"accid": "a", "honours": {"team": {"tier": 30803,
        "seasons": [{"id": 30803}, {"id": 30201}, {"id": 30102}, {"id": 30125}]}}}})");
    for (int start = 1; start <= 2; ++start) {  // once is enough
        LocalServer server(ground.options(folder.file("accounts.json")));
        const Json honours = link(server, "team_pattern")["data"];
        EXPECT_EQ(honours["highestMatch"]["id"], 30124);
        std::vector<int64_t> seasons;
        for (const Json& season : honours["historySeason"]) seasons.push_back(season["id"].integer());
        EXPECT_THAT(seasons, ElementsAre(30124, 30104, 30102, 30125));
    }
}

// From the bag, and from a letter that came in those days; those of today hold what they are sold with.
TEST(Server, AChestFromEarlierDaysHoldsWhatItHeldThen) {
    Ground ground;
    Folder folder;
    folder.write("accounts.json", R"({"a": {"accid": "a", "bag": {"44101": 1}, "mails": [{"key": "old", "mail_type": 1,
        "prop": [{"id": 44101, "num": 1, "parm": "10,1;13,1;16,1;11,1"}]}]}})");
    for (int start = 1; start <= 2; ++start) {
        SCOPED_TRACE(start);
        LocalServer server(ground.options(folder.file("accounts.json")));
        const auto opens = [&](const char* player, int chest, int skin) {
            const Json pick = Json::list({{{"id", skin}, {"num", 1}}});
            return link(server, "openBox", {{"box_id", chest}, {"num", 1}, {"reward", pick.dump()}},
                        identity(player))["code"] == 0;
        };
        if (start == 1) {
            EXPECT_EQ(link(server, "mail_receive_rewards", {{"mail_Key", "old"}})["code"], 0);
            link(server, "pay", {{"productId", 201}, {"prop_id", 211}}, identity("new"));  // who pays is kept
            for (const char* player : {"a", "new"}) server.account(player).ensure("bag").addTo("44101", 2);
        }
        EXPECT_TRUE(opens("a", 44103, start == 1 ? 10 : 13));
        EXPECT_FALSE(opens("a", 44101, 10));
        for (const char* player : {"a", "new"}) EXPECT_TRUE(opens(player, 44101, start == 1 ? 219 : 229)) << player;
    }
}

TEST(Server, KeepsUnreadableAccountFiles) {
    Ground ground;
    Folder folder;
    for (const char* text : {"{\"a\": {\"wal", "SQLite format 3"}) {
        folder.write("accounts.db", std::string(text, std::strlen(text) + 1));
        LocalServer server(ground.options(folder.file("accounts.db")));
        EXPECT_EQ(link(server, "test_count")["data"]["count"], 1);
        EXPECT_TRUE(server.save());
    }
    for (auto [file, text] :
         {std::pair{"accounts.db.broken", "{\"a\": {\"wal"}, {"accounts.db.broken2", "SQLite format 3"}}) {
        std::string kept;
        std::getline(std::ifstream(folder.file(file)), kept, '\0');
        EXPECT_EQ(kept, text);
    }
}

TEST(Server, AFullDiskTakesBackWhatItCannotKeep) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    const auto counts = [](LocalServer& server) {
        return std::pair(server.readAccount("a")["server_test"]["count"].integer(),
                         server.readAccount("b")["server_test"]["gifts"].integer());
    };
    {
        LocalServer server(ground.options(file));
        Visitor a(server, Channel::game), b(server, Channel::game);
        a.logIn("a");
        b.logIn("b");
        link(server, "test_count", {}, identity("b"));
        EXPECT_EQ(link(server, "test_give", {{"to", "b"}})["code"], 0);
        b.heard.clear();
        {
            FullDisk full(4096);
            for (int i = 0; i < 3; ++i) EXPECT_NE(link(server, "test_give", {{"to", "b"}})["code"], 0);
            EXPECT_EQ(link(server, "test_read")["code"], 0);  // which changes nothing
        }
        EXPECT_EQ(counts(server), std::pair(int64_t(1), int64_t(1)));
        EXPECT_TRUE(b.heard.empty());  // nobody hears of what was taken back
        EXPECT_THAT(ground.log, ElementsAre(HasSubstr("cannot be written")));
        EXPECT_EQ(link(server, "test_give", {{"to", "b"}})["code"], 0);
    }
    LocalServer server(ground.options(file));
    EXPECT_EQ(counts(server), std::pair(int64_t(2), int64_t(2)));
}

TEST(Server, OffersPacksMapsAndPictures) {
    Ground ground;
    Folder folder;
    for (const char* number : {"1", "2", "4"})
        folder.write(std::string("packs/gamezip/203_android_test_") + number + ".zip", "PK");
    folder.write("packs/gamezip/203_android_kept.ini", R"({"version":1})");
    folder.write("packs/games/index.html", "<html>");
    folder.write("packs/resource/v1/map7.json", R"({"id":"own"})");
    for (const char* beside : {"secret.txt", "packs/secret.txt"}) folder.write(beside, "secret");
    LocalServer server(ground.options({}, folder.file("packs")));
    EXPECT_EQ(ask(server, "GET", "/packs/gamezip/203_android_kept.ini").body, R"({"version":1})");
    EXPECT_EQ(ask(server, "GET", "/packs/gamezip/203_android_test.ini").body, R"({"version":2})");
    EXPECT_EQ(ask(server, "GET", "/packs/gamezip/203_ios_online.ini").body, R"({"version":0})");
    EXPECT_EQ(ask(server, "GET", "/packs/gamezip/203_android_test_2.zip").body, "PK");
    EXPECT_EQ(ask(server, "GET", "/packs/games/index.html").type, "text/html");  // else it would be downloaded
    EXPECT_EQ(Json::parse(ask(server, "GET", "/app/resource/v1/map12.json").body)["id"], "12");
    EXPECT_EQ(Json::parse(ask(server, "GET", "/app/resource/v1/map7.json").body)["id"], "own");
    EXPECT_EQ(ask(server, "GET", "/avatar/3.png").body.substr(0, 4), "\x89PNG");
    for (const auto& [pictures, kinds] : {std::pair{"avatar", 12u}, {"photo", 12u}, {"sweet", 3u}}) {
        std::set<std::string> all;
        for (int number = 0; number < 12; ++number)
            all.insert(ask(server, "GET", "/" + std::string(pictures) + "/" + std::to_string(number) + ".png").body);
        EXPECT_EQ(all.size(), kinds) << pictures;
    }
    WebFiles files(folder.file("packs"), "");  // however many get one at the same time, it is there once
    for (const char* path : {"/photo/7.png", "/packs/gamezip/203_android_test_2.zip"})
        EXPECT_EQ(files.get(path).file, files.get(path).file) << path;
    EXPECT_EQ(files.get("/photo/7.png").file, files.get("/photo/9967.png").file);
    for (std::string path :
         {"/packs/gamezip/../secret.txt", "/packs/../secret.txt", "/packs/gamezip/203_android_test_3.zip",
          "/avatar/x.png", "/picture/../secret.txt", "/", "/packs/gamezip/%2e%2e/secret.txt"})
        EXPECT_EQ(ask(server, "GET", path).status, 404) << path;
    // What the answers name is there.
    server.account("a").set("allEvents", true);
    for (const auto& [name, picture] : {std::pair{"userInfo", "portrait"}, {"activity_activity_list", "coin"}}) {
        const std::string told = link(server, name).dump(), start = "http://127.0.0.1:9700";
        const size_t from = told.find(start + "/" + picture + "/");
        ASSERT_NE(from, told.npos) << name;
        const std::string path = told.substr(from + start.size(), told.find('"', from) - from - start.size());
        EXPECT_EQ(ask(server, "GET", path).type, "image/png") << path;
    }
}

TEST(Server, ServesUploadedPicturesAtWhateverAddressItHas) {
    Ground ground;
    Folder folder;
    if (std::filesystem::space(folder.path).available < (1 << 30))
        GTEST_SKIP() << "the server leaves the last gigabyte of a disk to the players' records";
    const std::string picture = WebFiles("", "").get("/avatar/1.png").bytes();
    std::string bomb = picture;  // by its head, 26,000 x 26,000 pixels
    bomb[18] = bomb[22] = 'e';
    {
        LocalServer server(ground.options(folder.file("accounts.json")));
        Visitor player(server, Channel::game);
        player.logIn("a");
        const auto upload = [&](const std::string& bytes, const std::string& token = "token%20of%20a") {
            return Json::parse(ask(server, "POST", "/upload?accid=a&lt=" + token, bytes).body);
        };
        for (const std::string& refused : {std::string("no picture"), std::string("\x89PNG and so on"), bomb})
            EXPECT_EQ(upload(refused)["message"], "图片无法识别");
        for (const char* token : {"", "stolen"}) EXPECT_EQ(upload(picture, token)["code"], 1);
        link(server, "test_count", {}, identity("nobody"));  // a name that has never come to play
        EXPECT_EQ(Json::parse(ask(server, "POST", "/upload?accid=nobody&lt=token%20of%20nobody", picture).body)["code"],
                  1);
        const std::string photo =
            "\xff\xd8\xff\xc0" + std::string("\0\x11\x08\0\x10\0\x10\3", 8) + std::string(40, ' ');
        EXPECT_THAT(upload(photo)["data"]["url"].text(), testing::EndsWith(".jpg"));
        std::string url = upload(picture)["data"]["url"].text();
        EXPECT_THAT(url, HasSubstr("http://127.0.0.1:9700/picture/"));
        EXPECT_EQ(link(server, "test_picture", {{"picture", url}})["data"]["picture"], url);

        // Who sends one after the other without end has to wait. An album is full long before.
        const auto kept = [&] {
            int count = 0;
            for (int i = 0; i < 50; ++i) count += upload(picture)["code"] == 0;
            EXPECT_EQ(upload(picture)["message"], "图片传得太快啦，歇一会儿");
            return count;
        };
        ground.now += 60'000;
        for (int minute = 0; minute < 2; ++minute, ground.now += 60'000) EXPECT_EQ(kept(), 20);
    }
    ServerOptions moved = ground.options(folder.file("accounts.json"));
    moved.httpPort = 1234;
    LocalServer server(moved);
    std::string url =
        link(server, "test_picture", {{"picture", server.account("a")["server_test"]["picture"]}})["data"]["picture"]
            .text();
    EXPECT_THAT(url, HasSubstr("http://127.0.0.1:1234/picture/"));
    EXPECT_EQ(ask(server, "GET", url.substr(url.find("/picture/"))).body, picture);
}

// Games keep each picture by its link, accounts the name that an avatar has always had.
TEST(Server, AnAvatarsNewLinkIsItsOldNameInTheAccount) {
    Ground ground;
    LocalServer server(ground.options());
    for (const std::string slash : {"/", "\\/"}) {
        for (int avatar : {0, 2}) {
            const std::string file = std::to_string(avatar) + ".png",
                              told = link(server, "head_portrait_list")["data"]["list"][avatar]["imgPath"].text();
            EXPECT_EQ(told, "http://127.0.0.1:9700/portrait/" + file);
            std::string body = Json{{"avatar", told}, {"publicParams", identity("a")}}.dump();
            for (size_t at = 0; (at = body.find('/', at)) != body.npos; at += slash.size()) body.replace(at, 1, slash);
            EXPECT_EQ(Json::parse(ask(server, "POST", "/link/modifyUserInfo", body).body)["code"], 0) << body;
            EXPECT_EQ(server.account("a")["user"]["figure_url"], "{host}/avatar/" + file) << body;
        }
    }
}

TEST(Server, KeepsNoPictureOnAFullDisk) {
    Folder folder;
    WebFiles files("", folder.file("pictures"));
    const std::string picture = files.get("/avatar/1.png").bytes();
    EXPECT_EQ(files.storePicture(picture, UINTMAX_MAX), "");  // no disk has so much
    EXPECT_EQ(files.get(files.storePicture(picture, 1)).status, 200);
}

TEST(ServerMoney, NeverFallsBelowZero) {
    Json account{{"wallet", {{"gold", 100}, {"diamonds", 5}}}, {"bag", {{"45001", 2}}}};
    struct Case {
        Goods price;
        const char* refusal;
    };
    for (const Case& c : std::initializer_list<Case>{{{.gold = 101}, "金币不足"},
                                                     {{.gold = 1, .diamonds = 6}, "钻石不足"},
                                                     {{.coin = 1}, "活动币不足"},
                                                     {{.gold = 1, .props = {{45001, 1}, {45001, 2}}}, "道具不足"},
                                                     {{.gold = 60, .props = {{ItemId::gold, 60}}}, "金币不足"},
                                                     {{.gold = -5}, "数量不正确"},
                                                     {{.props = {{45001, -1}}}, "数量不正确"}}) {
        Json before = account;
        EXPECT_EQ(charge(account, c.price), c.refusal);
        EXPECT_EQ(account["wallet"]["gold"], 100);
        EXPECT_EQ(propCount(account, 45001), 2);
    }
    EXPECT_EQ(charge(account, {.gold = 100, .diamonds = 5, .props = {{45001, 2}}}), "");
    EXPECT_EQ(account["wallet"].dump(), R"({"gold":0,"diamonds":0,"coin":0})");
    EXPECT_EQ(propCount(account, 45001), 0);
}

TEST(ServerMoney, BooksWhatItRewards) {
    Json account = Json::object();
    Json record =
        reward(account, 1000, {.gold = 5, .props = {{ItemId::gold, 2}, {45002, 1}, {45002, 1}, {ItemId::vipDay, 2}}});
    EXPECT_EQ(record["gold"], 7);
    EXPECT_EQ(record["prop"].dump(), R"([{"id":45002,"num":2},{"id":45012,"num":2}])");
    EXPECT_EQ(account["wallet"]["gold"], 7);
    EXPECT_EQ(propCount(account, 45002), 2);
    EXPECT_EQ(vipSeconds(account, 1000), 2 * 86400);
    EXPECT_EQ(vipSeconds(account, 1000 + 2 * 86400'000LL), 0);
    reward(account, 1000, {.props = {{ItemId::vipWeek, 1}, {ItemId::vipMonth, 1}}});  // beside the two days
    EXPECT_EQ(vipSeconds(account, 1000), 40 * 86400);
    reward(account, 1000, {.props = {{ItemId::vipForever, 1}}});
    EXPECT_EQ(vipSeconds(account, 1'000'000'000'000'000), -1);
}

TEST(ServerMoney, ASkinIsLentForADayMoreEachTimeUntilItIsWon) {
    constexpr int kSkin = 10, kSkinForADay = 1110;
    Json account = Json::object();
    const auto until = [&] { return account["skins"]["until"][std::to_string(kSkin)].integer(-1); };
    for (int day = 1; day <= 2; ++day) {
        reward(account, 1000, {.props = {{kSkinForADay, 1}}});
        EXPECT_EQ(until(), 1000 + day * 86400'000LL);
    }
    for (int item : {kSkin, kSkinForADay}) {
        reward(account, 1000, {.props = {{item, 1}}});
        EXPECT_EQ(until(), 0) << item;
    }
}

TEST(ServerMoney, OfWhatRunsOutGoesFirstWhatIsOverFirst) {
    const auto card = [](int64_t limit) { return Json{{"id", ItemId::timedReviveCard}, {"num", 1}, {"limit", limit}}; };
    Json account{{"timedItems", Json::list({card(5), card(30), card(20)})}};
    const auto left = [&] {
        std::string all;
        for (const Json& one : account["timedItems"]) all += one["num"].text();
        return all;
    };
    for (const char* then : {"110", "100"}) {
        EXPECT_TRUE(useTimed(account, 10'000, ItemId::timedReviveCard));
        EXPECT_EQ(left(), then);
    }
    EXPECT_FALSE(useTimed(account, 10'000, ItemId::timedReviveCard));
}
