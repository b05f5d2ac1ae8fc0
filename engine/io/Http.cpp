/*
 * Moves HTTP requests from the main thread to one network thread, which drives a libcurl multi
 * handle, and brings the results back through `Loop::post`. `Http::send` files the callbacks under
 * a new number, then refuses the address, lets the route answer, or queues a `Transfer` in
 * `Network`. The network thread takes over queued additions and cancellations once per turn,
 * polls, and finishes completed transfers. Only numbers, replies and progress shares travel back:
 * the posted function looks up the number in `pendingRequests`, so a result for a cancelled
 * request finds no entry and is dropped.
 */
#include "engine/io/Http.h"

#include <curl/curl.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "engine/scene/Loop.h"

namespace {
// Longest sleep of the network thread in one turn. `changeShared` wakes it earlier, but the stop
// time in `shouldFinishRequests` may be noticed this much too late.
constexpr int kMaxPollMillis = 500;
constexpr long kConnectionsToAServer = 6;  // as in browsers

// Either function may be empty, so both are tested before a call.
struct PendingRequest {
    std::function<void(HttpReply)> done;
    std::function<void(double)> progress;
};

// Used by the main thread only. Answered and cancelled requests are removed.
std::map<int, PendingRequest> pendingRequests;
// `reset` leaves this number as it is, so an answer posted before a reset can't reach a newer
// request.
int lastRequest = 0;
Http::Route route;

// May be called from either thread. The entry leaves the map before `done` runs, so a second
// answer finds nothing, and `done` can send or cancel requests freely.
void answer(int request, HttpReply reply) {
    Loop::post([request, reply = std::move(reply)]() mutable {
        auto entry = pendingRequests.extract(request);
        if (!entry.empty() && entry.mapped().done) entry.mapped().done(std::move(reply));
    });
}

// Leaves the entry in place, unlike `answer`, because more reports and the answer are still to
// come.
void reportProgress(int request, double share) {
    Loop::post([request, share] {
        const auto entry = pendingRequests.find(request);
        if (entry == pendingRequests.end() || !entry->second.progress) return;
        const auto progress = entry->second.progress;  // a copy, since `progress` may cancel the request
        progress(share);
    });
}

// Ignores case. `start` must be in lower case.
bool startsWith(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin(),
                                                     [](char a, char b) { return a == std::tolower(uint8_t(b)); });
}

// The result points into the bytes of `text`, so it must be copied before they go away.
std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n");
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

// One request. After `Network::add`, only the network thread uses it.
class Transfer {
public:
    // libcurl keeps pointers to the body, the header list and this object instead of copying them.
    // A transfer must therefore stay at one address while its handle is in use, which is why it
    // can't be copied and is passed around in a `unique_ptr`.
    Transfer(int id, HttpRequest request) : id_(id), request_(std::move(request)), easy_(curl_easy_init()) {
        for (const auto& [name, value] : request_.headers)
            headers_ = curl_slist_append(headers_, (name + ": " + value).c_str());
        headers_ = curl_slist_append(headers_, "Expect:");  // sends a large body at once
        set(CURLOPT_PRIVATE, this);
        set(CURLOPT_URL, request_.url.c_str());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        if (isLocal()) set(CURLOPT_PROXY, "");
        set(CURLOPT_HTTPHEADER, headers_);
        set(CURLOPT_ACCEPT_ENCODING, "");
        setMethod();
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_HEADERFUNCTION, &Transfer::onHeader);
        set(CURLOPT_HEADERDATA, this);
        set(CURLOPT_WRITEFUNCTION, &Transfer::onBody);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, &Transfer::onProgress);
        set(CURLOPT_XFERINFODATA, this);
    }
    // The handle still refers to the header list, so it goes first. `Network::drop` has already
    // taken it out of the multi handle.
    ~Transfer() {
        curl_easy_cleanup(easy_);
        curl_slist_free_all(headers_);
    }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    int id() const { return id_; }
    CURL* easy() const { return easy_; }
    bool hasBody() const { return !request_.body.empty(); }

    // Call this once, since it moves the reply away. A failed transfer loses its partial reply and
    // keeps status 0, while a 404 is a successful transfer with its own status.
    void finish(CURLcode result) {
        if (result != CURLE_OK) {
            reply_ = {};
            reply_.statusText = timedOut_ ? "no data for too long" : curl_easy_strerror(result);
        } else {
            // libcurl writes a `long` through this pointer, so an `int` must not be passed.
            long status = 0;
            curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
            reply_.status = int(status);
        }
        answer(id_, std::move(reply_));
    }

private:
    // libcurl reads a variadic argument, so `value` must have the exact type that the option
    // expects: hence `1L` and `curl_off_t`.
    template <class T>
    void set(CURLoption option, T value) {
        curl_easy_setopt(easy_, option, value);
    }

    bool isLocal() const {
        const size_t host = request_.url.find("//") + 2;
        const std::string_view rest = std::string_view(request_.url).substr(std::min(host, request_.url.size()));
        return startsWith(rest, "127.") || startsWith(rest, "localhost") || startsWith(rest, "[::1]");
    }

    void setMethod() {
        std::string method = request_.method;
        std::transform(method.begin(), method.end(), method.begin(),
                       [](char c) { return char(std::toupper(uint8_t(c))); });
        // GET is what libcurl does by default. A body given with GET is not sent.
        if (method == "GET") return;
        // With only the method's name changed, libcurl would wait for a body that a HEAD reply
        // never has.
        if (method == "HEAD") return set(CURLOPT_NOBODY, 1L);
        // Setting the fields turns the request into a POST, and the custom name then replaces the
        // word, for example by PUT. The explicit size allows zero bytes in the body.
        if (method == "POST" || !request_.body.empty()) {
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request_.body.size()));
            set(CURLOPT_POSTFIELDS, request_.body.c_str());
        }
        set(CURLOPT_CUSTOMREQUEST, method.c_str());
    }

    // Gets one header line per call. The blank line at the end has no colon and is passed over.
    static size_t onHeader(char* bytes, size_t, size_t length, Transfer* self) {
        const std::string_view line = trimmed({bytes, length});
        const size_t colon = line.find(':');
        if (startsWith(line, "http/")) {  // drops the headers of an interim reply
            // In "HTTP/1.1 404 Not Found" the code begins at 9 and the next space is at 12, which
            // leaves "Not Found". In "HTTP/2 200" there is no second space, so the text is empty.
            const size_t code = std::min(line.find(' '), line.size() - 1) + 1;
            self->reply_.headers.clear();
            self->reply_.statusText = trimmed(line.substr(std::min(line.find(' ', code), line.size())));
        } else if (colon != line.npos) {
            self->reply_.headers.emplace_back(line.substr(0, colon), trimmed(line.substr(colon + 1)));
        }
        return length;
    }

    static size_t onBody(char* bytes, size_t, size_t length, Transfer* self) {
        std::string& body = self->reply_.body;
        // Any result other than `length` makes libcurl abort the transfer. The test comes before
        // the append, so the body never grows beyond the limit.
        if (int64_t(body.size() + length) > self->request_.maxReplyBytes) return 0;
        body.append(bytes, length);
        return length;
    }

    // Called in each turn of the network thread. Returns true to cancel the request.
    static int onProgress(Transfer* self, curl_off_t totalBytes, curl_off_t received, curl_off_t, curl_off_t sent) {
        const auto now = std::chrono::steady_clock::now();
        // The idle time starts with the first call, not when the request is created. Each byte
        // moved in either direction starts it again, so a slow but steady transfer goes on.
        if (received + sent != self->bytesMoved_ || self->lastMoveTime_ == std::chrono::steady_clock::time_point())
            self->lastMoveTime_ = now;
        self->bytesMoved_ = received + sent;
        self->timedOut_ = now - self->lastMoveTime_ > std::chrono::duration<double>(self->request_.idleTimeoutSeconds);
        // An unknown total size is 0 and gives no reports. Otherwise 1000 of 3000 bytes give 33,
        // and nothing more is posted until 34 is reached.
        const int percent = totalBytes > 0 ? int(received * 100 / totalBytes) : 0;
        if (percent > self->reportedPercent_) {
            self->reportedPercent_ = percent;
            reportProgress(self->id_, percent / 100.0);
        }
        return self->timedOut_;
    }

    int id_;
    HttpRequest request_;
    HttpReply reply_;
    CURL* easy_;
    curl_slist* headers_ = nullptr;
    int reportedPercent_ = 0;
    curl_off_t bytesMoved_ = 0;  // in both directions
    std::chrono::steady_clock::time_point lastMoveTime_;
    bool timedOut_ = false;
};

// Sends all requests, on a thread of its own.
class Network {
public:
    // The thread starts last, when the multi handle that it uses is set up.
    Network() : multi_(curl_multi_init()) {
        curl_multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, kConnectionsToAServer);
        thread_ = std::thread([this] { run(); });
    }
    // After an explicit `shutDown` the thread is already joined, and joining it again would throw.
    // The multi handle may go only when the thread has ended.
    ~Network() {
        if (thread_.joinable()) shutDown(0);
        curl_multi_cleanup(multi_);
    }
    void shutDown(double seconds) {
        changeShared([&] {
            stopping_ = true;
            stopTime_ = Time::clock::now() + std::chrono::milliseconds(int64_t(seconds * 1000));
        });
        thread_.join();
    }

    void add(std::unique_ptr<Transfer> transfer) {
        changeShared([&] { added_.push_back(std::move(transfer)); });
    }
    void cancel(int request) {
        changeShared([&] { cancelled_.push_back(request); });
    }

private:
    using Time = std::chrono::steady_clock::time_point;

    // Changes shared members and wakes the network thread.
    template <class F>
    void changeShared(F&& change) {
        {
            std::lock_guard lock(mutex_);
            change();
        }
        // One of the few libcurl calls allowed from another thread. The mutex is free by now, so
        // the woken thread can take it at once.
        curl_multi_wakeup(multi_);
    }

    void run() {
        // `applyChanges` must stand first, so that it runs in each turn, also while the last
        // requests are being finished.
        while (applyChanges() || shouldFinishRequests()) {
            int running = 0, left = 0;
            curl_multi_poll(multi_, nullptr, 0, kMaxPollMillis, nullptr);
            curl_multi_perform(multi_, &running);
            while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
                if (message->msg != CURLMSG_DONE) continue;
                Transfer* transfer = nullptr;
                const CURLcode result = message->data.result;
                curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
                transfer->finish(result);
                // Destroys the transfer and makes `message` invalid, so this must be the last
                // step.
                drop(transfer->id());
            }
        }
        for (const auto& [id, transfer] : transfers_) curl_easy_setopt(transfer->easy(), CURLOPT_QUICK_EXIT, 1L);
        while (!transfers_.empty()) drop(transfers_.begin()->first);
    }

    // True while a request with a body may still be answered.
    bool shouldFinishRequests() const {
        const auto hasBody = [](const auto& transfer) { return transfer.second->hasBody(); };
        // `stopTime_` is read without the mutex. That works because this runs only after
        // `applyChanges` has seen `stopping_`, which is set together with it under the mutex.
        return Time::clock::now() < stopTime_ && std::ranges::any_of(transfers_, hasBody);
    }

    // Returns false when the program ends.
    bool applyChanges() {
        std::lock_guard lock(mutex_);
        for (auto& transfer : added_) {
            curl_multi_add_handle(multi_, transfer->easy());
            const int id = transfer->id();
            transfers_[id] = std::move(transfer);
        }
        added_.clear();
        // Comes after the additions, so that a request added and cancelled within one turn is
        // found.
        for (const int request : cancelled_) drop(request);
        cancelled_.clear();
        return !stopping_;
    }

    void drop(int request) {
        // The extracted entry keeps the transfer alive until its handle has been removed. Unknown
        // numbers are ignored, as a request may finish just before its cancellation arrives.
        const auto transfer = transfers_.extract(request);
        if (!transfer.empty()) curl_multi_remove_handle(multi_, transfer.mapped()->easy());
    }

    CURLM* multi_;
    std::map<int, std::unique_ptr<Transfer>> transfers_;  // used by the network thread only
    std::mutex mutex_;
    std::vector<std::unique_ptr<Transfer>> added_;
    std::vector<int> cancelled_;
    bool stopping_ = false;
    Time stopTime_;
    std::thread thread_;
};

std::unique_ptr<Network> network;  // created by the first request
}  // namespace

namespace Http {
int send(HttpRequest request, std::function<void(HttpReply)> done, std::function<void(double)> progress) {
    const int id = ++lastRequest;
    // Must come before the route is asked, because the route may answer at once.
    pendingRequests[id] = {std::move(done), std::move(progress)};
    if (!startsWith(request.url, "http://") && !startsWith(request.url, "https://")) {
        answer(id, {.statusText = "not a web address"});
    } else if (!route || !route(request, [id](HttpReply reply) { answer(id, std::move(reply)); })) {
        if (!network) network = std::make_unique<Network>();
        network->add(std::make_unique<Transfer>(id, std::move(request)));
    }
    return id;
}

void cancel(int request) {
    // Erasing the entry is what prevents the answer, even one that is already posted. The network
    // is told only to stop the work.
    if (pendingRequests.erase(request) && network) network->cancel(request);
}

void shutDown(double seconds) {
    if (network) network->shutDown(seconds);
    network.reset();
}

void setRoute(Route newRoute) { route = std::move(newRoute); }

void reset() {
    // Joins the thread first, so it posts nothing after the entries are cleared.
    network.reset();
    pendingRequests.clear();
    route = nullptr;
}

std::string escape(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        const uint8_t byte = uint8_t(c);
        // Letters beyond ASCII are encoded byte by byte: "é" is C3 A9 in UTF-8 and becomes
        // "%C3%A9". A slash is encoded too, so pass single parts of an address, not a whole one.
        if (byte < 0x80 && (std::isalnum(byte) || std::string_view("-_.~").find(c) != std::string_view::npos)) {
            escaped += c;
        } else {
            escaped += '%';
            escaped += "0123456789ABCDEF"[byte >> 4];
            escaped += "0123456789ABCDEF"[byte & 15];
        }
    }
    return escaped;
}
}  // namespace Http
