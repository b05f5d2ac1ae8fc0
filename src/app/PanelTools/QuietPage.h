#pragma once
// For windows that are cancelled without a click sound: counted as shown, now, and as closed by this button.

#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"

inline void tellQuietPage(BaseGame* screen, Node* cancel, int page) {
    Machine::pageDot(page, GPD::TYPE_SHOW);
    if (!cancel) return;
    cancel->onClick([screen, page] {
        Machine::pageDot(page, GPD::TYPE_CLOSE);
        screen->close();
    });
}
