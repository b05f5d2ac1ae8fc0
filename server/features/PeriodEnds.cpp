#include "server/features/PeriodEnds.h"

#include <algorithm>
#include <vector>

#include "server/features/Mail.h"

namespace {
std::vector<void (*)(Call&)>& endings() {
    static std::vector<void (*)(Call&)> all;
    return all;
}
struct Shared {
    const char *recordName, *mark;
    Period period;
    void (*close)(LocalServer&, int64_t last);
};
std::vector<Shared>& sharedEndings() {
    static std::vector<Shared> all;
    return all;
}
}  // namespace

OnSharedPeriodEnd::OnSharedPeriodEnd(const char* of, const char* mark, Period period,
                                     void (*close)(LocalServer&, int64_t)) {
    sharedEndings().push_back({of, mark, period, close});
}

void closeSharedPeriods(LocalServer& server) {
    for (const Shared& one : sharedEndings()) {
        const int64_t now = periodAt(one.period, server.now()),
                      last = server.sharedRecord(one.recordName)[one.mark].integer(now - 1);
        // After the clock was set back, the running period may have been paid already, but no other.
        const int64_t mark = std::clamp(last, now, now + 1);
        if (last == mark) continue;
        server.shared(one.recordName).set(one.mark, mark);
        if (last < now) one.close(server, lastMomentOf(one.period, last));
    }
}

void keepResult(LocalServer& server, const std::string& of, int64_t number, Json result) {
    constexpr size_t kKept = 26;
    Json& results = server.shared(of);
    results.set(std::to_string(number), std::move(result));
    while (results.size() > kKept) results.erase(results.members()[0].first);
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
