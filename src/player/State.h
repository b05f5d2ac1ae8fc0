#pragma once
// PD: the ads that the player has watched today, gifts that run out, what props and revives cost.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
// Ads watched today, kept a day for each account.
struct WatchedAds {
    int day = -1, times = 0;
};
inline WatchedAds todayWatchAd;
void loadWatchAdTimes();
void addWatchAdTime();

inline std::vector<Json> bagGiftData;  // gifts in the bag; `endTime`: when one runs out; -1: never

// Props that are bought where they are used.
struct PropPrice {
    int64_t id = 0;
    int type = 0;  // paid in 1 diamonds, 2 gold
    double val = 0;
};
inline std::vector<PropPrice> propPriceConfig;
void setPropPriceConfig(const Json& list);
std::optional<PropPrice> getPropPriceConfig(int64_t id);

inline Json devour_resurrection_data;  // what a revive costs in the black-hole mode
void setDevourRevive(const Json& data);
}  // namespace PD
