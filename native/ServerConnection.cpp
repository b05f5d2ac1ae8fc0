#include "native/ServerConnection.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"

namespace {
constexpr double kConnectSeconds = 10;  // seconds for a connection to come about
constexpr size_t kLengthBytes = 4, kIdBytes = 4, kHead = kIdBytes + 1;
constexpr size_t kLongestFrame = 16 << 20;  // what claims to be longer is no frame

void putNumber(std::string& bytes, size_t number) {
    for (const int shift : {24, 16, 8, 0}) bytes += char(number >> shift);
}

size_t numberAt(std::string_view bytes, size_t at) {
    size_t number = 0;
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
    int64_t heartbeatSentAt = 0;  // when the first heartbeat left that is still unanswered; 0: none
    int64_t delayMillis = 0;      // of the last one measured: after a silence, several are answered at once
};

ServerConnection::ServerConnection(WireMaker maker, Listener listener)
    : maker_(std::move(maker)), listener_(std::move(listener)) {}
ServerConnection::~ServerConnection() = default;

void ServerConnection::connect(const std::string& host, int port) {
    session_ = std::make_shared<Session>();
    session_->owner = this;
    const std::weak_ptr<Session> one = session_;
    // What a wire reports takes effect on a later tick, if its connection is then still the one in use.
    const auto later = [one](std::function<void(ServerConnection&)> what) {
        Loop::post([one, what = std::move(what)] {
            if (ServerConnection* line = ownerOf(one)) what(*line);
        });
    };
    Loop::postAfter(kConnectSeconds, [one] {
        if (ServerConnection* line = ownerOf(one); line && !line->connected()) line->lose();
    });
    session_->wire = maker_(host, port,
                            {.connected = [later] { later([](ServerConnection& line) { line.onConnected(); }); },
                             .received =
                                 [later](std::string bytes) {
                                     later([bytes = std::move(bytes), now = Clock::millis()](ServerConnection& line) {
                                         line.receive(bytes, now);
                                     });
                                 },
                             .lost = [later] { later([](ServerConnection& line) { line.lose(); }); }});
}

ServerConnection* ServerConnection::ownerOf(const std::weak_ptr<Session>& one) {
    const auto connection = one.lock();
    return connection && connection->owner->session_ == connection ? connection->owner : nullptr;
}

void ServerConnection::disconnect() { session_.reset(); }
bool ServerConnection::connected() const { return session_ && session_->connected; }

bool ServerConnection::send(int id, std::string_view json) {
    if (!connected()) return false;
    if (isHeartbeat(id) && !session_->heartbeatSentAt) session_->heartbeatSentAt = Clock::millis();
    std::string frame;
    putNumber(frame, kHead + json.size());
    putNumber(frame, size_t(id));
    frame += char(Messages::BodyKind::json);
    session_->wire->send(frame.append(json));
    return true;
}

void ServerConnection::onConnected() {
    if (!std::exchange(session_->connected, true)) listener_.changed(true);
}

void ServerConnection::lose() {
    session_.reset();
    listener_.changed(false);
}

void ServerConnection::receive(const std::string& bytes, int64_t arrived) {
    const auto from = session_;  // the game may close it at any message
    std::string& incoming = from->incoming;
    incoming += bytes;
    size_t at = 0;
    while (incoming.size() - at >= kLengthBytes) {
        const size_t length = numberAt(incoming, at);
        if (length < kHead || length > kLongestFrame) {
            Log::warn("a server sent something that is no message (length " + std::to_string(length) + ")");
            return lose();
        }
        if (incoming.size() - at < kLengthBytes + length) break;
        const int id = int(numberAt(incoming, at + kLengthBytes));
        const auto kind = Messages::BodyKind(incoming[at + kLengthBytes + kIdBytes]);
        std::string body = incoming.substr(at + kLengthBytes + kHead, length - kHead);
        at += kLengthBytes + length;
        if (isHeartbeat(id)) {
            if (from->heartbeatSentAt) from->delayMillis = arrived - std::exchange(from->heartbeatSentAt, 0);
            body = std::to_string(from->delayMillis);
        }
        listener_.received(id, kind, body);
        if (from != session_) return;
    }
    incoming.erase(0, at);
}
