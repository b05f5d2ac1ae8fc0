// The connection to the server of a match with other players.

#include "engine/base/Log.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/Handlers.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/requests/Reports.h"

namespace {
// Has native commands, a heartbeat message and a flag of its own, so a match can connect and
// disconnect without touching the game connection.
Connection connection(Connection::fight,
                      {NativeCommand::connectFightSocket, NativeCommand::disFightConnect,
                       NativeCommand::checkFightSocket, Messages::HeartBeat2, "[socket fight] 已经连接了，忽略再次连接",
                       "[socket fight] 正在连接中，请稍后···", "停止心跳包"},
                      SocketFightClient::isConnecting);
}

namespace SocketFightClient {
void connect() {
    if (!connection.mayConnect()) return;
    // Read again at each attempt, so a reconnect uses the address that PM holds by then.
    const ServerPort& server = PM.serverPortFight;
    // Without an address the attempt ends with a log line, before anything is opened or reported.
    if (!server.isKnown()) return Log::info("没有拿到战斗服socket的ip和port");
    Log::info("连接战斗服 " + server.ip + " " + std::to_string(server.port));
    connection.open(server.ip, server.port);
    AM::reportConnectSocketInfo(AM::ConnectReport::fight, {{"ip", server.ip}, {"port", server.port}});
}

void sendData(SocketMessage message) { connection.send(message); }
void disConnect() { connection.close(); }
bool checkSocket() { return connection.isConnected(); }
void startHeartPing() { connection.startHeartbeat(); }
}  // namespace SocketFightClient

void connectFightSuccess() {
    // Sends no login itself, unlike connectSuccess; it tells the listeners through
    // runFightConnected and, during a match, waits for the login's answer.
    SocketFightClient::isConnecting = false;
    MainAssist::runFightConnected();
    if (MainScene::status == MainScene::fight)
        connection.awaitLogin(SocketFightClient::connect);  // otherwise the match's loading screen has its own timeout
}

void resetFightConnect() {
    connection.dropOverlays();
    // With autoConnect off, a loss just removes the overlays and no new attempt follows.
    if (!PM.autoConnect) return;
    SocketFightClient::isConnecting = false;
    // Calls `connect` directly: there is no counter here and the player isn't asked, unlike with
    // the game connection.
    connection.scheduleReconnect(SocketFightClient::connect);
}
