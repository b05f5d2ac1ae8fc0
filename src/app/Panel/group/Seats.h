#pragma once
// The seats of a team's room: who sits in them, and for the owner the way to send somebody away.

#include "src/app/Panel/group/Rooms.h"

// "seat_1" ... hold what a player's row has (AM::showPlayer), "free" and "btn_kick"; "crew_1" ..., where there are
// any, the member's snake.
void showSeats(Node* screen, const Rooms::Model& model, int seats);

// The two boxes that refuse invitations: "btn_shield_all" and "btn_shield_strangers", each with "tick". The pages are
// those of analytics.
struct ShieldDots {
    int all, strangers;
};
void wireShields(Node* screen, ShieldDots dots);

// Whether the player may start: alone or as the owner of a team whose members are all back. Who must wait reads why.
bool everybodyIsBack();
bool mayStart();  // in no team, or its owner
