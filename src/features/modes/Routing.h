#pragma once
// Where the player goes once the hall stands, and where the go buttons of tasks and skins lead.

#include <cstdint>

#include "engine/io/Json.h"

class Node;

namespace AM {
// A new player goes into the guided first match; others back into the room, the match or the matching that the game
// server's login reply reported, or into the next match of the mode just played. Else the player stays.
void realNameCallBack();

// To the mode or the window where a task is done, by the number that tasks carry (TaskKeys.h). `parentNode` takes the diamond shop.
void jumpPanel(const Json& type, Node* parentNode = nullptr);
// To where a skin or its pieces are got: by the skin's own row, or by `way` for none (0).
void jumpSkinDebrisPanel(int64_t skinId, int way = -1);
}  // namespace AM
