#pragma once
// The avatars that players can wear on their profile.

#include "server/LocalServer.h"

// Returns true for an avatar of the game that the player has, and for the player's own picture (`ownAvatar` of the
// account) after it has passed the review.
bool canWearAvatar(Call& call, const std::string& avatar);
void markAvatarSeen(Json& account, const std::string& avatar);  // removes the mark of a new avatar
