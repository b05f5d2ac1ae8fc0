#pragma once
// How a match of the black hole changes the player's season.

struct Call;

// For a match that was played to its end. The call's parameters are its result: `stars`, `place`, `kill`. `together`:
// the player was in a team of friends.
void settleBlackHoleMatch(Call& call, bool together);
// Leaves the running match of the black hole early, if there is one. That costs stars.
void abandonBlackHoleMatch(Call& call);
