// Connections over TCP. All sockets live in one network thread. Their events are passed on to the main loop.

#include <asio.hpp>
#include <thread>

#include "engine/scene/Loop.h"
#include "native/Wire.h"

namespace {
using asio::ip::tcp;

constexpr size_t kReadBytes = 64 << 10;
// If the other side acknowledges nothing for this time, the connection is dead, although nobody has closed it.
constexpr int kAcknowledgeMillis = 15000;

// The callbacks of a wire, for the main loop. After `closed` is set, pending events are dropped.
struct EventSink {
    WireEvents events;
    // Read in the main loop without a lock, so it must be set there too.
    bool closed = false;
};

// A socket, which only the network thread uses.
class Socket : public std::enable_shared_from_this<Socket> {
public:
    Socket(asio::io_context& network, std::shared_ptr<EventSink> sink)
        : socket_(network), resolver_(network), sink_(std::move(sink)) {}

    void connect(const std::string& host, int port) {
        // Each pending operation holds a shared pointer to the socket, which therefore outlives
        // its `TcpWire` until the last handler has run. This requires that it is created by
        // `make_shared`.
        resolver_.async_resolve(host, std::to_string(port),
                                [self = shared_from_this()](auto error, const auto& endpoints) {
                                    if (error) self->reportLost();
                                    else self->connectToAny(endpoints);
                                });
    }

    void send(std::string bytes) {
        outgoing_.push_back(std::move(bytes));
        // Only one write may run at a time, or the bytes of two messages could mix. A size of 1
        // means that none is running; otherwise the handler in `write` goes on with the queue.
        // Before the connection stands, messages just wait for `begin`.
        if (connected_ && outgoing_.size() == 1) write();
    }

    // Pending operations end with an error, and their handlers then release the socket. A second
    // call does no harm.
    void close() {
        asio::error_code ignored;
        resolver_.cancel();
        socket_.close(ignored);
    }

private:
    void connectToAny(const tcp::resolver::results_type& endpoints) {
        asio::async_connect(socket_, endpoints, [self = shared_from_this()](auto error, const auto&) {
            if (error) self->reportLost();
            else self->begin();
        });
    }

    void report(std::function<void(WireEvents&)> event) {
        // Captures the sink and not the socket, which must not be touched outside the network
        // thread.
        Loop::post([sink = sink_, event = std::move(event)] {
            if (!sink->closed) event(sink->events);
        });
    }

    void begin() {
        asio::error_code ignored;
        // Options are set only now because `async_connect` opens the socket anew for each address
        // it tries. Without `no_delay`, small messages could be held back to be joined with later
        // ones.
        socket_.set_option(tcp::no_delay(true), ignored);
        socket_.set_option(asio::socket_base::keep_alive(true), ignored);
#ifdef TCP_USER_TIMEOUT
        socket_.set_option(asio::detail::socket_option::integer<IPPROTO_TCP, TCP_USER_TIMEOUT>(kAcknowledgeMillis),
                           ignored);
#endif
        connected_ = true;
        report([](WireEvents& events) { events.connected(); });
        read();
        if (!outgoing_.empty()) write();
    }

    void read() {
        socket_.async_read_some(asio::buffer(incoming_), [self = shared_from_this()](auto error, size_t length) {
            // An orderly close by the server also arrives here, as an end-of-file error.
            if (error) return self->reportLost();
            self->report(
                [bytes = std::string(self->incoming_.data(), length)](WireEvents& events) { events.received(bytes); });
            self->read();
        });
    }

    void write() {
        // The buffer points into the first element, which must stay in place until the handler
        // runs. Adding to the end of a deque doesn't move it.
        asio::async_write(socket_, asio::buffer(outgoing_.front()), [self = shared_from_this()](auto error, size_t) {
            if (error) return self->reportLost();
            self->outgoing_.pop_front();
            if (!self->outgoing_.empty()) self->write();
        });
    }

    void reportLost() {
        // One break can fail both the pending read and the pending write, but it is reported once.
        if (lost_) return;
        lost_ = true;
        close();
        report([](WireEvents& events) { events.lost(); });
    }

    tcp::socket socket_;
    tcp::resolver resolver_;
    std::shared_ptr<EventSink> sink_;
    std::array<char, kReadBytes> incoming_;
    std::deque<std::string> outgoing_;  // the first element is being written
    bool connected_ = false, lost_ = false;
};

// The network thread.
struct Network {
    // The order of these members matters: the thread starts in its initializer and needs the
    // context, and without the work guard `run` would return at once for lack of work.
    asio::io_context context;
    asio::executor_work_guard<asio::io_context::executor_type> workGuard{context.get_executor()};
    std::thread thread{[this] { context.run(); }};

    ~Network() {
        // Ends `run` despite the work guard. The thread must be joined before the context is
        // destroyed. It can't join itself, so the last reference to a `Network` must not be
        // released in its own thread; handlers hold a `Socket` instead.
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
        // Set first, so that events already posted to the main loop are dropped as well.
        sink_->closed = true;
        onNetwork([](Socket& socket) { socket.close(); });
    }
    void send(std::string bytes) override {
        onNetwork([bytes = std::move(bytes)](Socket& socket) mutable { socket.send(std::move(bytes)); });
    }

private:
    template <class F>
    void onNetwork(F action) {
        // The single network thread runs these actions in the order of posting: connecting, then
        // sending, then closing.
        asio::post(network_->context, [socket = socket_, action = std::move(action)]() mutable { action(*socket); });
    }

    std::shared_ptr<Network> network_;
    std::shared_ptr<EventSink> sink_;
    std::shared_ptr<Socket> socket_;  // destroyed before `network_`, whose context it uses
};
}  // namespace

WireMaker tcpWires() {
    // The maker and its wires share one thread, which starts here and ends when the last of them
    // is gone.
    return [network = std::make_shared<Network>()](const std::string& host, int port, WireEvents events) {
        return std::make_unique<TcpWire>(network, host, port, std::move(events));
    };
}
