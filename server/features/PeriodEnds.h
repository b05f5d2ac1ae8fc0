#pragma once
// What was earned and not yet claimed isn't lost when its day, round or season ends: it comes by letter, one for each
// feature, in which several periods gather until it is claimed. What one only had to fetch (signing in, free gifts and
// draws) lapses, and so does what an advert would have added.
//
// A feature sends it before its record begins anew:
//
//     if (record["day"].integer() != today) {
//         sendUnclaimed(call, "长度宝箱", left(record));
//         record = {{"day", today}};
//     }
//
// ... and says where that happens, so that nobody has to open the feature for it:
//
//     const Ending day([](Call& call) { todayOf(call); });

#include <string>

#include "server/Money.h"
#include "server/Residents.h"

struct OnPeriodEnd {
    explicit OnPeriodEnd(void (*close)(Call& call));  // does nothing while the player's period still runs
};
// What all share ends once: whoever comes first after it closes it for everybody, while the records still tell of it. `mark`
// of the shared record `of` is the number of the period that runs.
struct OnSharedPeriodEnd {
    OnSharedPeriodEnd(const char* of, const char* mark, Period period,
                      void (*close)(LocalServer& server, int64_t last));
};
void closeSharedPeriods(LocalServer& server);  // before a record of the new period takes the old one's place
// How such a period ended, in the shared record `of` by its number: players are paid by it as they come back.
void keepResult(LocalServer& server, const std::string& of, int64_t number, Json result);
void closeEndedPeriods(Call& call);  // before the mail is answered, and before the new day counts (countLogin)

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods);  // nothing: no letter
