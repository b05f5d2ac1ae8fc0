#pragma once
// Helpers for match screens: the skin for the next match, and facts about the other players.

#include <cstdint>
#include <string>
#include <utility>

#include "engine/io/Json.h"

namespace FightTool {
int64_t getSkinID();  // skin for the next match: 1 for a new player, else the one on trial, else the worn one

// Returns the player's row of a team result and the team's place, counted from 1.
std::pair<Json, int> getOwnSettle(const Json& data);
int getUserDressLv(int index);                   // dress level of a player in the room, by `index`
bool userIsAttention(const std::string& accid);  // whether the player follows `accid`
}  // namespace FightTool
