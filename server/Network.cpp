#include "server/Network.h"

#include <future>
#include <thread>

#include "server/Turns.h"
#include "server/WebPort.h"

namespace {
constexpr size_t kPiece = 4 * 1024;
constexpr long kMostLines = 6000;                   // of one address: a school may have one for all
constexpr size_t kLargestQueue = 8 << 20;           // a client that reads nothing is let go
constexpr std::chrono::minutes kLongestSilence{2};  // all games send heartbeats

using asio::ip::tcp;

// One client's socket. Lives until nobody reads or writes it any more.
class Session : public std::enable_shared_from_this<Session> {
public:
    // `place`: one of those that the address has, kept while the session lives.
    Session(tcp::socket socket, LocalServer& server, Turns& turns, std::shared_ptr<int> place)
        : socket_(std::move(socket)),
          silence_(socket_.get_executor()),
          server_(server),
          turns_(turns),
          place_(std::move(place)) {
        std::error_code gone;
        peer_ = socket_.remote_endpoint(gone).address();
        socket_.set_option(tcp::no_delay(true), gone);
    }

    void start(Channel channel) {
        std::weak_ptr<Session> here = weak_from_this();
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
        if (waiting_.size() > kLargestQueue) return gone();
        if (sending_.empty()) write();
    }

    // All that has come together meanwhile leaves in one piece.
    void write() {
        sending_ = std::exchange(waiting_, {});
        asio::async_write(socket_, asio::buffer(sending_), [self = shared_from_this()](std::error_code error, size_t) {
            if (error) return self->gone();
            self->sending_.clear();
            if (!self->waiting_.empty()) self->write();
            else if (self->closing_) self->endSending();
        });
    }

    void closeWhenSent() {
        closing_ = true;
        if (sending_.empty()) endSending();
    }

    // The client reads the last words and closes its end, which ends the reading here.
    void endSending() {
        std::error_code ignored;
        socket_.shutdown(tcp::socket::shutdown_send, ignored);
    }

    void gone() {
        std::error_code ignored;
        socket_.close(ignored);
        silence_.cancel();
        server_.closed(number_);
    }

    tcp::socket socket_;
    asio::steady_timer silence_;
    LocalServer& server_;
    Turns& turns_;
    std::shared_ptr<int> place_;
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
            std::shared_ptr<int>& place = places[socket.remote_endpoint(gone).address()];
            if (!place) place = std::make_shared<int>();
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
    std::map<asio::ip::address, std::shared_ptr<int>> places;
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
