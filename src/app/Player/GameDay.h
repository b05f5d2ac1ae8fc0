#pragma once
// PD: the server's day, by which all begins anew that is counted by days, weeks, months, rounds or seasons, in whatever
// zone the device is. What is merely shown as a date stays in the device's.
//
// Each new one is told as TM::NEW_DAY, also to who comes back to the game on it; a screen hears it by `onNewDay`
// (BaseGame). Not all games ask the servers in the same second.

#include <cstdint>

#include "engine/base/Clock.h"
#include "engine/io/Json.h"

namespace PD {
LocalTime gameTime();                        // now, by the server's clock and zone
int64_t gameDay();                           // counts the days
void beginDays(const Json& hoursEastOfUtc);  // by the login, which brings all of today's; absent: China's zone
}  // namespace PD
