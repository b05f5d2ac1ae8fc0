#pragma once
// A small HTTP server on one port. Each connection carries one request, which must tell its length. No request blocks a
// thread. If an address sends too slowly or opens too many connections, its oldest requests are closed.

#define ASIO_STANDALONE
#include <asio.hpp>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "server/FairQueue.h"
#include "server/WebReply.h"

// Accepts connections and passes each to `take`. If it fails because there are too many, it tries again after a moment.
void acceptEach(asio::ip::tcp::acceptor& acceptor, std::function<void(asio::ip::tcp::socket)> take);
// Call this before you close the connection of a client that doesn't read. Otherwise, the system keeps the unsent bytes
// for minutes.
void discardUnsentOnClose(asio::ip::tcp::socket& socket);

class WebRequest;

class WebPort {
public:
    using Handler = std::function<void(const std::string& method, const std::string& target, const std::string& body,
                                       std::function<void(WebReply)> done)>;
    // Everything runs on the acceptor's thread, except for `handler`, which `serverQueue` runs. `done` may be called on
    // any thread.
    WebPort(asio::ip::tcp::acceptor acceptor, FairQueue& serverQueue, Handler handler)
        : acceptor_(std::move(acceptor)), serverQueue_(serverQueue), handler_(std::move(handler)) {}
    void accept() {
        acceptEach(acceptor_, [this](asio::ip::tcp::socket socket) { startRequest(std::move(socket)); });
    }

private:
    friend class WebRequest;
    void startRequest(asio::ip::tcp::socket socket);
    // Called when requests from this address hold more bytes than before. Closes requests if a limit is exceeded.
    void enforceLimits(const asio::ip::address& from);
    // Closes requests, beginning with the oldest, until the address is within the limits.
    void dropOldest(asio::ip::address from);
    void removeFinished(const asio::ip::address& from);

    asio::ip::tcp::acceptor acceptor_;
    FairQueue& serverQueue_;
    Handler handler_;
    struct AddressLoad {
        // Requests that are still being received, the oldest first.
        std::deque<std::weak_ptr<WebRequest>> arriving = {};
        size_t bytes = 0;                                      // memory for request bodies that are not answered yet
        std::chrono::steady_clock::time_point lastCheck = {};  // the last search for slow requests
    };
    std::map<asio::ip::address, AddressLoad> addressLoads_;
    size_t bytes_ = 0;  // of all addresses
};
