#pragma once
// Days and longer periods, as the game counts them. All begin at midnight in China; moments are in milliseconds.

#include <cstdint>
#include <string>

int64_t gameDay(int64_t now);   // counts the days
int64_t dayStart(int64_t day);  // its first moment
// The end of a pause. 0 for one that would last longer than it may: it began while the clock was ahead.
int64_t cooldownEnd(int64_t until, int64_t now, int64_t longest);

enum class Period { day, week, month, all };
int64_t periodAt(Period period, int64_t now);     // its number; weeks begin on Mondays
int64_t periodStart(Period period, int64_t now);  // its first moment, and that of the next one
int64_t periodEnd(Period period, int64_t now);
int64_t lastMomentOf(Period period, int64_t number);
// Its first and last day, as strftime writes them.
std::string firstDayOf(Period period, int64_t now, const char* format);
std::string lastDayOf(Period period, int64_t now, const char* format);
