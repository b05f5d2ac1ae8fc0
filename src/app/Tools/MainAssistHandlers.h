#pragma once
// What the hub's files bind to the root view. Inside MainAssist*.cpp only.

#include "src/app/Tools/Hear.h"

void hearLogin();
void hearErrors();
void hearTeams();
void hearSwitches();
void hearChat();
void hearFightServer();
