#pragma once
// Gifts, and the guards of players: those who give gifts or light the heart on the profile.

#include "server/LocalServer.h"

Json guardsOf(LocalServer& server, const Json& account);  // the best first
bool hasLitHeart(Call& call, const std::string& accid);   // whether the caller has lit this player's heart today
// Lets a resident give a lollipop after some seconds. The receiver's game shows it.
void sendLollipopAsResident(LocalServer& server, const std::string& resident, const std::string& accid, double seconds);
