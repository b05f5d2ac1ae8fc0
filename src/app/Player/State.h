#pragma once
// PD: feature state of the player that the core counts: watched ads, function locks, pop-up registries.

#include "engine/io/Json.h"

namespace PD {
void addWatchAdTime();
int getWatchAdTimes();
}  // namespace PD
