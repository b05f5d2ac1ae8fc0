#pragma once
// Starts the game in a house: its tables and settings, its servers' addresses, the root view. The program, the play
// scripts and the tests all start it here.

#include "driver/House.h"

void startGame(House& house);
