#pragma once
// Sends the player from the hall to the next match, and opens what the "go" buttons of tasks and skins refer to.

#include <cstdint>

#include "engine/io/Json.h"

class Node;

namespace AM {
// Called when the hall has loaded. Starts the guided first match of a new player. Otherwise returns to the room, match
// or search that the game server named at the login, or else repeats the mode that was just played.
void realNameCallBack();

// Opens the mode or window in which a task is done. `type`: see `commonJumpType` in TaskKeys.h. The diamond shop opens
// in `parentNode`, or not at all without one.
void jumpPanel(const Json& type, Node* parentNode = nullptr);
// Opens the place that offers a skin or its pieces. If `skinId` is 0, `source` names the place, else the skin's table
// row.
void jumpSkinDebrisPanel(int64_t skinId, int source = -1);
}  // namespace AM
