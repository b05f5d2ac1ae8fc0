// The game's connections: lost at any moment, slow to answer, given up on purpose.

#include "engine/base/Clock.h"
#include "src/parts/connection/WifiNode.h"
#include "src/parts/popups/LoadPanel.h"
#include "tests/logged_in.h"

namespace {
using Connections = LoggedIn;
constexpr const char* kNetworkDialog = "btn_connect";

TEST_F(Connections, ComeBackHoweverAndWheneverTheyBreak) {
    // Each tick around a reconnect is a moment of its own: connecting, connected, logging in, logged in.
    for (int ticks = 0; ticks < 12; ++ticks) {
        for (Channel channel : {Channel::game, Channel::chat}) {
            drop(channel);
            driver.wait(2.0 + double(ticks) / Clock::kTicksPerSecond);
            drop(channel);
            driver.wait(8);
            if (driver.shown(kNetworkDialog)) {
                EXPECT_TRUE(driver.tap(kNetworkDialog));
                driver.wait(3);
            }
            EXPECT_TRUE(connected()) << ticks;
            EXPECT_FALSE(overlay()) << ticks;
            EXPECT_EQ(house.state(), "hall");
        }
    }
}

// What is only reported to the server is no business of the player's.
TEST_F(Connections, LossesSayNothingByThemselves) {
    EXPECT_EQ(play("fail log_match"), "");
    for (int i = 0; i < 2; ++i) {
        drop(Channel::game);
        for (int j = 0; j < 8; ++j) {
            driver.wait(0.5);
            EXPECT_FALSE(driver.shown("TipPanel"));
        }
    }
    EXPECT_TRUE(house.takeSent("log_match"));
}

// The arena's server of an earlier match in a room is no business of one that is played alone.
TEST_F(Connections, ANewNetworkConnectsWhatWasConnected) {
    PM.serverPortFight = PM.serverPort;
    MainScene::status = MainScene::fight;
    house.sent();
    EXPECT_EQ(play("push networkChange {}"), "");
    driver.wait(2);
    const auto calls = sent();
    MainScene::status = MainScene::hall;
    for (const auto& [connects, times] : {std::pair{"native 12001", 1}, {"native 13001", 1}, {"native 14001", 0}})
        EXPECT_EQ(calls.contains(connects) ? calls.at(connects) : 0, times) << connects;
    EXPECT_TRUE(connected());
}

TEST_F(Connections, EveryThirdLossAsksThePlayer) {
    for (bool asked : {false, false, true, false, false, true}) {
        LoadMg::showLoad();  // of a request that is still out: it would lie over the question
        drop(Channel::game);
        driver.wait(1.9);
        EXPECT_FALSE(driver.shown(kNetworkDialog));
        driver.wait(0.5);
        EXPECT_EQ(driver.shown(kNetworkDialog), asked);
        if (asked) {
            EXPECT_FALSE(SocketClient::checkSocket());
            EXPECT_FALSE(overlay());
            EXPECT_TRUE(driver.tap(kNetworkDialog));
        }
        driver.wait(1);
        EXPECT_TRUE(connected());
        EXPECT_FALSE(overlay());
    }
}

TEST_F(Connections, SomeScreensWantToHearNothingOfLosses) {
    for (bool* quiet : {&PM.forceNoShowNet, &PM.forceNoShowResetNet}) {
        *quiet = true;
        for (int loss = 0; loss < 4; ++loss) {
            drop(Channel::game);
            EXPECT_EQ(driver.waitUntil([&] { return overlay(); }, 2.5), quiet != &PM.forceNoShowNet);
            driver.wait(1);
            EXPECT_TRUE(connected());
            EXPECT_FALSE(driver.shown(kNetworkDialog));
        }
        *quiet = false;
    }
    EXPECT_EQ(PM.resetConnectNum, 0);
}

TEST_F(Connections, ALogoutEndsWhatWouldConnectAgain) {
    drop(Channel::game);
    drop(Channel::chat);
    driver.wait(1);  // both are due again in a second
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    driver.wait(10);
    EXPECT_FALSE(SocketClient::checkSocket() || SocketChatClient::checkSocket());

    SocketClient::connect();
    SocketChatClient::connect();
    driver.wait(1);
    house.script("#3007", {.action = ServerScript::Action::drop});
    driver.wait(5.5);  // a beat is out, and the watchdog waits for its answer
    SocketChatClient::disConnect();
    driver.wait(10);
    EXPECT_FALSE(SocketChatClient::checkSocket());
}

TEST_F(Connections, TheChatIsConnectedAnewWhenItsHeartStops) {
    struct Case {
        double answersAfter;
        bool anew;
    };
    for (Case c : {Case{3.8, false}, Case{4.2, true}}) {
        house.sent();
        house.script("#3007", {.action = ServerScript::Action::delay, .seconds = c.answersAfter});
        driver.wait(10);
        EXPECT_EQ(house.takeSent("native 13002"), c.anew) << c.answersAfter;
        house.clearScripts();
        driver.wait(6);
        EXPECT_TRUE(connected());
    }
}

TEST_F(Connections, AServerThatDoesNotAnswerTheLoginIsConnectedAnew) {
    for (auto [channel, login, beat] :
         {std::tuple{Channel::game, "#1001", "game 1"}, {Channel::chat, "#3001", "chat 3007"}}) {
        EXPECT_EQ(play(std::string("delay ") + login + " 9999"), "");
        drop(channel);
        driver.wait(5);
        EXPECT_EQ(play("clear"), "");
        driver.wait(20);
        sent();
        driver.wait(6);
        EXPECT_EQ(sent()[beat], 1) << login;
    }
}

TEST_F(Connections, AChatThatIsBackOwesNothingToTheOldOne) {
    house.script("#3007", {.action = ServerScript::Action::drop});
    ASSERT_TRUE(driver.waitUntil([&] { return house.takeSent("chat 3007"); }));
    drop(Channel::chat);
    house.clearScripts();
    driver.wait(6);
    EXPECT_EQ(sent()["native 13001"], 1);
}

TEST_F(Connections, AConnectIsNeverDoneTwiceAtOnce) {
    SocketClient::connect();  // it is connected
    EXPECT_EQ(sent()["native 12001"], 0);
    SocketClient::disConnect();
    SocketClient::connect();
    SocketClient::connect();
    EXPECT_EQ(sent()["native 12001"], 1);
    driver.wait(1);
    EXPECT_TRUE(connected());
    EXPECT_FALSE(overlay());
}

TEST_F(Connections, HeartbeatsRunWhileConnected) {
    PD::heart_delay_time = 5000;
    WifiNode::create({.parent = MainScene::root(), .showTime = true});
    driver.wait(15.5);
    EXPECT_NE(driver.text("txtnode"), "5000ms");
    auto beats = sent();
    EXPECT_EQ(beats["game 1"], 3);
    EXPECT_EQ(beats["chat 3007"], 3);
    for (const char* connect : {"native 12001", "native 13001"})
        EXPECT_EQ(beats[connect], 0);  // they are good as they are
    EXPECT_GT(PD::heart_delay_time, 0);
    SocketClient::disConnect();
    driver.wait(11);
    EXPECT_EQ(sent()["game 1"], 0);
}

TEST_F(Connections, TheLoginSaysWhoPlays) {
    PD::setPublicParam(R"({"ttaccid":"100001","login_token":"mine","userinfo":{"a": "b c"},"refqid":"x \n y",
                           "isDebug":true,"list":[1,2],"ver":203})");
    drop(Channel::game);
    driver.wait(3);
    std::string login;
    for (const std::string& line : house.sent()) {
        if (line.starts_with("game 1001")) login = line.substr(line.find('{'));
    }
    const Json body = Json::parse(login);
    EXPECT_EQ(body["accId"].text(), "100001");
    EXPECT_EQ(body["appTypeId"], Json("100010"));
    EXPECT_EQ(body["os"].text(), "Android");
    std::map<std::string, Json> told;
    for (const Json& one : body["parameter"]) told[one["name"].text()] = one["info"];
    EXPECT_EQ(told["refqid"], Json("xy"));
    EXPECT_EQ(told["userinfo"], Json(R"({"a":"bc"})"));
    EXPECT_EQ(told["isDebug"], Json("true"));
    EXPECT_EQ(told["list"], Json("[1,2]"));
    EXPECT_EQ(told["ver"], Json("203"));
}

// --- The loading overlay: each answer takes away what was shown for it, and no more.

TEST_F(Connections, RepliesTakeOneOverlayAwayEach) {
    SocketClient::sendData({.key = Messages::CONF_SETTING});
    SocketClient::sendData({.key = Messages::RED_DOT_LIST});
    EXPECT_TRUE(overlay());
    house.script("#" + std::to_string(Messages::RED_DOT_LIST), {.action = ServerScript::Action::delay, .seconds = 1});
    SocketClient::sendData({.key = Messages::RED_DOT_LIST});
    driver.wait(0.5);
    EXPECT_TRUE(overlay());
    driver.wait(1);
    EXPECT_FALSE(overlay());

    // One that nobody answers ends all the same, though others are answered meanwhile.
    house.script("#" + std::to_string(Messages::CONF_SETTING), {.action = ServerScript::Action::drop, .times = 1});
    SocketClient::sendData({.key = Messages::CONF_SETTING});
    for (int i = 0; i < 3; ++i) {
        driver.wait(4);
        SocketClient::sendData({.key = Messages::RED_DOT_LIST});
        EXPECT_TRUE(overlay());
    }
    driver.wait(4);
    EXPECT_FALSE(overlay());

    LoadMg::showLoad();  // of somebody else
    tell(Messages::RED_DOT_LIST, Json::object());
    tell(Messages::HeartBeat, Json::object());
    EXPECT_TRUE(overlay());
    LoadMg::removeLoad();
    EXPECT_FALSE(overlay());
}
}  // namespace
