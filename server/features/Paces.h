#pragma once
// So often and no more: who goes on is not heard for a while. A game never does any of it as often.

#include "server/LocalServer.h"

bool inPace(Call& call, const std::string& what, int times, int64_t milliseconds);           // residents always are
bool inPace(LocalServer& server, const std::string& what, int times, int64_t milliseconds);  // all together
