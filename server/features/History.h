#pragma once
// How long somebody has been playing: the matches of all modes, and the days of login.

#include <functional>
#include <string>

#include "match/Mode.h"
#include "server/LocalServer.h"

void countLogin(Call& call);  // the first of a day counts, once what ended before it is closed
// A day has so many matches that are paid, of whatever mode.
bool hasPaidMatchLeft(Call& call);
void countPaidMatch(Call& call);
int64_t paidMatchesToday(Call& call);
int64_t matchesOf(const Json& account);
int64_t loginDaysOf(const Json& account);
bool isFirstDay(const Json& account);   // of a new player, whose hall opens step by step
bool isFirstWeek(const Json& account);  // so long the seven days of newcomers go on, and offers for money wait

// What a match has come to, as far as it can be true. All that follows from one reads this, never what a game says of it.
struct MatchResult {
    arena::ModeId mode{};
    int64_t seconds = 0, length = 0, kills = 0, place = 0;
    int64_t stars = 0;  // won in a ranked match
    bool won = false;
    bool credible = true;  // else more was told than there can have been, and no board takes it
    bool counts = true;    // else it ended as it began, as any program can say a thousand times a second
    int64_t valueOf(const std::string& what) const { return what == "length" ? length : what == "kills" ? kills : 1; }
};
void countMatch(Call& call, const MatchResult& match);  // one more has been settled
// Runs at each match that is counted.
struct OnMatch {
    OnMatch(void (*fn)(Call& call, const MatchResult& match));
};
