#pragma once
// PD: the server's day, by which all begins anew that is counted by days, weeks, months, rounds or seasons, in whatever
// zone the device is. What is merely shown as a date stays in the device's.
//
// Each new one is told as TM::NEW_DAY, also to who comes back to the game on it; a screen hears it by `onOutdated`
// (BaseGame). Not all games ask the servers in the same second.

#include <cstdint>

#include "engine/base/Clock.h"
#include "engine/io/Json.h"

namespace PD {
LocalTime gameTime();            // now, by the server's clock and zone
int64_t gameDay();               // counts the days
LocalTime atGameHour(int hour);  // of the server's today, as the device's clock shows it
// What the server tells as seconds left, as a moment of its clock, in seconds: it holds while the app is away, too. 0 and
// -1 (nothing left, for ever) stay as they are.
int64_t deadlineIn(int64_t secondsLeft);
// While an answer is heard: the server told it when it was asked for. Since then the line may have been slow, or the app
// have slept.
struct ReplyScope {
    explicit ReplyScope(int64_t askedAt);  // by the device's clock
    ~ReplyScope();

private:
    const int64_t before_;
};
int64_t replyDelaySeconds();                        // seconds; 0 while none is heard
int64_t secondsUntil(int64_t moment);               // and back: never less than 0, but -1 for ever
void startDayTracking(const Json& hoursEastOfUtc);  // by the login, which brings all of today's; absent: China's zone
}  // namespace PD
