#pragma once
// Sends HTTP requests, several at once. Certificates are checked, and redirects are not followed. Unless it is
// cancelled, each request gets exactly one reply, on a later tick.

#include <functional>
#include <string>
#include <utility>
#include <vector>

struct HttpRequest {
    std::string method = "GET", url, body;
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeoutSeconds = 15;  // seconds without data after which the request fails
    int64_t limit = 256 << 20;       // bytes; the request fails if its reply is longer
};

struct HttpReply {
    int status = 0;  // 0 if the request has failed
    std::string statusText, body;
    std::vector<std::pair<std::string, std::string>> headers;
    bool ok() const { return status >= 200 && status <= 206; }
};

namespace Http {
int send(HttpRequest request, std::function<void(HttpReply)> done, std::function<void(double share)> progress = {});
void cancel(int request);  // its callbacks are not called any more

// Handles requests inside the program, for headless runs. Returns true if it takes a request. It then passes the reply
// to the given function, at once or later.
using Route = std::function<bool(const HttpRequest&, std::function<void(HttpReply)>)>;
void setRoute(Route route);
// Call this when the program ends. It waits up to `seconds` until requests with a body are answered, since they may
// save something on a server. Then it cancels all requests.
void shutDown(double seconds);
void reset();
std::string escape(std::string_view text);  // percent-encodes a text for an address or a form
}  // namespace Http
