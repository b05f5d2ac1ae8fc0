#pragma once
// What a match of the black hole changes in its season. The match's room has been left by then.

struct Call;

// Played to its end: `stars`, `place`, `kill` as the match was. `together`: in a team of friends.
void settleBlackHoleMatch(Call& call, bool together);
void abandonBlackHoleMatch(Call& call);  // left before: that costs stars, once a match
