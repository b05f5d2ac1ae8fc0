#pragma once
// Who guards a player, by gifts and by the heart on the profile.

#include "server/LocalServer.h"

Json guardsOf(LocalServer& server, const Json& account);  // cards with `guard`, the best first
bool hasLitHeart(Call& call, const std::string& accid);   // the caller, this player's heart, today
// A resident gives a lollipop, so many seconds from now; the receiver's game tells of it.
void sendLollipopAsResident(LocalServer& server, const std::string& resident, const std::string& accid, double after);
