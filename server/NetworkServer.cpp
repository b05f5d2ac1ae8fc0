#include "server/NetworkServer.h"

#include <atomic>
#include <future>
#include <thread>
#include <unordered_map>
#include <vector>

#include "server/FairQueue.h"
#include "server/WebPort.h"

namespace {
constexpr size_t kReadBufferSize = 4 * 1024;
constexpr size_t kKeptCapacity = 8 * 1024;
constexpr long kMaxConnections = 6000;     // per address; a whole school may share one
constexpr size_t kLargestQueue = 8 << 20;  // bytes that may wait for one client; with more, it is disconnected
// Limit for the bytes that wait for all clients of an address together. Above it, a client of this address is
// disconnected if more than `kLargestQueueUnderLoad` bytes wait for it.
constexpr size_t kMaxQueuedByAddress = 64 << 20, kLargestQueueUnderLoad = 256 << 10;
constexpr std::chrono::minutes kLongestSilence{2};      // every game sends heartbeats more often
constexpr std::chrono::seconds kClientReadTimeout{10};  // without any progress
// Messages to a client within this time are sent together. A chat message may go to a thousand clients, so these
// messages wait a little longer. Replies to a client's own messages leave at once.
constexpr std::chrono::milliseconds kBatchDelay{50}, kChatBatchDelay{250};

using asio::ip::tcp;
using AddressLoad = std::atomic<size_t>;  // bytes that wait for the clients of one address

class Session;

// Connects the server's thread, which handles requests, with the sockets' thread, which reads and writes. Each thread
// uses only its own data and posts tasks to the other.
struct ThreadBridge {
    asio::io_context socketContext, serverContext;
    std::unique_ptr<LocalServer> server = {};
    FairQueue serverQueue{serverContext};
    std::unordered_map<int, std::weak_ptr<Session>> sessions = {};  // for the sockets' thread only

    // Called on the server's thread. Collects messages and passes them on together. Without `bytes`, the session is
    // closed after its messages have been sent.
    void send(int session, LocalServer::Bytes bytes) {
        if (unsent_.empty()) asio::post(serverContext, [this] { flush(); });
        unsent_.emplace_back(session, std::move(bytes));
    }
    void flush() {
        if (!unsent_.empty()) asio::post(socketContext, [this, batch = std::exchange(unsent_, {})] { deliver(batch); });
    }

private:
    using Batch = std::vector<std::pair<int, LocalServer::Bytes>>;
    void deliver(const Batch& batch);
    Batch unsent_ = {};
};

// The socket of one client, used on the sockets' thread. Lives until all reading and writing has ended.
class Session : public std::enable_shared_from_this<Session> {
public:
    // All sessions of an address share its `addressLoad`, so its use count tells how many connections there are.
    Session(int number, tcp::socket socket, ThreadBridge& bridge, std::shared_ptr<AddressLoad> addressLoad)
        : number_(number),
          socket_(std::move(socket)),
          idleTimer_(socket_.get_executor()),
          clientReadTimer_(socket_.get_executor()),
          batchTimer_(socket_.get_executor()),
          bridge_(bridge),
          addressLoad_(std::move(addressLoad)) {
        std::error_code ignored;
        peer_ = socket_.remote_endpoint(ignored).address();
        socket_.set_option(tcp::no_delay(true), ignored);
        socket_.non_blocking(true, ignored);
    }
    ~Session() { *addressLoad_ -= sending_.size() + waiting_.size(); }

    void start(Channel channel) {
        if (channel != Channel::fight) batchDelay_ = channel == Channel::chat ? kChatBatchDelay : kBatchDelay;
        bridge_.sessions[number_] = weak_from_this();
        asio::post(bridge_.serverContext, [self = shared_from_this(), channel, &bridge = bridge_, number = number_] {
            const auto sendToClient = [&bridge, number](const LocalServer::Bytes& bytes) {
                bridge.send(number, bytes);
            };
            self->connection_ =
                bridge.server->handleConnect(channel, sendToClient, [sendToClient] { sendToClient(nullptr); });
            self->resumeReading();
        });
    }

    void send(std::string_view bytes) {
        waiting_ += bytes;
        *addressLoad_ += bytes.size();
        if (waiting_.size() > (*addressLoad_ > kMaxQueuedByAddress ? kLargestQueueUnderLoad : kLargestQueue))
            return abortConnection();
        if (writeScheduled_ || !sending_.empty()) return;
        const Moment soonest = lastWrite_ + batchDelay_;
        if (std::chrono::steady_clock::now() >= soonest) return write();
        writeScheduled_ = true;
        batchTimer_.expires_at(soonest);
        batchTimer_.async_wait([weak = weak_from_this()](std::error_code cancelled) {
            const auto session = weak.lock();
            if (!session || cancelled) return;
            session->writeScheduled_ = false;
            if (!session->waiting_.empty() && session->sending_.empty()) session->write();
        });
    }

    void closeWhenSent() {
        closing_ = true;
        if (!sending_.empty()) return;
        if (waiting_.empty()) endSending();
        else write();
    }

private:
    using Moment = std::chrono::steady_clock::time_point;

    void read() {
        idleTimer_.expires_after(kLongestSilence);
        idleTimer_.async_wait([weak = weak_from_this()](std::error_code cancelled) {
            if (auto session = weak.lock(); session && !cancelled) session->closeSocket();
        });
        socket_.async_read_some(asio::buffer(readBuffer_),
                                [self = shared_from_this()](std::error_code error, size_t size) {
                                    if (error) self->closeSocket();
                                    else self->handle(size);
                                });
    }

    // Handles one message each time it is this address's turn. The next bytes are read after all messages have been
    // handled.
    void handle(size_t size) {
        bridge_.serverQueue.enqueue(peer_, [self = shared_from_this(), size] {
            if (self->bridge_.server->receiveFrame(self->connection_, {self->readBuffer_.data(), size}))
                self->handle(0);
            else self->resumeReading();
        });
    }

    // Called on the server's thread after the client's messages have been handled.
    void resumeReading() {
        bridge_.flush();
        asio::post(socket_.get_executor(), [self = shared_from_this()] {
            if (!self->waiting_.empty() && self->sending_.empty()) self->write();
            if (self->socket_.is_open()) self->read();
        });
    }

    // Usually the socket takes everything at once. If the client reads too slowly, the rest is written bit by bit.
    void write() {
        std::swap(sending_, waiting_);
        std::error_code error;
        const size_t size = socket_.write_some(asio::buffer(sending_), error);
        if (size == sending_.size()) return finishWrite();
        if (error && error != asio::error::would_block) return abortConnection();
        const auto continueWriting = [this](std::error_code failed, size_t) -> size_t {
            if (!failed) startReadTimeout();
            return failed ? 0 : kLargestQueue;
        };
        asio::async_write(socket_, asio::buffer(sending_) + size, continueWriting,
                          [self = shared_from_this()](std::error_code failed, size_t) {
                              self->clientReadTimer_.cancel();
                              if (failed) self->closeSocket();
                              else self->finishWrite();
                          });
    }

    void finishWrite() {
        *addressLoad_ -= sending_.size();
        sending_.clear();
        if (sending_.capacity() > kKeptCapacity) sending_ = {};
        lastWrite_ = std::chrono::steady_clock::now();
        if (!waiting_.empty()) write();
        else if (closing_) endSending();
    }

    void startReadTimeout() {
        clientReadTimer_.expires_after(kClientReadTimeout);
        clientReadTimer_.async_wait([weak = weak_from_this()](std::error_code cancelled) {
            if (auto session = weak.lock(); session && !cancelled) session->abortConnection();
        });
    }

    // The client reads the last messages and closes its end. Then reading ends here, too.
    void endSending() {
        std::error_code ignored;
        socket_.shutdown(tcp::socket::shutdown_send, ignored);
    }

    void abortConnection() {
        discardUnsentOnClose(socket_);
        closeSocket();
    }

    void closeSocket() {
        if (!socket_.is_open()) return;
        std::error_code ignored;
        socket_.close(ignored);
        for (asio::steady_timer* timer : {&idleTimer_, &clientReadTimer_, &batchTimer_}) timer->cancel();
        bridge_.sessions.erase(number_);
        asio::post(bridge_.serverContext,
                   [self = shared_from_this()] { self->bridge_.server->handleDisconnect(self->connection_); });
    }

    const int number_;
    tcp::socket socket_;
    asio::steady_timer idleTimer_, clientReadTimer_, batchTimer_;
    std::chrono::milliseconds batchDelay_{0};
    Moment lastWrite_{};
    bool writeScheduled_ = false;
    ThreadBridge& bridge_;
    std::shared_ptr<AddressLoad> addressLoad_;
    asio::ip::address peer_;
    int connection_ = 0;                              // for the server's thread only
    std::array<char, kReadBufferSize> readBuffer_{};  // unchanged until the server has handled it
    std::string sending_, waiting_;                   // `sending_` is being written, `waiting_` comes next
    bool closing_ = false;
};

void ThreadBridge::deliver(const Batch& batch) {
    for (const auto& [number, bytes] : batch) {
        const auto found = sessions.find(number);
        const auto session = found == sessions.end() ? nullptr : found->second.lock();
        if (!session) continue;
        if (bytes) session->send(*bytes);
        else session->closeWhenSent();
    }
}
}  // namespace

// Nothing is sent. For a UDP socket, `connect` only lets the system choose the source address on the way to `host`. If
// `host` is an address of this machine, the system chooses this address itself.
bool isReachableHost(const std::string& host) {
    std::error_code failed;
    const asio::ip::address address = asio::ip::make_address(host, failed);
    if (failed || address.is_loopback()) return !failed;
    if (host.find('%') != host.npos) return false;  // it names a network interface, which only this machine knows
    asio::io_context context;
    asio::ip::udp::socket socket(context);
    socket.connect({address, 9}, failed);
    return !failed && socket.local_endpoint(failed).address() == address;
}

struct NetworkServer::Impl {
    explicit Impl(ServerOptions options)
        : game(listen(options.host, options.gamePort)),
          chat(listen(options.host, options.chatPort)),
          fight(listen(options.host, options.fightPort)),
          web(listen(options.host, options.httpPort), bridge.serverQueue,
              [this](auto& method, auto& target, auto& body, auto done) {
                  bridge.server->handleHttp(method, target, body, [this, done = std::move(done)](WebReply reply) {
                      bridge.flush();  // earlier messages leave before the reply
                      done(std::move(reply));
                  });
              }) {
        options.later = [this](double seconds, std::function<void()> fn) { later(seconds, std::move(fn)); };
        bridge.server = std::make_unique<LocalServer>(std::move(options));

        accept(game, Channel::game);
        accept(chat, Channel::chat);
        accept(fight, Channel::fight);
        web.accept();
        for (asio::io_context* context : {&bridge.serverContext, &bridge.socketContext})
            threads.emplace_back([this, context] { serve(*context); });
    }

    ~Impl() {
        bridge.serverContext.stop();
        bridge.socketContext.stop();
        for (std::thread& thread : threads) thread.join();
        bridge.server.reset();
    }

    tcp::acceptor listen(const std::string& host, int& port) {
        tcp::acceptor acceptor(bridge.socketContext, tcp::endpoint(asio::ip::make_address(host), uint16_t(port)));
        port = acceptor.local_endpoint().port();
        return acceptor;
    }

    void accept(tcp::acceptor& acceptor, Channel channel) {
        acceptEach(acceptor, [this, channel](tcp::socket socket) {
            std::error_code ignored;
            std::shared_ptr<AddressLoad>& load = addressLoads[socket.remote_endpoint(ignored).address()];
            if (!load) load = std::make_shared<AddressLoad>(0);
            if (load.use_count() <= kMaxConnections)
                std::make_shared<Session>(++lastSession, std::move(socket), bridge, load)->start(channel);
        });
    }

    void later(double seconds, std::function<void()> fn) {
        auto timer = std::make_shared<asio::steady_timer>(bridge.serverContext,
                                                          std::chrono::microseconds(int64_t(seconds * 1e6)));
        timer->async_wait([timer, fn = std::move(fn)](std::error_code error) {
            if (!error) fn();
        });
    }

    void serve(asio::io_context& context) {
        while (!context.stopped()) try {
                context.run();
            } catch (const std::exception& e) {
                asio::post(bridge.serverContext, [this, reason = std::string(e.what())] {
                    if (auto& log = bridge.server->options().log) log("a connection failed: " + reason);
                });
            }
    }

    ThreadBridge bridge;
    const asio::executor_work_guard<asio::io_context::executor_type> workGuard{bridge.serverContext.get_executor()};
    std::map<asio::ip::address, std::shared_ptr<AddressLoad>> addressLoads;
    int lastSession = 0;
    tcp::acceptor game, chat, fight;
    WebPort web;
    std::vector<std::thread> threads;
};

NetworkServer::NetworkServer(ServerOptions options) : impl_(std::make_unique<Impl>(std::move(options))) {}
NetworkServer::~NetworkServer() = default;

ServerOptions& NetworkServer::options() { return impl_->bridge.server->options(); }

void NetworkServer::runOnServer(const std::function<void(LocalServer&)>& fn) {
    std::packaged_task<void()> task([&] { fn(*impl_->bridge.server); });
    std::future<void> done = task.get_future();
    asio::post(impl_->bridge.serverContext, [&task] { task(); });
    done.get();
}
