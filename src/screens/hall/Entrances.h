#pragma once
// The hall's entrances to the features: when they are visible, and what a tap does. Their buttons are in
// res/layouts/hall/hall.xml, except those of the bar.

#include <vector>

#include "engine/io/Json.h"

class HallPanel;

struct Entrance {
    const char* node;                         // the name of its button
    const char* panel = nullptr;              // the window to which it leads, a name in Panels
    int lock = 0;                             // the feature (PD::funcEnums) that must be unlocked; 0: none
    int trackedPage = 0;                      // the page on which analytics counts a tap; 0: none
    bool limitsTaps = false;                  // after a tap, all guarded buttons are disabled for half a second
    bool (*isShown)() = nullptr;              // whether to show it when the hall is built; null: as in the layout
    Json (*para)() = nullptr;                 // returns the panel's parameters
    void (*open)(HallPanel& hall) = nullptr;  // called instead of opening `panel`
};

// The columns at the right, which HallPanel::sortBtns arranges in the order of the layout.
extern const std::vector<Entrance> kEntrances;
// Entrances that have a fixed place.
extern const std::vector<Entrance> kCornerEntrances;

struct BarEntrance {
    int tag;  // a ButtonBar::Tag
    const char *name, *text, *icon;
    Entrance entrance;
};
extern const std::vector<BarEntrance> kBarEntrances;

int day7Variant();              // the look of the event for the first seven days, 1 to 3
bool hasUnseenNewcomerPacks();  // whether the player hasn't opened the packs for new players today
bool canBindAccount();          // whether the player is a visitor, on a phone that can bind an account
