#pragma once
// Creates the parameters with which a match starts in the native arena.

#include "src/base/settings/ParMg.h"

Json fightStartFields(FightMode mode, bool openGuide);  // `openGuide`: with the survival tutorial
