#pragma once
// Which functions of the hall the server has opened for somebody. What a game says of its locks opens none here.

#include <string>

#include "server/LocalServer.h"

// "" when everything is there that opens this function, else what is missing, as the player reads it.
std::string unlockHint(const Json& account, int function);
bool isFunctionOpen(const Json& account, int function);  // as the hall has it
