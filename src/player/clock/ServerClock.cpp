// The server's clock, kept as an offset to the device's, which counts in whole seconds.

#include <algorithm>

#include "engine/base/Clock.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace {
int64_t offsetMillis = 0;  // milliseconds
PD::ResetAtLogin resetState([] { offsetMillis = 0; });
}  // namespace

// It was so late while the answer was on its way: what is known holds if that can be.
void PD::setServerTime(int64_t millis) {
    const int64_t least = millis - Clock::seconds() * 1000;
    offsetMillis = std::clamp(offsetMillis, least, least + replyDelaySeconds() * 1000);
}
int64_t PD::getServerTime() { return Clock::seconds() * 1000 + offsetMillis; }
int64_t PD::getServerTime_Sec() { return getServerTime() / 1000; }
