/*
 * Finds the day, week or month in which a moment lies, and its limits. `spanOf` does this in whole
 * days since 1970, counted in China's time, and the public functions turn its result into
 * milliseconds or text.
 */
#include "server/Calendar.h"

#include <chrono>
#include <ctime>

namespace {
constexpr int64_t kDayMillis = 24 * 3600'000, kChinaOffsetMillis = 8 * 3600'000;
constexpr int kThursday = 3;  // weekday of day 0, counted from Monday

struct Span {
    int64_t number, first, days;  // `first` is the first day of the period
};
Span spanOf(Period period, int64_t now) {
    using namespace std::chrono;
    const int64_t day = gameDay(now);
    if (period == Period::day) return {day, day, 1};
    // Day 0 was a Thursday, so the shift by 3 lets weeks change on Mondays. Day 4, a Monday, gives
    // week (4 + 3) / 7 = 1, which begins on day 1 * 7 - 3 = 4.
    if (period == Period::week) return {(day + kThursday) / 7, (day + kThursday) / 7 * 7 - kThursday, 7};
    if (period == Period::all) return {0, 0, day + 1};
    const year_month_day date{sys_days{days{day}}};
    const year_month month = date.year() / date.month();
    const int64_t first = sys_days{month / 1}.time_since_epoch().count();
    // Months are numbered through all years, so January 2024 is 2024 * 12 = 24288. `lastMomentOf`
    // reverses this and must be changed along with it.
    return {int(month.year()) * 12 + int(unsigned(month.month())) - 1, first,
            sys_days{(month + months{1}) / 1}.time_since_epoch().count() - first};
}

std::string formatDay(int64_t day, const char* format) {
    // The day is already counted in China's time, so it is formatted as UTC without the offset.
    // `dayStart` would give the date before.
    const time_t seconds = time_t(day * kDayMillis / 1000);
    tm date{};
    gmtime_r(&seconds, &date);
    char text[64];
    // `strftime` returns 0 if the text doesn't fit, which gives an empty string.
    return {text, std::strftime(text, sizeof text, format, &date)};
}
}  // namespace

int64_t gameDay(int64_t now) { return (now + kChinaOffsetMillis) / kDayMillis; }
int64_t dayStart(int64_t day) { return day * kDayMillis - kChinaOffsetMillis; }
int64_t cooldownEnd(int64_t until, int64_t now, int64_t longest) { return until - now > longest ? 0 : until; }

int64_t periodAt(Period period, int64_t now) { return spanOf(period, now).number; }
int64_t periodStart(Period period, int64_t now) { return dayStart(spanOf(period, now).first); }
int64_t periodEnd(Period period, int64_t now) {
    const Span span = spanOf(period, now);
    return dayStart(span.first + span.days);
}

int64_t lastMomentOf(Period period, int64_t number) {
    using namespace std::chrono;
    if (period == Period::day) return dayStart(number + 1) - 1;
    if (period == Period::week) return dayStart((number + 1) * 7 - kThursday) - 1;
    const year_month month = year{int(number / 12)} / std::chrono::month{unsigned(number % 12 + 1)};
    return dayStart(sys_days{(month + months{1}) / 1}.time_since_epoch().count()) - 1;
}

std::string firstDayOf(Period period, int64_t now, const char* format) {
    return formatDay(spanOf(period, now).first, format);
}
std::string lastDayOf(Period period, int64_t now, const char* format) {
    const Span span = spanOf(period, now);
    return formatDay(span.first + span.days - 1, format);
}
