#pragma once
// Who plays on before the hall could tell of a season's end: a match ends the last season of its mode before it counts, so
// that what it brings or costs belongs to the new one. Nothing happens while the season still runs.

struct Call;

void endRankedSeason(Call& call);
void endBlackHoleSeason(Call& call);
