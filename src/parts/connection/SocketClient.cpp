/*
 * Opens the connection to the game server, logs in over it and brings it back after a loss.
 * `connect` finds the address, asks `connection` whether an attempt may start, shows the overlay
 * and opens the socket. The bridge then calls `connectSuccess`, which sends the login, or
 * `resetConnect`, which schedules another attempt. Lost connections and unanswered logins both end
 * in `reconnectOrAsk`, which chooses between a quiet attempt and the retry dialog by the counter
 * PM.resetConnectNum. The handlers, the dialog and `connection` share the flag
 * SocketClient::isConnecting.
 */
#include "src/parts/connection/SocketClient.h"

#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/ReqMg.h"
#include "src/base/texts/Languages.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/Handlers.h"
#include "src/parts/popups/RetryDialog.h"
#include "src/parts/requests/Reports.h"
#include "src/parts/windows/BaseGame.h"
#include "src/player/User.h"

namespace {
constexpr int kQuietReconnects = 2;  // after these, the player is asked
constexpr const char* kVersion = "1.1.1";

Connection connection(Connection::game,
                      {NativeCommand::connectSocket, NativeCommand::disConnect, NativeCommand::checkSocket,
                       Messages::HeartBeat, "socket 已经连接了，忽略再次连接", "socket 正在连接中，请稍后···",
                       "停止心跳包"},
                      SocketClient::isConnecting);

// The platform is checked too, so on a phone the test data is ignored even if `isTest` is set.
bool isTestAccount() { return shell().platform() == Platform::windows && SET::testUserData.isTest; }

std::string withoutSpace(const std::string& text) {
    std::string result;
    for (char c : text) {
        // The cast is needed because isspace is undefined for negative values, which the bytes of
        // UTF-8 text can have as plain char.
        if (!std::isspace(static_cast<unsigned char>(c))) result += c;
    }
    return result;
}

// Returns the parameters in the game server's format: a list of names and texts.
Json namedParameters(const Json& parameters) {
    Json list = Json::list();
    for (const auto& [name, value] : parameters.members()) {
        // Objects, lists and booleans are sent as JSON text, other values as their plain text:
        // {"level": 5} becomes name "level" with info "5".
        const bool isPlain = !value.isObject() && !value.isList() && !value.isBool();
        std::string info = isPlain ? value.text() : value.dump();
        if (!isTestAccount() && (name == "userinfo" || name == "refqid")) info = withoutSpace(info);
        list.push({{"name", name}, {"info", info}});
    }
    return list;
}

void showConnecting() {
    connection.showOverlay({.content = LG::ljfwq, .type = MainScene::status == MainScene::login ? 2 : 1});
}

void askPlayer() {
    BaseGame* dialog = AM::askToConnect([] { SocketClient::connect(); });
    if (!dialog) return;
    // Runs however the dialog ends. isConnecting tells the cases apart: if an attempt has begun,
    // just the overlay is missing; if not, a new one must be scheduled, or the reconnecting would
    // stop here.
    dialog->whenExited([] {
        if (SocketClient::isConnecting) return showConnecting();  // the open dialog has suppressed the overlay
        connection.scheduleReconnect(SocketClient::connect);      // a screen has closed the dialog without an answer
    });
}

void reconnectOrAsk(bool mayAsk) {
    // The counter isn't touched while asking is forbidden, because `||` skips the increment.
    // Otherwise calls one and two connect quietly; the third makes it 3, which is above 2, so it
    // goes back to 0 and the player is asked.
    if (!mayAsk || ++PM.resetConnectNum <= kQuietReconnects) return SocketClient::connect();
    PM.resetConnectNum = 0;
    askPlayer();
}

void onConnectionLost() { reconnectOrAsk(!PM.forceNoShowNet && !PM.forceNoShowResetNet); }
// Meanwhile, the loading overlay has blocked every screen except a match. So this also asks in the farm.
void onLoginUnanswered() { reconnectOrAsk(!PM.forceNoShowNet); }
}  // namespace

namespace SocketClient {
void connect() {
    const bool isDesktop = shell().platform() == Platform::windows;
    // Desktop takes its address from SET::server below, so an unknown PM.serverPort doesn't matter
    // there.
    if (!isDesktop && !PM.serverPort.isKnown()) {
        AM::reportConnectSocketInfo(AM::ConnectReport::noAddress,
                                    {{"userReleaseLink", PM.userReleaseLink}, {"status", "start socket"}});
        return Events::dispatch(TM::UPDATE_ResetconnectGame);
    }
    // Comes before the overlay, so that a refused attempt doesn't put one on the screen.
    if (!connection.mayConnect()) return;
    showConnecting();
    if (isDesktop) {
        // serverSel counts from 1: the value 1 reads entry 0. It must not be 0, which the cast
        // would turn into a huge index.
        const SET::Server& server = SET::server[size_t(SET::serverSel - 1)];
        return connection.open(server.ip, server.port);
    }
    connection.open(PM.serverPort.ip, PM.serverPort.port);
    AM::reportConnectSocketInfo(AM::ConnectReport::game, {{"ip", PM.serverPort.ip},
                                                          {"port", PM.serverPort.port},
                                                          {"connect", 1},
                                                          {"userReleaseLink", PM.userReleaseLink}});
}

void sendData(SocketMessage message) { connection.send(message); }
void disConnect() {
    connection.stopHeartbeat();
    connection.close();
}
bool checkSocket() { return connection.isConnected(); }
void startHeartPing() { connection.startHeartbeat(); }
void stopHeartPing() { connection.stopHeartbeat(); }
}  // namespace SocketClient

void connectSuccess() {
    // Static, so it isn't bound to this connection, unlike `dropOverlays` in resetConnect.
    Connection::dropAllOverlays();
    SocketClient::isConnecting = false;
    const Json parameters = isTestAccount() ? ReqMg::getPublicParameter() : Json::parse(PD::publicParam);
    Json login = {{"appTypeId", std::to_string(SET::apptypeid)},
                  {"accId", isTestAccount() ? SET::testUserData.accid : PD::user.accid},
                  {"appver", isTestAccount() ? SET::testUserData.appver : kVersion},
                  {"os", "Android"},
                  {"parameter", namedParameters(parameters)},
                  {"nickname", parameters["nickname"]},
                  {"portrait", PD::user.headUrl}};
    // The login goes out before runGameConnected, because services send their own requests from
    // there, such as SystemService for its settings.
    SocketClient::sendData({.key = Messages::LoginIn, .value = login, .tip = "请求登录"});
    MainAssist::runGameConnected();
    if (MainScene::status != MainScene::login)
        connection.awaitLogin(onLoginUnanswered);  // the login screen has its own timeout
}

void resetConnect() {
    connection.dropOverlays();
    if (!PM.autoConnect) return;
    SocketClient::isConnecting = false;
    // Goes through onConnectionLost and not straight to `connect`, so that each loss is counted
    // and the player gets asked in the end.
    connection.scheduleReconnect(onConnectionLost);
}
