#pragma once
// Lists the players' broadcasts, the newest on top. It fills the chat window on their tab.

#include "src/parts/lists/ListOf.h"
#include "src/parts/windows/BaseGame.h"

class BroadcastPanel : public BaseGame {
public:
    void onEnter() override;

private:
    void fill(ListCell& cell, size_t index);
    void onNewBroadcast();
    void showNewest();
    double hiddenAbove() const;  // height in points
    void showNewTip(bool on);

    ListOf<size_t> rows_;  // indices of the entries in the conversation, which may be too long to copy
    int scrollTimer_ = 0;
};
