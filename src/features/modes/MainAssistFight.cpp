// The login at a match's own server, and the map that the match is played on.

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
    const bool test = shell().platform() == Platform::windows && SET::testUserData.isTest;
    SocketFightClient::sendData({.key = Messages::CrossLogin,
                                 .value = {{"accid", test ? SET::testUserData.accid : PD::user.accid}},
                                 .tip = "请求战斗登录"});
}

// Once, however often the line breaks and comes back meanwhile.
void backToHall(const std::string& why) {
    static Weak<Node> told;
    if (::isValid(told)) return;
    told = Weak<Node>(DialogMg::showDialog(
        why,
        {.showType = DialogMg::okOnly, .func = [] { MainScene::switchLater(MainScene::hall); }, .isFailure = true}));
}

void rejoin(const Json& room) {
    if (room["roomId"].integer() == 0) {  // it ended while the player was away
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
            // A server says why only when its rules are others. Which of the two is older, neither knows.
            return backToHall(room["info"].isSet() ? LG::otherVersion : LG::exitWithNoDo);
    }
}

int requestedType = 0;  // the type of the configuration that is on its way
int logins = 0;         // a map may arrive when the player is in another match already

bool isInMatch() { return MainScene::status == MainScene::skip || MainScene::status == MainScene::fight; }

void enterRoom(const Json& room) {
    if (MainScene::status == MainScene::skip) MainScene::gotoScene(MainScene::fight);
    else if (MainScene::status == MainScene::fight) rejoin(room);
}

void fetchMap(const Json& room, int tries) {
    const std::string version = room["mapversion"].text(), file = "map" + room["mapid"].text() + ".json";
    AM::loadFile(
        SET::host + "/app/resource/" + version + "/" + file, "resource/" + version + "/", file,
        [room, mine = logins](bool present) {
            if (present && mine == logins) enterRoom(room);
        },
        [room, tries, mine = logins] {
            if (mine != logins || !isInMatch()) return;
            tries > 1 ? fetchMap(room, tries - 1) : backToHall(kNoMap);
        });
}

void loggedIn(const Json& room) {
    ++logins;
    SocketFightClient::startHeartPing();
    const Json &version = room["mapversion"], &map = room["mapid"];
    PM.devMapId = map.text();
    if (!version.isSet() || !map.isSet() || (map.integer() == 0 && map.text() == "0")) return enterRoom(room);
    // Both come from outside and become part of a path.
    const std::string id = map.text();
    const bool whole = !id.empty() && std::all_of(id.begin(), id.end(), [](char c) { return c >= '0' && c <= '9'; });
    if (!Files::isPlainName(version.text()) || !whole) {
        if (isInMatch()) backToHall(kNoMap);
        return;
    }
    PM.mapConfUrl = version.text() + "/map" + map.text() + ".json";
    fetchMap(room, kMapTries);
}

// The login at the match's own server: first the map configuration where the mode needs one.
void GetDevourConf() {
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

void configured(const Json& reply) {
    const int type = int(reply["getType"].integer());
    PM.fight_DevConf[PM.fight_DevConf.contains(type) ? type : requestedType] = true;
    GetDevourConf();
}

MainAssist::Service service("MainAssistFight", [] {
    // Its connection belongs to one match; the next one has a server of its own.
    Events::listen(MainScene::root(), TM::SCENE_LEFT, [](const Event&) {
        if (!isInMatch()) SocketFightClient::disConnect();
    });
    registerHandlers(
        {{Messages::GetDataInfo, configured, "请求战斗配置表"}, {Messages::CrossLogin, loggedIn, "战斗登录响应"}});
});
MainAssist::OnFightConnected connected(GetDevourConf);
}  // namespace
