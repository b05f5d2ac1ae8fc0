#include "server/features/History.h"

#include "server/Money.h"

namespace {
Feature history("history", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("history", {{"matches", 0}, {"days", 0}, {"lastDay", 0}}); });
});
}  // namespace

void countMatch(Call& call) { call.account.put("history").add("matches", 1); }

void countLogin(Call& call) {
    Json& history = call.account.put("history");
    const int64_t today = gameDay(call.server.now());
    if (history["lastDay"].integer() == today) return;
    history.set("lastDay", today).add("days", 1);
}

int64_t matchesOf(const Json& account) { return account["history"]["matches"].integer(); }
int64_t daysOf(const Json& account) { return account["history"]["days"].integer(); }
