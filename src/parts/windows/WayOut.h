#pragma once
// What the phone does with the back key that the hall leaves to it: a tap on the X on top, or, where a window has none,
// on its plain button. What counts is what lay over the hall as the key went down, since the same press may close that by
// itself, or raise a question above it. Outside the hall the key does so only where a window asks whether to leave the game.

#include "engine/scene/Node.h"

class WayOut {
public:
    static constexpr int exitQuestion = 10003;  // the tag of the screens' own question whether to leave the game
    // The tag of a button that only says "seen": never of one that opens, wears, joins, pays or begins something.
    static constexpr int plainButton = 10004;

    void look();  // the key goes down
    bool take();  // the phone is asked. False: the hall was free

private:
    Weak<Node> button_;
    bool free_ = false;
};
