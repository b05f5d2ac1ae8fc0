#include "src/parts/connection/Connection.h"

#include <array>
#include <functional>
#include <map>

#include "engine/base/Log.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/RequestWatch.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"

namespace {
constexpr double kHeartbeatSeconds = 5, kReconnectSeconds = 2, kLoginTimeout = 15, kReplyTimeout = 15;

using Connections = std::array<Connection*, Connection::fight + 1>;
Connections& connections() {
    static Connections all{};
    return all;
}
struct PendingReply {
    std::function<void(bool well)> onEnd;
    bool ended = false;
};
std::map<int, std::vector<std::shared_ptr<PendingReply>>> pendingReplies;  // by message
}  // namespace

Connection::Connection(Kind kind, ConnectionNames names, bool& isConnecting)
    : names_(names), isConnecting_(isConnecting) {
    connections()[kind] = this;
}

bool Connection::isConnected() const { return native().call(names_.check, "").flag(); }

bool Connection::mayConnect() {
    if (isConnected()) Log::info(names_.connected);
    else if (isConnecting_) Log::info(names_.connecting);
    else return true;
    return false;
}

void Connection::open(const std::string& ip, int port) {
    isConnecting_ = true;
    native().call(names_.connect, Json{{"ip", ip}, {"port", port}}.dump());
}

void Connection::close() {
    cancelReconnect();
    if (MainScene::root()) MainScene::root()->cancel(login_);
    dropOverlays();
    if (std::exchange(isConnecting_, false) || isConnected()) native().call(names_.disconnect, "");
}

void Connection::send(const SocketMessage& message) {
    if (!message.tip.empty()) AM::printLog({{"key", message.key}, {"value", message.value}}, message.tip);
    if (!message.noLoad && isConnected()) showOverlay();
    if (auto told = RequestWatch::addRequest()) {
        auto answer = std::make_shared<PendingReply>(PendingReply{std::move(told)});
        pendingReplies[message.key].push_back(answer);
        MainScene::root()->after(kReplyTimeout, [answer] {  // it may still come
            if (!answer->ended) answer->onEnd(false);
        });
    }
    const Json& body = message.value;
    native().call(message.key, !body.exists() ? "" : body.isText() ? body.text() : body.dump());
}

void Connection::awaitLogin(void (*connect)()) {
    Node* root = MainScene::root();
    if (!root) return;
    root->cancel(login_);
    login_ = root->after(kLoginTimeout, [this, connect] {
        if (!isConnected()) return;  // lost, and on its way back
        close();
        connect();
    });
}

void Connection::startHeartbeat(void (*afterBeat)()) {
    stopHeartbeat();
    Node* root = MainScene::root();
    if (!root) return;
    root->cancel(login_);
    heartbeatTimer_ = root->every(kHeartbeatSeconds, [this, afterBeat](double) {
        if (!isConnected()) return stopHeartbeat();
        send({.key = names_.heartbeat, .noLoad = true});
        if (afterBeat) afterBeat();
    });
}

void Connection::stopHeartbeat() {
    if (!heartbeatTimer_) return;
    if (MainScene::root()) MainScene::root()->cancel(heartbeatTimer_);
    heartbeatTimer_ = 0;
    AM::printLog(names_.heartbeatStopped);
}

void Connection::scheduleReconnect(void (*connect)()) {
    cancelReconnect();
    Node* root = MainScene::root();
    if (!root) return;
    reconnectTimer_ = root->after(kReconnectSeconds, [this, connect] {
        reconnectTimer_ = 0;
        if (PM.autoConnect) connect();
    });
}

void Connection::cancelReconnect() {
    if (MainScene::root()) MainScene::root()->cancel(reconnectTimer_);
    reconnectTimer_ = 0;
}

// --- The loading overlay

void Connection::showOverlay(const LoadPara& para) {
    if (!LoadMg::showLoad(para)) return;
    overlayTimers_.push_back(MainScene::root()->after(kReplyTimeout, [this] {
        overlayTimers_.erase(overlayTimers_.begin());  // the oldest
        LoadMg::removeLoad();
    }));
}

// The latest: so one that nobody answers ends in its own time, however much is said and answered meanwhile.
void Connection::dropOverlay() {
    if (overlayTimers_.empty()) return;
    if (MainScene::root()) MainScene::root()->cancel(overlayTimers_.back());
    overlayTimers_.pop_back();
    LoadMg::removeLoad();
}

void Connection::dropOverlays() {
    while (!overlayTimers_.empty()) dropOverlay();
}

void Connection::dropOverlayFor(int messageId) {
    const Kind kind = Messages::isChat(messageId) ? chat : Messages::isFight(messageId) ? fight : game;
    Connection* from = connections()[kind];
    if (from) from->dropOverlay();
}

void Connection::finishRequest(int messageId, bool well) {
    for (const auto& answer : std::exchange(pendingReplies[messageId], {})) {
        answer->ended = true;
        answer->onEnd(well);
    }
}

void Connection::dropAllOverlays() {
    for (Connection* one : connections()) {
        if (one) one->dropOverlays();
    }
    LoadMg::removeLoad(true);
}
