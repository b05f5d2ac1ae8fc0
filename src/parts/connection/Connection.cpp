#include "src/parts/connection/Connection.h"

#include <array>
#include <functional>
#include <map>

#include "engine/base/Log.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/Asked.h"
#include "src/base/hub/MainScene.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"

namespace {
constexpr double kBeat = 5, kComeBack = 2, kLoginTakes = 15, kAnswerTakes = 15;

using Connections = std::array<Connection*, Connection::fight + 1>;
Connections& connections() {
    static Connections all{};
    return all;
}
struct Awaited {
    std::function<void(bool well)> told;
    bool ended = false;
};
std::map<int, std::vector<std::shared_ptr<Awaited>>> awaited;  // by message
}  // namespace

Connection::Connection(Kind kind, ConnectionNames names, bool& isConnecting)
    : names_(names), isConnecting_(isConnecting) {
    connections()[kind] = this;
}

bool Connection::alive() const { return native().call(names_.check, "").flag(); }

bool Connection::mayConnect() {
    if (alive()) Log::info(names_.connected);
    else if (isConnecting_) Log::info(names_.connecting);
    else return true;
    return false;
}

void Connection::open(const std::string& ip, int port) {
    isConnecting_ = true;
    native().call(names_.connect, Json{{"ip", ip}, {"port", port}}.dump());
}

void Connection::close() {
    cancelComeBack();
    if (MainScene::root()) MainScene::root()->cancel(login_);
    dropOverlays();
    if (std::exchange(isConnecting_, false) || alive()) native().call(names_.disconnect, "");
}

void Connection::send(const SocketMessage& message) {
    if (!message.tip.empty()) AM::printLog({{"key", message.key}, {"value", message.value}}, message.tip);
    if (!message.noLoad && alive()) showOverlay();
    if (auto told = Asked::awaited()) {
        auto answer = std::make_shared<Awaited>(Awaited{std::move(told)});
        awaited[message.key].push_back(answer);
        MainScene::root()->after(kAnswerTakes, [answer] {  // it may still come
            if (!answer->ended) answer->told(false);
        });
    }
    const Json& body = message.value;
    native().call(message.key, !body.exists() ? "" : body.isText() ? body.text() : body.dump());
}

void Connection::awaitLogin(void (*connect)()) {
    Node* root = MainScene::root();
    if (!root) return;
    root->cancel(login_);
    login_ = root->after(kLoginTakes, [this, connect] {
        if (!alive()) return;  // lost, and on its way back
        close();
        connect();
    });
}

void Connection::startBeat(void (*afterBeat)()) {
    stopBeat();
    Node* root = MainScene::root();
    if (!root) return;
    root->cancel(login_);
    beat_ = root->every(kBeat, [this, afterBeat](double) {
        if (!alive()) return stopBeat();
        send({.key = names_.heartbeat, .noLoad = true});
        if (afterBeat) afterBeat();
    });
}

void Connection::stopBeat() {
    if (!beat_) return;
    if (MainScene::root()) MainScene::root()->cancel(beat_);
    beat_ = 0;
    AM::printLog(names_.beatStopped);
}

void Connection::comeBack(void (*connect)()) {
    cancelComeBack();
    Node* root = MainScene::root();
    if (!root) return;
    back_ = root->after(kComeBack, [this, connect] {
        back_ = 0;
        if (PM.autoConnect) connect();
    });
}

void Connection::cancelComeBack() {
    if (MainScene::root()) MainScene::root()->cancel(back_);
    back_ = 0;
}

// --- The loading overlay

void Connection::showOverlay(const LoadPara& para) {
    if (!LoadMg::showLoad(para)) return;
    overlays_.push_back(MainScene::root()->after(kAnswerTakes, [this] {
        overlays_.erase(overlays_.begin());  // the oldest
        LoadMg::removeLoad();
    }));
}

// The latest: so one that nobody answers ends in its own time, however much is said and answered meanwhile.
void Connection::dropOverlay() {
    if (overlays_.empty()) return;
    if (MainScene::root()) MainScene::root()->cancel(overlays_.back());
    overlays_.pop_back();
    LoadMg::removeLoad();
}

void Connection::dropOverlays() {
    while (!overlays_.empty()) dropOverlay();
}

void Connection::answered(int messageId) {
    const Kind kind = Messages::onChat(messageId) ? chat : Messages::onFight(messageId) ? fight : game;
    Connection* from = connections()[kind];
    if (from) from->dropOverlay();
}

void Connection::ended(int messageId, bool well) {
    for (const auto& answer : std::exchange(awaited[messageId], {})) {
        answer->ended = true;
        answer->told(well);
    }
}

void Connection::dropAllOverlays() {
    for (Connection* one : connections()) {
        if (one) one->dropOverlays();
    }
    LoadMg::removeLoad(true);
}
