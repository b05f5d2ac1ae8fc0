#pragma once
// How long somebody has been playing: the matches of all modes, and the days of login.

#include "server/LocalServer.h"

void countMatch(Call& call);  // one more has been settled
void countLogin(Call& call);  // the first of a day counts
int64_t matchesOf(const Json& account);
int64_t daysOf(const Json& account);
