// The whole program in one process, in game time.

#include "driver/App.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "driver/Driver.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "native/Messages.h"
#include "server/NetworkServer.h"
#include "tests/disk.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// A game in small: it logs in and asks for one link at each tap.
struct SmallGame {
    // The driver keeps a reference to the house, so the house is declared first: it is built
    // before the driver and destroyed after it.
    App house{{.engine = {.headless = true}}};
    Driver driver{house};
    std::vector<std::string> heard;
    std::ostringstream out;

    SmallGame() {
        Ref<Node> scene = Layouts::load("hall/hall");
        scene->find("btn_friend")->onClick([this] { ask(); });
        // Every entry in heard starts with "event" or "message" when it comes from here. Replies
        // to links go in as bare JSON text, so a test can tell the three apart in one list.
        native().bind(
            {.onNativeEvent = [this](int key, const std::string&) { heard.push_back("event " + std::to_string(key)); },
             .onNativeNet =
                 [this](int, int id, const std::string& body) {
                     heard.push_back("message " + std::to_string(id) + " " + body);
                 }});
        Stage::run(scene);
        driver.wait(0.1);
    }
    void ask() {
        Json envelope{{"method", "nativeRequest_v2"}, {"url", "{host}/link/shop_list"}, {"params", Json{{"tab", 1}}}};
        shell().postMessage(envelope.dump(), [this](const std::string& reply) { heard.push_back(reply); });
    }
    void connect() {
        int port = 0;
        // The port is used in the next statement, so this relies on the lambda having run before
        // runOnServer returns.
        house.runOnServer([&](LocalServer& server) { port = server.options().gamePort; });
        native().call(NativeCommand::connectSocket, Json{{"ip", "127.0.0.1"}, {"port", port}}.dump());
    }
    // Returns an empty string if the line succeeded, otherwise the reason why it failed.
    std::string play(const std::string& line) { return driver.play(line, out); }
};

TEST(House, LinksAndSocketsReachTheServerInGameTime) {
    SmallGame game;
    game.connect();
    game.driver.wait(0.2);
    // ElementsAre allows no other entries, so connecting must report exactly this one event.
    EXPECT_THAT(game.heard, ElementsAre("event 12001"));
    native().call(Messages::HeartBeat, "{}");
    EXPECT_EQ(game.play("tap btn_friend"), "");
    EXPECT_EQ(game.play("expect sent link shop_list*\"tab\":1"), "");
    EXPECT_EQ(game.play("expect sent game 1 {}"), "");
    game.driver.wait(0.5);
    // The pattern has to match the whole entry, so only times from 10 to 99 are accepted: "message
    // 1 40" passes, "message 1 5" does not.
    EXPECT_THAT(game.heard, Contains(testing::MatchesRegex("message 1 [1-9][0-9]")));  // milliseconds there and back
    EXPECT_THAT(game.heard, Contains(HasSubstr("\"code\":0")));
    game.heard.clear();
    EXPECT_EQ(game.play("drop game"), "");
    game.driver.wait(0.5);
    EXPECT_THAT(game.heard, ElementsAre("event 12004"));
}

TEST(House, AnswersFollowTheScript) {
    SmallGame game;
    game.play("reply shop_list {\"code\":7}");
    game.play("tap btn_friend");
    game.driver.wait(0.5);
    game.play("delay shop_list 3");
    game.play("tap btn_friend");
    // The second answer is due 3 seconds after its tap. After 2.5 seconds only the first one is
    // there, and one more second, 3.5 in all, brings the second.
    game.driver.wait(2.5);
    EXPECT_THAT(game.heard, ElementsAre(HasSubstr("\"code\":7")));
    game.driver.wait(1);
    EXPECT_EQ(game.heard.size(), 2u);
    game.play("clear");
    game.play("tap btn_friend");
    game.driver.wait(0.5);
    // Nothing empties heard in this test, so back() is the newest answer. Code 0 shows that
    // "clear" has removed the scripted reply.
    EXPECT_THAT(game.heard.back(), HasSubstr("\"code\":0"));
}

TEST(House, ReadsWhereAServerElsewhereIs) {
    struct Case {
        const char *given, *host, *links;
    };
    // Without a port, links go to 9700. An IPv6 host is kept bare but needs brackets inside a URL.
    // Without brackets, the text after the last colon counts as the port, so "::1:9800" is host
    // "::1" and port 9800.
    const Case cases[] = {{"127.0.0.1", "127.0.0.1", "http://127.0.0.1:9700"},
                          {"127.0.0.1:9800", "127.0.0.1", "http://127.0.0.1:9800"},
                          {"[::1]", "::1", "http://[::1]:9700"},
                          {"[::1]:9800", "::1", "http://[::1]:9800"},
                          {"::1:9800", "::1", "http://[::1]:9800"}};
    for (const Case& c : cases) {
        App house{{.engine = {.headless = true}, .server = c.given}};
        EXPECT_EQ(house.address().host, c.host) << c.given;
        EXPECT_EQ(house.phone().options().server, c.links) << c.given;
    }
}

// Or each start would fetch and keep all portraits once more.
TEST(House, InAWindowItsServerComesBackAtItsPort) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    // The App is a temporary that is gone when the lambda returns, so its port is free again for
    // the next start. All starts share one folder.
    const auto port = [&] { return App({.engine = {.silent = true, .writablePath = folder.path}}).address().http; };
    const int first = port();
    EXPECT_EQ(port(), first);
    int second = 0;
    {
        // Occupies the first port until the end of the block, which forces the game to take
        // another one.
        NetworkServer other({.httpPort = first});
        second = port();
        EXPECT_NE(second, first);
    }
    // The first port is free again by now, yet the game stays with the one it used last.
    EXPECT_EQ(port(), second);
}

TEST(House, ThePlayersRecordIsReadAndWritten) {
    SmallGame game;
    EXPECT_EQ(game.play("account shop.visits 3"), "");
    EXPECT_EQ(game.play("account shop"), "");
    EXPECT_THAT(game.out.str(), HasSubstr("\"visits\": 3"));
    // visits holds the number 3 by now, so a path cannot lead any deeper through it.
    EXPECT_THAT(game.play("account shop.visits.often 3"), HasSubstr("no shop.visits.often"));
}

// Everything that a run leaves behind: what it sent, what it heard, its last picture.
std::string traceOfARun() {
    SmallGame game;
    for (const char* line :
         {"tap btn_friend", "wait 0.3", "drag modeWj 40 200", "background 30", "tap btn_friend", "wait 1"}) {
        EXPECT_EQ(game.play(line), "") << line;
    }
    std::string file = Files::writablePath() + "run.png", trace;
    EXPECT_TRUE(game.driver.shot(file));
    for (const std::string& line : game.house.sent()) trace += line + "\n";
    for (const std::string& line : game.heard) trace += line + "\n";
    // The picture goes in as a checksum: any changed byte of the file alters the trace, but a
    // failed comparison stays short enough to read.
    return trace + md5(Files::read(file).value_or(""));
}

TEST(House, AScriptPlaysTheSameTwice) {
    std::string first = traceOfARun();
    // The first game is destroyed before the second starts, but both share one process, so state
    // left over from the first would show up as a difference.
    EXPECT_EQ(first, traceOfARun());
    // Two empty traces would be equal too, so this makes sure that something was recorded.
    EXPECT_THAT(first, HasSubstr("link shop_list"));
}
}  // namespace
