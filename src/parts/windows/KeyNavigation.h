#pragma once
// What the keys tap. Esc, the phone's back key, taps the topmost of what leads out and a finger could reach: an X, a back
// arrow, or whatever is of the style `out`. Outside the hall the space bar and Enter tap what is of the style `on`. What
// counts is what lay there as the key went down: the same press may close that by itself, or raise a question above it, and
// who boosts with the space bar has chosen nothing that comes up meanwhile.

#include "engine/scene/Node.h"

class KeyNavigation {
public:
    static constexpr int exitQuestion = 10003;  // the tag of the screens' own question whether to leave the game
    // The tags of these styles. A plain button only says "seen", leads back, or asks whether to: it never opens, wears, joins
    // or pays anything, ends a match, or leaves a prize or a team behind. What goes on never costs anything.
    static constexpr int dismissButton = 10004, continueButton = 10005;

    void handleKey(int key, bool down);
    bool tapFoundButton();  // the phone is asked, as it is for each back key in the hall. False: the hall was free
    void resetKeys();       // from the background, where no key was heard

    // A window or a page of the phone has come or gone. Outside the hall, where players steer with keys, none counts for half
    // a second: it was meant for what lay there before.
    static void ignoreKeysBriefly();

private:
    void findButton(int key);

    Weak<Node> button_;
    int key_ = 0;                     // that went down last
    uint64_t savedIgnoredUntil_ = 0;  // from when on keys counted then
    bool free_ = false;
};
