#pragma once
// A notice of team play: a text that floats away, or a window for a player whom the team's owner has removed.

#include "src/parts/windows/BaseGame.h"

class GroupTipPanel final : public BaseGame {
public:
    // `type` 1: the text `tip`; 2: the player `nickName` has refused an invitation; 3: removed from the team.
    explicit GroupTipPanel(Json notice) : notice_(std::move(notice)) {}
    void onEnter() override;
    bool survivesStateChange() const override { return true; }

private:
    Json notice_;
};
