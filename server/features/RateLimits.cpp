/*
 * Counts an action under its name against a limit, in steady time; the player's version adds the
 * account id, so players don't use up each other's limit, and exempts residents.
 */
#include "server/features/RateLimits.h"

#include "server/RateLimiter.h"
#include "server/Residents.h"

bool withinRateLimit(Call& call, const std::string& what, int maxTimes, int64_t milliseconds) {
    return Resident::byId(call.accid) || withinRateLimit(call.server, what + " " + call.accid, maxTimes, milliseconds);
}

bool withinRateLimit(LocalServer& server, const std::string& what, int maxTimes, int64_t milliseconds) {
    return server.runtimeState<RateLimiter>().count(what, maxTimes, milliseconds, server.steadyNow());
}
