#pragma once
// The avatars and frames that players can wear on their profile.

#include "server/LocalServer.h"

// Returns true for an avatar of the game that the player has, and for the player's own picture (`ownAvatar` of the
// account) after it has passed the review.
bool canWearAvatar(Call& call, const std::string& avatar);
// Gives the player all earned frames and avatars. Call this before a reset of something that earns them, such as stars.
// A new avatar is marked for the day, or until the player wears it.
void grantEarnedWearables(Call& call);
void markAvatarSeen(Json& account, const std::string& avatar);  // removes the mark of a new avatar
