// Tests the connection to the match server: a match begins, loses the connection, continues, and ends.

#include "server/features/Matches.h"
#include "src/base/hub/TagMg.h"
#include "src/features/phone/NativeBridge.h"
#include "tests/logged_in.h"

namespace {
// Names the login message for scripted replies. In the list of sent messages the same login
// appears as "fight " and the number.
const std::string kLogin = "#" + std::to_string(Messages::CrossLogin);  // at the match server

// The tests enter a match with startMatch(), cut the connection with disconnect(), and script the
// login replies which decide how the client goes on.
class RoomMatch : public LoggedIn {
protected:
    RoomMatch() {
        app.runOnServer([](LocalServer& server) {
            // Directs the client to the match port of the server that runs inside the test,
            // instead of one from a server list.
            PM.serverPortFight = {server.options().host, server.options().fightPort};
        });
    }
    // Sets the reply of the match server to the login.
    void scriptLogin(const char* reply) { app.script(kLogin, {.body = Json::parse(reply)}); }
    // Takes a short cut past the buttons of the hall and opens the connection itself. It doesn't
    // check the result, because some tests expect the login to fail; use isInMatch() for that.
    void startMatch(FightMode mode = fightMode_team) {
        PM.fightMode = mode;
        MainScene::gotoScene(MainScene::skip);
        SocketFightClient::connect();
        driver.wait(0.5);
    }
    // Both parts are needed: after a lost connection the screen can still be the match while the
    // socket is gone.
    bool isInMatch() { return app.state() == "fight" && SocketFightClient::checkSocket(); }
};

// A match can end by the result screen, by a change to the hall, or by an event of the black hole
// mode. All three must close the connection for good.
TEST_F(RoomMatch, TheConnectionEndsWithTheMatch) {
    void (*const ends[])() = {[] { onNativeEvent(TM::NativeEventKey::showFinish, "{}"); },
                              [] { MainScene::gotoScene(MainScene::hall); },
                              [] { onNativeEvent(TM::NativeEventKey::devour_exitRoot, R"({"isTimeOver":1})"); }};
    for (auto end : ends) {
        startMatch();
        EXPECT_TRUE(isInMatch());
        end();
        // Leaves time for an attempt to connect again, which would be wrong after the end of the
        // match.
        driver.wait(5);
        EXPECT_FALSE(SocketFightClient::checkSocket());
        EXPECT_FALSE(SocketFightClient::isConnecting);
        // Not each of the three ends leads to the hall by itself, and the next round has to start
        // from there.
        MainScene::gotoScene(MainScene::hall);
    }
}

// In the test environment, the tables of room matches come from the server.
TEST_F(RoomMatch, TheTestEnvironmentLoadsItsConfigurationOnce) {
    PM.userReleaseLink = false;
    // The first match requests the tables; the second one must use those already loaded.
    for (const bool loads : {true, false}) {
        PM.intoGroup = true;
        PM.fightMode = fightMode_team;
        MainScene::gotoScene(MainScene::skip);
        EXPECT_TRUE(reach("fight", 15));
        // takeSent() also removes the message it finds, so the request of the first round can't be
        // mistaken for one of the second.
        EXPECT_EQ(bool(app.takeSent("gameConfig")), loads);
        MainScene::gotoScene(MainScene::hall);
    }
}

// The reply to the second login decides. State 2 resumes the running game, state 1 goes on without
// the command to resume, 3 means that the match is over, and 4 that the versions differ. A room id
// that is 0 or missing outweighs the state: the player was away too long.
TEST_F(RoomMatch, AfterALostConnectionTheMatchContinuesOrLeadsToTheHall) {
    struct Case {
        const char* loginReply;
        const char* text;  // of the dialog; empty: the match continues
        bool resumes = false;
    };
    for (const Case& c : {Case{R"({"roomId":5,"state":2})", "", true},
                          {R"({"roomId":5,"state":1})", ""},
                          {R"({"roomId":5,"state":3})", "对局已结束"},
                          {R"({"roomId":5,"state":4,"info":"游戏有新版本"})", "版本不同"},
                          {R"({"roomId":0,"state":2})", "你离开太久"},
                          {R"({"state":2})", "你离开太久"}}) {
        SCOPED_TRACE(c.loginReply);
        scriptLogin(R"({"roomId":5,"state":1})");
        startMatch();
        // Must be set between the first login and the loss of the connection, as the client logs
        // in again by itself within the 3 seconds below.
        scriptLogin(c.loginReply);
        disconnect(Channel::fight);
        driver.wait(3);
        EXPECT_FALSE(hasLoadingOverlay());
        EXPECT_EQ(driver.shown("DialogPanel"), *c.text != 0);
        // An empty text is found at position 0 of any string, so this check passes by itself if no
        // dialog is expected.
        EXPECT_NE(driver.text("DialogPanel").find(c.text), std::string::npos) << driver.text("DialogPanel");
        if (*c.text) driver.tap("btn_qd");
        else EXPECT_TRUE(isInMatch());
        EXPECT_EQ(bool(app.takeSent("native " + std::to_string(NativeCommand::reConnectGame))), c.resumes);
        driver.wait(0.5);
        EXPECT_EQ(app.state(), *c.text ? "hall" : "fight");
        MainScene::gotoScene(MainScene::hall);
        app.clearScripts();
    }
}

// The server drops the player while the client is still on its way into the match. The refusal and
// the later loss of the connection could each open a dialog, but the player should see one.
TEST_F(RoomMatch, ARefusedPlayerSeesOneDialog) {
    playAll({"tap modeZd", "wait 2", "tap btn_start", "wait for SkipPanel_1 20"});
    app.runOnServer([](LocalServer& server) { Matches::of(server).leave(PD::user.accid); });
    EXPECT_TRUE(reach("fight", 20));
    driver.wait(15);
    disconnect(Channel::fight);
    driver.wait(5);
    int dialogs = 0;
    // Counts the children by hand, since a search by name would not reveal a second dialog.
    for (Node* node : MainScene::root()->children()) dialogs += node->name() == "DialogPanel";
    EXPECT_EQ(dialogs, 1);
    driver.wait(1);
    EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
    // Time for a late dialog to appear in the hall.
    driver.wait(5);
    EXPECT_EQ(app.state(), "hall");
    EXPECT_FALSE(driver.shown("DialogPanel"));
}

// Entering the scene is enough to send the request to join, so this test opens no match
// connection.
TEST_F(RoomMatch, JoinsWithTheSkinsWornInTheHall) {
    PD::user.skinID = 7;
    PD::user.fightSkin = 2003;
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    driver.wait(0.2);
    // The pattern stops after the second skin, so the fields that follow may change freely.
    EXPECT_TRUE(app.takeSent("game " + std::to_string(Messages::JoInRoom) + R"( {"skinId":7,"killSkinId":2003,)"));
}

TEST_F(RoomMatch, ALostLoginReplyBlocksNothing) {
    // Drops one reply only, so that the login after the reconnection gets its answer.
    app.script(kLogin, {.action = ServerScript::Action::drop, .times = 1});
    startMatch();
    EXPECT_TRUE(hasLoadingOverlay());
    disconnect(Channel::fight);
    driver.wait(0.1);
    // The overlay belonged to the login that was lost with the connection. It must go at once, not
    // when the next login succeeds.
    EXPECT_FALSE(hasLoadingOverlay());
    driver.wait(3);
    EXPECT_TRUE(isInMatch());
    EXPECT_FALSE(hasLoadingOverlay());
}

// The login is needed for each new connection, but the configuration is kept by the client, so a
// reconnection must not request it again.
TEST_F(RoomMatch, TheBlackHoleLoadsItsConfigurationOnce) {
    startMatch(fightMode_devour);
    const std::string configuration = "fight " + std::to_string(Messages::GetDataInfo),
                      login = "fight " + std::to_string(Messages::CrossLogin);
    auto requests = countSent();
    EXPECT_EQ(requests[configuration], 1);
    EXPECT_EQ(requests[login], 1);
    disconnect(Channel::fight);
    driver.wait(3);
    // Counts from the previous call on, and thus just the messages of the reconnection.
    requests = countSent();
    EXPECT_EQ(requests[configuration], 0);
    EXPECT_EQ(requests[login], 1);
}

// The first reply names a map whose file can't be loaded. The other two contain "../" in the id or
// the version. All three must end in a dialog that leads back to the hall, not in a match without
// a map.
TEST_F(RoomMatch, AMissingMapLeadsToTheHall) {
    for (const char* loginReply : {R"({"roomId":5,"state":1,"mapid":3,"mapversion":"v9"})",
                                   R"({"roomId":5,"state":1,"mapid":"../3","mapversion":"v9"})",
                                   R"({"roomId":5,"state":1,"mapid":3,"mapversion":"../v9"})"}) {
        SCOPED_TRACE(loginReply);
        app.script("/app/resource/v9/map3.json", {.action = ServerScript::Action::fail, .times = 3});
        scriptLogin(loginReply);
        startMatch();
        driver.wait(2);
        EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
        driver.wait(0.2);
        EXPECT_EQ(app.state(), "hall");
        // Removes the failure of the map file, which would otherwise also hit the successful
        // attempt after the loop.
        app.clearScripts();
    }
    scriptLogin(R"({"roomId":5,"state":1,"mapid":3,"mapversion":"v9"})");  // the map can be loaded now
    startMatch();
    driver.wait(1);
    EXPECT_TRUE(isInMatch());
    // The path is built from the version and the id: "v9" and 3 give "v9/map3.json".
    EXPECT_EQ(PM.mapConfUrl, "v9/map3.json");
}
}  // namespace
