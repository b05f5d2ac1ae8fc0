#pragma once
// Revivals in matches that are played alone: what they cost, and how they are paid.

#include "server/LocalServer.h"

inline constexpr int kVipRevivals = 3;  // additional ones in each match, for players with ad-free time

// A player who dies within these times after the start of a match, or after watching an ad for a revival, revives
// without an ad.
inline constexpr int kFreeSecondsAtStart = 30, kFreeSecondsAfterAd = 60;

// Returns the prices for the game. `maxRevivals`: in a match; 0: no limit. `match`: its record (SoloMatches.h).
Json reviveCost(int maxRevivals, const Json& match);
// Charges a revival and returns the reply. In the request, `type` 0 pays with cards, and later revivals need more of
// them. `type` 1 pays with diamonds. Without `type`, one card pays, or diamonds if there is none. Cards that expire are
// used first.
Json payRevival(Call& call, const char* mode, int maxRevivals);
// If the game gets no answer, it repeats its request with the same `number`. Returns the stored reply to such a
// request; null if there is none. `match` keeps the last few replies.
const Json* earlierReply(const Call& call, const Json& match);
void storeReply(const Call& call, Json& match, const Json& reply);
int64_t timedCards(Call& call);  // the number of revive cards that expire
