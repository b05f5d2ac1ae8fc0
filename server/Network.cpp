#include "server/Network.h"

#include <future>
#include <thread>

#include "server/Turns.h"
#include "server/WebPort.h"

namespace {
constexpr size_t kPiece = 4 * 1024;
constexpr long kMostLines = 6000;                            // of one address: a school may have one for all
constexpr size_t kLargestQueue = 8 << 20;                    // a client that reads nothing is let go
constexpr size_t kWaitForAll = 64 << 20, kFair = 256 << 10;  // all lines of an address; then who has more than so much
constexpr std::chrono::minutes kLongestSilence{2};           // all games send heartbeats
constexpr std::chrono::seconds kToRead{10};                  // something of what waits
constexpr std::chrono::milliseconds kTogether{50};           // what a game hears within this time leaves in one piece

using asio::ip::tcp;

// One client's socket. Lives until nobody reads or writes it any more.
class Session : public std::enable_shared_from_this<Session> {
public:
    // `place`: one of those that the address has, kept while the session lives.
    Session(tcp::socket socket, LocalServer& server, Turns& turns, std::shared_ptr<size_t> place)
        : socket_(std::move(socket)),
          silence_(socket_.get_executor()),
          reading_(socket_.get_executor()),
          next_(socket_.get_executor()),
          server_(server),
          turns_(turns),
          place_(std::move(place)) {
        std::error_code gone;
        peer_ = socket_.remote_endpoint(gone).address();
        socket_.set_option(tcp::no_delay(true), gone);
        socket_.non_blocking(true, gone);
    }
    ~Session() { *place_ -= sending_.size() + waiting_.size(); }

    void start(Channel channel) {
        std::weak_ptr<Session> here = weak_from_this();
        if (channel != Channel::fight) together_ = kTogether;
        number_ = server_.open(
            channel,
            [here](const std::string& bytes) {
                if (auto session = here.lock()) session->send(bytes);
            },
            [here] {
                if (auto session = here.lock()) session->closeWhenSent();
            });
        read();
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
        turns_.take(peer_, [self = shared_from_this(), size] {
            if (self->server_.receiveOne(self->number_, {self->piece_.data(), size})) self->handle(0);
            else if (self->socket_.is_open()) self->read();
        });
    }

    void send(std::string_view bytes) {
        waiting_ += bytes;
        *place_ += bytes.size();
        if (waiting_.size() > (*place_ > kWaitForAll ? kFair : kLargestQueue)) return drop();
        if (!sending_.empty() || later_) return;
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

    // Nearly always all of it goes at once. Who reads too slowly for that is waited for.
    void write() {
        sending_ = std::exchange(waiting_, {});
        std::error_code error;
        const size_t size = socket_.write_some(asio::buffer(sending_), error);
        if (size == sending_.size()) return written();
        if (error && error != asio::error::would_block) return drop();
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

    void closeWhenSent() {
        closing_ = true;
        if (!sending_.empty()) return;
        if (waiting_.empty()) endSending();
        else write();
    }

    // Not at once: the server may be telling many, of whom this is one.
    void drop() {
        asio::post(socket_.get_executor(), [self = shared_from_this()] { self->forget(); });
    }
    void forget() {
        forgetUnread(socket_);
        gone();
    }

    // The client reads the last words and closes its end, which ends the reading here.
    void endSending() {
        std::error_code ignored;
        socket_.shutdown(tcp::socket::shutdown_send, ignored);
    }

    void gone() {
        std::error_code ignored;
        socket_.close(ignored);
        for (asio::steady_timer* timer : {&silence_, &reading_, &next_}) timer->cancel();
        server_.closed(number_);
    }

    tcp::socket socket_;
    asio::steady_timer silence_, reading_, next_;
    std::chrono::milliseconds together_{0};
    Moment written_{};
    bool later_ = false;  // what waits leaves soon
    LocalServer& server_;
    Turns& turns_;
    std::shared_ptr<size_t> place_;
    asio::ip::address peer_;
    int number_ = 0;
    std::array<char, kPiece> piece_{};
    std::string sending_, waiting_;
    bool closing_ = false;
};
}  // namespace

// Everything runs on one thread.
struct Network::Body {
    explicit Body(ServerOptions options)
        : game(listen(options.host, options.gamePort)),
          chat(listen(options.host, options.chatPort)),
          fight(listen(options.host, options.fightPort)),
          web(listen(options.host, options.httpPort), turns, [this](auto& method, auto& target, auto& body, auto done) {
              server->web(method, target, body, std::move(done));
          }) {
        options.later = [this](double seconds, std::function<void()> fn) { later(seconds, std::move(fn)); };
        server = std::make_unique<LocalServer>(std::move(options));

        accept(game, Channel::game);
        accept(chat, Channel::chat);
        accept(fight, Channel::fight);
        web.accept();
        serving = std::thread([this] { serve(); });
    }

    ~Body() {
        context.stop();
        serving.join();
        server.reset();
    }

    tcp::acceptor listen(const std::string& host, int& port) {
        tcp::acceptor acceptor(context, tcp::endpoint(asio::ip::make_address(host), uint16_t(port)));
        port = acceptor.local_endpoint().port();
        return acceptor;
    }

    void accept(tcp::acceptor& on, Channel channel) {
        acceptEach(on, [this, channel](tcp::socket socket) {
            std::error_code gone;
            std::shared_ptr<size_t>& place = places[socket.remote_endpoint(gone).address()];
            if (!place) place = std::make_shared<size_t>(0);
            if (place.use_count() <= kMostLines)
                std::make_shared<Session>(std::move(socket), *server, turns, place)->start(channel);
        });
    }

    void later(double seconds, std::function<void()> fn) {
        auto timer = std::make_shared<asio::steady_timer>(context, std::chrono::microseconds(int64_t(seconds * 1e6)));
        timer->async_wait([timer, fn = std::move(fn)](std::error_code error) {
            if (!error) fn();
        });
    }

    void serve() {
        while (!context.stopped()) try {
                context.run();
            } catch (const std::exception& e) {
                if (auto& log = server->options().log) log(std::string("a connection failed: ") + e.what());
            }
    }

    asio::io_context context;
    Turns turns{context};
    std::map<asio::ip::address, std::shared_ptr<size_t>> places;  // with the bytes that wait there
    tcp::acceptor game, chat, fight;
    WebPort web;
    std::unique_ptr<LocalServer> server;
    std::thread serving;
};

Network::Network(ServerOptions options) : body_(std::make_unique<Body>(std::move(options))) {}
Network::~Network() = default;

ServerOptions& Network::options() { return body_->server->options(); }

void Network::with(const std::function<void(LocalServer&)>& fn) {
    std::packaged_task<void()> task([&] { fn(*body_->server); });
    std::future<void> done = task.get_future();
    asio::post(body_->context, [&task] { task(); });
    done.get();
}
