#pragma once
// Teams of players, for other features.

#include <string>
#include <vector>

struct Call;
class LocalServer;

// Returns the status that other players see when they invite somebody: 0 offline, 1 idle, 2 searches for a match, 3
// plays, 4 in a team, 99 and 100 busy, 101 on another server.
int onlineStatusOf(LocalServer& server, const std::string& accid);

// Returns the members of the player's team, its owner first. Without a team, returns only the player.
std::vector<std::string> partyOf(LocalServer& server, const std::string& accid);
void leaveTeam(Call& call);  // the caller's team, if there is one; its members are informed
// Called when a match is over. The residents of the caller's team return to its room one by one.
void returnResidentsToTeam(Call& call);
