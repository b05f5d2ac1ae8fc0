#pragma once
// Plain HTTP: http and https only, certificates checked, redirects reported and not followed, several requests at once. Each
// answers exactly once, on a later tick.

#include <functional>
#include <string>
#include <utility>
#include <vector>

struct HttpRequest {
    std::string method = "GET", url, body;
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeoutSeconds = 15;  // seconds without data until it is given up
    int64_t limit = 256 << 20;       // an answer longer than this fails
};

struct HttpReply {
    int status = 0;  // 0: no connection
    std::string statusText, body;
    std::vector<std::pair<std::string, std::string>> headers;
    bool ok() const { return status >= 200 && status <= 206; }
};

namespace Http {
int send(HttpRequest request, std::function<void(HttpReply)> done, std::function<void(double share)> progress = {});
void cancel(int request);  // its answer never comes

// In-process servers for headless runs: takes a request (true) and answers it whenever it likes, on the main loop.
using Route = std::function<bool(const HttpRequest&, std::function<void(HttpReply)>)>;
void setRoute(Route route);
void shutDown(double seconds);  // the program ends: what tells a server something has so long to get there
void reset();
std::string escape(std::string_view text);  // for addresses and forms
}  // namespace Http
