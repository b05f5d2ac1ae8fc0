#pragma once
// Ends a player's season in time, even if they keep playing and don't return to the hall. A match calls this before it
// counts, so that its stars belong to the new season. Does nothing while the season runs.

struct Call;

void endRankedSeason(Call& call);
void endBlackHoleSeason(Call& call);
