#pragma once
// Coming back to life in a match that is played alone: what it costs, and that it is paid once.

#include "server/LocalServer.h"

inline constexpr int kVipRevivals = 3;  // more of them a match, on the days without adverts

// Who dies so soon after the start, or after an advert for a revival, comes back without one.
inline constexpr int kFreeSecondsAtStart = 30, kFreeSecondsAfterAd = 60;

// `most` of them a match, 0: as many as one likes. The match (SoloMatches.h) keeps what was paid.
Json reviveCost(int most, const Json& match);
// Cards go before diamonds, and first one that runs out, unless the game says what pays
// (`type` 0: cards, more of them for later ones; 1: diamonds).
Json payRevival(Call& call, const char* mode, int most);
// The game asks again under the same number when it heard no answer: that is one revival. The match keeps the last few answers.
const Json* earlierReply(const Call& call, const Json& match);
void storeReply(const Call& call, Json& match, const Json& told);
int64_t timedCards(Call& call);  // revive cards that run out
