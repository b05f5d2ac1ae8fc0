#pragma once
// Matches that are played alone. The game names each as it begins, and in all that it tells of it, which may come late: then
// the next one has long begun. So the last few are kept, each with a record of its own, and each is settled once. A match ends
// for the server at the latest when the next one begins: no minute is played twice. A game that gives no names speaks of the
// last match of the mode.

#include <functional>

#include "server/features/History.h"

namespace SoloMatches {
// A new one, as the mode's start says.
Json& begin(Call& call, const char* mode);
// As its arena opens. What was begun goes on. `mode` "": not known yet.
Json& beginOrContinue(Call& call, const char* mode);
void end(Json& account, const LocalServer& server);  // whatever was begun: the player has gone on to something else
// The one that the request is about; null: the server has seen none begin, or the mode isn't open to the player.
Json* find(Call& call, const char* mode);

// What of it can be true: its time, and what the best can do in it, twice over.
MatchResult plausibleResult(Call& call, const Json& match, MatchResult told);

// Its answer, given once more.
Json asRepeated(const Json& answer);
// More of what it has earned, for an advert: once while its "claimed" is false. The game asks again when it heard no
// answer, and hears the same.
Json claimAdReward(Call& call, const char* mode, Json (*more)(Call& call, const Json& match));
}  // namespace SoloMatches
