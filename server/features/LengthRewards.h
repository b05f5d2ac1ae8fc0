#pragma once
// Rewards for the total length of a player's snakes: chests for the total of each day, and an event of several days.

#include "server/LocalServer.h"

enum class DayTotal { endlessLength, survivalScore };
void addToDayTotal(Call& call, DayTotal kind, int64_t amount);
enum class Unclaimed { nothing, forAd, atOnce };
Unclaimed unclaimedToday(Call& call, DayTotal kind);  // the best reward that can be claimed today

Json lengthEvent(Call& call);  // as the event's screen expects it
// Returns true if the length has reached a new reward of the event that can be claimed.
bool addToLengthEvent(Call& call, int64_t length);
