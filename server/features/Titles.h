#pragma once
// Titles and gongs: what a player has earned, and what of it is shown.

#include "server/LocalServer.h"

Json shownTitles(const Json& account, int64_t now);     // {id, icon} in the player's order
int64_t effectTitle(const Json& account, int64_t now);  // whose scene the profile plays; 0: none
