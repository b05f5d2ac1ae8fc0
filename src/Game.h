#pragma once
// Starts the game in an App: loads its tables and settings, and shows its root view. The program, play scripts and
// tests all use this.
//
// Developers can put a `local.json` into the folder with the saved games. It sets another server (`host`, and
// `serverVersion` if that server is older) and a test account (`testUserData`). Resource packs come from `host`, too.
// For players, `host` must start with "https://", so that nobody can replace a pack on the way.

#include "driver/App.h"

void startGame(App& app);
