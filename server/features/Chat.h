#pragma once
// The chat, for features that have something to say there.

#include <string>

#include "server/LocalServer.h"

inline constexpr const char* kServerChannel = "server_1_1";
// From `sender` to all on a shared channel. `kind`: the message's number, as text.
void announce(LocalServer& server, const std::string& channel, const std::string& sender, const std::string& kind,
              const Json& content);
void giveEnvelope(LocalServer& server, const std::string& resident);  // to the whole server
