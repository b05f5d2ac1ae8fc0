#pragma once
// How a match of the black hole changes the player's season. Call both functions after the player has left the room.

struct Call;

// For a match that was played to its end. The call's parameters are its result: `stars`, `place`, `kill`. `together`:
// the player was in a team of friends.
void settleBlackHoleMatch(Call& call, bool together);
// For a match that the player left early. It costs stars, once for each match.
void abandonBlackHoleMatch(Call& call);
