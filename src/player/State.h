#pragma once
// Stores the number of ads watched today, gifts that expire, and prices of items and revivals.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
// The ads that the player has watched today. Stored for each account.
struct WatchedAds {
    int day = -1, times = 0;
};
inline WatchedAds todayWatchAd;
void loadWatchAdTimes();
void addWatchAdTime();

inline std::vector<Json> bagGiftData;  // the gifts in the bag; `endTime` is when one expires, or -1

// The price of an item that is sold where it is used.
struct PropPrice {
    int64_t id = 0;
    int type = 0;  // the currency: 1 diamonds, 2 gold
    double val = 0;
};
inline std::vector<PropPrice> propPriceConfig;
void setPropPriceConfig(const Json& list);
std::optional<PropPrice> getPropPriceConfig(int64_t id);

inline Json devour_resurrection_data;  // the price of a revival in the black-hole mode
void setDevourRevive(const Json& data);
}  // namespace PD
