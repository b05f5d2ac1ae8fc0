/*
 * Sends and receives framed messages over a wire. What the wire reports is posted to the loop,
 * where `inUse` drops it if its connection has been closed or replaced. Incoming bytes collect in
 * the Connection until `take` can cut whole frames from them for the listener. A Line must not
 * move while it has a Connection, which points back to it.
 */
#include "native/Line.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"

namespace {
constexpr double kPatience = 10;  // seconds for a connection to come about
// A frame is a length, an id, one byte for the kind, and the body. The length doesn't count
// itself: the body {} gives 4 + 1 + 2 = 7, and 11 bytes on the wire.
constexpr size_t kLengthBytes = 4, kIdBytes = 4, kHead = kIdBytes + 1;
constexpr size_t kLongestFrame = 16 << 20;  // what claims to be longer is no frame

void putNumber(std::string& bytes, size_t number) {
    // Highest byte first: 258 is written as 0, 0, 1, 2.
    for (const int shift : {24, 16, 8, 0}) bytes += char(number >> shift);
}

size_t numberAt(std::string_view bytes, size_t at) {
    size_t number = 0;
    for (size_t i = 0; i < 4; ++i) number = number << 8 | uint8_t(bytes[at + i]);
    return number;
}

bool measured(int id) { return id == Messages::HeartBeat || id == Messages::HeartBeat2; }
}  // namespace

struct Line::Connection {
    Line* line;
    std::unique_ptr<Wire> wire;
    bool open = false;
    std::string incoming;
    int64_t beatSent = 0;  // when the first heartbeat left that is still unanswered; 0: none
    int64_t delay = 0;     // of the last one measured: after a silence, several are answered at once
};

Line::Line(WireMaker maker, Listener listener) : maker_(std::move(maker)), listener_(std::move(listener)) {}
Line::~Line() = default;

void Line::connect(const std::string& host, int port) {
    connection_ = std::make_shared<Connection>();
    connection_->line = this;
    const std::weak_ptr<Connection> one = connection_;
    // What a wire reports takes effect on a later tick, if its connection is then still the one in use.
    const auto later = [one](std::function<void(Line&)> what) {
        Loop::post([one, what = std::move(what)] {
            if (Line* line = inUse(one)) what(*line);
        });
    };
    Loop::postAfter(kPatience, [one] {
        if (Line* line = inUse(one); line && !line->connected()) line->lose();
    });
    connection_->wire =
        maker_(host, port,
               {.connected = [later] { later([](Line& line) { line.open(); }); },
                .received =
                    [later](std::string bytes) {
                        // The time is taken on arrival, so the wait for the tick doesn't count as
                        // delay.
                        later([bytes = std::move(bytes), now = Clock::millis()](Line& line) { line.take(bytes, now); });
                    },
                .lost = [later] { later([](Line& line) { line.lose(); }); }});
}

Line* Line::inUse(const std::weak_ptr<Connection>& one) {
    const auto connection = one.lock();
    return connection && connection->line->connection_ == connection ? connection->line : nullptr;
}

// Unlike `lose`, this tells the listener nothing.
void Line::disconnect() { connection_.reset(); }
bool Line::connected() const { return connection_ && connection_->open; }

bool Line::send(int id, std::string_view json) {
    if (!connected()) return false;
    if (measured(id) && !connection_->beatSent) connection_->beatSent = Clock::millis();
    std::string frame;
    putNumber(frame, kHead + json.size());
    putNumber(frame, size_t(id));
    frame += char(Messages::Body::json);
    connection_->wire->send(frame.append(json));
    return true;
}

void Line::open() {
    if (!std::exchange(connection_->open, true)) listener_.changed(true);
}

void Line::lose() {
    // The reset comes first, so that the listener can connect again from its callback without
    // losing the new connection. It is told false even if the connection never opened.
    connection_.reset();
    listener_.changed(false);
}

void Line::take(const std::string& bytes, int64_t arrived) {
    const auto from = connection_;  // the game may close it at any message
    std::string& incoming = from->incoming;
    incoming += bytes;
    size_t at = 0;
    while (incoming.size() - at >= kLengthBytes) {
        const size_t length = numberAt(incoming, at);
        // Checked before waiting for the rest, as a false length could mean a wait for bytes that
        // never come. The lower limit also keeps `length - kHead` from wrapping around.
        if (length < kHead || length > kLongestFrame) {
            Log::warn("a server sent something that is no message (length " + std::to_string(length) + ")");
            return lose();
        }
        if (incoming.size() - at < kLengthBytes + length) break;
        const int id = int(numberAt(incoming, at + kLengthBytes));
        const auto kind = Messages::Body(incoming[at + kLengthBytes + kIdBytes]);
        std::string body = incoming.substr(at + kLengthBytes + kHead, length - kHead);
        at += kLengthBytes + length;
        if (measured(id)) {
            // If beats leave at 1000 and 4000 and both are answered at 4200, the first reply gives
            // 3200 and clears `beatSent`, and the second repeats 3200.
            if (from->beatSent) from->delay = arrived - std::exchange(from->beatSent, 0);
            body = std::to_string(from->delay);
        }
        listener_.received(id, kind, body);
        // The listener has closed or replaced the connection, so the frames left in the old one
        // are dropped.
        if (from != connection_) return;
    }
    incoming.erase(0, at);
}
