#pragma once
// Functions that end a player's season in time, even if the player keeps playing and doesn't return to the hall. Call
// them before a match is counted, so that its stars belong to the new season. They do nothing while the season runs.

struct Call;

void endRankedSeason(Call& call);
void endBlackHoleSeason(Call& call);
