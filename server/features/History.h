#pragma once
// Counts the matches of all modes and the days on which a player logs in, and limits how many matches are paid in a
// day.

#include <functional>
#include <string>

#include "match/Mode.h"
#include "server/LocalServer.h"

// Counts a day at its first login. Before that, ends all periods that are over.
void countLogin(Call& call);
// Only a certain number of matches is paid each day, whatever their mode.
bool hasPaidMatchLeft(Call& call);
void countPaidMatch(Call& call);
int64_t paidMatchesToday(Call& call);
int64_t matchCountOf(const Json& account);
int64_t loginDaysOf(const Json& account);
// Returns true on a new player's first day of login. Their hall opens step by step.
bool isFirstDay(const Json& account);
// Returns true in a new player's first seven days of login. They have special tasks then, and see no offers for money.
bool isFirstWeek(const Json& account);

// The result of a match, limited to what is possible. All rewards and boards use this instead of the game's own report.
struct MatchResult {
    arena::ModeId mode{};
    int64_t seconds = 0, length = 0, kills = 0, place = 0;
    int64_t stars = 0;  // won in a match of a room; negative: lost
    bool won = false;
    bool credible = true;  // false: the game reported more than is possible, so no board accepts the result
    bool counts = true;    // false: the match ended as soon as it began; a program could report thousands of those
    // Returns what a task counts: "length", "kills", or by default the match itself.
    int64_t valueOf(const std::string& what) const {
        if (what == "length") return length;
        return what == "kills" ? kills : 1;
    }
};
// Call this once for each settled match. If the match counts, it calls the handlers of `on.match` (Feature.h).
void countMatch(Call& call, const MatchResult& match);
