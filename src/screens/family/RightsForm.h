#pragma once
// Who may join a family, and what its deputies and elders may do: the layout part family/rights.

#include <functional>
#include <vector>

#include "src/features/family/FamilyService.h"
#include "src/parts/widgets/ByName.h"

class RightsForm {
public:
    void build(const ByName& screen, const FamilyRights& rights, std::function<void(int tab)> opened = {});
    FamilyRights rights() const;

private:
    void open(int tab);
    void setMode(bool asks);
    void showLevel();
    bool ticked(const char* box) const;

    std::optional<ByName> screen_;
    std::function<void(int)> opened_;
    std::vector<int64_t> levels_;  // of dress, to choose from
    int level_ = 0;
};
