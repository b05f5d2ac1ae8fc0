// The connection to the chat server. A watchdog reconnects if a heartbeat isn't answered in time.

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
// In seconds, counted from the heartbeat that started the watchdog.
constexpr double kHeartbeatTimeout = 4;

Connection connection(Connection::chat,
                      {NativeCommand::connectChatSocket, NativeCommand::disChatConnect, NativeCommand::checkChatSocket,
                       Messages::ChatHeartbeat, "[socket chat] 已经连接了，忽略再次连接",
                       "[socket chat] 正在连接中，请稍后···", "停止聊天心跳包"},
                      SocketChatClient::isConnecting);
int watchdog = 0;
}  // namespace

namespace SocketChatClient {
// Opens the connection, on Windows to the server chosen in the settings and elsewhere to the
// address in `PM`. If that address isn't known, it reports this, sends an event and doesn't try to
// connect.
void connect() {
    const bool desktop = shell().platform() == Platform::windows;
    if (!desktop && !PM.serverPortChat.isKnown()) {
        AM::reportConnectSocketInfo(AM::ConnectReport::noAddress,
                                    {{"userReleaseLink", PM.userReleaseLink}, {"status", "start chatsocket"}});
        return Events::dispatch(TM::UPDATE_ResetconnectGame);
    }
    // Comes before stopDelay(), so that a refused attempt leaves the watchdog of the present
    // connection running.
    if (!connection.mayConnect()) return;
    stopDelay();  // an old heartbeat won't be answered on a new connection
    if (desktop) {
        // `serverChatSel` counts from 1, so 1 selects the first server. A 0 would wrap around to a
        // huge index.
        const SET::Server& server = SET::serverChat[size_t(SET::serverChatSel - 1)];
        return connection.open(server.ip, server.port);
    }
    connection.open(PM.serverPortChat.ip, PM.serverPortChat.port);
    AM::reportConnectSocketInfo(AM::ConnectReport::chat, {{"ip", PM.serverPortChat.ip},
                                                          {"port", PM.serverPortChat.port},
                                                          {"connect", 1},
                                                          {"userReleaseLink", PM.userReleaseLink}});
}

void sendData(SocketMessage message) { connection.send(message); }
// Stops the watchdog too. Otherwise it would reopen a connection that was closed on purpose.
void disConnect() {
    stopDelay();
    connection.close();
}
bool checkSocket() { return connection.isConnected(); }
void startHeartPing() { connection.startHeartbeat(startDelay); }
void stopHeartPing() { connection.stopHeartbeat(); }

// A running watchdog isn't restarted, so later heartbeats can't postpone it. If one at 0 s starts
// it and another follows at 3 s, it still fires at 4 s unless stopDelay() is called.
void startDelay() {
    Node* root = MainScene::root();
    if (watchdog || !root) return;
    watchdog = root->after(kHeartbeatTimeout, [] {
        // The timer has fired, so its number is no longer valid. The heartbeat stays off until
        // onLoggedIn() starts it again on the new connection.
        watchdog = 0;
        stopHeartPing();
        disConnect();
        connect();
    });
}

// The number is reset even without a root view, because startDelay() refuses to start while it
// isn't 0.
void stopDelay() {
    if (MainScene::root()) MainScene::root()->cancel(watchdog);
    watchdog = 0;
}
}  // namespace SocketChatClient

// Logs in on a fresh connection. The reply goes to onLoggedIn(), which fills `chatId` again and
// thereby lets messages out.
void connectChatSuccess() {
    Connection::dropAllOverlays();
    SocketChatClient::isConnecting = false;
    ChatHistory::chatId.clear();  // no message can be sent before the login's reply
    // The test account replaces the player's id and version on Windows only, while name and
    // picture remain the player's own.
    const bool isTest = shell().platform() == Platform::windows && SET::testUserData.isTest;
    SocketChatClient::sendData({.key = Messages::LoginInChat,
                                .value = {{"appTypeId", std::to_string(SET::apptypeid)},
                                          {"accid", isTest ? SET::testUserData.accid : PD::user.accid},
                                          {"appver", isTest ? SET::testUserData.appver : "1.1.1"},
                                          {"nickname", PD::user.nick},
                                          {"headUrl", PD::user.headUrl},
                                          {"areaid", 1},
                                          {"serverId", 1},
                                          {"publicParams", PD::publicParam}},
                                .tip = "请求聊天登录"});
    connection.awaitLogin(SocketChatClient::connect);
}

// The overlays go in either case, but a new attempt is scheduled only if `autoConnect` is set.
void resetChatConnect() {
    connection.dropOverlays();
    if (!PM.autoConnect) return;
    SocketChatClient::isConnecting = false;
    connection.scheduleReconnect(SocketChatClient::connect);
}
