#include "server/features/History.h"

#include <vector>

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/Letters.h"
#include "server/Residents.h"

namespace {
std::vector<void (*)(Call&, const MatchCounts&)>& listeners() {
    static std::vector<void (*)(Call&, const MatchCounts&)> all;
    return all;
}

Feature history("history", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("history", {{"matches", 0}, {"days", 0}, {"lastDay", 0}}); });
});
}  // namespace

OnMatch::OnMatch(void (*fn)(Call&, const MatchCounts&)) { listeners().push_back(fn); }

void countMatch(Call& call) {
    call.account.put("history").add("matches", 1);
    auto told = [&call](const char* field) { return std::max<int64_t>(0, call.params[field].integer()); };
    const MatchCounts match{1, call.params.has("addedLen") ? told("addedLen") : told("len"), told("kill")};
    for (auto fn : listeners()) fn(call, match);
}

void seeBegin(Call& call) {
    Json& history = call.account.put("history");
    const bool known = call.params["again"].flag() && history.has("matchBegan");
    if (!known) history.set("matchBegan", call.server.now());
}

Played takePlayed(Call& call, const Json& match) {
    Json& history = call.account.put("history");
    int64_t began = history["matchBegan"].integer(-1);
    if (match.has("started") && !match.has("settled"))
        began = began < 0 ? match["started"].integer() : std::min(began, match["started"].integer());
    history.erase("matchBegan");
    return {began < 0 ? -1 : std::max<int64_t>(0, call.server.now() - began) / 1000};
}

int64_t Played::most(int64_t points) const {
    constexpr int64_t kAtOnce = 2000, kASecond = 100;  // the best of the residents take more than twice as long
    return begun() ? std::min(points, Whole::sum(kAtOnce, Whole::product(kASecond, seconds))) : 0;
}

bool Played::allows(std::string_view board, int64_t taken) const {
    constexpr int64_t kSlack = 5;  // seconds that a game's clock may be ahead
    int64_t best = 0;
    for (Resident who{1}; who.number <= kResidents; ++who.number) best = std::max(best, who.standing(board));
    return begun() && taken > 0 && taken <= seconds + kSlack && speedOf(taken) <= 2 * best;
}

Json claimMore(Call& call, Json& match, const std::function<Json()>& more) {
    constexpr int kNothingToClaim = 1;
    if (match.has("more")) return ok(match["more"]);
    if (match["claimed"] != false) return refused(kNothingToClaim, "奖励已领取");
    call.account.put("progress").add("doubled", 1);
    const Json told = more();
    match.set("claimed", true).set("more", told);
    return ok(told);
}

void countLogin(Call& call) {
    closeEnded(call);
    Json& history = call.account.put("history");
    const int64_t today = gameDay(call.server.now());
    if (history["lastDay"].integer() == today) return;
    history.set("lastDay", today).add("days", 1);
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
