#pragma once
// What a match of the black hole changes in its season. The match's room has been left by then.

struct Call;

void settleHole(Call& call);  // played to its end: `stars`, `place`, `kill` of the game's report
void escapeHole(Call& call);  // left before: that costs stars, once a match
