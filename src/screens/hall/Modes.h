#pragma once
// The hall's cards for the modes, with their animations, their locks and the finger guides that introduce them.

#include <vector>

struct ModeButton {
    int feature;  // the feature (PD::funcEnums) that must be unlocked
    // the names of the card, of the node for its animation, and of the animation
    const char *button, *animationNode, *spine;
    const char* clip = "animation0";  // of the animation
    const char* padlock = "";         // the name of the padlock's node
    int pop = 0;                      // the pop-up (Pop::Kind) that unlocks it and opens its guide; 0: it has no guide
    const char* guide = "";           // the name of the guide's node
    int guidePage = 0;                // the guide's page in analytics; 0: none
    int trackedPage = 0;              // the same for taps on the card
    const char* material = "";        // what analytics adds to a tap
    bool silentWhileLocked = false;   // a tap on the locked card makes no sound and isn't counted
    void (*enter)() = nullptr;
};
extern const std::vector<ModeButton> kModes;
