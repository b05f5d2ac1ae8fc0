// Tests messages that the game server sends by itself, such as red dots, windows and settings.

#include <gmock/gmock.h>

#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "server/Requests.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/PopupService.h"
#include "src/screens/hall/RedMgr.h"
#include "tests/harness.h"

namespace {
using testing::ElementsAre;

// Plays the server's side towards a game that waits in the hall: it pushes messages and checks the
// red dots, windows, settings and events that follow, and what the game answers. The fixture links
// two empty windows to the module ids used in the pushed texts and then forgets the messages sent
// during the login. `push` delivers a message and gives the game time to handle it. `sent` takes
// the matching messages out of the record, so a later count covers only newer ones.
constexpr int kWindow = 9001, kOtherWindow = 9002;
// Defined outside the tests so that the names are known before the fixture links them to their
// ids. An empty window is enough, since only opening and closing matter.
Panels::Entry window("PushTestWindow", [](const Json&) { return make<BaseGame>(); });
Panels::Entry otherWindow("PushTestOther", [](const Json&) { return make<BaseGame>(); });

struct Pushes : testing::Test, PlayedGame {
    // Uses EXPECT because the ASSERT macros return from the function, which GoogleTest doesn't
    // allow in a constructor.
    Pushes() {
        start();
        EXPECT_TRUE(reach("hall"));
        driver.wait(1);
        ModuleMgr::registModule(kWindow, "PushTestWindow");
        ModuleMgr::registModule(kOtherWindow, "PushTestOther");
        app.sent();
    }
    void push(int message, const char* body) {
        EXPECT_TRUE(app.push(std::to_string(message), Json::parse(body)));
        driver.wait(0.2);
    }
    // Counts messages by removing them, so asking again gives 0 until the game sends more. An
    // empty pattern accepts any body.
    int sent(int message, const std::string& pattern = "") {
        int count = 0;
        while (app.takeSent("game " + std::to_string(message) + "*" + pattern)) ++count;
        return count;
    }
    Node* open(const char* name) { return Panels::layer()->find(name); }
};

// --- Red dots

TEST_F(Pushes, RedDotsFollowTheServer) {
    Node *early = MainScene::root()->add<Node>(), *second = MainScene::root()->add<Node>();
    // Several controls can share one id. Register returns a number for each, which UnRegister
    // needs to release just that one.
    RedMgr::Register(RedMgr::ID_100101, early);
    const int control = RedMgr::Register(RedMgr::ID_100101, second);
    EXPECT_TRUE(early->visible());  // unchanged until the server sends its state
    // A visibility of 2 hides the dot and 1 shows it. The entry with anchor 0 belongs to no
    // control here and must not disturb the one after it.
    push(Messages::GAME_PUSH_RED_DOT,
         R"({"dots": [{"anchor": 0, "visibility": 1}, {"anchor": 100101, "visibility": 2}]})");
    EXPECT_FALSE(early->visible() || second->visible());
    Node* late = MainScene::root()->add<Node>();
    // A control registered later takes over the last known state at once, without a new message.
    RedMgr::Register(RedMgr::ID_100101, late);
    EXPECT_FALSE(late->visible());
    RedMgr::UnRegister(RedMgr::ID_100101, control);
    // `late` is removed without being unregistered, so the next push also meets a control that is
    // gone. `second` was unregistered and stays hidden.
    late->remove();
    // The anchor is a text this time, and it must be understood like the number.
    push(Messages::GAME_PUSH_RED_DOT, R"({"dots": [{"anchor": "100101", "visibility": 1}]})");
    EXPECT_TRUE(early->visible());
    EXPECT_FALSE(second->visible());
    RedMgr::HiddenRed(RedMgr::ID_100101);
    EXPECT_FALSE(early->visible());
}

TEST_F(Pushes, ReloadsRedDotsAfterAReconnect) {
    Node* dot = MainScene::root()->add<Node>();
    RedMgr::Register(RedMgr::ID_100305, dot);
    ASSERT_EQ(play("drop game"), "");
    // The dot's state changes while the game is disconnected, so no push can bring it. The game
    // has to ask for the dots and the settings again, once each, after it has reconnected.
    ASSERT_EQ(play("account redDots.100305 2"), "");
    driver.wait(5);
    EXPECT_EQ(sent(Messages::RED_DOT_LIST), 1);
    EXPECT_EQ(sent(Messages::CONF_SETTING), 1);
    EXPECT_FALSE(dot->visible());
    push(Messages::GAME_PUSH_RED_DOT, R"({"dots": [{"anchor": 100305, "visibility": 1}]})");
    EXPECT_TRUE(dot->visible());
    // Tells the server that the player has seen the dot. The wait leaves time for the answer that
    // hides it.
    RedService::c2sRedOperate(RedMgr::ID_100305);
    driver.wait(0.5);
    EXPECT_FALSE(dot->visible());
}

// --- Windows

TEST_F(Pushes, OpensOneWindowAtATime) {
    push(Messages::GAME_PUSH_POPUP, R"({"sceneId": 1, "moduleId": 9001, "id": 5, "popupUniqId": "a"})");
    EXPECT_TRUE(open("PushTestWindow"));
    EXPECT_EQ(sent(Messages::POPUP_ACK, "\"id\":5,\"popupUniqId\":\"a\",\"ackType\":1"), 1);
    push(Messages::GAME_PUSH_POPUP, R"({"sceneId": 1, "moduleId": 9002, "id": 6, "popupUniqId": "b"})");
    push(Messages::GAME_PUSH_POPUP, R"({"sceneId": 2, "moduleId": 9002, "id": 7, "popupUniqId": "c"})");
    // While the first window is open the others wait, and they aren't acknowledged before they
    // open.
    EXPECT_FALSE(open("PushTestOther"));
    EXPECT_EQ(sent(Messages::POPUP_ACK), 0);
    // Closing a window makes the game look for the next one that suits the hall.
    open("PushTestWindow")->remove();
    driver.wait(0.2);
    EXPECT_TRUE(open("PushTestOther"));
    EXPECT_EQ(sent(Messages::POPUP_ACK, "\"popupUniqId\":\"b\""), 1);
    open("PushTestOther")->remove();
    driver.wait(0.2);
    EXPECT_FALSE(open("PushTestOther"));  // scene 2 is the results screen
}

TEST_F(Pushes, HallPopupsWaitForPushedWindows) {
    push(Messages::GAME_PUSH_POPUP, R"({"sceneId": 1, "moduleId": 9001, "id": 5, "popupUniqId": "a"})");
    PD::state.sign_pop = false;
    HallPanel::current()->pops.addPopQueueLayer(Pop::Sign);
    AM::showNextPop();
    EXPECT_FALSE(open("SignPanel"));
    // Closing the pushed window is enough to go on with the hall's own popups. showNextPop isn't
    // called a second time.
    open("PushTestWindow")->remove();
    driver.wait(0.2);
    EXPECT_TRUE(open("SignPanel"));
}

TEST_F(Pushes, DoesNotOpenAWindowTwice) {
    const char* list = R"({"events": [{"sceneId": 1, "moduleId": 9001, "id": 5, "popupUniqId": "a"}]})";
    push(Messages::POPUP_LIST, list);
    // The same list arrives again while the window is open. It must be neither acknowledged twice
    // nor queued, or the window would come back after closing.
    push(Messages::POPUP_LIST, list);
    EXPECT_EQ(sent(Messages::POPUP_ACK), 1);
    open("PushTestWindow")->remove();
    driver.wait(0.2);
    EXPECT_FALSE(open("PushTestWindow"));
    // If the player has opened the window, it is only acknowledged.
    ModuleMgr::tryOpenModule(kWindow, -1);
    push(Messages::POPUP_LIST, list);
    EXPECT_EQ(sent(Messages::POPUP_ACK), 1);
    open("PushTestWindow")->remove();
    driver.wait(0.2);
    EXPECT_FALSE(open("PushTestWindow"));
    // An unknown window is also acknowledged, and doesn't keep the next one from opening.
    push(Messages::POPUP_LIST, R"({"events": [{"sceneId": 1, "moduleId": 9003, "id": 8, "popupUniqId": "z"},
                                              {"sceneId": 1, "moduleId": 9001, "id": 9, "popupUniqId": "y"}]})");
    driver.wait(1);
    // One for the unknown 9003 and one for 9001, which opens after it.
    EXPECT_EQ(sent(Messages::POPUP_ACK), 2);
    EXPECT_TRUE(open("PushTestWindow"));
}

TEST_F(Pushes, TellsTheServerWhetherThePlayerWasAway) {
    // Sends one request and checks its body. `sent` also takes the request out, so the next call
    // can't count it again.
    auto requestPopups = [this](const char* expectedBody) {
        PopupService::c2sPopupList();
        EXPECT_EQ(sent(Messages::POPUP_LIST, expectedBody), 1);
        driver.wait(0.5);
    };
    requestPopups("{\"isFirst\":false}");  // the hall sent the first request when it opened
    driver.background(3);
    // Being in the background makes only the next request count as the first. The one after it
    // says false again.
    requestPopups("{\"isFirst\":true}");
    requestPopups("{\"isFirst\":false}");
    PopupService::model.isResultToMain = true;
    PopupService::model.checkResultToMain();
    // The first call uses up the flag, so the second sends nothing and only one PAGE_SWITCH goes
    // out.
    PopupService::model.checkResultToMain();
    EXPECT_EQ(sent(Messages::PAGE_SWITCH, "{}"), 1);
}

// --- Settings and business messages

TEST_F(Pushes, AppliesTheServersSettings) {
    // Only item 4 is known. Of the three costs below, -1 and the unknown 77 are therefore left
    // out, and one remains.
    GD::items.fill(Json::parse(R"({"4": {"itemName": "钻石"}})"));
    SystemModel model;
    EXPECT_EQ(model.getFamilyNameLength(), 1);
    EXPECT_FALSE(model.getValue("a"));
    model.decodeFamilySystemConfig(Json::parse(
        R"({"familyConfig": {"createCost": [{"itemId": 4, "itemNum": 300}, {"itemId": -1}, {"itemId": 77}], "nameLimit": 7, "maxFamilyLevel": "10"},
            "others": [{"key": "a", "value": 1}, {"key": "a", "value": 2}], "itemShopTabs": [{"tagName": "家族", "coinTypes": [64]}]})"));
    ASSERT_EQ(model.getFamilyCreateCostItemVo().size(), 1u);
    EXPECT_EQ(model.getFamilyCreateCostItemVo()[0].itemNum, 300);
    EXPECT_EQ(model.getFamilyMaxLevel(), 10);
    // The key is sent twice and the first value wins. Numbers come back as text here, while the
    // level sent as the text "10" is read as a number.
    EXPECT_EQ(model.getValue("a"), "1");
    // An empty list still leaves one tab, but the next message, which has no list at all, leaves
    // none.
    model.decodeFamilySystemConfig(Json::parse(R"({"itemShopTabs": []})"));
    EXPECT_EQ(model.getTabList().size(), 1u);
    model.decodeFamilySystemConfig(Json::parse(R"({"familyConfig": {"nameLimit": 8}})"));
    EXPECT_EQ(model.getFamilyNameLength(), 8);
    EXPECT_TRUE(model.getTabList().empty());
    EXPECT_EQ(SystemService::model.getFamilyNameLength(), 7);  // the game's own model, loaded at the login
}

TEST_F(Pushes, DispatchesBusinessMessages) {
    std::vector<std::string> events;
    Events::listen(MainScene::root(), TM::GET_PLAYER_INFO_SUCCESS, [&](const Event&) { events.push_back("players"); });
    Events::listen(MainScene::root(), TM::GET_COMMON_MSG,
                   [&](const Event& event) { events.push_back(event.value["biz"].text()); });
    SystemService::c2sSendCommonMsg(SystemService::BizId::COMMON_QUERY_USER, R"({"userIds": ["100001"]})");
    driver.wait(0.5);
    // The order matters: the players are stored before the general event goes out, so a listener
    // to it can already look them up.
    EXPECT_THAT(events, ElementsAre("players", "common_query_user"));
    EXPECT_TRUE(ChatHistory::knowsPlayer("100001"));
    events.clear();
    // A body that can't be read gives no "players" event, but the general event still goes out.
    push(Messages::RAW_BIZ_REQ, R"({"biz": "common_query_user", "body": "no JSON"})");
    push(Messages::RAW_BIZ_PUSH, R"({"biz": "family_invite", "body": "{}"})");
    EXPECT_THAT(events, ElementsAre("common_query_user", "family_invite"));
}
}  // namespace
