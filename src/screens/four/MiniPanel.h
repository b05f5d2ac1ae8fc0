#pragma once
// The classic mode as a whole: its hall or a game of it, one at a time. It has a state of the root view to itself.

#include "src/parts/windows/BaseGame.h"

class MiniPanel : public BaseGame {
public:
    enum State { none, hall, skip, fight };
    static void gotoScene(State to);  // nothing while the mode is not on show, or stands there already

    MiniPanel();
    void onEnter() override;

private:
    void show(State to);
    State status_ = none;
    Ref<BaseGame> shown_;
};
