#pragma once
// Matchmaking, and the rooms in which several players meet for a match.

#include "server/LocalServer.h"

// Returns the room of the player's running match: {id, model, mapId, mapVersion, battle}. Absent if there is none.
Json roomOf(LocalServer& server, const std::string& accid);

// A search for a match. The members of a team search together. Joining or leaving the team cancels the search, but a
// lost connection doesn't.
bool isSearching(LocalServer& server, const std::string& accid);
// Cancels the search of this player and all who search with them. They learn that the caller cancelled it.
void cancelSearch(Call& call, const std::string& accid);
// Called when the player's game has restarted. It returns to the room of ranked teams by itself, but not to the lobby
// of the black hole.
void cancelBlackHoleSearch(Call& call);

bool isInMatch(LocalServer& server, const std::string& accid);  // a match in a room, or one that is played alone
void leaveMatch(Call& call);                                    // leaves the running match of a room, if there is one
// Returns true if the player's game shows a match or its results. It can't show invitations then.
bool hasLeftHall(LocalServer& server, const std::string& accid);
void markBackInHall(Call& call);
