// The chat connection. A watchdog builds it anew when a heartbeat stays without an answer.

#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/features/chat/ChatHistory.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/Handlers.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/requests/Reports.h"
#include "src/player/User.h"

namespace {
constexpr double kHeartbeatTimeout = 4;

Connection connection(Connection::chat,
                      {NativeCommand::connectChatSocket, NativeCommand::disChatConnect, NativeCommand::checkChatSocket,
                       Messages::ChatHeartbeat, "[socket chat] 已经连接了，忽略再次连接",
                       "[socket chat] 正在连接中，请稍后···", "停止聊天心跳包"},
                      SocketChatClient::isConnecting);
int watchdog = 0;
}  // namespace

namespace SocketChatClient {
void connect() {
    const bool desktop = shell().platform() == Platform::windows;
    if (!desktop && !PM.serverPortChat.known()) {
        AM::reportConnectSocketInfo(AM::ConnectReport::noAddress,
                                    {{"userReleaseLink", PM.userReleaseLink}, {"status", "start chatsocket"}});
        return Events::dispatch(TM::UPDATE_ResetconnectGame);
    }
    if (!connection.mayConnect()) return;
    stopDelay();  // a new connection owes no answer to an old heartbeat
    if (desktop) {
        const SET::Server& chosen = SET::serverChat[size_t(SET::serverChatSel - 1)];
        return connection.open(chosen.ip, chosen.port);
    }
    connection.open(PM.serverPortChat.ip, PM.serverPortChat.port);
    AM::reportConnectSocketInfo(AM::ConnectReport::chat, {{"ip", PM.serverPortChat.ip},
                                                          {"port", PM.serverPortChat.port},
                                                          {"connect", 1},
                                                          {"userReleaseLink", PM.userReleaseLink}});
}

void sendData(SocketMessage message) { connection.send(message); }
void disConnect() {
    stopDelay();
    connection.close();
}
bool checkSocket() { return connection.isConnected(); }
void startHeartPing() { connection.startHeartbeat(startDelay); }
void stopHeartPing() { connection.stopHeartbeat(); }

void startDelay() {
    Node* root = MainScene::root();
    if (watchdog || !root) return;
    watchdog = root->after(kHeartbeatTimeout, [] {
        watchdog = 0;
        stopHeartPing();
        disConnect();
        connect();
    });
}

void stopDelay() {
    if (MainScene::root()) MainScene::root()->cancel(watchdog);
    watchdog = 0;
}
}  // namespace SocketChatClient

void connectChatSuccess() {
    Connection::dropAllOverlays();
    SocketChatClient::isConnecting = false;
    ChatHistory::chatId.clear();  // until the login is answered nobody would hear what is said
    const bool test = shell().platform() == Platform::windows && SET::testUserData.isTest;
    SocketChatClient::sendData({.key = Messages::LoginInChat,
                                .value = {{"appTypeId", std::to_string(SET::apptypeid)},
                                          {"accid", test ? SET::testUserData.accid : PD::user.accid},
                                          {"appver", test ? SET::testUserData.appver : "1.1.1"},
                                          {"nickname", PD::user.nick},
                                          {"headUrl", PD::user.headUrl},
                                          {"areaid", 1},
                                          {"serverId", 1},
                                          {"publicParams", PD::publicParam}},
                                .tip = "请求聊天登录"});
    connection.awaitLogin(SocketChatClient::connect);
}

void resetChatConnect() {
    connection.dropOverlays();
    if (!PM.autoConnect) return;
    SocketChatClient::isConnecting = false;
    connection.scheduleReconnect(SocketChatClient::connect);
}
