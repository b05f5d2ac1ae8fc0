#pragma once
// What the length of the snakes earns beyond a single match: the totals of each day, and an event of several days.

#include "server/LocalServer.h"

enum class DayTotal { endlessLength, survivalScore };
void addToDayTotal(Call& call, DayTotal kind, int64_t amount);
enum class Unclaimed { nothing, forAdvert, atOnce };
Unclaimed unclaimedToday(Call& call, DayTotal kind);  // the best that waits to be claimed

Json lengthEvent(Call& call);                       // as its screen takes it
bool addToLengthEvent(Call& call, int64_t length);  // true: a reward waits that no match has told of
