#pragma once
// The seats of a team's room, the boxes that refuse invitations, and the checks before a start or when leaving.

#include "src/screens/group/Rooms.h"

// Shows the members. "seat_1" and so on have the nodes of a player's row (AM::showPlayer), "free" and "btn_kick". In
// some layouts, "crew_1" and so on show the members' snakes.
void showSeats(Node* screen, const Rooms::Model& model, int seats);

// Connects the two boxes that refuse invitations: "btn_shield_all" and "btn_shield_strangers", each with "tick".
// `track` reports a tap to the analytics.
void wireShields(Node* screen, void (*track)(bool all, bool wasOn));
void trackBlackHoleShield(bool all, bool wasOn);  // in the black hole's lobby and room

// Returns whether all members have returned from the last match. If not, a toast says so.
bool checkTeamReady();
bool canStart();                                                           // without a team, or as its owner
inline constexpr const char* kStartShine = "spine/zuduianniu/zuduianniu";  // on the start button

void confirmLeave(Node* room, std::function<void()> leave);  // asks whether to leave the team; closes with `room`
std::string cancelMessage(const Json& message);              // tells the player who has cancelled the matching
