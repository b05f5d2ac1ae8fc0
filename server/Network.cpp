#include "server/Network.h"

#include <deque>
#include <future>
#include <thread>

#include "server/WebPort.h"

namespace {
constexpr size_t kPiece = 16 * 1024;
constexpr size_t kLargestQueue = 8 << 20;           // a client that reads nothing is let go
constexpr std::chrono::minutes kLongestSilence{2};  // all games send heartbeats

using asio::ip::tcp;

// One client's socket. Lives until nobody reads or writes it any more.
class Session : public std::enable_shared_from_this<Session> {
public:
    Session(tcp::socket socket, LocalServer& server)
        : socket_(std::move(socket)), silence_(socket_.get_executor()), server_(server) {}

    void start(Channel channel) {
        std::weak_ptr<Session> here = weak_from_this();
        number_ = server_.open(
            channel,
            [here](std::string bytes) {
                if (auto session = here.lock()) session->send(std::move(bytes));
            },
            [here] {
                if (auto session = here.lock()) session->closeWhenSent();
            },
            peer());
        read();
    }

private:
    std::string peer() const {
        std::error_code gone;
        return socket_.remote_endpoint(gone).address().to_string();
    }

    void read() {
        silence_.expires_after(kLongestSilence);
        silence_.async_wait([here = weak_from_this()](std::error_code stopped) {
            if (auto session = here.lock(); session && !stopped) session->gone();
        });
        socket_.async_read_some(asio::buffer(piece_), [self = shared_from_this()](std::error_code error, size_t size) {
            if (error) return self->gone();
            self->server_.receive(self->number_, {self->piece_.data(), size});
            self->read();
        });
    }

    void send(std::string bytes) {
        queued_ += bytes.size();
        if (queued_ > kLargestQueue) return gone();
        waiting_.push_back(std::move(bytes));
        if (waiting_.size() == 1) write();
    }

    void write() {
        asio::async_write(socket_, asio::buffer(waiting_.front()),
                          [self = shared_from_this()](std::error_code error, size_t size) {
                              if (error) return self->gone();
                              self->queued_ -= size;
                              self->waiting_.pop_front();
                              if (!self->waiting_.empty()) self->write();
                              else if (self->closing_) self->endSending();
                          });
    }

    void closeWhenSent() {
        closing_ = true;
        if (waiting_.empty()) endSending();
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
    int number_ = 0;
    std::array<char, kPiece> piece_{};
    std::deque<std::string> waiting_;
    size_t queued_ = 0;
    bool closing_ = false;
};
}  // namespace

// Everything runs on one thread.
struct Network::Body {
    explicit Body(ServerOptions options)
        : game(listen(options.host, options.gamePort)),
          chat(listen(options.host, options.chatPort)),
          fight(listen(options.host, options.fightPort)),
          web(listen(options.host, options.httpPort), [this](auto& method, auto& target, auto& body, auto done) {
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
            std::make_shared<Session>(std::move(socket), *server)->start(channel);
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
