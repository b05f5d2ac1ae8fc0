#pragma once
// Where the player goes once the hall stands.

namespace AM {
// Back into the room, the match or the matching that the game server's login reply reported; a new player into the
// guided first match. Else the player stays.
void realNameCallBack();
}  // namespace AM
