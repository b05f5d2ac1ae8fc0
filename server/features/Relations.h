#pragma once
// Who belongs to whom.

#include "server/LocalServer.h"

// One of the two has given the other a gift, or lit the other's heart.
void broughtCloser(Call& call, const std::string& accid, int64_t value);
