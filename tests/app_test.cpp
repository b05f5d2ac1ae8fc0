// Tests the whole program with a minimal game: the connection to the servers, scripted replies, and reproducible runs.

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
// Connects to the game server, and sends a request at each tap.
struct SmallGame {
    App app{{.engine = {.headless = true}}};
    Driver driver{app};
    std::vector<std::string> received;
    std::ostringstream out;

    SmallGame() {
        Ref<Node> scene = Layouts::load("hall/hall");
        scene->find("btn_friend")->onClick([this] { ask(); });
        native().bind({.onNativeEvent =
                           [this](int key, const std::string&) { received.push_back("event " + std::to_string(key)); },
                       .onNativeNet =
                           [this](int, int id, const std::string& body) {
                               received.push_back("message " + std::to_string(id) + " " + body);
                           }});
        Stage::run(scene);
        driver.wait(0.1);
    }
    void ask() {
        Json envelope{{"method", "nativeRequest_v2"}, {"url", "{host}/link/shop_list"}, {"params", Json{{"tab", 1}}}};
        shell().postMessage(envelope.dump(), [this](const std::string& reply) { received.push_back(reply); });
    }
    // Reads the port of the running server and hands it to the game as the address to connect to.
    // `port` is used right after `runOnServer`, so this counts on the function having run by the
    // time that call returns; otherwise, 0 would be sent.
    void connect() {
        int port = 0;
        app.runOnServer([&](LocalServer& server) { port = server.options().gamePort; });
        native().call(NativeCommand::connectSocket, Json{{"ip", "127.0.0.1"}, {"port", port}}.dump());
    }
    // Returns an empty string when the command succeeds and a text about the problem otherwise, so
    // tests compare it with "". What a command prints goes to `out` instead.
    std::string play(const std::string& line) { return driver.play(line, out); }
};

TEST(App, ReachesTheServerInGameTime) {
    SmallGame game;
    game.connect();
    game.driver.wait(0.2);
    EXPECT_THAT(game.received, ElementsAre("event " + std::to_string(NativeCommand::connectSocket)));
    native().call(Messages::HeartBeat, "{}");
    EXPECT_EQ(game.play("tap btn_friend"), "");
    EXPECT_EQ(game.play("expect sent link shop_list*\"tab\":1"), "");
    EXPECT_EQ(game.play("expect sent game 1 {}"), "");
    game.driver.wait(0.5);
    EXPECT_THAT(game.received,
                Contains(testing::MatchesRegex("message 1 [1-9][0-9]")));  // milliseconds until the reply
    EXPECT_THAT(game.received, Contains(HasSubstr("\"code\":0")));
    // Cleared so that `ElementsAre` sees the notices of the lost connection alone.
    game.received.clear();
    EXPECT_EQ(game.play("drop game"), "");
    game.driver.wait(0.5);
    EXPECT_THAT(game.received, ElementsAre("event " + std::to_string(NativeCommand::resetConnect)));
}

TEST(App, RepliesFollowTheScript) {
    SmallGame game;
    game.play("reply shop_list {\"code\":7}");
    game.play("tap btn_friend");
    game.driver.wait(0.5);
    // The scripted reply has arrived after half a second. The second one is delayed by 3 seconds:
    // after 2.5, the list still has one entry, and after 3.5 it has two. `clear` then brings back
    // the usual code 0.
    game.play("delay shop_list 3");
    game.play("tap btn_friend");
    game.driver.wait(2.5);
    EXPECT_THAT(game.received, ElementsAre(HasSubstr("\"code\":7")));
    game.driver.wait(1);
    EXPECT_EQ(game.received.size(), 2u);
    game.play("clear");
    game.play("tap btn_friend");
    game.driver.wait(0.5);
    EXPECT_THAT(game.received.back(), HasSubstr("\"code\":0"));
}

TEST(App, ParsesTheServerAddress) {
    struct Case {
        const char *address, *host, *links;
    };
    // Without a port, 9700 is used. Brackets around an IPv6 address are dropped for the host, but
    // kept or added in the link. The last case has none, so the part after the last colon, 9800,
    // is taken as the port.
    const Case cases[] = {{"127.0.0.1", "127.0.0.1", "http://127.0.0.1:9700"},
                          {"127.0.0.1:9800", "127.0.0.1", "http://127.0.0.1:9800"},
                          {"[::1]", "::1", "http://[::1]:9700"},
                          {"[::1]:9800", "::1", "http://[::1]:9800"},
                          {"::1:9800", "::1", "http://[::1]:9800"}};
    for (const Case& c : cases) {
        App app{{.engine = {.headless = true}, .server = c.address}};
        EXPECT_EQ(app.address().host, c.host) << c.address;
        EXPECT_EQ(app.phone().options().server, c.links) << c.address;
    }
}

// Otherwise, each start would download and cache all portraits again.
TEST(App, ServerReusesItsPort) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    // The app is a temporary that is destroyed at the end of the return statement, so its port is
    // free again before the next call. The folder outlives it, and through it one app can learn
    // which port the previous one had.
    const auto port = [&] { return App({.engine = {.silent = true, .writablePath = folder.path}}).address().http; };
    const int first = port();
    EXPECT_EQ(port(), first);
    int second = 0;
    {
        // While `other` holds the first port, the app has to choose a second one. After the block
        // the first is free again, yet the app stays with the one it used last.
        NetworkServer other({.httpPort = first});
        second = port();
        EXPECT_NE(second, first);
    }
    EXPECT_EQ(port(), second);
}

TEST(App, ScriptsReadAndChangeTheAccount) {
    SmallGame game;
    EXPECT_EQ(game.play("account shop.visits 3"), "");
    EXPECT_EQ(game.play("account shop"), "");
    EXPECT_THAT(game.out.str(), HasSubstr("\"visits\": 3"));
    // `visits` holds a number, so a path that goes on below it has no target, and the answer names
    // the path that was not found.
    EXPECT_THAT(game.play("account shop.visits.often 3"), HasSubstr("no shop.visits.often"));
}

// Plays a short script, and returns everything that was sent and received, and a hash of the last screenshot.
std::string playAndTrace() {
    SmallGame game;
    for (const char* line :
         {"tap btn_friend", "wait 0.3", "drag modeWj 40 200", "background 30", "tap btn_friend", "wait 1"}) {
        EXPECT_EQ(game.play(line), "") << line;
    }
    std::string file = Files::writablePath() + "run.png", trace;
    EXPECT_TRUE(game.driver.shot(file));
    for (const std::string& line : game.app.sent()) trace += line + "\n";
    for (const std::string& line : game.received) trace += line + "\n";
    return trace + md5(Files::read(file).value_or(""));
}

TEST(App, ScriptsAreReproducible) {
    std::string first = playAndTrace();
    EXPECT_EQ(first, playAndTrace());
    // Two empty traces would be equal, too. This shows that the request was really recorded.
    EXPECT_THAT(first, HasSubstr("link shop_list"));
}
}  // namespace
