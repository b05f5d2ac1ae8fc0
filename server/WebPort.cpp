#include "server/WebPort.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <sstream>

namespace {
constexpr size_t kPiece = 256 * 1024, kReadAtOnce = 64 * 1024;
constexpr int kSendBuffer =
    64 * 1024;  // that the system keeps for a client; by itself it would take megabytes for each
constexpr size_t kLongestHead = 16 * 1024, kLargestBody = 64 * 1024, kLargestPicture = 8 << 20;
// What may be on its way from one address at the same time, or wait there for its answer: a whole class may send photos
// together, but not stop amid a request.
constexpr size_t kMostBytes = 128 << 20, kMostRequests = 4000, kMostSlow = 64;
constexpr size_t kMostForAll = 256 << 20;  // bytes of all addresses. Of these, who sends most loses the oldest
constexpr std::chrono::seconds kSlow{1};
constexpr std::chrono::seconds kArrivalTimeout{20};  // for a piece of a request, however lively it trickles in
constexpr std::chrono::seconds kReplyTimeout{60}, kClientReadTimeout{10};  // a piece of the answer
constexpr std::chrono::milliseconds kAcceptRetryDelay{100};                // before the next try
constexpr std::chrono::milliseconds kCheckInterval{100};                   // for slow ones, each so often at most

using asio::ip::tcp;

// The value of a header; "" when it isn't there.
std::string header(const std::string& head, std::string_view name) {
    std::istringstream lines(head);
    for (std::string line; std::getline(lines, line);) {
        const size_t colon = std::min(line.find(':'), line.size());
        const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == b; };
        if (!std::equal(line.begin(), line.begin() + long(colon), name.begin(), name.end(), same)) continue;
        const size_t from = line.find_first_not_of(": \t", colon), to = line.find_last_not_of(" \t\r");
        return from > to ? "" : line.substr(from, to - from + 1);
    }
    return {};
}
}  // namespace

void acceptEach(tcp::acceptor& on, std::function<void(tcp::socket)> take) {
    on.async_accept([&on, take](std::error_code error, tcp::socket socket) {
        if (error == asio::error::operation_aborted) return;
        if (!error) {
            acceptEach(on, take);
            socket.set_option(asio::socket_base::send_buffer_size(kSendBuffer), error);
            return take(std::move(socket));
        }
        auto pause = std::make_shared<asio::steady_timer>(on.get_executor(), kAcceptRetryDelay);
        pause->async_wait([pause, &on, take](std::error_code stopped) {
            if (!stopped) acceptEach(on, take);
        });
    });
}

void discardUnsentOnClose(tcp::socket& socket) {
    std::error_code ignored;
    socket.set_option(asio::socket_base::linger(true, 0), ignored);
}

class WebRequest : public std::enable_shared_from_this<WebRequest> {
public:
    WebRequest(tcp::socket socket, const asio::ip::address& from, WebPort& port)
        : socket_(std::move(socket)), timer_(socket_.get_executor()), from_(from), port_(port) {}

    void read() {
        startTimeout(kArrivalTimeout);
        asio::async_read_until(socket_, asio::dynamic_buffer(bytes_, kLongestHead), "\r\n\r\n",
                               [self = shared_from_this()](std::error_code error, size_t head) {
                                   if (error) self->end();
                                   else self->readBody(head);
                               });
    }

    void end() {
        std::error_code ignored;
        socket_.shutdown(tcp::socket::shutdown_both, ignored);
        socket_.close(ignored);
        timer_.cancel();
        complete_ = true;
        reserveBytes(0);
        port_.removeFinished(from_);
    }

    bool complete() const { return complete_; }
    bool isSlow() const { return std::chrono::steady_clock::now() - startedAt_ > kSlow; }
    // Not who is on a slow line, but sends what may be expected.
    bool isTrickling() const {
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - startedAt_;
        return time > kSlow && double(size_) < kPiece * (time / kArrivalTimeout);
    }

private:
    void readBody(size_t headSize) {
        const std::string head = bytes_.substr(0, headSize), length = header(head, "content-length");
        size_t size = 0;
        const auto [end, bad] = std::from_chars(length.data(), length.data() + length.size(), size);
        if (!length.empty() && (bad != std::errc() || end != length.data() + length.size())) return refuse(400);
        if (!header(head, "transfer-encoding").empty()) return refuse(411);
        std::istringstream(head) >> method_ >> target_;
        const bool picture = method_ == "POST" && target_.substr(0, target_.find('?')) == "/upload";
        if (size > (picture ? kLargestPicture : kLargestBody)) return refuse(413);
        bytes_.erase(0, headSize);
        const size_t missing = size - std::min(size, bytes_.size());
        const auto goesOn = [this, missing, next = kPiece](std::error_code error, size_t come) mutable -> size_t {
            if (error) return 0;
            if (come >= next) startTimeout(kArrivalTimeout), next += kPiece;
            reserveBytes(complete_ ? 0 : come);  // it may have been ended meanwhile
            return std::min(missing - come, kReadAtOnce);
        };
        asio::async_read(socket_, asio::dynamic_buffer(bytes_), goesOn,
                         [self = shared_from_this(), size](std::error_code error, size_t) {
                             if (error) return self->end();
                             self->complete_ = true;
                             self->startTimeout(kReplyTimeout);  // one may be dropped on purpose: its client finds out
                             self->bytes_.resize(size);
                             self->callHandler(std::exchange(self->bytes_, {}));
                         });
    }

    // So much of the memory, until it is answered. What has only been announced takes none.
    void reserveBytes(size_t size) {
        if (size == size_) return;
        for (size_t* sum : {&port_.bytes_, &port_.addressLoads_[from_].bytes}) *sum = *sum - size_ + size;
        if (size > std::exchange(size_, size)) port_.enforceLimits(from_);
    }

    void callHandler(std::string body) {
        if (method_ != "GET" && method_ != "POST") return refuse(405);
        const auto done = [self = shared_from_this(), here = socket_.get_executor()](WebReply answer) {
            asio::post(here, [self, answer = std::move(answer)]() mutable { self->answer(std::move(answer)); });
        };
        port_.serverQueue_.enqueue(from_, [&ask = port_.ask_, method = method_, target = target_,
                                           body = std::move(body), done] { ask(method, target, body, done); });
    }

    void refuse(int status) { answer({status, "", "text/plain"}); }

    void answer(WebReply answer) {
        reserveBytes(0);
        answer_ = std::move(answer);
        const std::string& body = answer_.bytes();
        bytes_ = "HTTP/1.1 " + std::to_string(answer_.status) + " \r\nContent-Type: " + answer_.type +
                 "\r\nContent-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n";
        std::array<asio::const_buffer, 2> parts{asio::buffer(bytes_), asio::buffer(body)};
        std::error_code ignored;
        socket_.non_blocking(true, ignored);
        const size_t size = socket_.write_some(parts, ignored);  // nearly always all of it
        if (size == bytes_.size() + body.size()) return end();
        parts = {parts[0] + size, parts[1] + (size - std::min(size, bytes_.size()))};
        const auto goesOn = [this](std::error_code error, size_t) -> size_t {
            if (!error) startTimeout(kClientReadTimeout);
            return error ? 0 : kPiece;
        };
        asio::async_write(socket_, parts, goesOn,
                          [self = shared_from_this()](std::error_code, size_t) { self->end(); });
    }

    void startTimeout(std::chrono::seconds time) {
        timer_.expires_after(time);
        timer_.async_wait([self = shared_from_this()](std::error_code stopped) {
            if (stopped) return;
            discardUnsentOnClose(self->socket_);
            self->end();
        });
    }

    tcp::socket socket_;
    asio::steady_timer timer_;
    asio::ip::address from_;
    WebPort& port_;
    std::string bytes_, method_, target_;
    WebReply answer_;
    bool complete_ = false;
    size_t size_ = 0;  // of what has come of the body, while it is held
    std::chrono::steady_clock::time_point startedAt_ = std::chrono::steady_clock::now();
};

void WebPort::startRequest(tcp::socket socket) {
    std::error_code gone;
    const asio::ip::address address = socket.remote_endpoint(gone).address();
    if (gone) return;
    auto request = std::make_shared<WebRequest>(std::move(socket), address, *this);
    AddressLoad& place = addressLoads_[address];
    auto& theirs = place.arriving;
    theirs.push_back(request);
    const auto first = theirs.front().lock();
    const auto now = std::chrono::steady_clock::now();
    const bool isTime = theirs.size() > kMostSlow && now - place.lastCheck > kCheckInterval;
    if (theirs.size() > kMostRequests || (isTime && (!first || first->isSlow()))) {
        place.lastCheck = now;
        dropOldest(address);
    }
    request->read();
}

void WebPort::enforceLimits(const asio::ip::address& from) {
    const auto bytesOf = [](const auto& place) { return place.second.bytes; };
    if (bytes_ > kMostForAll) dropOldest(std::ranges::max_element(addressLoads_, {}, bytesOf)->first);
    if (bytes_ > kMostForAll || addressLoads_[from].bytes > kMostBytes) dropOldest(from);
}

void WebPort::dropOldest(const asio::ip::address from) {
    std::vector<std::shared_ptr<WebRequest>> theirs;
    for (const auto& one : addressLoads_[from].arriving)
        if (auto request = one.lock(); request && !request->complete()) theirs.push_back(std::move(request));
    addressLoads_[from].arriving = {theirs.begin(), theirs.end()};
    size_t count = theirs.size(), slow = size_t(std::ranges::count_if(theirs, &WebRequest::isTrickling));
    for (const auto& request : theirs) {
        const bool isRoom = bytes_ <= kMostForAll && addressLoads_[from].bytes <= kMostBytes,
                   trickles = request->isTrickling();
        if (isRoom && count <= kMostRequests && (slow <= kMostSlow || !trickles)) continue;
        request->end();
        --count;
        slow -= trickles;
    }
}

void WebPort::removeFinished(const asio::ip::address& from) {
    const auto found = addressLoads_.find(from);
    if (found == addressLoads_.end()) return;
    auto& theirs = found->second.arriving;
    while (!theirs.empty() && (theirs.front().expired() || theirs.front().lock()->complete())) theirs.pop_front();
    if (theirs.empty() && found->second.bytes == 0) addressLoads_.erase(found);
}
