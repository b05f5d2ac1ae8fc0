#pragma once
// The hall of honours in a player's profile: what the player has done in each mode.

#include "server/LocalServer.h"

// Stores that a season of a mode ("team" or "hole") has ended. `tier`: {id, star, rank}. `rank` is the place on the
// board; 0: none.
void storeSeason(Json& account, const char* mode, const Json& tier, int64_t season);
