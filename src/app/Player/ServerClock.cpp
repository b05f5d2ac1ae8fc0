// The server's clock, kept as an offset to the device's, which counts in whole seconds.

#include "engine/base/Clock.h"
#include "src/app/Player/GameDay.h"
#include "src/app/Player/User.h"

namespace {
int64_t ahead = 0;  // milliseconds
PD::Topic topic([] { ahead = 0; });
}  // namespace

void PD::setServerTime(int64_t millis) { ahead = millis - (Clock::seconds() - sinceAsked()) * 1000; }
int64_t PD::getServerTime() { return Clock::seconds() * 1000 + ahead; }
int64_t PD::getServerTime_Sec() { return getServerTime() / 1000; }
