#pragma once
// PD: feature state of the player that the core counts: watched ads, gifts that run out.

#include "engine/io/Json.h"

namespace PD {
// Ads watched today, kept a day for each account.
struct WatchedAds {
    int day = -1, times = 0;
};
inline WatchedAds todayWatchAd;
void loadWatchAdTimes();
void addWatchAdTime();

inline std::string actCoinPicture, actCoinName;  // the coin of the current activity: its picture's address, its name

inline std::vector<Json> bagGiftData;  // gifts in the bag; `surplus_time`: the seconds left
}  // namespace PD
