#pragma once
// Starts the game in a house: its tables and settings, its servers' addresses, the root view. The program, the play
// scripts and the tests all start it here.
//
// A `local.json` in the user's folder points a developer's build at other servers (`host`; `serverVersion` when they are
// older) and accounts (`testUserData`). Resource packs come from `host`, too. Let it begin with "https://" wherever players
// are: the certificate is checked, and nobody in between can replace a pack.

#include "driver/App.h"

void startGame(App& house);
