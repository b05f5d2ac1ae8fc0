#pragma once
// How long somebody has been playing: the matches of all modes, and the days of login.

#include <functional>
#include <string>

#include "server/LocalServer.h"

void countMatch(Call& call);  // one more has been settled
// A result counts when it was played. The server sees each match begin, by the mode's link or by the game's word as the
// arena opens (`seeBegin`), and a match is settled once.
void seeBegin(Call& call);
struct Played {
    int64_t seconds = -1;  // since it began; -1: the server has seen no match begin
    bool begun() const { return seconds >= 0; }
    int64_t most(int64_t points) const;                        // of a length or a score, what the time allows
    bool allows(std::string_view board, int64_t taken) const;  // to win in so many seconds, on a board of times
};
Played takePlayed(Call& call,
                  const Json& match);  // `match`: the mode's record with `started`, and `settled` once it is

void countLogin(Call& call);  // the first of a day counts, once what ended before it is closed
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
