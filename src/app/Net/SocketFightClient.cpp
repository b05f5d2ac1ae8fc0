// The connection to a match's own server, in the room modes.

#include "engine/base/Log.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/app/Net/Connection.h"
#include "src/app/Net/Handlers.h"
#include "src/app/Net/SocketClient.h"
#include "src/app/Tools/AM/Reports.h"
#include "src/app/Tools/MainAssist.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/views/MainScene.h"

namespace {
// The connecting flag lives in SocketFightClient and is only lent to the wire, so the two
// functions at the end, which clear it directly, also change what mayConnect answers.
Connection wire(Connection::fight,
                {NativeCommand::connectFightSocket, NativeCommand::disFightConnect, NativeCommand::checkFightSocket,
                 Messages::HeartBeat2, "[socket fight] 已经连接了，忽略再次连接",
                 "[socket fight] 正在连接中，请稍后···", "停止心跳包"},
                SocketFightClient::isConnecting);
}

namespace SocketFightClient {
void connect() {
    if (!wire.mayConnect()) return;
    const ServerPort& server = PM.serverPortFight;
    if (!server.known()) return Log::info("没有拿到战斗服socket的ip和port");
    Log::info("连接战斗服 " + server.ip + " " + std::to_string(server.port));
    wire.open(server.ip, server.port);
    // This follows the call to open, not its outcome, so it tells of attempts; success arrives in
    // connectFightSuccess.
    AM::reportConnectSocketInfo(AM::ConnectReport::fight, {{"ip", server.ip}, {"port", server.port}});
}

void sendData(SocketMessage message) { wire.send(message); }
void disConnect() { wire.close(); }
bool checkSocket() { return wire.alive(); }
void startHeartPing() { wire.startBeat(); }
}  // namespace SocketFightClient

void connectFightSuccess() {
    SocketFightClient::isConnecting = false;
    MainAssist::fightConnected();
    if (MainScene::status == MainScene::fight)
        wire.awaitLogin(SocketFightClient::connect);  // else the match's loading waits
}

// The overlays go in either case, but with autoConnect off nothing else happens here.
void resetFightConnect() {
    wire.dropOverlays();
    if (!PM.autoConnect) return;
    // Cleared before the reconnect is planned, because connect asks mayConnect first, and that
    // refuses while a connection counts as under way.
    SocketFightClient::isConnecting = false;
    wire.comeBack(SocketFightClient::connect);
}
