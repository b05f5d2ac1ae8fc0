// Logs in to the match server and loads the match's map.

#include <algorithm>

#include "engine/io/Files.h"
#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Download.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FightOverlay.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/windows/BaseGame.h"
#include "src/player/User.h"

namespace {
constexpr int kMapTries = 3;
constexpr const char* kNoMap = "地图加载失败，请稍后再试";
enum RoomState { notStarted, starting, running };

void login() {
    const bool isTest = shell().platform() == Platform::windows && SET::testUserData.isTest;
    SocketFightClient::sendData({.key = Messages::CrossLogin,
                                 .value = {{"accid", isTest ? SET::testUserData.accid : PD::user.accid}},
                                 .tip = "请求战斗登录"});
}

// Shows only one dialog, even if the connection fails again meanwhile.
void backToHall(const std::string& reason) {
    static Weak<Node> dialog;
    if (::isValid(dialog)) return;
    dialog = Weak<Node>(DialogMg::showDialog(
        reason,
        {.showType = DialogMg::okOnly, .func = [] { MainScene::switchLater(MainScene::hall); }, .isFailure = true}));
}

void rejoin(const Json& room) {
    if (room["roomId"].integer() == 0) {  // the match ended while the player was away
        SocketFightClient::disConnect();
        SocketClient::connect();
        return backToHall(LG::gameIsOver);
    }
    switch (room["state"].integer()) {
        case notStarted:
        case starting:
            return;
        case running:
            if (FightOverlay* fight = FightOverlay::current()) fight->reGetGameData();
            return;
        default:
            // The server sends `info` only if its match rules differ from the game's. Neither side knows which are
            // older.
            return backToHall(room["info"].isSet() ? LG::otherVersion : LG::exitWithNoDo);
    }
}

int requestedType = 0;  // type of the configuration that was requested last
// number of the last login to the match server; a map that loads for an earlier one is ignored
int matchLoginNumber = 0;

bool isInMatch() { return MainScene::status == MainScene::skip || MainScene::status == MainScene::fight; }

void enterRoom(const Json& room) {
    if (MainScene::status == MainScene::skip) MainScene::gotoScene(MainScene::fight);
    else if (MainScene::status == MainScene::fight) rejoin(room);
}

void fetchMap(const Json& room, int tries) {
    const std::string version = room["mapversion"].text(), file = "map" + room["mapid"].text() + ".json";
    AM::loadFile(
        SET::host + "/app/resource/" + version + "/" + file, "resource/" + version + "/", file,
        [room, number = matchLoginNumber](bool present) {
            if (present && number == matchLoginNumber) enterRoom(room);
        },
        [room, tries, number = matchLoginNumber] {
            if (number != matchLoginNumber || !isInMatch()) return;
            if (tries > 1) fetchMap(room, tries - 1);
            else backToHall(kNoMap);
        });
}

void onLoggedIn(const Json& room) {
    ++matchLoginNumber;
    SocketFightClient::startHeartPing();
    const Json &version = room["mapversion"], &map = room["mapid"];
    PM.devMapId = map.text();
    if (!version.isSet() || !map.isSet() || (map.integer() == 0 && map.text() == "0")) return enterRoom(room);
    // Both come from the server and become part of a path.
    const std::string id = map.text();
    const bool isNumber = !id.empty() && std::all_of(id.begin(), id.end(), [](char c) { return c >= '0' && c <= '9'; });
    if (!Files::isPlainName(version.text()) || !isNumber) {
        if (isInMatch()) backToHall(kNoMap);
        return;
    }
    PM.mapConfUrl = version.text() + "/map" + map.text() + ".json";
    fetchMap(room, kMapTries);
}

// For the black-hole mode, requests the next map configuration that is missing. If there is none, logs in.
void continueLogin() {
    if (PM.fightMode == fightMode_devour) {
        for (const auto& [type, arrived] : PM.fight_DevConf) {
            if (arrived) continue;
            requestedType = type;
            return SocketFightClient::sendData(
                {.key = Messages::GetDataInfo, .value = {{"getType", type}}, .tip = "请求黑洞地图配置"});
        }
    }
    login();
}

void onConfiguration(const Json& reply) {
    const int type = int(reply["getType"].integer());
    PM.fight_DevConf[PM.fight_DevConf.contains(type) ? type : requestedType] = true;
    continueLogin();
}

MainAssist::Service service("MainAssistFight", [] {
    // The connection belongs to one match. The next match may run on another server.
    Events::listen(MainScene::root(), TM::SCENE_LEFT, [](const Event&) {
        if (!isInMatch()) SocketFightClient::disConnect();
    });
    registerHandlers({{Messages::GetDataInfo, onConfiguration, "请求战斗配置表"},
                      {Messages::CrossLogin, onLoggedIn, "战斗登录响应"}});
});
MainAssist::OnFightConnected connected(continueLogin);
}  // namespace
