#pragma once
// The hall's cards for the modes, with their animations, padlocks and finger guides.

#include <vector>

struct ModeButton {
    int feature;  // PD::funcEnums
    // names of the card, of the node for its animation, and of the animation
    const char *button, *animationNode, *spine;
    const char* clip = "animation0";
    const char* padlock = "";        // name of the padlock's node
    int pop = 0;                     // the Pop::Kind that unlocks it and opens its guide; 0: no guide
    const char* guide = "";          // name of the guide's node
    int guidePage = 0;               // analytics page of the guide; 0: none
    int trackedPage = 0;             // analytics page of a tap; 0: none
    const char* material = "";       // detail of a tap for analytics
    bool silentWhileLocked = false;  // taps on the locked card make no sound and aren't tracked
    void (*enter)() = nullptr;
};
extern const std::vector<ModeButton> kModes;
