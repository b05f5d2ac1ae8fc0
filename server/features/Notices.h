#pragma once
// Red dots: something waits for the player behind this button. Anchors are numbered as the game has them
// (src/screens/hall/RedMgr.h). The hall's way to the family shows one as long as there is one inside.

#include "server/LocalServer.h"

void showDot(Call& call, const std::string& accid, int anchor, bool on = true);
