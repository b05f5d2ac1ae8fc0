// Tests the game's connections: after a loss at any moment, with slow servers, and after a logout.

#include "engine/base/Clock.h"
#include "engine/text/Text.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/connection/WifiNode.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/player/Events.h"
#include "tests/logged_in.h"

namespace {
using Connections = LoggedIn;
// The tests recognise the dialog by its button: shown() looks for this name, and tap() presses the
// same node.
constexpr const char* kNetworkDialog = "btn_connect";

// Names of a command or a message in the results of `sent` and `takeSent`.
std::string command(int id) { return "native " + std::to_string(id); }
// The prefix tells the channels apart in the record of sent lines. A scripted name has only the
// number.
std::string gameMessage(int id) { return "game " + std::to_string(id); }
std::string chatMessage(int id) { return "chat " + std::to_string(id); }
// The name of a message in a ServerScript.
std::string scripted(int id) { return "#" + std::to_string(id); }

// Every round loses the connection twice: once to start a reconnect, and once more around the
// moment when that reconnect runs.
TEST_F(Connections, ReconnectAfterALossAtAnyMoment) {
    // Each round breaks the connection one tick later: while connecting, connected, logging in, and logged in.
    for (int ticks = 0; ticks < 12; ++ticks) {
        for (Channel channel : {Channel::game, Channel::chat}) {
            disconnect(channel);
            // A reconnect starts about two seconds after a loss. Round 0 therefore breaks the
            // connection again after 2.0 seconds, and round 11 does so 11 ticks later.
            driver.wait(2.0 + double(ticks) / Clock::kTicksPerSecond);
            disconnect(channel);
            driver.wait(8);
            // Losses add up over the rounds, and every third loss on the game channel asks the
            // player. So the dialog comes only in some rounds, and there the connection stays down
            // until the button is tapped.
            if (driver.shown(kNetworkDialog)) {
                EXPECT_TRUE(driver.tap(kNetworkDialog));
                driver.wait(3);
            }
            EXPECT_TRUE(isConnected()) << ticks;
            EXPECT_FALSE(hasLoadingOverlay()) << ticks;
            EXPECT_EQ(app.state(), "hall");
        }
    }
}

// The game reports losses to the server, but the player needn't know.
TEST_F(Connections, LossesShowNoToast) {
    EXPECT_EQ(play("fail log_match"), "");
    // Two losses stay below the third one, which would open the network dialog. The eight looks
    // cover four seconds after each loss, and so the reconnect after about two.
    for (int i = 0; i < 2; ++i) {
        disconnect(Channel::game);
        for (int j = 0; j < 8; ++j) {
            driver.wait(0.5);
            EXPECT_FALSE(driver.shown("TipPanel"));
        }
    }
    // Without this check, the test would also pass if the game had reported nothing.
    EXPECT_TRUE(app.takeSent("log_match"));
}

// In a match against the computer, the server of an earlier match with other players isn't connected again.
TEST_F(Connections, NetworkChangeReconnectsGameAndChat) {
    PM.serverPortFight = PM.serverPort;
    MainScene::status = MainScene::fight;
    // Reading the record empties it, so the counts below contain only what the network change
    // causes.
    app.sent();
    EXPECT_EQ(play("push networkChange {}"), "");
    driver.wait(2);
    // The map is const and has no operator[], so the loop below looks up a command with contains()
    // first and takes a missing one as 0.
    const auto counts = countSent();
    // The status was set directly, without a change of scene, so the test puts it back itself once
    // the commands are counted.
    MainScene::status = MainScene::hall;
    for (const auto& [connect, times] : {std::pair{NativeCommand::connectSocket, 1},
                                         {NativeCommand::connectChatSocket, 1},
                                         {NativeCommand::connectFightSocket, 0}})
        EXPECT_EQ(counts.contains(command(connect)) ? counts.at(command(connect)) : 0, times) << connect;
    EXPECT_TRUE(isConnected());
}

TEST_F(Connections, EveryThirdLossAsksThePlayer) {
    // One loss per round: the third and the sixth must ask, which also shows that the count starts
    // again after a question.
    for (bool isAsked : {false, false, true, false, false, true}) {
        LoadMg::showLoad();  // as for a request on its way: the overlay must not cover the dialog
        disconnect(Channel::game);
        // These two waits enclose the pause of about two seconds after a loss. At 1.9 seconds
        // nothing may be asked yet; at 2.4 seconds the dialog must be there if it is this loss's
        // turn.
        driver.wait(1.9);
        EXPECT_FALSE(driver.shown(kNetworkDialog));
        driver.wait(0.5);
        EXPECT_EQ(driver.shown(kNetworkDialog), isAsked);
        if (isAsked) {
            // While the question is open, the client doesn't connect by itself. Only the tap
            // starts the attempt, and with it the overlay returns.
            EXPECT_FALSE(SocketClient::checkSocket());
            EXPECT_FALSE(hasLoadingOverlay());
            EXPECT_TRUE(driver.tap(kNetworkDialog));
            EXPECT_TRUE(hasLoadingOverlay());
        }
        driver.wait(1);
        EXPECT_TRUE(isConnected());
        // No request ever removes the overlay from the start of the round, so a successful
        // reconnect has to end it.
        EXPECT_FALSE(hasLoadingOverlay());
    }
}

TEST_F(Connections, ScreensCanSuppressTheNetworkDialog) {
    // The flags differ in one point: both suppress the dialog, but only forceNoShowNet also
    // suppresses the loading overlay. The pointer lets the loop set, compare and reset the flag in
    // turn.
    for (bool* suppresses : {&PM.forceNoShowNet, &PM.forceNoShowResetNet}) {
        *suppresses = true;
        // Four losses are one more than the three that would normally bring up the dialog.
        for (int loss = 0; loss < 4; ++loss) {
            disconnect(Channel::game);
            EXPECT_EQ(driver.waitUntil([&] { return hasLoadingOverlay(); }, 2.5), suppresses != &PM.forceNoShowNet);
            driver.wait(1);
            EXPECT_TRUE(isConnected());
            EXPECT_FALSE(driver.shown(kNetworkDialog));
        }
        *suppresses = false;
    }
    // Suppressed losses must not stay in the count, or a later screen could ask after fewer than
    // three losses of its own.
    EXPECT_EQ(PM.resetConnectNum, 0);
}

TEST_F(Connections, DisconnectCancelsPlannedReconnects) {
    disconnect(Channel::game);
    disconnect(Channel::chat);
    driver.wait(1);  // each would reconnect after another second
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    driver.wait(10);
    EXPECT_FALSE(SocketClient::checkSocket() || SocketChatClient::checkSocket());

    SocketClient::connect();
    SocketChatClient::connect();
    driver.wait(1);
    // Heartbeats go out every five seconds, and the watchdog gives up four seconds after one. The
    // logout at about 6.5 seconds after connecting thus falls between the heartbeat at 5 and the
    // watchdog at 9, which must not connect again.
    app.script(scripted(Messages::ChatHeartbeat), {.action = ServerScript::Action::drop});
    driver.wait(5.5);  // the watchdog waits for the reply to a heartbeat
    SocketChatClient::disConnect();
    driver.wait(10);
    EXPECT_FALSE(SocketChatClient::checkSocket());
}

TEST_F(Connections, ChatReconnectsIfAHeartbeatIsNotAnswered) {
    struct Case {
        double replySeconds;
        bool reconnects;
    };
    // The two cases lie on either side of the limit of four seconds for a reply.
    for (const auto& [replySeconds, reconnects] : {Case{3.8, false}, Case{4.2, true}}) {
        app.sent();
        app.script(scripted(Messages::ChatHeartbeat), {.action = ServerScript::Action::delay, .seconds = replySeconds});
        // Ten seconds are enough for the worst case: up to five until the next heartbeat, and four
        // more until the watchdog acts.
        driver.wait(10);
        // The watchdog closes the chat before it reconnects, so this command shows whether it
        // acted.
        EXPECT_EQ(app.takeSent(command(NativeCommand::disChatConnect)), reconnects) << replySeconds;
        app.clearScripts();
        driver.wait(6);
        EXPECT_TRUE(isConnected());
    }
}

TEST_F(Connections, ReconnectIfTheLoginIsNotAnswered) {
    for (const auto& [channel, login, heartbeat] :
         {std::tuple{Channel::game, Messages::LoginIn, gameMessage(Messages::HeartBeat)},
          {Channel::chat, Messages::LoginInChat, chatMessage(Messages::ChatHeartbeat)}}) {
        // The delay is far longer than the test, so the server accepts the connection but the
        // login gets no answer.
        EXPECT_EQ(play("delay " + scripted(login) + " 9999"), "");
        disconnect(channel);
        driver.wait(5);
        EXPECT_EQ(play("clear"), "");
        // The login that was left unanswered must be given up and repeated within this time,
        // without another loss to trigger it.
        driver.wait(20);
        // The result is dropped on purpose: this empties the record before the window that is
        // measured.
        countSent();
        driver.wait(6);
        // A heartbeat shows that the login is complete. None would mean that it was never
        // repeated, and more than one could come from a timer of an earlier attempt.
        EXPECT_EQ(countSent()[heartbeat], 1) << login;
    }
}

// The game and chat servers accept connections, but answer no message.
void silenceServers(App& app) {
    // The loop relies on the numbering: it silences every id from HeartBeat to ChatHeartbeat,
    // inclusive. A message with a number outside this range is not affected.
    for (int id = Messages::HeartBeat; id <= Messages::ChatHeartbeat; ++id)
        app.script(scripted(id), {.action = ServerScript::Action::drop});
}

TEST_F(Connections, ASilentServerBlocksNoScreenForEver) {
    for (const auto& [state, screen] : {std::pair{MainScene::hall, ""},
                                        {MainScene::hall, "PigSkipPanel"},  // the farm reconnects without a question
                                        {MainScene::skip, ""},
                                        {MainScene::mini, ""}}) {
        SCOPED_TRACE(std::string(MainScene::stateName(state)) + screen);
        EXPECT_EQ(play("fail fight_resurrection_popup"), "");  // otherwise, the match would begin
        PM.fightMode = fightMode_dj;
        MainScene::gotoScene(state);
        if (*screen) Panels::open(screen);
        driver.wait(4);
        // Earlier rounds and the change of scene may have left a count. The times below hold only
        // if it starts at zero.
        PM.resetConnectNum = 0;
        silenceServers(app);
        disconnect(Channel::game);
        disconnect(Channel::chat);
        // The unanswered attempts have to add up before the player is asked, so the dialog must
        // appear between 30 and 50 seconds after the loss.
        EXPECT_FALSE(driver.waitUntil([&] { return driver.shown(kNetworkDialog); }, 30));
        EXPECT_TRUE(driver.waitUntil([&] { return driver.shown(kNetworkDialog); }, 20));
        // Meanwhile, the game tries again and again to log in to the chat.
        EXPECT_FALSE(driver.waitUntil([&] { return hasLoadingOverlay(); }, 20)) << "covers the dialog";
        // The servers must answer again before the tap, because the tap starts a new attempt at
        // once.
        app.clearScripts();
        tap(kNetworkDialog);
        driver.wait(20);
        EXPECT_TRUE(isConnected());
        EXPECT_FALSE(hasLoadingOverlay());
        EXPECT_FALSE(driver.shown(kNetworkDialog));
    }
}

TEST_F(Connections, ASilentServerDoesNotDisturbAMatch) {
    silenceServers(app);
    disconnect(Channel::game);
    // The match must start while a reconnect is under way, so that there is an overlay which it
    // has to get rid of.
    EXPECT_TRUE(driver.waitUntil([&] { return hasLoadingOverlay(); }, 3));
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    EXPECT_TRUE(reach("fight"));
    playAll({"native auto"});  // the snake stays alive, so there is no offer of a revival
    // In the hall, the dialog would appear within 50 seconds, so a minute is long enough to notice
    // it here. ASSERT stops at the first second that fails.
    for (int second = 0; second < 60; ++second) {
        ASSERT_FALSE(hasLoadingOverlay() || driver.shown(kNetworkDialog)) << second;
        driver.wait(1);
    }
}

TEST_F(Connections, ReconnectedChatIgnoresTheOldHeartbeat) {
    app.script(scripted(Messages::ChatHeartbeat), {.action = ServerScript::Action::drop});
    // From this moment, a watchdog waits for a reply that never comes. The loss that follows must
    // cancel it, or it would break the new connection about two seconds after the reconnect.
    ASSERT_TRUE(driver.waitUntil([&] { return app.takeSent(chatMessage(Messages::ChatHeartbeat)); }));
    disconnect(Channel::chat);
    app.clearScripts();
    driver.wait(6);
    EXPECT_EQ(countSent()[command(NativeCommand::connectChatSocket)], 1);
}

TEST_F(Connections, ConnectIsNotSentTwice) {
    SocketClient::connect();  // already connected
    EXPECT_EQ(countSent()[command(NativeCommand::connectSocket)], 0);
    SocketClient::disConnect();
    SocketClient::connect();
    // The second call comes while the first attempt is still under way, and must not send another
    // command.
    SocketClient::connect();
    EXPECT_EQ(countSent()[command(NativeCommand::connectSocket)], 1);
    driver.wait(1);
    EXPECT_TRUE(isConnected());
    EXPECT_FALSE(hasLoadingOverlay());
}

TEST_F(Connections, HeartbeatsRunWhileConnected) {
    // This start value is recognisable: if the indicator still shows it later, no heartbeat has
    // measured the delay.
    PD::heart_delay_time = 5000;
    WifiNode::create({.parent = MainScene::root(), .showTime = true});
    // Heartbeats are due after 5, 10 and 15 seconds; the extra half second leaves room for the
    // third.
    driver.wait(15.5);
    EXPECT_NE(driver.text("txtnode"), "5000ms");
    auto counts = countSent();
    EXPECT_EQ(counts[gameMessage(Messages::HeartBeat)], 3);
    EXPECT_EQ(counts[chatMessage(Messages::ChatHeartbeat)], 3);
    for (const std::string& connect :
         {command(NativeCommand::connectSocket), command(NativeCommand::connectChatSocket)})
        EXPECT_EQ(counts[connect], 0);  // no reconnect was necessary
    EXPECT_GT(PD::heart_delay_time, 0);
    SocketClient::disConnect();
    // Two heartbeats would fall into these 11 seconds if the timer survived the logout.
    driver.wait(11);
    EXPECT_EQ(countSent()[gameMessage(Messages::HeartBeat)], 0);
}

TEST_F(Connections, LoginSendsThePlayersParameters) {
    // In this raw string, \n is an escape of JSON, so the parsed value contains a real line break.
    // The login must drop it along with the blanks, even inside nested values: "x \n y" becomes
    // "xy".
    PD::setPublicParam(R"({"ttaccid":"100001","login_token":"mine","userinfo":{"a": "b c"},"refqid":"x \n y",
                           "isDebug":true,"list":[1,2],"ver":203})");
    disconnect(Channel::game);
    driver.wait(3);
    std::string login;
    for (const std::string& line : app.sent()) {
        if (line.starts_with(gameMessage(Messages::LoginIn))) login = line.substr(line.find('{'));
    }
    const Json body = Json::parse(login);
    EXPECT_EQ(body["accId"].text(), "100001");
    EXPECT_EQ(body["appTypeId"], Json("100010"));
    EXPECT_EQ(body["os"].text(), "Android");
    std::map<std::string, Json> parameters;
    // The server gets a list of name and info pairs. Every info is text, so the checks below
    // compare true, 203 and the list with their written forms.
    for (const Json& parameter : body["parameter"]) parameters[parameter["name"].text()] = parameter["info"];
    EXPECT_EQ(parameters["refqid"], Json("xy"));
    EXPECT_EQ(parameters["userinfo"], Json(R"({"a":"bc"})"));
    EXPECT_EQ(parameters["isDebug"], Json("true"));
    EXPECT_EQ(parameters["list"], Json("[1,2]"));
    EXPECT_EQ(parameters["ver"], Json("203"));
}

// --- The loading overlay

TEST_F(Connections, EachReplyRemovesOneOverlay) {
    SocketClient::sendData({.key = Messages::CONF_SETTING});
    SocketClient::sendData({.key = Messages::RED_DOT_LIST});
    EXPECT_TRUE(hasLoadingOverlay());
    // Only the slow reply keeps the overlay up: it is still there after 0.5 seconds, and gone
    // after 1.5.
    app.script(scripted(Messages::RED_DOT_LIST), {.action = ServerScript::Action::delay, .seconds = 1});
    SocketClient::sendData({.key = Messages::RED_DOT_LIST});
    driver.wait(0.5);
    EXPECT_TRUE(hasLoadingOverlay());
    driver.wait(1);
    EXPECT_FALSE(hasLoadingOverlay());

    // The overlay of an unanswered message ends, too, although the server answers others in the meantime.
    app.script(scripted(Messages::CONF_SETTING), {.action = ServerScript::Action::drop, .times = 1});
    SocketClient::sendData({.key = Messages::CONF_SETTING});
    // The other requests go out after 4, 8 and 12 seconds. They must not prolong the wait for the
    // unanswered one, whose overlay has to be gone after 16.
    for (int i = 0; i < 3; ++i) {
        driver.wait(4);
        SocketClient::sendData({.key = Messages::RED_DOT_LIST});
        EXPECT_TRUE(hasLoadingOverlay());
    }
    driver.wait(4);
    EXPECT_FALSE(hasLoadingOverlay());

    LoadMg::showLoad();  // of another request
    // Nobody asked for these two messages, so they must not take away the overlay that belongs to
    // another request.
    sendFromServer(Messages::RED_DOT_LIST, Json::object());
    sendFromServer(Messages::HeartBeat, Json::object());
    EXPECT_TRUE(hasLoadingOverlay());
    LoadMg::removeLoad();
    EXPECT_FALSE(hasLoadingOverlay());
}

// --- The indicator of the connection's quality

using WifiNodeTest = ScreenTest;

TEST_F(WifiNodeTest, ShowsThreeGrades) {
    Node* holder = root->add<Node>();
    Node* placeholder = holder->add<Node>();
    placeholder->setPosition({30, 40});
    PD::heart_delay_time = 0;
    Ref<WifiNode> wifi = WifiNode::create({.node = placeholder, .showTime = true});
    // The indicator takes the placeholder's place in the parent as well as its position, so there
    // is still one child.
    EXPECT_EQ(holder->children().size(), 1u);
    EXPECT_EQ(wifi->position(), (Vec2{30, 40}));
    struct Case {
        double delay;
        const char* text;
        Color color;
    };
    // Below 50 is green, 50 to 100 inclusive is yellow, and more is red. The text cuts off
    // decimals and stops at 9999, but the colour follows the exact value: 100.5 reads "100ms" and
    // is red, while 100 is yellow.
    for (auto [delay, text, color] : {Case{49.9, "49ms", {0, 255, 0}},
                                      {50, "50ms", {255, 255, 0}},
                                      {100, "100ms", {255, 255, 0}},
                                      {100.5, "100ms", {255, 0, 0}},
                                      {12345, "9999ms", {255, 0, 0}}}) {
        PD::heart_delay_time = delay;
        AM::ELDis(TM::UPDATE_WIFI, delay);
        auto time = wifi->find<Text>("txtnode");
        EXPECT_EQ(time->text(), text);
        EXPECT_EQ(time->style().color, color) << delay;
    }
}
}  // namespace
