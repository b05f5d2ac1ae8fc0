#pragma once
// What a player's record has of items, and what a call has changed of it.

#include <cstdint>

#include "engine/io/Json.h"

class Undo;

int64_t propCount(const Json& account, int id);
// One of what runs out, which stands in `timedItems` as {id, num, limit}: the one that is over first. False: none left.
bool useTimed(Json& account, int64_t now, int id);
// What a call did to the bag, as its owner's game is told: {itemId, itemNum, extJson}.
Json bagChanges(const Undo& before, const Json& after);
