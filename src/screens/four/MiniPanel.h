#pragma once
// The panel of the root view's state `mini`, the classic mode. It shows either the mode's hall or a run.

#include "src/parts/windows/BaseGame.h"

class MiniPanel : public BaseGame {
public:
    enum State { none, hall, skip, fight };
    static void gotoScene(State to);  // does nothing if the classic mode isn't open, or `to` is already shown

    MiniPanel();
    void onEnter() override;

private:
    void show(State to);
    State status_ = none;
    Ref<BaseGame> shown_;
};
