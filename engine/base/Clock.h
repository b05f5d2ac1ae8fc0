#pragma once
// Provides the time and random numbers. All code uses them instead of the system's, so that tests and play scripts can
// control both.
// In a window, the time is the system's. Headless, it starts at a fixed moment and advances with the ticks.

#include <cstdint>
#include <string>

struct LocalTime {
    int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    int weekday = 4;  // 0 Sunday .. 6 Saturday
};

namespace Clock {
inline constexpr int kTicksPerSecond = 60;

uint64_t ticks();   // number of ticks since the start; there are none while the game is in the background
double now();       // seconds since 1970, with fractions
double uptime();    // seconds since the start, also those in the background; `set` doesn't change it
int64_t seconds();  // like `now`, in whole seconds
int64_t millis();   // like `now`, in whole milliseconds

LocalTime local(int64_t seconds);                         // converts a moment to local date and time
LocalTime local();                                        // the current local date and time
LocalTime inZone(int64_t seconds, int minutesEastOfUtc);  // converts a moment to the time of another zone
int64_t fromLocal(const LocalTime&);                      // converts local date and time to seconds since 1970

// For tests and the driver:
void useDevice();                    // uses the system's clock and time zone
void useTicks(double startSeconds);  // time advances with the ticks only; the time zone is UTC+8
void setZone(int minutesEastOfUtc);
// "2026-12-22 23:59:58" or only the date; returns false if the text is not valid
bool set(const std::string& localDateAndTime);
void advance(double seconds);    // lets time pass without a tick, as if the app was in the background
void countTick(double seconds);  // called by the game loop for each tick
}  // namespace Clock

namespace Random {
void seed(uint64_t value);
int between(int low, int high);  // both ends included
double unit();                   // 0 <= x < 1
}  // namespace Random
