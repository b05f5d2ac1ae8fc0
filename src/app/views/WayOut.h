#pragma once
// What the phone does with the back key that the hall leaves to it: a tap on the X on top. What counts is what lay over
// the hall as the key went down, since the same press may close that by itself, or raise a question above it.

#include "engine/scene/Node.h"

class WayOut {
public:
    static constexpr int exitQuestion = 10003;  // the tag of the screens' own question whether to leave the game

    void look();  // the key goes down
    bool take();  // the phone is asked. False: the hall was free

private:
    Weak<Node> x_;
    bool free_ = false;
};
