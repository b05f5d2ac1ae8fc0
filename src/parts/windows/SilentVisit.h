#pragma once
// Reports to the analytics that a window was opened, and lets the button `cancel` close it and report that, too. Unlike
// BaseGame::trackVisit, it plays no click sound.

#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"

inline void trackSilentVisit(BaseGame* screen, Node* cancel, int page) {
    Machine::trackPage(page, GPD::TYPE_SHOW);
    if (!cancel) return;
    cancel->onClick([screen, page] {
        Machine::trackPage(page, GPD::TYPE_CLOSE);
        screen->close();
    });
}
