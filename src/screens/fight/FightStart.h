#pragma once
// What the arena is told as a match begins.

#include "src/base/settings/ParMg.h"

Json fightStartFields(FightMode mode, bool openGuide);  // `openGuide`: the survival mode's tutorial
