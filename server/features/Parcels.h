#pragma once
// Goods of the carnival that would be sent to an address: this server only plays it through, and says so. An order waits a
// while, travels for two days, and closes by itself when nobody confirms it.

#include "server/LocalServer.h"

// Where it goes, as the player typed it. False: something is missing, and nothing of it is kept.
bool takeAddress(Json& order, const Json& params);
// One page of a list, the newest first.
Json pageOf(Call& call, const Json& rows, int64_t size);
