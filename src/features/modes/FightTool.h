#pragma once
// Questions about matches that screens outside of them ask, too.

#include <cstdint>
#include <string>
#include <utility>

#include "engine/io/Json.h"

namespace FightTool {
int64_t getSkinID();  // what the player fights in: skin 1 as a new player, else the one on trial, else the one worn

std::pair<Json, int> getOwnSettle(
    const Json& data);                           // the player's row of a team settlement, and the team's place from 1
int getUserDressLv(int index);                   // of a player in the room
bool userIsAttention(const std::string& accid);  // whom the player follows
}  // namespace FightTool
