/*
 * Keeps a short list of timed records: beginning one closes those still open, and a closed one
 * keeps its stored length.
 */
#include "server/features/Begun.h"

#include <algorithm>

namespace {
constexpr size_t kKept = 4;
}

Json& Begun::begin(Json& list, const LocalServer& server) {
    end(list, server);
    if (list.size() >= kKept) list.erase(0);
    list.push({{"began", server.now()}, {"steady", server.steady()}});
    return list.item(int(list.size()) - 1);
}

void Begun::end(Json& list, const LocalServer& server) {
    for (int i = 0; i < int(list.size()); ++i)
        if (!list[i].has("lasted")) list.item(i).set("lasted", lasted(list[i], server));
}

// The steady time begins anew with the server.
int64_t Begun::lasted(const Json& one, const LocalServer& server) {
    const int64_t date = server.now() - one["began"].integer(),
                  steady = one.has("steady") ? server.steady() - one["steady"].integer() : 0;
    // A stored length wins. Otherwise the larger difference counts: if the date was set back
    // meanwhile, the steady time still gives the length.
    return one["lasted"].integer(std::max({int64_t(0), date, steady}));
}
