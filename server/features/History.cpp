#include "server/features/History.h"

#include <vector>

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/Letters.h"
#include "server/Residents.h"

namespace {
std::vector<void (*)(Call&, const Played&)>& listeners() {
    static std::vector<void (*)(Call&, const Played&)> all;
    return all;
}

Feature history("history", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("history", {{"matches", 0}, {"days", 0}, {"lastDay", 0}}); });
});
}  // namespace

OnMatch::OnMatch(void (*fn)(Call&, const Played&)) { listeners().push_back(fn); }

void countMatch(Call& call, const Played& match) {
    if (!match.counts) return;
    call.account.put("history").add("matches", 1);
    for (auto fn : listeners()) fn(call, match);
}

void countLogin(Call& call) {
    constexpr int64_t kMissed = 14;  // days
    closeEnded(call);
    const int64_t today = gameDay(call.server.now()), last = call.account["history"]["lastDay"].integer();
    if (last == today) return;
    call.account.put("history").set("lastDay", today).add("days", 1);
    if (last > 0 && today - last >= kMissed) call.account.set("greeted", false);  // until somebody says so (talk.cpp)
}

int64_t paidToday(Call& call) {
    Json& history = call.account.put("history");
    const int64_t today = gameDay(call.server.now());
    if (history["paidDay"].integer() != today) history.set("paidDay", today).set("paid", 0);
    return history["paid"].integer();
}
bool stillPaid(Call& call) { return paidToday(call) < Economy::amount("match.paidADay"); }
void addPaid(Call& call) {
    paidToday(call);
    call.account.put("history").add("paid", 1);
}

int64_t matchesOf(const Json& account) { return account["history"]["matches"].integer(); }
int64_t daysOf(const Json& account) { return account["history"]["days"].integer(); }
bool isFirstDay(const Json& account) { return !account["veteran"].flag() && daysOf(account) < 2; }
bool isFirstWeek(const Json& account) { return !account["veteran"].flag() && daysOf(account) < 8; }
