#pragma once
// Sets who may join a family, and what its deputies and elders may do. The layout needs the part family/rights.

#include <functional>
#include <vector>

#include "src/features/family/FamilyService.h"
#include "src/parts/widgets/ByName.h"

class RightsForm {
public:
    void build(const ByName& screen, const FamilyRights& rights, std::function<void(int tab)> onTabOpened = {});
    FamilyRights rights() const;

private:
    void open(int tab);
    void setMode(bool needsApproval);
    void showLevel();
    bool ticked(const char* box) const;

    std::optional<ByName> screen_;
    std::function<void(int)> onTabOpened_;
    std::vector<int64_t> levels_;  // dress levels that can be required
    int levelIndex_ = 0;
};
