/*
 * Counts an account's matches, login days and paid matches under `history`, and derives from them
 * whether a player is new. Days are compared as game day numbers.
 */
#include "server/features/History.h"

#include <vector>

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/PeriodEnds.h"
#include "server/Residents.h"

namespace {
Feature history("history", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("history", {{"matches", 0}, {"days", 0}, {"lastDay", 0}}); });
});
}  // namespace

void countMatch(Call& call, const MatchResult& match) {
    if (!match.counts) return;
    call.account.ensure("history").addTo("matches", 1);
    // Handlers run after the increase, so matchCountOf already includes this match.
    for (const auto& [handler] : call.server.handlers().match) handler(call, match);
}

void countLogin(Call& call) {
    constexpr int64_t kLongAbsenceDays = 14;  // friends greet a player after an absence of at least this time
    // Comes before the early return, so it runs at repeated logins on the same day too.
    closeEndedPeriods(call);
    const int64_t today = gameDay(call.server.now()), last = call.account["history"]["lastDay"].integer();
    if (last == today) return;
    call.account.ensure("history").set("lastDay", today).addTo("days", 1);
    // A first login has no last day and is no absence. From day 100, day 114 counts but 113
    // doesn't.
    if (last > 0 && today - last >= kLongAbsenceDays)
        call.account.set("greeted", false);  // residentTalk.cpp sets it to true
}

int64_t paidMatchesToday(Call& call) {
    Json& history = call.account.ensure("history");
    const int64_t today = gameDay(call.server.now());
    // Nothing resets the count at midnight; the first access on a new day does.
    if (history["paidDay"].integer() != today) history.set("paidDay", today).set("paid", 0);
    return history["paid"].integer();
}
bool hasPaidMatchLeft(Call& call) { return paidMatchesToday(call) < Economy::amount("match.paidADay"); }
void countPaidMatch(Call& call) {
    // Called for its reset, or yesterday's count would go on.
    paidMatchesToday(call);
    call.account.ensure("history").addTo("paid", 1);
}

int64_t matchCountOf(const Json& account) { return account["history"]["matches"].integer(); }
int64_t loginDaysOf(const Json& account) { return account["history"]["days"].integer(); }
// Counts days with a login, not calendar days.
bool isFirstDay(const Json& account) { return !account["veteran"].flag() && loginDaysOf(account) < 2; }
bool isFirstWeek(const Json& account) { return !account["veteran"].flag() && loginDaysOf(account) < 8; }
