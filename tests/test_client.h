/*
 * Calls the server's connect, receive and disconnect methods directly, with no network in between.
 * A client connects when constructed and wraps each JSON body in a frame to send it. Bytes from
 * the server are cut into frames, parsed and stored in order of arrival, for a test to inspect.
 */
#pragma once
// Clients of the server for tests without a game.

#include <string>
#include <utility>
#include <vector>

#include "native/Messages.h"
#include "server/LocalServer.h"
#include "server/Requests.h"
#include "server/SocketFrames.h"

inline Json identity(const std::string& accid, const std::string& token = {}) {
    return {{"ttaccid", accid}, {"login_token", token.empty() ? "token of " + accid : token}};
}

// Returns the body of a login on a socket.
inline Json loginOf(const std::string& accid, const std::string& token = {}) {
    Json list = Json::list();
    const Json known = identity(accid, token);
    for (const auto& [name, info] : known.members()) list.push({{"name", name}, {"info", info}});
    return {{"accId", accid}, {"parameter", list}};
}

// One client on a socket.
struct TestClient {
    LocalServer& server;
    int number;
    bool isClosed = false;
    std::vector<std::pair<int, Json>> messages;
    FrameReader frames;

    // Both callbacks hold the address of this client, so it must stay where it is until the
    // destructor disconnects it.
    TestClient(LocalServer& to, Channel channel) : server(to) {
        number = server.handleConnect(
            channel,
            [this](const LocalServer::Bytes& bytes) {
                frames.add(*bytes);
                // One delivery can hold several frames. The reader is a member, so that a frame
                // split over two deliveries can be completed.
                for (SocketFrame frame; frames.next(frame) == FrameReader::Result::complete;)
                    messages.emplace_back(frame.id, Json::parse(frame.body));
            },
            [this] { isClosed = true; });
    }
    ~TestClient() { server.handleDisconnect(number); }
    void send(int id, const Json& body = Json::object()) { server.receive(number, writeFrame(id, 0, body.dump())); }
    void logIn(const std::string& accid, const std::string& token = {}, int message = Messages::LoginIn) {
        send(message, loginOf(accid, token));
    }
    std::vector<int> messageIds() const {
        std::vector<int> ids;
        for (auto& [id, body] : messages) ids.push_back(id);
        return ids;
    }
};
