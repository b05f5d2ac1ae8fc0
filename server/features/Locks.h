#pragma once
// The functions of the hall that are locked for a new player. The server decides when they unlock, whatever a game
// reports.

#include <string>

#include "server/LocalServer.h"

// Returns what the player still has to do to unlock the function, as the player reads it, or "".
std::string unlockHint(const Json& account, int function);
bool isFunctionOpen(const Json& account, int function);
