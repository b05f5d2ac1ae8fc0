#pragma once
// The rank boards: page by page, with the place of the player who asks; and what their first places are paid.

#include <string_view>

#include "server/LocalServer.h"

Json rankRewards(std::string_view board);  // {dayConfig, weekConfig} of {min, max, gold, diamonds, prop}
// What the player's places on the boards have earned in days, weeks and months that are over: before a score of a new one takes
// the place of theirs.
void payPlaces(Call& call);
// Runs with the place in each week that is over, once.
struct OnWeek {
    OnWeek(void (*fn)(Call& call, std::string_view board, int64_t place));
};
// The place in a season that has ended, by the stars with which it did: before those of the new one take their place.
// `part`: "rank" (ranked teams) or "blackHole", as the player's record has them.
int64_t placeAtSeasonEnd(Call& call, std::string_view part);
void paySeason(Call& call, std::string_view part);
