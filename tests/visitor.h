/*
 * Connects a test client to a LocalServer, sends it framed JSON and keeps what comes back.
 * Received bytes pass through a frame reader, and the body of each whole frame is parsed and
 * stored with its id in order of arrival. The destructor reports the closed connection, so the
 * server must outlive the client.
 */
#pragma once
// Another player, as the server sees one.

#include <string>
#include <utility>
#include <vector>

#include "native/Messages.h"
#include "server/Frames.h"
#include "server/LocalServer.h"
#include "server/Requests.h"

inline Json identity(const std::string& accid, const std::string& token = {}) {
    return {{"ttaccid", accid}, {"login_token", token.empty() ? "token of " + accid : token}};
}

// One client on a socket, without a game around it.
struct Visitor {
    LocalServer& server;
    int number;
    bool cut = false;
    std::vector<std::pair<int, Json>> heard;
    FrameReader frames;

    Visitor(LocalServer& to, Channel channel, const std::string& peer = {}) : server(to) {
        // Both callbacks hold this object's address, so it must not be copied or moved while the
        // connection is open.
        number = server.open(
            channel,
            [this](std::string bytes) {
                frames.add(bytes);
                // One delivery may complete several frames or none, hence the loop.
                for (SocketFrame frame; frames.next(frame) == FrameReader::Result::whole;)
                    heard.emplace_back(frame.id, Json::parse(frame.body));
            },
            [this] { cut = true; }, peer);
    }
    ~Visitor() { server.closed(number); }
    void send(int id, const Json& body = Json::object()) { server.receive(number, writeFrame(id, 0, body.dump())); }
    void logIn(const std::string& accid, const std::string& token = {}, int message = Messages::LoginIn) {
        Json list = Json::list();
        Json known = identity(accid, token);
        for (const auto& [name, info] : known.members()) list.push({{"name", name}, {"info", info}});
        send(message, {{"accId", accid}, {"parameter", list}});
    }
    std::vector<int> ids() const {
        std::vector<int> ids;
        for (auto& [id, body] : heard) ids.push_back(id);
        return ids;
    }
};
