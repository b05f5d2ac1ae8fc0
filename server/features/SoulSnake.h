#pragma once
// The pet snake that everybody has, residents too. How long it is tells all else.

#include "server/LocalServer.h"

Json petOf(const Json& account);  // {lv, len, curExp, expValue, skinId, stage}
