#pragma once
// Teams, as far as other features must know of them.

#include <string>
#include <vector>

struct Call;
class LocalServer;

// As those who look for mates see a player: 0 offline, 1 idle, 2 waits for a match, 3 plays, 4 in a team,
// 99 and 100 busy, 101 on another server.
int onlineStatusOf(LocalServer& server, const std::string& accid);

// The team of this player, its owner first; the player alone without one.
std::vector<std::string> partyOf(LocalServer& server, const std::string& accid);
void leaveTeam(Call& call);  // the caller's own, if there is one; its members are told
void returnResidentsToTeam(
    Call& call);  // a match is over: the residents of the caller's team come back to its room, one by one
