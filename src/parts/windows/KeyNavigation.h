#pragma once
// Lets keys tap buttons. Esc and the phone's back key tap the topmost button that leads out: an X, a back arrow, or a
// node with the style `out`. Outside the hall, the space bar and Enter tap a node with the style `on`. Only buttons
// that a finger could reach count.
//
// The button is chosen when the key is pressed, and tapped when it is released. Meanwhile, its window may have closed,
// or another one may have opened. And a player who boosts with the space bar doesn't mean a button that has just
// appeared.

#include "engine/scene/Node.h"

class KeyNavigation {
public:
    static constexpr int exitQuestion = 10003;  // tag of the question whether to leave the game
    // Tags of the styles `out` and `on`. A dismiss button only confirms, goes back or cancels. It never opens, joins or
    // buys anything, puts on a skin, ends a match, or gives up a prize or a team. A continue button never costs
    // anything.
    static constexpr int dismissButton = 10004, continueButton = 10005;
    static constexpr int clickOnlyButton = 10006;  // tag of an X that gives up a prize; keys don't tap it

    void handleKey(int key, bool down);
    // Taps the button that was found when the key was pressed. In the hall, the phone calls this for each back key.
    // Returns false if nothing was open there, so that the phone can ask whether to leave the game.
    bool tapFoundButton();
    void resetKeys();  // call this when the game returns from the background, where it gets no keys

    // Call this when a window or a page of the phone opens or closes. Outside the hall, where keys also steer the
    // snake, keys are then ignored for half a second, because the player meant them for the previous window.
    static void ignoreKeysBriefly();

private:
    void findButton(int key);

    Weak<Node> button_;
    int key_ = 0;                     // the key that was pressed last
    uint64_t savedIgnoredUntil_ = 0;  // `keysIgnoredUntil` when the key was pressed
    bool hallIsFree_ = false;
};
