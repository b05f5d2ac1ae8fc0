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
constexpr size_t kKeptCapacity = 8 * 1024;  // that a session keeps for what it is to get next
constexpr long kMaxConnections = 6000;      // of one address: a school may have one for all
constexpr size_t kLargestQueue = 8 << 20;   // a client that reads nothing is let go
constexpr size_t kMaxQueuedByAddress = 64 << 20,
                 kLargestQueueUnderLoad = 256 << 10;    // all lines of an address; then who has more than so much
constexpr std::chrono::minutes kLongestSilence{2};      // all games send heartbeats
constexpr std::chrono::seconds kClientReadTimeout{10};  // something of what waits
// What a game hears within this time leaves in one piece. In the chat, where a thousand may hear each word, nobody minds
// a little more. What the game has asked for goes at once.
constexpr std::chrono::milliseconds kBatchDelay{50}, kChatBatchDelay{250};

using asio::ip::tcp;
using AddressLoad = std::atomic<size_t>;  // an address, with the bytes that wait there

class Session;

// Where the two threads meet: the server's, which answers, and that of the sockets, which reads and writes. What one of
// them has, the other one only posts to.
struct ThreadBridge {
    asio::io_context socketContext, serverContext;  // the second one is the server's
    std::unique_ptr<LocalServer> server = {};
    FairQueue serverQueue{serverContext};
    std::unordered_map<int, std::weak_ptr<Session>> sessions = {};  // on the sockets' thread

    // On the server's thread. What it tells in one go is passed on together. No bytes: the connection ends after all others.
    void send(int session, LocalServer::Bytes bytes) {
        if (unsent_.empty()) asio::post(serverContext, [this] { flush(); });
        unsent_.emplace_back(session, std::move(bytes));
    }
    void flush() {
        if (!unsent_.empty()) asio::post(socketContext, [this, told = std::exchange(unsent_, {})] { deliver(told); });
    }

private:
    using Batch = std::vector<std::pair<int, LocalServer::Bytes>>;
    void deliver(const Batch& told);
    Batch unsent_ = {};
};

// One client's socket, on the sockets' thread. Lives until nobody reads or writes it any more.
class Session : public std::enable_shared_from_this<Session> {
public:
    // `place`: one of those that the address has, kept while the session lives.
    Session(int number, tcp::socket socket, ThreadBridge& desk, std::shared_ptr<AddressLoad> place)
        : number_(number),
          socket_(std::move(socket)),
          idleTimer_(socket_.get_executor()),
          clientReadTimer_(socket_.get_executor()),
          batchTimer_(socket_.get_executor()),
          bridge_(desk),
          addressLoad_(std::move(place)) {
        std::error_code gone;
        peer_ = socket_.remote_endpoint(gone).address();
        socket_.set_option(tcp::no_delay(true), gone);
        socket_.non_blocking(true, gone);
    }
    ~Session() { *addressLoad_ -= sending_.size() + waiting_.size(); }

    void start(Channel channel) {
        if (channel != Channel::fight) batchDelay_ = channel == Channel::chat ? kChatBatchDelay : kBatchDelay;
        bridge_.sessions[number_] = weak_from_this();
        asio::post(bridge_.serverContext, [self = shared_from_this(), channel, &desk = desk_, number = number_] {
            const auto tell = [&desk, number](const LocalServer::Bytes& bytes) { desk.send(number, bytes); };
            self->connection_ = desk.server->handleConnect(channel, tell, [tell] { tell(nullptr); });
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
        batchTimer_.async_wait([here = weak_from_this()](std::error_code stopped) {
            const auto session = here.lock();
            if (!session || stopped) return;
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
        idleTimer_.async_wait([here = weak_from_this()](std::error_code stopped) {
            if (auto session = here.lock(); session && !stopped) session->closeSocket();
        });
        socket_.async_read_some(asio::buffer(readBuffer_),
                                [self = shared_from_this()](std::error_code error, size_t size) {
                                    if (error) self->closeSocket();
                                    else self->handle(size);
                                });
    }

    // One message a turn; nothing more is read before all are done.
    void handle(size_t size) {
        bridge_.serverQueue.enqueue(peer_, [self = shared_from_this(), size] {
            if (self->bridge_.server->receiveFrame(self->connection_, {self->readBuffer_.data(), size}))
                self->handle(0);
            else self->resumeReading();
        });
    }

    // From the server's thread, once it is done.
    void resumeReading() {
        bridge_.flush();
        asio::post(socket_.get_executor(), [self = shared_from_this()] {
            if (!self->waiting_.empty() && self->sending_.empty()) self->write();
            if (self->socket_.is_open()) self->read();
        });
    }

    // Nearly always all of it goes at once. Who reads too slowly for that is waited for.
    void write() {
        std::swap(sending_, waiting_);
        std::error_code error;
        const size_t size = socket_.write_some(asio::buffer(sending_), error);
        if (size == sending_.size()) return finishWrite();
        if (error && error != asio::error::would_block) return abortConnection();
        const auto goesOn = [this](std::error_code failed, size_t) -> size_t {
            if (!failed) startReadTimeout();
            return failed ? 0 : kLargestQueue;
        };
        asio::async_write(socket_, asio::buffer(sending_) + size, goesOn,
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
        clientReadTimer_.async_wait([here = weak_from_this()](std::error_code stopped) {
            if (auto session = here.lock(); session && !stopped) session->abortConnection();
        });
    }

    // The client reads the last words and closes its end, which ends the reading here.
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
    bool writeScheduled_ = false;  // what waits leaves soon
    ThreadBridge& bridge_;
    std::shared_ptr<AddressLoad> addressLoad_;
    asio::ip::address peer_;
    int connection_ = 0;                              // as the server knows it; on its thread
    std::array<char, kReadBufferSize> readBuffer_{};  // read here, and handled there before more is read
    std::string sending_, waiting_;
    bool closing_ = false;
};

void ThreadBridge::deliver(const Batch& told) {
    for (const auto& [number, bytes] : told) {
        const auto found = sessions.find(number);
        const auto session = found == sessions.end() ? nullptr : found->second.lock();
        if (session) bytes ? session->send(*bytes) : session->closeWhenSent();
    }
}
}  // namespace

// Nothing is sent: the system only says by which address it would speak to that one. To an own one, by this itself.
bool isReachableHost(const std::string& host) {
    std::error_code failed;
    const asio::ip::address address = asio::ip::make_address(host, failed);
    if (failed || address.is_loopback()) return !failed;
    if (host.find('%') != host.npos) return false;  // with a name of this machine's own for the way there
    asio::io_context context;
    asio::ip::udp::socket socket(context);
    socket.connect({address, 9}, failed);
    return !failed && socket.local_endpoint(failed).address() == address;
}

struct NetworkServer::Body {
    explicit Body(ServerOptions options)
        : game(listen(options.host, options.gamePort)),
          chat(listen(options.host, options.chatPort)),
          fight(listen(options.host, options.fightPort)),
          web(listen(options.host, options.httpPort), bridge.serverQueue,
              [this](auto& method, auto& target, auto& body, auto done) {
                  bridge.server->handleHttp(method, target, body, [this, done = std::move(done)](WebReply answer) {
                      bridge.flush();  // what it was told before comes first
                      done(std::move(answer));
                  });
              }) {
        options.later = [this](double seconds, std::function<void()> fn) { later(seconds, std::move(fn)); };
        bridge.server = std::make_unique<LocalServer>(std::move(options));

        accept(game, Channel::game);
        accept(chat, Channel::chat);
        accept(fight, Channel::fight);
        web.accept();
        for (asio::io_context* one : {&bridge.serverContext, &bridge.socketContext})
            threads.emplace_back([this, one] { serve(*one); });
    }

    ~Body() {
        bridge.serverContext.stop();
        bridge.socketContext.stop();
        for (std::thread& one : threads) one.join();
        bridge.server.reset();
    }

    tcp::acceptor listen(const std::string& host, int& port) {
        tcp::acceptor acceptor(bridge.socketContext, tcp::endpoint(asio::ip::make_address(host), uint16_t(port)));
        port = acceptor.local_endpoint().port();
        return acceptor;
    }

    void accept(tcp::acceptor& on, Channel channel) {
        acceptEach(on, [this, channel](tcp::socket socket) {
            std::error_code gone;
            std::shared_ptr<AddressLoad>& place = addressLoads[socket.remote_endpoint(gone).address()];
            if (!place) place = std::make_shared<AddressLoad>(0);
            if (place.use_count() <= kMaxConnections)
                std::make_shared<Session>(++lastSession, std::move(socket), bridge, place)->start(channel);
        });
    }

    void later(double seconds, std::function<void()> fn) {
        auto timer = std::make_shared<asio::steady_timer>(bridge.serverContext,
                                                          std::chrono::microseconds(int64_t(seconds * 1e6)));
        timer->async_wait([timer, fn = std::move(fn)](std::error_code error) {
            if (!error) fn();
        });
    }

    void serve(asio::io_context& one) {
        while (!one.stopped()) try {
                one.run();
            } catch (const std::exception& e) {
                asio::post(bridge.serverContext, [this, why = std::string(e.what())] {
                    if (auto& log = bridge.server->options().log) log("a connection failed: " + why);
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

NetworkServer::NetworkServer(ServerOptions options) : body_(std::make_unique<Body>(std::move(options))) {}
NetworkServer::~NetworkServer() = default;

ServerOptions& NetworkServer::options() { return body_->bridge.server->options(); }

void NetworkServer::runOnServer(const std::function<void(LocalServer&)>& fn) {
    std::packaged_task<void()> task([&] { fn(*body_->bridge.server); });
    std::future<void> done = task.get_future();
    asio::post(body_->bridge.serverContext, [&task] { task(); });
    done.get();
}
