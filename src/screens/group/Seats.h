#pragma once
// The seats of a team's room: who sits in them, and for the owner the way to send somebody away.

#include "src/screens/group/Rooms.h"

// "seat_1" ... hold what a player's row has (AM::showPlayer), "free" and "btn_kick"; "crew_1" ..., where there are
// any, the member's snake.
void showSeats(Node* screen, const Rooms::Model& model, int seats);

// The two boxes that refuse invitations: "btn_shield_all" and "btn_shield_strangers", each with "tick". `dot` tells
// analytics which was tapped, and whether it was on.
void wireShields(Node* screen, void (*dot)(bool all, bool was));
void trackBlackHoleShield(bool all, bool was);  // of the black hole's lobby and room

// Whether the player may start: alone or as the owner of a team whose members are all back. Who must wait reads why.
bool checkTeamReady();
bool canStart();                                                           // in no team, or its owner
inline constexpr const char* kStartShine = "spine/zuduianniu/zuduianniu";  // on the button that starts

void confirmLeave(Node* room, std::function<void()> leave);  // the team; the question goes with the room
std::string cancelMessage(const Json& message);              // the matching, as the player reads it
