#pragma once
// Chooses a badge layer by layer: a tab and a grid for each, and the badge as it will be. The screen's layout has the part
// family/badgeChooser and a node `familyIcon`.

#include <vector>

#include "src/features/family/Family.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"

class BadgeChooser {
public:
    // `page` counts the choices; `countsTabs`: and the tabs.
    void build(const ByName& screen, const FM::StyleIds& chosen, int page, bool countsTabs);
    const FM::StyleIds& chosen() const { return chosen_; }

private:
    void open(int layer);
    void pick(int id);
    void showBadge();

    std::optional<ByName> screen_;
    FM::StyleIds chosen_{};
    int page_ = 0;
    TabRow layers_;
    ListOf<int> choices_;  // rows of GD::FamilyInfo
};
