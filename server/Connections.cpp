/*
 * Numbers the clients' connections and keeps a second index from each player to their connections,
 * separately for each channel. `logIn` and `logOut` keep the two in step, and a player without
 * connections has no entry in the index.
 */
#include "server/Connections.h"

#include <utility>

int Connections::add(Channel channel, LocalServer::Send send, std::function<void()> close) {
    clients_[++lastNumber_] = {channel, std::move(send), std::move(close)};
    return lastNumber_;
}

void Connections::remove(int connection) {
    const auto found = clients_.find(connection);
    if (found == clients_.end()) return;
    // Must come before the erasure, because `logOut` reads the channel and player from the client.
    logOut(found->second, connection);
    clients_.erase(found);
}

Connections::Client* Connections::find(int connection) {
    const auto found = clients_.find(connection);
    return found == clients_.end() ? nullptr : &found->second;
}

void Connections::logIn(int connection, const std::string& accid) {
    Client& client = clients_.at(connection);
    // On a repeated login, this removes the connection from its former player, or it would be
    // listed twice. `logOut` still needs the old `accid` here.
    logOut(client, connection);
    client.accid = accid;
    players_[size_t(client.channel)][accid].push_back(connection);
}

void Connections::logOut(const Client& client, int connection) {
    Players& players = players_[size_t(client.channel)];
    const auto found = players.find(client.accid);
    if (found == players.end()) return;
    std::erase(found->second, connection);
    if (found->second.empty()) players.erase(found);
}

const std::vector<int>& Connections::ofPlayer(Channel channel, const std::string& accid) const {
    // Lives as long as the program, so that a reference to it can be returned.
    static const std::vector<int> kNone;
    const auto found = players(channel).find(accid);
    return found == players(channel).end() ? kNone : found->second;
}

std::vector<int> Connections::ofChannel(Channel channel) const {
    std::vector<int> found;
    for (const auto& [number, client] : clients_)
        if (client.channel == channel) found.push_back(number);
    return found;
}
