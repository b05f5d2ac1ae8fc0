#pragma once
// The source of all time and random numbers, so that tests and play scripts can control them. In a window, the time is
// the system's. Headless, it starts at a fixed moment and advances with the ticks.

#include <cstdint>
#include <string>

struct LocalTime {
    int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    int weekday = 4;  // 0 Sunday .. 6 Saturday
};

namespace Clock {
inline constexpr int kTicksPerSecond = 60;

uint64_t ticks();   // number of ticks since the start; none run in the background
double now();       // seconds since 1970, with fractions
double uptime();    // seconds since the start, also in the background; `setLocalTime` doesn't change it
int64_t seconds();  // whole seconds since 1970
int64_t millis();   // milliseconds since 1970

LocalTime local(int64_t seconds);                         // date and time at a moment
LocalTime local();                                        // now
LocalTime inZone(int64_t seconds, int minutesEastOfUtc);  // date and time in another zone
int64_t fromLocal(const LocalTime&);                      // seconds since 1970

// For tests and the driver:
void useDevice();                    // uses the system's clock and zone
void useTicks(double startSeconds);  // uses the ticks only; the zone is UTC+8
void setZone(int minutesEastOfUtc);
// "2026-12-22 23:59:58", or only the date. Returns false if the text is not valid.
bool setLocalTime(const std::string& localDateAndTime);
void advance(double seconds);    // lets time pass without a tick, as in the background
void countTick(double seconds);  // for the game loop only
}  // namespace Clock

namespace Random {
void seed(uint64_t value);
int between(int low, int high);  // both ends included
double unit();                   // 0 <= x < 1
}  // namespace Random
