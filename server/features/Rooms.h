#pragma once
// Matchmaking, and the rooms in which several players meet for a match: who waits for one, and who is in one.

#include "server/LocalServer.h"

// The match that the player is in, {id, model, mapId, mapVersion, battle}; absent when there is none or it is over.
Json roomOf(LocalServer& server, const std::string& accid);

// Who waits to be matched. A team waits together, and stays together however its members change meanwhile.
bool isSearching(LocalServer& server, const std::string& accid);
void cancelSearch(Call& call,
                  const std::string& accid);  // with all who wait together; they read that the caller did it
// A program that has just begun comes back to the ranked room by itself, but to no lobby of the black hole.
void cancelBlackHoleSearch(Call& call);

bool isInMatch(LocalServer& server, const std::string& accid);  // in a room or alone
void leaveMatch(Call& call);                                    // the running one, if there is one
// Its game has left the hall, for a match or still for its results: no invitation shows there.
bool hasLeftHall(LocalServer& server, const std::string& accid);
void markBackInHall(Call& call);
