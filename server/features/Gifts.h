#pragma once
// Gifts between players, and the guards of a player. A guard has given gifts or lit the heart on the player's profile.

#include "server/LocalServer.h"

Json guardsOf(LocalServer& server, const Json& account);  // player cards with the field `guard`, the best guard first
bool hasLitHeart(Call& call, const std::string& accid);   // whether the caller has lit this player's heart today
// Lets a resident give a lollipop after some seconds. The receiver's game shows it.
void sendLollipopAsResident(LocalServer& server, const std::string& resident, const std::string& accid, double seconds);
