#pragma once
// Who belongs to whom.

#include <string>

#include "server/LocalServer.h"

// One of the two has given the other a gift, or lit the other's heart.
void addCloseness(Call& call, const std::string& accid, int64_t value);
// The closest one of a kind: 0 拍档, 1 闺蜜, 2 死党, 3 挚友. "": there is none.
std::string dearestOf(LocalServer& server, const std::string& accid, int kind);
