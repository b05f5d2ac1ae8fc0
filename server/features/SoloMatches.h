#pragma once
// Matches that are played alone. The game gives each match a name and sends it as `match` in all requests about it.
// Such a request may come late, when the next match has already begun. So an account keeps the last few matches, each
// with a record of its own, and each is settled once. On the server, a match ends at the latest when the next one
// begins, so that no time counts twice. Older games send no names: their requests are about the last match of the mode.

#include <functional>

#include "server/features/History.h"

namespace SoloMatches {
// Begins a match. Called when the game requests the start of a mode.
Json& begin(Call& call, const char* mode);
// Returns the request's match, and begins it if necessary. Called when the arena opens. `mode`: "" if it isn't known
// yet.
Json& beginOrContinue(Call& call, const char* mode);
void end(Json& account, const LocalServer& server);  // ends all matches, because the player has left them
// Returns the request's match; null if the server has seen none begin, or if the mode is locked for the player.
Json* find(Call& call, const char* mode);

// Limits a reported result to what is possible in the match's time. The limits are twice as high as the best players'
// results.
MatchResult plausibleResult(Call& call, const Json& match, MatchResult reported);

// Marks a stored reply that is sent once more.
Json asRepeated(const Json& reply);
// Pays the additional reward for an ad, once for each match, while "claimed" in the match's record is false. `pay`
// grants it and returns the reply. If the game repeats the request, it gets the same reply.
Json claimAdReward(Call& call, const char* mode, Json (*pay)(Call& call, const Json& match));
}  // namespace SoloMatches
