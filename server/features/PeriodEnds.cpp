/*
 * Closes periods that are over, first those shared by all players and then the calling player's
 * own. Each shared record keeps the number of its open period, and a lower number than the current
 * one means that a period still has to be closed.
 */
#include "server/features/PeriodEnds.h"

#include <algorithm>
#include <vector>

#include "server/features/Mail.h"

void closeSharedPeriods(LocalServer& server) {
    for (const auto& [recordName, numberField, period, close] : server.handlers().sharedPeriodEnd) {
        const int64_t current = periodAt(period, server.now()),
                      stored = server.sharedRecord(recordName)[numberField].integer(current - 1);
        // After the clock was set back, the current period may have been closed already, but no later one.
        const int64_t updated = std::clamp(stored, current, current + 1);
        if (stored == updated) continue;
        // Stored before `close` runs, so a nested call finds nothing left to close.
        server.shared(recordName).set(numberField, updated);
        if (stored < current) close(server, lastMomentOf(period, stored));
    }
}

void storeResult(LocalServer& server, const std::string& recordName, int64_t number, Json result) {
    constexpr size_t kMaxResults = 26;
    Json& results = server.shared(recordName);
    results.set(std::to_string(number), std::move(result));
    while (results.size() > kMaxResults) results.erase(results.members()[0].first);
}

void closeEndedPeriods(Call& call) {
    // Shared periods go first, because the players' own closings may need the results stored
    // there.
    closeSharedPeriods(call.server);
    for (const auto& [close] : call.server.handlers().periodEnd) close(call);
}

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods) {
    if (goods.gold || goods.diamonds || !goods.props.empty())
        addToMail(call, feature + "奖励", "“" + feature + "”还有没领的奖励，都在这封信里，随时来领。", goods);
}
