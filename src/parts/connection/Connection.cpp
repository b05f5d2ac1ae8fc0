/*
 * Runs a socket connection through numbered commands to the native layer, and keeps the timers
 * around it: login wait, heartbeat, reconnect and the time limits of overlays. Each connection
 * registers itself by kind, so that the static functions can find the one to which a message id
 * belongs. send() notes who waits for a reply, and finishRequest() tells them the result. Payments
 * also get a number that stays the same when the same content is sent again.
 */
#include "src/parts/connection/Connection.h"

#include <array>
#include <functional>
#include <map>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/RequestWatch.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/player/User.h"

namespace {
constexpr double kHeartbeatSeconds = 5, kReconnectSeconds = 2, kLoginTimeout = 15, kReplyTimeout = 15;
constexpr int kAnyOrder = 100;  // order of OnGameConnected; any will do

using Connections = std::array<Connection*, Connection::fight + 1>;
Connections& connections() {
    // Created at first use, so a connection can register itself even while global objects are
    // still being built.
    static Connections all{};
    return all;
}
// Shared by the list of waiting requests and a timer, so that the timer can see whether the reply
// has come.
struct PendingReply {
    std::function<void(bool success)> onEnd;
    bool hasEnded = false;
};
std::map<int, std::vector<std::shared_ptr<PendingReply>>> pendingReplies;  // by message id

struct Payment {
    Json content;
    std::string number;
    int64_t expiresAt = 0;
};
std::map<int, Payment> unfinishedPayments;  // the last payment of each message id, until it succeeds
PD::ResetAtLogin resetPayments([] { unfinishedPayments.clear(); });

// Returns the number of a payment, which is the same if the payment is sent again. A refusal doesn't change this, because
// the server may have executed an earlier attempt.
std::string numberOf(const SocketMessage& message) {
    Payment& payment = unfinishedPayments[message.key];
    // A new entry has expiresAt 0 and so counts as not repeated. Different content under the same
    // message id replaces the earlier payment and its number.
    const bool isRepeated = payment.expiresAt >= Clock::seconds() && payment.content == message.value;
    if (!isRepeated) payment = {.content = message.value, .number = IdempotentRequest::newNumber()};
    payment.expiresAt = Clock::seconds() + IdempotentRequest::kRememberSeconds;
    return payment.number;
}

// The server may have executed a payment whose reply was lost.
MainAssist::OnGameConnected reloadAfterPayment(kAnyOrder, [] {
    if (!unfinishedPayments.empty()) PD::reloadAccount();
});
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
    // Set before the native call, so that mayConnect() already refuses a second attempt.
    isConnecting_ = true;
    native().call(names_.connect, Json{{"ip", ip}, {"port", port}}.dump());
}

void Connection::close() {
    cancelReconnect();
    if (MainScene::root()) MainScene::root()->cancel(loginTimer_);
    dropOverlays();
    // Read before the flag is cleared, because an attempt that isn't connected yet must be ended
    // in the native layer, too.
    const bool wasConnecting = isConnecting_;
    isConnecting_ = false;
    if (wasConnecting || isConnected()) native().call(names_.disconnect, "");
}

void Connection::send(const SocketMessage& message) {
    if (!message.tip.empty()) AM::printLog({{"key", message.key}, {"value", message.value}}, message.tip);
    // Without a connection no overlay appears, but the message still goes to the native layer.
    if (!message.noLoad && isConnected()) showOverlay();
    if (auto onEnd = RequestWatch::addRequest()) {
        auto reply = std::make_shared<PendingReply>(PendingReply{std::move(onEnd)});
        pendingReplies[message.key].push_back(reply);
        // The time limit reports a failure but leaves the entry in pendingReplies, so a late reply
        // calls onEnd again with the real result.
        MainScene::root()->after(kReplyTimeout, [reply] {  // the reply may still come later
            if (!reply->hasEnded) reply->onEnd(false);
        });
    }
    Json body = message.value;
    // Only the copy gets the number. numberOf() compares message.value, which must stay free of it
    // to match when sent again.
    if (message.isPayment) body.set("requestId", numberOf(message));
    std::string text;
    if (body.isText()) text = body.text();
    else if (body.exists()) text = body.dump();
    native().call(message.key, text);
}

void Connection::awaitLogin(void (*connect)()) {
    Node* root = MainScene::root();
    if (!root) return;
    root->cancel(loginTimer_);
    loginTimer_ = root->after(kLoginTimeout, [this, connect] {
        if (!isConnected()) return;  // the connection was lost and will be restored
        // Clears the connecting flag and the old connection, without which mayConnect() would
        // refuse the new attempt.
        close();
        connect();
    });
}

void Connection::startHeartbeat(void (*afterBeat)()) {
    stopHeartbeat();
    Node* root = MainScene::root();
    if (!root) return;
    // The login was answered, so its time limit must not close the connection.
    root->cancel(loginTimer_);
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
        // Cleared before connect(), so that the handle of a reconnect planned in there isn't
        // overwritten.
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
    // A timer is added only for an overlay that was really shown, so each timer stands for one
    // removeLoad().
    if (!LoadMg::showLoad(para)) return;
    overlayTimers_.push_back(MainScene::root()->after(kReplyTimeout, [this] {
        // All time limits are equally long, so the first in the list is the one that has just run
        // out.
        overlayTimers_.erase(overlayTimers_.begin());  // the oldest one, which ends first
        LoadMg::removeLoad();
    }));
}

// Removes the overlay that was shown last. The time limit of the oldest stays, so that an unanswered message can't keep
// the screen blocked.
void Connection::dropOverlay() {
    if (overlayTimers_.empty()) return;
    // With overlays shown at 0 and 10 seconds, a reply cancels the limit at 25 seconds and keeps
    // the one at 15.
    if (MainScene::root()) MainScene::root()->cancel(overlayTimers_.back());
    overlayTimers_.pop_back();
    LoadMg::removeLoad();
}

void Connection::dropOverlays() {
    while (!overlayTimers_.empty()) dropOverlay();
}

void Connection::dropOverlayFor(int messageId) {
    // Ids that belong to neither chat nor fight count as messages of the game connection.
    Kind kind = game;
    if (Messages::isChat(messageId)) kind = chat;
    else if (Messages::isFight(messageId)) kind = fight;
    Connection* connection = connections()[kind];
    if (connection) connection->dropOverlay();
}

void Connection::finishRequest(int messageId, bool success) {
    if (success) unfinishedPayments.erase(messageId);
    // Ends all requests waiting under this id at once. The list is emptied first, so that a
    // request sent from onEnd waits for its own reply.
    for (const auto& reply : std::exchange(pendingReplies[messageId], {})) {
        reply->hasEnded = true;
        reply->onEnd(success);
    }
}

void Connection::dropAllOverlays() {
    for (Connection* connection : connections()) {
        // Cancels the time limits as well; one left running would later remove an overlay shown
        // after this call.
        if (connection) connection->dropOverlays();
    }
    LoadMg::removeLoad(true);
}
