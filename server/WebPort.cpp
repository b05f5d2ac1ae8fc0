/*
 * Receives HTTP requests, passes them to a handler that runs on another queue, and sends the
 * replies. `startRequest` makes a `WebRequest` for an accepted socket, which goes through `read`,
 * `readBody`, `callHandler` and `sendReply` and finishes in `end`. Pending callbacks own the
 * request, while the port holds only a weak pointer, so it vanishes with its last callback.
 * Requests and port share the byte counts in `addressLoads_` and `bytes_`: `reserveBytes` changes
 * them, and growth can lead through `enforceLimits` to `dropOldest`, which may end even the
 * request that has just grown.
 */
#include "server/WebPort.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <sstream>

namespace {
// `kPiece` bytes must arrive or leave before each timeout. At most `kReadAtOnce` bytes are read at once.
constexpr size_t kPiece = 256 * 1024, kReadAtOnce = 64 * 1024;
constexpr int kSendBuffer = 64 * 1024;  // the system's buffer for a client, which would otherwise be megabytes
constexpr size_t kLongestHead = 16 * 1024, kLargestBody = 64 * 1024, kLargestPicture = 8 << 20;
// Limits for one address: the memory for requests, their number, and how many of them may be slow. A whole class may
// send photos at the same time, but not keep many requests open that make no progress.
constexpr size_t kMostBytes = 128 << 20, kMostRequests = 4000, kMostSlow = 64;
// The limit for the memory of all addresses. Beyond it, the address with the most bytes loses its oldest requests.
constexpr size_t kMostForAll = 256 << 20;
constexpr std::chrono::seconds kSlowAfter{1};
// With `kPiece`, this demands about 13 KB per second: 262,144 bytes in 20 seconds.
constexpr std::chrono::seconds kArrivalTimeout{20};  // for each `kPiece` of a request
// The time for the server to reply, and for the client to read each `kPiece` of the reply.
constexpr std::chrono::seconds kReplyTimeout{60}, kClientReadTimeout{10};
constexpr std::chrono::milliseconds kAcceptRetryDelay{100};  // after the system had no room for a connection
constexpr std::chrono::milliseconds kCheckInterval{100};     // between two searches for slow requests

using asio::ip::tcp;

// `name` must be in lower case, because only the line's characters are converted. The first
// matching line counts. A missing header and one without a value both give "".
std::string header(const std::string& head, std::string_view name) {
    std::istringstream lines(head);
    for (std::string line; std::getline(lines, line);) {
        const size_t colon = std::min(line.find(':'), line.size());
        const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == b; };
        if (!std::equal(line.begin(), line.begin() + long(colon), name.begin(), name.end(), same)) continue;
        // For "Content-Length: 42\r", `colon` is 14, `start` 16 and `end` 17, which gives "42".
        // Without a value, `start` lies behind `end`.
        const size_t start = line.find_first_not_of(": \t", colon), end = line.find_last_not_of(" \t\r");
        return start > end ? "" : line.substr(start, end - start + 1);
    }
    return {};
}
}  // namespace

void acceptEach(tcp::acceptor& acceptor, std::function<void(tcp::socket)> take) {
    acceptor.async_accept([&acceptor, take](std::error_code error, tcp::socket socket) {
        // Closing the acceptor cancels the pending accept, which ends the chain here.
        if (error == asio::error::operation_aborted) return;
        if (!error) {
            acceptEach(acceptor, take);
            socket.set_option(asio::socket_base::send_buffer_size(kSendBuffer), error);
            return take(std::move(socket));
        }
        // The callback holds the timer, which would otherwise be destroyed at the end of this
        // block and cancel its own wait. Without the pause, a lasting error would make this a busy
        // loop.
        auto timer = std::make_shared<asio::steady_timer>(acceptor.get_executor(), kAcceptRetryDelay);
        timer->async_wait([timer, &acceptor, take](std::error_code cancelled) {
            if (!cancelled) acceptEach(acceptor, take);
        });
    });
}

void discardUnsentOnClose(tcp::socket& socket) {
    std::error_code ignored;
    // With a linger time of zero, closing the socket resets the connection and drops what is still
    // in the send buffer.
    socket.set_option(asio::socket_base::linger(true, 0), ignored);
}

// One connection, from its first byte until it is closed. Its members have no lock, so they may
// only be touched on the socket's executor. `port_` must outlive it.
class WebRequest : public std::enable_shared_from_this<WebRequest> {
public:
    WebRequest(tcp::socket socket, const asio::ip::address& from, WebPort& port)
        : socket_(std::move(socket)), timer_(socket_.get_executor()), from_(from), port_(port) {}

    void read() {
        startTimeout(kArrivalTimeout);
        // A head beyond `kLongestHead` fills the buffer without a match. That is an error, so the
        // connection is closed without a reply. `head` counts the bytes up to and including the
        // blank line; part of the body may already follow them.
        asio::async_read_until(socket_, asio::dynamic_buffer(bytes_, kLongestHead), "\r\n\r\n",
                               [self = shared_from_this()](std::error_code error, size_t head) {
                                   if (error) self->end();
                                   else self->readBody(head);
                               });
    }

    // Can run more than once: closing the socket makes a pending read or write fail, and its
    // callback calls this again. `complete_` and the byte count must be updated before
    // `removeFinished`, which looks at both.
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
    bool isSlow() const { return std::chrono::steady_clock::now() - startedAt_ > kSlowAfter; }
    // Returns whether the client sends less than one `kPiece` in each `kArrivalTimeout`. Even a slow connection sends
    // more.
    bool isTrickling() const {
        // After 10 seconds, half of `kArrivalTimeout`, at least 131,072 bytes of the body must
        // have been counted, half of `kPiece`.
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - startedAt_;
        return time > kSlowAfter && double(size_) < kPiece * (time / kArrivalTimeout);
    }

private:
    void readBody(size_t headSize) {
        const std::string head = bytes_.substr(0, headSize), length = header(head, "content-length");
        size_t size = 0;
        const auto [end, bad] = std::from_chars(length.data(), length.data() + length.size(), size);
        // A missing length means an empty body. A sign, trailing characters such as in "12a", or a
        // number too large for `size_t` is refused.
        if (!length.empty() && (bad != std::errc() || end != length.data() + length.size())) return refuse(400);
        // A chunked body doesn't announce its size, which the limit and the read below need.
        if (!header(head, "transfer-encoding").empty()) return refuse(411);
        std::istringstream(head) >> method_ >> target_;
        const bool isPicture = method_ == "POST" && target_.substr(0, target_.find('?')) == "/upload";
        if (size > (isPicture ? kLargestPicture : kLargestBody)) return refuse(413);
        bytes_.erase(0, headSize);
        // If 300 of 1000 bytes came along with the head, 700 are missing. With more bytes than
        // announced, nothing is missing.
        const size_t missing = size - std::min(size, bytes_.size());
        // Asio calls this before the first read and after each one; 0 ends the reading. The bare
        // `this` stays valid because the completion callback below holds `self`.
        const auto continueReading = [this, missing, next = kPiece](std::error_code error,
                                                                    size_t received) mutable -> size_t {
            if (error) return 0;
            // Only a whole further piece restarts the timeout, so single bytes can't keep a
            // connection open. One step is enough, as a read brings at most `kReadAtOnce`, less
            // than a piece.
            if (received >= next) {
                startTimeout(kArrivalTimeout);
                next += kPiece;
            }
            reserveBytes(complete_ ? 0 : received);  // the request may have been closed meanwhile
            return std::min(missing - received, kReadAtOnce);
        };
        asio::async_read(socket_, asio::dynamic_buffer(bytes_), continueReading,
                         [self = shared_from_this(), size](std::error_code error, size_t) {
                             if (error) return self->end();
                             // From here on `dropOldest` passes over this request, though its
                             // bytes count until the reply.
                             self->complete_ = true;
                             // A play script may drop the reply. Then the client must see a timeout.
                             self->startTimeout(kReplyTimeout);
                             // Cuts off what the client sent beyond the announced length.
                             self->bytes_.resize(size);
                             self->callHandler(std::exchange(self->bytes_, {}));
                         });
    }

    // Counts the memory for the request's body until the reply. Only bytes that have arrived count, not those that are
    // announced.
    void reserveBytes(size_t size) {
        // Also keeps a repeated `end` from creating a new entry for the address through
        // `operator[]` below.
        if (size == size_) return;
        for (size_t* sum : {&port_.bytes_, &port_.addressLoads_[from_].bytes}) *sum = *sum - size_ + size;
        const bool hasGrown = size > size_;
        // Must be set before `enforceLimits`, which may end this very request and then subtracts
        // `size_`. As that only shrinks the count, it doesn't get here again.
        size_ = size;
        if (hasGrown) port_.enforceLimits(from_);
    }

    void callHandler(std::string body) {
        if (method_ != "GET" && method_ != "POST") return refuse(405);
        const auto done = [self = shared_from_this(), executor = socket_.get_executor()](WebReply reply) {
            // `done` may run on any thread, so the reply is posted to the socket's executor.
            asio::post(executor, [self, reply = std::move(reply)]() mutable { self->sendReply(std::move(reply)); });
        };
        port_.serverQueue_.enqueue(from_, [&handler = port_.handler_, method = method_, target = target_,
                                           body = std::move(body), done] { handler(method, target, body, done); });
    }

    void refuse(int status) { sendReply({status, "", "text/plain"}); }

    void sendReply(WebReply reply) {
        reserveBytes(0);
        // The buffers below point into `reply_` and `bytes_`, so both must stay unchanged until
        // the write has finished.
        reply_ = std::move(reply);
        const std::string& body = reply_.bytes();
        bytes_ = "HTTP/1.1 " + std::to_string(reply_.status) + " \r\nContent-Type: " + reply_.type +
                 "\r\nContent-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n";
        std::array<asio::const_buffer, 2> parts{asio::buffer(bytes_), asio::buffer(body)};
        std::error_code ignored;
        socket_.non_blocking(true, ignored);
        const size_t size = socket_.write_some(parts, ignored);  // usually everything
        if (size == bytes_.size() + body.size()) return end();
        // If the head has 100 bytes and 300 were sent, the first buffer becomes empty and the
        // second skips 200 bytes of the body. Asio limits the offset to the buffer's size.
        parts = {parts[0] + size, parts[1] + (size - std::min(size, bytes_.size()))};
        const auto continueWriting = [this](std::error_code error, size_t) -> size_t {
            // Runs before the first write and after each partial one, so any progress gives the
            // client new time.
            if (!error) startTimeout(kClientReadTimeout);
            return error ? 0 : kPiece;
        };
        asio::async_write(socket_, parts, continueWriting,
                          [self = shared_from_this()](std::error_code, size_t) { self->end(); });
    }

    void startTimeout(std::chrono::seconds time) {
        // Setting a new time cancels the previous wait, so one timer serves all phases.
        timer_.expires_after(time);
        timer_.async_wait([self = shared_from_this()](std::error_code cancelled) {
            if (cancelled) return;
            discardUnsentOnClose(self->socket_);
            self->end();
        });
    }

    // Must be declared before `timer_`, which takes its executor from it.
    tcp::socket socket_;
    asio::steady_timer timer_;
    asio::ip::address from_;
    WebPort& port_;
    // `bytes_` holds the request's head, then its body, and at last the head of the reply.
    std::string bytes_, method_, target_;
    WebReply reply_;
    bool complete_ = false;
    // Exactly what this request has added to both sums of the port.
    size_t size_ = 0;  // of the body in memory
    std::chrono::steady_clock::time_point startedAt_ = std::chrono::steady_clock::now();
};

void WebPort::startRequest(tcp::socket socket) {
    std::error_code failed;
    const asio::ip::address address = socket.remote_endpoint(failed).address();
    if (failed) return;
    auto request = std::make_shared<WebRequest>(std::move(socket), address, *this);
    AddressLoad& load = addressLoads_[address];
    auto& requests = load.arriving;
    requests.push_back(request);
    const auto oldest = requests.front().lock();
    const auto now = std::chrono::steady_clock::now();
    // The search goes through all requests of the address, so it is not repeated for each new
    // connection.
    const bool mayCheck = requests.size() > kMostSlow && now - load.lastCheck > kCheckInterval;
    if (requests.size() > kMostRequests || (mayCheck && (!oldest || oldest->isSlow()))) {
        load.lastCheck = now;
        dropOldest(address);
    }
    request->read();
}

void WebPort::enforceLimits(const asio::ip::address& from) {
    const auto bytesOf = [](const auto& load) { return load.second.bytes; };
    // This may not be enough, since the largest address can hold bytes of complete requests, which
    // are not closed. Then the address that has just grown must give way too.
    if (bytes_ > kMostForAll) dropOldest(std::ranges::max_element(addressLoads_, {}, bytesOf)->first);
    if (bytes_ > kMostForAll || addressLoads_[from].bytes > kMostBytes) dropOldest(from);
}

// `from` is a copy because it can come from a key of `addressLoads_`, whose entry `end` may erase
// during the loop.
void WebPort::dropOldest(const asio::ip::address from) {
    std::vector<std::shared_ptr<WebRequest>> requests;
    for (const auto& weak : addressLoads_[from].arriving)
        if (auto request = weak.lock(); request && !request->complete()) requests.push_back(std::move(request));
    addressLoads_[from].arriving = {requests.begin(), requests.end()};
    size_t count = requests.size(), trickling = size_t(std::ranges::count_if(requests, &WebRequest::isTrickling));
    for (const auto& request : requests) {
        // Checked anew for each request, as every `end` can lower the sums. `isTrickling` must be
        // read before `end`, which sets the size to 0.
        const bool isWithinMemory = bytes_ <= kMostForAll && addressLoads_[from].bytes <= kMostBytes,
                   isTrickling = request->isTrickling();
        // With 66 trickling requests among 70 and enough memory, the two oldest trickling ones are
        // closed and 64 remain.
        if (isWithinMemory && count <= kMostRequests && (trickling <= kMostSlow || !isTrickling)) continue;
        request->end();
        --count;
        trickling -= isTrickling;
    }
}

void WebPort::removeFinished(const asio::ip::address& from) {
    const auto found = addressLoads_.find(from);
    if (found == addressLoads_.end()) return;
    auto& requests = found->second.arriving;
    // Finished requests behind an unfinished one stay until that one is gone or `dropOldest`
    // rebuilds the list.
    while (!requests.empty() && (requests.front().expired() || requests.front().lock()->complete()))
        requests.pop_front();
    // Complete requests may still hold bytes here, so the entry must stay until these are
    // released.
    if (requests.empty() && found->second.bytes == 0) addressLoads_.erase(found);
}
