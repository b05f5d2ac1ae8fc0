#pragma once
// Titles, which players earn and show on their profile.

#include "server/LocalServer.h"

// Gives the player all earned titles and gongs. Call this before a reset of something that earns them, such as stars.
void grantEarnedTitles(Call& call);
Json shownTitles(const Json& account, int64_t now);     // {id, icon} in the order that the player has chosen
int64_t effectTitle(const Json& account, int64_t now);  // the title whose animation the profile plays; 0: none
