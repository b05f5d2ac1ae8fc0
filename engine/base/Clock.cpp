/*
 * Adds two offsets to a base, either the system clock or a fixed headless start, and derives dates
 * and whole seconds from the sum. One offset grows with skipped time and headless ticks and also
 * moves the uptime; the other moves only the date and time. `useDevice` and `useTicks` choose the
 * base and clear both offsets, so a call of `setLocalTime` or `advance` must come after them.
 * Random numbers come from one shared generator, which a switch of the clock doesn't reset.
 */
#include "engine/base/Clock.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <random>

namespace {
constexpr int kChinaZoneMinutes = 8 * 60;

bool usesDeviceClock = true;
double headlessStart = 0;  // seconds since 1970
double addedSeconds = 0;   // added by `advance` and by headless ticks
double shiftSeconds = 0;   // added by `setLocalTime`
uint64_t tickCount = 0;
int zoneMinutes = kChinaZoneMinutes;
bool usesDeviceZone = true;
std::mt19937_64 generator(1);

double systemNow() {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}
double systemUptime() {
    // Set by the first call, so the uptime counts from there.
    static const auto begin = std::chrono::steady_clock::now();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

// Returns the number of days from 1970-01-01 to a date of the Gregorian calendar. In this
// calculation, an era is 400 years, and a year begins in March, so that a leap day is its last day.
int64_t daysSince1970(int64_t y, int m, int d) {
    // January and February belong to the year before. 1970-01-01 is in month 10 of 1969, counted
    // from March as 0: era 4, year 369, day 306, and 584388 + 134685 + 92 - 3 + 306 - 719468 = 0.
    y -= m <= 2;
    int64_t era = (y >= 0 ? y : y - 399) / 400;
    int64_t yearOfEra = y - era * 400, dayOfYear = (153 * (m + (m > 2 ? -3 : 9)) + 2) / 5 + d - 1;
    return era * 146097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - 719468;
}

LocalTime fieldsOf(const std::tm& t) {
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec, t.tm_wday};
}
}  // namespace

namespace Clock {
uint64_t ticks() { return tickCount; }
double now() { return (usesDeviceClock ? systemNow() : headlessStart) + addedSeconds + shiftSeconds; }
double uptime() { return (usesDeviceClock ? systemUptime() : 0) + addedSeconds; }
// A sum of many ticks can end just below a whole second. The small margin keeps it from being
// rounded down to the second before.
int64_t seconds() { return int64_t(std::floor(now() + 1e-6)); }
int64_t millis() { return int64_t(std::floor(now() * 1000 + 1e-3)); }

LocalTime local(int64_t moment) {
    if (!usesDeviceZone) return inZone(moment, zoneMinutes);
    std::tm t{};
    time_t at = moment;
    tzset();  // the user may have changed the time zone
    localtime_r(&at, &t);
    return fieldsOf(t);
}
LocalTime inZone(int64_t moment, int minutes) {
    std::tm t{};
    time_t at = moment + minutes * 60;
    gmtime_r(&at, &t);
    return fieldsOf(t);
}
LocalTime local() { return local(seconds()); }

int64_t fromLocal(const LocalTime& t) {
    if (usesDeviceZone) {
        std::tm tm{};
        tm.tm_year = t.year - 1900;
        tm.tm_mon = t.month - 1;
        tm.tm_mday = t.day;
        tm.tm_hour = t.hour;
        tm.tm_min = t.minute;
        tm.tm_sec = t.second;
        tm.tm_isdst = -1;  // unknown
        return mktime(&tm);
    }
    return daysSince1970(t.year, t.month, t.day) * 86400 + t.hour * 3600 + t.minute * 60 + t.second - zoneMinutes * 60;
}

void useDevice() {
    usesDeviceClock = usesDeviceZone = true;
    addedSeconds = shiftSeconds = 0;
    tickCount = 0;
}
void useTicks(double startSeconds) {
    usesDeviceClock = usesDeviceZone = false;
    zoneMinutes = kChinaZoneMinutes;
    headlessStart = startSeconds;
    addedSeconds = shiftSeconds = 0;
    tickCount = 0;
}
void setZone(int minutes) {
    usesDeviceZone = false;
    zoneMinutes = minutes;
}

bool setLocalTime(const std::string& text) {
    LocalTime t;
    int fieldCount =
        std::sscanf(text.c_str(), "%d-%d-%d %d:%d:%d", &t.year, &t.month, &t.day, &t.hour, &t.minute, &t.second);
    // Four fields, a date with only an hour, are refused. With five, the seconds stay 0.
    bool valid = (fieldCount == 3 || fieldCount >= 5) && t.month >= 1 && t.month <= 12 && t.day >= 1 && t.day <= 31 &&
                 t.hour >= 0 && t.hour < 24 && t.minute >= 0 && t.minute < 60 && t.second >= 0 && t.second < 60;
    if (!valid) return false;
    // `now` already contains the earlier shift, so a second call replaces the first instead of
    // adding to it.
    shiftSeconds += double(fromLocal(t)) - now();
    return true;
}
void advance(double seconds) { addedSeconds += seconds; }
void countTick(double seconds) {
    ++tickCount;
    if (!usesDeviceClock) addedSeconds += seconds;
}
}  // namespace Clock

namespace Random {
void seed(uint64_t value) { generator.seed(value ? value : std::random_device{}()); }
int between(int low, int high) {
    // An empty or reversed range draws no number, so the sequence for later calls stays the same.
    if (high <= low) return low;
    return low + int(generator() % (uint64_t(int64_t(high) - low) + 1));
}
// Keeps the top 53 bits, as many as a double holds exactly, so the largest result stays below 1.
double unit() { return double(generator() >> 11) / double(1ull << 53); }
}  // namespace Random
