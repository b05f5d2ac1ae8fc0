#pragma once
// Calculates the server's day. Days, weeks, months, rounds and seasons begin at the server's midnight, also for players
// in other time zones. Dates that are only shown use the device's time zone.
//
// TM::NEW_DAY announces each new day, also to a game that returns from the background. Screens use `onOutdated`
// (BaseGame). The event comes some seconds after midnight, at different times, so that not all games send requests at
// once.

#include <cstdint>

#include "engine/base/Clock.h"
#include "engine/io/Json.h"

namespace PD {
LocalTime gameTime();            // now, in the server's time zone
int64_t gameDay();               // the number of the current day
LocalTime atGameHour(int hour);  // an hour of the server's current day, as the device's clock shows it
// Converts seconds left, as the server sends them, to a time on the server's clock. 0 (over) and -1 (endless) stay as
// they are.
int64_t deadlineIn(int64_t secondsLeft);
// Exists while a reply is being handled, and knows when its request was sent. The reply's times may be as old as that:
// the connection may be slow, or the app was in the background.
struct ReplyScope {
    explicit ReplyScope(int64_t sentAt);  // on the device's clock
    ~ReplyScope();

private:
    const int64_t previous_;
};
int64_t replyDelaySeconds();                        // of the reply that is being handled, or 0
int64_t secondsUntil(int64_t moment);               // at least 0, or -1 for endless
void startDayTracking(const Json& hoursEastOfUtc);  // called by the login; absent: China's time zone
}  // namespace PD
