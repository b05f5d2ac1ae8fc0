#pragma once
// A rate limit: so often and no more. Who goes on is not heard for a while. A game never does any of it as often.

#include "server/LocalServer.h"

bool withinRateLimit(Call& call, const std::string& what, int times, int64_t milliseconds);  // residents always are
bool withinRateLimit(LocalServer& server, const std::string& what, int times, int64_t milliseconds);  // all together
