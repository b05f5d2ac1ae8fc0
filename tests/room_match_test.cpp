// The server of a single match in the room modes: found, lost, found again, and left behind.

#include "server/features/Matches.h"
#include "src/base/hub/TagMg.h"
#include "src/features/phone/NativeBridge.h"
#include "tests/logged_in.h"

namespace {
class RoomMatch : public LoggedIn {
protected:
    RoomMatch() {
        house.runOnServer([](LocalServer& server) {
            PM.serverPortFight = {server.options().host, server.options().fightPort};
        });
    }
    // What the match's server answers to the login.
    void room(const char* reply) { house.script("#9201", {.body = Json::parse(reply)}); }
    void begin(FightMode mode = fightMode_team) {
        PM.fightMode = mode;
        MainScene::gotoScene(MainScene::skip);
        SocketFightClient::connect();
        driver.wait(0.5);
    }
    bool fighting() { return house.state() == "fight" && SocketFightClient::checkSocket(); }
};

TEST_F(RoomMatch, TheConnectionEndsWithTheMatch) {
    void (*const ends[])() = {[] { onNativeEvent(TM::NativeEventKey::showFinish, "{}"); },
                              [] { MainScene::gotoScene(MainScene::hall); },
                              [] { onNativeEvent(TM::NativeEventKey::devour_exitRoot, R"({"isTimeOver":1})"); }};
    for (auto end : ends) {
        begin();
        EXPECT_TRUE(fighting());
        end();
        driver.wait(5);
        EXPECT_FALSE(SocketFightClient::checkSocket());
        EXPECT_FALSE(SocketFightClient::isConnecting);
        MainScene::gotoScene(MainScene::hall);
    }
}

// Outside a release the tables of room matches are the server's.
TEST_F(RoomMatch, ADebugGameAsksForItsConfigurationOnce) {
    PM.userReleaseLink = false;
    for (const bool asks : {true, false}) {
        PM.intoGroup = true;
        PM.fightMode = fightMode_team;
        MainScene::gotoScene(MainScene::skip);
        EXPECT_TRUE(reach("fight", 15));
        EXPECT_EQ(bool(house.takeSent("gameConfig")), asks);
        MainScene::gotoScene(MainScene::hall);
    }
}

TEST_F(RoomMatch, ALostConnectionLeadsBackIntoTheMatchOrToTheHall) {
    struct Case {
        const char* room;
        const char* told;  // "": the match goes on
        bool resumes = false;
    };
    for (const Case& c : {Case{R"({"roomId":5,"state":2})", "", true},
                          {R"({"roomId":5,"state":1})", ""},
                          {R"({"roomId":5,"state":3})", "对局已结束"},
                          {R"({"roomId":5,"state":4,"info":"游戏有新版本"})", "版本不同"},
                          {R"({"roomId":0,"state":2})", "你离开太久"},
                          {R"({"state":2})", "你离开太久"}}) {
        SCOPED_TRACE(c.room);
        room(R"({"roomId":5,"state":1})");
        begin();
        room(c.room);
        drop(Channel::fight);
        driver.wait(3);
        EXPECT_FALSE(overlay());
        EXPECT_EQ(driver.shown("DialogPanel"), *c.told != 0);
        EXPECT_NE(driver.text("DialogPanel").find(c.told), std::string::npos) << driver.text("DialogPanel");
        if (*c.told) driver.tap("btn_qd");
        else EXPECT_TRUE(fighting());
        EXPECT_EQ(bool(house.takeSent("native " + std::to_string(NativeCommand::reConnectGame))), c.resumes);
        driver.wait(0.5);
        EXPECT_EQ(house.state(), *c.told ? "hall" : "fight");
        MainScene::gotoScene(MainScene::hall);
        house.clearScripts();
    }
}

TEST_F(RoomMatch, WhoIsNotLetInIsToldOnce) {
    playAll({"tap modeZd", "wait 2", "tap btn_start", "wait for SkipPanel_1 20"});
    house.runOnServer([](LocalServer& server) { Matches::of(server).leave(PD::user.accid); });
    EXPECT_TRUE(reach("fight", 20));
    driver.wait(15);
    drop(Channel::fight);
    driver.wait(5);
    int dialogs = 0;
    for (Node* one : MainScene::root()->children()) dialogs += one->name() == "DialogPanel";
    EXPECT_EQ(dialogs, 1);
    driver.wait(1);
    EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
    driver.wait(5);
    EXPECT_EQ(house.state(), "hall");
    EXPECT_FALSE(driver.shown("DialogPanel"));
}

TEST_F(RoomMatch, WhoJoinsIsDressedAsInTheHall) {
    PD::user.skinID = 7, PD::user.fightSkin = 2003;
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    driver.wait(0.2);
    EXPECT_TRUE(house.takeSent("game " + std::to_string(Messages::JoInRoom) + R"( {"skinId":7,"killSkinId":2003,)"));
}

TEST_F(RoomMatch, AnAnswerThatIsLostBlocksNothing) {
    house.script("#9201", {.action = ServerScript::Action::drop, .times = 1});
    begin();
    EXPECT_TRUE(overlay());
    drop(Channel::fight);
    driver.wait(0.1);
    EXPECT_FALSE(overlay());
    driver.wait(3);
    EXPECT_TRUE(fighting());
    EXPECT_FALSE(overlay());
}

TEST_F(RoomMatch, TheBlackHoleAsksForItsConfigurationOnce) {
    begin(fightMode_devour);
    auto asked = sent();
    EXPECT_EQ(asked["fight 2100"], 1);
    EXPECT_EQ(asked["fight 9201"], 1);
    drop(Channel::fight);
    driver.wait(3);
    asked = sent();
    EXPECT_EQ(asked["fight 2100"], 0);
    EXPECT_EQ(asked["fight 9201"], 1);
}

TEST_F(RoomMatch, WithoutItsMapTheMatchIsLeft) {
    for (const char* answer : {R"({"roomId":5,"state":1,"mapid":3,"mapversion":"v9"})",
                               R"({"roomId":5,"state":1,"mapid":"../3","mapversion":"v9"})",
                               R"({"roomId":5,"state":1,"mapid":3,"mapversion":"../v9"})"}) {
        SCOPED_TRACE(answer);
        house.script("/app/resource/v9/map3.json", {.action = ServerScript::Action::fail, .times = 3});
        room(answer);
        begin();
        driver.wait(2);
        EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
        driver.wait(0.2);
        EXPECT_EQ(house.state(), "hall");
        house.clearScripts();
    }
    room(R"({"roomId":5,"state":1,"mapid":3,"mapversion":"v9"})");  // now it can be had
    begin();
    driver.wait(1);
    EXPECT_TRUE(fighting());
    EXPECT_EQ(PM.mapConfUrl, "v9/map3.json");
}
}  // namespace
