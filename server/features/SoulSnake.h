#pragma once
// The pet snake, which all players and residents have. Its level and its looks follow from its length.

#include "server/LocalServer.h"

Json petOf(const Json& account);  // {lv, len, curExp, expValue, skinId, stage}
