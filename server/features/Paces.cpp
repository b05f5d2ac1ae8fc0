/*
 * Counts an action under its name within a time span; the player's version adds the account id to
 * the name, so players don't share a count, and lets residents pass uncounted.
 */
#include "server/features/Paces.h"

#include "server/HowOften.h"
#include "server/Residents.h"

bool inPace(Call& call, const std::string& what, int times, int64_t milliseconds) {
    return Resident::byId(call.accid) || inPace(call.server, what + " " + call.accid, times, milliseconds);
}

bool inPace(LocalServer& server, const std::string& what, int times, int64_t milliseconds) {
    return server.running<HowOften>().count(what, times, milliseconds, server.steady());
}
