#pragma once
// Fills a new account like that of an experienced player: all features unlocked, with money and items. Play scripts and
// tests use such accounts (`ServerOptions::veterans`). All other accounts begin with a guided first match, and their
// hall unlocks step by step. For such an account, begin a script with `newcomer`. For the guide alone, use `account
// user.is_new true`.

#include "engine/io/Json.h"

void makeVeteran(Json& account);
