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
//     on.periodEnd([](Call& call) { todayOf(call); });

#include <string>

#include "server/Money.h"
#include "server/Residents.h"

// Ends the shared periods that are over (`on.sharedPeriodEnd` in Feature.h). Call this before a new period's record
// replaces the old one.
void closeSharedPeriods(LocalServer& server);
// Stores how a shared period ended, by its number in the shared record `recordName`. Players are paid by it when they
// return.
void storeResult(LocalServer& server, const std::string& recordName, int64_t number, Json result);
// Call this before the player's mail is read, and before a new day counts (countLogin).
void closeEndedPeriods(Call& call);

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods);  // sends no mail if there are no goods
