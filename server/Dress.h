#pragma once
// The dress value: it grows with all that a player owns to wear, and brings a level and a place among all players.

#include <cstdint>

#include "server/LocalServer.h"

inline constexpr int64_t kTopDressLevel = 300;

void addDressValue(Json& account, int64_t by);
// What a reply tells of the last `gained` points, as its `dressInfo`.
Json dressInfo(Call& call, int64_t gained);
// The same for all that has not been told yet; empty when there is nothing. `reward` adds it by itself.
Json takeDressGain(Call& call);
