#pragma once
// The rooms in which several players meet for a match: who waits for one, and who is in one.

#include "server/LocalServer.h"

// The match that the player is in, {id, model, mapId, mapVersion, battle}; absent when there is none or it is over.
Json roomOf(LocalServer& server, const std::string& accid);

// The player waits to be matched for this mode ("rank", "devour").
bool waits(LocalServer& server, const std::string& accid, const std::string& model);
void stopWaiting(Call& call);  // the whole team, which is told
