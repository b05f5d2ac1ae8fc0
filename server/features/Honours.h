#pragma once
// The profile's hall of honours: what a player has done in each mode.

#include "server/LocalServer.h"

void noteSeason(Json& account, int64_t season);  // of the ranked teams, with the tier in which it ended
