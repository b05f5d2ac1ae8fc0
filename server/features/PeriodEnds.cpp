#include "server/features/PeriodEnds.h"

#include <algorithm>
#include <vector>

#include "server/features/Mail.h"

namespace {
std::vector<void (*)(Call&)>& endings() {
    static std::vector<void (*)(Call&)> all;
    return all;
}
struct SharedEnding {
    const char *recordName, *numberField;
    Period period;
    void (*close)(LocalServer&, int64_t last);
};
std::vector<SharedEnding>& sharedEndings() {
    static std::vector<SharedEnding> all;
    return all;
}
}  // namespace

OnSharedPeriodEnd::OnSharedPeriodEnd(const char* recordName, const char* numberField, Period period,
                                     void (*close)(LocalServer&, int64_t)) {
    sharedEndings().push_back({recordName, numberField, period, close});
}

void closeSharedPeriods(LocalServer& server) {
    for (const SharedEnding& ending : sharedEndings()) {
        const int64_t current = periodAt(ending.period, server.now()),
                      stored = server.sharedRecord(ending.recordName)[ending.numberField].integer(current - 1);
        // After the clock was set back, the current period may have been closed already, but no later one.
        const int64_t updated = std::clamp(stored, current, current + 1);
        if (stored == updated) continue;
        server.shared(ending.recordName).set(ending.numberField, updated);
        if (stored < current) ending.close(server, lastMomentOf(ending.period, stored));
    }
}

void storeResult(LocalServer& server, const std::string& recordName, int64_t number, Json result) {
    constexpr size_t kMaxResults = 26;
    Json& results = server.shared(recordName);
    results.set(std::to_string(number), std::move(result));
    while (results.size() > kMaxResults) results.erase(results.members()[0].first);
}

OnPeriodEnd::OnPeriodEnd(void (*close)(Call&)) { endings().push_back(close); }

void closeEndedPeriods(Call& call) {
    closeSharedPeriods(call.server);
    for (auto close : endings()) close(call);
}

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods) {
    if (goods.gold || goods.diamonds || !goods.props.empty())
        addToMail(call, feature + "奖励", "“" + feature + "”还有没领的奖励，都在这封信里，随时来领。", goods);
}
