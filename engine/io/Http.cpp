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
constexpr int kMaxPollMillis = 500;
constexpr long kConnectionsToAServer = 6;  // as browsers do; what is more waits for its turn

struct PendingRequest {
    std::function<void(HttpReply)> done;
    std::function<void(double)> progress;
};

// Of the main loop alone. A request that is no longer here was answered or cancelled.
std::map<int, PendingRequest> pendingRequests;
int lastRequest = 0;
Http::Route route;

void answer(int request, HttpReply reply) {
    Loop::post([request, reply = std::move(reply)]() mutable {
        auto entry = pendingRequests.extract(request);
        if (!entry.empty() && entry.mapped().done) entry.mapped().done(std::move(reply));
    });
}

void reportProgress(int request, double share) {
    Loop::post([request, share] {
        const auto entry = pendingRequests.find(request);
        if (entry == pendingRequests.end() || !entry->second.progress) return;
        const auto progress = entry->second.progress;  // it may cancel its own request
        progress(share);
    });
}

bool startsWith(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin(),
                                                     [](char a, char b) { return a == std::tolower(uint8_t(b)); });
}

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n");
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

// One request on its way. Lives on the network thread once it has been handed over.
class Transfer {
public:
    Transfer(int id, HttpRequest request) : id_(id), request_(std::move(request)), easy_(curl_easy_init()) {
        for (const auto& [name, value] : request_.headers)
            headers_ = curl_slist_append(headers_, (name + ": " + value).c_str());
        headers_ = curl_slist_append(headers_, "Expect:");  // a large body need not ask first
        set(CURLOPT_PRIVATE, this);
        set(CURLOPT_URL, request_.url.c_str());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        if (isLocal()) set(CURLOPT_PROXY, "");
        set(CURLOPT_HTTPHEADER, headers_);
        set(CURLOPT_ACCEPT_ENCODING, "");
        setMethod();
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_HEADERFUNCTION, &Transfer::takeHeader);
        set(CURLOPT_HEADERDATA, this);
        set(CURLOPT_WRITEFUNCTION, &Transfer::takeBody);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, &Transfer::takeProgress);
        set(CURLOPT_XFERINFODATA, this);
    }
    ~Transfer() {
        curl_easy_cleanup(easy_);
        curl_slist_free_all(headers_);
    }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    int id() const { return id_; }
    CURL* easy() const { return easy_; }
    bool hasBody() const { return !request_.body.empty(); }

    void finish(CURLcode result) {
        if (result != CURLE_OK) {
            reply_ = {};
            reply_.statusText = timedOut_ ? "no data for too long" : curl_easy_strerror(result);
        } else {
            long status = 0;
            curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
            reply_.status = int(status);
        }
        answer(id_, std::move(reply_));
    }

private:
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
        if (method == "GET") return;
        if (method == "HEAD") return set(CURLOPT_NOBODY, 1L);
        if (method == "POST" || !request_.body.empty()) {
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request_.body.size()));
            set(CURLOPT_POSTFIELDS, request_.body.c_str());
        }
        set(CURLOPT_CUSTOMREQUEST, method.c_str());
    }

    static size_t takeHeader(char* bytes, size_t, size_t length, Transfer* self) {
        const std::string_view line = trimmed({bytes, length});
        const size_t colon = line.find(':');
        if (startsWith(line, "http/")) {  // also after an interim answer, whose headers do not count
            const size_t code = std::min(line.find(' '), line.size() - 1) + 1;
            self->reply_.headers.clear();
            self->reply_.statusText = trimmed(line.substr(std::min(line.find(' ', code), line.size())));
        } else if (colon != line.npos) {
            self->reply_.headers.emplace_back(line.substr(0, colon), trimmed(line.substr(colon + 1)));
        }
        return length;
    }

    static size_t takeBody(char* bytes, size_t, size_t length, Transfer* self) {
        std::string& body = self->reply_.body;
        if (int64_t(body.size() + length) > self->request_.limit) return 0;
        body.append(bytes, length);
        return length;
    }

    // Called at least at each turn of the thread, from the first attempt to connect on.
    static int takeProgress(Transfer* self, curl_off_t total, curl_off_t now, curl_off_t, curl_off_t sent) {
        const auto time = std::chrono::steady_clock::now();
        if (now + sent != self->bytesMoved_ || self->lastMoveTime_ == std::chrono::steady_clock::time_point())
            self->lastMoveTime_ = time;
        self->bytesMoved_ = now + sent;
        self->timedOut_ = time - self->lastMoveTime_ > std::chrono::duration<double>(self->request_.idleTimeoutSeconds);
        const int percent = total > 0 ? int(now * 100 / total) : 0;
        if (percent > self->percentTold_) reportProgress(self->id_, (self->percentTold_ = percent) / 100.0);
        return self->timedOut_;
    }

    int id_;
    HttpRequest request_;
    HttpReply reply_;
    CURL* easy_;
    curl_slist* headers_ = nullptr;
    int percentTold_ = 0;
    curl_off_t bytesMoved_ = 0;  // bytes, either way
    std::chrono::steady_clock::time_point lastMoveTime_;
    bool timedOut_ = false;
};

// The thread on which all transfers run.
class Network {
public:
    Network() : multi_(curl_multi_init()) {
        curl_multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, kConnectionsToAServer);
        thread_ = std::thread([this] { run(); });
    }
    ~Network() {
        if (thread_.joinable()) shutDown(0);
        curl_multi_cleanup(multi_);
    }
    void shutDown(double seconds) {
        change([&] {
            ending_ = true;
            end_ = Time::clock::now() + std::chrono::milliseconds(int64_t(seconds * 1000));
        });
        thread_.join();
    }

    void add(std::unique_ptr<Transfer> transfer) {
        change([&] { added_.push_back(std::move(transfer)); });
    }
    void cancel(int request) {
        change([&] { cancelled_.push_back(request); });
    }

private:
    using Time = std::chrono::steady_clock::time_point;

    template <class F>
    void change(F&& what) {
        {
            std::lock_guard lock(mutex_);
            what();
        }
        curl_multi_wakeup(multi_);
    }

    void run() {
        while (takeChanges() || mayFinish()) {
            int running = 0, left = 0;
            curl_multi_poll(multi_, nullptr, 0, kMaxPollMillis, nullptr);
            curl_multi_perform(multi_, &running);
            while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
                if (message->msg != CURLMSG_DONE) continue;
                Transfer* transfer = nullptr;
                const CURLcode result = message->data.result;
                curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
                transfer->finish(result);
                drop(transfer->id());
            }
        }
        for (const auto& [id, transfer] : transfers_) curl_easy_setopt(transfer->easy(), CURLOPT_QUICK_EXIT, 1L);
        while (!transfers_.empty()) drop(transfers_.begin()->first);
    }

    bool mayFinish() const {
        const auto tells = [](const auto& transfer) { return transfer.second->tells(); };
        return Time::clock::now() < end_ && std::ranges::any_of(transfers_, tells);
    }

    bool takeChanges() {
        std::lock_guard lock(mutex_);
        for (auto& transfer : added_) {
            curl_multi_add_handle(multi_, transfer->easy());
            const int id = transfer->id();
            transfers_[id] = std::move(transfer);
        }
        added_.clear();
        for (const int request : cancelled_) drop(request);
        cancelled_.clear();
        return !ending_;
    }

    void drop(int request) {
        const auto transfer = transfers_.extract(request);
        if (!transfer.empty()) curl_multi_remove_handle(multi_, transfer.mapped()->easy());
    }

    CURLM* multi_;
    std::map<int, std::unique_ptr<Transfer>> transfers_;  // of the thread alone
    std::mutex mutex_;
    std::vector<std::unique_ptr<Transfer>> added_;
    std::vector<int> cancelled_;
    bool ending_ = false;
    Time end_;
    std::thread thread_;
};

std::unique_ptr<Network> network;  // since the first request that needs it
}  // namespace

namespace Http {
int send(HttpRequest request, std::function<void(HttpReply)> done, std::function<void(double)> progress) {
    const int id = ++lastRequest;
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
    if (pendingRequests.erase(request) && network) network->cancel(request);
}

void shutDown(double seconds) {
    if (network) network->shutDown(seconds);
    network.reset();
}

void setRoute(Route newRoute) { route = std::move(newRoute); }

void reset() {
    network.reset();
    pendingRequests.clear();
    route = nullptr;
}

std::string escape(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        const uint8_t byte = uint8_t(c);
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
