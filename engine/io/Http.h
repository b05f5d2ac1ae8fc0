#pragma once
// Sends HTTP requests, several at once. Certificates are checked, and redirects are not followed. Each request is
// answered exactly once, on a later tick, unless it is cancelled.

#include <functional>
#include <string>
#include <utility>
#include <vector>

struct HttpRequest {
    std::string method = "GET", url, body;
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeoutSeconds = 15;     // after this time without data, the request fails
    int64_t maxReplyBytes = 256 << 20;  // in bytes; if the reply is longer, the request fails
};

struct HttpReply {
    int status = 0;  // 0 if the request has failed
    std::string statusText, body;
    std::vector<std::pair<std::string, std::string>> headers;
    bool ok() const { return status >= 200 && status <= 206; }
};

namespace Http {
// Returns the number of the request, for `cancel`. `progress` gets the received share of the reply, from 0 to 1.
int send(HttpRequest request, std::function<void(HttpReply)> done, std::function<void(double share)> progress = {});
void cancel(int request);  // it is never answered

// Answers requests inside the program, at once or later, for headless runs. Returns false if the request should be sent
// over the network.
using Route = std::function<bool(const HttpRequest&, std::function<void(HttpReply)>)>;
void setRoute(Route route);
// Call this at the end of the program. It waits up to this time for requests with a body, since they may save
// something.
void shutDown(double seconds);
void reset();
std::string escape(std::string_view text);  // percent-encodes a text
}  // namespace Http
