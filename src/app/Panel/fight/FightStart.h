#pragma once
// What the arena is told as a match begins.

#include "src/app/Tools/ParMg.h"

Json fightStart(FightMode mode, bool openGuide);  // `openGuide`: the survival mode's tutorial
