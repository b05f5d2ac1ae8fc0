#pragma once
// Days, weeks and months of the game. All begin at midnight in China. Times are in milliseconds.

#include <cstdint>
#include <string>

int64_t gameDay(int64_t now);   // number of the day
int64_t dayStart(int64_t day);  // first moment of a day
// Returns the end of a cooldown. Returns 0 if it is further away than the longest cooldown, because then the server's
// clock was ahead when the cooldown began.
int64_t cooldownEnd(int64_t until, int64_t now, int64_t longest);

enum class Period { day, week, month, all };
int64_t periodAt(Period period, int64_t now);  // number of the period; weeks begin on Mondays
int64_t periodStart(Period period, int64_t now);
int64_t periodEnd(Period period, int64_t now);  // first moment of the next period
int64_t lastMomentOf(Period period, int64_t number);
// Return the first and the last day of the period as text, in a format of `strftime`.
std::string firstDayOf(Period period, int64_t now, const char* format);
std::string lastDayOf(Period period, int64_t now, const char* format);
