#pragma once
// For windows that are cancelled without a click sound: counted as shown, now, and as closed by this button.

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
