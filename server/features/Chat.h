#pragma once
// The chat, for features that have something to say there.

#include <string>

#include "server/LocalServer.h"

inline constexpr const char* kServerChannel = "server_1_1";
inline constexpr const char* kFriendsChannel = "friend_0";
bool onChannel(LocalServer& server, const std::string& accid, const std::string& channel);  // a shared one
// From `sender` to all on a shared channel, or to one friend. `kind`: the message's number, as text.
void announce(LocalServer& server, const std::string& channel, const std::string& sender, const std::string& kind,
              const Json& content, const std::string& to = {});

struct RedEnvelope {
    std::string id, sender;
    int64_t diamonds = 0, shares = 1;
    std::string wish;
    std::string channel = kServerChannel, to;  // `to`: the one who may take it, among friends
};
void giveEnvelope(LocalServer& server, const RedEnvelope& envelope);
void giveEnvelope(LocalServer& server, const std::string& resident);  // to the whole server
