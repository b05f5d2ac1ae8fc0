#pragma once
// An account as somebody has it who has played for a while: everything open, with something to spend and to wear. Scripts
// and tests are played by such a player (`ServerOptions::veterans`).

#include "server/LocalServer.h"

void makeVeteran(Json& account);
