#pragma once
// A notice of team play: a line that floats away, or, for a player whom the owner has sent away, a window to confirm.

#include "src/parts/windows/BaseGame.h"

class GroupTipPanel final : public BaseGame {
public:
    // `type` 1: the text `tip`; 2: who refused, by `nickName`; 3: sent away.
    explicit GroupTipPanel(Json notice) : notice_(std::move(notice)) {}
    void onEnter() override;
    bool survivesStateChange() const override { return true; }

private:
    Json notice_;
};
