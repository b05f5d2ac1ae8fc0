#pragma once
// The hall's cards: one a mode, with its animation, its lock and the finger guide that introduces it.

#include <vector>

struct ModeButton {
    int function;                                // PD::funcEnums: what must be unlocked
    const char *button, *animationNode, *spine;  // the card, the child that its animation stands in, the animation
    const char* clip = "animation0";
    const char* padlock = "";
    int pop = 0;             // Pop::Kind that waits when it has been unlocked; 0: no guide
    const char* guide = "";  // the guide's name
    int guidePage = 0;       // its analytics page; 0: none
    int trackedPage = 0;     // that of a tap
    const char* material = "";
    bool silentWhileLocked = false;
    void (*enter)() = nullptr;
};
extern const std::vector<ModeButton> kModes;
