#include "server/Network.h"

#include <atomic>
#include <future>
#include <thread>
#include <unordered_map>
#include <vector>

#include "server/Turns.h"
#include "server/WebPort.h"

namespace {
constexpr size_t kPiece = 4 * 1024;
constexpr size_t kRoom = 8 * 1024;                           // that a session keeps for what it is to get next
constexpr long kMostLines = 6000;                            // of one address: a school may have one for all
constexpr size_t kLargestQueue = 8 << 20;                    // a client that reads nothing is let go
constexpr size_t kWaitForAll = 64 << 20, kFair = 256 << 10;  // all lines of an address; then who has more than so much
constexpr std::chrono::minutes kLongestSilence{2};           // all games send heartbeats
constexpr std::chrono::seconds kToRead{10};                  // something of what waits
// What a game hears within this time leaves in one piece. In the chat, where a thousand may hear each word, nobody minds
// a little more. What the game has asked for goes at once.
constexpr std::chrono::milliseconds kTogether{50}, kTalk{250};

using asio::ip::tcp;
using Place = std::atomic<size_t>;  // an address, with the bytes that wait there

class Session;

// Where the two threads meet: the server's, which answers, and that of the sockets, which reads and writes. What one of
// them has, the other one only posts to.
struct Desk {
    asio::io_context sockets, context;  // the second one is the server's
    std::unique_ptr<LocalServer> server = {};
    Turns turns{context};
    std::unordered_map<int, std::weak_ptr<Session>> sessions = {};  // on the sockets' thread

    // On the server's thread. What it tells in one go is passed on together. No bytes: the connection ends after all others.
    void tell(int session, LocalServer::Bytes bytes) {
        if (told_.empty()) asio::post(context, [this] { pass(); });
        told_.emplace_back(session, std::move(bytes));
    }
    void pass() {
        if (!told_.empty()) asio::post(sockets, [this, told = std::exchange(told_, {})] { deliver(told); });
    }

private:
    using Told = std::vector<std::pair<int, LocalServer::Bytes>>;
    void deliver(const Told& told);
    Told told_ = {};
};

// One client's socket, on the sockets' thread. Lives until nobody reads or writes it any more.
class Session : public std::enable_shared_from_this<Session> {
public:
    // `place`: one of those that the address has, kept while the session lives.
    Session(int number, tcp::socket socket, Desk& desk, std::shared_ptr<Place> place)
        : number_(number),
          socket_(std::move(socket)),
          silence_(socket_.get_executor()),
          reading_(socket_.get_executor()),
          next_(socket_.get_executor()),
          desk_(desk),
          place_(std::move(place)) {
        std::error_code gone;
        peer_ = socket_.remote_endpoint(gone).address();
        socket_.set_option(tcp::no_delay(true), gone);
        socket_.non_blocking(true, gone);
    }
    ~Session() { *place_ -= sending_.size() + waiting_.size(); }

    void start(Channel channel) {
        if (channel != Channel::fight) together_ = channel == Channel::chat ? kTalk : kTogether;
        desk_.sessions[number_] = weak_from_this();
        asio::post(desk_.context, [self = shared_from_this(), channel, &desk = desk_, number = number_] {
            const auto tell = [&desk, number](const LocalServer::Bytes& bytes) { desk.tell(number, bytes); };
            self->line_ = desk.server->open(channel, tell, [tell] { tell(nullptr); });
            self->goOn();
        });
    }

    void send(std::string_view bytes) {
        waiting_ += bytes;
        *place_ += bytes.size();
        if (waiting_.size() > (*place_ > kWaitForAll ? kFair : kLargestQueue)) return forget();
        if (later_ || !sending_.empty()) return;
        const Moment soonest = written_ + together_;
        if (std::chrono::steady_clock::now() >= soonest) return write();
        later_ = true;
        next_.expires_at(soonest);
        next_.async_wait([here = weak_from_this()](std::error_code stopped) {
            const auto session = here.lock();
            if (!session || stopped) return;
            session->later_ = false;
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
        silence_.expires_after(kLongestSilence);
        silence_.async_wait([here = weak_from_this()](std::error_code stopped) {
            if (auto session = here.lock(); session && !stopped) session->gone();
        });
        socket_.async_read_some(asio::buffer(piece_), [self = shared_from_this()](std::error_code error, size_t size) {
            if (error) self->gone();
            else self->handle(size);
        });
    }

    // One message a turn; nothing more is read before all are done.
    void handle(size_t size) {
        desk_.turns.take(peer_, [self = shared_from_this(), size] {
            if (self->desk_.server->receiveOne(self->line_, {self->piece_.data(), size})) self->handle(0);
            else self->goOn();
        });
    }

    // From the server's thread, once it is done.
    void goOn() {
        desk_.pass();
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
        if (size == sending_.size()) return written();
        if (error && error != asio::error::would_block) return forget();
        const auto goesOn = [this](std::error_code failed, size_t) -> size_t {
            if (!failed) giveTimeToRead();
            return failed ? 0 : kLargestQueue;
        };
        asio::async_write(socket_, asio::buffer(sending_) + size, goesOn,
                          [self = shared_from_this()](std::error_code failed, size_t) {
                              self->reading_.cancel();
                              if (failed) self->gone();
                              else self->written();
                          });
    }

    void written() {
        *place_ -= sending_.size();
        sending_.clear();
        if (sending_.capacity() > kRoom) sending_ = {};
        written_ = std::chrono::steady_clock::now();
        if (!waiting_.empty()) write();
        else if (closing_) endSending();
    }

    void giveTimeToRead() {
        reading_.expires_after(kToRead);
        reading_.async_wait([here = weak_from_this()](std::error_code stopped) {
            if (auto session = here.lock(); session && !stopped) session->forget();
        });
    }

    // The client reads the last words and closes its end, which ends the reading here.
    void endSending() {
        std::error_code ignored;
        socket_.shutdown(tcp::socket::shutdown_send, ignored);
    }

    void forget() {
        forgetUnread(socket_);
        gone();
    }

    void gone() {
        if (!socket_.is_open()) return;
        std::error_code ignored;
        socket_.close(ignored);
        for (asio::steady_timer* timer : {&silence_, &reading_, &next_}) timer->cancel();
        desk_.sessions.erase(number_);
        asio::post(desk_.context, [self = shared_from_this()] { self->desk_.server->closed(self->line_); });
    }

    const int number_;
    tcp::socket socket_;
    asio::steady_timer silence_, reading_, next_;
    std::chrono::milliseconds together_{0};
    Moment written_{};
    bool later_ = false;  // what waits leaves soon
    Desk& desk_;
    std::shared_ptr<Place> place_;
    asio::ip::address peer_;
    int line_ = 0;                      // as the server knows it; on its thread
    std::array<char, kPiece> piece_{};  // read here, and handled there before more is read
    std::string sending_, waiting_;
    bool closing_ = false;
};

void Desk::deliver(const Told& told) {
    for (const auto& [number, bytes] : told) {
        const auto found = sessions.find(number);
        const auto session = found == sessions.end() ? nullptr : found->second.lock();
        if (session) bytes ? session->send(*bytes) : session->closeWhenSent();
    }
}
}  // namespace

// Nothing is sent: the system only says by which address it would speak to that one. To an own one, by this itself.
bool playersReach(const std::string& host) {
    std::error_code failed;
    const asio::ip::address address = asio::ip::make_address(host, failed);
    if (failed || address.is_loopback()) return !failed;
    if (host.find('%') != host.npos) return false;  // with a name of this machine's own for the way there
    asio::io_context context;
    asio::ip::udp::socket socket(context);
    socket.connect({address, 9}, failed);
    return !failed && socket.local_endpoint(failed).address() == address;
}

struct Network::Body {
    explicit Body(ServerOptions options)
        : game(listen(options.host, options.gamePort)),
          chat(listen(options.host, options.chatPort)),
          fight(listen(options.host, options.fightPort)),
          web(listen(options.host, options.httpPort), desk.turns,
              [this](auto& method, auto& target, auto& body, auto done) {
                  desk.server->web(method, target, body, [this, done = std::move(done)](WebAnswer answer) {
                      desk.pass();  // what it was told before comes first
                      done(std::move(answer));
                  });
              }) {
        options.later = [this](double seconds, std::function<void()> fn) { later(seconds, std::move(fn)); };
        desk.server = std::make_unique<LocalServer>(std::move(options));

        accept(game, Channel::game);
        accept(chat, Channel::chat);
        accept(fight, Channel::fight);
        web.accept();
        for (asio::io_context* one : {&desk.context, &desk.sockets}) threads.emplace_back([this, one] { serve(*one); });
    }

    ~Body() {
        desk.context.stop();
        desk.sockets.stop();
        for (std::thread& one : threads) one.join();
        desk.server.reset();
    }

    tcp::acceptor listen(const std::string& host, int& port) {
        tcp::acceptor acceptor(desk.sockets, tcp::endpoint(asio::ip::make_address(host), uint16_t(port)));
        port = acceptor.local_endpoint().port();
        return acceptor;
    }

    void accept(tcp::acceptor& on, Channel channel) {
        acceptEach(on, [this, channel](tcp::socket socket) {
            std::error_code gone;
            std::shared_ptr<Place>& place = places[socket.remote_endpoint(gone).address()];
            if (!place) place = std::make_shared<Place>(0);
            if (place.use_count() <= kMostLines)
                std::make_shared<Session>(++lastSession, std::move(socket), desk, place)->start(channel);
        });
    }

    void later(double seconds, std::function<void()> fn) {
        auto timer =
            std::make_shared<asio::steady_timer>(desk.context, std::chrono::microseconds(int64_t(seconds * 1e6)));
        timer->async_wait([timer, fn = std::move(fn)](std::error_code error) {
            if (!error) fn();
        });
    }

    void serve(asio::io_context& one) {
        while (!one.stopped()) try {
                one.run();
            } catch (const std::exception& e) {
                asio::post(desk.context, [this, why = std::string(e.what())] {
                    if (auto& log = desk.server->options().log) log("a connection failed: " + why);
                });
            }
    }

    Desk desk;
    const asio::executor_work_guard<asio::io_context::executor_type> stays{desk.context.get_executor()};
    std::map<asio::ip::address, std::shared_ptr<Place>> places;
    int lastSession = 0;
    tcp::acceptor game, chat, fight;
    WebPort web;
    std::vector<std::thread> threads;
};

Network::Network(ServerOptions options) : body_(std::make_unique<Body>(std::move(options))) {}
Network::~Network() = default;

ServerOptions& Network::options() { return body_->desk.server->options(); }

void Network::with(const std::function<void(LocalServer&)>& fn) {
    std::packaged_task<void()> task([&] { fn(*body_->desk.server); });
    std::future<void> done = task.get_future();
    asio::post(body_->desk.context, [&task] { task(); });
    done.get();
}
