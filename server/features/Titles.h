#pragma once
// Titles, which players earn and show on their profile.

#include "server/LocalServer.h"

Json shownTitles(const Json& account, int64_t now);     // {id, icon} in the order that the player has chosen
int64_t effectTitle(const Json& account, int64_t now);  // the title whose animation the profile plays; 0: none
