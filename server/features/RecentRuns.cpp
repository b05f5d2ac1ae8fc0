/*
 * Keeps matches as entries with their start by date and by steady time. An entry without `lasted`
 * is still running; ending it freezes its duration.
 */
#include "server/features/RecentRuns.h"

#include <algorithm>

namespace {
constexpr size_t kMaxRuns = 4;
}

Json& RecentRuns::begin(Json& list, const LocalServer& server) {
    // Must come before the new entry is added, which would otherwise be ended at once.
    end(list, server);
    if (list.size() >= kMaxRuns) list.erase(0);
    list.push({{"began", server.now()}, {"steady", server.steadyNow()}});
    return list.item(int(list.size()) - 1);
}

void RecentRuns::end(Json& list, const LocalServer& server) {
    for (int i = 0; i < int(list.size()); ++i)
        if (!list[i].has("lasted")) list.item(i).set("lasted", durationMillis(list[i], server));
}

// The steady time restarts with the server, so the date counts, too.
int64_t RecentRuns::durationMillis(const Json& run, const LocalServer& server) {
    const int64_t byDate = server.now() - run["began"].integer(),
                  bySteadyTime = run.has("steady") ? server.steadyNow() - run["steady"].integer() : 0;
    // A stored duration wins. Otherwise, if the clock was set back an hour after 5 minutes of
    // play, the date gives -55 minutes and the steady time 5, so 5 counts.
    return run["lasted"].integer(std::max({int64_t(0), byDate, bySteadyTime}));
}
