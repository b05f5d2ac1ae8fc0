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

#include "server/LocalServer.h"

// Takes every connection that comes. While there is no room for another, it waits.
void acceptEach(asio::ip::tcp::acceptor& on, std::function<void(asio::ip::tcp::socket)> take);

class WebRequest;

class WebPort {
public:
    using Ask = std::function<void(const std::string& method, const std::string& target, const std::string& body,
                                   std::function<void(WebAnswer)> done)>;
    // All happens on the acceptor's thread.
    WebPort(asio::ip::tcp::acceptor acceptor, Ask ask) : acceptor_(std::move(acceptor)), ask_(std::move(ask)) {}
    void accept() {
        acceptEach(acceptor_, [this](asio::ip::tcp::socket socket) { take(std::move(socket)); });
    }

private:
    void take(asio::ip::tcp::socket socket);

    asio::ip::tcp::acceptor acceptor_;
    Ask ask_;
    std::map<asio::ip::address, std::deque<std::weak_ptr<WebRequest>>> open_;  // the oldest first
};
