#pragma once
// Lets the player choose a badge layer by layer, each with a tab and a grid of choices. The screen's layout needs the
// part family/badgeChooser and a node `familyIcon`.

#include <vector>

#include "src/features/family/Family.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"

class BadgeChooser {
public:
    // `page`: the screen's number in the analytics. `tracksTabs`: reports taps on tabs, too.
    void build(const ByName& screen, const FM::StyleIds& chosen, int page, bool tracksTabs);
    const FM::StyleIds& chosen() const { return chosen_; }

private:
    void open(int layer);
    void pick(int id);
    void showBadge();

    std::optional<ByName> screen_;
    FM::StyleIds chosen_{};
    int page_ = 0;
    TabRow layers_;
    ListOf<int> choices_;  // ids in GD::FamilyInfo
};
