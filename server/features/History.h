#pragma once
// How long somebody has been playing: the matches of all modes, and the days of login.

#include <functional>
#include <string>

#include "server/LocalServer.h"

void countMatch(Call& call);  // one more has been settled
void countLogin(Call& call);  // the first of a day counts
// A day has so many matches that are paid, of whatever mode.
bool stillPaid(Call& call);
void addPaid(Call& call);
int64_t paidToday(Call& call);
// More of what a match has earned, for an advert: once while its "claimed" is false. The game asks again when it heard no
// answer, and hears the same.
Json claimMore(Call& call, Json& match, const std::function<Json()>& more);
int64_t matchesOf(const Json& account);
int64_t daysOf(const Json& account);
bool isFirstDay(const Json& account);   // of a new player, whose hall opens step by step
bool isFirstWeek(const Json& account);  // so long the seven days of newcomers go on, and offers for money wait

// What a settled match adds to tasks.
struct MatchCounts {
    int64_t matches = 0, length = 0, kills = 0;
    int64_t of(const std::string& what) const { return what == "length" ? length : what == "kills" ? kills : matches; }
};
// Runs at each match that is counted.
struct OnMatch {
    OnMatch(void (*fn)(Call& call, const MatchCounts& match));
};
