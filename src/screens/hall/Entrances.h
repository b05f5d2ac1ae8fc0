#pragma once
// The hall's entrances to the features: which there are, when they show, what a tap does. Rows of data, with a few that
// go their own way. Each is a button of res/layouts/hall/hall.xml, too.

#include <vector>

#include "engine/io/Json.h"

class HallPanel;

struct Entrance {
    const char* node;                         // its button
    const char* panel = nullptr;              // where it leads: a window among the hall's pop-ups
    int lock = 0;                             // the function (PD::funcEnums) that must have been unlocked; 0: none
    int trackedPage = 0;                      // the analytics page of a tap; 0: none
    bool limitsTaps = false;                  // one tap in half a second, of all guarded ones
    bool (*isShown)() = nullptr;              // when the hall is built; null: as the layout has it
    Json (*para)() = nullptr;                 // what the panel is told
    void (*open)(HallPanel& hall) = nullptr;  // goes there its own way
};

// At the right, from the top down; the order of the layout holds.
extern const std::vector<Entrance> kEntrances;
// At the top, and the skin house.
extern const std::vector<Entrance> kCornerEntrances;

struct BarEntrance {
    int tag;  // of ButtonBar
    const char *name, *text, *icon;
    Entrance way;
};
extern const std::vector<BarEntrance> kBarEntrances;

int day7Variant();              // of the seven-day event's look, 1 to 3
bool hasUnseenNewcomerPacks();  // the newcomer packs have not been looked at today
bool canBindAccount();          // a visitor, on a phone that can bind one
