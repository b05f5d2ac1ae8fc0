// Tests LocalServer: links, messages, scripts, accounts, files, and the goods in an account.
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
#include "tests/server_host.h"

namespace {
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

// Drives a LocalServer the way games do, through links, HTTP requests and socket messages, and
// checks replies, stored accounts, pushed messages and log lines. A small feature registered here
// supplies links and messages whose effects are easy to count, kept in each account under
// "server_test". A ServerHost is built before the server, because it supplies the options, the
// clock that a test moves by hand and the log that it reads. Tests of a restart hold the first
// server in an inner block, since a second server cannot open the same account file while the
// first still has it. The last tests call the functions for money, rewards and timed items
// directly on a Json account, without a server.
constexpr int kEcho = 990001, kThrows = 990002, kBroadcasts = 990003;

// The handlers are registered by constructing this namespace-scope object, which stands before the
// tests so that they find the links and messages in place.
Feature forTests("server_test", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("server_test", {{"count", 0}}); });
    on.link("test_count", [](Call& call) {
        // addTo returns the record that holds the counter, not the new number, so the count is
        // read from it by name.
        const Json& data = call.account.ensure("server_test").addTo("count", 1);
        return ok({{"count", data["count"]}, {"at", call.server.now()}});
    });
    // Changes two accounts and pushes a message in one call, so a failed write has three effects
    // to undo: the giver's count, the receiver's gifts and the push.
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
    // An account without a score stays off the list "test" instead of standing on it with 0.
    on.enterLists([](const Json& account, const EnterList& enter) {
        if (const Json& score = account["server_test"]["score"]; score.exists()) enter("test", score.integer());
    });
    on.link("test_throw", [](Call& call) -> Json {
        // Replaces the number by a text before throwing, so a missing rollback would show in the
        // next "test_count".
        call.account.ensure("server_test").set("count", "spoiled");
        throw std::runtime_error("no good");
    });
    on.link("test_schedule_and_throw", [](Call& call) -> Json {
        call.server.account("b").ensure("server_test").addTo("count", 1);
        call.server.schedule(call.accid, "test_count", Json::object());
        throw std::runtime_error("no good");
    });
    // Replies with what the account holds after the change, not with the parameter, so a test sees
    // how a stored picture address is sent back to a game.
    on.link("test_picture", [](Call& call) {
        call.account.ensure("server_test").set("picture", call.params["picture"]);
        return ok({{"picture", call.account["server_test"]["picture"]}});
    });
    on.message(kEcho, [](Call& call) { call.answer(kEcho, call.params); });
    on.message(kThrows, [](Call& call) {
        // The broadcast comes before the exception on purpose: it has to be held back until the
        // handler has succeeded, and here it must vanish.
        call.server.broadcast(Channel::chat, kThrows, Json::object());
        throw std::runtime_error("no good");
    });
    // The broadcast stands between two answers, so the sender can check that answers and
    // broadcasts keep the order in which the handler made them.
    on.message(kBroadcasts, [](Call& call) {
        call.answer(kEcho, {{"turn", 1}});
        call.server.broadcast(Channel::chat, kBroadcasts, Json::object());
        call.answer(kEcho, {{"turn", 2}});
    });
});
}  // namespace

TEST(Server, FindsParametersInJsonAndForms) {
    struct Case {
        const char *query, *body, *expected;
    };
    // The cases fix these rules: a JSON body wins over the query (a is 2, not "1"); form values
    // stay texts; a JSON value inside a form keeps its own "&", "+" and "%"; pairs without a name
    // or without "=" are dropped; a broken escape such as "%4" stays as it is.
    for (const Case& c : std::initializer_list<Case>{
             {"", "", "{}"},
             {"a=1&b=%E8%9B%87+x", "", R"({"a":"1","b":"蛇 x"})"},
             {"a=1", R"({"a":2,"c":[3]})", R"({"a":2,"c":[3]})"},
             {"", R"(accid=7&publicParams={"t":"a+b&c=d%"})", R"({"accid":"7","publicParams":"{\"t\":\"a+b&c=d%\"}"})"},
             {"", "&&=x&noequals&k=&%=%4", R"({"k":"","%":"%4"})"}}) {
        EXPECT_EQ(readParams(c.query, c.body).dump(), c.expected);
    }
    // Truncated JSON, JSON that is not an object, and very deep nesting must all give something
    // other than an object. The 100,000 brackets would exhaust the stack of a parser that recurses
    // without a limit.
    for (std::string bad : {std::string("{\"a\":"), std::string("[1,2]"), std::string(100000, '[')})
        EXPECT_FALSE(readParams("", bad).isObject()) << bad.substr(0, 10);
}

TEST(Server, ReturnsTheServersAddresses) {
    ServerHost host;
    LocalServer server(host.options());
    // The address has the same answer with and without a number at its end. The JSON in the form
    // body is deliberately not percent-encoded.
    for (std::string suffix : {"", "170", "171", "193"}) {
        std::string body = "accid=a&publicParams=" + identity("a").dump();
        Json reply = Json::parse(request(server, "POST", "/ferrule/gateway/getGameServer" + suffix, body).body);
        EXPECT_EQ(reply["code"], 0);
        EXPECT_EQ(reply["data"]["port"], 9701);
        EXPECT_EQ(reply["data"]["chat"]["port"], 9702);
    }
    // The form names account b while the identity belongs to a. The two must agree, or a player
    // could ask in the name of another.
    std::string otherAccount = "accid=b&publicParams=" + identity("a").dump();
    EXPECT_NE(Json::parse(request(server, "POST", "/ferrule/gateway/getGameServer193", otherAccount).body)["code"], 0);
}

TEST(Server, UsesItsOwnClockForLinks) {
    ServerHost host;
    LocalServer server(host.options());
    host.advance(3);
    // The clock counts milliseconds: 3 seconds after the host's start at 1,766,400,000,000 it
    // shows 1,766,400,003,000.
    EXPECT_EQ(callLink(server, "test_count")["data"], (Json{{"count", 1}, {"at", 1'766'400'003'000}}));
    EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 2);
    EXPECT_EQ(callLink(server, "test_count", {}, identity("b"))["data"]["count"], 1);
    // A request without `publicParams`, as a client without a phone sends it.
    Json flat = Json::parse(request(server, "POST", "/link/test_count?accid=a&lt=token%20of%20a&").body);
    // The count of 3 shows that `accid` and the decoded `lt` led to the same account as the two
    // earlier calls with `publicParams`.
    EXPECT_EQ(flat["data"]["count"], 3);
}

TEST(Server, RefusesAWrongToken) {
    ServerHost host;
    LocalServer server(host.options());
    // The first call makes the token of account a known to the server, so that "stolen" below
    // differs from it.
    callLink(server, "test_count");
    // The four players have a wrong token, no token, no account id, and no object at all. Each
    // gets the same code and the same text for the player.
    for (const Json& player :
         {identity("a", "stolen"), Json{{"ttaccid", "a"}}, Json{{"login_token", "x"}}, Json("?")}) {
        Json reply = callLink(server, "test_count", {}, player);
        EXPECT_EQ(reply["code"], 1);
        EXPECT_EQ(reply["message"], "登录已过期，请重新登录");
    }
    TestClient thief(server, Channel::game);
    thief.logIn("a", "stolen");
    thief.send(kEcho);
    // The first error answers the login and the second answers the echo: a refused login leaves
    // the connection without an account, so later messages are refused too.
    EXPECT_THAT(thief.messageIds(), ElementsAre(Messages::SYSTEM_ERROR, Messages::SYSTEM_ERROR));
    // One call before the refusals and this one make 2, so no refused request has touched the
    // counter.
    EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 2);
}

// The fight port requires no token, so it allows only the messages of a match.
TEST(Server, GivesNoAccessToAccountsOnTheFightPort) {
    ServerHost host;
    LocalServer server(host.options());
    callLink(server, "test_count");
    TestClient stranger(server, Channel::fight);
    auto canLogIn = [&](const std::string& accid) {
        // Emptied first because front() below must be the answer to this login and not to an
        // earlier message.
        stranger.messages.clear();
        stranger.send(Messages::CrossLogin, {{"accId", accid}});
        return stranger.messageIds().front() == Messages::CrossLogin;
    };
    EXPECT_FALSE(canLogIn("nobody"));
    // A login for an unknown account must not create that account as a side effect.
    EXPECT_FALSE(server.hasPlayer("nobody"));
    EXPECT_TRUE(canLogIn("a"));
    stranger.messages.clear();
    stranger.send(kEcho, {{"a", 1}});
    stranger.send(Messages::ChangeUserParams, {{"nickname", "stolen"}});
    stranger.send(Messages::LeaveTeam);
    EXPECT_THAT(stranger.messageIds(), Each(int(Messages::SYSTEM_ERROR)));
    // Each() also accepts an empty list, so the count is needed to show that every one of the
    // three messages was answered with an error.
    EXPECT_EQ(stranger.messages.size(), 3u);
    EXPECT_NE(server.account("a")["user"]["nickname"], "stolen");
}

TEST(Server, LogsAnUnknownLinkOnce) {
    ServerHost host;
    LocalServer server(host.options());
    // An unknown link still gets a successful, empty reply, so a game can go on after calling
    // something the server doesn't implement.
    EXPECT_EQ(callLink(server, "no_such_link").dump(), R"({"code":0,"message":"","data":{}})");
    callLink(server, "no_such_link");
    EXPECT_THAT(server.unhandledRequests(), ElementsAre("no_such_link"));
    EXPECT_THAT(host.log, ElementsAre(HasSubstr("no_such_link")));
    // These are 3000 different names, so the rule of one line for each name doesn't help. A limit
    // has to stop both the log and the list of names at 1000 or fewer, and the next checks show
    // that they stop together.
    for (int i = 0; i < 3000; ++i) callLink(server, "no_such_link" + std::to_string(i));
    EXPECT_LE(host.log.size(), 1000u);
    EXPECT_EQ(server.unhandledRequests().size(), host.log.size());
}

TEST(Server, LogsReportsOfGamesAsShortLines) {
    ServerHost host;
    LocalServer server(host.options());
    // The message has a line break, an escape character and the control character U+009B, each of
    // which could forge lines or steer a terminal, and then 60,000 letters.
    for (int i = 0; i < 30; ++i)
        callLink(server, "errorlog",
                 {{"message", "broken\n\x1b[2Jthe accounts are lost\u009b2J" + std::string(60'000, 'x')}});
    // The reports are limited more tightly than other lines: 30 are sent and 10 are logged.
    EXPECT_EQ(host.log.size(), 10u);
    // Each control byte becomes a space. The line break and the escape give two, and so does
    // U+009B, which takes two bytes in UTF-8.
    EXPECT_THAT(host.log[0], HasSubstr("broken  [2Jthe accounts are lost  2J"));
    EXPECT_LT(host.log[0].size(), 600u);
}

TEST(Server, LimitsTheLog) {
    ServerHost host;
    LocalServer server(host.options());
    const auto sendGarbage = [&](int times) {
        for (int i = 0; i < times; ++i) {
            // Every round needs a new connection, because the server closes one that sends such
            // bytes.
            const TestClient stranger(server, Channel::game);
            server.receive(stranger.number, std::string(9, '\xff'));
        }
    };
    sendGarbage(3000);
    EXPECT_EQ(host.log.size(), 1000u);
    host.now += 60'000;
    sendGarbage(1);
    // The first 1000 lines, one line that sums up the 2000 dropped ones, and the line for the new
    // garbage make 1002. The summary is written when logging starts again after a minute. ASSERT
    // is used because the next check reads the line at index 1000.
    ASSERT_EQ(host.log.size(), 1002u);
    EXPECT_THAT(host.log[1000], HasSubstr("2000 more"));
}

TEST(Server, RestoresTheAccountIfALinkThrows) {
    ServerHost host;
    LocalServer server(host.options());
    Json reply = callLink(server, "test_throw");
    EXPECT_NE(reply["code"], 0);
    EXPECT_NE(reply["message"], "");
    // The account is back at count 0 after the exception, so this call gives 1. It also shows that
    // the link's failure has not blocked the account.
    EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 1);
}

TEST(Server, ReadsFramesInPieces) {
    ServerHost host;
    LocalServer server(host.options());
    TestClient client(server, Channel::game);
    client.logIn("a");
    client.messages.clear();
    std::string stream = writeFrame(kEcho, 0, R"({"n":1})") + writeFrame(Messages::HeartBeat, 0, "") +
                         writeFrame(kEcho, 0, R"({"n":2})");
    // One byte at a time splits every header, 7 bytes put the cuts at changing places, and the
    // whole stream brings three frames in one call. The result must be the same, and nothing may
    // be left over for the next round.
    for (size_t piece : {size_t(1), size_t(7), stream.size()}) {
        for (size_t at = 0; at < stream.size(); at += piece)
            server.receive(client.number, std::string_view(stream).substr(at, piece));
        EXPECT_THAT(client.messageIds(), ElementsAre(kEcho, Messages::HeartBeat, kEcho));
        EXPECT_EQ(client.messages.back().second["n"], 2);
        client.messages.clear();
    }
}

TEST(Server, ClosesOnlyTheConnectionThatSendsGarbage) {
    ServerHost host;
    LocalServer server(host.options());
    // The length 8 must be given, because a string made from the bare literal would end at its
    // first zero byte.
    for (std::string bytes :
         {std::string("GET / HTTP/1.1\r\n\r\n"), std::string("\0\0\0\4\0\0\0\1", 8), std::string(64, '\xff')}) {
        TestClient client(server, Channel::game);
        server.receive(client.number, bytes);
        EXPECT_TRUE(client.isClosed);
    }
    TestClient client(server, Channel::game);
    client.logIn("a");
    // These frames are well formed but their content is not, or their handler throws. The server
    // knows where the next frame starts, so it answers with an error and keeps the connection,
    // unlike in the loop above.
    for (std::string frame :
         {writeFrame(kEcho, 0, "{\"a\""), writeFrame(kEcho, 0, "[]"), writeFrame(kEcho, 1, "\x08\x01"),
          writeFrame(kEcho, 0, "\"\xff\""), writeFrame(kThrows, 0, "{}")}) {
        client.messages.clear();
        server.receive(client.number, frame);
        ASSERT_THAT(client.messageIds(), ElementsAre(Messages::SYSTEM_ERROR));
        EXPECT_NE(client.messages[0].second["info"], "");  // the message for the player
    }
    // The list still holds the error of the last frame, which names the message that failed.
    EXPECT_EQ(client.messages[0].second["cmdIndex"], kThrows);
    EXPECT_FALSE(client.isClosed);
}

TEST(Server, BroadcastsInOrderToPlayersWhoHaveLoggedIn) {
    ServerHost host;
    LocalServer server(host.options());
    // The stranger is connected to the chat but doesn't log in, and the player is logged in
    // elsewhere, on the game channel. Neither may get a chat broadcast, even though the player has
    // the same account as the listener.
    TestClient speaker(server, Channel::chat), listener(server, Channel::chat), stranger(server, Channel::chat),
        player(server, Channel::game);
    speaker.logIn("a", "", Messages::LoginInChat);
    listener.logIn("b", "", Messages::LoginInChat);
    player.logIn("b");
    // Removes the replies to the logins, so the lists below hold just what the two sends cause.
    for (TestClient* client : {&speaker, &listener, &player}) client->messages.clear();
    speaker.send(kBroadcasts);
    speaker.send(kThrows);  // a message that was sent before the error must not arrive
    // The sender gets its own broadcast, between its two answers. A handler that fails on the chat
    // is reported with ERRORMSG, where the game channel uses SYSTEM_ERROR.
    EXPECT_THAT(speaker.messageIds(), ElementsAre(kEcho, kBroadcasts, kEcho, Messages::ERRORMSG));
    EXPECT_THAT(listener.messageIds(), ElementsAre(kBroadcasts));
    EXPECT_THAT(stranger.messageIds(), IsEmpty());
    EXPECT_THAT(player.messageIds(), IsEmpty());
}

TEST(Server, DisconnectsTheFirstLoginAfterASecondOne) {
    ServerHost host;
    LocalServer server(host.options());
    TestClient first(server, Channel::game), other(server, Channel::game), second(server, Channel::game);
    first.logIn("a");
    other.logIn("b");
    second.logIn("a");
    // The replaced connection is told the reason before it is closed, so -2 must be its last
    // message.
    EXPECT_EQ(first.messages.back().second["code"], -2);
    EXPECT_TRUE(first.isClosed);
    EXPECT_FALSE(other.isClosed);
    EXPECT_THAT(second.messageIds(), ElementsAre(Messages::LoginIn));
    // The true result and the arrival of the message show that account b is still reachable after
    // the change of connections for account a.
    EXPECT_TRUE(server.sendMessage(Channel::game, "b", kEcho, {{"from", "a"}}));
    EXPECT_EQ(other.messages.back().second["from"], "a");
}

TEST(Server, LogsWhoIsOnlineOnASharedServer) {
    for (const bool isShared : {true, false}) {
        ServerHost host;
        ServerOptions options = host.options();
        options.unlockSharedModes = isShared;
        LocalServer server(options);
        server.account("a").ensure("user").set("nickname", "小明");
        // Earlier servers allowed such names.
        server.account("b").ensure("user").set("nickname", "\x1b[2J红\n\u202e" + std::string(5000, 'x'));
        {
            // The connections are destroyed at the end of this block in reverse order, which gives
            // the last log lines: the device of a leaves first, then b.
            TestClient first(server, Channel::game), other(server, Channel::game);
            first.logIn("a");
            other.logIn("b");
            server.handleDisconnect(first.number);  // the connection is lost
            TestClient again(server, Channel::game), anotherDevice(server, Channel::game);
            again.logIn("a");
            // This login replaces the one before it, so the account was online all the time and no
            // line is logged for it.
            anotherDevice.logIn("a");
        }
        if (!isShared) {
            EXPECT_THAT(host.log, IsEmpty());
            continue;
        }
        // Checks just the name at the start and the number online at the end, and leaves the
        // wording between them free.
        const auto line = [](const char* name, const char* online) {
            return AllOf(StartsWith(name), EndsWith(online));
        };
        // Control characters and the mark that reverses the text direction are removed from the
        // name, and the 5000 letters are cut. The space at the end of both texts shows that the
        // name stops there.
        const char *ming = "小明 ", *hong = "[2J红xxxxxxx ";
        // Trace of the number online: a comes 1, b comes 2, a is lost 1, a returns 2, a leaves 1,
        // b leaves 0.
        EXPECT_THAT(host.log, ElementsAre(line(ming, " 1"), line(hong, " 2"), line(ming, " 1"), line(ming, " 2"),
                                          line(ming, " 1"), line(hong, " 0")));
    }
}

TEST(Server, ScriptsLinks) {
    using Action = ServerScript::Action;
    ServerHost host;
    LocalServer server(host.options());
    std::vector<std::string> replies;
    // Stores each reply when it arrives, so delayed and missing replies can be told apart. The
    // entry is the link's name followed by the HTTP status.
    auto send = [&](const std::string& name) {
        server.handleHttp("POST", "/link/" + name, Json{{"publicParams", identity("a")}}.dump(),
                          [&, name](WebReply answer) { replies.push_back(name + std::to_string(answer.status)); });
    };
    // The fields after the action are the reply, the delay in seconds and the number of times the
    // script applies.
    server.script("slow", {Action::delay, {}, 2, 1});
    server.script("lost", {Action::drop});
    server.script("broken", {Action::fail, {}, 0, 1});
    for (const char* name : {"slow", "quick", "lost", "broken", "broken"}) send(name);
    // "slow" is still waiting, "lost" gets no reply, and "broken" fails once and then works again.
    EXPECT_THAT(replies, ElementsAre("quick200", "broken500", "broken200"));
    host.advance(1.9);
    EXPECT_EQ(replies.size(), 3u);
    host.advance(0.1);
    EXPECT_EQ(replies.back(), "slow200");

    // The scripts run in order. Then the link itself answers again.
    server.script("test_count", {Action::reply, {{"code", 5}}, 0, 2});
    server.script("test_count", {Action::reply, {{"code", 6}}, 0, 1});
    std::vector<int64_t> codes;
    for (int i = 0; i < 4; ++i) codes.push_back(callLink(server, "test_count")["code"].integer());
    EXPECT_THAT(codes, ElementsAre(5, 5, 6, 0));
    // A scripted reply takes the place of the link, which doesn't run. Of the four calls above
    // just the last one counted, so this one gives 2.
    EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 2);
    send("lost");
    server.clearScripts();
    send("lost");
    EXPECT_EQ(replies.back(), "lost200");
}

TEST(Server, ScriptsMessagesPushesAndDisconnects) {
    using Action = ServerScript::Action;
    ServerHost host;
    LocalServer server(host.options());
    TestClient client(server, Channel::game), chat(server, Channel::chat);
    client.logIn("a");
    client.messages.clear();
    // A script for a socket message is named by "#" and the message's number, which keeps it apart
    // from the links.
    std::string name = "#" + std::to_string(kEcho);
    server.script(name, {Action::delay, {}, 1, 1});
    server.script(name, {Action::fail, {}, 0, 1});
    server.script(name, {Action::drop, {}, 0, 1});
    server.script(name, {Action::reply, {{"instead", true}}, 0, 1});
    for (int i = 0; i < 4; ++i) client.send(kEcho, {{"i", i}});
    host.advance(1);
    // Each message uses up one script. Message 0 waits a second, 1 fails, 2 is dropped and 3 gets
    // the replacement, so message 0 is answered last: a delay doesn't hold back the messages
    // behind it.
    ASSERT_THAT(client.messageIds(), ElementsAre(Messages::SYSTEM_ERROR, kEcho, kEcho));
    EXPECT_EQ(client.messages[1].second["instead"], true);
    EXPECT_EQ(client.messages[2].second["i"], 0);

    server.pushToAll(1302, {{"type", 1}});
    EXPECT_EQ(client.messageIds().back(), 1302);
    EXPECT_TRUE(chat.messages.empty());
    server.disconnectAll(Channel::game);
    EXPECT_TRUE(client.isClosed);
    EXPECT_FALSE(chat.isClosed);
}

TEST(Server, KeepsAccountsAfterARestart) {
    ServerHost host;
    TempFolder folder;
    std::string file = folder.file("accounts.json");
    {
        LocalServer server(host.options(file));
        // The socket login matters: an account that uses only links stays a guest and would not be
        // written to the file.
        TestClient player(server, Channel::game);
        player.logIn("a");
        callLink(server, "test_count");
        host.advance(1);
        EXPECT_TRUE(std::filesystem::exists(file));
        callLink(server, "test_count");
        callLink(server, "test_score", {{"score", 7}});
        for (const char* name : {"test kept", "test ended"}) server.shared(name) = {{"n", 1}};
        EXPECT_TRUE(server.save());
        // This record was already saved with a value. Emptying it has to remove it from the file
        // as well, or it would return after the restart.
        server.shared("test ended") = Json();

        // Two servers on one file would overwrite each other's accounts, so the second must fail
        // while the first is running.
        EXPECT_THROW(LocalServer second(host.options(file)), AccountsInUse);
    }
    LocalServer server(host.options(file));
    ASSERT_EQ(server.rankedList("test").size(), 1);  // although no player has logged in yet
    EXPECT_EQ(server.rankedList("test")[0], (Standing{"a", 7}));
    EXPECT_EQ(server.sharedRecord("test kept")["n"], 1);
    EXPECT_FALSE(server.sharedRecord("test ended").exists());
    // Two calls before the restart and this one make 3. The second of them was followed by a save,
    // so both must have been written.
    EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 3);
    // The token is stored with the account. Without it, whoever came first after a restart could
    // take the account over.
    EXPECT_EQ(callLink(server, "test_count", {}, identity("a", "stolen"))["code"], 1);
}

TEST(Server, ExecutesANumberedRequestOnce) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.json");
    // Returns the count in the reply, or 0 if the reply has none, as when it was lost.
    const auto count = [](LocalServer& server, const char* requestId, const char* accid = "a") {
        return callLink(server, "test_count", {{"requestId", requestId}}, identity(accid))["data"]["count"].integer();
    };
    {
        LocalServer server(host.options(file));
        TestClient player(server, Channel::game);
        player.logIn("a");
        // With `lose` the link runs but its reply doesn't arrive, which is the case that numbered
        // requests exist for: the game repeats the request and must not be charged twice.
        server.script("test_count", {.action = ServerScript::Action::lose, .times = 1});
        EXPECT_EQ(count(server, "one"), 0);
        // The repeated request gets the stored reply with count 1. If the link ran again, it would
        // be 2.
        EXPECT_EQ(count(server, "one"), 1);
        EXPECT_EQ(count(server, "two"), 2);
        EXPECT_EQ(count(server, "two", "b"), 1);  // the same number of another player
        EXPECT_EQ(callLink(server, "test_throw", {{"requestId", "three"}})["code"], ReplyCode::serverError);
        EXPECT_EQ(count(server, "three"), 3);  // the same number of another link, which has failed
    }
    LocalServer server(host.options(file));
    // The stored replies survive the restart, so a request repeated after it still doesn't run
    // again.
    EXPECT_EQ(count(server, "two"), 2);
    // An empty number is no number: the link runs each time, from the 3 before the restart to 4
    // and 5.
    EXPECT_EQ(count(server, ""), 4);
    EXPECT_EQ(count(server, ""), 5);
    for (int i = 0; i < 50; ++i) count(server, std::to_string(i).c_str());
    // The 50 further numbers must push out older replies instead of making the account grow with
    // every request.
    EXPECT_LT(server.account("a").dump().size(), 50'000u);
}

// An account stays small, whatever the size of its numbered replies. The last reply is always repeated.
TEST(Server, LimitsTheStoredReplies) {
    ServerHost host;
    LocalServer server(host.options());
    const auto ask = [&](const std::string& number, size_t size) {
        return callLink(server, "test_picture", {{"requestId", number}, {"picture", std::string(size, 'x')}});
    };
    // Each reply contains its picture, so keeping all 40 would take 1.2 million bytes.
    for (int i = 0; i < 40; ++i) ask(std::to_string(i), 30'000);
    // Removes the account's own copy of the last picture, so that the size below comes almost
    // wholly from the stored replies.
    server.account("a").ensure("server_test").erase("picture");
    // The limit leaves room for two of the large replies but not for three.
    EXPECT_LT(server.account("a").dump().size(), 80'000u);
    // Asks for a picture of 1 byte but gets 30,000, which proves that the stored reply was sent
    // and the link didn't run.
    EXPECT_EQ(ask("39", 1)["data"]["picture"].text().size(), 30'000u);
    for (int i = 0; i < 15; ++i) ask("small " + std::to_string(i), 1000);
    // Small replies are all kept: the newest 15 together need about 15,000 bytes. The mark
    // "repeated" tells a stored reply from a new one.
    for (int i = 0; i < 15; ++i) EXPECT_TRUE(ask("small " + std::to_string(i), 1)["repeated"].flag()) << i;
}

TEST(Server, KeepsNoAccountForStrangers) {
    ServerHost host;
    TempFolder folder;
    {
        LocalServer server(host.options(folder.file("accounts.json")));
        TestClient player(server, Channel::game), visitor(server, Channel::game);
        // Four kinds of account are compared: one that logs in and plays, one that just logs in,
        // one that pays without a login, and guests that use a link. After the restart the first
        // and the third remain.
        player.logIn("player");
        visitor.logIn("onlooker");
        callLink(server, "test_count", {}, identity("player"));
        EXPECT_EQ(callLink(server, "pay", {{"productId", 1}, {"orderId", "1"}}, identity("buyer"))["code"], 0);
        for (int i = 0; i < 1500; ++i) callLink(server, "test_count", {}, identity("stranger" + std::to_string(i)));
        EXPECT_FALSE(server.hasPlayer("stranger100"));  // guests don't fill the memory either
        EXPECT_TRUE(server.hasPlayer("onlooker"));
        EXPECT_EQ(callLink(server, "pay", {{"productId", 1}, {"orderId", "2"}}, identity("deleted"))["code"], 0);
        // Saves before the deletion, so that the account is in the file and the deletion has to
        // reach the file too.
        EXPECT_TRUE(server.save());
        server.deleteAccount("deleted");
    }
    LocalServer server(host.options(folder.file("accounts.json")));
    EXPECT_TRUE(server.hasPlayer("player"));
    EXPECT_TRUE(server.hasPlayer("buyer"));
    EXPECT_FALSE(server.hasPlayer("deleted"));
    EXPECT_FALSE(server.hasPlayer("onlooker"));
    EXPECT_FALSE(server.hasPlayer("stranger1400"));
}

TEST(Server, LosesNothingInACrash) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("left.db");
    // Opens the copy with a server of its own, as after a restart, while the first server goes on
    // using the original.
    const auto countAfterCrash = [&](const char* accid) {
        LocalServer server(host.options(copy));
        return server.account(accid)["server_test"]["count"].integer();
    };
    const auto crash = [&] {  // copies what is on the disk at this moment
        // SQLite puts new transactions into the "-wal" file first, so a copy of the database file
        // alone would lack the latest ones.
        for (const char* part : {"", "-wal"})
            std::filesystem::copy_file(file + part, copy + part, std::filesystem::copy_options::overwrite_existing);
    };
    LocalServer server(host.options(file));
    TestClient a(server, Channel::game), b(server, Channel::game);
    a.logIn("a");
    b.logIn("b");
    callLink(server, "test_count", {}, identity("b"));
    for (int i = 1; i <= 10; ++i) {
        callLink(server, "test_count");
        crash();
        EXPECT_EQ(countAfterCrash("b"), 1);
        ASSERT_EQ(countAfterCrash("a"), i);
        if (i == 4) {
            // Copies again because the check above has opened the copy with a server, which may
            // have changed its files.
            crash();
            // The crash came while the log was being written.
            std::filesystem::resize_file(copy + "-wal", std::filesystem::file_size(copy + "-wal") - 10);
            // Without its last 10 bytes the newest transaction is incomplete. SQLite ignores it,
            // and the account is as it was one call earlier: 3 instead of 4.
            EXPECT_EQ(countAfterCrash("a"), i - 1);
        }
        // Lets the server's timed work run once in the middle, so the later rounds also check a
        // crash after it.
        if (i == 5) host.advance(1);
    }
}

TEST(Server, WritesOnlyWhatHasChanged) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    LocalServer server(host.options(file));
    // Fills the write-ahead log with the changes of 100 accounts, as a measure for the change of a
    // single one.
    for (int i = 0; i < 100; ++i) {
        const std::string name = "player" + std::to_string(i);
        TestClient player(server, Channel::game);
        player.logIn(name);
        callLink(server, "test_count", {}, identity(name));
    }
    const auto before = std::filesystem::file_size(file + "-wal");
    callLink(server, "test_count", {}, identity("player7"));
    // The sizes are unsigned: if the log became shorter, the difference would wrap to a huge
    // number and the check would fail.
    EXPECT_LT(std::filesystem::file_size(file + "-wal") - before, before / 20);
}

// Only recently used accounts are in memory. The others must behave the same.
TEST(Server, LoadsAccountsThatWereUnloaded) {
    ServerHost host;
    TempFolder folder;
    LocalServer server(host.options(folder.file("accounts.db")));
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int count = 1200;
    for (int i = 0; i < count; ++i) {
        // The connection ends with each round, so the account is no longer in use and may leave
        // the memory.
        TestClient player(server, Channel::game);
        player.logIn(name(i));
        callLink(server, "test_score", {{"score", i + 1}}, identity(name(i)));
    }
    host.advance(1);
    // The list must hold all 1200 players, including those whose accounts are not in memory.
    EXPECT_EQ(server.rankedList("test").size(), count);
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(count - 1), count}));
    EXPECT_EQ(server.valueOnList("test", name(7)), 8);
    EXPECT_EQ(server.readAccount(name(7))["server_test"]["score"], 8);
    // The token of an unloaded account must still be checked. Treating the account as new would
    // accept any token.
    EXPECT_EQ(callLink(server, "test_count", {}, identity(name(7), "stolen"))["code"], 1);
    EXPECT_EQ(callLink(server, "test_score", {{"score", 9000}}, identity(name(7)))["code"], 0);
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(7), 9000}));
    // The new score replaces the player's entry. A second entry would make the list one longer.
    EXPECT_EQ(server.rankedList("test").size(), count);
    server.deleteAccount(name(7));  // a deleted account leaves the ranked lists
    EXPECT_EQ(server.rankedList("test")[0], (Standing{name(count - 1), count}));
}

TEST(Server, ReadsTheFileOfAnEarlierServer) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.json");
    folder.write("accounts.json", R"({"a": {"accid": "a", "wallet": {"gold": 7}}, "b": {"accid": "b"}})");
    // The journal's changes apply on top of the main file: null deletes an account, c is new, and
    // the empty name holds the shared records. The last line was cut off in the middle of writing
    // and must be ignored, so c keeps its 8 gold.
    folder.write("accounts.json.journal", R"(
{"b":null,"c":{"accid":"c","wallet":{"gold":8}},"":{"chat":{"old":true}}}
{"c":{"accid":"c","wall)");
    // The first start reads the old files and the second reads what the first has written. Both
    // must give the same accounts.
    for (int run = 1; run <= 2; ++run) {
        LocalServer server(host.options(file));
        EXPECT_EQ(callLink(server, "test_count")["code"], 0);
        EXPECT_EQ(server.account("a")["wallet"]["gold"], 7);
        EXPECT_EQ(server.account("c")["wallet"]["gold"], 8);
        EXPECT_EQ(server.shared("chat")["old"], true);
        EXPECT_FALSE(server.hasPlayer("b"));
    }
    EXPECT_TRUE(std::filesystem::exists(file + ".before"));
}

TEST(Server, ConvertsTheTeamTiersOfOldAccounts) {
    ServerHost host;
    TempFolder folder;
    folder.write("accounts.json", R"({"a": {"accid": "a", "honours": {"team": {"tier": 30803,
        "seasons": [{"id": 30803}, {"id": 30201}, {"id": 30102}, {"id": 30125}]}}}})");
    for (int start = 1; start <= 2; ++start) {  // the second start must not convert them again
        LocalServer server(host.options(folder.file("accounts.json")));
        const Json honours = callLink(server, "team_pattern")["data"];
        EXPECT_EQ(honours["highestMatch"]["id"], 30124);
        std::vector<int64_t> seasons;
        for (const Json& season : honours["historySeason"]) seasons.push_back(season["id"].integer());
        // The old tiers 30803 and 30201 become 30124 and 30104, while 30102 and 30125 stay as they
        // are.
        EXPECT_THAT(seasons, ElementsAre(30124, 30104, 30102, 30125));
    }
}

// A chest that was won earlier keeps its old content, in the bag or in a mail. New chests have the content with which
// they are sold.
TEST(Server, KeepsTheContentOfOldChests) {
    ServerHost host;
    TempFolder folder;
    // Account a owns two old chests, one in the bag and one in the mail. Both become item 44103,
    // which gives one to open at each of the two starts.
    folder.write("accounts.json", R"({"a": {"accid": "a", "bag": {"44101": 1}, "mails": [{"key": "old", "mail_type": 1,
        "prop": [{"id": 44101, "num": 1, "parm": "10,1;13,1;16,1;11,1"}]}]}})");
    for (int start = 1; start <= 2; ++start) {
        SCOPED_TRACE(start);
        LocalServer server(host.options(folder.file("accounts.json")));
        // Tells whether the server accepts this skin as the player's choice from the chest. An
        // accepted choice uses up one chest.
        const auto canOpen = [&](const char* player, int chest, int skin) {
            const Json choice = Json::list({{{"id", skin}, {"num", 1}}});
            return callLink(server, "openBox", {{"box_id", chest}, {"num", 1}, {"reward", choice.dump()}},
                            identity(player))["code"] == 0;
        };
        if (start == 1) {
            EXPECT_EQ(callLink(server, "mail_receive_rewards", {{"mail_Key", "old"}})["code"], 0);
            // An account becomes permanent by a payment.
            callLink(server, "pay", {{"productId", 201}, {"prop_id", 211}}, identity("new"));
            // Two new chests each, one for each start. The second start must not take the
            // remaining one for an old chest and convert it.
            for (const char* player : {"a", "new"}) server.account(player).ensure("bag").addTo("44101", 2);
        }
        EXPECT_TRUE(canOpen("a", 44103, start == 1 ? 10 : 13));
        // Skin 10 belongs to the old content. The refusal must not cost a chest, or the next line
        // would fail at the second start.
        EXPECT_FALSE(canOpen("a", 44101, 10));
        for (const char* player : {"a", "new"}) EXPECT_TRUE(canOpen(player, 44101, start == 1 ? 219 : 229)) << player;
    }
}

TEST(Server, KeepsUnreadableAccountFiles) {
    ServerHost host;
    TempFolder folder;
    for (const char* text : {"{\"a\": {\"wal", "SQLite format 3"}) {
        // The extra byte is the zero at the end of the text. With it, the second text is the
        // complete 16-byte mark at the start of an SQLite file, with no database behind it.
        folder.write("accounts.db", std::string(text, std::strlen(text) + 1));
        LocalServer server(host.options(folder.file("accounts.db")));
        EXPECT_EQ(callLink(server, "test_count")["data"]["count"], 1);
        EXPECT_TRUE(server.save());
    }
    // The second unreadable file gets a different name, so it doesn't overwrite the first one that
    // was set aside.
    for (auto [file, text] :
         {std::pair{"accounts.db.broken", "{\"a\": {\"wal"}, {"accounts.db.broken2", "SQLite format 3"}}) {
        std::string content;
        // Reads up to the zero byte that was written with the text, so the content compares equal
        // to the text without it.
        std::getline(std::ifstream(folder.file(file)), content, '\0');
        EXPECT_EQ(content, text);
    }
}

TEST(Server, UndoesChangesIfTheDiskIsFull) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    // Reads both sides of a gift, what the giver counted and what the receiver got, because the
    // two must change together or not at all.
    const auto counts = [](LocalServer& server) {
        return std::pair(server.readAccount("a")["server_test"]["count"].integer(),
                         server.readAccount("b")["server_test"]["gifts"].integer());
    };
    {
        LocalServer server(host.options(file));
        TestClient a(server, Channel::game), b(server, Channel::game);
        a.logIn("a");
        b.logIn("b");
        callLink(server, "test_count", {}, identity("b"));
        EXPECT_EQ(callLink(server, "test_give", {{"to", "b"}})["code"], 0);
        b.messages.clear();
        {
            // The disk counts as full until the end of this block. The successful gift after it
            // shows that the server recovers without a restart.
            FullDisk full(4096);
            for (int i = 0; i < 3; ++i) EXPECT_NE(callLink(server, "test_give", {{"to", "b"}})["code"], 0);
            EXPECT_EQ(callLink(server, "test_read")["code"], 0);  // this changes nothing
        }
        EXPECT_EQ(counts(server), std::pair(int64_t(1), int64_t(1)));
        EXPECT_TRUE(b.messages.empty());  // the message about the undone gift must not arrive
        // Three writes failed but one line is logged, so a full disk doesn't flood the log.
        EXPECT_THAT(host.log, ElementsAre(HasSubstr("cannot be written")));
        EXPECT_EQ(callLink(server, "test_give", {{"to", "b"}})["code"], 0);
    }
    LocalServer server(host.options(file));
    EXPECT_EQ(counts(server), std::pair(int64_t(2), int64_t(2)));
}

TEST(Server, ServesPacksMapsAndPictures) {
    ServerHost host;
    TempFolder folder;
    // Number 3 is missing on purpose. The generated version below is 2, as the count ends at the
    // first gap and not at the highest number.
    for (const char* number : {"1", "2", "4"})
        folder.write(std::string("packs/gamezip/203_android_test_") + number + ".zip", "PK");
    folder.write("packs/gamezip/203_android_kept.ini", R"({"version":1})");
    folder.write("packs/games/index.html", "<html>");
    folder.write("packs/resource/v1/map7.json", R"({"id":"own"})");
    // Both files exist outside the folders that are served, so a 404 below means that the path was
    // refused and not that nothing was there.
    for (const char* outside : {"secret.txt", "packs/secret.txt"}) folder.write(outside, "secret");
    LocalServer server(host.options({}, folder.file("packs")));
    EXPECT_EQ(request(server, "GET", "/packs/gamezip/203_android_kept.ini").body, R"({"version":1})");
    EXPECT_EQ(request(server, "GET", "/packs/gamezip/203_android_test.ini").body, R"({"version":2})");
    // Without packs of this name the version is 0, not an error.
    EXPECT_EQ(request(server, "GET", "/packs/gamezip/203_ios_online.ini").body, R"({"version":0})");
    EXPECT_EQ(request(server, "GET", "/packs/gamezip/203_android_test_2.zip").body, "PK");
    // Otherwise, the browser would download the page.
    EXPECT_EQ(request(server, "GET", "/packs/games/index.html").type, "text/html");
    // There is no file for map 12, so the server makes one with that id. For map 7 the file in the
    // folder wins.
    EXPECT_EQ(Json::parse(request(server, "GET", "/app/resource/v1/map12.json").body)["id"], "12");
    EXPECT_EQ(Json::parse(request(server, "GET", "/app/resource/v1/map7.json").body)["id"], "own");
    EXPECT_EQ(request(server, "GET", "/avatar/3.png").body.substr(0, 4), "\x89PNG");
    for (const auto& [pictures, kinds] : {std::pair{"avatar", 12u}, {"photo", 12u}, {"sweet", 3u}}) {
        std::set<std::string> contents;
        for (int number = 0; number < 12; ++number)
            contents.insert(
                request(server, "GET", "/" + std::string(pictures) + "/" + std::to_string(number) + ".png").body);
        // A set keeps equal contents once, so its size is the number of different pictures among
        // the twelve addresses.
        EXPECT_EQ(contents.size(), kinds) << pictures;
    }
    WebFiles files(folder.file("packs"), "");  // Replies share the same bytes.
    for (const char* path : {"/photo/7.png", "/packs/gamezip/203_android_test_2.zip"})
        EXPECT_EQ(files.get(path).file, files.get(path).file) << path;
    // There are 12 photos and 9967 = 830 * 12 + 7, so both numbers lead to the same photo.
    EXPECT_EQ(files.get("/photo/7.png").file, files.get("/photo/9967.png").file);
    for (std::string path :
         {"/packs/gamezip/../secret.txt", "/packs/../secret.txt", "/packs/gamezip/203_android_test_3.zip",
          "/avatar/x.png", "/picture/../secret.txt", "/", "/packs/gamezip/%2e%2e/secret.txt"})
        EXPECT_EQ(request(server, "GET", path).status, 404) << path;
    // The server has the pictures whose addresses it sends.
    server.account("a").set("allEvents", true);
    for (const auto& [name, picture] : {std::pair{"userInfo", "portrait"}, {"activity_activity_list", "coin"}}) {
        const std::string reply = callLink(server, name).dump(), start = "http://127.0.0.1:9700";
        const size_t begin = reply.find(start + "/" + picture + "/");
        ASSERT_NE(begin, reply.npos) << name;
        // Cuts the path out of the reply: it starts after the server's address and ends at the
        // quote that closes the JSON text.
        const std::string path = reply.substr(begin + start.size(), reply.find('"', begin) - begin - start.size());
        EXPECT_EQ(request(server, "GET", path).type, "image/png") << path;
    }
}

TEST(Server, ServesUploadedPicturesAfterItsAddressHasChanged) {
    ServerHost host;
    TempFolder folder;
    if (std::filesystem::space(folder.path).available < (1 << 30))
        GTEST_SKIP() << "the server keeps the last gigabyte of a disk free for accounts";
    const std::string picture = WebFiles("", "").get("/avatar/1.png").bytes();
    std::string bomb = picture;  // claims to have 26,000 x 26,000 pixels
    // Bytes 16 to 23 of a PNG are its width and height, with the highest byte first. The letter is
    // 101, and in the third byte of each it adds 101 * 256 = 25,856 pixels.
    bomb[18] = bomb[22] = 'e';
    {
        LocalServer server(host.options(folder.file("accounts.json")));
        TestClient player(server, Channel::game);
        player.logIn("a");
        const auto upload = [&](const std::string& bytes, const std::string& token = "token%20of%20a") {
            return Json::parse(request(server, "POST", "/upload?accid=a&lt=" + token, bytes).body);
        };
        for (const std::string& content : {std::string("no picture"), std::string("\x89PNG and so on"), bomb})
            EXPECT_EQ(upload(content)["message"], "图片无法识别");
        for (const char* token : {"", "stolen"}) EXPECT_EQ(upload(picture, token)["code"], 1);
        // A link makes this player a guest with a valid token. That isn't enough for an upload,
        // which needs an account that has logged in.
        callLink(server, "test_count", {}, identity("nobody"));  // this player has never logged in
        EXPECT_EQ(
            Json::parse(request(server, "POST", "/upload?accid=nobody&lt=token%20of%20nobody", picture).body)["code"],
            1);
        // A minimal JPEG: the start mark, then a frame header for 16 x 16 pixels with three colour
        // components. The second part contains zero bytes, so its length 8 must be given.
        const std::string photo =
            "\xff\xd8\xff\xc0" + std::string("\0\x11\x08\0\x10\0\x10\3", 8) + std::string(40, ' ');
        // The file type comes from the content, since the upload gives no name.
        EXPECT_THAT(upload(photo)["data"]["url"].text(), testing::EndsWith(".jpg"));
        std::string url = upload(picture)["data"]["url"].text();
        EXPECT_THAT(url, HasSubstr("http://127.0.0.1:9700/picture/"));
        EXPECT_EQ(callLink(server, "test_picture", {{"picture", url}})["data"]["picture"], url);

        // A player can upload only so many pictures a minute.
        const auto countAccepted = [&] {
            int count = 0;
            for (int i = 0; i < 50; ++i) count += upload(picture)["code"] == 0;
            EXPECT_EQ(upload(picture)["message"], "图片传得太快啦，歇一会儿");
            return count;
        };
        // The uploads above count towards the current minute, so the clock moves on before
        // counting. Of 50 attempts 20 are accepted, and the next minute allows 20 again.
        host.now += 60'000;
        for (int minute = 0; minute < 2; ++minute, host.now += 60'000) EXPECT_EQ(countAccepted(), 20);
    }
    ServerOptions moved = host.options(folder.file("accounts.json"));
    moved.httpPort = 1234;
    LocalServer server(moved);
    // Sends the stored value through the link once more. The address in the reply is built from
    // the current port, so accounts stay valid when the server moves.
    std::string url = callLink(server, "test_picture",
                               {{"picture", server.account("a")["server_test"]["picture"]}})["data"]["picture"]
                          .text();
    EXPECT_THAT(url, HasSubstr("http://127.0.0.1:1234/picture/"));
    EXPECT_EQ(request(server, "GET", url.substr(url.find("/picture/"))).body, picture);
}

// Games cache pictures by their address, so it changes when an avatar is redrawn. Accounts keep the old address.
TEST(Server, StoresAvatarsUnderTheirOldAddress) {
    ServerHost host;
    LocalServer server(host.options());
    // JSON allows a slash to be written as "\/" too, and both forms must be recognised as an
    // address of this server.
    for (const std::string slash : {"/", "\\/"}) {
        for (int avatar : {0, 2}) {
            const std::string file = std::to_string(avatar) + ".png",
                              url = callLink(server, "head_portrait_list")["data"]["list"][avatar]["imgPath"].text();
            EXPECT_EQ(url, "http://127.0.0.1:9700/portrait/" + file);
            std::string body = Json{{"avatar", url}, {"publicParams", identity("a")}}.dump();
            // Steps over the inserted text. Moving on by less would find the slash of "\/" again
            // and never end.
            for (size_t at = 0; (at = body.find('/', at)) != body.npos; at += slash.size()) body.replace(at, 1, slash);
            EXPECT_EQ(Json::parse(request(server, "POST", "/link/modifyUserInfo", body).body)["code"], 0) << body;
            // The account gets a placeholder for the server's address, and the folder "avatar"
            // where the game was sent "portrait".
            EXPECT_EQ(server.account("a")["user"]["figure_url"], "{host}/avatar/" + file) << body;
        }
    }
}

TEST(Server, RefusesPicturesOnAFullDisk) {
    TempFolder folder;
    WebFiles files("", folder.file("pictures"));
    const std::string picture = files.get("/avatar/1.png").bytes();
    // The second argument is the free space that must be available. If it isn't, the result is an
    // empty address.
    EXPECT_EQ(files.storePicture(picture, UINTMAX_MAX), "");  // no disk has so much room
    EXPECT_EQ(files.get(files.storePicture(picture, 1)).status, 200);
}

TEST(ServerMoney, NeverFallsBelowZero) {
    Json account{{"wallet", {{"gold", 100}, {"diamonds", 5}}}, {"bag", {{"45001", 2}}}};
    struct Case {
        Goods price;
        const char* refusal;
    };
    // In the second case there is enough gold but too few diamonds, and the gold must stay. In the
    // fourth, the same item is listed twice, so 1 + 2 = 3 are needed and 2 are there. In the
    // fifth, gold as a number and gold as an item add up to 120. Negative amounts are refused
    // because charging them would give goods away.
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
    // A price equal to everything the account has is allowed and leaves exactly zero.
    EXPECT_EQ(charge(account, {.gold = 100, .diamonds = 5, .props = {{45001, 2}}}), "");
    EXPECT_EQ(account["wallet"].dump(), R"({"gold":0,"diamonds":0,"coin":0})");
    EXPECT_EQ(propCount(account, 45001), 0);
}

TEST(ServerMoney, AddsRewardsToTheAccount) {
    Json account = Json::object();
    // Gold given as an item is added to the wallet, 5 + 2 = 7, and doesn't appear among the items.
    // The two entries of 45002 are combined into one.
    Json record =
        reward(account, 1000, {.gold = 5, .props = {{ItemId::gold, 2}, {45002, 1}, {45002, 1}, {ItemId::vipDay, 2}}});
    EXPECT_EQ(record["gold"], 7);
    EXPECT_EQ(record["prop"].dump(), R"([{"id":45002,"num":2},{"id":45012,"num":2}])");
    EXPECT_EQ(account["wallet"]["gold"], 7);
    EXPECT_EQ(propCount(account, 45002), 2);
    EXPECT_EQ(vipSeconds(account, 1000), 2 * 86400);
    // The time is in milliseconds and the result in seconds. At the very end of the two days
    // nothing is left.
    EXPECT_EQ(vipSeconds(account, 1000 + 2 * 86400'000LL), 0);
    reward(account, 1000, {.props = {{ItemId::vipWeek, 1}, {ItemId::vipMonth, 1}}});  // in addition to the two days
    // The periods add up: 2 days, 7 for the week and 31 for the month make 40.
    EXPECT_EQ(vipSeconds(account, 1000), 40 * 86400);
    reward(account, 1000, {.props = {{ItemId::vipForever, 1}}});
    // -1 stands for a membership without an end, however late the time.
    EXPECT_EQ(vipSeconds(account, 1'000'000'000'000'000), -1);
}

TEST(ServerMoney, ExtendsALentSkinUntilItIsWon) {
    constexpr int kSkin = 10, kSkinForADay = 1110;
    Json account = Json::object();
    // The default -1 separates a skin that has no entry from 0, which marks a skin the player owns
    // for good.
    const auto until = [&] { return account["skins"]["until"][std::to_string(kSkin)].integer(-1); };
    for (int day = 1; day <= 2; ++day) {
        reward(account, 1000, {.props = {{kSkinForADay, 1}}});
        // The second day starts where the first ends, not at the time of the reward: the ends are
        // 86,401,000 and 172,801,000.
        EXPECT_EQ(until(), 1000 + day * 86400'000LL);
    }
    // The order matters: first the skin is won, and then a further day of lending must not turn it
    // back into a lent one.
    for (int item : {kSkin, kSkinForADay}) {
        reward(account, 1000, {.props = {{item, 1}}});
        EXPECT_EQ(until(), 0) << item;
    }
}

TEST(ServerMoney, UsesTheItemThatExpiresFirst) {
    const auto card = [](int64_t limit) { return Json{{"id", ItemId::timedReviveCard}, {"num", 1}, {"limit", limit}}; };
    Json account{{"timedItems", Json::list({card(5), card(30), card(20)})}};
    const auto counts = [&] {
        std::string text;
        for (const Json& item : account["timedItems"]) text += item["num"].text();
        return text;
    };
    // The limits are in seconds and the time 10,000 is in milliseconds, so the card with limit 5
    // has expired and is passed over. The card with limit 20 goes first and the one with 30
    // second, although it stands earlier in the list. Then just the expired card is left, and the
    // use fails.
    for (const char* expected : {"110", "100"}) {
        EXPECT_TRUE(useTimed(account, 10'000, ItemId::timedReviveCard));
        EXPECT_EQ(counts(), expected);
    }
    EXPECT_FALSE(useTimed(account, 10'000, ItemId::timedReviveCard));
}
