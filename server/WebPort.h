#pragma once
// HTTP on a port, as much of it as games speak: one request a connection, its length told. No request holds a thread,
// and who sends slowly or connects too often loses the oldest of their own connections.

#define ASIO_STANDALONE
#include <asio.hpp>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "server/FairQueue.h"
#include "server/WebReply.h"

// Takes every connection that comes. While there is no room for another, it waits.
void acceptEach(asio::ip::tcp::acceptor& on, std::function<void(asio::ip::tcp::socket)> take);
// Before a connection is closed on somebody who doesn't read: else the system keeps what they were sent for minutes.
void discardUnsentOnClose(asio::ip::tcp::socket& socket);

class WebRequest;

class WebPort {
public:
    using Handler = std::function<void(const std::string& method, const std::string& target, const std::string& body,
                                       std::function<void(WebReply)> done)>;
    // All happens on the acceptor's thread, but for what is asked, which waits for its turn. `done` may come from any thread.
    WebPort(asio::ip::tcp::acceptor acceptor, FairQueue& turns, Handler ask)
        : acceptor_(std::move(acceptor)), serverQueue_(turns), handler_(std::move(ask)) {}
    void accept() {
        acceptEach(acceptor_, [this](asio::ip::tcp::socket socket) { startRequest(std::move(socket)); });
    }

private:
    friend class WebRequest;
    void startRequest(asio::ip::tcp::socket socket);
    void enforceLimits(const asio::ip::address& from);  // whose request has become larger
    void dropOldest(asio::ip::address from);            // who sends too much at once loses the oldest
    void removeFinished(const asio::ip::address& from);

    asio::ip::tcp::acceptor acceptor_;
    FairQueue& serverQueue_;
    Handler handler_;
    struct AddressLoad {
        std::deque<std::weak_ptr<WebRequest>> arriving = {};   // the oldest first
        size_t bytes = 0;                                      // of these, and of those that wait for their answer
        std::chrono::steady_clock::time_point lastCheck = {};  // through them, for slow ones
    };
    std::map<asio::ip::address, AddressLoad> addressLoads_;
    size_t bytes_ = 0;  // of all places
};
