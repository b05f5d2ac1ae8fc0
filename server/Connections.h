#pragma once
// Keeps the clients' connections to the socket servers, and which player has logged in on each.

#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "server/LocalServer.h"
#include "server/SocketFrames.h"

class Connections {
public:
    struct Client {
        static constexpr uint32_t kLargestMessage = 64 * 1024;
        Channel channel;
        LocalServer::Send send;
        std::function<void()> close;
        FrameReader frames{kLargestMessage};
        std::string accid = {};  // "" before the login
    };
    // The connections of each player who has logged in.
    using Players = std::map<std::string, std::vector<int>>;

    // Returns the number of the connection.
    int add(Channel channel, LocalServer::Send send, std::function<void()> close);
    void remove(int connection);
    Client* find(int connection);  // null if the connection is closed
    void logIn(int connection, const std::string& accid);

    const Players& players(Channel channel) const { return players_[size_t(channel)]; }
    // The reference is valid until a connection of this player is opened or closed.
    const std::vector<int>& ofPlayer(Channel channel, const std::string& accid) const;
    std::vector<int> ofChannel(Channel channel) const;  // includes those on which nobody has logged in

private:
    void logOut(const Client& client, int connection);

    std::map<int, Client> clients_;
    std::array<Players, 3> players_;  // by channel
    int lastNumber_ = 0;
};
