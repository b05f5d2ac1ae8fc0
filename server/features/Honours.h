#pragma once
// The profile's hall of honours: what a player has done in each mode.

#include "server/LocalServer.h"

// A season of this mode ("team", "hole") ended in this tier, {id, star}; `rank`: on the board, 0 when it isn't there.
void noteSeason(Json& account, const char* mode, const Json& tier, int64_t season);
