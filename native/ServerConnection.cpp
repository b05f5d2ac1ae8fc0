/*
 * Splits the byte stream of a wire into messages for a listener, and frames outgoing ones. Each
 * `connect` makes a session that owns its wire and the state belonging to it. Wire events and the
 * timeout hold weak references and pass through `ownerOf` on a later tick, so dropping or
 * replacing `session_` silences what is still pending. Received bytes collect in the session until
 * a frame is complete. The time between a heartbeat and its answer is measured here and becomes
 * the body of that answer.
 */
#include "native/ServerConnection.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"

namespace {
constexpr double kConnectSeconds = 10;  // then an attempt to connect has failed
// The header is the number and the kind of a message.
constexpr size_t kLengthBytes = 4, kIdBytes = 4, kHeaderBytes = kIdBytes + 1;
constexpr size_t kMaxFrameBytes = 16 << 20;  // a longer frame is an error

// Writes the highest byte first: 300 becomes 0, 0, 1, 44.
void putNumber(std::string& bytes, size_t number) {
    for (const int shift : {24, 16, 8, 0}) bytes += char(number >> shift);
}

size_t numberAt(std::string_view bytes, size_t at) {
    size_t number = 0;
    // The caller makes sure that four bytes follow `at`. Without the cast, a byte from 0x80 up
    // could be negative and would set all higher bits.
    for (size_t i = 0; i < 4; ++i) number = number << 8 | uint8_t(bytes[at + i]);
    return number;
}

bool isHeartbeat(int id) { return id == Messages::HeartBeat || id == Messages::HeartBeat2; }
}  // namespace

struct ServerConnection::Session {
    ServerConnection* owner;
    std::unique_ptr<Wire> wire;
    bool connected = false;
    std::string incoming;
    int64_t heartbeatSentAt = 0;  // when the first unanswered heartbeat was sent; 0: none
    int64_t delayMillis = 0;      // the last measured delay; after a silence, several heartbeats are answered at once
};

ServerConnection::ServerConnection(WireMaker maker, Listener listener)
    : maker_(std::move(maker)), listener_(std::move(listener)) {}
ServerConnection::~ServerConnection() = default;

void ServerConnection::connect(const std::string& host, int port) {
    // From here on, `ownerOf` rejects the events and the timeout of an older session.
    session_ = std::make_shared<Session>();
    session_->owner = this;
    const std::weak_ptr<Session> weakSession = session_;
    // The events of a wire take effect on a later tick, if its session is still in use then.
    const auto postLater = [weakSession](std::function<void(ServerConnection&)> action) {
        Loop::post([weakSession, action = std::move(action)] {
            if (ServerConnection* connection = ownerOf(weakSession)) action(*connection);
        });
    };
    // The timer isn't cancelled. If the attempt failed after two seconds and a new one began, it
    // finds another session in use and does nothing.
    Loop::postAfter(kConnectSeconds, [weakSession] {
        if (ServerConnection* connection = ownerOf(weakSession); connection && !connection->isConnected())
            connection->reportLost();
    });
    WireEvents events;
    events.connected = [postLater] { postLater(&ServerConnection::onConnected); };
    events.received = [postLater](std::string bytes) {
        // The time is taken on arrival, so that waiting for the next tick doesn't count as network
        // delay.
        postLater([bytes = std::move(bytes), arrivedAt = Clock::millis()](ServerConnection& connection) {
            connection.receive(bytes, arrivedAt);
        });
    };
    events.lost = [postLater] { postLater(&ServerConnection::reportLost); };
    session_->wire = maker_(host, port, std::move(events));
}

ServerConnection* ServerConnection::ownerOf(const std::weak_ptr<Session>& weakSession) {
    const auto session = weakSession.lock();
    // Locking isn't enough, since `receive` may keep a replaced session alive for a while.
    return session && session->owner->session_ == session ? session->owner : nullptr;
}

void ServerConnection::disconnect() { session_.reset(); }
bool ServerConnection::isConnected() const { return session_ && session_->connected; }

bool ServerConnection::send(int id, std::string_view json) {
    if (!isConnected()) return false;
    // Keeps the time of the first unanswered heartbeat: if they leave at 1000 and 6000 and an
    // answer comes at 7000, the delay is 6000.
    if (isHeartbeat(id) && !session_->heartbeatSentAt) session_->heartbeatSentAt = Clock::millis();
    std::string frame;
    // The length leaves out its own four bytes: a body of 10 bytes gives 15, and the frame has 19.
    putNumber(frame, kHeaderBytes + json.size());
    putNumber(frame, size_t(id));
    frame += char(Messages::BodyKind::json);
    session_->wire->send(frame.append(json));
    return true;
}

void ServerConnection::onConnected() {
    if (session_->connected) return;
    session_->connected = true;
    listener_.changed(true);
}

void ServerConnection::reportLost() {
    // Must come before the report, so that the listener sees a closed connection and may call
    // `connect` at once without losing the new session.
    session_.reset();
    listener_.changed(false);
}

void ServerConnection::receive(const std::string& bytes, int64_t arrivedAt) {
    const auto session = session_;  // the game may close the connection at any message
    std::string& incoming = session->incoming;
    incoming += bytes;
    size_t at = 0;
    while (incoming.size() - at >= kLengthBytes) {
        const size_t length = numberAt(incoming, at);
        // Checked before waiting for the rest; otherwise a wrong length could make the buffer grow
        // without end.
        if (length < kHeaderBytes || length > kMaxFrameBytes) {
            Log::warn("a server sent an invalid message (length " + std::to_string(length) + ")");
            return reportLost();
        }
        if (incoming.size() - at < kLengthBytes + length) break;
        const int id = int(numberAt(incoming, at + kLengthBytes));
        const auto kind = Messages::BodyKind(incoming[at + kLengthBytes + kIdBytes]);
        std::string body = incoming.substr(at + kLengthBytes + kHeaderBytes, length - kHeaderBytes);
        at += kLengthBytes + length;
        if (isHeartbeat(id)) {
            // If several answers arrive together, the first sets the delay and the others repeat
            // it.
            if (session->heartbeatSentAt) session->delayMillis = arrivedAt - session->heartbeatSentAt;
            session->heartbeatSentAt = 0;
            body = std::to_string(session->delayMillis);
        }
        listener_.received(id, kind, body);
        // The listener has closed or replaced the connection, so the remaining frames are dropped.
        if (session != session_) return;
    }
    // Removes all handled frames in one step; the start of an incomplete one stays for the next
    // call.
    incoming.erase(0, at);
}
