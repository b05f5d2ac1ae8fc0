#pragma once
// Reads the items in a player's account and lists what a call has changed among them.

#include <cstdint>

#include "engine/io/Json.h"

class Undo;

int64_t propCount(const Json& account, int id);
// Uses up one timed item. The account's `timedItems` are rows of {id, num, limit}, with the expiry time in seconds as
// `limit`. Takes the item that expires first. Returns false if the player has none.
bool useTimed(Json& account, int64_t now, int id);
// Returns the items that a call has changed, as the game expects them in GAME_PUSH_INVENTORY_CHG: {itemId, itemNum,
// extJson}.
Json bagChanges(const Undo& before, const Json& after);
