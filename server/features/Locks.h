#pragma once
// The functions of the hall that are locked for a new player. The server decides when they unlock, whatever a game
// reports.

#include <string>

#include "server/LocalServer.h"

// Returns the text that tells the player how to unlock a function. "" if it can be unlocked now.
std::string unlockHint(const Json& account, int function);
bool isFunctionOpen(const Json& account, int function);
