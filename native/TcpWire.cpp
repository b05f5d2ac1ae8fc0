// Wires over TCP. All sockets live on one network thread; what they report is handed to the main loop.

#include <asio.hpp>
#include <thread>

#include "engine/scene/Loop.h"
#include "native/Wire.h"

namespace {
using asio::ip::tcp;

constexpr size_t kReadAtOnce = 64 << 10;
constexpr int kSilentMs =
    15000;  // sent and not acknowledged for so long: the line is dead, although nobody has closed it

// The main loop's end of a wire. Once it is closed, reports that are still on their way are dropped.
struct EventSink {
    WireEvents events;
    bool closed = false;
};

// The network thread's end.
class Socket : public std::enable_shared_from_this<Socket> {
public:
    Socket(asio::io_context& network, std::shared_ptr<EventSink> ear)
        : socket_(network), resolver_(network), sink_(std::move(ear)) {}

    void connect(const std::string& host, int port) {
        resolver_.async_resolve(
            host, std::to_string(port), [self = shared_from_this()](auto failed, const auto& places) {
                if (failed) return self->lose();
                asio::async_connect(self->socket_, places,
                                    [self](auto failed, const auto&) { failed ? self->lose() : self->begin(); });
            });
    }

    void send(std::string bytes) {
        outgoing_.push_back(std::move(bytes));
        if (connected_ && outgoing_.size() == 1) write();
    }

    void close() {
        asio::error_code ignored;
        resolver_.cancel();
        socket_.close(ignored);
    }

private:
    void report(std::function<void(WireEvents&)> what) {
        Loop::post([ear = sink_, what = std::move(what)] {
            if (!ear->closed) what(ear->events);
        });
    }

    void begin() {
        asio::error_code ignored;
        socket_.set_option(tcp::no_delay(true), ignored);
        socket_.set_option(asio::socket_base::keep_alive(true), ignored);
#ifdef TCP_USER_TIMEOUT
        socket_.set_option(asio::detail::socket_option::integer<IPPROTO_TCP, TCP_USER_TIMEOUT>(kSilentMs), ignored);
#endif
        connected_ = true;
        report([](WireEvents& events) { events.connected(); });
        read();
        if (!outgoing_.empty()) write();
    }

    void read() {
        socket_.async_read_some(asio::buffer(incoming_), [self = shared_from_this()](auto failed, size_t length) {
            if (failed) return self->lose();
            self->report(
                [bytes = std::string(self->incoming_.data(), length)](WireEvents& events) { events.received(bytes); });
            self->read();
        });
    }

    void write() {
        asio::async_write(socket_, asio::buffer(outgoing_.front()), [self = shared_from_this()](auto failed, size_t) {
            if (failed) return self->lose();
            self->outgoing_.pop_front();
            if (!self->outgoing_.empty()) self->write();
        });
    }

    void lose() {
        if (std::exchange(lost_, true)) return;
        close();
        report([](WireEvents& events) { events.lost(); });
    }

    tcp::socket socket_;
    tcp::resolver resolver_;
    std::shared_ptr<EventSink> sink_;
    std::array<char, kReadAtOnce> incoming_;
    std::deque<std::string> outgoing_;  // the first one is being written
    bool connected_ = false, lost_ = false;
};

struct Network {
    asio::io_context context;
    asio::executor_work_guard<asio::io_context::executor_type> workGuard{context.get_executor()};
    std::thread thread{[this] { context.run(); }};

    ~Network() {
        context.stop();
        thread.join();
    }
};

class TcpWire : public Wire {
public:
    TcpWire(std::shared_ptr<Network> network, const std::string& host, int port, WireEvents events)
        : network_(std::move(network)),
          sink_(std::make_shared<EventSink>(EventSink{std::move(events)})),
          socket_(std::make_shared<Socket>(network_->context, sink_)) {
        onNetwork([host, port](Socket& socket) { socket.connect(host, port); });
    }
    ~TcpWire() override {
        sink_->closed = true;
        onNetwork([](Socket& socket) { socket.close(); });
    }
    void send(std::string bytes) override {
        onNetwork([bytes = std::move(bytes)](Socket& socket) mutable { socket.send(std::move(bytes)); });
    }

private:
    template <class F>
    void onNetwork(F what) {
        asio::post(network_->context, [socket = socket_, what = std::move(what)]() mutable { what(*socket); });
    }

    std::shared_ptr<Network> network_;
    std::shared_ptr<EventSink> sink_;
    std::shared_ptr<Socket> socket_;  // released before the network that it lives in
};
}  // namespace

WireMaker tcpWires() {
    return [network = std::make_shared<Network>()](const std::string& host, int port, WireEvents events) {
        return std::make_unique<TcpWire>(network, host, port, std::move(events));
    };
}
