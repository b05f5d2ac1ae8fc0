#pragma once
// The dress value. It grows with every wearable item that a player owns, and gives the player a level and a rank.

#include <cstdint>

#include "server/LocalServer.h"

inline constexpr int64_t kTopDressLevel = 300;

void addDressValue(Json& account, int64_t by);
// Returns the `dressInfo` of a reply: how the last `gained` points have changed the player's level and rank.
Json dressInfo(Call& call, int64_t gained);
// Returns the `dressInfo` for all points that the game has not been told about yet. Absent if there are none. `reward`
// calls this.
Json takeDressGain(Call& call);
