#pragma once
// Ends days, rounds and seasons for a player. Rewards that were earned and not claimed aren't lost: they come by mail,
// one mail for each feature, in which the rewards gather until the player claims them. Gifts that only had to be
// collected (signing in, free draws) are lost, and so are additions for ads.
//
// A feature sends unclaimed rewards before its record starts afresh:
//
//     if (record["day"].integer() != today) {
//         sendUnclaimed(call, "长度宝箱", left(record));
//         record = {{"day", today}};
//     }
//
// It also registers this for players who don't open the feature again:
//
//     const OnPeriodEnd day([](Call& call) { todayOf(call); });

#include <string>

#include "server/Money.h"
#include "server/Residents.h"

struct OnPeriodEnd {
    // `close` is called for each returning player. It must do nothing while the player's period still runs.
    explicit OnPeriodEnd(void (*close)(Call& call));
};
// Ends a period that all players share. The first call after its end closes it for everybody, while the accounts still
// have their scores. The field `numberField` of the shared record `recordName` holds the number of the current period.
// `last` is the last moment of the ended period.
struct OnSharedPeriodEnd {
    OnSharedPeriodEnd(const char* recordName, const char* numberField, Period period,
                      void (*close)(LocalServer& server, int64_t last));
};
void closeSharedPeriods(LocalServer& server);  // call this before a new period's record replaces the old one
// Stores how such a period ended, by its number in the shared record `recordName`. Players are paid by it when they
// return.
void storeResult(LocalServer& server, const std::string& recordName, int64_t number, Json result);
// Call this before the player's mail is read, and before a new day counts (countLogin).
void closeEndedPeriods(Call& call);

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods);  // sends no mail if there are no goods
