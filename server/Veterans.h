#pragma once
// An account as somebody has it who has played for a while: everything open, with something to spend and to wear. Scripts
// and tests are played by such a player (`ServerOptions::veterans`). Any other account begins with a guide through its first
// match, and its hall opens step by step: `newcomer` as the first line of a script, or `account user.is_new true` for the
// guide alone.

#include "engine/io/Json.h"

void makeVeteran(Json& account);
