#pragma once
// What a player has done since something began for them: tasks and ladders of events count so. `counts` is a figure of
// the account that only grows, such as "endless.played". `begun` is the record in which its first state is kept, which is
// taken when it is first asked for; `already`: so much of it counts all the same, as today does for days.

#include <string>
#include <vector>

#include "server/features/Prizes.h"

inline int64_t doneSince(const Json& account, Json& begun, const std::string& counts, int64_t already = 0) {
    const int64_t now = account.at(counts).integer();
    if (!begun.has(counts)) begun.set(counts, now - already);
    return now - begun[counts].integer();
}
// How often a day an event's poster comes up in the hall by itself. Who has been here for a while, as in tests, meets none,
// unless `account posters true` says so.
inline int postersADay(const Json& account) { return account["veteran"].flag() && !account["posters"].flag() ? 0 : 1; }

inline int64_t alreadyOf(const std::string& counts) { return counts == "history.days" ? 1 : 0; }

// A reward as one list, with gold and diamonds among it: "6,200;45001,1".
inline std::vector<Prop> rewardIn(std::string_view text) {
    std::vector<Prop> all;
    for (const Prize& one : prizesIn(text)) all.push_back(one.item);
    return all;
}
