#pragma once
// Who guards a player, by gifts and by the heart on the profile.

#include "server/LocalServer.h"

Json guardsOf(LocalServer& server, const Json& account);  // cards with `guard`, the best first
bool hasLit(Call& call, const std::string& accid);        // the caller, this player's heart, today
