#pragma once
// What players may wear on their profile.

#include "server/LocalServer.h"

// One of the game's avatars that this player owns, or the own picture (`ownAvatar` of the account) that passed its review.
bool canWearAvatar(Call& call, const std::string& avatar);
void markAvatarSeen(Json& account, const std::string& avatar);  // it is no longer new
