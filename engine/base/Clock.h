#pragma once
// The one source of time and chance. The game never asks the machine itself, so a test or a play script can set both.
// In a window the clock is the device's; headless it starts at a fixed moment and moves with the ticks.

#include <cstdint>
#include <string>

struct LocalTime {
    int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    int weekday = 4;  // 0 Sunday .. 6 Saturday
};

namespace Clock {
inline constexpr int kTicksPerSecond = 60;

uint64_t ticks();  // ticks since start; stands still in the background
double now();      // seconds since 1970, with fractions
double uptime();   // seconds since start, whatever the clock was set to; counts on in the background
int64_t seconds();
int64_t millis();

LocalTime local(int64_t seconds);                         // any moment as local date and time
LocalTime local();                                        // now
LocalTime inZone(int64_t seconds, int minutesEastOfUtc);  // as it is read elsewhere
int64_t fromLocal(const LocalTime&);                      // and back

// Tests and the driver:
void useDevice();                    // follow the machine's clock and zone
void useTicks(double startSeconds);  // move with the ticks only; the zone is UTC+8
void setZone(int minutesEastOfUtc);
bool set(const std::string& localDateAndTime);  // "2026-12-22 23:59:58"; false when it cannot be read
void advance(double seconds);                   // time passes without a tick (the app was away)
void countTick(double seconds);                 // by the loop only
}  // namespace Clock

namespace Random {
void seed(uint64_t value);
int between(int low, int high);  // both ends included
double unit();                   // 0 <= x < 1
}  // namespace Random
