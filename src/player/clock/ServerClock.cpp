// The server's clock, stored as its difference to the device's clock, which counts whole seconds.

#include <algorithm>

#include "engine/base/Clock.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace {
int64_t offsetMillis = 0;
PD::ResetAtLogin resetState([] { offsetMillis = 0; });
}  // namespace

// The server read its clock at some moment while the reply was on its way. If the stored difference fits to that, it
// stays.
void PD::setServerTime(int64_t millis) {
    const int64_t minOffset = millis - Clock::seconds() * 1000;
    offsetMillis = std::clamp(offsetMillis, minOffset, minOffset + replyDelaySeconds() * 1000);
}
int64_t PD::getServerTime() { return Clock::seconds() * 1000 + offsetMillis; }
int64_t PD::getServerTime_Sec() { return getServerTime() / 1000; }
