#pragma once
// What players have broadcast with a bugle, the newest on top. It fills the chat's window while that is on this channel.

#include "src/parts/lists/ListOf.h"
#include "src/parts/windows/BaseGame.h"

class BroadcastPanel : public BaseGame {
public:
    void onEnter() override;

private:
    void fill(ListCell& cell, size_t place);
    void onNewBroadcast();
    void showNewest();
    double hiddenAbove() const;  // what is hidden above the view
    void showNewTip(bool on);

    ListOf<size_t> rows_;  // by their place in the conversation, which may be long
    int scrollTimer_ = 0;
};
