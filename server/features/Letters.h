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

struct Ending {
    explicit Ending(void (*close)(Call& call));  // does nothing while the player's period still runs
};
void closeEnded(Call& call);  // before a login, the hall and the mail are answered, and before the new day counts

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods);  // nothing: no letter
