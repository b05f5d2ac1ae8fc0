#pragma once
// Red dots on the game's buttons, which tell the player that something new is behind them. `anchor` is the number of
// the button (src/screens/hall/RedMgr.h). The hall's family button has a dot as long as one of the family's own buttons
// has one.

#include "server/LocalServer.h"

void showDot(Call& call, const std::string& accid, int anchor, bool on = true);
